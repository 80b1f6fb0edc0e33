#pragma once

#include "render/scene/GroupNode.h"
#include "render/text/TextStyle.h"

#include <string>
#include <vector>

namespace VYR::Graphics {
class Billboard;
class GeometryNode;
} // namespace VYR::Graphics

namespace VYR::Tessaro {
using namespace VYR::Graphics;

/// A block of text fixed to the window, with a shadow on a pale plate. Made by the pane set for its statistics; draw
/// thread.
class HudNode : public GroupNode {
    VYR_INTERFACE(HudNode, GroupNode, L"Tessaro.HudNode")
    /// Where in the view; without any it stands in the upper left corner. Bits.
    enum Placement : uint32_t { kMiddle = 0x1, kBottom = 0x2, kCentre = 0x10, kRight = 0x20 };

    HudNode(AVirtualDevice* device, const wchar_t* text, uint32_t placement);
    ~HudNode() override;

    /// False for the text that is shown already.
    bool SetText(const std::wstring& text);
    void Style(const Text::TextStyle& style);
    /// Takes over what changed and keeps the place in a view of that size; true when the picture changes.
    bool updateLayout(int width, int height);

private:
    void rebuild();
    void addBacking();

    AVirtualDevice* const m_device;
    const uint32_t m_placement;
    std::wstring m_text;
    Text::TextStyle m_style;
    AutoPtr<Billboard> m_billboard;
    float m_width = 0, m_height = 0;
    int m_viewWidth = 0, m_viewHeight = 0;
    bool m_changed = true;
};

} // namespace VYR::Tessaro
