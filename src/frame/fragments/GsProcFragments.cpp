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
AVirtualDevice* deviceOf(ScriptInterpreter* interpreter) {
    return interpreter && interpreter->DrawContext() ? interpreter->DrawContext()->VirtualDevice() : nullptr;
}

/// Hands its target on, after filling a rectangle of it or all around the rectangle.
class RegionClearingFragment : public AProcFragment {
    VYR_INTERFACE(RegionClearingFragment, AProcFragment, L"RegionClearingFragment")
    RegionClearingFragment() {
        Name(GsName::QUOR_RegionClearingFragment);
        newInParameter(*this, GsName::final, kTarget);
        newInParameter(*this, GsName::finalDesc, kTarget);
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
        ATarget* target = Input(GsName::final)->AsTarget();
        if (!device || !target)
            return true;
        Output(GsName::Output)->AsTarget(target);
        const auto flags = uint32_t(Input(GsName::clearFlag)->AsInt());
        const SBox2 region = Input(GsName::fillingRegion)->AsBox2();
        const int x0 = int(region.minX), y0 = int(region.minY), x1 = int(region.maxX), y1 = int(region.maxY);
        if (!Input(GsName::fillingEnabled)->AsBool() || flags == 0 || x0 == x1 || y0 == y1)
            return true;
        interpreter->BindColor(target);
        const float4 color = Input(GsName::fillingColor)->AsFloat4();
        const auto clear = [&](int left, int top, int right, int bottom) {
            if (left < right && top < bottom)
                device->ClearRect(left, top, right, bottom, flags, color, 1.0f, 0);
        };
        if (!Input(GsName::invertRegion)->AsBool()) {
            clear(x0, y0, x1, y1);
            return true;
        }
        const SBox2 viewport = device->Viewport();
        const int width = int(viewport.maxX - viewport.minX + 0.5f), height = int(viewport.maxY - viewport.minY + 0.5f);
        const int left = std::clamp(std::min(x0, x1), 0, width), right = std::clamp(std::max(x0, x1), 0, width);
        const int top = std::clamp(std::min(y0, y1), 0, height), bottom = std::clamp(std::max(y0, y1), 0, height);
        if (left == right || top == bottom) // it lies in another view
            return true;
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
    explicit GroundPlaneFragment(const UString* name) {
        Name(name);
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
        IWorld* world = Input(GsName::world)->AsWorld();
        const bool enabled = Input(GsName::IsEnabled)->AsBool();
        const State state = {Input(GsName::GroundPlaneAxis)->AsInt(),
                             Input(GsName::GroundPlaneRadius)->AsDouble(),
                             Input(GsName::GroundPlaneOffset)->AsDouble(),
                             Input(GsName::FlipGroundPlane)->AsBool(),
                             enabled,
                             world,
                             world ? world->WorldBoxInvalidateCount() : 0};
        if (Output(GsName::GroundPlane)->AsWorld() && state == m_built)
            return true;
        if (!enabled) {
            m_built = state;
            const AutoPtr<ARenderList> none = new ARenderList;
            Output(GsName::GroundPlane)->AsWorld(none.Get());
            Output(GsName::World)->AsWorld(world);
            Output(GsName::Plane)->AsDouble4({0, 0, 1, 0});
            return true;
        }
        if (!world)
            return false;
        m_built = state;

        const SBox3 box = VYR::Utilities::ViewHelper::GetWorldBox(0.0, 0, world, false);
        const double3 extent = box.IsEmpty() ? double3() : box.mMax - box.mMin;
        const double size = std::max({extent.x, extent.y, state.radius});
        const int axis = state.axis % 3;
        double3 normal, origin, first;
        if (axis >= 0) {
            normal[axis] = state.flip ? 1 : -1;
            origin = double3(-size, -size, -size);
            origin[axis] = state.offset;
            first[(axis + 1) % 3] = 1;
        }
        const double3 second = Normalize(Cross(normal, first));
        const double4 equation(normal, -Dot(normal, origin));

        const AutoPtr<ARenderList> list = new ARenderList;
        const AutoPtr<BoundedPlane<float>> plane = new BoundedPlane<float>(float3(origin), float3(first * (2 * size)),
                                                                           float3(second * (2 * size)), float3(normal));
        const AutoPtr<BoundedPlaneNode<float>> node = new BoundedPlaneNode<float>(plane.Get());
        node->mFlags |= 0x08000000;
        if (Input(GsName::IsTransparency)->AsBool())
            makeTransparent(*node, deviceOf(interpreter));
        list->Add(node.Get());
        Output(GsName::GroundPlane)->AsWorld(list.Get());
        Output(GsName::World)->AsWorld(world);
        Output(GsName::Plane)->AsDouble4(equation);
        Output(GsName::useClippingPlane)->AsBool(true);
        Output(GsName::useDoubleClippingPlane)->AsBool(true);
        Output(GsName::clippingPlane)->AsDouble4(equation);
        return true;
    }

private:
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
        const float4 color = Input(GsName::GroundPlaneColor)->AsFloat4();
        const auto byte = [](float value) { return uint32_t(int(value * 255.0f)) & 0xFF; };
        node.AddVoidAttachment(GsName::kAlwaysReceivingShadow, std::intptr_t(1));
        node.AddVoidAttachment(GsName::kObjectColor, std::intptr_t(byte(color.w) << 24 | byte(color.x) << 16 |
                                                                   byte(color.y) << 8 | byte(color.z)));
    }

    State m_built;
};

/// The view's camera behind a mirror.
class ReflectCameraFragment : public AProcFragment {
    VYR_INTERFACE(ReflectCameraFragment, AProcFragment, L"ReflectCameraFragment")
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
        auto* camera = dynamic_cast<ARenderCamera*>(Input(GsName::camera)->AsCamera());
        if (!camera)
            return false;
        const double4 plane = Input(GsName::reflectionPlane)->AsDouble4();
        if (Output(GsName::ReflectedCamera)->AsCamera() && m_source.Get() == camera && m_plane == plane)
            return true;
        m_source = camera;
        m_plane = plane;
        const double3 normal(plane.x, plane.y, plane.z);
        const auto mirrored = [&](const double3& v, double distance) {
            return v - normal * (2 * (Dot(normal, v) + distance));
        };
        const Matrix4<double> world = camera->WorldMatrix();
        const auto row = [&](int i) { return double3(world.m[i][0], world.m[i][1], world.m[i][2]); };
        const double3 eye = mirrored(row(3), plane.w), direction = mirrored(row(2), 0), right = mirrored(row(0), 0);
        const AutoPtr<ARenderCamera> reflected = new ARenderCamera(*camera);
        reflected->ViewMatrix(Matrix4<double>::ComputeViewMatrix(eye, direction, Cross(direction, right)));
        Output(GsName::ReflectedCamera)->AsCamera(reflected.Get());
        return true;
    }

private:
    AutoPtr<ARenderCamera> m_source;
    double4 m_plane;
};

bool registerFragment(AFragment* fragment) { return ObjModel::Factory().AddObject(fragment->Name(), fragment); }
} // namespace

bool initRegionClearingFragment() { return registerFragment(new RegionClearingFragment); }
bool initGroundPlane() {
    return registerFragment(new GroundPlaneFragment(GsName::QUOR_ReflectionPlaneFragment)) &&
           registerFragment(new GroundPlaneFragment(GsName::QUOR_ShadowPlaneFragment));
}
bool initReflectCamera() { return registerFragment(new ReflectCameraFragment); }

} // namespace GsFragmentsLibrary
