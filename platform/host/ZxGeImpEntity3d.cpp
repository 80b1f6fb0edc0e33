#include "host/ZxGeImpEntity3d.h"

#include "host/ZxGePlane.h"

#include <cstdlib>

bool ZxGeImpEntity3d::isKindOf(int type, bool) const { return type == this->type(true); }
int ZxGeImpEntity3d::type(bool) const { return std::abs(int(entityType)); }

void ZxGeImpEntity3d::translateBy(const ZxGeVector3d& offset) { transformBy(ZxGeMatrix3d::translation(offset)); }

void ZxGeImpEntity3d::rotateBy(double angle, const ZxGeVector3d& axis, const ZxGePoint3d& centre) {
    transformBy(ZxGeMatrix3d().setToRotation(angle, axis, centre));
}

void ZxGeImpEntity3d::mirror(const ZxGePlane& plane) {
    double n[3], d;
    plane.getCoefficients(n[0], n[1], n[2], d);
    const double square = n[0] * n[0] + n[1] * n[1] + n[2] * n[2];
    if (square == 0)
        return;
    ZxGeMatrix3d matrix;
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j)
            matrix(i, j) -= 2 * n[i] * n[j] / square;
        matrix(i, 3) = -2 * n[i] * d / square;
    }
    transformBy(matrix);
}

void ZxGeImpEntity3d::scaleBy(double factor, const ZxGePoint3d& centre) {
    const ZxGeVector3d offset = centre - ZxGePoint3d();
    transformBy(ZxGeMatrix3d::translation(offset) * ZxGeMatrix3d::scaling(factor, factor, factor) *
                ZxGeMatrix3d::translation(-offset));
}
