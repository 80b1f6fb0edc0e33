/*
 * Shows a block of text at a fixed place on the screen, over a shaded plate and with a shadow
 * behind each line. Changes of text or style only mark the node; updateLayout later rebuilds plate
 * and lines if needed, then positions the whole through a screen space billboard. Callers
 * therefore have to call updateLayout after a change and whenever the view's size may differ.
 */
#include "frame/panes/HudNode.h"

#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/GeometryCodes.h"
#include "render/effects/StockEffects.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/ARenderList.h"
#include "render/scene/Billboard.h"
#include "render/scene/GeometryNode.h"
#include "render/text/SingleTextNode.h"

#include <algorithm>
#include <sstream>

namespace VYR::Tessaro {

HudNode::HudNode(AVirtualDevice* device, const wchar_t* text, uint32_t placement)
    : m_device(device), m_placement(placement), m_text(text ? text : L"HudNode"), m_billboard(new Billboard) {
    m_style.FontName = L"Verdana";
    m_style.Color = {0.8f, 0.8f, 0.0f, 1.0f};
    m_style.Height = 16;
    mFlags |= NonSpatial;
    m_billboard->Mode(1);
    m_billboard->ScreenSpace(true, true);
    AddRefCountedAttachment(Billboard::InterfaceID, m_billboard.Get());
}

HudNode::~HudNode() = default;

// Returns whether the text differs. An equal text leaves the node unmarked, so setting it every
// frame costs no rebuild.
bool HudNode::SetText(const std::wstring& text) {
    if (text == m_text)
        return false;
    m_text = text;
    m_changed = true;
    return true;
}

void HudNode::Style(const Text::TextStyle& style) {
    m_style = style;
    m_changed = true;
}

/// A plate that brightens towards its upper edge.
void HudNode::addBacking() {
    // Compares the whole value, not a bit: only a block placed in the middle without further flags
    // gets the dark opaque plate. One that is also at the right gets the lighter, half transparent
    // one.
    const bool dark = m_placement == kMiddle;
    const float low = dark ? 0.2f : 0.5f, high = dark ? 0.6f : 1.0f, alpha = dark ? 1.0f : 0.5f;
    // Four corners of seven floats, position then colour with alpha: lower left, upper left, lower
    // right, upper right. The two triangles share the edge between corners 1 and 2 and turn the
    // same way.
    const float vertices[] = {0,       0, 0, low, low, high, alpha, 0,       m_height, 0, high, high, high, alpha,
                              m_width, 0, 0, low, low, high, alpha, m_width, m_height, 0, high, high, high, alpha};
    constexpr uint16_t kIndices[] = {2, 1, 0, 1, 2, 3};
    DevCacheManager& caches = *m_device->Caches();
    const AutoPtr<AVertexFormat> format = caches.Formats()->Acquire(kPosition | kColor);
    const AutoPtr<AVertexBuffer> points =
        caches.Buffers()->Acquire(format.Get(), 4, uint32_t(std::size(vertices)), vertices);
    const AutoPtr<AIndexBuffer> indices = caches.Buffers()->Acquire(uint32_t(std::size(kIndices)), 0, true, kIndices);
    IRenderEffect* effect = caches.Effects()->Find(Intern(L"Stock_Solid"));
    if (!points || !indices || !effect)
        return; // the text does without
    const AutoPtr<EffectInstance> instance = effect->CreateInstance();
    if (auto* solid = dynamic_cast<SolidEffectInstance*>(instance.Get())) {
        solid->ColorSource(2);
        solid->VertexColorAlphaFlag(true);
    }
    const AutoPtr<GeometryNode> plate = new GeometryNode;
    const float box[6] = {0, 0, 0, m_width, m_height, 0};
    plate->RenderGeometry(new SimpleMesh(kTriangleList, points.Get(), indices.Get(), box));
    plate->EffectInst(instance.Get());
    plate->mFlags |= NoDatabaseObject;
    AddChild(plate.Get());
}

void HudNode::rebuild() {
    constexpr float kMargin = 4;
    World(new ARenderList);
    std::vector<std::wstring> lines;
    std::wistringstream text(m_text);
    // A line break at the end adds no line, but an empty line in between counts. Empty text gives
    // no lines and leaves a plate of margin size, 4 by 4.
    for (std::wstring line; std::getline(text, line);)
        lines.push_back(line);

    std::vector<AutoPtr<Text::SingleTextNode>> nodes;
    float width = 0, lineHeight = m_style.Height;
    for (const std::wstring& line : lines) {
        // The shadow comes first, so even indices in nodes are shadows, odd ones are texts, and i
        // / 2 is the line. The placing loop below depends on this.
        for (const bool isShadow : {true, false}) {
            const AutoPtr<Text::SingleTextNode> node = new Text::SingleTextNode;
            Text::TextStyle style = m_style;
            style.ColorSet = 1;
            if (isShadow)
                style.Color = {0, 0, 0, 1};
            style.Color.w = 0.999f; // drawn with the transparent plate, after it
            node->DefaultTextStyle(style);
            node->TextData(line.c_str());
            node->mFlags |= NoDatabaseObject;
            nodes.push_back(node);
        }
        float lineWidth = 0, height = 0;
        nodes.back()->Extent(lineWidth, height);
        width = std::max(width, lineWidth);
        lineHeight = std::max(lineHeight, height);
    }
    m_width = width + kMargin;
    m_height = lineHeight * float(lines.size()) + kMargin;
    // Needs the width and height just computed, and adds the plate ahead of the texts.
    addBacking();
    for (size_t i = 0; i < nodes.size(); ++i) {
        const float shift = i % 2 == 0 ? 1.0f : 0.0f; // shadows lie lower and to the right
        // Counts down from the upper edge, with the baseline at 0.8 of the line height. Three
        // lines of height 20 make a block 64 high, with baselines at 46, 26 and 6.
        const float baseline = m_height - lineHeight * (float(i / 2) + 0.8f) - kMargin / 2;
        Matrix4<double> place;
        place.m[3][0] = kMargin / 2 + shift;
        place.m[3][1] = baseline - shift;
        nodes[i]->WorldMatrix(place, nullptr);
        AddChild(nodes[i].Get());
    }
}

bool HudNode::updateLayout(int width, int height) {
    if (!m_changed && width == m_viewWidth && height == m_viewHeight)
        return false;
    // A new view size alone moves the block without rebuilding it. The rebuild must come first
    // otherwise, as the position depends on the new width and height.
    if (m_changed)
        rebuild();
    m_changed = false;
    m_viewWidth = width;
    m_viewHeight = height;
    // Screen positions count from the lower left corner.
    float x = 0, y = float(height) - m_height;
    // Without flags the block sits at the upper left; bottom wins over middle, and right over
    // centre. For a view 1080 high and a block of 64, y is 1016 at the top, 508 in the middle and
    // 0 at the bottom.
    if (m_placement & kBottom)
        y = 0;
    else if (m_placement & kMiddle)
        y /= 2;
    if (m_placement & kRight)
        x = float(width) - m_width;
    else if (m_placement & kCentre)
        x = (float(width) - m_width) / 2;
    m_billboard->ScreenPosition({x, y, 0});
    return true;
}

} // namespace VYR::Tessaro
