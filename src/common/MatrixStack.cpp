#include "common/MatrixStack.h"

namespace {
void setIdentity(KV_Matrix& matrix, int precision) {
    if (matrix && matrix->precision() == precision)
        matrix.writable().set_identity();
    else
        matrix = KV_Matrix::allocate(precision);
}
} // namespace

void MatrixStack::push(const KV_Matrix& matrix) {
    KV_Matrix product;
    matrix.multiply(top(), product);
    m_matrices.push_back(product);
}

void setKvMatrixIdentitySingle(KV_Matrix& matrix) { setIdentity(matrix, 0); }
void setKvMatrixIdentityDouble(KV_Matrix& matrix) { setIdentity(matrix, 1); }
