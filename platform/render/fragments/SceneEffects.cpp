// Fragments of the library file that change a finished scene: a mirroring floor, shade in corners, gaps around what
// lies in front, and the sketch.
#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/AliasParameter.h"
#include "render/device/Caches.h"
#include "render/device/IRenderEffect.h"
#include "render/device/StateSetter.h"
#include "render/device/TextureInstance.h"
#include "render/effects/StockValues.h"
#include "render/fragments/LibraryClasses.h"
#include "render/fragments/LibraryFragment.h"
#include "render/fragments/PicturePainter.h"
#include "render/fragments/ScriptInterpreter.h"
#include "render/geometry/XPlaneSet.h"
#include "render/scene/IWorld.h"
#include "render/traversal/ScriptPipeRenderer.h"

namespace VYR::Graphics {

namespace {

// Distances get one 32 bit float channel, as 8 bits would leave only 256 steps and clamp them to
// the range 0 to 1.
constexpr EFormat kPicture = kBgra8, kDistances = kGrey32f;

// Null when the interpreter or its draw context is missing. The Run methods test this one result
// and then know that interpreter->DrawContext() may be dereferenced, which PassScope needs.
AVirtualDevice* DeviceOf(ScriptInterpreter* interpreter) {
    return interpreter && interpreter->DrawContext() ? interpreter->DrawContext()->VirtualDevice() : nullptr;
}

/// Puts targets, effect and clipping planes back at its end.
class PassScope {
public:
    // Reads the state as it is now, so it has to be made before the first bind of a pass. The
    // context must have a device. The members are initialised in the order of their declaration:
    // mDevice has to stand before the targets and the viewport that are read through it.
    explicit PassScope(ADrawContext& context)
        : mContext(context), mDevice(*context.VirtualDevice()), mColor(mDevice.ColorTarget()),
          mDepth(mDevice.DepthTarget()), mView(mDevice.Viewport()), mEffect(context.OverrideEffect()),
          mPlanes(context.ClippingPlanes()) {}
    // Runs on each way out of a pass. The viewport comes after the targets, so that whatever
    // binding a target does to it is overwritten by the remembered one.
    ~PassScope() {
        mContext.OverrideEffect(mEffect.Get());
        mContext.ClippingPlanes(mPlanes.Get());
        mDevice.SetTargets(1, mColor.Get(), mDepth.Get());
        mDevice.TargetsBound();
        mDevice.Viewport(mView);
    }
    // A copy would put the old state back a second time, at a moment when another pass may already
    // have set its own.
    PassScope(const PassScope&) = delete;

private:
    ADrawContext& mContext;
    AVirtualDevice& mDevice;
    // Counted references: what a pass takes off the device or the context stays alive until it is
    // put back. ReflectionMap and EdgePicture also rely on this for the target whose size they
    // copy.
    const AutoPtr<ATarget> mColor, mDepth;
    const SBox2 mView;
    const AutoPtr<EffectInstance> mEffect;
    const AutoPtr<APlaneSetBase> mPlanes;
};

// Makes a new instance for each call, so the values that a pass sets are put on its own instance.
// Null when the cache has no effect of that name; callers then leave their pass out.
AutoPtr<EffectInstance> EffectOf(AVirtualDevice& device, const wchar_t* name) {
    IRenderEffect* effect = device.Caches()->Effects()->Find(Intern(name));
    return effect ? effect->CreateInstance() : nullptr;
}

/// The scene as the floor mirrors it, upside down, and how far each place of it is from the eye.
class ReflectionMap : public LibraryFragment<ReflectionMap> {
public:
    static constexpr const wchar_t* kName = L"VE_PlanarReflection_Map";
    // Run addresses the outputs by the order in which they are added here: 0 is the map, 1 the
    // distances.
    ReflectionMap() {
        Out(L"map", kTarget);
        Out(L"distance", kTarget);
    }

    // Draws the world once or twice from the mirrored camera, each time into new temporary
    // targets. Both outputs are set to null first, so that a run that stops early doesn't hand on
    // the targets of the run before; Reflection takes a null map as a sign to draw nothing.
    bool Run(ScriptInterpreter* interpreter) override {
        Output(0)->AsTarget(nullptr);
        Output(1)->AsTarget(nullptr);
        AVirtualDevice* device = DeviceOf(interpreter);
        // The target that is bound on entry lends its size to both pictures. It must be asked for
        // before Draw binds others.
        const ATarget* like = device ? device->ColorTarget() : nullptr;
        if (!like || !Input(mWorld)->AsWorld() || !Camera() || !Input(mEnableReflection)->AsBool())
            return true;
        const PassScope scope(*interpreter->DrawContext());
        // Set once ahead of both draws, so that the map and the distances are cut at the same
        // plane. The scope takes it off again.
        if (Input(mUseClippingPlane)->AsBool())
            HideBelow(*interpreter->DrawContext(), Input(mClippingPlane)->AsDouble4());
        Output(0)->AsTarget(Draw(*interpreter, *like, kPicture, nullptr));
        // The second draw replaces the effects of the scene by one that writes distances. Without
        // that effect, or with the input off, output 1 stays null and the map alone is handed on.
        if (const AutoPtr<EffectInstance> distance =
                Input(mDistanceEnabled)->AsBool() ? EffectOf(*device, L"Stock_DepthMap") : nullptr) {
            constexpr int kFromEye = 2;
            distance->Parameter(Intern(L"DepthMapType"))->AsInt(kFromEye);
            distance->Parameter(Intern(L"DepthRange"))->AsFloat2({0, 1});
            Output(1)->AsTarget(Draw(*interpreter, *like, kDistances, distance.Get()));
        }
        return true;
    }

private:
    // Run has made sure that one of the two is there before Draw asks again.
    IRenderCamera* Camera() {
        return Input(mCameraReflected)->AsCamera() ? Input(mCameraReflected)->AsCamera() : Input(mCamera)->AsCamera();
    }

    // The context takes a whole set of planes at a time, so those already active are copied into
    // the new set, or they would stop clipping during the pass.
    static void HideBelow(ADrawContext& context, const double4& plane) {
        const AutoPtr<XPlaneSet<double>> planes = new XPlaneSet<double>;
        double4 active[8];
        int count = context.ClippingPlanes() ? context.ClippingPlanes()->ActivePlanes(active) : 0;
        // The set has eight places. With two planes active the new one goes to place 2 and count
        // becomes 3; with eight active there is no place left and the set holds just those.
        if (count < 8)
            active[count++] = plane;
        for (int i = 0; i < count; ++i) {
            planes->mPlane[i].Set(active[i].x, active[i].y, active[i].z, active[i].w);
            // One bit for each plane in use: three planes give 1 | 2 | 4 = 7.
            planes->mMask |= std::uint16_t(1 << i);
        }
        context.ClippingPlanes(planes.Get());
    }

    // Draws the world into a new colour target of the given format with a depth target of its own,
    // and answers the colour target, or null when either can't be had. Nothing is bound before
    // both are there. The bindings and the override effect are left changed, so the caller must
    // hold a PassScope.
    ATarget* Draw(ScriptInterpreter& interpreter, const ATarget& like, EFormat format, EffectInstance* effect) {
        const int width = like.Width(), height = like.Height();
        ATarget* const target = interpreter.TemporaryTarget(width, height, format, 1);
        ATarget* const depth = interpreter.TemporaryTarget(width, height, interpreter.DepthFormat(), 1);
        if (!target || !depth)
            return nullptr;
        interpreter.BindColor(target);
        interpreter.BindDepth(depth);
        AVirtualDevice& device = *DeviceOf(&interpreter);
        // Alpha is cleared to 0 as well, so places that nothing covers stay transparent. Depth 1
        // is the far end, which lets the first surface at any place pass the less-or-equal test.
        device.Clear(kClearColor | kClearDepth | kClearStencil, {0, 0, 0, 0}, 1, 0);
        ScriptPipeRenderer& renderer = mRenderer.With(Input(mDrawAgents)->AsString());
        ADrawContext& context = *interpreter.DrawContext();
        context.OverrideEffect(effect);
        // PassScope doesn't cover render states, so the setter has to put these back itself.
        // Commit must come before the draw and Restore after it.
        StateSetter setter(&device);
        setter.DepthEnable(true);
        setter.DepthWrite(true);
        setter.DepthFunction(kLessEqual);
        setter.Commit();
        renderer.Render(context, Input(mWorld)->AsWorld(), Camera());
        setter.Restore();
        return target;
    }

    OwnRenderer mRenderer;

    const int mWorld = In(L"world", kWorld);
    const int mCameraReflected = In(L"cameraReflected", kCamera);
    const int mDrawAgents = In(L"simpleDrawAgents", kString);
    const int mEnableReflection = In(L"EnableReflection", kBool);
    const int mDistanceEnabled = In(L"DistanceEnabled", kBool);
    const int mUseClippingPlane = In(L"useClippingPlane", kBool);
    const int mClippingPlane = In(L"clippingPlane", kDouble4);
    const int mDistanceRange = In(L"DistanceRange", kFloat2);
    const int mPlane = In(L"Plane", kDouble4);
    const int mMultiThreaded = In(L"multiThreaded", kBool);
    const int mUseDoubleClippingPlane = In(L"useDoubleClippingPlane", kBool);
    const int mCamera = In(L"camera", kCamera); // the mirrored one, when there is no other
};

/// The floor with what it mirrors, over the picture and within its depth.
class Reflection : public LibraryFragment<Reflection> {
public:
    static constexpr const wchar_t* kName = L"VE_PlanarReflection_Render";
    // Run returns the final target here on every path, so what follows in the graph gets the
    // picture with or without a mirror.
    Reflection() { Out(L"output", kTarget); }

    // Draws the floor's geometry once more over the finished picture, with an effect that looks up
    // the map made by ReflectionMap. A missing map, world or effect leaves the picture as it is.
    bool Run(ScriptInterpreter* interpreter) override {
        ATarget *const final = Input(mFinal)->AsTarget(), *const map = Input(mReflectionMap)->AsTarget();
        Output(0)->AsTarget(final);
        AVirtualDevice* device = DeviceOf(interpreter);
        if (!device || !final || !map || !Input(mWorld)->AsWorld() || !Input(mEnableReflection)->AsBool())
            return true;
        const AutoPtr<EffectInstance> mirror = EffectOf(*device, L"Mirror");
        if (!mirror)
            return true;
        const PassScope scope(*interpreter->DrawContext());
        interpreter->BindColor(final);
        // The scene's own depths are bound and, with the states below, tested but not written.
        // Things that stand before the floor go on hiding it, and later passes find the depths
        // unchanged.
        interpreter->BindDepth(Input(mDepthStencil)->AsTarget());
        mirror->Parameter(kPicturesValues["picture"])->AsTexture(PicturePainter::Of(map).Get());
        mirror->Parameter(kPicturesValues["added"])
            ->AsTexture(PicturePainter::Of(Input(mDistanceMap)->AsTarget()).Get());
        const float3 color = Input(mColor)->AsFloat3();
        const float2 intensity = Input(mIntensity)->AsFloat2(), blur = Input(mBlurAmount)->AsFloat2(),
                     range = Input(mRange)->AsFloat2();
        // The effect takes these as one array, so the order is fixed: colour 0 to 2, saturation 3,
        // intensity 4 and 5, blur 6 and 7, the two types 8 and 9, the range 10 and 11. The types
        // are whole numbers and travel as floats.
        const float values[] = {color.x,
                                color.y,
                                color.z,
                                Input(mSaturation)->AsFloat(),
                                intensity.x,
                                intensity.y,
                                blur.x,
                                blur.y,
                                static_cast<float>(Input(mIntensityType)->AsInt()),
                                static_cast<float>(Input(mBlurType)->AsInt()),
                                range.x,
                                range.y};
        mirror->Parameter(kPicturesValues["values"])->AsFloatArray(values, int(std::size(values)));
        // The list of agents is fixed here, whereas ReflectionMap takes its list from an input.
        ScriptPipeRenderer& renderer = mRenderer.With(L"DrawFilterAgent,RealizeBoxAgent,LODAgent,SwapAgent,DrawAgent");
        ADrawContext& context = *interpreter->DrawContext();
        context.OverrideEffect(mirror.Get());
        StateSetter setter(device);
        setter.DepthEnable(true);
        setter.DepthWrite(false);
        setter.DepthFunction(kLessEqual);
        // The floor is drawn whichever way its faces are turned.
        setter.CullMode(kCullNone);
        // Ordinary blending by alpha: with a mirror alpha of 0.25 the colour becomes 0.25 * mirror
        // + 0.75 * picture.
        setter.BlendEnable(true);
        setter.SourceBlend(kSourceAlpha);
        setter.DestinationBlend(kInvSourceAlpha);
        // Alpha has factors of its own, so that an opaque picture stays opaque: 0.25 + 0.75 * 1 =
        // 1. With the colour factors it would fall to 0.25 * 0.25 + 0.75 = 0.8125.
        setter.AlphaSourceBlend(kOne);
        setter.AlphaDestinationBlend(kInvSourceAlpha);
        setter.Commit();
        renderer.Render(context, Input(mWorld)->AsWorld(), Input(mCamera)->AsCamera());
        setter.Restore();
        return true;
    }

private:
    OwnRenderer mRenderer;

    const int mFinal = In(L"final", kTarget);
    const int mWorld = In(L"world", kWorld); // the floor
    const int mCamera = In(L"camera", kCamera);
    const int mDepthStencil = In(L"depthstencil", kTarget);
    const int mReflectionMap = In(L"ReflectionMap", kTarget);
    const int mDistanceMap = In(L"DistanceMap", kTarget);
    const int mEnableReflection = In(L"EnableReflection", kBool);
    const int mColor = In(L"Color", kFloat3);
    const int mSaturation = In(L"Saturation", kFloat);
    const int mIntensityType = In(L"IntensityType", kInt);
    const int mIntensity = In(L"Intensity", kFloat2);
    const int mBlurType = In(L"BlurType", kInt);
    const int mBlurAmount = In(L"BlurAmount", kFloat2);
    const int mRange = In(L"PlanarReflectionDistanceRange", kFloat2);
};

/// Darkens what little light from around reaches: corners, and the places where things stand.
class Occlusion : public LibraryFragment<Occlusion> {
public:
    static constexpr const wchar_t* kName = L"VE_ScreenSpaceAmbientOcclusion";
    Occlusion() { Out(L"output", kTarget); }
    // The effect reads the picture it darkens, and a target can't be read while it is drawn to. So
    // final is copied to a temporary target and drawn back from there, with the depths beside it.
    // When there is no memory or the copy fails, final stays as it was.
    bool Run(ScriptInterpreter* interpreter) override {
        ATarget *const final = Input(mFinal)->AsTarget(), *const depth = Input(mDepthStencil)->AsTarget();
        Output(0)->AsTarget(final);
        // DepthValues needs the concrete camera class. The cast gives null for a missing camera
        // and for one of another class, and the pass is then left out.
        const auto* camera = dynamic_cast<const ARenderCamera*>(Input(mCamera)->AsCamera());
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

private:
    const int mFinal = In(L"final", kTarget);
    const int mRenderer = In(L"renderer", kRenderer); // what the depths hold serves
    const int mDepthStencil = In(L"depthstencil", kTarget);
    const int mCamera = In(L"camera", kCamera);
};

/// Draws lines in the given colour where one thing ends before another, on the one behind.
class HaloGaps : public LibraryFragment<HaloGaps> {
public:
    static constexpr const wchar_t* kName = L"NPR_Halo_Graph";
    HaloGaps() { Out(L"output", kTarget); }
    // Reads scene and draws into final, so it needs no copy as Occlusion does; the two inputs must
    // be different targets. Without a final target the scene itself is handed on, unchanged.
    bool Run(ScriptInterpreter* interpreter) override {
        ATarget *const scene = Input(mScene)->AsTarget(), *const final = Input(mFinal)->AsTarget(),
                       *const depth = Input(mDepthStencil)->AsTarget();
        Output(0)->AsTarget(final ? final : scene);
        const auto* camera = dynamic_cast<const ARenderCamera*>(Input(mCamera)->AsCamera());
        if (!DeviceOf(interpreter) || !scene || !final || !depth || !camera)
            return true;
        std::vector<float> values = PicturePainter::DepthValues(*camera, *depth);
        const float4 color = Input(mEdgeCompMapColor)->AsFloat4();
        // Follows the depth values in the order that EdgePicture uses too: colour, radius and a
        // last number, which is 1 here, where a picture is handed over, and 0 there, where none
        // is. The radius is at least 1: 0.25 becomes 1, 3 stays 3.
        values.insert(values.end(),
                      {color.x, color.y, color.z, color.w, std::max(Input(mEdgeDilateRadius)->AsFloat(), 1.0f), 1});
        const PicturePainter painter(*interpreter);
        painter.Draw(L"EdgeLines", final, {PicturePainter::Of(scene), PicturePainter::Of(depth)}, values);
        return true;
    }

private:
    const int mScene = In(L"scene", kTarget);
    const int mFinal = In(L"final", kTarget);
    const int mDepthStencil = In(L"depthstencil", kTarget);
    const int mCamera = In(L"camera", kCamera);
    const int mEdgeDilateRadius = In(L"EdgeDilateRadius", kFloat);
    const int mEdgeCompMapColor = In(L"edgeCompMapColor", kFloat4);
    const int mHaloWidth = In({L"haloWidth", L"zThreshold", L"silhouetteWidth", L"normalEdgeMultiplier",
                               L"normalEdgeOffset", L"depthEdgeMultiplier", L"depthEdgeOffset"},
                              kFloat);
    const int mTargetScale = In(L"targetScale", kFloat2);
};

/// The scene's edges as dark lines on nothing.
class EdgePicture : public LibraryFragment<EdgePicture> {
public:
    static constexpr const wchar_t* kName = L"NPR_EdgePicture";
    // The second output is an alias for the depthstencil input. The members below are initialised
    // before this body runs, so that input already exists.
    EdgePicture() {
        Out(L"output", kTarget);
        Outputs()->Add(new AliasParameter(Input(mDepthStencil)));
    }

    // Works in two steps: the faces are rendered to get their depths, then the lines are drawn
    // from those depths into a second picture. The output is null until the lines are there, so a
    // run that stops early hands on nothing old.
    bool Run(ScriptInterpreter* interpreter) override {
        Output(0)->AsTarget(nullptr);
        AVirtualDevice* device = DeviceOf(interpreter);
        const ATarget* like = device ? device->ColorTarget() : nullptr;
        const auto* camera = dynamic_cast<const ARenderCamera*>(Input(mCamera)->AsCamera());
        if (!like || !camera || !Input(mWorld)->AsWorld())
            return true;
        const PassScope scope(*interpreter->DrawContext());
        const auto target = [&](EFormat format) {
            return interpreter->TemporaryTarget(like->Width(), like->Height(), format, 1);
        };
        // The colours that land in faces aren't read afterwards; the edges come from depth alone.
        // All three targets are fetched before the first is bound, so a lack of memory changes
        // nothing.
        ATarget *const faces = target(kPicture), *const depth = target(interpreter->DepthFormat()),
                       *const lines = target(kPicture);
        if (!faces || !depth || !lines)
            return true;
        interpreter->BindColor(faces);
        interpreter->BindDepth(depth);
        device->Clear(kClearColor | kClearDepth | kClearStencil, {0, 0, 0, 0}, 1, 0);
        ScriptPipeRenderer& renderer = mRenderer.With(Input(mFaceAgents)->AsString());
        renderer.Render(*interpreter->DrawContext(), Input(mWorld)->AsWorld(), Input(mCamera)->AsCamera());
        std::vector<float> values = PicturePainter::DepthValues(*camera, *depth);
        // Nearly black, opaque lines of radius 1, in the layout described in HaloGaps.
        values.insert(values.end(), {0.1f, 0.1f, 0.1f, 1, 1, 0});
        PicturePainter(*interpreter).Draw(L"EdgeLines", lines, {nullptr, PicturePainter::Of(depth)}, values);
        Output(0)->AsTarget(lines);
        return true;
    }

private:
    OwnRenderer mRenderer;

    const int mDepthStencil = In(L"depthstencil", kTarget);
    const int mWorld = In(L"world", kWorld);
    const int mCamera = In(L"camera", kCamera);
    const int mFaceAgents = In(L"facesOnlyDrawAgents", kString);
    const int mDrawAgents = In(L"drawAgents", kString);
    const int mScene = In(L"scene", kTarget);
    const int mFinal = In(L"final", kTarget);
    const int mNormalEdgeMultiplier = In(L"normalEdgeMultiplier", kFloat);
    const int mDepthEdgeMultiplier = In(L"depthEdgeMultiplier", kFloat);
    const int mEnableTextNPR = In(L"EnableTextNPR", kBool);
    const int mRenderTransparentObjectsID = In(L"renderTransparentObjectsID", kBool);
};

// Softens a picture by a bell of weights as wide as blurWidth says.
class SketchBlur : public LibraryFragment<SketchBlur> {
public:
    static constexpr const wchar_t* kName = L"NPR_BlurPostPass";
    SketchBlur() { Out(L"output", kTarget); }
    bool Run(ScriptInterpreter* interpreter) override {
        ATarget* picture = Input(mInput)->AsTarget();
        // A width of 0 or less means no blur, and the input is then handed on as it is, null
        // included.
        if (DeviceOf(interpreter) && picture && Input(mBlurWidth)->AsFloat() > 0) {
            const PassScope scope(*interpreter->DrawContext());
            // Threshold 0 and false for over: the blurred picture takes the place of the sharp one
            // instead of being laid on it.
            picture = PicturePainter(*interpreter)
                          .Spread(picture, PicturePainter::Bell(Input(mBlurWidth)->AsFloat()), 0, false);
        }
        Output(0)->AsTarget(picture);
        return true;
    }

private:
    const int mInput = In(L"input", kTarget);
    const int mFinal = In(L"final", kTarget);
    const int mBlurWidth = In(L"blurWidth", kFloat);
};

/// Lays the edges over the fill, a little unsteady, as a hand draws them.
class SketchLines : public LibraryFragment<SketchLines> {
public:
    static constexpr const wchar_t* kName = L"NPR_PencilWigglePostPass";
    SketchLines() { Out(L"output", kTarget); }
    // Draws fill and edges together into final, so fill must be another target. Without final the
    // fill alone is handed on. The edges aren't tested, so a missing edge picture doesn't stop the
    // pass.
    bool Run(ScriptInterpreter* interpreter) override {
        ATarget *const fill = Input(mFill)->AsTarget(), *const final = Input(mFinal)->AsTarget();
        Output(0)->AsTarget(final ? final : fill);
        if (DeviceOf(interpreter) && fill && final)
            PicturePainter(*interpreter)
                .Draw(L"Sketch", final, {PicturePainter::Of(fill), PicturePainter::Of(Input(mEdge)->AsTarget())}, {});
        return true;
    }

private:
    const int mFill = In(L"fill", kTarget);
    const int mFinal = In(L"final", kTarget);
    const int mEdge = In(L"edge", kTarget);
};

} // namespace

// The classes live in an unnamed namespace, so this function is the only way to them from outside.
// A new fragment in the namespace has to be added to this list.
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
