#pragma once

#include "capture/QorGeometry.h"
#include "capture/jobs/GsCaptureJob.h"
#include "capture/jobs/GsCommonGeometry.h"
#include "capture/jobs/GsContexts.h"
#include "capture/jobs/GsDrawableTraits.h"
#include "scene/state/GsMarkerOverrideStack.h"

#include <functional>

class GsSceneModel;
class GsNode;
class ZxDbDatabase;
struct GsViewportSnapshot;

/// What an entity draws into when a job asks it to, without a view: every call becomes a drawable in the stream's
/// current list, and what takes long to work out a proxy. On the stack for one drawable. Main thread.
struct GsDrawContext {
    GsDrawContext(GsCaptureJob& job, GsRegenStream& stream, GsSceneModel& model, GsNode& node,
                  GsViewportSnapshot& view);
    ~GsDrawContext();
    GsDrawContext(const GsDrawContext&) = delete;

    /// What is recorded from here on goes into the list. Transforms that the entity left open end with the former one.
    void recordInto(GsRegenStream::Drawables* list);
    void record(GsPtr<GsDrawable> drawable);

    GsCaptureJob& job;
    GsRegenStream& stream;
    GsSceneModel& model;
    GsNode& node; ///< of the drawable that draws
    GsViewportSnapshot& view;
    ZxDbDatabase* database = nullptr;

    // What the host may ask about the draw.
    bool modelFlag = false, worldPass = false, viewportPass = false, nested = false, viewportNested = false;
    /// Only nested drawables count; the rest is there already.
    bool skipsGeometry = false;
    /// Lets a part draw at once that may be gone when the draw ends; false when only a walk can draw it.
    std::function<bool(GsNode&)> recordPart;

    GsPtr<GsMarkerOverrideStack> markers; ///< null: none was ever pushed
    int32_t openTransforms = 0;

    GsDrawableTraits traits{*this};
    GsWorldContext worldContext{*this};
    GsViewportContext viewportContext{*this};
    GsViewportImp viewport{view};
    GsWorldDraw worldDraw{*this};
    GsViewportDraw viewportDraw{*this};
    GsWorldGeometry worldGeometry{*this};
    GsViewportGeometry viewportGeometry{*this};

private:
    GsRegenStream::Drawables* m_output = nullptr;
};
