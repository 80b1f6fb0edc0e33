#pragma once

#include "capture/jobs/GsCaptureJob.h"

class GsNode;
class GsViewState;
class ZxGiDrawable;
struct GsDrawContext;

/// Lets a drawable draw or describe itself, as the context's job asks, into the job's stream. Main thread.
void drawDrawableGsPath(GsDrawContext& context, ZxGiDrawable& drawable);
/// The same at once for the host object of a node, opened through the model that the view is walking. False when it
/// can't be opened.
bool drawObjectNow(GsNode& node, GsViewState& view, uint32_t requests, GsRegenStream& stream);
