#pragma once

#include "common/GsColorValue.h"

#include <cstdint>

class KV_Segment_Set;
class KV_Shader;

// Small operations on the older library's objects that several rooms share.

/// Sets the connectivity list (see KV_Vertex_Set_Data); the set is copied first when it is shared.
void setKvConnectivity(KV_Segment_Set& set, int32_t length, const int32_t* words, bool flag);
/// The largest segment index of a list of lines; -1 without any.
int32_t connectivityMaxSegmentIndex(const KV_Segment_Set& set);
/// Whether the material comes with one of the host's material assets.
bool hasExtendedMaterialData(const KV_Shader& material);
/// A true colour of parts from 0 to 1.
GsColorValue colorFromUnitFloats(double red, double green, double blue, double alpha);
