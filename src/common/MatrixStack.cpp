#include "common/MatrixStack.h"

void MatrixStack::push(const KV_Matrix& matrix) {
    KV_Matrix product;
    matrix.multiply(top(), product);
    m_places.push_back({product, isOnScreen()});
}
