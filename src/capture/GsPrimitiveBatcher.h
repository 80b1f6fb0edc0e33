#pragma once

#include "drawables/primitives/GsPolylineBatch.h"
#include "scene/GsDrawable.h"

#include <utility>

class GsContainer;
class GsViewState;
class KV_Segment_Set_Data;

/// Hands what an entity draws to the container that records it. Runs of small primitives of a kind are merged into few
/// big ones on the way, and attributes that are in force already are left out. Member of a GsGeometryCollector, main
/// thread.
class GsPrimitiveBatcher {
public:
    explicit GsPrimitiveBatcher(GsViewState& view) : m_view(view) {}
    GsPrimitiveBatcher(const GsPrimitiveBatcher&) = delete;

    /// The only way into the container for what is captured.
    void addDrawableBatched(GsPtr<GsDrawable> drawable);
    /// The short way for a plain polyline when others are waiting. False when it has to come as a drawable.
    bool joinPolylines(const GsGeometryMarks& marks, uint32_t count, const ZxGePoint3d* points, int64_t selectionMarker,
                       int64_t baseMarker);
    /// Ends the open run: merges it and adds the result.
    void flushPrimitiveBatch() { flush(false); }
    /// The same when nothing more comes into the container.
    void finish() { flush(true); }
    /// Before an attribute goes into the container by another way.
    void forgetAttributes() noexcept { m_lastColor = m_lastMaterial = nullptr; }

    GsContainer* target = nullptr; ///< not owned
    bool drawImmediately = true;   ///< what is added is also drawn for the view
    /// Small lines that are all that shows of what comes into the container are kept out of it and not drawn yet: they
    /// may be merged with others.
    bool holdsBackShape = false;
    GsPtr<GsDrawable> heldBack; ///< by the last finish

private:
    /// Kinds of primitives that merge, in the order in which they leave a run: polylines go before or with linestrips.
    enum Kind { kTristrips, kRenderBuffers, kLinestrips, kPoints, kKinds };

    /// Above this a primitive is big enough on its own.
    static constexpr int kMostPoints = 20000;

    static const KV_Segment_Set_Data& pointsOf(Kind kind, const GsDrawable& drawable);
    static bool canMerge(Kind kind, const GsDrawable& first, const GsDrawable& next);
    void flush(bool isLast) {
        if (m_only) {
            m_pendingType = 0;
            emit(std::move(m_only), isLast);
        } else if (m_pendingType != 0) {
            mergePending(isLast);
        }
    }
    void mergePending(bool isLast);
    void emit(GsPtr<GsDrawable> drawable, bool isLast);
    /// Whether there is nothing in the container that shows.
    bool hasOnlySettings() const;
    void addDrawableToTarget(GsPtr<GsDrawable> drawable);
    /// What has joined the run so far.
    GsDrawableList& run(Kind kind);
    void startPrimitiveBatch(Kind kind, GsPtr<GsDrawable> drawable);
    void append(Kind kind, GsPtr<GsDrawable> drawable);
    void addToOthers(GsPtr<GsDrawable> drawable);
    void addAttribute(GsPtr<GsDrawable> drawable, const GsDrawable*& last);
    void batchPolyline(GsPtr<GsDrawable> drawable);
    void batchPoint(GsPtr<GsDrawable> drawable);
    /// Whether a point or polyline marked like that may become one with those of the open run.
    bool mayJoin(GsGeometryMarks first, GsGeometryMarks next) const;
    bool mayJoinPolylines(const GsGeometryMarks& next) const;
    /// It isn't the only one any more.
    void gatherOnly();
    void batchMergeable(Kind kind, GsPtr<GsDrawable> drawable);
    void batchRenderBuffer(GsPtr<GsDrawable> drawable);
    void joinOrAdd(Kind kind, GsPtr<GsDrawable> drawable, bool joins);

    GsViewState& m_view;
    GsPtr<GsDrawable>
        m_only; ///< a polyline, or a shape, as long as the run is just that: most entities draw nothing else
    GsPolylineBatch m_polylines;      ///< of the run, unless it is just one
    GsDrawableList m_pending[kKinds]; ///< by way of run
    uint32_t m_pendingType = 0;       ///< of the drawable that joined last; 0: no run is open
    bool m_exclusiveRun = false;      ///< started by a primitive with colours of its own: points and polylines end it
    const GsDrawable* m_lastColor = nullptr; ///< only compared
    const GsDrawable* m_lastMaterial = nullptr;
};
