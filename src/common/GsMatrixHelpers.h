#pragma once

#include "host/ZxGeMatrix3d.h"
#include "host/ZxGePoint2d.h"
#include "older/KV_Matrix.h"

#include <array>
#include <cstdint>
#include <vector>

struct GsBounds;

// Arithmetic between the host's matrices (column vectors) and those of the older library (row vectors, the transpose).
// Any thread.

KV_Matrix toKvMatrix(const ZxGeMatrix3d& matrix);
/// An empty handle gives the identity.
ZxGeMatrix3d copyKvMatrixToGeMatrix(const KV_Matrix& matrix);
/// First a, then b.
KV_Matrix multiplyKvMatrix(const KV_Matrix& a, const KV_Matrix& b);
KV_Matrix translationKvMatrix(double x, double y, double z);

/// World to view: the eye moves to the origin and the three directions become the axes.
KV_Matrix buildViewingMatrix(const ZxGePoint3d& eye, const ZxGeVector3d& x, const ZxGeVector3d& y,
                             const ZxGeVector3d& z);
/// From the field, in which x and y run from -1 to 1, to the pixels of a viewport and its depth range.
KV_Matrix buildDeviceMatrix(int32_t depthBits, int32_t left, int32_t top, int32_t right, int32_t bottom,
                            double pixelAspect, double fieldAspect, double depthScale, bool stretch, bool perspective);

/// Model units per device unit at a point, for a step in model space; infinite where nothing can be said.
double inverseProjectedLength(const ZxGePoint3d& point, const ZxGeVector3d& step, const ZxGeMatrix3d& matrix);
/// Model units per device unit.
double unitsPerDeviceUnit(const ZxGeMatrix3d& model, const ZxGeMatrix3d& projection);

/// Where a camera stands and looks.
struct GsLineOfSight {
    ZxGePoint3d eye, target;
    ZxGeVector3d up;
    ZxGeTol tolerance;
};
/// How many pixels a unit at the point takes, x across the view and y up; 1 where nothing can be said. The matrices
/// lead from the world to the field, and on to the device.
ZxGePoint2d pixelsPerUnit(const ZxGePoint3d& point, const GsLineOfSight& sight, const ZxGeMatrix3d& toField,
                          const ZxGeMatrix3d& toDevice);

bool isFiniteNumber(double value) noexcept;
bool isFinitePoint(const ZxGePoint3d& point) noexcept;
/// The box around the box under an affine host matrix; an empty box stays empty.
GsBounds transformBoxByMatrix(const GsBounds& box, const ZxGeMatrix3d& matrix);

/// Weights of a bell curve about the middle of `count` samples; they add up to the scale.
std::vector<float> gaussianKernel(double scale, double offset, double sigma, int32_t count, double step);
