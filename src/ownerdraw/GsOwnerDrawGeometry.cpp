/*
 * Lets host content that draws itself take part in drawing, picking and bounds. The owner is held
 * weakly: each entry point locks it for the length of the call and does without it once it is
 * gone. Calls into the owner and its selector pass through GsDoor::callHost. Drawing needs a
 * target description and an open scope around the host's call, and picking opens a scope only if
 * the selector asks for one. The node's box is worked out separately, since content with an extent
 * in pixels changes its world size with the camera.
 */
#include "ownerdraw/GsOwnerDrawGeometry.h"

#include "common/GsDoor.h"
#include "common/GsMatrixHelpers.h"
#include "common/GsRenderMatrices.h"
#include "frame/GsDrawView.h"
#include "host/OwnerDrawSelector.h"
#include "ownerdraw/Gs2dOwnerDrawContexts.h"
#include "ownerdraw/drawRasterAsScreenQuad.h"
#include "render/device/ADrawContext.h"
#include "render/device/GeometryCodes.h"
#include "render/scene/ARegion.h"
#include "render/scene/GFXItemIntersection.h"

#include <array>

using namespace VYR::Devices;
using namespace VYR::Objects;

namespace {

/// Whether a pick meets the box; which test says so depends on the form of the region.
bool meets(ARegion& region, const float3& min, const float3& max, SelectionContext& selection) {
    constexpr uint32_t kRectangle = 0x1, kClosedPolygon = 0x4, kOpenPolygon = 0x8;
    constexpr int kAllInside = 1, kFence = 2;
    const uint32_t form = region.Classify(min, max);
    // A rectangle, or a closed polygon that must hold the item entirely, can judge the box as a
    // whole. Other closed polygons, and open ones used as a fence, are given the corners instead;
    // an open polygon in any other kind of selection meets nothing.
    if ((form & kRectangle) || ((form & kClosedPolygon) && selection.Kind == kAllInside))
        return region.TestItemBox(min, max, selection);
    if (!(form & kClosedPolygon) && !((form & kOpenPolygon) && selection.Kind == kFence))
        return false;
    std::array<float3, 8> corners;
    // The bits of i choose the side on each axis: 5 is binary 101 and gives max.x, min.y, max.z.
    for (int i = 0; i < 8; ++i)
        corners[size_t(i)] = {i & 1 ? max.x : min.x, i & 2 ? max.y : min.y, i & 4 ? max.z : min.z};
    return region.TestPoints(corners.data(), 8) && region.TestFinal();
}

std::array<double3, 8> cornersOf(const double3& min, const double3& max) {
    std::array<double3, 8> corners;
    for (int i = 0; i < 8; ++i)
        corners[size_t(i)] = {i & 1 ? max.x : min.x, i & 2 ? max.y : min.y, i & 4 ? max.z : min.z};
    return corners;
}

/// Whether clip boundaries leave anything of the box where a pick looks.
bool isSeen(const GsOwnerDrawClip& clip, const float3& min, const float3& max, const ZxGeMatrix3d& toWorld,
            const ARegion& region, const ADrawContext& context) {
    if (clip.isEmpty())
        return true;
    const Matrix4<double> toClipSpace = context.ExactViewProjection();
    const auto toWindow = [&](const ZxGePoint3d& p) {
        const float4 place = region.ToWindow(toClipSpace.Transform({p.x, p.y, p.z, 1}));
        return ZxGePoint2d(double(place.x), double(place.y));
    };
    // Starts inside out, so that the first corner sets all four sides.
    GsOwnerDrawClip::Box box{HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
    for (const double3& corner : cornersOf(double3(min), double3(max))) {
        const ZxGePoint2d place = toWindow(toWorld * ZxGePoint3d(corner.x, corner.y, corner.z));
        box = {std::min(box.left, place.x), std::min(box.top, place.y), std::max(box.right, place.x),
               std::max(box.bottom, place.y)};
    }
    const float3 &a = region.Corner(0), &b = region.Corner(1);
    // Narrowed to the pick region and the window, which also bounds the mask that leaves()
    // allocates for every pixel of the box. Without an overlap the box has no width or height, and
    // the answer is no.
    return clip.leaves({std::max({box.left, double(a.x), 0.0}), std::max({box.top, double(a.y), 0.0}),
                        std::min({box.right, double(b.x), double(region.WindowWidth())}),
                        std::min({box.bottom, double(b.y), double(region.WindowHeight())})},
                       toWindow);
}

} // namespace

SBox3 toSBox3(const GsBounds& bounds) {
    if (bounds.isEmpty())
        return {};
    return {{bounds.min[0], bounds.min[1], bounds.min[2]}, {bounds.max[0], bounds.max[1], bounds.max[2]}};
}

GsOwnerDrawGeometry::GsOwnerDrawGeometry(const GsBounds& bounds, GsDrawView& view,
                                         const std::shared_ptr<OwnerDraw>& owner)
    : SimpleMesh(kPointList, nullptr), m_bounds(bounds), m_view(view), m_owner(owner) {
    // Empty bounds have no meaningful corners, so no model box is set from them.
    if (bounds.isEmpty())
        return;
    const float box[] = {float(bounds.min[0]), float(bounds.min[1]), float(bounds.min[2]),
                         float(bounds.max[0]), float(bounds.max[1]), float(bounds.max[2])};
    ModelBox(box);
}
GsOwnerDrawGeometry::GsOwnerDrawGeometry(const GsOwnerDrawGeometry& other) = default;
GsOwnerDrawGeometry::~GsOwnerDrawGeometry() = default;

AutoPtr<GsOwnerDrawGeometry> GsOwnerDrawGeometry::highlighted(uint8_t style,
                                                              const std::vector<int32_t>& markers) const {
    // Works on a copy, so the geometry it was called on goes on drawing without highlight. The
    // copy refers to the same owner, again weakly.
    const AutoPtr<GsOwnerDrawGeometry> copy = new GsOwnerDrawGeometry(*this);
    copy->m_highlight = {true, style, {markers.begin(), markers.end()}};
    return copy;
}

void* GsOwnerDrawGeometry::GetInterface(const UString* id) {
    return id == InterfaceID ? static_cast<void*>(this) : SimpleMesh::GetInterface(id);
}

void GsOwnerDrawGeometry::Draw(ADrawContext& context) {
    const std::shared_ptr<OwnerDraw> owner = m_owner.lock();
    if (!owner)
        return;
    OwnerDrawTargetInfo target(m_view, context);
    // Has to be set before a scope is opened on the target, as the host draws within that scope.
    target.clip = &clip;
    // Highlighting takes precedence over drawing to an image. An owner that doesn't support it
    // falls through and is drawn in its ordinary way.
    if (m_highlight.on && GsDoor::callHost([&] { return owner->supportsHighlight(); }, false)) {
        Gs2dOwnerDrawSzbContext& drawing = Gs2dOwnerDrawSzbContext::instance();
        if (const GsOwnerDrawScope scope(drawing, target, m_bounds, context, node); scope) {
            const auto highlight = [&](uint64_t marker) {
                GsDoor::callHost([&] { owner->drawHighlighted(drawing, m_highlight.style, marker); });
            };
            std::ranges::for_each(m_highlight.markers, highlight);
            // No markers means one call with marker 0, not none.
            if (m_highlight.markers.empty())
                highlight(0);
        }
    } else if (GsDoor::callHost([&] { return owner->drawsToImage(); }, false)) {
        Gs2dOwnerDrawNullContext& nowhere = Gs2dOwnerDrawNullContext::instance();
        if (const GsOwnerDrawScope scope(nowhere, target, m_bounds, context, node); scope) {
            int32_t position[2] = {0, 0};
            // The host may clear this to have its picture left out.
            bool isWanted = true;
            KV_Shared_Image picture;
            GsDoor::callHost([&] { picture = owner->drawToImage(nowhere, position, isWanted); });
            if (isWanted) {
                // The picture is cut here, before it becomes a quad, because it reaches the screen
                // outside the host's own drawing.
                target.clipPicture(picture, position[0], position[1]);
                drawRasterAsScreenQuad(context, picture, position[0], position[1]);
            }
        }
    } else {
        Gs2dOwnerDrawSzbContext& drawing = Gs2dOwnerDrawSzbContext::instance();
        if (const GsOwnerDrawScope scope(drawing, target, m_bounds, context, node); scope)
            GsDoor::callHost([&] { owner->draw(drawing); });
    }
}

bool GsOwnerDrawGeometry::SelectTest(ADrawContext& context, SelectionContext& selection, VYR::Graphics::TraversalState&,
                                     ARegion* region, IRegionBuilder*, const ADevMatrix* world,
                                     IIntersectionList& hits) {
    constexpr uint32_t kObjects = 0x1, kByType = 0x10;
    // Either mode bit is enough; without both, the host isn't asked at all.
    if (!(selection.Mode & (kObjects | kByType)))
        return false;
    const std::shared_ptr<OwnerDraw> owner = m_owner.lock();
    if (!owner)
        return false;
    if (!region)
        region = context.Region();
    const auto selector = GsDoor::callHost([&] { return owner->selector(); }, nullptr);
    if (!selector || !region)
        return hits.Count() > 0;

    const OwnerDrawTargetInfo target(m_view, context);
    Gs2dOwnerDrawNullContext& nowhere = Gs2dOwnerDrawNullContext::instance();
    // Declared out here so that a scope, once opened, lasts through the whole walk over the
    // selector and not just the question that called for it.
    std::optional<GsOwnerDrawScope> scope;
    if (GsDoor::callHost([&] { return selector->needsContext(); }, false)) {
        scope.emplace(nowhere, target, m_bounds, context, node);
        if (!*scope)
            return false;
    }
    const auto corner = [&](int i) {
        const float3& p = region->Corner(i);
        return ZxGePoint3d(double(p.x), double(p.y), double(p.z));
    };
    const KV_Matrix matrix = toKvMatrix(world ? Matrix4<double>(*world) : context.ExactWorldMatrix());
    const ZxGeMatrix3d toWorld = copyKvMatrixToGeMatrix(matrix);
    const auto begin = [&] {
        // A selector that starts out done has no boxes, so the walk is not entered.
        return selector->begin(corner(0), corner(1), matrix, scope ? &nowhere : nullptr) && !selector->isDone();
    };
    const float* box = nullptr;
    uint64_t marker = 0;
    // Step, box and marker are fetched in a single host call, so the two values belong to the same
    // item.
    const auto next = [&] {
        if (!selector->next())
            return false;
        box = selector->currentBox();
        marker = selector->currentMarker();
        return true;
    };
    if (GsDoor::callHost(begin, false))
        while (!context.Abort() && GsDoor::callHost(next, false)) {
            // An item without a box can't be hit, but the walk goes on to the next.
            if (!box)
                continue;
            const float3 min(box[0], box[1], box[2]), max(box[3], box[4], box[5]);
            // The clip test comes second because it fills and cuts a mask, which is worth doing
            // only for boxes the pick meets.
            if (!meets(*region, min, max, selection) || !isSeen(clip, min, max, toWorld, *region, context))
                continue;
            // The hit lies at the middle of the box: 0 to 4 on an axis gives 2.
            const AutoPtr<IIntersection> hit =
                new VYR::Graphics::GFXItemIntersection(node, int64_t(marker), (double3(min) + double3(max)) * 0.5);
            hits.Add(hit.Get());
            // The hit is already in the list when the callback ends the pick; the abort then stops
            // the loop at its condition.
            if (hit->CheckOnHitCB(selection))
                context.Abort(true);
        }
    return hits.Count() > 0;
}

GsOwnerDrawNode::GsOwnerDrawNode(const GsBounds& bounds, GsDrawView& view, const std::shared_ptr<OwnerDraw>& owner)
    : m_box(toSBox3(bounds)), m_view(view), m_owner(owner) {}
GsOwnerDrawNode::~GsOwnerDrawNode() = default;

// Depends on the camera of the moment, so a result must not be kept across view changes.
SBox3 GsOwnerDrawNode::WorldBox() {
    const std::shared_ptr<OwnerDraw> owner = m_owner.lock();
    if (!owner || m_box.IsEmpty())
        return m_box;
    double width = 0, height = 0;
    GsDoor::callHost([&] {
        if (owner->hasPixelExtent())
            width = owner->pixelWidth(), height = owner->pixelHeight();
    });
    // Also the outcome when the owner has no pixel extent, as both values then stay zero.
    if (width == 0 && height == 0)
        return m_box;
    const GsDrawCameraGeometry& camera = m_view.camera().geometry();
    const GsDrawCameraViewport& field = m_view.camera().viewport();
    const auto toDouble3 = [](const auto& v) { return double3(v.x, v.y, v.z); };
    const double3 eye = toDouble3(camera.eye), sight = toDouble3(camera.target) - eye;
    const double3 up = Normalize(toDouble3(camera.up)), right = Normalize(Cross(sight, up));
    SBox3 box = m_box;
    for (const double3& corner : cornersOf(m_box.mMin, m_box.mMax)) {
        // Pixels to world units: 100 pixels in a field 20 wide shown on 1000 pixels make 2. The
        // lower limit of 1 avoids dividing by zero before the viewport has a size.
        double sx = width * field.fieldWidth / std::max(field.pixelWidth, 1);
        double sy = height * field.fieldHeight / std::max(field.pixelHeight, 1);
        if (camera.perspective) {
            const double nearer = Length(corner - eye) / Length(sight);
            sx = width * nearer;
            sy = height * nearer;
        }
        // The extent is centred on each corner, half to either side along the screen's axes.
        // Points are only added, so the result never gets smaller than the plain box.
        for (const double across : {-sx / 2, sx / 2})
            for (const double upwards : {-sy / 2, sy / 2})
                box.IncludePoint(corner + right * across + up * upwards);
    }
    return box;
}
