/*
 * Turns a string and its style into a mesh and an effect that can be drawn, and carries changes to
 * them in packets. Setters store their values and clear flags where the result depends on them;
 * RealizeNode later has MakeMesh build lines or triangles for the current level and caches them in
 * one render item with the effect from RunEffect. No layout is kept between calls: measuring,
 * outlines, the ink box and the mesh each lay the text out again from the current members.
 * TextChangePacket gathers new values, each with a flag of its own, and UpdateNode hands them to
 * the node.
 */
#include "render/text/SingleTextNode.h"

#include <algorithm>
#include <cmath>

#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/effects/StockEffects.h"
#include "render/geometry/Curve.h"
#include "render/meshes/MeshMaker.h"
#include "render/scene/AttributeLODList.h"
#include "render/scene/PixelBasedLODStrategy.h"
#include "render/scene/TraversalState.h"
#include "render/text/TextGlobalSetting.h"
#include "render/text/TextLayout.h"

namespace VYR::Text {

const UString* const strTextEffectInstance = Intern(L"strTextEffectInstance");

ATextNode::ATextNode() = default;
ATextNode::~ATextNode() = default;

// The box goes along with the mesh, since a new text or style moves the ink that WorldBox
// measures.
void ATextNode::InvalidateRealization() { ClearFlag(Realized | WorldBoxValid | EffectReady); }
void ATextNode::TextData(const wchar_t* text) {
    mText = text ? text : L"";
    InvalidateRealization();
}
void ATextNode::DefaultTextStyle(const TextStyle& style) {
    mTextStyle = style;
    InvalidateRealization();
}
void ATextNode::TextColor(const float4& color) {
    mTextStyle.Color = color;
    mTextStyle.ColorSet = 1;
    // With OutsideColor the effect from RunEffect is shared and holds no colour of this node, so
    // the cached item stays good. Otherwise the colour is written into the stock effect during
    // realization, and only a new realization shows it.
    if (!(mTextFlags & OutsideColor))
        InvalidateRealization();
}
void ATextNode::SetTextFlags(std::uint32_t bits, bool on) {
    const std::uint32_t flags = on ? mTextFlags | bits : mTextFlags & ~bits;
    // Setting a bit that is already set must not cost a new mesh.
    if (flags == mTextFlags)
        return;
    mTextFlags = flags;
    InvalidateRealization();
}
void ATextNode::SetGlyphPositions(const _ArrayList<float, NoLifetime<float>>& positions) {
    // Layout looks at these only while GlyphsPlaced is set; storing them does not set that bit.
    mPositions.assign(positions.begin(), positions.end());
    InvalidateRealization();
}
void ATextNode::EffectCallback(EffectResolver resolver) {
    mResolver = resolver;
    // An effect does not move the ink, so the world box stays valid. The mesh is still built
    // again, as it shares one render item with the effect.
    ClearFlag(Realized);
}

TextLayout ATextNode::Layout() const {
    const int setting = TextGlobalSetting::Misc[0];
    // The global setting comes first: 2 kerns every text, 1 leaves it to the node's own Kerning
    // bit, and with other values there is none.
    const bool kerning = setting == 2 || (setting == 1 && (mTextFlags & Kerning));
    return TextLayout(mTextStyle, mText.c_str(), static_cast<int>(mText.size()), kerning, 1,
                      mTextFlags & GlyphsPlaced ? &mPositions : nullptr);
}

// Measured by the layout's advance and its top and bottom, whereas WorldBox takes the ink, so the
// two may differ.
void ATextNode::Extent(float& width, float& height) const {
    const TextLayout layout = Layout();
    width = layout.Advance();
    height = layout.Top() - layout.Bottom();
}

// The result is nested: glyphs, then groups, then contours, then polylines. A letter with two
// contours becomes one entry with one group, whose single list holds two polylines. Null when
// nothing has an outline.
AutoPtr<ListOfCurves<float>> ATextNode::Outlines() {
    AutoPtr<ListOfCurves<float>> glyphs = new ListOfCurves<float>;
    for (const TextLayout::Contours& outline : Layout().Outlines(Detail::Fine)) {
        // Outlines without contours leave no entry, so an index in the result is not an index into
        // the layout's outlines.
        if (outline.empty())
            continue;
        AutoPtr<ListOfCurves<float>> groups = new ListOfCurves<float>, contours = new ListOfCurves<float>;
        for (const std::vector<float2>& contour : outline) {
            ListOfPoints3D<float> points;
            for (const float2& p : contour)
                points.emplace_back(p.x, p.y, 0.0f);
            contours->Append(new Polyline<float>(points, true));
        }
        groups->Append(contours.Get());
        glyphs->Append(groups.Get());
    }
    return glyphs->Count() ? glyphs : nullptr;
}

SBox3 ATextNode::WorldBox() {
    if (HasWorldBox())
        return mWorldBox;
    const SBox2 ink = Layout().Ink();
    // A box whose minimum lies beyond its maximum means no ink. Nothing is stored in that case, so
    // the next call measures again.
    if (ink.minX > ink.maxX)
        return {};
    SBox3 box({ink.minX, ink.minY, 0}, {ink.maxX, ink.maxY, 0});
    Matrix4<double> matrix;
    if (WorldMatrix(matrix))
        box.TransformAndRebox(matrix);
    ARenderNode::WorldBox(box);
    return box;
}

SBox3 ATextNode::LODBox() const {
    // Depends on the height alone, not on the text, so no layout is needed and long and short
    // texts of one style get the same square: a height of 10 gives 32 by 32. A negative height
    // counts like a positive one.
    const double size = 3.2 * std::abs(mTextStyle.Height); // far: letters with strokes of less than a pixel
    SBox3 box({0, 0, 0}, {size, size, 0});
    Matrix4<double> matrix;
    if (WorldMatrix(matrix))
        box.TransformAndRebox(matrix);
    return box;
}

// Follows the level that was last realized; 0 counts as none.
int ATextNode::PickLevel() const { return mLevel ? mLevel : kNearLevel; }

// The first source that yields an effect wins: the resolver, if it returns true and also sets one,
// then the attached instance, then a stock effect made from Stock_Solid. Without a device or that
// effect, the node's inherited EffectInst is used.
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
    if (mTextFlags & OutsideColor) {
        // Texts of all colours share it.
        static const UString* const names[] = {Intern(L"Text"), Intern(L"OrderedText")};
        // Draw order is set on the instance itself, so the shared effect needs one entry for each
        // of its two values. The device cannot be null here, because solid was found through it.
        const UString* name = names[UseDrawOrderZ()];
        EffectInstanceCache& known = *device->Caches()->EffectInstances();
        if (EffectInstance* there = known.Find(name))
            return there;
        AutoPtr<TextEffectInstance> shared = new TextEffectInstance(solid, 0);
        shared->UseDrawOrderZ(UseDrawOrderZ());
        known.Add(name, shared.Get());
        return shared.Get();
    }
    AutoPtr<TextEffectInstance> stock = new TextEffectInstance(solid, 0);
    // Colour and opacity become part of this instance, which is why it is made anew for each
    // realization and not shared.
    stock->UseExtraColor(false);
    stock->Color({mTextStyle.Color.x, mTextStyle.Color.y, mTextStyle.Color.z});
    stock->Opacity(mTextStyle.Color.w);
    stock->UseDrawOrderZ(UseDrawOrderZ());
    return stock.Get();
}

AutoPtr<SimpleMesh> ATextNode::MakeMesh(AVirtualDevice* device, int level) const {
    // Tested from the coarsest level upwards, so each test needs only its upper bound. A tiny text
    // draws its words as lines and does not use the result.
    const Detail detail = level <= kFarLevel      ? Detail::Rough
                          : level <= kSmallLevel  ? Detail::Small
                          : level <= kMediumLevel ? Detail::Medium
                          : level <= kLargeLevel  ? Detail::Large
                                                  : Detail::Fine;
    const TextLayout layout = Layout();
    // Nobody can tell their letters.
    const bool isTiny = level <= kTinyLevel, strokes = mTextStyle.ShapeFont != 0 || isTiny;
    // Texts are many and short: their buffers are filled in one go.
    thread_local std::vector<float> points;
    thread_local std::vector<std::uint32_t> corners;
    // Clearing keeps the memory, so the next text on this thread can be filled without allocating
    // again.
    points.clear();
    corners.clear();
    if (isTiny)
        for (const SBox2& word : layout.Words()) {
            // A word becomes one line through its middle along its longer side: a box from (0, 0)
            // to (30, 10) gives the line from (0, 5) to (30, 5).
            const float2 middle((word.minX + word.maxX) / 2, (word.minY + word.maxY) / 2);
            const auto first = static_cast<std::uint32_t>(points.size() / 3);
            if (word.maxX - word.minX > word.maxY - word.minY)
                points.insert(points.end(), {word.minX, middle.y, 0, word.maxX, middle.y, 0});
            else
                points.insert(points.end(), {middle.x, word.minY, 0, middle.x, word.maxY, 0});
            corners.insert(corners.end(), {first, first + 1});
        }
    else if (!strokes)
        layout.AddFaces(detail, points, corners);
    else
        for (const TextLayout::Contours& outline : layout.Outlines(detail))
            for (const std::vector<float2>& contour : outline) {
                // Points take three floats each, so the size divided by three is the index of the
                // next point.
                const auto first = static_cast<std::uint32_t>(points.size() / 3);
                for (const float2& p : contour)
                    points.insert(points.end(), {p.x, p.y, 0});
                const auto end = static_cast<std::uint32_t>(points.size() / 3);
                // The last point is joined to the first to close the contour: four points from
                // index 8 give 8-9, 9-10, 10-11 and 11-8.
                for (std::uint32_t i = first; i < end; ++i)
                    corners.insert(corners.end(), {i, i + 1 == end ? first : i + 1});
            }
    // Texts without anything to draw end here, so points[0] below exists.
    if (corners.empty())
        return nullptr;
    // Far letters are fatter than their ink.
    float box[6] = {points[0], points[1], 0, points[0], points[1], 0};
    // The first point has already set both corners of the box, minimum in 0 to 2 and maximum in 3
    // to 5; z stays 0.
    for (std::size_t i = 3; i < points.size(); i += 3)
        for (std::size_t axis = 0; axis < 2; ++axis) {
            box[axis] = std::min(box[axis], points[i + axis]);
            box[axis + 3] = std::max(box[axis + 3], points[i + axis]);
        }
    BufferCache buffers;
    const auto pointCount = static_cast<std::uint32_t>(points.size() / 3);
    const auto cornerCount = static_cast<std::uint32_t>(corners.size());
    // Without a device, a local cache serves for this one call.
    BufferCache& cache = device ? *device->Caches()->Buffers() : buffers;
    const AutoPtr<AVertexBuffer> vertexBuffer =
        cache.Acquire(FormatOf(device, kPosition).Get(), pointCount, 3 * pointCount, points.data());
    AutoPtr<AIndexBuffer> indexBuffer;
    // Keeps 0xFFFF from turning up among the 16-bit indices: 65534 points end at index 65533 and
    // are stored narrow, 65535 points already go wide.
    if (pointCount < 0xFFFF) {
        thread_local std::vector<std::uint16_t> narrow;
        narrow.assign(corners.begin(), corners.end());
        indexBuffer = cache.Acquire(cornerCount, 0, true, narrow.data());
    } else {
        indexBuffer = cache.Acquire(cornerCount, 1, false, corners.data());
    }
    if (pointCount > 0xFFFF) { // a text like a book
        points = {};
        corners = {};
    }
    if (!vertexBuffer || !indexBuffer)
        return nullptr;
    // The bar binds more tightly than the question mark, so kNeverCoarser goes with triangles
    // only, not with lines.
    AutoPtr<SimpleMesh> mesh =
        new SimpleMesh(strokes ? kLineList : kTriangleList | kNeverCoarser, vertexBuffer.Get(), indexBuffer.Get(), box);
    mesh->IsOneShape(true);
    return mesh;
}

// Does nothing while the mesh is valid for the same level; a new level alone is reason enough to
// build again.
void ATextNode::RealizeNode(ADrawContext& context, TraversalState& state, IteratorPtr&) {
    if ((mFlags & Realized) && mLevel == state.Level())
        return;
    // Only what is seen is kept.
    mLevel = state.Level();
    mAttributes->InvalidateInputData(AttributeLODList::BaseDataID, nullptr, -1);
    // Set before the mesh is made, so that a text without one is not laid out again on each pass
    // until something changes.
    SetFlag(Realized);
    ClearFlag(EffectReady);
    const AutoPtr<SimpleMesh> mesh = MakeMesh(context.VirtualDevice(), mLevel);
    if (!mesh)
        return;
    AutoPtr<Devices::RenderItem> item = new Devices::RenderItem;
    item->RenderGeometry(mesh.Get());
    item->EffectInst(RunEffect(context.VirtualDevice()).Get());
    item->StyleID(mStyleId);
    mAttributes->AddCache(AttributeLODList::BaseDataID, AttributeLODList::UnstylizedID, mLevel, item.Get(), false);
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
// Null is a change too: UpdateNode then removes the attached instance. That is why a flag is kept
// beside the value.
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

// Applies only those values whose bit is in the packet's flags and clears their marks; the others
// stay pending for a later call.
bool TextChangePacket::UpdateNode() {
    auto* node = static_cast<ATextNode*>(Node());
    if (!node)
        return false;
    const std::uint32_t flags = mFlags;
    bool changed = false;
    // Colour goes by the ChildrenAdded bit and draw order, below, by ChildrenRemoved; whoever
    // fills the flags has to use the same bits.
    if (mHasColor && (flags & Graphics::ChildrenAdded)) {
        node->TextColor(mColor);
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
        // RunEffect is asked only during realization, so a new attachment would not show without
        // this.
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
        // Layout heeds this bit only while the global setting is 1.
        node->SetTextFlags(ATextNode::Kerning, mKerning);
        mHasKerning = false;
        changed = true;
    }
    // The base class stands first, so its update runs even when something has already changed
    // here.
    return ChangePacket::UpdateNode() || changed;
}

// Later values replace earlier ones, and what the later packet lacks is kept: red with kerning,
// merged with blue, gives blue with kerning. Packets for another node are left to the base class.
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
    // Each mark counts as 0 or 1, so a pending colour and kerning add 2.
    return ChangePacket::ChangeCount() + mHasColor + mHasEffect + mHasResolver + mHasDrawOrderZ + mHasKerning;
}
Graphics::ChangePacket* TextChangePacket::New() const { return new TextChangePacket(static_cast<ATextNode*>(Node())); }
void TextChangePacket::Copy(const ChangePacket& other) {
    ChangePacket::Copy(other);
    // A packet of another type passes on only its base part, and the fields here stay as they
    // were. The effect instance is shared, not cloned.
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
