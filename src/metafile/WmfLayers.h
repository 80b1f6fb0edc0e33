#pragma once

#include "render/geometry/Matrix4.h"
#include "windows/DeviceCalls.h"

#include <cfloat>
#include <cmath>
#include <vector>

/// How high something lies over the planes in which most of a drawing's areas lie, as the page sees it: what is higher
/// covers what is lower. Of places on the page, with their depth.
class WmfHeights {
public:
    static constexpr double kSameDepth = 1e-7;

    /// The planes' normal. Without one they are those of the page.
    WmfHeights() = default;
    WmfHeights(const VYR::Objects::double3& normal, const VYR::Objects::Matrix4<double>& worldToPage);

    /// False when the planes are seen from their edges: heights then don't say what covers what.
    bool areSeen() const {
        return m_isPerspective || std::abs(m_above.z) > 1e-9 * (std::abs(m_above.x) + std::abs(m_above.y));
    }
    double operator()(const VYR::Objects::double3& place) const;
    /// That place of the page, as high as the other one.
    VYR::Objects::double3 levelWith(const VYR::Objects::double3& other, double x, double y) const;
    /// Whether these are one height: no depth buffer tells them apart. Below and above all others isn't one of them.
    bool isSame(double a, double b) const {
        return std::isfinite(a - b) && std::abs(a - b) <= (m_isPerspective ? std::abs(a) : 1) * m_same;
    }

    /// The next ones.
    double above(double height) const { return height + step(height); }
    double below(double height) const { return height - step(height); }
    /// As in a plan: what is higher is nearer to the eye, wherever it lies on a page.
    bool areDepths() const;

private:
    double step(double height) const { return (m_isPerspective ? std::abs(height) : 1) * 4 * m_same; }

    VYR::Objects::double4 m_above{0, 0, -1, 0}, m_weight{0, 0, 0, 1};
    double m_eye = 0; ///< of a perspective view: what is nearer to its height covers the rest
    bool m_isPerspective = false;
    double m_same = kSameDepth;
};

/// Takes what is painted, and paints it once all is known: from the lowest height to the highest, and in the order in
/// which it came where it has one height.
class WmfLayers final : public windows::DeviceCalls {
public:
    explicit WmfLayers(windows::DeviceContext& paper, const WmfHeights& heights) : m_paper(paper), m_heights(heights) {
        state = paper.state;
    }
    ~WmfLayers() override { paint(); }
    WmfLayers(const WmfLayers&) = delete;

    /// Below and above all heights.
    static constexpr double kLowest = -HUGE_VAL, kHighest = HUGE_VAL;
    /// Over the faces of bodies, below all lines that are seen.
    static constexpr double kHidden = -DBL_MAX;
    double height = kHighest; ///< of what comes next

private:
    void keep(Call&& call) override {
        m_heightsOfCalls.push_back(height);
        DeviceCalls::keep(std::move(call));
    }
    void paint();

    windows::DeviceContext& m_paper;
    const WmfHeights& m_heights;
    std::vector<double> m_heightsOfCalls;
};
