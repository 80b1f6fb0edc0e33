#pragma once

#include "older/KV_Matrix.h"

/// The number of points in front of the eye and inside the rectangle. 0 only when all lie beyond one same side, else at
/// least 1, so that a box around the whole view is not culled.
int KW_Transform_And_Clip(const KV_Matrix& toDevice, int count, const KV_Point_D* points,
                          const KV_Int_Rectangle& hardClip);
