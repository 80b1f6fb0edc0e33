/*
 * Builds the matrix that moves world points into the camera's own axes.
 */
#include "older/KV_Camera.h"

KV_Matrix KV_Camera_Double_Data::viewing_matrix() const {
    const auto cross = [](const KV_Vector_D& a, const KV_Vector_D& b) {
        KV_Vector_D v{a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
        v.normalize();
        return v;
    };
    KV_Vector_D sight{target.x - position.x, target.y - position.y, target.z - position.z};
    sight.normalize();
    // Up need not be at right angles to the sight, only not along it; the second cross product
    // below squares it.
    const KV_Vector_D side = cross(up, sight);
    KV_Matrix matrix = KV_Matrix::allocate(1);
    KV_Matrix_Double_Data& data = matrix.writable_double();
    data.translate(-target.x, -target.y, -target.z);
    data.change_basis(side, cross(sight, side), sight);
    return matrix;
}
