// Fragments whose run step is code of this system: clearing a region, the ground plane, the mirrored camera.
#include "common/GsNames.h"
#include "frame/fragments/AdvancedTranspMaterialEffect.h"
#include "frame/fragments/FragmentParameters.h"
#include "frame/fragments/GsFragmentsLibrary.h"
#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/Image.h"
#include "render/fragments/AProcFragment.h"
#include "render/fragments/ScriptInterpreter.h"
#include "render/objects/ObjModel.h"
#include "render/scene/ARenderList.h"
#include "render/scene/SolidNodes.h"
#include "render/scene/ViewHelper.h"

#include <algorithm>

using namespace VYR::Graphics;

namespace GsFragmentsLibrary {

namespace {
// Null when there is no interpreter or it has no draw context, so callers test just the device.
AVirtualDevice* deviceOf(ScriptInterpreter* interpreter) {
    return interpreter && interpreter->DrawContext() ? interpreter->DrawContext()->VirtualDevice() : nullptr;
}

// Graphs give inputs and outputs other names: each fragment lists its own in the order in which it adds them.

/// Hands its target on, after filling a rectangle of it or all around the rectangle.
class RegionClearingFragment : public AProcFragment {
    VYR_INTERFACE(RegionClearingFragment, AProcFragment, L"RegionClearingFragment")
    struct In {
        // These are places, not names: fillingRegion is 5 because the constructor adds it sixth. A
        // new parameter has to go into both lists at the same place, or Run reads the wrong
        // inputs.
        enum { target, finalDesc, clearFlag, fillingEnabled, invertRegion, fillingRegion, fillingColor };
    };
    struct Out {
        enum { output };
    };
    RegionClearingFragment() {
        Name(GsName::QUOR_RegionClearingFragment);
        newInParameter(*this, GsName::final, kTarget);
        newInParameter(*this, GsName::finalDesc, kTarget);
        // With no flags and filling switched off, a fragment that nobody sets up just hands its
        // target on.
        newInParameter(*this, GsName::clearFlag, kInt)->AsInt(0);
        newInParameter(*this, GsName::fillingEnabled, kBool)->AsBool(false);
        newInParameter(*this, GsName::invertRegion, kBool)->AsBool(true);
        newInParameter(*this, GsName::fillingRegion, kBox2)->AsBox2({0, 0, 0, 0});
        newInParameter(*this, GsName::fillingColor, kFloat4)->AsFloat4({0, 0, 1, 1});
        newOutParameter(*this, GsName::Output, kTarget);
    }
    RegionClearingFragment* Clone() override { return new RegionClearingFragment(*this); }
    bool IsInitialized() override { return true; }

    bool Run(ScriptInterpreter* interpreter) override {
        AVirtualDevice* device = deviceOf(interpreter);
        ATarget* target = Input(In::target)->AsTarget();
        if (!device || !target)
            return true;
        // Set before the early returns below, so that the next pass gets the target even when
        // nothing is filled.
        Output(Out::output)->AsTarget(target);
        const auto flags = uint32_t(Input(In::clearFlag)->AsInt());
        const SBox2 region = Input(In::fillingRegion)->AsBox2();
        const int x0 = int(region.minX), y0 = int(region.minY), x1 = int(region.maxX), y1 = int(region.maxY);
        // A region without width or height means no filling at all. Without this test the inverted
        // case would have nothing to spare.
        if (!Input(In::fillingEnabled)->AsBool() || flags == 0 || x0 == x1 || y0 == y1)
            return true;
        interpreter->BindColor(target);
        const float4 color = Input(In::fillingColor)->AsFloat4();
        // Empty rectangles are dropped here, so the strips below needn't be checked one by one.
        // The flags decide which of colour, depth 1 and stencil 0 are written.
        const auto clear = [&](int left, int top, int right, int bottom) {
            if (left < right && top < bottom)
                device->ClearRect(left, top, right, bottom, flags, color, 1.0f, 0);
        };
        // The corners go in as they are, so they have to be in ascending order here. The inverted
        // case below sorts and clamps them.
        if (!Input(In::invertRegion)->AsBool()) {
            clear(x0, y0, x1, y1);
            return true;
        }
        const SBox2 viewport = device->Viewport();
        // The added half rounds to the nearest whole pixel where the cast alone would cut off:
        // 799.9 gives 800.
        const int width = int(viewport.maxX - viewport.minX + 0.5f), height = int(viewport.maxY - viewport.minY + 0.5f);
        const int left = std::clamp(std::min(x0, x1), 0, width), right = std::clamp(std::max(x0, x1), 0, width);
        const int top = std::clamp(std::min(y0, y1), 0, height), bottom = std::clamp(std::max(y0, y1), 0, height);
        if (left == right || top == bottom) // it lies in another view
            return true;
        // Four strips around the region that don't overlap: full width above and below, and the
        // region's height left and right. For a viewport of 800 by 600 and a region from (100, 50)
        // to (300, 200) they are (0, 0, 800, 50), (0, 200, 800, 600), (0, 50, 100, 200) and (300,
        // 50, 800, 200).
        clear(0, 0, width, top);
        clear(0, bottom, width, height);
        clear(0, top, left, bottom);
        clear(right, top, width, bottom);
        return true;
    }
};

/// A square below the scene, large enough for what it mirrors or what casts shadows on it.
class GroundPlaneFragment : public AProcFragment {
    VYR_INTERFACE(GroundPlaneFragment, AProcFragment, L"GroundPlaneFragment")
    struct In {
        enum {
            groundPlaneAxis,
            groundPlaneRadius,
            groundPlaneOffset,
            flipGroundPlane,
            world,
            isEnabled,
            isTransparency,
            groundPlaneColor
        };
    };
    struct Out {
        enum { groundPlane, world, plane, useClippingPlane, useDoubleClippingPlane, clippingPlane };
    };
    // The name is a parameter because the same code is registered twice, as the plane for
    // reflections and as the one for shadows.
    explicit GroundPlaneFragment(const UString* name) {
        Name(name);
        // Axis 0, 1 or 2 stands for x, y or z. By default the plane lies a little below z = 0 and,
        // being flipped, faces up.
        newInParameter(*this, GsName::GroundPlaneAxis, kInt)->AsInt(2);
        newInParameter(*this, GsName::GroundPlaneRadius, kDouble)->AsDouble(50.0);
        newInParameter(*this, GsName::GroundPlaneOffset, kDouble)->AsDouble(-0.001);
        newInParameter(*this, GsName::FlipGroundPlane, kBool)->AsBool(true);
        newInParameter(*this, GsName::world, kWorld);
        newInParameter(*this, GsName::IsEnabled, kBool)->AsBool(false);
        newInParameter(*this, GsName::IsTransparency, kBool)->AsBool(false);
        newInParameter(*this, GsName::GroundPlaneColor, kFloat4)->AsFloat4({0.5f, 0.5f, 0.5f, 1.0f});
        newOutParameter(*this, GsName::GroundPlane, kWorld);
        newOutParameter(*this, GsName::World, kWorld);
        newOutParameter(*this, GsName::Plane, kDouble4);
        newOutParameter(*this, GsName::useClippingPlane, kBool);
        newOutParameter(*this, GsName::useDoubleClippingPlane, kBool);
        newOutParameter(*this, GsName::clippingPlane, kDouble4);
        AddKeyword(GsName::InputProvider);
    }
    GroundPlaneFragment* Clone() override { return new GroundPlaneFragment(*this); }
    bool IsInitialized() override { return true; }

    bool Run(ScriptInterpreter* interpreter) override {
        IWorld* world = Input(In::world)->AsWorld();
        const bool enabled = Input(In::isEnabled)->AsBool();
        const State state = {Input(In::groundPlaneAxis)->AsInt(),
                             Input(In::groundPlaneRadius)->AsDouble(),
                             Input(In::groundPlaneOffset)->AsDouble(),
                             Input(In::flipGroundPlane)->AsBool(),
                             enabled,
                             world,
                             world ? world->WorldBoxInvalidateCount() : 0};
        // The plane is built again only when one of the values in State differs from those of the
        // last build. The world's count of box invalidations is among them, so a scene that grows
        // is noticed although the world pointer stays the same.
        if (Output(Out::groundPlane)->AsWorld() && state == m_built)
            return true;
        if (!enabled) {
            m_built = state;
            // An empty list rather than null: a null output would fail the test above and lead
            // here again at each run.
            const AutoPtr<ARenderList> none = new ARenderList;
            Output(Out::groundPlane)->AsWorld(none.Get());
            Output(Out::world)->AsWorld(world);
            Output(Out::plane)->AsDouble4({0, 0, 1, 0});
            return true;
        }
        // m_built isn't touched yet, so the next run tries again once a world is there.
        if (!world)
            return false;
        m_built = state;

        const SBox3 box = VYR::Utilities::ViewHelper::GetWorldBox(0.0, 0, world, false);
        // An empty box has no usable corners; its extent counts as zero and the radius alone
        // decides the size.
        const double3 extent = box.IsEmpty() ? double3() : box.mMax - box.mMin;
        // Half the side of the square. A scene of 120 by 80 with radius 50 gives 120, so the
        // square runs from -120 to 120 around the origin along both of its directions.
        const double size = std::max({extent.x, extent.y, state.radius});
        // In C++ the remainder of a negative number isn't positive, so the guard below keeps a
        // negative one from being used as an index.
        const int axis = state.axis % 3;
        double3 normal, origin, first;
        if (axis >= 0) {
            // For axis 2, flipped, the normal is (0, 0, 1), the first edge runs along x, and the
            // cross product gives y for the second edge.
            normal[axis] = state.flip ? 1 : -1;
            origin = double3(-size, -size, -size);
            origin[axis] = state.offset;
            first[(axis + 1) % 3] = 1;
        }
        const double3 second = Normalize(Cross(normal, first));
        // Normal and distance such that Dot(normal, p) + w is 0 for points on the plane. With the
        // normal (0, 0, 1) and an offset of -0.001, w is 0.001. ReflectCameraFragment reads a
        // plane in this same form.
        const double4 equation(normal, -Dot(normal, origin));

        const AutoPtr<ARenderList> list = new ARenderList;
        const AutoPtr<BoundedPlane<float>> plane = new BoundedPlane<float>(float3(origin), float3(first * (2 * size)),
                                                                           float3(second * (2 * size)), float3(normal));
        const AutoPtr<BoundedPlaneNode<float>> node = new BoundedPlaneNode<float>(plane.Get());
        node->mFlags |= 0x08000000;
        if (Input(In::isTransparency)->AsBool())
            makeTransparent(*node, deviceOf(interpreter));
        list->Add(node.Get());
        Output(Out::groundPlane)->AsWorld(list.Get());
        // The scene is handed on as it came in; the plane is a world of its own beside it.
        Output(Out::world)->AsWorld(world);
        Output(Out::plane)->AsDouble4(equation);
        Output(Out::useClippingPlane)->AsBool(true);
        Output(Out::useDoubleClippingPlane)->AsBool(true);
        Output(Out::clippingPlane)->AsDouble4(equation);
        return true;
    }

private:
    // What the last build was made from. The comparison goes over all members, so a value added
    // here takes part in the test in Run without further code, but Run has to fill it in the same
    // order.
    struct State {
        int axis = 0;
        double radius = 0, offset = 0;
        bool flip = false, enabled = false;
        const IWorld* world = nullptr;
        uint32_t worldChanges = 0;
        bool operator==(const State&) const = default;
    };

    /// The plane shows nothing but the shadows on it.
    void makeTransparent(ARenderNode& node, AVirtualDevice* device) {
        if (device) {
            // One effect instance per device, shared through the cache under a fixed name, so that
            // further planes and rebuilds find the first one.
            EffectInstanceCache& cache = *device->Caches()->EffectInstances();
            AutoPtr<EffectInstance> effect = cache.Find(GsName::Tessaro_AdvancedTransparency);
            if (!effect) {
                effect = acquireAdvancedTranspEffectInstance(*device);
                if (effect) {
                    effect->Name(GsName::Tessaro_AdvancedTransparency);
                    cache.Add(GsName::Tessaro_AdvancedTransparency, effect.Get());
                }
            }
            node.EffectInst(effect.Get());
        }
        const float4 color = Input(In::groundPlaneColor)->AsFloat4();
        // The colour is packed as alpha, red, green, blue from the top byte down: (0.5, 0.5, 0.5,
        // 1) becomes 0xFF7F7F7F, as the cast cuts 127.5 to 127. The mask keeps eight bits, so
        // components have to lie between 0 and 1.
        const auto byte = [](float value) { return uint32_t(int(value * 255.0f)) & 0xFF; };
        // The values themselves travel in the attachment, not the address of something that would
        // have to be kept alive.
        node.AddVoidAttachment(GsName::kAlwaysReceivingShadow, std::intptr_t(1));
        node.AddVoidAttachment(GsName::kObjectColor, std::intptr_t(byte(color.w) << 24 | byte(color.x) << 16 |
                                                                   byte(color.y) << 8 | byte(color.z)));
    }

    State m_built;
};

/// The view's camera behind a mirror.
class ReflectCameraFragment : public AProcFragment {
    VYR_INTERFACE(ReflectCameraFragment, AProcFragment, L"ReflectCameraFragment")
    struct In {
        enum { camera, reflectionPlane, world };
    };
    struct Out {
        enum { reflectedCamera };
    };
    ReflectCameraFragment() {
        Name(GsName::QUOR_ReflectCameraFragment);
        newInParameter(*this, GsName::camera, kCamera);
        newInParameter(*this, GsName::reflectionPlane, kDouble4);
        newInParameter(*this, GsName::world, kWorld);
        newOutParameter(*this, GsName::ReflectedCamera, kCamera);
        AddKeyword(GsName::InputProvider);
    }
    ReflectCameraFragment* Clone() override { return new ReflectCameraFragment(*this); }
    bool IsInitialized() override { return true; }

    bool Run(ScriptInterpreter*) override {
        auto* camera = dynamic_cast<ARenderCamera*>(Input(In::camera)->AsCamera());
        if (!camera)
            return false;
        const double4 plane = Input(In::reflectionPlane)->AsDouble4();
        // The camera is compared as an object, not by its content: the same one with the same
        // plane keeps the earlier result.
        if (Output(Out::reflectedCamera)->AsCamera() && m_source.Get() == camera && m_plane == plane)
            return true;
        m_source = camera;
        m_plane = plane;
        const double3 normal(plane.x, plane.y, plane.z);
        // Reflects at the plane, whose normal must have length 1. Points take the plane's
        // distance, directions take 0 because they have no place. For the plane z = 0 an eye at
        // (1, 2, 5) goes to (1, 2, -5).
        const auto mirrored = [&](const double3& v, double distance) {
            return v - normal * (2 * (Dot(normal, v) + distance));
        };
        const Matrix4<double> world = camera->WorldMatrix();
        const auto row = [&](int i) { return double3(world.m[i][0], world.m[i][1], world.m[i][2]); };
        // Rows 3, 2 and 0 of the world matrix are used as position, viewing direction and right.
        // Mirroring all three axes would turn a right-handed system into a left-handed one, so up
        // isn't mirrored but taken from the cross product of the other two, and the result is
        // still a rotation.
        const double3 eye = mirrored(row(3), plane.w), direction = mirrored(row(2), 0), right = mirrored(row(0), 0);
        // A copy, so that the view's camera stays as it is and its other settings carry over; the
        // view matrix alone is replaced.
        const AutoPtr<ARenderCamera> reflected = new ARenderCamera(*camera);
        reflected->ViewMatrix(Matrix4<double>::ComputeViewMatrix(eye, direction, Cross(direction, right)));
        Output(Out::reflectedCamera)->AsCamera(reflected.Get());
        return true;
    }

private:
    // Holding the source keeps it alive, so a new camera can't turn up at the same address and
    // pass for the old one in Run.
    AutoPtr<ARenderCamera> m_source;
    double4 m_plane;
};

// The fragment must have its name already, since it is filed under it.
bool registerFragment(AFragment* fragment) { return ObjModel::Factory().AddObject(fragment->Name(), fragment); }
} // namespace

bool initRegionClearingFragment() { return registerFragment(new RegionClearingFragment); }
// The shadow plane is registered only if the reflection plane was accepted.
bool initGroundPlane() {
    return registerFragment(new GroundPlaneFragment(GsName::QUOR_ReflectionPlaneFragment)) &&
           registerFragment(new GroundPlaneFragment(GsName::QUOR_ShadowPlaneFragment));
}
bool initReflectCamera() { return registerFragment(new ReflectCameraFragment); }

} // namespace GsFragmentsLibrary
