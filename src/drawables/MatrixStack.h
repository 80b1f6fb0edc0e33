#pragma once

#include "older/KV_Matrix.h"

#include <vector>

struct ZxGeMatrix3d;

/// The transforms that a walk over drawables has gone through to measure them; the last one is in force. Starts with
/// the identity.
class MatrixStack {
public:
    MatrixStack() : m_matrices{KV_Matrix::allocate(1)} {}

    const KV_Matrix& top() const noexcept { return m_matrices.back(); }
    size_t size() const noexcept { return m_matrices.size(); }
    /// Applies the matrix before everything that is in force already.
    void push(const KV_Matrix& matrix);
    /// Keeps the bottom matrix, whatever an entity's unbalanced pops do.
    void pop() noexcept {
        if (m_matrices.size() > 1)
            m_matrices.pop_back();
    }

private:
    std::vector<KV_Matrix> m_matrices;
};

/// A new double-precision matrix with the host matrix's effect.
KV_Matrix toKvMatrix(const ZxGeMatrix3d& matrix);
ZxGeMatrix3d toHostMatrix(const KV_Matrix& matrix);
/// The first matrix followed by the second.
KV_Matrix multiplyKvMatrix(const KV_Matrix& first, const KV_Matrix& second);
void translateKvMatrix(KV_Matrix& matrix, double x, double y, double z);
void setKvMatrixIdentitySingle(KV_Matrix& matrix);
void setKvMatrixIdentityDouble(KV_Matrix& matrix);
