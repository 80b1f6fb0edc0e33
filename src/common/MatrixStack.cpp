#include "common/MatrixStack.h"

namespace {} // namespace

void MatrixStack::push(const KV_Matrix& matrix) {
    KV_Matrix product;
    matrix.multiply(top(), product);
    m_matrices.push_back(product);
}
