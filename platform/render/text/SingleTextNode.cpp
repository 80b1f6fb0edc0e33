#include "render/text/SingleTextNode.h"

#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/effects/StockEffects.h"
#include "render/geometry/Curve.h"
#include "render/meshes/MeshMaker.h"
#include "render/scene/AttributeLODList.h"
#include "render/scene/TraversalState.h"
#include "render/text/TextGlobalSetting.h"
#include "render/text/TextLayout.h"

namespace VYR::Text {

const UString* const strTextEffectInstance = Intern(L"strTextEffectInstance");

ATextNode::ATextNode() = default;
ATextNode::~ATextNode() = default;

void ATextNode::InvalidateRealization() { ClearFlag(Realized | WorldBoxValid | EffectReady); }
void ATextNode::TextData(const wchar_t* text) {
    mText = text ? text : L"";
    InvalidateRealization();
}
void ATextNode::DefaultTextStyle(const TextStyle& style) {
    mTextStyle = style;
    InvalidateRealization();
}
void ATextNode::SetTextFlags(std::uint32_t bits, bool on) {
    const std::uint32_t flags = on ? mTextFlags | bits : mTextFlags & ~bits;
    if (flags == mTextFlags)
        return;
    mTextFlags = flags;
    InvalidateRealization();
}
void ATextNode::SetGlyphPositions(const _ArrayList<float, NoLifetime<float>>& positions) {
    mPositions.assign(positions.begin(), positions.end());
    InvalidateRealization();
}
void ATextNode::EffectCallback(EffectResolver resolver) {
    mResolver = resolver;
    ClearFlag(Realized);
}

TextLayout ATextNode::Layout(bool outlines) const {
    const int setting = TextGlobalSetting::Misc[0];
    const bool kerning = setting == 2 || (setting == 1 && (mTextFlags & Kerning));
    return TextLayout(mTextStyle, mText.c_str(), static_cast<int>(mText.size()), kerning, outlines, 1,
                      mTextFlags & GlyphsPlaced ? &mPositions : nullptr);
}

void ATextNode::Extent(float& width, float& height) const {
    const TextLayout layout = Layout(false);
    width = layout.Advance();
    height = layout.Top() - layout.Bottom();
}

AutoPtr<ListOfCurves<float>> ATextNode::Outlines() {
    const TextLayout layout = Layout(true);
    AutoPtr<ListOfCurves<float>> glyphs = new ListOfCurves<float>;
    for (const TextLayout::Glyph& glyph : layout.Glyphs()) {
        if (glyph.Contours.empty())
            continue;
        AutoPtr<ListOfCurves<float>> groups = new ListOfCurves<float>, contours = new ListOfCurves<float>;
        for (const std::vector<float2>& contour : glyph.Contours) {
            ListOfPoints3D<float> points;
            for (const float2& p : contour)
                points.emplace_back(p.x, p.y, 0.0f);
            contours->Append(new Polyline<float>(points, !glyph.Open));
        }
        groups->Append(contours.Get());
        glyphs->Append(groups.Get());
    }
    return glyphs->Count() ? glyphs : nullptr;
}

SBox3 ATextNode::WorldBox() {
    if (HasWorldBox())
        return mWorldBox;
    const SBox2 ink = Layout(false).Ink();
    if (ink.minX > ink.maxX)
        return {};
    SBox3 box({ink.minX, ink.minY, 0}, {ink.maxX, ink.maxY, 0});
    Matrix4<double> matrix;
    if (WorldMatrix(matrix))
        box.TransformAndRebox(matrix);
    ARenderNode::WorldBox(box);
    return box;
}

AutoPtr<EffectInstance> ATextNode::RunEffect(AVirtualDevice* device) {
    AutoPtr<EffectInstance> effect;
    if (mResolver && mResolver(*this, effect) && effect)
        return effect;
    if (auto* attached = dynamic_cast<EffectInstance*>(RefCountedAttachment(strTextEffectInstance)))
        return attached;
    static const UString* const solidName = Intern(L"Stock_Solid");
    IRenderEffect* solid = device ? device->Caches()->Effects()->Find(solidName) : nullptr;
    if (!solid)
        return EffectInst();
    AutoPtr<TextEffectInstance> stock = new TextEffectInstance(solid, 0);
    stock->UseExtraColor(false);
    stock->Color({mTextStyle.Color.x, mTextStyle.Color.y, mTextStyle.Color.z});
    stock->Opacity(mTextStyle.Color.w);
    stock->UseDrawOrderZ(UseDrawOrderZ());
    return stock.Get();
}

void ATextNode::RealizeNode(ADrawContext& context, TraversalState&, IteratorPtr&) {
    if (mFlags & Realized)
        return;
    mAttributes->InvalidateInputData(AttributeLODList::BaseDataID, nullptr, -1);
    SetFlag(Realized);
    const TextLayout layout = Layout(true);
    MeshMaker faces, lines;
    for (const TextLayout::Glyph& glyph : layout.Glyphs()) {
        for (const float2& p : glyph.Triangles)
            faces.Points.emplace_back(p.x, p.y, 0);
        for (const std::vector<float2>& contour : glyph.Contours)
            for (std::size_t i = 1; glyph.Open && i < contour.size(); ++i)
                for (const float2& p : {contour[i - 1], contour[i]})
                    lines.Points.emplace_back(p.x, p.y, 0);
    }
    AutoPtr<EffectInstance> effect;
    for (const auto& [maker, type] : {std::pair(&faces, kTriangleList), std::pair(&lines, kLineList)}) {
        AutoPtr<SimpleMesh> mesh = maker->Make(context.VirtualDevice(), type, double3());
        if (!mesh)
            continue;
        if (!effect)
            effect = RunEffect(context.VirtualDevice());
        AutoPtr<Devices::RenderItem> item = new Devices::RenderItem;
        item->RenderGeometry(mesh.Get());
        item->EffectInst(effect.Get());
        item->StyleID(mStyleId);
        mAttributes->AddCache(AttributeLODList::BaseDataID, AttributeLODList::UnstylizedID, kSingleLevel, item.Get(),
                              false);
    }
}

IChangePacket* ATextNode::NewChangePacket() { return new TextChangePacket(this); }

SingleTextNode::SingleTextNode() = default;
SingleTextNode::~SingleTextNode() = default;
TextChangePacket* SingleTextNode::NewChangePacket() { return new TextChangePacket(this); }

TextChangePacket::TextChangePacket(ATextNode* node) : ChangePacket(node) {}
TextChangePacket::~TextChangePacket() = default;
void TextChangePacket::NewTextColor(const float4& color) {
    mColor = color;
    mHasColor = true;
}
void TextChangePacket::NewTextEffectInstance(EffectInstance* effect) {
    mEffect = effect;
    mHasEffect = true;
}
void TextChangePacket::NewEffectCallback(EffectResolver resolver) {
    mResolver = resolver;
    mHasResolver = true;
}
void TextChangePacket::NewDrawOrderZ(bool on) {
    mDrawOrderZ = on;
    mHasDrawOrderZ = true;
}
void TextChangePacket::NewFontKerning(bool on) {
    mKerning = on;
    mHasKerning = true;
}

bool TextChangePacket::UpdateNode() {
    auto* node = static_cast<ATextNode*>(Node());
    if (!node)
        return false;
    const std::uint32_t flags = mFlags;
    bool changed = false;
    if (mHasColor && (flags & Graphics::ChildrenAdded)) {
        TextStyle style = node->DefaultTextStyle();
        style.Color = mColor;
        style.ColorSet = 1;
        node->DefaultTextStyle(style);
        mHasColor = false;
        changed = true;
    }
    if (flags & Graphics::EffectOrStyleId) {
        if (mHasEffect && mEffect)
            node->SetRefCountedAttachment(strTextEffectInstance, mEffect.Get());
        else if (mHasEffect)
            node->RemoveAttachment(strTextEffectInstance);
        if (mHasResolver)
            node->EffectCallback(mResolver);
        if (mHasEffect || mHasResolver)
            node->InvalidateRealization();
        changed = changed || mHasEffect || mHasResolver;
        mHasEffect = mHasResolver = false;
    }
    if (mHasDrawOrderZ && (flags & Graphics::ChildrenRemoved)) {
        node->UseDrawOrderZ(mDrawOrderZ);
        mHasDrawOrderZ = false;
        changed = true;
    }
    if (mHasKerning && (flags & Graphics::KerningChange)) {
        node->SetTextFlags(ATextNode::Kerning, mKerning);
        mHasKerning = false;
        changed = true;
    }
    return ChangePacket::UpdateNode() || changed;
}

IChangePacket* TextChangePacket::MergeChanges(IChangePacket* other) {
    auto* later = dynamic_cast<TextChangePacket*>(other);
    if (later && later->Node() == Node()) {
        if (later->mHasColor)
            NewTextColor(later->mColor);
        if (later->mHasEffect)
            NewTextEffectInstance(later->mEffect.Get());
        if (later->mHasResolver)
            NewEffectCallback(later->mResolver);
        if (later->mHasDrawOrderZ)
            NewDrawOrderZ(later->mDrawOrderZ);
        if (later->mHasKerning)
            NewFontKerning(later->mKerning);
    }
    return ChangePacket::MergeChanges(other);
}
int TextChangePacket::ChangeCount() const {
    return ChangePacket::ChangeCount() + mHasColor + mHasEffect + mHasResolver + mHasDrawOrderZ + mHasKerning;
}
Graphics::ChangePacket* TextChangePacket::New() const { return new TextChangePacket(static_cast<ATextNode*>(Node())); }
void TextChangePacket::Copy(const ChangePacket& other) {
    ChangePacket::Copy(other);
    if (auto* same = dynamic_cast<const TextChangePacket*>(&other)) {
        mColor = same->mColor;
        mEffect = same->mEffect;
        mResolver = same->mResolver;
        mHasColor = same->mHasColor, mHasEffect = same->mHasEffect, mHasResolver = same->mHasResolver;
        mDrawOrderZ = same->mDrawOrderZ, mHasDrawOrderZ = same->mHasDrawOrderZ;
        mKerning = same->mKerning, mHasKerning = same->mHasKerning;
    }
}

} // namespace VYR::Text
