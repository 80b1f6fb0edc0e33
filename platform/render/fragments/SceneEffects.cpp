// Fragments of the library file that change a finished scene: a mirroring floor, shade in corners, gaps around what
// lies in front, and the sketch. Inputs are read by their places, in the order of the constructors.
#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/AliasParameter.h"
#include "render/device/Caches.h"
#include "render/device/IRenderEffect.h"
#include "render/device/StateSetter.h"
#include "render/device/TextureInstance.h"
#include "render/fragments/LibraryClasses.h"
#include "render/fragments/LibraryFragment.h"
#include "render/fragments/PicturePainter.h"
#include "render/fragments/ScriptInterpreter.h"
#include "render/geometry/XPlaneSet.h"
#include "render/scene/IWorld.h"
#include "render/traversal/ScriptPipeRenderer.h"

namespace VYR::Graphics {

namespace {

constexpr EFormat kPicture = 52, kDistances = 38;

AVirtualDevice* DeviceOf(ScriptInterpreter* interpreter) {
    return interpreter && interpreter->DrawContext() ? interpreter->DrawContext()->VirtualDevice() : nullptr;
}

/// Puts targets, effect and clipping planes back at its end.
class PassScope {
public:
    explicit PassScope(ADrawContext& context)
        : mContext(context), mDevice(*context.VirtualDevice()), mColor(mDevice.ColorTarget()),
          mDepth(mDevice.DepthTarget()), mView(mDevice.Viewport()), mEffect(context.OverrideEffect()),
          mPlanes(context.ClippingPlanes()) {}
    ~PassScope() {
        mContext.OverrideEffect(mEffect.Get());
        mContext.ClippingPlanes(mPlanes.Get());
        mDevice.SetTargets(1, mColor.Get(), mDepth.Get());
        mDevice.TargetsBound();
        mDevice.Viewport(mView);
    }
    PassScope(const PassScope&) = delete;

private:
    ADrawContext& mContext;
    AVirtualDevice& mDevice;
    const AutoPtr<ATarget> mColor, mDepth;
    const SBox2 mView;
    const AutoPtr<EffectInstance> mEffect;
    const AutoPtr<APlaneSetBase> mPlanes;
};

AutoPtr<EffectInstance> EffectOf(AVirtualDevice& device, const wchar_t* name) {
    IRenderEffect* effect = device.Caches()->Effects()->Find(Intern(name));
    return effect ? effect->CreateInstance() : nullptr;
}

/// The scene as the floor mirrors it, upside down, and how far each place of it is from the eye.
class ReflectionMap : public LibraryFragment<ReflectionMap> {
public:
    static constexpr const wchar_t* kName = L"VE_PlanarReflection_Map";
    ReflectionMap() {
        In(L"world", kWorld);
        In(L"cameraReflected", kCamera);
        In(L"simpleDrawAgents", kString);
        In(L"EnableReflection", kBool);
        In(L"DistanceEnabled", kBool);
        In(L"useClippingPlane", kBool);
        In(L"clippingPlane", kDouble4);
        In(L"DistanceRange", kFloat2);
        In(L"Plane", kDouble4);
        In(L"multiThreaded", kBool);
        In(L"useDoubleClippingPlane", kBool);
        In(L"camera", kCamera); // the mirrored one, when there is no other
        Out(L"map", kTarget);
        Out(L"distance", kTarget);
    }
    ReflectionMap(const ReflectionMap& other) : LibraryFragment(other) {}

    bool Run(ScriptInterpreter* interpreter) override {
        Output(0)->AsTarget(nullptr);
        Output(1)->AsTarget(nullptr);
        AVirtualDevice* device = DeviceOf(interpreter);
        const ATarget* like = device ? device->ColorTarget() : nullptr;
        if (!like || !Input(0)->AsWorld() || !Camera() || !Input(3)->AsBool())
            return true;
        const PassScope scope(*interpreter->DrawContext());
        if (Input(5)->AsBool())
            HideBelow(*interpreter->DrawContext(), Input(6)->AsDouble4());
        Output(0)->AsTarget(Draw(*interpreter, *like, kPicture, nullptr));
        if (const AutoPtr<EffectInstance> distance =
                Input(4)->AsBool() ? EffectOf(*device, L"Stock_DepthMap") : nullptr) {
            constexpr int kFromEye = 2;
            distance->Parameter(Intern(L"DepthMapType"))->AsInt(kFromEye);
            distance->Parameter(Intern(L"DepthRange"))->AsFloat2({0, 1});
            Output(1)->AsTarget(Draw(*interpreter, *like, kDistances, distance.Get()));
        }
        return true;
    }

private:
    IRenderCamera* Camera() { return Input(1)->AsCamera() ? Input(1)->AsCamera() : Input(11)->AsCamera(); }

    static void HideBelow(ADrawContext& context, const double4& plane) {
        const AutoPtr<XPlaneSet<double>> planes = new XPlaneSet<double>;
        double4 active[8];
        int count = context.ClippingPlanes() ? context.ClippingPlanes()->ActivePlanes(active) : 0;
        if (count < 8)
            active[count++] = plane;
        for (int i = 0; i < count; ++i) {
            planes->mPlane[i].Set(active[i].x, active[i].y, active[i].z, active[i].w);
            planes->mMask |= std::uint16_t(1 << i);
        }
        context.ClippingPlanes(planes.Get());
    }

    ATarget* Draw(ScriptInterpreter& interpreter, const ATarget& like, EFormat format, EffectInstance* effect) {
        const int width = like.Width(), height = like.Height();
        ATarget* const target = interpreter.TemporaryTarget(width, height, format, 1);
        ATarget* const depth = interpreter.TemporaryTarget(width, height, interpreter.DepthFormat(), 1);
        if (!target || !depth)
            return nullptr;
        interpreter.BindColor(target);
        interpreter.BindDepth(depth);
        AVirtualDevice& device = *DeviceOf(&interpreter);
        device.Clear(kClearColor | kClearDepth | kClearStencil, {0, 0, 0, 0}, 1, 0);
        if (!mRenderer)
            mRenderer = new ScriptPipeRenderer;
        mRenderer->AgentChain(Input(2)->AsString());
        ADrawContext& context = *interpreter.DrawContext();
        context.OverrideEffect(effect);
        StateSetter setter(&device);
        setter.DepthEnable(true);
        setter.DepthWrite(true);
        setter.DepthFunction(kLessEqual);
        setter.Commit();
        mRenderer->Render(context, Input(0)->AsWorld(), Camera());
        setter.Restore();
        return target;
    }

    AutoPtr<ScriptPipeRenderer> mRenderer;
};

/// The floor with what it mirrors, over the picture and within its depth.
class Reflection : public LibraryFragment<Reflection> {
public:
    static constexpr const wchar_t* kName = L"VE_PlanarReflection_Render";
    Reflection() {
        In(L"final", kTarget);
        In(L"world", kWorld); // the floor
        In(L"camera", kCamera);
        In(L"depthstencil", kTarget);
        In(L"ReflectionMap", kTarget);
        In(L"DistanceMap", kTarget);
        In(L"EnableReflection", kBool);
        In(L"Color", kFloat3);
        In(L"Saturation", kFloat);
        In(L"IntensityType", kInt);
        In(L"Intensity", kFloat2);
        In(L"BlurType", kInt);
        In(L"BlurAmount", kFloat2);
        In(L"PlanarReflectionDistanceRange", kFloat2);
        Out(L"output", kTarget);
    }
    Reflection(const Reflection& other) : LibraryFragment(other) {}

    bool Run(ScriptInterpreter* interpreter) override {
        ATarget *const final = Input(0)->AsTarget(), *const map = Input(4)->AsTarget();
        Output(0)->AsTarget(final);
        AVirtualDevice* device = DeviceOf(interpreter);
        if (!device || !final || !map || !Input(1)->AsWorld() || !Input(6)->AsBool())
            return true;
        const AutoPtr<EffectInstance> mirror = EffectOf(*device, L"Mirror");
        if (!mirror)
            return true;
        const PassScope scope(*interpreter->DrawContext());
        interpreter->BindColor(final);
        interpreter->BindDepth(Input(3)->AsTarget());
        mirror->Parameter(0)->AsTexture(PicturePainter::Of(map).Get());
        mirror->Parameter(1)->AsTexture(PicturePainter::Of(Input(5)->AsTarget()).Get());
        const float3 color = Input(7)->AsFloat3();
        const float2 intensity = Input(10)->AsFloat2(), blur = Input(12)->AsFloat2(), range = Input(13)->AsFloat2();
        const float values[] = {color.x,
                                color.y,
                                color.z,
                                Input(8)->AsFloat(),
                                intensity.x,
                                intensity.y,
                                blur.x,
                                blur.y,
                                static_cast<float>(Input(9)->AsInt()),
                                static_cast<float>(Input(11)->AsInt()),
                                range.x,
                                range.y};
        mirror->Parameter(Intern(L"values"))->AsFloatArray(values, int(std::size(values)));
        if (!mRenderer)
            mRenderer = new ScriptPipeRenderer;
        mRenderer->AgentChain(L"DrawFilterAgent,RealizeBoxAgent,LODAgent,SwapAgent,DrawAgent");
        ADrawContext& context = *interpreter->DrawContext();
        context.OverrideEffect(mirror.Get());
        StateSetter setter(device);
        setter.DepthEnable(true);
        setter.DepthWrite(false);
        setter.DepthFunction(kLessEqual);
        setter.CullMode(kCullNone);
        setter.BlendEnable(true);
        setter.SourceBlend(kSourceAlpha);
        setter.DestinationBlend(kInvSourceAlpha);
        setter.AlphaSourceBlend(kOne);
        setter.AlphaDestinationBlend(kInvSourceAlpha);
        setter.Commit();
        mRenderer->Render(context, Input(1)->AsWorld(), Input(2)->AsCamera());
        setter.Restore();
        return true;
    }

private:
    AutoPtr<ScriptPipeRenderer> mRenderer;
};

/// Darkens what little light from around reaches: corners, and the places where things stand.
class Occlusion : public LibraryFragment<Occlusion> {
public:
    static constexpr const wchar_t* kName = L"VE_ScreenSpaceAmbientOcclusion";
    Occlusion() {
        In(L"final", kTarget);
        In(L"renderer", kRenderer); // what the depths hold serves
        In(L"depthstencil", kTarget);
        In(L"camera", kCamera);
        Out(L"output", kTarget);
    }
    bool Run(ScriptInterpreter* interpreter) override {
        ATarget *const final = Input(0)->AsTarget(), *const depth = Input(2)->AsTarget();
        Output(0)->AsTarget(final);
        const auto* camera = dynamic_cast<const ARenderCamera*>(Input(3)->AsCamera());
        AVirtualDevice* device = DeviceOf(interpreter);
        if (!device || !final || !depth || !camera)
            return true;
        const PassScope scope(*interpreter->DrawContext());
        const PicturePainter painter(*interpreter);
        ATarget* const lit =
            interpreter->TemporaryTarget(final->Width(), final->Height(), final->Format(), final->MultisampleType());
        if (lit && device->CopyTarget(final, lit))
            painter.Draw(L"Occlusion", final, {PicturePainter::Of(lit), PicturePainter::Of(depth)},
                         PicturePainter::DepthValues(*camera, *depth));
        return true;
    }
};

/// Draws lines in the given colour where one thing ends before another, on the one behind.
class HaloGaps : public LibraryFragment<HaloGaps> {
public:
    static constexpr const wchar_t* kName = L"NPR_Halo_Graph";
    HaloGaps() {
        In(L"scene", kTarget);
        In(L"final", kTarget);
        In(L"depthstencil", kTarget);
        In(L"camera", kCamera);
        In(L"EdgeDilateRadius", kFloat);
        In(L"edgeCompMapColor", kFloat4);
        for (const wchar_t* name : {L"haloWidth", L"zThreshold", L"silhouetteWidth", L"normalEdgeMultiplier",
                                    L"normalEdgeOffset", L"depthEdgeMultiplier", L"depthEdgeOffset"})
            In(name, kFloat);
        In(L"targetScale", kFloat2);
        Out(L"output", kTarget);
    }
    bool Run(ScriptInterpreter* interpreter) override {
        ATarget *const scene = Input(0)->AsTarget(), *const final = Input(1)->AsTarget(),
                       *const depth = Input(2)->AsTarget();
        Output(0)->AsTarget(final ? final : scene);
        const auto* camera = dynamic_cast<const ARenderCamera*>(Input(3)->AsCamera());
        if (!DeviceOf(interpreter) || !scene || !final || !depth || !camera)
            return true;
        std::vector<float> values = PicturePainter::DepthValues(*camera, *depth);
        const float4 color = Input(5)->AsFloat4();
        values.insert(values.end(), {color.x, color.y, color.z, color.w, std::max(Input(4)->AsFloat(), 1.0f), 1});
        const PicturePainter painter(*interpreter);
        painter.Draw(L"EdgeLines", final, {PicturePainter::Of(scene), PicturePainter::Of(depth)}, values);
        return true;
    }
};

/// The scene's edges as dark lines on nothing.
class EdgePicture : public LibraryFragment<EdgePicture> {
public:
    static constexpr const wchar_t* kName = L"NPR_EdgePicture";
    EdgePicture() {
        In(L"depthstencil", kTarget);
        In(L"world", kWorld);
        In(L"camera", kCamera);
        In(L"facesOnlyDrawAgents", kString);
        In(L"drawAgents", kString);
        In(L"scene", kTarget);
        In(L"final", kTarget);
        In(L"normalEdgeMultiplier", kFloat);
        In(L"depthEdgeMultiplier", kFloat);
        In(L"EnableTextNPR", kBool);
        In(L"renderTransparentObjectsID", kBool);
        Out(L"output", kTarget);
        Outputs()->Add(new AliasParameter(Input(0)));
    }
    EdgePicture(const EdgePicture& other) : LibraryFragment(other) {}

    bool Run(ScriptInterpreter* interpreter) override {
        Output(0)->AsTarget(nullptr);
        AVirtualDevice* device = DeviceOf(interpreter);
        const ATarget* like = device ? device->ColorTarget() : nullptr;
        const auto* camera = dynamic_cast<const ARenderCamera*>(Input(2)->AsCamera());
        if (!like || !camera || !Input(1)->AsWorld())
            return true;
        const PassScope scope(*interpreter->DrawContext());
        const auto target = [&](EFormat format) {
            return interpreter->TemporaryTarget(like->Width(), like->Height(), format, 1);
        };
        ATarget *const faces = target(kPicture), *const depth = target(interpreter->DepthFormat()),
                       *const lines = target(kPicture);
        if (!faces || !depth || !lines)
            return true;
        interpreter->BindColor(faces);
        interpreter->BindDepth(depth);
        device->Clear(kClearColor | kClearDepth | kClearStencil, {0, 0, 0, 0}, 1, 0);
        if (!mRenderer)
            mRenderer = new ScriptPipeRenderer;
        mRenderer->AgentChain(Input(3)->AsString());
        mRenderer->Render(*interpreter->DrawContext(), Input(1)->AsWorld(), Input(2)->AsCamera());
        std::vector<float> values = PicturePainter::DepthValues(*camera, *depth);
        values.insert(values.end(), {0.1f, 0.1f, 0.1f, 1, 1, 0});
        PicturePainter(*interpreter).Draw(L"EdgeLines", lines, {nullptr, PicturePainter::Of(depth)}, values);
        Output(0)->AsTarget(lines);
        return true;
    }

private:
    AutoPtr<ScriptPipeRenderer> mRenderer;
};

class SketchBlur : public LibraryFragment<SketchBlur> {
public:
    static constexpr const wchar_t* kName = L"NPR_BlurPostPass";
    SketchBlur() {
        In(L"input", kTarget);
        In(L"final", kTarget);
        In(L"blurWidth", kFloat);
        Out(L"output", kTarget);
    }
    bool Run(ScriptInterpreter* interpreter) override {
        ATarget* picture = Input(0)->AsTarget();
        if (DeviceOf(interpreter) && picture && Input(2)->AsFloat() > 0) {
            const PassScope scope(*interpreter->DrawContext());
            picture = PicturePainter(*interpreter).Spread(picture, PicturePainter::Bell(Input(2)->AsFloat()), 0, false);
        }
        Output(0)->AsTarget(picture);
        return true;
    }
};

/// Lays the edges over the fill, a little unsteady, as a hand draws them.
class SketchLines : public LibraryFragment<SketchLines> {
public:
    static constexpr const wchar_t* kName = L"NPR_PencilWigglePostPass";
    SketchLines() {
        In(L"fill", kTarget);
        In(L"final", kTarget);
        In(L"edge", kTarget);
        Out(L"output", kTarget);
    }
    bool Run(ScriptInterpreter* interpreter) override {
        ATarget *const fill = Input(0)->AsTarget(), *const final = Input(1)->AsTarget();
        Output(0)->AsTarget(final ? final : fill);
        if (DeviceOf(interpreter) && fill && final)
            PicturePainter(*interpreter)
                .Draw(L"Sketch", final, {PicturePainter::Of(fill), PicturePainter::Of(Input(2)->AsTarget())}, {});
        return true;
    }
};

} // namespace

void AddSceneEffects(ClassFactory& factory) {
    ReflectionMap::Register(factory);
    Reflection::Register(factory);
    Occlusion::Register(factory);
    HaloGaps::Register(factory);
    EdgePicture::Register(factory);
    SketchBlur::Register(factory);
    SketchLines::Register(factory);
}

} // namespace VYR::Graphics
