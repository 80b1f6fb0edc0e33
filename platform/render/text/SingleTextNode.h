// A string in the scene. Built on the main thread, laid out at realization. Baseline along x from the node's origin.
#pragma once

#include <vector>

#include "render/objects/ArrayList.h"
#include "render/scene/ChangePacket.h"
#include "render/scene/GeometryNode.h"
#include "render/text/TextStyle.h"

namespace VYR::Text {

/// Counted attachment of text nodes: effect instead of the stock one.
extern const UString* const strTextEffectInstance;
using EffectResolver = bool (*)(AAttachable& node, AutoPtr<EffectInstance>& out);

class TextChangePacket : public Graphics::ChangePacket {
    VYR_INTERFACE(TextChangePacket, ChangePacket, L"TextChangePacket")
    explicit TextChangePacket(ATextNode*);
    ~TextChangePacket() override;

    void NewTextColor(const float4&);
    /// Null removes the attachment.
    void NewTextEffectInstance(EffectInstance*);
    void NewEffectCallback(EffectResolver);
    void NewDrawOrderZ(bool);
    void NewFontKerning(bool);
    bool UpdateNode() override;
    IChangePacket* MergeChanges(IChangePacket* other) override;
    int ChangeCount() const override;
    ChangePacket* New() const override;
    void Copy(const ChangePacket&) override;

private:
    float4 mColor;
    AutoPtr<EffectInstance> mEffect;
    EffectResolver mResolver = nullptr;
    bool mHasColor = false, mHasEffect = false, mHasResolver = false, mDrawOrderZ = false, mHasDrawOrderZ = false,
         mKerning = false, mHasKerning = false;
};

class ATextNode : public GeometryNode {
    VYR_INTERFACE(ATextNode, GeometryNode, L"ATextNode")
    enum ETextFlag : std::uint32_t {
        DrawOrderZ = 0x80,
        OwnEffect = 0x100,
        Kerning = 0x200,
        GlyphsPlaced = 0x20000,
        OutsideColor = 0x40000 ///< the drawing's extra colour holds, else that of the style
    };

    ATextNode();
    ~ATextNode() override;

    const std::wstring& TextData() const { return mText; }
    void TextData(const wchar_t*);
    const TextStyle& DefaultTextStyle() const { return mTextStyle; }
    void DefaultTextStyle(const TextStyle&);
    void TextColor(const float4&);
    void SetTextFlags(std::uint32_t bits, bool on);
    std::uint32_t TextFlags() const { return mTextFlags; }
    void UseDrawOrderZ(bool on) { SetTextFlags(DrawOrderZ, on); }
    bool UseDrawOrderZ() const { return (mTextFlags & DrawOrderZ) != 0; }
    /// Start of each character along the writing.
    void SetGlyphPositions(const _ArrayList<float, NoLifetime<float>>&);
    /// Asked for the effect of each run; null = none.
    void EffectCallback(EffectResolver resolver);
    void InvalidateRealization();
    /// Right at once after text and style are set.
    void Extent(float& width, float& height) const;
    TextLayout Layout() const;
    /// Glyph contours: a list of glyphs, each a list of contour groups, each a list of contours; null without any.
    AutoPtr<ListOfCurves<float>> Outlines();

    using GeometryNode::WorldBox;
    SBox3 WorldBox() override;
    /// As large as a few characters: their size decides how closely outlines follow their curves.
    SBox3 LODBox() const override;
    bool HasLODs() const override { return true; }
    /// The level that is there, so that a pick needs no other outlines than the picture.
    int PickLevel() const;
    void RealizeNode(ADrawContext&, TraversalState&, IteratorPtr& children) override;
    IChangePacket* NewChangePacket() override;

private:
    AutoPtr<SimpleMesh> MakeMesh(AVirtualDevice*, int level) const;
    AutoPtr<EffectInstance> RunEffect(AVirtualDevice*);

    std::wstring mText;
    TextStyle mTextStyle;
    std::uint32_t mTextFlags = 0;
    std::vector<float> mPositions;
    int mLevel = 0; ///< what was made last
    EffectResolver mResolver = nullptr;
};

class SingleTextNode : public ATextNode {
    VYR_INTERFACE(SingleTextNode, ATextNode, L"SingleTextNode")
    SingleTextNode();
    ~SingleTextNode() override;
    TextChangePacket* NewChangePacket() override;
};

} // namespace VYR::Text
