#pragma once

#include "host/ZxGsDCRect.h"

class GsViewState;
struct GsBounds;

/// The part of the view that the box may touch, from the view's lower-left pixel; the empty rectangle for an empty box.
/// Main thread.
ZxGsDCRect projectBoundsToView(GsViewState& view, const GsBounds& bounds);
