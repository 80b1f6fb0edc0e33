#pragma once

#include "common/GsBounds.h"
#include "older/KV_Matrix.h"

#include <vector>

/// The transforms and clip boundaries that a walk over drawables has gone through to measure them; the last transform
/// is in force, and all boundaries are. Starts with the identity.
class MatrixStack {
public:
    MatrixStack() : m_places{{KV_Matrix::allocate(1)}} {}

    const KV_Matrix& top() const noexcept { return m_places.back().toModel; }
    size_t size() const noexcept { return m_places.size(); }
    /// Applies the matrix before everything that is in force already.
    void push(const KV_Matrix& matrix);
    /// What follows stands where the matrix says, whatever is in force.
    void pushPlace(const KV_Matrix& matrix) { m_places.push_back({matrix}); }
    /// What follows has its place on the screen: there is none in the model.
    void pushScreen() { m_places.push_back({top(), true}); }
    /// Keeps the bottom matrix, whatever an entity's unbalanced pops do.
    void pop() noexcept {
        if (m_places.size() > 1)
            m_places.pop_back();
    }

    /// Of what follows only that counts which lies in the box, given in the model.
    void pushClip(const GsBounds& box);
    void popClip() noexcept {
        if (!m_clips.empty())
            m_clips.pop_back();
    }

    bool isOnScreen() const noexcept { return m_places.back().isOnScreen; }
    /// Widens the bounds by a box that stands here.
    void addTo(GsBounds& bounds, GsBounds box) const;

private:
    struct Place {
        KV_Matrix toModel;
        bool isOnScreen = false;
    };
    std::vector<Place> m_places;
    std::vector<GsBounds> m_clips;
};
