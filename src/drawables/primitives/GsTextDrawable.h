#pragma once

#include "host/ZxGeMatrix3d.h"
#include "render/geometry/SBox.h"
#include "render/text/TextStyle.h"
#include "scene/GsGeometry.h"

/// A run of text in one font; the render library lays out its characters. Filled on any thread, then main thread.
class GsTextDrawable : public GsGeometry {
public:
    enum TextFlag : uint32_t { kUpsideDown = 0x1, kBackward = 0x2, kVertical = 0x4 };

    GsTextDrawable(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                   std::wstring text, uint32_t textFlags, const VYR::Text::TextStyle& style, uint32_t drawFlags);

    void draw(GsViewState& view) override { drawInPlace(view); }
    uint32_t drawableType() const noexcept override { return GsDrawableType::TextDrawable; }
    std::string className() const override { return "GsTextDrawable"; }
    /// Body: rendernodes/GsTextNodes.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    void computeBounds(GsBounds& bounds) const override;

    const std::wstring& text() const noexcept { return m_text; }
    const VYR::Text::TextStyle& style() const noexcept { return m_style; }
    uint32_t textFlags() const noexcept { return m_textFlags; }
    /// From the text's own frame, in which it is written along x, into the model.
    ZxGeMatrix3d placement() const;
    /// Where each character starts along the writing; null: as the font has it.
    virtual const std::vector<float>* starts() const { return nullptr; }

protected:
    /// Widens the box of the text as the font has it.
    virtual void adjustExtents(VYR::Objects::SBox2&) const {}

private:
    const ZxGePoint3d m_position;
    const ZxGeVector3d m_normal, m_direction;
    const std::wstring m_text;
    const VYR::Text::TextStyle m_style;
    const uint32_t m_textFlags;
};

/// A text whose host says where each character starts.
class GsBoundTextDrawable final : public GsTextDrawable {
public:
    /// One start for each character.
    GsBoundTextDrawable(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                        std::wstring text, uint32_t textFlags, const VYR::Text::TextStyle& style, uint32_t drawFlags,
                        std::vector<float> starts)
        : GsTextDrawable(position, normal, direction, std::move(text), textFlags, style, drawFlags),
          m_starts(std::move(starts)) {}

    std::string className() const override { return "GsBoundTextDrawable"; }
    const std::vector<float>* starts() const override { return &m_starts; }

protected:
    void adjustExtents(VYR::Objects::SBox2& box) const override;

private:
    const std::vector<float> m_starts;
};
