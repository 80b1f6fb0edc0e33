#pragma once

#include "older/KV_Matrix.h"

#include <vector>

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
