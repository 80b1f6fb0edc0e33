#pragma once

#include <cstdint>
#include <memory>

class GsContainer;
class GsModel;
class GsNode;
class GsView;
class ZxGiDrawableTraits;

/// What the world draw and the viewport draw of a model for a view have in common: who is being drawn, how, and where
/// the results go. The node that regenerates sets it up before it calls its entity. Main thread.
class QorDrawState {
public:
    QorDrawState(GsModel& model, GsView& view, uint32_t regenType);
    ~QorDrawState();

    /// What is drawn from here on goes into the container; answers the former one.
    GsContainer* setTraitsDrawable(GsContainer* container, bool drawImmediately);
    void restoreTraitsDrawable(GsContainer* previous);

    GsModel& model;
    GsView& view;
    GsNode* node = nullptr; // being drawn
    uint32_t regenTypeWord;
    int32_t nesting = 0; // entities on the way to the node
    /// Set by the geometry when the entity has drawn what makes a viewport draw needless.
    bool noViewportDraw = false;
    GsContainer* target = nullptr;

protected:
    struct Parts;
    std::unique_ptr<Parts> parts;

public:
    ZxGiDrawableTraits* traits; // that the entity sets; not owned when replaced for a while
};
