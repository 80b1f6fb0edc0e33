#pragma once

#include "older/KV_Matrix.h"
#include "render/geometry/Matrix4.h"
#include "render/objects/AutoPtr.h"

// The older library's matrices in the form of the render library; both are for row vectors. Any thread.

/// In single precision, row by row; the identity for an empty handle.
void copyMatrixToFloat4x4(const KV_Matrix& matrix, float (&elements)[16]);
VYR::Objects::AutoPtr<VYR::Objects::SharedMatrix> makeSharedMatrix(const KV_Matrix& matrix);
KV_Matrix toKvMatrix(const VYR::Objects::Matrix4<double>& matrix);

VYR::Objects::double3 transformPointByDevMatrix(const VYR::Objects::ADevMatrix& matrix,
                                                const VYR::Objects::double3& point);
void transformPolypointByMatrix(VYR::Objects::PointArray<double>& points, const KV_Matrix& matrix);
