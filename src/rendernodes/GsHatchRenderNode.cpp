/*
 * Turns a fill into render items when a level is first drawn, and puts them into the node's
 * attribute cache. RealizeNode asks itemsFor for the items; that picks the dashes or the solid
 * form of a hatch, and has an area of a single mesh refined to its size on the screen, as a whole
 * or as a close-up of the part in the window. The cache is rewritten only if it holds something
 * else. The casts of the fill rest on isSingleMesh: gradient data if it holds, hatch data
 * otherwise.
 */
#include "rendernodes/GsHatchRenderNode.h"

#include "common/GsNames.h"
#include "fills/GsGradientFillData.h"
#include "fills/GsHatchTesseData.h"
#include "render/device/ADrawContext.h"
#include "render/device/IRenderEffect.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/AttributeLODList.h"
#include "render/scene/TraversalState.h"
#include "render/scene/ViewFrustum.h"

#include <algorithm>
#include <cmath>

using namespace VYR::Graphics;

GsHatchRenderNode::GsHatchRenderNode(GsPtr<GsFillData> fill) : m_fill(std::move(fill)) {
    GeometryOffset(m_fill->referencePoint());
}
GsHatchRenderNode::~GsHatchRenderNode() = default;

SBox3 GsHatchRenderNode::WorldBox() {
    if (HasWorldBox())
        return mWorldBox;
    SBox3 box = m_fill->bounds();
    if (box.IsEmpty())
        return box;
    Matrix4<double> matrix;
    if (WorldMatrixWithoutOrigin(matrix))
        box.TransformAndRebox(matrix);
    ARenderNode::WorldBox(box);
    return box;
}

GsHatchRenderNode::Form GsHatchRenderNode::formFor(const ADrawContext& context, int level) const {
    // Rays meet no lines, so they shall not meet what stands for them either.
    const bool isFar = std::abs(kFarLevel - level) < std::abs(kNearLevel - level) &&
                       !context.HasAttachment(ViewFrustum::AllAroundKey());
    // HasLODs has to be asked before the cast, since only a fill that isn't a single mesh is hatch
    // data.
    return isFar && HasLODs() && static_cast<const GsHatchTesseData&>(*m_fill).isDense() ? kFar : kNear;
}

static AutoPtr<VYR::Devices::RenderItem> itemOf(const GsFillData::Mesh& mesh) {
    AutoPtr<VYR::Devices::RenderItem> item;
    if (mesh) {
        item = new VYR::Devices::RenderItem;
        item->RenderGeometry(mesh.Get());
    }
    return item;
}

void GsHatchRenderNode::make(Form form, VYR::Devices::AVirtualDevice* device) {
    Items& items = m_items[form];
    if (m_fill->isSingleMesh()) {
        auto& area = static_cast<GsGradientFillData&>(*m_fill);
        items.first = itemOf(area.buildFillMesh(device));
        items.second = itemOf(area.buildOutlineMesh(device));
    } else if (auto& hatch = static_cast<GsHatchTesseData&>(*m_fill); form == kNear) {
        items.first = itemOf(hatch.getLineMesh(device));
        items.second = itemOf(hatch.getPointMesh(device));
    } else {
        items.first = itemOf(hatch.getSolidMesh(device));
    }
    // Set even when the fill gave no mesh, so that it isn't asked again at each draw.
    items.areMade = true;
}

/// What the picture shows of a plane, within a part of it.
static SBox3 shownOf(const SBox3& part, const Matrix4<double>& toClip) {
    // Clips the rectangle against the four sides of the picture in turn and boxes what is left. A
    // corner carries its place and its clip position together; both change linearly along an edge,
    // so one share cuts both without a division by w.
    struct Corner {
        double3 place;
        double4 clip;
    };
    std::vector<Corner> corners, cut;
    // The corners have to go round the rectangle, because the clipping joins each to the next and
    // the last to the first.
    for (const int number : {0, 1, 3, 2})
        corners.push_back({part[number], toClip.Transform(double4(part[number], 1))});
    for (int side = 0; side < 4; ++side) {
        // Sides 0 and 1 keep x up to w and x from -w, sides 2 and 3 do the same for y; depth isn't
        // clipped.
        const auto inside = [&](const Corner& c) { return c.clip.w + (side % 2 ? 1 : -1) * c.clip[side / 2]; };
        cut.clear();
        for (size_t i = 0; i < corners.size(); ++i) {
            const Corner &a = corners[i], &b = corners[(i + 1) % corners.size()];
            const double from = inside(a), to = inside(b);
            if (from >= 0)
                cut.push_back(a);
            // One end is inside and one outside, so from and to differ and the divisor isn't zero.
            // With x = 3 and x = -1 at w = 1, side 0 gives -2 and 2, a share of 0.5 and a cut at x
            // = 1.
            if ((from < 0) != (to < 0)) {
                const double share = from / (from - to);
                cut.push_back({a.place + (b.place - a.place) * share, a.clip + (b.clip - a.clip) * share});
            }
        }
        corners.swap(cut);
    }
    SBox3 shown;
    for (const Corner& corner : corners)
        shown.IncludePoint(corner.place);
    return shown;
}

/// The height doesn't count.
static bool holds(const SBox3& box, const SBox3& part) {
    return box.mMin.x <= part.mMin.x && box.mMin.y <= part.mMin.y && box.mMax.x >= part.mMax.x &&
           box.mMax.y >= part.mMax.y;
}

// The reference leads to the front of the vector and holds only until the next call, which may
// move or drop entries.
const GsHatchRenderNode::Items& GsHatchRenderNode::closeUpOf(const SBox3& shown, const SBox3& part, double deviation,
                                                             VYR::Devices::AVirtualDevice* device) {
    constexpr size_t kMost = 4; // windows that show it from near by turns
    // A known one needs to hold only what is shown, not the wider part, so the window can move
    // within the margin without a new mesh.
    const auto known = std::ranges::find_if(
        m_closeUps, [&](const CloseUp& c) { return c.deviation <= deviation && holds(c.part, shown); });
    if (known != m_closeUps.end()) {
        std::rotate(m_closeUps.begin(), known, known + 1);
        return m_closeUps.front().items;
    }
    if (m_closeUps.size() == kMost)
        m_closeUps.pop_back();
    // The deviation it is built with is also the one stored, so it serves later windows that ask
    // for the same or a coarser one.
    const double made = deviation / GsGradientFillData::kReserve;
    const AreaMeshes meshes = static_cast<GsGradientFillData&>(*m_fill).closeUp(part, made, device);
    m_closeUps.insert(m_closeUps.begin(), {part, made, {true, itemOf(meshes.area), itemOf(meshes.outline)}});
    return m_closeUps.front().items;
}

const GsHatchRenderNode::Items& GsHatchRenderNode::itemsFor(ADrawContext& context, TraversalState& state) {
    const Form form = formFor(context, state.Level());
    Items& whole = m_items[form];
    auto* area = m_fill->isSingleMesh() ? &static_cast<GsGradientFillData&>(*m_fill) : nullptr;
    if (area && !state.OnScreen()) {
        constexpr double most = 1e8, fine = 0.25; // pixels: of the area, and of its corners
        const SBox3 &bounds = m_fill->bounds(), box = state.PlacedBox();
        const double3 size = bounds.mMax - bounds.mMin;
        const double pixels = box.IsBounded() ? std::min(ViewFrustum::OfPicture(context, box).PixelSize(box), most) : 0;
        // An area 100 units long that takes 1000 pixels gets 0.25 * 100 / 1000 = 0.025 units, a
        // quarter of a pixel.
        const double deviation = pixels > 0 ? fine * std::max(size.x, size.y) / pixels : 0;
        if (pixels > 0 && !area->isMadeFor(deviation)) {
            Matrix4<double> place;
            if (!WorldMatrixWithoutOrigin(place))
                place = Matrix4<double>();
            if (const Matrix4<double>* parent = state.ParentMatrix())
                place = place * *parent;
            const SBox3 around(bounds.mMin - size, bounds.mMax + size);
            const SBox3 shown = context.HasAttachment(ViewFrustum::AllAroundKey())
                                    ? around
                                    : shownOf(around, place * context.ExactViewProjection());
            // Of an area from 0 to 10, a window onto 2 to 8 gets a margin of 3 and so -1 to 11,
            // which holds the area: it is refined whole. A window onto 4 to 6 gets 3 to 7 and a
            // close-up.
            const double3 margin = (shown.mMax - shown.mMin) * 0.5;
            const SBox3 part(shown.mMin - margin, shown.mMax + margin);
            if (holds(part, bounds))
                area->makeFor(deviation);
            else
                return closeUpOf(shown, part, deviation, context.VirtualDevice());
        }
        // After refinement the area may hand out another mesh than the one the item was made from.
        if (whole.first && whole.first->RenderGeometry() != area->buildFillMesh(context.VirtualDevice()).Get())
            whole.areMade = false;
    }
    if (!whole.areMade)
        make(form, context.VirtualDevice());
    return whole;
}

bool GsHatchRenderNode::isOpaque() const {
    const uint32_t color = uint32_t(VoidAttachment(GsName::kObjectColor));
    return color >> 24 == 0xFF;
}

void GsHatchRenderNode::RealizeNode(ADrawContext& context, TraversalState& state, IteratorPtr&) {
    const int level = state.Level();
    const Items& items = itemsFor(context, state);

    // An outline over a half-transparent area would be seen as one.
    const bool hasSecond = items.second && (HasLODs() || isOpaque());
    const AutoPtr<VYR::Devices::RenderItem> wanted[] = {items.first, hasSecond ? items.second : nullptr};
    const CacheContainer* shown =
        mAttributes->GetCacheContainer(AttributeLODList::BaseDataID, AttributeLODList::UnstylizedID, level);
    int count = 0;
    bool isCurrent = true;
    for (const auto& item : wanted) {
        if (!item)
            continue;
        // The item must sit at the same place in the container and carry the node's present effect
        // and style, which may have changed since.
        isCurrent &= item->EffectInst() == EffectInst() && item->StyleID() == mStyleId && shown &&
                     count < shown->Count() && shown->Item(count) == item.Get();
        ++count;
    }
    // The counts have to match too: if the area has lost its opacity, the container still has the
    // outline as a second item.
    if (isCurrent && shown && count == shown->Count())
        return;
    mAttributes->InvalidateInputData(AttributeLODList::BaseDataID, nullptr, level);
    // Without one, what there is for the other level would be shown.
    mAttributes->AddCacheContainer(AttributeLODList::BaseDataID, AttributeLODList::UnstylizedID, level);
    for (const auto& item : wanted)
        if (item) {
            item->EffectInst(EffectInst());
            item->StyleID(mStyleId);
            mAttributes->AddCache(AttributeLODList::BaseDataID, AttributeLODList::UnstylizedID, level, item.Get(),
                                  false);
        }
    // The effect may want more of the vertices than this form has yet.
    ClearFlag(EffectReady);
}
