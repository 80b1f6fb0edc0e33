#pragma once

#include "host/ZxGeVector3d.h"
#include "older/KV_Segment_Set.h"

class GsViewState;
class ZxGiVertexData;
struct KvShellResult;

// Shared by the conversions of shells and meshes.

inline KV_Point toKvPoint(const ZxGeVector3d& vector) { return {float(vector.x), float(vector.y), float(vector.z)}; }
/// The direction of any vector that has one, however short.
ZxGeVector3d unitOrZero(const ZxGeVector3d& vector);
inline bool isNearZero(const ZxGeVector3d& vector) { return !(vector.dotProduct(vector) > 2e-6); }

/// Each vertex gets the mean of the triangles around it.
void computeVertexNormals(KV_Segment_Set_Data& set);
/// Notes whether the triangles wind as the normals say.
void updateWindingFlag(KV_Segment_Set_Data& set);
/// The host's colours and texture coordinates of the first vertices.
void setVertexAttributes(KV_Segment_Set_Data& set, KvShellResult& result, const ZxGiVertexData& vertices, size_t count,
                         GsViewState* view);
