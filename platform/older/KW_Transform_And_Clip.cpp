#include "older/KW_Transform_And_Clip.h"

#include <algorithm>

int KW_Transform_And_Clip(const KV_Matrix& toDevice, int count, const KV_Point_D* points,
                          const KV_Int_Rectangle& clip) {
    double m[4][4];
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            m[i][j] = toDevice ? toDevice->element(i, j) : i == j;
    // The rectangle's last pixels belong to it.
    const double left = clip.left, right = clip.right + 1.0;
    const double bottom = std::min(clip.bottom, clip.top), top = std::max(clip.bottom, clip.top) + 1.0;
    int inside = 0, beyondAll = 31;
    for (int i = 0; i < count; ++i) {
        const KV_Point_D& p = points[i];
        const auto column = [&](int j) { return p.x * m[0][j] + p.y * m[1][j] + p.z * m[2][j] + m[3][j]; };
        // Compared before the division, which would fold what lies behind the eye into the view.
        const double x = column(0), y = column(1), w = column(3);
        const int beyond =
            (x < left * w) | (x > right * w) << 1 | (y < bottom * w) << 2 | (y > top * w) << 3 | (w <= 0) << 4;
        beyondAll &= beyond;
        inside += beyond == 0;
    }
    return count <= 0 || beyondAll ? 0 : std::max(inside, 1);
}
