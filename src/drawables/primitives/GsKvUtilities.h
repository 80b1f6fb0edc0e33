#pragma once

#include "common/GsColorValue.h"

#include <cstdint>

class KV_Segment_Set;
class KV_Shader;

// Small operations on the older library's objects that several rooms share.

/// The largest segment index of a list of lines; -1 without any.
int32_t connectivityMaxSegmentIndex(const KV_Segment_Set& set);
