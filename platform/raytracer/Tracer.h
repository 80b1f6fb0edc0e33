// Follows light from the eye back to the lights. One object traces one picture of a scene; its pixels gather samples
// until they come to rest. Draw thread, which shares the work out to all processors.
#pragma once

#include <chrono>
#include <vector>

#include "raytracer/Environments.h"
#include "raytracer/Scene.h"

namespace VYR::Devices {
class GraphicScheme;
}

namespace VYR::Lumex {

/// What a picture is taken of, beside the scene; put in place before each step.
using Objects::Matrix4;

struct Shot {
    Matrix4<double> view, projection;
    int width = 0, height = 0;
    const Devices::GraphicScheme* lights = nullptr;
    ARefCountedEnvironment* background = nullptr; ///< behind the scene, or null
    const LumexShaderInterface::AEnvironment* surroundings = nullptr;
    float4 backgroundColor;
    float3 exposure{1, 1, 1}; ///< of all but flat backgrounds
    bool lightWeight = false;
    int threads = 0;
};

class Tracer {
public:
    /// The next samples of each pixel; stops at the end of the level, or in time once each pixel has one.
    void Step(const Scene&, const Shot&, std::chrono::steady_clock::time_point end);
    void Clear();
    /// Whole levels done, and the part of the running one.
    float Level() const;
    /// Words 0xAABBGGRR, top row first.
    void Picture(std::vector<std::uint32_t>& words) const;
    /// That were followed so far, from the eye, from face to face and to the lights.
    std::uint64_t Rays() const { return m_rays; }
    int Width() const { return m_width; }
    int Height() const { return m_height; }

private:
    int m_width = 0, m_height = 0;
    std::vector<float4> m_sums;
    std::vector<std::uint32_t> m_counts;
    std::uint64_t m_rays = 0;
    int m_level = 0;
    int m_pass = 0;    ///< within the level
    int m_row = 0;     ///< of the pass
    int m_samples = 0; ///< of the pixels above that row
};

} // namespace VYR::Lumex
