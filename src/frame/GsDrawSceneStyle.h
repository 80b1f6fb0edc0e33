#pragma once

#include "frame/GsBackgroundLook.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"

#include <array>
#include <cstdint>
#include <mutex>

/// Background, ground and camera exposure of a draw view. The main thread writes, the draw thread reads what sync took
/// over.
class GsDrawSceneStyle {
public:
    enum ShadowMode : uint32_t { kNoShadows = 0, kGroundShadow = 1, kAllShadows = 2 };

    struct Data {
        GsBackgroundLook background = GsBackgroundLooks::Solid();
        GsBackgroundLooks::Surroundings surroundings;
        std::array<float, 4> backgroundColor = {0, 0, 0, 1};

        bool reflection = false; ///< the ground mirrors the scene
        double reflectionPlaneOffset = 0;
        uint32_t shadowMode = kNoShadows;
        float shadowPlaneOffset = 0;

        bool toneMapping = false;
        bool highDynamicRange = false;
        bool ambientOcclusion = false;
        struct Exposure {
            float whitePoint = 6500; ///< kelvin
            float factor = 1;
            float saturation = 1;
            float gamma = 1;
            float crushBlacks = 0;
            float burnHighlights = 0;
            float filmIso = 100;
            float cameraShutter = 16;
            float fNumber = 8;
            float focalLength = 50;
            float aperture = 0;
            float vignetting = 0;
            bool operator==(const Exposure&) const = default;
        } exposure, tracedExposure; ///< of the drawn picture, while it maps tones, and of ray-traced ones

        /// Some objects show them that have a visual style of their own.
        bool ownHiddenEdges = false, ownIntersections = false;
        bool operator==(const Data&) const = default;
    };

    /// Main thread. The colour shows where the background leaves something free: red, green, blue from 0 to 1.
    void setBackground(const GsBackgroundLook& background, const std::array<float, 4>& color);
    /// Any other change; the function gets the data to write to.
    template <typename Function>
    void edit(Function function) {
        const std::lock_guard lock(m_mutex);
        function(m_pending);
        m_edited = true;
    }
    void setShadowPlaneHeight(double height);

    /// Draw thread, before each frame.
    void sync();
    /// What the draw thread has seen.
    const Data& current() const { return m_current; }
    /// Of the last change that the draw thread has seen.
    uint64_t stamp() const { return m_stamp; }

private:
    std::mutex m_mutex;
    Data m_pending; ///< under the lock
    bool m_edited = false;
    Data m_current;
    uint64_t m_stamp = 0;
};
