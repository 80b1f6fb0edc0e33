/*
 * Works out which part of a scene a light's shadow map has to hold and draws that map.
 * computeSeenCorners and computeShadowBox narrow the scene to a box that rarely changes;
 * buildShadowMapDrawContext draws cube maps for lights that shine all around, and
 * updateShadowMapParameters draws flat ones through computeLightViewProjection. Both store the map
 * and its range in the light's properties and compare them on the next call, so that an unchanged
 * map is kept. Flat maps can also be redrawn in part. The device's targets, viewport and scissor
 * are put back after drawing.
 */
#include "frame/GsShadowMaps.h"

#include "common/GsGlobals.h"
#include "common/GsNames.h"
#include "frame/agents/GsAgentChains.h"
#include "frame/fragments/FragmentParameters.h"
#include "frame/fragments/GsFragmentsLibrary.h"
#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/DrawManager.h"
#include "render/device/StateSetter.h"
#include "render/device/TextureInstance.h"
#include "render/fragments/AFragment.h"
#include "render/fragments/ScriptInterpreter.h"
#include "render/lines/LineBuffer.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/ARenderNode.h"
#include "render/scene/GeometryNode.h"
#include "render/scene/IWorld.h"
#include "render/scene/SpatialCells.h"
#include "render/scene/TraversalState.h"
#include "render/scene/ViewHelper.h"
#include "render/traversal/Pipeline.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <optional>
#include <span>
#include <utility>

using namespace VYR::Devices;
using namespace VYR::Objects;
using namespace VYR::Graphics;

namespace {

constexpr int kSpotMode = 2, kOtherMode = 3;
// For the faces of cube maps; flat maps get their bias from the caller.
constexpr float kConstantBias = 0.001f;

struct Face {
    double3 direction, up;
};
// Ordered as positive and negative x, y and z, so a face's index is twice its axis, plus one for
// the negative side. computeOmniShadowRange fills its flags in the same order, and the index also
// picks the target's surface. The y faces need another up than y, which would be parallel to their
// direction.
const std::array<Face, 6>& cubeFaces() {
    static const std::array<Face, 6> faces{{{{1, 0, 0}, {0, 1, 0}},
                                            {{-1, 0, 0}, {0, 1, 0}},
                                            {{0, 1, 0}, {0, 0, -1}},
                                            {{0, -1, 0}, {0, 0, 1}},
                                            {{0, 0, 1}, {0, 1, 0}},
                                            {{0, 0, -1}, {0, 1, 0}}}};
    return faces;
}

/// Puts the device back to what the frame was being drawn into.
class DeviceScope {
public:
    explicit DeviceScope(AVirtualDevice& device)
        : m_device(device), m_color(device.ColorTarget()), m_depth(device.DepthTarget()), m_viewport(device.Viewport()),
          m_hasScissor(device.Scissor(m_scissor)) {
        device.SaveRasterizer();
    }
    // Runs on early returns as well, so a failed map doesn't leave the frame drawing into the
    // wrong target. A null scissor goes back in where there was none.
    ~DeviceScope() {
        m_device.RestoreRasterizer(0);
        m_device.SetTargets(1, m_color.Get(), m_depth.Get());
        m_device.TargetsBound();
        m_device.Viewport(m_viewport);
        m_device.Scissor(m_hasScissor ? &m_scissor : nullptr);
    }
    DeviceScope(const DeviceScope&) = delete;

private:
    AVirtualDevice& m_device;
    const AutoPtr<ATarget> m_color, m_depth;
    const SBox2 m_viewport;
    // Has to stay declared before m_hasScissor: members are initialised in this order, and the
    // initialiser of the flag fills this box. The other way round, the zeros would overwrite what
    // the device reported.
    SBox2 m_scissor{0, 0, 0, 0};
    const bool m_hasScissor;
};

/// A target from the device's cache that goes back there.
class CachedTarget {
public:
    // The target is square and may be null when the cache has none to give, so users check get()
    // before drawing.
    CachedTarget(AVirtualDevice& device, int size, EFormat format)
        : m_target(device.Caches()->Targets()->AcquireTarget(size, size, format, 1)) {}
    ~CachedTarget() {
        if (m_target)
            m_target->ReleaseToCache();
    }
    // A copy would give the same target back to the cache twice.
    CachedTarget(const CachedTarget&) = delete;
    ATarget* get() const { return m_target.Get(); }

private:
    const AutoPtr<ATarget> m_target;
};

/// Turns the distances in the first target into what can be blurred, and blurs them.
class SoftPasses {
public:
    // Prepares three full-screen passes: the conversion, a horizontal blur and a vertical blur.
    // The blur amount and the exponential variant are macros of the effects, so they are fixed for
    // the life of the object. An effect that can't be acquired leaves its pass null, and draw()
    // skips it.
    SoftPasses(AVirtualDevice& device, int size, EFormat format, bool exponential, uint32_t blurAmount,
               const float2& exponents, ASamplerState* sampler)
        : m_device(device), m_first(device, size, format), m_second(device, size, format), m_sampler(sampler) {
        std::vector<ShaderMacro> macros;
        if (exponential)
            macros.push_back({Intern(L"EVSM"), L""});
        macros.push_back({Intern(L"BLUR_AMOUNT"), std::to_wstring(blurAmount)});
        EffectCache& effects = *device.Caches()->Effects();
        const UString* const entries[] = {nullptr, GsName::BlurHoriz, GsName::BlurVert};
        for (size_t i = 0; i < m_passes.size(); ++i)
            if (const AutoPtr<IRenderEffect> effect = effects.Acquire(
                    i == 0 ? GsName::SoftShadows_ShadowMap : GsName::Blur, nullptr, entries[i], &macros))
                m_passes[i] = effect->CreateInstance();
        // The exponents are asked for in the exponential variant alone, and just in the conversion
        // pass; the blurs work on what it wrote.
        if (AParameter* factor = m_passes[0] && exponential ? m_passes[0]->Parameter(GsName::gExpFactor) : nullptr)
            factor->AsFloat2(exponents);
    }

    ATarget* first() const { return m_first.get(); }
    explicit operator bool() const { return m_first.get() && m_second.get(); }
    // The two targets take turns, so no pass reads what it writes: first to second, second back to
    // first, first to the result. This overwrites the distances in the first target, which
    // therefore have to be drawn anew before the next run.
    void run(ADrawContext& context, ATarget* result) {
        draw(context, 0, GsName::gDepthMapTex, GsName::gDepthMapSamp, m_first.get(), m_second.get());
        draw(context, 1, GsName::gSourceTex, GsName::gSourceSamp, m_second.get(), m_first.get());
        draw(context, 2, GsName::gSourceTex, GsName::gSourceSamp, m_first.get(), result);
    }

private:
    void draw(ADrawContext& context, size_t pass, const UString* texture, const UString* sampler, ATarget* from,
              ATarget* to) {
        EffectInstance* effect = m_passes[pass].Get();
        if (!effect)
            return;
        const AutoPtr<TextureInstance> picture = new TextureInstance(from, m_sampler.Get());
        if (AParameter* parameter = effect->Parameter(texture))
            parameter->AsTexture(picture.Get());
        if (AParameter* parameter = effect->Parameter(sampler))
            parameter->AsSampler(m_sampler.Get());
        // Bound without a depth target, as the pass covers the whole target and has nothing to
        // test against.
        m_device.SetTargets(1, to, nullptr);
        m_device.TargetsBound();
        DrawManager().DrawFullScreen(context, effect);
    }

    AVirtualDevice& m_device;
    const CachedTarget m_first, m_second;
    const AutoPtr<ASamplerState> m_sampler;
    std::array<AutoPtr<EffectInstance>, 3> m_passes;
};

/// The look of things that is their distance from the light.
AutoPtr<EffectInstance> makeDepthEffect(AVirtualDevice& device, const float2& range) {
    static const UString* const name = Intern(L"Stock_DepthMap");
    constexpr int kDistance = 2;
    IRenderEffect* effect = device.Caches()->Effects()->Find(name);
    AutoPtr<EffectInstance> instance = effect ? effect->CreateInstance() : nullptr;
    if (!instance)
        return nullptr;
    instance->Parameter(Intern(L"SlopeBias"))->AsBool(true);
    instance->Parameter(Intern(L"ConstantBias"))->AsFloat(kConstantBias);
    instance->Parameter(Intern(L"DepthMapType"))->AsInt(kDistance);
    instance->Parameter(Intern(L"DepthRange"))->AsFloat2(range);
    return instance;
}

// Gives the fragment the same sampler as the map's kind calls for. Null when the library can't
// make the fragment.
AutoPtr<ShadowMapShadower> makeShadower(const UString* fragmentName, GsShadowKind kind) {
    const AutoPtr<AFragment> fragment = GsFragmentsLibrary::createFragment(fragmentName);
    if (!fragment)
        return nullptr;
    if (InParameter* sampler = fragment->Input(GsName::shadowSamp))
        sampler->AsSampler(AcquireSamplerState(GsGlobals::get().virtualDevice, shadowSamplerName(kind)));
    return new ShadowMapShadower(fragment.Get());
}

struct Range {
    double least, most;
};
/// How far in front of a plane the box lies.
Range rangeOf(const double4& plane, const SBox3& box) {
    const double3 middle = (box.mMin + box.mMax) * 0.5, half = box.mMax - middle;
    const double at = Dot(plane, double4(middle, 1));
    const double away = std::abs(plane.x) * half.x + std::abs(plane.y) * half.y + std::abs(plane.z) * half.z;
    return {at - away, at + away};
}

/// Calls the function with the box of each node that passes the test, has none of the flags and is no simpler than
/// that. Things that share a mesh come one by one where that reaches out of the sides: what is seen of them doesn't
/// depend on with whom they are drawn. Each side is a plane whose positive half counts.
void forEachBox(IWorld* world, uint32_t withoutFlags, int simplest, std::span<const double4> sides,
                const ASpatialCell::Test& test, const std::function<void(const SBox3&)>& function) {
    const auto visit = [&](ARenderNode& node) {
        // A node with an unwanted flag gets the empty box, which the next check turns away
        // together with unbounded ones.
        const SBox3 box = node.mFlags & withoutFlags ? SBox3() : node.WorldBox();
        if (box.IsEmpty() || !box.IsBounded() || !test(box))
            return;
        auto* drawn = InterfaceOf<GeometryNode>(&node);
        const auto* mesh = drawn ? InterfaceOf<SimpleMesh>(drawn->RenderGeometry()) : nullptr;
        // Applies to simple meshes. Nodes without one have no primitive type to compare and come
        // with their whole box.
        if (mesh && mesh->PrimitiveType() < simplest)
            return;
        // Wholly inside the sides, the mesh's box can't add anything that isn't wanted, so looking
        // at its items is saved.
        if (!mesh || !mesh->HasItems() ||
            std::ranges::all_of(sides, [&](const double4& side) { return rangeOf(side, box).least >= 0; }))
            return function(box);
        Matrix4<double> place;
        drawn->WorldMatrix(place);
        for (const SimpleMesh::Item& item : mesh->Items()) {
            // Item boxes are in the mesh's own coordinates and need the node's matrix before they
            // can be compared with the sides.
            SBox3 own(item.box);
            own.TransformAndRebox(place);
            if (mesh->Shows(item) && test(own))
                function(own);
        }
    };
    const auto nodes = world ? world->GetIterator(AllNodes) : nullptr;
    // Nodes kept in a spatial cell are reached through the cell, which gets the test as well;
    // others are visited directly.
    while (ARenderNode* node = nodes ? nodes->Next() : nullptr)
        if (ARenderNode* cell = node->SpatialCell())
            static_cast<ASpatialCell*>(cell)->Visit(test, visit);
        else
            visit(*node);
}

/// Adds the corners of what lies of the box within all the sides.
void addCorners(std::vector<double3>& corners, const SBox3& box, std::span<const double4> sides) {
    std::vector<double3> face, cut;
    for (int axis = 0; axis < 3; ++axis)
        for (const int end : {0, 1}) {
            // The bits of a corner's index choose the far end in x, y and z. For axis 0 and end 0
            // this gives corners 0, 2, 6 and 4, which go around the face; clipping needs
            // neighbours in that order.
            const int u = 1 << (axis + 1) % 3, v = 1 << (axis + 2) % 3, first = end << axis;
            face = {box[first], box[first | u], box[first | u | v], box[first | v]};
            for (const double4& side : sides) {
                cut.clear();
                for (size_t i = 0; i < face.size(); ++i) {
                    const double3 &from = face[i], &to = face[(i + 1) % face.size()];
                    const double a = Dot(side, double4(from, 1)), b = Dot(side, double4(to, 1));
                    if (a >= 0)
                        cut.push_back(from);
                    // The edge crosses the plane, so the crossing is added. With a = 3 and b = -1
                    // it lies at 3 / 4 of the way. The signs differ here, so a - b can't be 0.
                    if ((a < 0) != (b < 0))
                        cut.push_back(from + (to - from) * (a / (a - b)));
                }
                face.swap(cut);
            }
            corners.insert(corners.end(), face.begin(), face.end());
        }
}

/// The light's directions around a place: z is the way it travels.
Matrix4<double> directionsOf(const BasicLightProperties& light, const double3& place) {
    const double3 direction(light.Direction());
    double3 up;
    for (const double3& axis : {double3(1, 0, 0), double3(0, 1, 0), double3(0, 0, 1)})
        if (const double3 across = Cross(direction, axis); Length(across) > Length(up))
            up = across;
    return Matrix4<double>::ComputeViewMatrix(place, direction, up);
}

/// Makes a stretch longer, so that it stays the same while what it holds moves a little. When all that there is isn't
/// much longer, that is taken: it never changes.
void makeSteady(double& from, double& to, double first, double last) {
    constexpr double kMuchLonger = 2;
    // Keeps a stretch of no length from reaching the logarithm as 0, and grows with the position
    // so that the step doesn't vanish beside it.
    const double least = std::max(to - from, 1e-9 * (1 + std::abs(from)));
    if (last - first <= kMuchLonger * least) {
        from = first;
        to = last;
        return;
    }
    // Snapping the start loses less than an eighth of the length, so the next longer length fits
    // if the first one doesn't.
    for (double half = std::ceil(2 * std::log2(least));; ++half) {
        const double length = std::exp2(half / 2), step = length / 8, start = std::floor(from / step) * step;
        if (start + length >= to) {
            from = std::max(start, first);
            to = std::min(start + length, last);
            return;
        }
    }
}

/// The pixels of a map of that size on which things in the boxes throw their shadow, and some more to each side; empty
/// for none.
SBox2 computeShadowedPart(const std::vector<SBox3>& boxes, const Matrix4<double>& toMap, int size, double reach) {
    double2 low(size, size), high(0, 0);
    for (const SBox3& box : boxes)
        for (int corner = 0; corner < 8; ++corner) {
            const double4 at = toMap.Transform(double4(box[corner], 1));
            // A corner beside or behind the light has no usable place on the map, so the whole map
            // counts as touched.
            if (!(at.w > 0))
                return {0, 0, float(size), float(size)};
            // Maps -1 to 1 onto the pixels, with y running down. On a map of 1024, x = 0.5 gives
            // 768 and y = 0.5 gives 256.
            const double2 pixel((1 + at.x / at.w) / 2 * size, (1 - at.y / at.w) / 2 * size);
            for (int axis = 0; axis < 2; ++axis) {
                // The present bound serves as one limit of the clamp, so low can only fall and
                // high can only rise, and both stay within the map.
                low[axis] = std::clamp(std::floor(pixel[axis] - reach), 0.0, low[axis]);
                high[axis] = std::clamp(std::ceil(pixel[axis] + reach), high[axis], double(size));
            }
        }
    return low.x < high.x && low.y < high.y ? SBox2{float(low.x), float(low.y), float(high.x), float(high.y)} : SBox2();
}

double3 placeOf(const BasicLightProperties& light) {
    return light.Locale() ? light.Locale()->TransformPoint(light.Position()) : light.Position();
}

} // namespace

// Collects the boxes of what shows in the view into one, then cuts that to the view. The result is
// corners rather than a box, so that computeShadowBox can measure them along the light's own axes,
// where they fit more closely. Empty when nothing is seen.
std::vector<double3> computeSeenCorners(IWorld& world, const ARenderCamera& camera, uint32_t withoutFlags) {
    const Matrix4<double> toView = camera.ViewMatrix() * camera.ProjectionMatrix();
    // Points are rows multiplied from the left, so the product with a column is one clip
    // coordinate. Sums such as w + x are then planes in the world: w + x >= 0 is the left edge of
    // the view.
    const auto column = [&](int c) { return double4(toView.m[0][c], toView.m[1][c], toView.m[2][c], toView.m[3][c]); };
    const double4 x = column(0), y = column(1), w = column(3);
    // Parallel views have no front.
    const bool isParallel = camera.ProjectionMatrix().m[2][3] == 0;
    const std::array<double4, 5> all{w + x, w - x, w + y, w - y, column(2)};
    const std::span<const double4> sides(all.data(), isParallel ? 4 : 5);
    // Smaller things don't show; one of them far away would take all the map.
    constexpr double kSmallest = 0.0005;
    // Turns a world length into a share of half the picture once it is divided by w. In a picture
    // 2000 pixels wide, 0.0005 of that half is half a pixel.
    const double scale = std::max(Length(double3(x.x, x.y, x.z)), Length(double3(y.x, y.y, y.z)));
    SBox3 box;
    const auto addsToBox = [&](const SBox3& own) {
        SBox3 both = box;
        both.IncludeBox(own);
        // What lies inside the box so far can't change it and is skipped, which saves more the
        // further the walk gets. The rest has to reach into the view on each side.
        return !(both == box) &&
               std::ranges::all_of(sides, [&](const double4& side) { return rangeOf(side, own).most >= 0; });
    };
    // Shadows are seen on faces: lines around a site would take all the map, too.
    forEachBox(&world, withoutFlags | NotDrawn, kTriangleList, sides, addsToBox, [&](const SBox3& own) {
        // Compares half the diagonal with the smallest size at the depth of the middle. With a
        // middle behind the eye the right side is negative, so large things around the camera
        // still count.
        if (Length(own.mMax - own.mMin) / 2 * scale >= kSmallest * Dot(w, double4((own.mMin + own.mMax) * 0.5, 1)))
            box.IncludeBox(own);
    });
    std::vector<double3> corners;
    if (box.IsEmpty())
        return corners;
    addCorners(corners, box, sides);
    // When the camera stands inside the box, the front of the view touches none of the box's
    // faces, and clipping them misses its corners. They are taken back from depth 0 into the world
    // and added where they lie inside.
    if (!isParallel) {
        const Matrix4<double> back = toView.Inverse();
        for (const double2& corner : {double2(-1, -1), double2(1, -1), double2(-1, 1), double2(1, 1)}) {
            const double4 at = back.Transform(double4(corner.x, corner.y, 0, 1));
            const double3 front = double3(at.x, at.y, at.z) * (1 / at.w);
            bool isInside = true;
            for (int axis = 0; axis < 3; ++axis)
                isInside = isInside && front[axis] > box.mMin[axis] && front[axis] < box.mMax[axis];
            if (isInside)
                corners.push_back(front);
        }
    }
    return corners;
}

// Distant lights get their box in the light's axes, other lights in the world's.
// computeLightViewProjection and computeOmniShadowRange read it in those same axes.
SBox3 computeShadowBox(const BasicLightProperties& light, const std::vector<double3>& seen, SBox3 whole) {
    // Maps of distant lights are pictures from afar, whose sides should lie close around what is seen.
    const bool isDistant = light.Kind() == kDistantLight;
    // Seen from the origin rather than from a place of its own, so that the snapping in makeSteady
    // has a fixed grid.
    const Matrix4<double> directions = isDistant ? directionsOf(light, {}) : Matrix4<double>();
    SBox3 box;
    for (const double3& corner : seen)
        box.IncludePoint(directions.TransformPoint(corner));
    if (isDistant)
        whole.TransformAndRebox(directions);
    for (int axis = 0; axis < 3; ++axis)
        if (!isDistant || axis < 2)
            makeSteady(box.mMin[axis], box.mMax[axis], whole.mMin[axis], whole.mMax[axis]);
        else
            box.mMin[axis] = box.mMax[axis] = 0;
    return box;
}

// A light without a mode counts as other than a spot, which sends a photometric one to the cube
// map.
int lightingModeKind(const LightInstance& light) {
    return light.LightingMode() ? light.LightingMode()->Kind() : kOtherMode;
}

// Sharp shadows compare the stored distance itself, and a mean of two distances would belong to
// neither surface. What the soft kinds store can be averaged, so they filter, on the device class
// named here.
const UString* shadowSamplerName(GsShadowKind kind) {
    static const UString* const filtering = Intern(L"VirtualDeviceDx11");
    const AVirtualDevice* device = GsGlobals::get().virtualDevice;
    return kind != GsShadowKind::Sharp && device && device->ClassName() == filtering ? GsName::LinearClamp
                                                                                     : GsName::PointClamp;
}

// The kind is the index into the names, so their order has to follow GsShadowKind. Point lights
// get the omni shadower whatever the kind.
AutoPtr<ShadowMapShadower> makeShadowMapShadower(GsShadowKind kind, int lightKind) {
    const UString* const flat[] = {GsName::shadowerPCF4, GsName::shadowerVar4, GsName::shadowerExpVar4};
    return makeShadower(lightKind == kPointLight ? GsName::shadowerOmni : flat[int(kind)], kind);
}

// Measures along the axes, not straight to the corners. For a light at 0 and a box from 5 to 10 in
// x, ahead is 10 and behind is -5: the positive face is needed if the range is more than 5, the
// negative one isn't. The result is the larger of ahead and behind over the three axes, here 10 if
// x dominates, and at most the light's range.
float computeOmniShadowRange(const BasicLightProperties& light, const SBox3& box, std::array<bool, 6>& faces) {
    const double3 place = placeOf(light);
    const double range = light.Range() > 0 ? double(light.Range()) : 1e19;
    double farthest = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const double ahead = box.mMax[axis] - place[axis], behind = place[axis] - box.mMin[axis];
        faces[size_t(2 * axis)] = ahead > 0 && range > -behind;
        faces[size_t(2 * axis + 1)] = behind > 0 && range > -ahead;
        farthest = std::max({farthest, ahead, behind});
    }
    return float(std::min(range, farthest));
}

// Six square pictures of 90 degrees close around the light without gaps. On devices whose cube
// faces aren't upright the picture is mirrored from top to bottom; this turns the winding of
// triangles around, which the caller answers by culling the front.
AutoPtr<ARenderCamera> computeShadowCamera(int face, const BasicLightProperties& light, float far, bool upright) {
    using Matrix = Matrix4<double>;
    const Face& look = cubeFaces()[size_t(face)];
    Matrix projection = Matrix::ComputeFOVProjection<double>(std::numbers::pi / 2, 1, double(far) / 1000, far);
    if (!upright)
        projection.M22() = -projection.M22();
    return new ARenderCamera(Matrix::ComputeViewMatrix<double>(placeOf(light), look.direction, look.up), nullptr,
                             projection);
}

// Draws the six faces of a cube map and hands it to the light. False for lights that take a flat
// map, for a map that isn't a simple texture, and when an effect or target is lacking; the light
// then keeps the map, range and shadower it had.
bool buildShadowMapDrawContext(AVirtualDevice& device, ARefCounted* map, const GsShadowScene& scene,
                               LightInstance& light, GsShadowKind kind, int lightingMode, uint32_t blurAmount,
                               const float2& exponents) {
    BasicLightProperties& properties = light.LightProperties();
    const int lightKind = properties.Kind();
    auto* const target = InterfaceOf<ASimpleTexture>(map);
    if (!target || (lightKind != kPointLight && (lightKind != kPhotometricLight || lightingMode == kSpotMode)))
        return false;
    std::array<bool, 6> faces;
    const float reach = computeOmniShadowRange(properties, scene.box, faces);
    // Starts where the face cameras start, at a thousandth of the reach. A cube's corner is the
    // square root of 3 times as far as its sides, so a reach of 100 gives 0.1 to about 173.2.
    const float2 range{reach / 1000, reach * std::numbers::sqrt3_v<float>};
    const auto isInReach = [&](const SBox3& box) {
        const double3 place = placeOf(properties);
        for (int axis = 0; axis < 3; ++axis)
            if (box.mMin[axis] > place[axis] + double(reach) || box.mMax[axis] < place[axis] - double(reach))
                return false;
        return true;
    };
    // The map is still right if it is the same texture with the same range and no changed box
    // comes into reach. Null changes mean that nothing is known about them, and all is drawn.
    if (scene.changes && properties.ShadowMap() && properties.ShadowMap()->TheTexture() == target &&
        properties.ShadowRange() == range && std::ranges::none_of(*scene.changes, isInReach))
        return true;
    ADeviceCaps& caps = *device.Caps();
    const bool upright = caps.CubeFacesUpright(), isSoft = kind != GsShadowKind::Sharp;
    const int size = target->Width();
    constexpr EFormat kDepthFormat = kDepth32f, kPlainDepthFormat = kDepth24;
    const EFormat format = caps.GetCompatibleFormat(kDepthFormat, kUseDepth, 1, 0);
    const AutoPtr<EffectInstance> depthEffect = makeDepthEffect(device, range);
    const AutoPtr<ASamplerState> sampler = device.Caches()->SamplerStates()->Acquire(shadowSamplerName(kind));
    {
        // Declared first and so destroyed last: the cached targets have gone back by the time the
        // frame's own targets are bound again.
        const DeviceScope restored(device);
        const CachedTarget depth(device, size, format ? format : kPlainDepthFormat);
        std::optional<SoftPasses> soft;
        if (isSoft)
            soft.emplace(device, size, target->Format(), kind == GsShadowKind::SoftExponential, blurAmount, exponents,
                         sampler.Get());
        if (!depthEffect || !depth.get() || (soft && !*soft))
            return false;
        const AutoPtr<ADrawContext> context = new ADrawContext(&device);
        context->ClippingPlanes(scene.planes);
        context->AddVoidAttachment(VYR::Graphics::ViewFrustum::PictureKey(), scene.eye);
        VYR::Graphics::Pipeline pipeline;
        pipeline.Agents() = VYR::Graphics::ListOfAgents::FromText(agentChain(GsAgentChain::kShadowMap, false));
        for (int face = 0; face < 6; ++face) {
            ATarget* const surface = target->Surface(face);
            // Soft maps are drawn into a target in between, since the passes have to read the
            // distances before the face gets its result.
            device.SetTargets(1, soft ? soft->first() : surface, depth.get());
            device.TargetsBound();
            device.Clear(kClearColor | kClearDepth | kClearStencil, {1, 1, 1, 1}, 1, 0);
            const bool sees = faces[size_t(face)] && reach > 0;
            // A sharp face that sees nothing is finished with the clear. Leaving before the state
            // setter exists means there is nothing to restore.
            if (!sees && !soft)
                continue;
            StateSetter states(&device);
            states.BlendEnable(false);
            states.DepthEnable(true);
            states.DepthWrite(true);
            states.DepthFunction(kLessEqual);
            if (!upright)
                states.RenderState(GsName::FillCullFront);
            states.Commit();
            if (sees) {
                // Replaces the look of whatever is drawn by its distance. Taken off again before
                // the soft passes, which draw with effects of their own.
                context->OverrideEffect(depthEffect.Get());
                VYR::Graphics::TraversalState root;
                pipeline.Run(*context, scene.world, computeShadowCamera(face, properties, reach, upright).Get(), root);
                context->OverrideEffect(nullptr);
            }
            if (soft) { // also where nothing is seen: what is read isn't the distance itself
                states.DepthEnable(false);
                states.Commit();
                soft->run(*context, surface);
            }
            states.Restore();
        }
    }

    const UString* const names[] = {GsName::shadowerOmni, GsName::shadowerVar4Cube, GsName::shadowerExpVar4Cube};
    const UString* const name = names[int(kind)];
    // A shadower of the right name is kept and just gets new values below; another kind of shadow
    // needs another fragment.
    if (!light.Shadower() || !light.Shadower()->Fragment() || light.Shadower()->Fragment()->Name() != name)
        light.Shadower(makeShadower(name, kind).Get());
    const int stamp = device.FrameNumber();
    light.ShadowStamp(stamp);
    if (ShadowMapShadower* shadower = light.Shadower()) {
        shadower->Stamp(stamp);
        AFragment& fragment = *shadower->Fragment();
        setFragmentParameterInt(fragment, GsName::shadowMapSize, size);
        setFragmentParameterFloat3(fragment, GsName::lightPosition, float3(properties.Position()));
        setFragmentParameterFloat2(fragment, GsName::range, range);
    }
    // Stored at the end, when the faces are drawn, because the next call takes a matching range
    // and texture as proof of a finished map.
    properties.ShadowRange(range);
    properties.ShadowMap(AutoPtr<TextureInstance>(new TextureInstance(target, sampler.Get())).Get());
    return true;
}

// Sets the camera from which the flat map is drawn. False when there is nothing to draw: no caster
// for a distant light, or for a spot everything behind it or no opening angle. Other lights keep
// the plain view with an identity projection.
bool computeLightViewProjection(ARenderCamera& camera, const BasicLightProperties& light, const GsShadowScene& scene,
                                int lightingMode) {
    using Matrix = Matrix4<double>;
    const bool isPhotometricSpot = light.Kind() == kPhotometricLight && lightingMode == kSpotMode;
    camera.ViewMatrix(directionsOf(light, placeOf(light)));
    camera.ProjectionMatrix(Matrix());
    if (light.Kind() == kDistantLight) {
        const Matrix directions = directionsOf(light, {});
        const auto axis = [&](int c) {
            return double4(directions.m[0][c], directions.m[1][c], directions.m[2][c], directions.m[3][c]);
        };
        const SBox3& held = scene.box;
        // The four sides of the map as planes in the world. There is none in depth, so a caster
        // counts however far it stands towards the light.
        const std::array<double4, 4> sides{
            axis(0) - double4(0, 0, 0, held.mMin.x), double4(0, 0, 0, held.mMax.x) - axis(0),
            axis(1) - double4(0, 0, 0, held.mMin.y), double4(0, 0, 0, held.mMax.y) - axis(1)};
        // All that throws a shadow on what the map holds.
        SBox3 depths;
        std::vector<double3> corners;
        // A quick overlap test in the light's axes, on a copy because the box is transformed in
        // place. The exact cut follows in addCorners.
        const auto isHeld = [&](SBox3 box) {
            box.TransformAndRebox(directions);
            return box.mMin.x <= held.mMax.x && box.mMax.x >= held.mMin.x && box.mMin.y <= held.mMax.y &&
                   box.mMax.y >= held.mMin.y;
        };
        // Lines and points throw shadows too, so the simplest type is the point list here, unlike
        // in the search for what is seen.
        forEachBox(scene.world, NoShadowCast | NonSpatial, kPointList, sides, isHeld, [&](const SBox3& box) {
            corners.clear();
            // Cutting first keeps a long thing that merely crosses the map from stretching the
            // depth by its far ends, which would cost precision.
            addCorners(corners, box, sides);
            for (const double3& corner : corners)
                depths.IncludePoint(directions.TransformPoint(corner));
        });
        if (depths.IsEmpty())
            return false;
        // Looks from the middle, where numbers are small. What lies behind the last thing is in its shadow, too.
        const double3 middle = (held.mMin + held.mMax) * 0.5;
        const double depth = depths.mMax.z - depths.mMin.z;
        // The middle is in the light's axes and has to go back to the world first. The camera then
        // stands at the depth of the nearest caster.
        camera.ViewMatrix(
            directionsOf(light, directions.Inverse().TransformPoint({middle.x, middle.y, depths.mMin.z})));
        SBox3 seen;
        seen.IncludePoint(held.mMin - middle);
        seen.IncludePoint(held.mMax - middle);
        // The depth now starts at 0, as held has no extent in z. With casters from 40 to 90 it
        // ends at 50.05; the little extra keeps the last one from being cut by the far plane.
        seen.mMax.z = depth * 1.001;
        VYR::Utilities::ViewHelper::FitToBox(&camera, seen);
    } else if (light.Kind() == kSpotLight || isPhotometricSpot) {
        // Photometric lights know the cosine of half the angle. A flat picture holds less than half of what lies
        // around.
        constexpr double kWidest = 170 * std::numbers::pi / 180;
        const double cone = light.SpotlightCone().y;
        // A cosine of 0.5 means 60 degrees to each side, so 120 in all. The clamp keeps a rounding
        // error just above 1 from giving no number.
        const double angle = isPhotometricSpot ? 2 * std::acos(std::clamp(cone, -1.0, 1.0)) : cone;
        SBox3 seen = scene.box;
        seen.TransformAndRebox(camera.ViewMatrix());
        // The farthest corner of the box along the light's direction. Not above 0 means that the
        // whole box lies behind the light.
        const double far = seen.mMax.z;
        if (!(far > 0) || !(angle > 0))
            return false;
        camera.ProjectionMatrix(Matrix::ComputeFOVProjection<double>(std::min(angle, kWidest), 1, far * 0.01, far));
    }
    return true;
}

// Draws a flat map, or just the part of it on which something changed, and stores in the light
// what is needed to read it. False when there is nothing to draw or the fragment is lacking; the
// light is left as it was then.
bool updateShadowMapParameters(AVirtualDevice& device, ATarget& map, VYR::Graphics::ScriptInterpreter& interpreter,
                               const GsShadowScene& scene, LightInstance& light, ARenderCamera& camera,
                               GsShadowKind kind, float constantBias, uint32_t softness) {
    BasicLightProperties& properties = light.LightProperties();
    // The mode matters for photometric lights alone; others are told apart by their kind.
    const int mode = properties.Kind() == kPhotometricLight ? lightingModeKind(light) : kSpotMode;
    if (!computeLightViewProjection(camera, properties, scene, mode))
        return false;
    const bool isSoft = kind != GsShadowKind::Sharp;
    const Matrix4<double> toMap = camera.ViewMatrix() * camera.ProjectionMatrix();
    const float2 range(camera.Near(), camera.Far());
    const AutoPtr<TextureInstance> drawn = properties.ShadowMap();
    // A part can be redrawn if the rest of the map was drawn with exactly the same view. The
    // comparisons are exact, which pays because makeSteady gives the same box again after small
    // moves.
    const bool isPart = scene.changes && drawn && drawn->TheTexture() == &map &&
                        properties.ShadowTransform() == toMap &&
                        properties.ShadowViewTransform() == camera.ViewMatrix() && properties.ShadowRange() == range;
    SBox2 part;
    if (isPart) {
        // One pixel for rounding, half the widest line, and for soft maps the blur. With lines up
        // to 6 wide and a softness of 4 this is 1 + 3 + 4 = 8 pixels.
        const double reach = 1 + PenWidth::Widest() / 2 + (isSoft ? softness : 0);
        part = computeShadowedPart(*scene.changes, toMap, map.Width(), reach);
        // No change falls on the map, so it is still right and nothing is drawn.
        if (part == SBox2())
            return true;
    }
    const AutoPtr<AFragment> fragment =
        GsFragmentsLibrary::createFragment(isSoft ? GsName::VE_SoftShadows_Map : GsName::VE_SharpShadowMap);
    if (!fragment)
        return false;
    // From here on the light is changed, after the last check that can fail.
    light.Shadower(makeShadowMapShadower(kind, properties.Kind()).Get());
    light.ShadowStamp(device.FrameNumber());
    properties.ShadowTransform(toMap);
    properties.ShadowViewTransform(camera.ViewMatrix());
    properties.ShadowRange(range);

    setFragmentParameterWorld(*fragment, GsName::world, scene.world);
    setFragmentParameterTarget(*fragment, GsName::shadowMapTarget, &map);
    static const UString* const partName = Intern(L"part");
    if (InParameter* input = fragment->Input(partName))
        input->AsBox2(part);
    // Stays the empty box when the map is drawn as a whole.
    setFragmentParameterString(*fragment, GsName::drawAgents, agentChain(GsAgentChain::kShadowMap, false));
    setFragmentParameterCamera(*fragment, isSoft ? GsName::lightCamera : GsName::lightCameras, &camera);
    if (isSoft) {
        setFragmentParameterBool(*fragment, GsName::SoftenFlag, true);
        setFragmentParameterInt(*fragment, GsName::Softness, int(softness));
        setFragmentParameterBool(*fragment, GsName::Exponential, kind == GsShadowKind::SoftExponential);
        setFragmentParameterFloat2(*fragment, GsName::ExpFactor, {20, 5});
    } else {
        // A negative bias would move surfaces into their own shadow, so 0 is the least.
        setFragmentParameterFloat(*fragment, GsName::constantBias, std::max(constantBias, 0.0f));
        setFragmentParameterBool(*fragment, GsName::useSlopeBias, true);
    }
    {
        const DeviceScope restored(device);
        ADrawContext& context = *interpreter.DrawContext();
        context.AddVoidAttachment(VYR::Graphics::ViewFrustum::PictureKey(), scene.eye);
        interpreter.RenderFragment(fragment.Get());
        // The context belongs to the interpreter and lives on, so the light's eye point must not
        // stay attached for what is drawn next. The cube maps use a context of their own and don't
        // need this.
        context.RemoveAttachment(VYR::Graphics::ViewFrustum::PictureKey());
    }
    if (isPart) {
        // The texture instance stays the same, so users of it have to be told which pixels are
        // new.
        drawn->Redrawn(part);
        BasicLightProperties::Touch();
        return true;
    }
    // A map drawn as a whole gets a new instance, which replaces the one that the next call
    // compares with.
    properties.ShadowMap(AutoPtr<TextureInstance>(new TextureInstance(&map, device.DefaultSamplerState())).Get());
    return true;
}
