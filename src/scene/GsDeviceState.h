#pragma once

#include "common/GsStamped.h"

#include <array>
#include <cstdint>

class GsDrawDevice;

/// What drawings may know of the device that shows them: its colours, line weights and highlights. GsDevice, the host's
/// device, derives from it. Main thread.
class GsDeviceState {
public:
    enum Kind : uint32_t { kScreen = 0, kOffscreen = 1, kRefused = 2 };

    uint32_t kind() const { return m_kind; }
    int32_t width() const { return m_maxX + 1; }
    int32_t height() const { return m_maxY + 1; }
    /// Silhouettes and halo gaps are wider in large windows and narrower in small ones.
    double silhouetteScale() const { return width() > 1000 ? width() * 0.001 : width() < 250 ? width() * 0.004 : 1.0; }
    /// Its counterpart on the draw thread.
    GsDrawDevice* drawDevice() const { return m_drawDevice; }
    /// 0xAARRGGBB, as all colours here except the host's.
    /// Opaque: palettes that differ in the highest byte alone count as one.
    uint32_t logicalColor(uint8_t index) const { return 0xFF000000 | m_logicalColors[index]; }
    uint32_t backgroundColor() const { return m_backgroundColor; }

    struct LineWeights {
        bool display = false;
        bool inPixels = true; ///< else in millimetres, times the scale
        double scale = 1.0;
        int32_t mode = 0;    ///< devices of fewer pixels draw thinner lines; 0: all draw the same
        double share = 1.0;  ///< of their width that lines have for it
        int32_t current = 0; ///< the host's weight of lines without one
        uint64_t stamp = 0;  ///< of the last change that lines show
    };
    const LineWeights& lineWeights() const { return m_lineWeights; }
    /// By the host's line-weight index; 0 is "no weight".
    const std::array<float, 24>& lineWeightTable() const { return m_lineWeightTable; }

    /// How highlights look; the host's values.
    struct HighlightSettings {
        std::array<uint32_t, 4> values = {0, 2, 1, 5};
        uint8_t flag = 0;
    };
    HighlightSettings& highlightSettings() { return m_highlightSettings; }
    const HighlightSettings& highlightSettings() const { return m_highlightSettings; }
    /// Whether letters of a text close up as their font says, and since when.
    const GsStamped<bool>& fontKerning() const { return m_fontKerning; }

protected:
    explicit GsDeviceState(uint32_t kind) : m_kind(kind) {}
    ~GsDeviceState() = default;

    const uint32_t m_kind;
    int32_t m_maxX = 0;
    int32_t m_maxY = 0;
    GsDrawDevice* m_drawDevice = nullptr;
    std::array<uint32_t, 256> m_logicalColors{}; ///< 0xAARRGGBB
    uint32_t m_backgroundColor = 0xFF000000;
    LineWeights m_lineWeights;
    std::array<float, 24> m_lineWeightTable{};
    HighlightSettings m_highlightSettings;
    GsStamped<bool> m_fontKerning{true};
};
