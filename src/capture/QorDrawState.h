#pragma once

#include "capture/QorSubEntityTraits.h"

#include <cstdint>
#include <memory>

class GsContainer;
class GsGeometryCollector;
class GsSceneModel;
class GsNode;
class GsViewState;
class ZxGiCommonDraw;
struct ZxGePoint3d;

/// What the world draw and the viewport draw of a model for a view have in common: who is being drawn, how, and where
/// the results go. The node that regenerates sets it up before it calls its entity. Main thread.
/// Bodies of this class and of both draws: QorDraws.cpp.
class QorDrawState {
public:
    QorDrawState(GsSceneModel& model, GsViewState& view, uint32_t regenType, ZxGiCommonDraw& draw, bool isViewport);
    ~QorDrawState();
    QorDrawState(const QorDrawState&) = delete;

    /// What is drawn from here on goes into the container; answers the former one.
    GsContainer* setTraitsDrawable(GsContainer* container, bool drawImmediately);
    void restoreTraitsDrawable(GsContainer* previous);
    /// Told to the view's attributes as well.
    void setRegenType(uint32_t type);

    GsGeometryCollector& collector() const noexcept { return m_collector; }
    /// The adapter's own, or those that stand in for them while the entity uses them.
    QorSubEntityTraitsBase& captureTraits() const noexcept {
        return traits == &m_ownTraits ? m_ownTraits : standInTraits();
    }
    /// Also told to the container, which may have to be made anew for another view.
    double deviationForDraw(uint32_t kind, const ZxGePoint3d& point) const;
    int32_t isolines() const;

    GsSceneModel& model;
    GsViewState& view;
    ZxGiCommonDraw& draw;   // the adapter itself
    GsNode* node = nullptr; // being drawn
    uint32_t regenTypeWord;
    int32_t nesting = 0; // entities on the way to the node
    /// Set by the geometry when the entity has drawn what makes a viewport draw needless.
    bool noViewportDraw = false;
    /// Nested drawables are only recorded; the node draws them when it takes the results over.
    bool recordOnly = false;
    /// Whoever takes the results over expands proxies: large shells and meshes may be recorded as such.
    bool expandsProxies = false;

protected:
    struct Parts;
    std::unique_ptr<Parts> parts;

private:
    QorSubEntityTraitsBase& standInTraits() const noexcept;

    GsGeometryCollector& m_collector; // both are among the parts
    QorSubEntityTraitsBase& m_ownTraits;

public:
    ZxGiDrawableTraits* traits; // that the entity sets; not owned when replaced for a while
};
