// Fragments of the library file that are written in C++: copies, clears, backgrounds, highlights, shadow maps and the
// choice between branches.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/DrawManager.h"
#include "render/device/Image.h"
#include "render/device/StateSetter.h"
#include "render/device/TextureInstance.h"
#include "render/effects/Lights.h"
#include "render/effects/StockEffects.h"
#include "render/effects/StockValues.h"
#include "render/fragments/LibraryClasses.h"
#include "render/fragments/LibraryFragment.h"
#include "render/fragments/PicturePainter.h"
#include "render/fragments/ScriptInterpreter.h"
#include "render/fragments/SkyLook.h"
#include "render/geometry/Curve.h"
#include "render/lines/LineBuffer.h"
#include "render/scene/IWorld.h"
#include "render/traversal/ScreenPainter.h"
#include "render/traversal/ScriptPipeRenderer.h"

namespace VYR::Graphics {

namespace {

// Null covers a missing interpreter as well as one without a draw context. A caller that got a
// device may therefore use the interpreter and its DrawContext() without testing them again.
AVirtualDevice* DeviceOf(ScriptInterpreter* interpreter) {
    return interpreter && interpreter->DrawContext() ? interpreter->DrawContext()->VirtualDevice() : nullptr;
}

/// The target to draw into: the given one, else a temporary one like the description. Binds it.
ATarget* BindFinal(ScriptInterpreter& interpreter, ATarget* final, ATarget* like) {
    // A given target wins over the description. With neither of them nothing is bound and the
    // caller gets null, which it has to test before drawing.
    if (!final && like)
        final = interpreter.TemporaryTarget(like->Width(), like->Height(), like->Format(), like->MultisampleType());
    if (final)
        interpreter.BindColor(final);
    return final;
}

/// Draws one picture over a whole target, cut to what the target can hold.
void Copy(ScriptInterpreter& interpreter, ATarget* from, ATarget* to) {
    // A target can't be read and written in the same draw, so a copy onto itself is left out,
    // together with missing ends.
    if (!from || !to || from == to)
        return;
    interpreter.BindColor(to);
    ScreenPainter painter(*interpreter.DrawContext(), false);
    painter.Picture({0, 0}, {painter.Width(), painter.Height()}, from, {0, 0, 1, 1}, false, 1, true);
}

/// True when whole pixels went over as they are.
bool CopyPixels(AVirtualDevice& device, ATarget* source, const SBox2& from, ATarget* final, const SBox2& to) {
    // A box with a fraction in any of its four numbers needs filtering, which a plain pixel copy
    // can't do, and sends the caller on to drawing.
    const auto whole = [](const SBox2& box) {
        return box.minX == std::floor(box.minX) && box.minY == std::floor(box.minY) &&
               box.maxX == std::floor(box.maxX) && box.maxY == std::floor(box.maxY);
    };
    // The two boxes are laid out differently: from holds x, y, width and height, to holds four
    // sides. So from.maxX is compared with a width. From {10, 20, 300, 200} to {0, 0, 300, 200}
    // has equal sizes and is copied; to {0, 0, 600, 400} would need scaling, so the device isn't
    // asked at all. CopyPart runs last and its own result counts as well.
    const float width = to.maxX - to.minX, height = to.maxY - to.minY;
    return whole(from) && whole(to) && from.maxX == width && from.maxY == height &&
           device.CopyPart(source, static_cast<int>(from.minX), static_cast<int>(from.minY), static_cast<int>(width),
                           static_cast<int>(height), final, static_cast<int>(to.minX), static_cast<int>(to.minY));
}

// Puts a part of one target into a part of another. Run first tries to copy pixels and otherwise
// draws textured triangles, either two for a rectangle or those of a polygon. The first way can
// neither scale, fade, blend nor follow an outline.
class CopyRegion : public LibraryFragment<CopyRegion> {
public:
    static constexpr const wchar_t* kName = L"VE_CopyRegion";
    CopyRegion() { Out(L"output", kTarget); }
    bool Run(ScriptInterpreter* interpreter) override {
        AVirtualDevice* device = DeviceOf(interpreter);
        ATarget *final = Input(mFinal)->AsTarget(), *source = Input(mSource)->AsTarget();
        // Set ahead of the checks, so the output names the final target even when Run then returns
        // false.
        Output(0)->AsTarget(final);
        if (!device || !final || !source || source->Width() <= 0 || source->Height() <= 0)
            return false;
        const float fade = Input(mFade)->AsFloat();
        const bool transparent = Input(mHasTransparency)->AsBool();
        const auto sw = static_cast<float>(source->Width()), sh = static_cast<float>(source->Height());
        // The source's box holds x, y, width and height; the destination's its four sides.
        const SBox2 from = Input(mSourceRegion)->IsSet() ? Input(mSourceRegion)->AsBox2() : SBox2{0, 0, sw, sh};
        const SBox2 to = Input(mFinalRegion)->IsSet()
                             ? Input(mFinalRegion)->AsBox2()
                             : SBox2{0, 0, static_cast<float>(final->Width()), static_cast<float>(final->Height())};
        // An empty or reversed destination ends here. The function pair below divides by this
        // width and height.
        if (to.maxX <= to.minX || to.maxY <= to.minY)
            return false;
        if (fade >= 1 && !transparent && !Input(mUsePolygon)->AsBool() && CopyPixels(*device, source, from, final, to))
            return true;
        interpreter->BindColor(final);
        ScreenPainter painter(*interpreter->DrawContext(), fade < 1 || transparent, transparent);
        // Goes from a place in the destination to a texture coordinate of the source. With to
        // {100, 0, 300, 100}, from {0, 0, 400, 200} and a source of 800 by 400, the place (200,
        // 50) is halfway along both sides, so it gives (200 / 800, 100 / 400) = (0.25, 0.25).
        const auto pair = [&](const float2& p) { // of a place in the target, y down
            return float2((from.minX + (p.x - to.minX) / (to.maxX - to.minX) * from.maxX) / sw,
                          (from.minY + (p.y - to.minY) / (to.maxY - to.minY) * from.maxY) / sh);
        };
        std::vector<float2> places;
        if (Input(mUsePolygon)->AsBool()) {
            auto* polygon = dynamic_cast<Curve<float>*>(Input(mPolygon)->AsCountedObject());
            ListOfPoints3D<float> points;
            // Fewer than three points enclose nothing, and the unsigned subtraction of 2 below
            // would wrap around.
            if (!polygon || !polygon->Tessellate(points) || points.size() < 3)
                return false;
            std::vector<double3> flat;
            for (const float3& p : points)
                flat.emplace_back(p.x, p.y, 0);
            // A polygon of n corners falls into n - 2 triangles of three indices each: six corners
            // need room for 12 indices.
            std::vector<std::uint32_t> indices((flat.size() - 2) * 3);
            if (!MeshSupplement::TriangulatePolygon(flat.data(), static_cast<int>(flat.size()), indices.data()))
                return false;
            // Outlines count from the region's corner.
            for (std::uint32_t i : indices)
                places.emplace_back(points[i].x + to.minX - from.minX, points[i].y + to.minY - from.minY);
        } else {
            // Two triangles that share the diagonal from the first corner to the third, as the
            // painter takes plain lists of triangles.
            places = {{to.minX, to.minY}, {to.maxX, to.minY}, {to.maxX, to.maxY},
                      {to.minX, to.minY}, {to.maxX, to.maxY}, {to.minX, to.maxY}};
        }
        std::vector<float2> pairs;
        for (float2& p : places) {
            // The texture coordinate has to be taken before y is turned, since pair wants y
            // counted downwards while the painter counts it upwards. In a target 400 high, y = 100
            // becomes 300. The loop changes places itself, through the reference.
            pairs.push_back(pair(p));
            p.y = painter.Height() - p.y;
        }
        painter.Textured(places, pairs, source, false, fade, transparent);
        return true;
    }

private:
    // Here and in the classes below, In declares an input when the object is made and gives back
    // its index, which Input takes later. The text is the name that others use to reach the input,
    // so changing it cuts them off.
    const int mFade = In(L"fadeAmount", kFloat, 1.0f);
    const int mFinal = In(L"final", kTarget);
    const int mSource = In(L"srcTarget", kTarget);
    const int mHasTransparency = In(L"hasTransparency", kBool, false);
    // Has no default, so that IsSet can tell a given region from none; without one Run takes the
    // whole source. The same holds for the destination.
    const int mSourceRegion = In(L"srcTargetRegion", kBox2);
    const int mFinalRegion = In(L"destTargetRegion", kBox2);
    const int mUsePolygon = In(L"useBoundaryList", kBool, false);
    const int mPolygon = In(L"ViewportPolygon", kCountedObject);
};

// Binds a colour and a depth target, clears them wholly or in part, and passes both on as outputs.
// The targets stay bound afterwards, also when there is nothing to clear.
class ClearFragment : public LibraryFragment<ClearFragment> {
public:
    static constexpr const wchar_t* kName = L"VE_ClearFragment";
    // Run reaches outputs by the order in which they are declared: 0 is the colour target, 1 the
    // depth target.
    ClearFragment() {
        Out(L"output", kTarget);
        Out(L"depthstencil", kTarget);
    }
    bool Run(ScriptInterpreter* interpreter) override {
        AVirtualDevice* device = DeviceOf(interpreter);
        if (!device)
            return false;
        ATarget* depth = Input(mDepthStencil)->AsTarget();
        ATarget* final = BindFinal(*interpreter, Input(mFinal)->AsTarget(), Input(mFinalDesc)->AsTarget());
        interpreter->BindDepth(depth);
        Output(0)->AsTarget(final);
        Output(1)->AsTarget(depth);
        // Just the lowest three bits count. 15 becomes 7, while 8 becomes 0, which means that
        // nothing is cleared.
        const auto flags = static_cast<std::uint32_t>(Input(mClearFlag)->AsInt()) & 7u;
        const float4 color = Input(mClearColor)->AsFloat4(), part = Input(mClearRegion)->AsFloat4();
        if (flags == 0)
            return true;
        // The default region is the whole target and takes the plain clear; a region that differs
        // from it goes through ClearRect.
        if (part == float4(0, 0, 1, 1)) {
            device->Clear(flags, color, Input(mClearDepth)->AsFloat(), Input(mClearStencil)->AsInt());
            return true;
        }
        // Read after the binding above, so these are the sizes of the target about to be cleared.
        // The region holds left, top, right and bottom as fractions of them: {0, 0, 0.5, 1} on 800
        // by 600 clears from (0, 0) to (400, 600).
        const auto width = static_cast<float>(device->TargetWidth()),
                   height = static_cast<float>(device->TargetHeight());
        // Rounds to the nearest pixel, so two regions that share a fraction also share the pixel
        // edge, without a gap or an overlap.
        const auto pixel = [](float at) { return static_cast<int>(std::lround(at)); };
        device->ClearRect(pixel(part.x * width), pixel(part.y * height), pixel(part.z * width), pixel(part.w * height),
                          flags, color, Input(mClearDepth)->AsFloat(), Input(mClearStencil)->AsInt());
        return true;
    }

private:
    const int mFinal = In(L"final", kTarget);
    const int mFinalDesc = In(L"finalDesc", kTarget);
    const int mDepthStencil = In(L"depthstencil", kTarget);
    const int mClearColor = In(L"clearColor", kFloat4, float4{0, 0, 0, 0});
    const int mClearDepth = In(L"clearDepth", kFloat, 1.0f);
    const int mClearStencil = In(L"clearStencil", kInt, 0);
    const int mClearFlag = In(L"clearFlag", kInt, 7);
    const int mClearRegion = In(L"clearRegion", kFloat4, float4{0, 0, 1, 1});
};

// Offers a renderer to other fragments. The output holds the address of a renderer that lives
// within this object, set up anew from the list of agents on each run.
class PipelineRenderer : public LibraryFragment<PipelineRenderer> {
public:
    static constexpr const wchar_t* kName = L"VE_PipelineRenderer";
    PipelineRenderer() { Out(L"renderer", kRenderer); }
    bool Run(ScriptInterpreter*) override {
        Output(0)->AsRenderer(&mRenderer.With(Input(mDrawAgents)->AsString()));
        return true;
    }
    // The clone takes over the output's value, which would point at the renderer of the original.
    // It is emptied, so that the copy offers nothing until its own Run has put its own renderer
    // there.
    AProcFragment* Clone() override {
        AProcFragment* const copy = LibraryFragment::Clone();
        copy->Output(0)->AsRenderer(nullptr);
        return copy;
    }

private:
    OwnRenderer mRenderer;

    const int mDrawAgents = In(L"drawAgents", kString);
};

// Makes a temporary depth target that fits a colour target: same size and same multisample type,
// as both must agree to be bound together, but in the interpreter's depth format.
class DepthStencil : public LibraryFragment<DepthStencil> {
public:
    static constexpr const wchar_t* kName = L"VE_DepthStencil";
    DepthStencil() { Out(L"target", kTarget); }
    bool Run(ScriptInterpreter* interpreter) override {
        const ATarget* like = Input(mFinalDesc)->AsTarget();
        // Without a description or an interpreter the output becomes null and Run still succeeds,
        // so whoever uses the target has to expect null.
        Output(0)->AsTarget(like && interpreter
                                ? interpreter->TemporaryTarget(like->Width(), like->Height(),
                                                               interpreter->DepthFormat(), like->MultisampleType())
                                : nullptr);
        return true;
    }

private:
    const int mFinalDesc = In(L"finalDesc", kTarget);
};

// Passes on one of seven targets, picked by a number. WantsInput and Run both ask Chosen, so the
// input that is declared as wanted is also the one that is read.
class Evaluate : public LibraryFragment<Evaluate> {
public:
    static constexpr const wchar_t* kName = L"VE_EvaluateFragment";
    Evaluate() { Out(L"target", kTarget); }
    // Says no to the branches that weren't picked, so their values aren't needed. The index itself
    // is tested first, since Chosen reads its value to answer for the others.
    bool WantsInput(int index) override { return index == mIndex || index == Chosen(); }
    bool Run(ScriptInterpreter*) override {
        Output(0)->AsTarget(Input(Chosen())->AsTarget());
        return true;
    }

private:
    // The number counts from 1: 3 gives mFirst + 2, which is "evaluate3". Anything outside 1 to 7,
    // such as 0 or 9, falls back to the first branch, so the result is a declared input in every
    // case.
    int Chosen() {
        const int index = Input(mIndex)->AsInt();
        return mFirst + (index >= 1 && index <= 7 ? index - 1 : 0);
    }

    const int mIndex = In(L"evaluateIndex", kInt, 1);
    // One call declares all seven in a row and returns the index of the first; Chosen counts on
    // from there. The length of this list and the limit of 7 in Chosen belong together.
    const int mFirst =
        In({L"evaluate1", L"evaluate2", L"evaluate3", L"evaluate4", L"evaluate5", L"evaluate6", L"evaluate7"}, kTarget);
};

// Passes the target through and reports that there are no valid intersection edges. The flag is
// set to false once, in the constructor, and Run leaves it alone.
class IntersectionEdgesValidity : public LibraryFragment<IntersectionEdgesValidity> {
public:
    static constexpr const wchar_t* kName = L"IntersectionEdgesValidityFragment";
    IntersectionEdgesValidity() {
        Out(L"target", kTarget);
        Out(L"intersectionEdgesValid", kBool)->AsBool(false);
    }
    bool Run(ScriptInterpreter*) override {
        Output(0)->AsTarget(Input(mFinal)->AsTarget());
        return true;
    }

private:
    const int mFinal = In(L"final", kTarget);
    const int mRenderer = In(L"renderer", kRenderer);
};

// Draws the input picture into the final one through "ScreenEffect", with colour factors worked
// out from the camera's shutter, film speed and f-number and from the white point.
class ToneMapping : public LibraryFragment<ToneMapping> {
public:
    static constexpr const wchar_t* kName = L"VE_PhotographicToneMapping";
    ToneMapping() { Out(L"output", kTarget); }
    bool Run(ScriptInterpreter* interpreter) override {
        ATarget *from = Input(mInput)->AsTarget(), *final = Input(mFinal)->AsTarget();
        // With no target to draw into, the input picture itself becomes the output, so what
        // follows gets it unchanged instead of nothing.
        Output(0)->AsTarget(final ? final : from);
        // A missing picture or device doesn't count as a failure; the output set above stands.
        if (!DeviceOf(interpreter) || !from || !final)
            return true;
        const float4 white = Input(mWhitepoint)->AsFloat4();
        const float3 look = LightUtil::Exposed(Input(mShutter)->AsFloat(), Input(mFilmIso)->AsFloat(),
                                               Input(mFNumber)->AsFloat(), {white.x, white.y, white.z});
        // The block of numbers for "ScreenEffect", found by position. Slots 8 to 10 take red,
        // green and blue of the exposure, slot 7 is fixed, and the rest stay zero. Moving a slot
        // here needs the same change in the effect.
        std::vector<float> values(20);
        values[7] = 2;
        for (int i = 0; i < 3; ++i)
            values[std::size_t(8 + i)] = look[i];
        PicturePainter(*interpreter).Draw(L"ScreenEffect", final, {PicturePainter::Of(from)}, values);
        return true;
    }

private:
    const int mInput = In(L"input", kTarget);
    const int mMask = In(L"mask", kTarget);
    const int mFinal = In(L"final", kTarget);
    const int mCamera = In(L"camera", kCamera);
    const int mWorld = In(L"world", kWorld);
    const int mActive = In(L"active", kBool, true);
    const int mWhitepoint = In(L"whitepoint", kFloat4, float4{1, 1, 1, 1});
    const int mColors =
        In({L"cm2_factor", L"saturation", L"phototone_gamma", L"crush_blacks", L"burn_highlights"}, kFloat);
    const int mFilmIso = In(L"film_iso", kFloat);
    const int mFNumber = In(L"f_number", kFloat);
    const int mLens = In({L"focal_length", L"aperture"}, kFloat);
    const int mShutter = In(L"camera_shutter", kFloat);
    const int mFrame = In({L"vignetting", L"aspect_ratio"}, kFloat);
    const int mResolution = In({L"image_x_resolution", L"image_y_resolution"}, kInt);
};

// Fills the target with bands of colour that run from the bottom stop to the top one and may be
// turned. Run gathers the stops, adds one far outside at each end, and draws a rectangle between
// each stop and the next, with the colours blended between the corners.
class Gradient : public LibraryFragment<Gradient> {
public:
    static constexpr const wchar_t* kName = L"VE_BackgroundGradientGraph";
    Gradient() { Out(L"output", kTarget); }
    bool Run(ScriptInterpreter* interpreter) override {
        ATarget* final = Input(mFinal)->AsTarget();
        Output(0)->AsTarget(final);
        AVirtualDevice* device = DeviceOf(interpreter);
        if (!device || !final)
            return false;
        interpreter->BindColor(final);
        // The viewport is optional, and the painter below is made after it has been set.
        if (Input(mViewport)->IsSet())
            interpreter->Viewport(Input(mViewport)->AsFloat4());
        const float4 top = Input(mColorTop)->AsFloat4(), middle = Input(mColorMiddle)->AsFloat4(),
                     bottom = Input(mColorBottom)->AsFloat4();
        // Places count from the lower edge of the picture.
        std::vector<std::pair<float, float4>> stops{{Input(mMiddleBottomPosition)->AsFloat(), bottom}};
        // Stops may not go backwards, so each is raised to at least the one before. With the
        // bottom stop at 0.4 and the middle one at 0.2, the middle moves to 0.4 and the two
        // colours meet in a hard edge. With two colours the middle stop is left out.
        if (!Input(mUseTwoColors)->AsBool())
            stops.emplace_back(std::max(stops.back().first, Input(mMiddlePosition)->AsFloat()), middle);
        stops.emplace_back(std::max(stops.back().first, Input(mMiddleTopPosition)->AsFloat()), top);
        {
            // The braces end the painter's life before the device is told about the targets below.
            ScreenPainter painter(*interpreter->DrawContext(), false);
            const float width = painter.Width(), height = painter.Height();
            const float angle = Input(mRotationDegree)->AsFloat() * std::numbers::pi_v<float> / 180;
            // Width plus height is longer than the diagonal, so a band that reaches this far to
            // both sides of the centre covers the picture at any angle.
            const float c = std::cos(angle), s = std::sin(angle), reach = width + height;
            // The outer stops repeat the end colours beyond the picture. Places are in units of
            // the height: at 800 by 600 the reach is 1400, so this stop lies at 0.5 - 1400 / 600,
            // about -1.83, and corner turns that into -1400 pixels from the centre. The smallest
            // divisor of 1 guards against a height of zero.
            stops.insert(stops.begin(), {std::min(stops.front().first, 0.5f - reach / std::max(height, 1.0f)), bottom});
            stops.emplace_back(std::max(stops.back().first, 0.5f + reach / std::max(height, 1.0f)), top);
            std::vector<float2> places;
            std::vector<float4> colors;
            // Takes x along the band and the stop's place across it, both from the centre of the
            // picture, and turns them by the angle. Unturned and 600 high, a stop at 0 gives y =
            // -300 and lands on the lower edge at 0, while a stop at 1 lands on 600.
            const auto corner = [&](float x, const std::pair<float, float4>& stop) {
                const float y = (stop.first - 0.5f) * height;
                places.emplace_back(width / 2 + c * x - s * y, height / 2 + s * x + c * y);
                colors.push_back(stop.second);
            };
            // Two triangles for each pair of neighbouring stops. Two colours make four stops with
            // the outer ones, so three bands and 18 corners; three colours make four bands and 24
            // corners.
            for (std::size_t i = 1; i < stops.size(); ++i)
                for (const auto& [x, stop] : {std::pair(-reach, i - 1), std::pair(reach, i - 1), std::pair(reach, i),
                                              std::pair(-reach, i - 1), std::pair(reach, i), std::pair(-reach, i)})
                    corner(x, stops[stop]);
            painter.Colored(places, colors);
        }
        device->TargetsBound();
        return true;
    }

private:
    const int mFinal = In(L"final", kTarget);
    const int mViewport = In(L"viewport", kFloat4);
    const int mColorTop = In(L"gradientColorTop", kFloat4, float4{0, 0, 0, 1});
    const int mColorMiddle = In(L"gradientColorMiddle", kFloat4, float4{0, 0, 0, 1});
    const int mColorBottom = In(L"gradientColorBottom", kFloat4, float4{0, 0, 0, 1});
    const int mMiddleTopPosition = In(L"gradientMiddleTopPosition", kFloat, 1.0f);
    const int mMiddlePosition = In(L"gradientMiddlePosition", kFloat, 0.5f);
    const int mMiddleBottomPosition = In(L"gradientMiddleBottomPosition", kFloat, 0.0f);
    const int mRotationDegree = In(L"gradientRotationDegree", kFloat, 0.0f);
    const int mUseTwoColors = In(L"gradientUseTwoColors", kBool, false);
};

// Draws a picture file behind the scene, either stretched over the target or at its own size
// around the middle, there once or repeated as tiles.
class BackgroundImage : public LibraryFragment<BackgroundImage> {
public:
    static constexpr const wchar_t* kName = L"VE_BackgroundImageGraph";
    BackgroundImage() { Out(L"output", kTarget); }
    bool Run(ScriptInterpreter* interpreter) override {
        ATarget* final = Input(mFinal)->AsTarget();
        Output(0)->AsTarget(final);
        AVirtualDevice* device = DeviceOf(interpreter);
        if (!device || !final)
            return false;
        AutoPtr<ASimpleTexture> picture;
        // An empty path skips the cache and leaves the picture null, which the next check treats
        // like a file that gave no picture.
        if (const KString& path = Input(mPath)->AsString(); !path.empty())
            device->Caches()->Textures()->Acquire(&picture, Intern(path), 1, -1, 0, 1, device);
        if (!picture || picture->Width() <= 0 || picture->Height() <= 0)
            return false;
        // Bound after the picture has been found, so a failed run leaves the targets as they were.
        interpreter->BindColor(final);
        ScreenPainter painter(*interpreter->DrawContext(), false);
        const float width = painter.Width(), height = painter.Height();
        const float2 offset = Input(mOffset)->AsFloat2();
        float2 scale = Input(mScale)->AsFloat2();
        if (Input(mFitToScreen)->AsBool()) {
            // The offset is the part that is cut off, half of it on each side.
            const bool cut = Input(mFixedAspectRatio)->AsBool();
            // An offset of 0.2 in x leaves out 0.1 on either side, and the texture is shown from
            // 0.1 to 0.9. Without the fixed aspect ratio nothing is cut and the whole picture is
            // stretched.
            const float x = cut ? offset.x / 2 : 0, y = cut ? offset.y / 2 : 0;
            painter.Picture({0, 0}, {width, height}, picture.Get(), {x, y, 1 - x, 1 - y}, true, 1, false);
            return true;
        }
        // Zero or a negative number in either direction counts as 1, so the size can't vanish or
        // turn over.
        scale = {scale.x > 0 ? scale.x : 1, scale.y > 0 ? scale.y : 1};
        const float w = static_cast<float>(picture->Width()) * scale.x,
                    h = static_cast<float>(picture->Height()) * scale.y;
        // The lower left corner of the middle tile. With a target 800 wide, a picture 200 wide and
        // no offset this is 300, so the picture is centred.
        const float2 low(width / 2 - w / 2 + offset.x, height / 2 - h / 2 + offset.y);
        // Tiles narrower or lower than one pixel are not repeated, as the loops below would run a
        // huge number of times, or divide by nearly nothing.
        const bool tiles = Input(mUseTiling)->AsBool() && w >= 1 && h >= 1;
        // The number of the first tile that reaches into the target, and with last the range to
        // draw. With the corner at 300 and a size of 200, first gives floor(-1.5) = -2, a tile
        // from -100 to 100, and last gives floor(500 / 200) = 2, a tile from 700 to 900. Without
        // tiling both are 0 and the loops draw one picture.
        const auto first = [&](float at, float size) { return tiles ? static_cast<int>(std::floor(-at / size)) : 0; };
        const auto last = [&](float at, float size, float end) {
            return tiles ? static_cast<int>(std::floor((end - at) / size)) : 0;
        };
        for (int j = first(low.y, h); j <= last(low.y, h, height); ++j)
            for (int i = first(low.x, w); i <= last(low.x, w, width); ++i) {
                const float2 at = low + float2(static_cast<float>(i) * w, static_cast<float>(j) * h);
                painter.Picture(at, at + float2(w, h), picture.Get(), {0, 0, 1, 1}, true, 1, false);
            }
        return true;
    }

private:
    const int mFinal = In(L"final", kTarget);
    const int mPath = In(L"backgroundImagePath", kString);
    const int mFitToScreen = In(L"backgroundImageFitToScreen", kBool, true);
    const int mFixedAspectRatio = In(L"backgroundImageFixedAspectRatio", kBool, true);
    const int mUseTiling = In(L"backgroundImageUseTiling", kBool, false);
    const int mOffset = In(L"backgroundImageOffset", kFloat2);
    const int mScale = In(L"backgroundImageScale", kFloat2);
};

// Paints the sky as coloured triangles. SkyLook gives the colour along a direction; Run asks it at
// the corners of a grid over the whole target, and PaintSun then lays a finer mesh over the
// surroundings of the sun. In between the corners the colours are interpolated.
class PhysicalSky : public LibraryFragment<PhysicalSky> {
public:
    static constexpr const wchar_t* kName = L"VE_PhysicalSkyGraph";
    PhysicalSky() { Out(L"output", kTarget); }
    bool Run(ScriptInterpreter* interpreter) override {
        AVirtualDevice* device = DeviceOf(interpreter);
        if (!device)
            return false;
        // Without a description the target bound at the moment serves as one, so a temporary
        // target can still be made in its likeness.
        ATarget* like = Input(mFinalDesc)->AsTarget() ? Input(mFinalDesc)->AsTarget() : device->ColorTarget();
        // Has to be taken before BindFinal binds another target. The AutoPtr keeps it alive until
        // it is bound again at the end.
        AutoPtr<ATarget> before = device->ColorTarget();
        ATarget* final = BindFinal(*interpreter, Input(mFinal)->AsTarget(), like);
        Output(0)->AsTarget(final);
        const auto* camera = dynamic_cast<ARenderCamera*>(Input(mCamera)->AsCamera());
        if (!final)
            return false;
        const Matrix4<double> toWorld = camera ? camera->WorldMatrix() : Matrix4<double>();
        const Matrix4<double> lens = camera ? camera->ProjectionMatrix() : Matrix4<double>();
        const bool yUp = Input(mYIsUp)->AsBool();
        // These inputs have no defaults of their own, so a zero that was given is kept and differs
        // from an input that was left unset.
        const auto value = [&](int input, float unset) {
            return Input(input)->IsSet() ? Input(input)->AsFloat() : unset;
        };
        const float4 ground = Input(mGroundColor)->AsFloat4();
        const float4 night = Input(mNightColor)->AsFloat4();
        // The braces fill SkyLook by position, so the order must follow its members. Unset factors
        // become 1, which changes nothing, and unset haze and blur become 0. The sun's direction
        // is turned round, as SkyLook wants the way towards the sun, and brought to length 1.
        const SkyLook sky{{ground.x, ground.y, ground.z},
                          Input(mHorizonHeight)->AsFloat(),
                          value(mHorizonBlur, 0),
                          value(mHaze, 0),
                          value(mSaturation, 1),
                          value(mMultiplier, 1),
                          {night.x, night.y, night.z},
                          Objects::Normalize(Input(mSunDirection)->AsFloat3() * -1.0f),
                          yUp,
                          value(mSunDiskIntensity, 1),
                          value(mSunDiskScale, 1),
                          value(mSunGlowIntensity, 1)};
        const auto look = [&](float x, float y) {
            // Where the eye looks through this place of the picture.
            double3 way(0, 0, 1);
            // Undoes the perspective for a point at depth 1. x and y run from 0 to 1 over the
            // picture and become -1 to 1 first. With m[2][3] = 1, m[2][0] = 0 and m[0][0] = 2, the
            // right edge x = 1 gives way.x = 0.5 and the middle gives 0. Without a perspective the
            // divisions are skipped and the whole picture gets the colour straight ahead.
            if (lens.m[2][3] != 0 && lens.m[0][0] != 0 && lens.m[1][1] != 0) {
                way.x = ((2.0 * x - 1) * lens.m[2][3] - lens.m[2][0]) / lens.m[0][0];
                way.y = ((2.0 * y - 1) * lens.m[2][3] - lens.m[2][1]) / lens.m[1][1];
            }
            way = Normalize(toWorld.TransformVector(way));
            return float4(sky.Along(float3(way)), 1);
        };
        {
            ScreenPainter painter(*interpreter->DrawContext(), false);
            // On 1920 by 1080 a cell is 60 pixels wide and 11.25 high, so the grid is finer in
            // height than in width. It makes 3072 cells of two triangles each.
            constexpr int kColumns = 32, kRows = 96;
            std::vector<float2> places;
            std::vector<float4> colors;
            for (int j = 0; j < kRows; ++j)
                for (int i = 0; i < kColumns; ++i)
                    for (const auto& [u, v] : {std::pair(0, 0), std::pair(1, 0), std::pair(1, 1), std::pair(0, 0),
                                               std::pair(1, 1), std::pair(0, 1)}) {
                        // Worked out from whole numbers, so neighbouring cells get exactly the
                        // same place for a shared corner and no cracks open between them.
                        const float x = static_cast<float>(i + u) / kColumns, y = static_cast<float>(j + v) / kRows;
                        places.emplace_back(x * painter.Width(), y * painter.Height());
                        colors.push_back(look(x, y));
                    }
            painter.Colored(places, colors);
            // Drawn after the grid, so that it covers the coarse cells. It needs the way from the
            // world to the eye, which is the inverse of the camera's matrix.
            PaintSun(painter, sky, toWorld.Inverse(), lens);
        }
        // Gives back the target that was bound on entry. Nothing is to be done if there was none
        // or if the sky was drawn into that very target.
        if (before && before.Get() != final)
            interpreter->BindColor(before.Get());
        return true;
    }

private:
    /// The sky around the sun changes within less than the cells of the rest: rings, narrow ones at the disk's edge.
    static void PaintSun(ScreenPainter& painter, const SkyLook& sky, const Matrix4<double>& toView,
                         const Matrix4<double>& lens) {
        // Without a perspective there is no place to project the sun to, and the division by this
        // element below would fail.
        if (lens.m[2][3] == 0)
            return;
        constexpr int kRings = 24, kSpokes = 48;
        const float disk = sky.Disk();
        // Angles from the sun's centre in radians. The first five lie close around the edge of the
        // disk, where the brightness jumps.
        std::vector<float> rings{0, disk * 0.8f, disk * 0.9f, disk, disk * 1.1f};
        // From the last ring on, each is wider than the one before by the same factor. The
        // exponent goes from 1 / 23 to 23 / 23, so the last ring lies exactly at kGlow. Together
        // with the five above that makes 28 rings.
        for (int i = 1; i < kRings; ++i)
            rings.push_back(disk * 1.1f * std::pow(SkyLook::kGlow / (disk * 1.1f), float(i) / (kRings - 1)));
        // Any axis across the direction to the sun will do, but the one it is made from must not
        // be parallel to it, or the cross product would be zero and have no direction. With the
        // sun near the z axis, the x axis is used instead.
        const float3 right = Objects::Normalize(
            Objects::Cross(std::abs(sky.ToSun.z) < 0.9f ? float3(0, 0, 1) : float3(1, 0, 0), sky.ToSun));
        // Both factors have length 1 and are at right angles, so the result has length 1 without
        // normalizing.
        const float3 up = Objects::Cross(sky.ToSun, right);
        struct Point {
            float2 place;
            float4 color;
            bool seen;
        };
        // The point on a ring at a turn around the sun. The rest of the division by kSpokes makes
        // spoke 48 the same as spoke 0, so the ring closes without a seam. On ring 0 the angle is
        // zero, all spokes fall on the sun's centre, and the innermost four-sided pieces shrink to
        // triangles.
        const auto at = [&](std::size_t ring, int spoke) {
            const float turn = 2 * std::numbers::pi_v<float> * float(spoke % kSpokes) / kSpokes, away = rings[ring];
            const float3 way =
                sky.ToSun * std::cos(away) + (right * std::cos(turn) + up * std::sin(turn)) * std::sin(away);
            const double3 seen = toView.TransformVector(double3(way));
            // A point behind the eye or barely in front of it would be projected to a wrong or
            // far-off place. The empty Point has seen set to false.
            if (seen.z < 0.05 || sky.Clear(way) < 1) // the rest is fine enough at the horizon
                return Point{};
            // The reverse of what look does in Run: with m[0][0] = 2, m[2][0] = 0 and m[2][3] = 1,
            // the view place (0.5, 0, 1) gives x = 1, which is the right edge of the picture.
            const double x = (seen.x * lens.m[0][0] / seen.z + lens.m[2][0]) / lens.m[2][3],
                         y = (seen.y * lens.m[1][1] / seen.z + lens.m[2][1]) / lens.m[2][3];
            return Point{{float((x + 1) / 2) * painter.Width(), float((y + 1) / 2) * painter.Height()},
                         float4(sky.Along(way), 1),
                         true};
        };
        std::vector<float2> places;
        std::vector<float4> colors;
        for (std::size_t ring = 1; ring < rings.size(); ++ring)
            for (int spoke = 0; spoke < kSpokes; ++spoke) {
                const Point corners[] = {at(ring - 1, spoke), at(ring, spoke), at(ring, spoke + 1),
                                         at(ring - 1, spoke + 1)};
                // One corner that can't be placed spoils the whole piece, so it is dropped and the
                // grid drawn before shows there.
                if (!std::ranges::all_of(corners, &Point::seen))
                    continue;
                for (const int i : {0, 1, 2, 0, 2, 3}) {
                    places.push_back(corners[i].place);
                    colors.push_back(corners[i].color);
                }
            }
        painter.Colored(places, colors);
    }

    const int mWorld = In(L"world", kWorld);
    const int mFinal = In(L"final", kTarget);
    const int mFinalDesc = In(L"finalDesc", kTarget);
    const int mCamera = In(L"camera", kCamera);
    const int mOn = In(L"physicalSkyOn", kBool, true);
    const int mYIsUp = In(L"physicalSkyYIsUp", kBool, false);
    const int mHorizonHeight = In(L"physicalSkyHorizonHeight", kFloat);
    const int mGroundColor = In(L"physicalSkyGroundColor", kFloat4, float4{0.4f, 0.4f, 0.4f, 1});
    const int mNightColor = In(L"physicalSkyNightColor", kFloat4);
    const int mSunDirection = In(L"physicalSkySunDirection", kFloat3, float3{0, 0, 1});
    const int mMultiplier = In(L"physicalSkyMultiplier", kFloat);
    const int mHaze = In(L"physicalSkyHaze", kFloat);
    const int mRedBlueShift = In(L"physicalSkyRedBlueShift", kFloat);
    const int mSaturation = In(L"physicalSkySaturation", kFloat);
    const int mHorizonBlur = In(L"physicalSkyHorizonBlur", kFloat);
    const int mSunDiskIntensity = In(L"physicalSkySunDiskIntensity", kFloat);
    const int mSunDiskScale = In(L"physicalSkySunDiskScale", kFloat);
    const int mSunGlowIntensity = In(L"physicalSkySunGlowIntensity", kFloat);
};

/// Draws worlds in plain colours, with a halo around them, over the picture. What the scene hides shines through. The
/// drawing stands in a target of its own; one that was given serves as long as the drawing would be the same.
class HighlightPass : public LibraryFragment<HighlightPass> {
public:
    static constexpr const wchar_t* kName = L"NPR_ObjectHalo_Selection_Graph";
    HighlightPass() { Out(L"output", kTarget); }

    // Works in two stages. The worlds are first drawn in plain colours into the drawing, unless
    // the caller says it is still good; then the "Halo" effect lays the drawing over the final
    // target, within the rectangle that the worlds cover.
    bool Run(ScriptInterpreter* interpreter) override {
        ATarget* final = Input(mFinal)->AsTarget();
        Output(0)->AsTarget(final);
        AVirtualDevice* device = DeviceOf(interpreter);
        static const UString *const solidName = Intern(L"Stock_Solid"), *const haloName = Intern(L"Halo");
        IRenderEffect* solid = device ? device->Caches()->Effects()->Find(solidName) : nullptr;
        IRenderEffect* around = device ? device->Caches()->Effects()->Find(haloName) : nullptr;
        if (!final || !solid || !around)
            return false;
        ATarget* drawing = Input(mDrawing)->AsTarget();
        // The flag counts only together with a drawing that was given. A temporary target holds
        // nothing useful and is always drawn anew.
        const bool isDrawn = drawing && Input(mIsDrawn)->AsBool();
        if (!drawing)
            drawing = interpreter->TemporaryTarget(final->Width(), final->Height(), final->Format(),
                                                   final->MultisampleType());
        if (!drawing)
            return false;
        if (!isDrawn) {
            interpreter->BindColor(drawing);
            // The scene's own depth is bound, and the clear below takes colour alone. The depth
            // must survive, as it decides which parts of the worlds are hidden.
            interpreter->BindDepth(Input(mDepthStencil)->AsTarget());
            device->Clear(kClearColor, {0, 0, 0, 0}, 1, 0);
            // Hidden parts first, fainter.
            if (Input(mDrawHiddenFace)->AsBool()) {
                // With the depth test off, all parts are drawn, at 0.4 of their opacity: a base
                // colour with alpha 0.4 goes in with 0.16. Restore brings the test back before the
                // second drawing, which goes over what is visible at full opacity.
                StateSetter setter(device);
                setter.DepthEnable(false);
                setter.Commit();
                DrawWorlds(*interpreter, *solid, 0.4f);
                setter.Restore();
            }
            DrawWorlds(*interpreter, *solid, 1);
            // Measured just when the worlds are drawn. A run that takes over a finished drawing
            // uses the area of the earlier run, so that one must have been made by this same
            // object.
            mArea = Area(*interpreter->DrawContext(), float(final->Width()), float(final->Height()));
        }
        const SBox2& area = mArea;
        // The box is still reversed, as Area starts it, when there was no world with anything in
        // it. Then there is nothing to lay over the picture.
        if (area.minX > area.maxX)
            return true;

        AutoPtr<EffectInstance> laid = around->CreateInstance();
        AutoPtr<TextureInstance> picture = new TextureInstance(drawing);
        const float4 halo = Input(mHaloColor)->AsFloat4();
        constexpr int kGlow = 3; // so much further, and fainter on the way
        // A negative width counts as 0. A width of 2 gives 2, or 6 with glow; without a halo it is
        // 0, and the alpha of the halo below then becomes 0 too.
        const int width = Input(mUseHalo)->AsBool()
                              ? std::max(Input(mHaloWidth)->AsInt(), 0) * (Input(mUseGlow)->AsBool() ? kGlow : 1)
                              : 0;
        const float values[] = {float(width) + 1, 0, 0, 0, halo.x, halo.y, halo.z, width > 0 ? halo.w : 0};
        laid->Parameter(kPicturesValues["picture"])->AsTexture(picture.Get());
        laid->Parameter(kPicturesValues["values"])->AsFloatArray(values, int(std::size(values)));
        interpreter->BindDepth(nullptr);
        // Also takes the drawing off the output, so that the effect can read it as a texture.
        interpreter->BindColor(final);
        StateSetter setter(device);
        setter.DepthEnable(false);
        setter.DepthWrite(false);
        setter.CullMode(kCullNone);
        setter.BlendEnable(true);
        // The usual mixing by alpha for the colours. Alpha itself uses one for the source, so
        // coverage adds up correctly: 0.5 over 0.5 gives 0.5 + 0.5 * 0.5 = 0.75.
        setter.SourceBlend(kSourceAlpha);
        setter.DestinationBlend(kInvSourceAlpha);
        setter.AlphaSourceBlend(kOne);
        setter.AlphaDestinationBlend(kInvSourceAlpha);
        setter.Commit();
        // The area encloses the geometry alone, yet wide lines and large points stick out of it,
        // and the halo lies outside of those. The rectangle therefore grows by all of them, with
        // the pen limited to the size of the picture.
        const float widest = std::max(PenWidth::Widest(), float(Input(mVerticesSize)->AsInt()));
        const int reach = width + 2 + int(std::min(widest, float(final->Width() + final->Height())));
        // Takes a corner and a size. An area from 100 to 200 with a reach of 10 starts at 90 and
        // is 100 + 20 + 1 = 121 pixels wide.
        DrawManager().DrawQuad(*interpreter->DrawContext(), false, laid.Get(), int(area.minX) - reach,
                               int(area.minY) - reach, int(area.maxX - area.minX) + 2 * reach + 1,
                               int(area.maxY - area.minY) + 2 * reach + 1, 0, false, {0, 0, 1, 1});
        setter.Restore();
        return true;
    }

private:
    /// Where the worlds can be seen, in pixels from the upper left corner.
    SBox2 Area(const ADrawContext& context, float width, float height) const {
        // Starts reversed, with the smallest values at the far edges and the largest at 0, so the
        // first corner sets all four sides. If no world adds a corner it stays reversed, which Run
        // takes as nothing to see.
        SBox2 area{width, height, 0, 0};
        const Matrix4<double>& m = context.ExactViewProjection();
        for (const int input : mWorlds) {
            IWorld* world = const_cast<HighlightPass*>(this)->Input(input)->AsWorld();
            if (!world || world->Count() == 0)
                continue;
            const SBox3 box = world->WorldBox(0.0, 0);
            // A box without limits has no corners to project, so the whole picture is taken.
            if (!box.IsBounded())
                return {0, 0, width, height};
            for (int corner = 0; corner < 8; ++corner) {
                // The three bits of the number choose between the box's two ends: corner 5 is
                // binary 101 and takes the largest x, the smallest y and the largest z.
                const double p[] = {(corner & 1 ? box.mMax : box.mMin).x, (corner & 2 ? box.mMax : box.mMin).y,
                                    (corner & 4 ? box.mMax : box.mMin).z, 1};
                // The point is a row vector, multiplied from the left: each result sums over the
                // rows of one column.
                double clip[4] = {};
                for (int c = 0; c < 4; ++c)
                    for (int r = 0; r < 4; ++r)
                        clip[c] += p[r] * m.m[r][c];
                // Dividing by a w of zero or less would throw the point to a wrong side. The box
                // then reaches past the eye and may cover anything, so the whole picture is taken.
                if (clip[3] <= 0) // behind the eye
                    return {0, 0, width, height};
                // Brings -1 to 1 into pixels. y is turned over, as pixels count from the top: a
                // projected y of 1 becomes 0 and -1 becomes the height. Clamping keeps corners
                // outside the view on the picture's edge.
                const auto x = static_cast<float>(std::clamp((clip[0] / clip[3] + 1) / 2, 0.0, 1.0)) * width;
                const auto y = static_cast<float>(std::clamp((1 - clip[1] / clip[3]) / 2, 0.0, 1.0)) * height;
                area = {std::min(area.minX, x), std::min(area.minY, y), std::max(area.maxX, x), std::max(area.maxY, y)};
            }
        }
        return area;
    }

    // Renders the three worlds one after another, each with a solid effect in its own colour that
    // overrides the materials. The opacity multiplies the alpha of that colour. On return the
    // earlier override is back, IsCoat is false and the point size is 1.
    void DrawWorlds(ScriptInterpreter& interpreter, IRenderEffect& solid, float opacity) {
        ScriptPipeRenderer& renderer = mRenderer.With(Input(mDrawAgents)->AsString());
        ADrawContext& context = *interpreter.DrawContext();
        AutoPtr<EffectInstance> before = context.OverrideEffect();
        context.IsCoat(true);
        context.PointSize(float(std::max(Input(mVerticesSize)->AsInt(), 1)));
        for (int i = 0; i < 3; ++i) {
            IWorld* world = Input(mWorlds[i])->AsWorld();
            if (!world || !Input(mUses[i])->AsBool())
                continue;
            // Colour and opacity belong to the instance, so each world gets a fresh one.
            AutoPtr<EffectInstance> made = solid.CreateInstance();
            if (auto* effect = dynamic_cast<SolidEffectInstance*>(made.Get())) {
                const float4 color = Input(mColors[i])->AsFloat4();
                effect->ColorSource(0);
                effect->Color({color.x, color.y, color.z});
                effect->Opacity(color.w * opacity);
            }
            context.OverrideEffect(made.Get());
            renderer.Render(context, world, Input(mCamera)->AsCamera());
        }
        context.IsCoat(false);
        context.PointSize(1);
        context.OverrideEffect(before.Get());
    }

    OwnRenderer mRenderer;
    // Kept from run to run, as a drawing that is used again needs the area that was measured when
    // it was made.
    SBox2 mArea;

    const int mFinal = In(L"final", kTarget);
    const int mDepthStencil = In(L"depthstencil", kTarget);
    const int mCamera = In(L"camera", kCamera);
    // Of faces, lines and points.
    const int mWorlds[3] = {In(L"world", kWorld), In(L"linesWorld", kWorld), In(L"verticesWorld", kWorld)};
    const int mDrawAgents = In(L"drawAgents", kString);
    // In the order of mWorlds, as are the flags below: DrawWorlds goes through all three arrays
    // with the same index.
    const int mColors[3] = {In(L"baseColor", kFloat4, float4{0, 0.5f, 1, 0.4f}),
                            In(L"lineColor", kFloat4, float4{0, 0.5f, 1, 1}),
                            In(L"vertexColor", kFloat4, float4{0, 0.5f, 1, 1})};
    const int mUses[3] = {In(L"useBase", kBool, true), In(L"useLines", kBool, true), In(L"useVertices", kBool, false)};
    const int mUseHalo = In(L"useHalo", kBool, true);
    const int mHaloColor = In(L"haloColor", kFloat4, float4{0, 0.5f, 1, 0.5f});
    const int mHaloWidth = In(L"haloWidth", kInt, 1);
    const int mDrawHiddenFace = In(L"drawHiddenFace", kBool, true);
    const int mMultiThreaded = In(L"multiThreaded", kBool);
    const int mUseHiddenLines = In(L"useHiddenLines", kBool);
    const int mUseGlow = In(L"useGlow", kBool);
    const int mLineGeometryOnTop = In(L"lineGeometryOnTop", kBool);
    const int mHideOccluded = In(L"hideOccluded", kBool);
    const int mEnableTextNPR = In(L"EnableTextNPR", kBool);
    const int mLinesWidth = In(L"linesWidth", kInt);
    const int mVerticesSize = In(L"verticesSize", kInt);
    const int mBackFaceColor = In(L"backFaceColor", kFloat4);
    const int mDrawing = In(L"drawing", kTarget);
    const int mIsDrawn = In(L"isDrawn", kBool);
};

// Here, as compilers don't take them from within a template.
constexpr int kBlurred = kSourceValues["gSourceTex"], kMeasured = kDepthPictureValues["gDepthMapTex"],
              kExponents = kDepthPictureValues["gExpFactor"];

/// Draws the distance from a light's camera.
template <const wchar_t* Text>
class ShadowMap : public LibraryFragment<ShadowMap<Text>> {
public:
    static constexpr const wchar_t* kName = Text;
    // Draws the world's depths as the light's camera sees them. A sharp map is drawn straight into
    // the given target. A soft one goes through Blur, and if just a part is to be renewed, the
    // drawing goes to a temporary target first. Targets, override effect, scissor and states are
    // put back at the end.
    bool Run(ScriptInterpreter* interpreter) override {
        AVirtualDevice* device = DeviceOf(interpreter);
        IWorld* world = this->Input(mWorld)->AsWorld();
        ATarget* map = this->Input(mShadowMapTarget)->AsTarget();
        static const UString* const name = Intern(L"Stock_DepthMap");
        IRenderEffect* effect = device ? device->Caches()->Effects()->Find(name) : nullptr;
        if (!world || !map || !effect)
            return false;
        ScriptPipeRenderer& renderer =
            mRenderer.With(this->Input(mDrawAgents)->AsString().empty()
                               ? L"DrawFilterAgent,ShadowCastingFilterAgent,RealizeBoxAgent,FrustumAgent,LODAgent,"
                                 L"SwapAgent,TextureAgent,DrawAgent"
                               : this->Input(mDrawAgents)->AsString());
        const bool soft = this->Input(mSoftenFlag)->AsBool();
        const auto like = [&] {
            return interpreter->TemporaryTarget(map->Width(), map->Height(), map->Format(), map->MultisampleType());
        };
        // Depths are drawn with their squares: only the curves of exponential maps take a pass of their own.
        const bool curved = soft && this->Input(mExponential)->AsBool();
        // The horizontal pass of the blur needs a target between its source and the map. The
        // curves need one more, and stay null when they aren't wanted, which Blur takes as the
        // sign to leave their pass out.
        ATarget *blurred = soft ? like() : nullptr, *curves = curved ? like() : nullptr;
        // What lies around a part has its blurred picture already.
        const SBox2 part = this->Input(mPart)->AsBox2(), whole{0, 0, float(map->Width()), float(map->Height())};
        // Without a part the box is empty and its sides equal, which means the whole map.
        const bool isPart = part.minX < part.maxX;
        // The margin around a part has to be drawn sharp to feed the blur. Doing that in the map
        // would destroy the blurred pixels that lie there, so a soft part is drawn elsewhere.
        ATarget* const drawn = soft && isPart ? like() : map;
        if ((soft && !blurred) || (curved && !curves) || !drawn)
            return false;
        // The blur at the edge of a part reads this far beyond it. A part from 100 to 200 with a
        // softness of 8 is drawn from 92 to 208, cut off at the edges of the map.
        const float reach = soft ? float(Blurs()) : 0;
        const SBox2 around =
            isPart ? SBox2{std::max(part.minX - reach, 0.0f), std::max(part.minY - reach, 0.0f),
                           std::min(part.maxX + reach, whole.maxX), std::min(part.maxY + reach, whole.maxY)}
                   : whole;
        ADrawContext& context = *interpreter->DrawContext();
        // Held by AutoPtr so that they outlive the binding of other targets until they are bound
        // again below.
        AutoPtr<ATarget> oldColor = device->ColorTarget(), oldDepth = device->DepthTarget();
        AutoPtr<EffectInstance> oldEffect = context.OverrideEffect();
        ATarget* const depth = interpreter->TemporaryTarget(map->Width(), map->Height(), interpreter->DepthFormat(),
                                                            map->MultisampleType());
        interpreter->BindColor(drawn);
        interpreter->BindDepth(depth);
        // Clear and drawing both have to stay within the rectangle, as the rest of the map is
        // kept: ClearRect does so by its bounds, the drawing by the scissor. Colour and depth are
        // cleared to 1, the far end.
        if (isPart) {
            device->ClearRect(int(around.minX), int(around.minY), int(around.maxX), int(around.maxY),
                              kClearColor | kClearDepth, {1, 1, 1, 1}, 1, 0);
            device->Scissor(&around);
        } else {
            device->Clear(kClearColor | kClearDepth, {1, 1, 1, 1}, 1, 0);
        }
        AutoPtr<EffectInstance> instance = effect->CreateInstance();
        // The parameters are told apart by their type alone: a pair of floats gets the near and
        // far distances, a single float the constant bias, a bool the slope bias. A second
        // parameter of one of these types in the effect would get the same value.
        if (const auto* camera = dynamic_cast<ARenderCamera*>(this->Input(mLightCamera)->AsCamera()))
            for (int i = 0; i < instance->Parameters().Count(); ++i) {
                AParameter* value = instance->Parameters()[i];
                if (value->Type() == kFloat2)
                    value->AsFloat2({camera->Near(), camera->Far()});
                else if (value->Type() == kFloat)
                    value->AsFloat(this->Input(mConstantBias)->AsFloat());
                else if (value->Type() == kBool)
                    value->AsBool(this->Input(mUseSlopeBias)->AsBool());
            }
        context.OverrideEffect(instance.Get());
        StateSetter setter(device);
        setter.DepthEnable(true);
        setter.DepthWrite(true);
        setter.DepthFunction(kLessEqual);
        setter.BlendEnable(false);
        setter.Commit();
        renderer.Render(context, world, this->Input(mLightCamera)->AsCamera());
        context.OverrideEffect(oldEffect.Get());
        if (soft) {
            // The passes of the blur cover an area of the picture and must not be tested against
            // the depths just drawn.
            setter.DepthEnable(false);
            setter.Commit();
            Blur(*interpreter, drawn, curves, blurred, map, around, isPart ? part : whole);
        }
        device->Scissor(nullptr);
        setter.Restore();
        // The earlier targets go back before the temporary ones are released, so that none of
        // those is still bound when someone else gets it.
        device->SetTargets(1, oldColor.Get(), oldDepth.Get());
        device->TargetsBound();
        // The next map wants the same: hundreds of lamps must not have their own.
        for (ATarget* target : {depth, blurred, curves, drawn == map ? nullptr : drawn})
            interpreter->Release(target);
        return true;
    }

private:
    /// So many pixels to each side.
    int Blurs() { return std::clamp(this->Input(mSoftness)->AsInt(), 0, 32); }
    // Up to three passes, each reading what the one before wrote: the curves if wanted, then
    // across into blurred, then down into the map.
    void Blur(ScriptInterpreter& interpreter, ATarget* drawn, ATarget* curves, ATarget* blurred, ATarget* map,
              const SBox2& around, const SBox2& part) {
        // The amount is compiled into the shader, so each softness asks the cache for an effect of
        // its own. The second macro tells it that the source holds curves instead of plain depths.
        std::vector<ShaderMacro> macros{{Intern(L"BLUR_AMOUNT"), std::to_wstring(Blurs())}};
        if (curves)
            macros.push_back({Intern(L"EVSM"), L""});
        ADrawContext& context = *interpreter.DrawContext();
        EffectCache& effects = *context.VirtualDevice()->Caches()->Effects();
        // The technique also tells the two kinds of pass apart. With a name it is a blur, which
        // reads its source through kBlurred; without one it is the pass for the curves, which has
        // another texture parameter and needs the exponents as well.
        const auto pass = [&](const wchar_t* name, const wchar_t* technique, ATarget* from, ATarget* to,
                              const SBox2& area) {
            const AutoPtr<IRenderEffect> effect =
                effects.Acquire(Intern(name), nullptr, technique ? Intern(technique) : nullptr, &macros);
            const AutoPtr<EffectInstance> instance = effect->CreateInstance();
            instance->Parameter(technique ? kBlurred : kMeasured)
                ->AsTexture(AutoPtr<TextureInstance>(new TextureInstance(from)).Get());
            if (!technique)
                instance->Parameter(kExponents)->AsFloat2(this->Input(mExpFactor)->AsFloat2());
            interpreter.BindColor(to);
            DrawManager().DrawPart(context, instance.Get(), area);
        };
        if (curves)
            pass(L"SoftShadows_ShadowMap", nullptr, drawn, curves, around);
        // Covers the margin too, as the pass down reads rows above and below the part, and these
        // must have been blurred across already.
        pass(L"Blur", L"BlurHoriz", curves ? curves : drawn, blurred, around);
        // The one pass of the blur that writes to the map, limited to the part, so the finished
        // pixels around it stay as they are.
        pass(L"Blur", L"BlurVert", blurred, map, part);
    }

    OwnRenderer mRenderer;

    const int mWorld = this->In(L"world", kWorld);
    const int mShadowMapTarget = this->In(L"shadowMapTarget", kTarget);
    // Tells the two kinds apart by the fifth letter of the name: "VE_SharpShadowMap" has an h
    // there and calls its input "lightCameras", "VE_SoftShadows_Map" has an o and calls it
    // "lightCamera".
    const int mLightCamera = this->In(Text[4] == L'h' ? L"lightCameras" : L"lightCamera", kCamera);
    const int mConstantBias = this->In(L"constantBias", kFloat);
    const int mUseSlopeBias = this->In(L"useSlopeBias", kBool);
    const int mSoftenFlag = this->In(L"SoftenFlag", kBool);
    const int mSoftness = this->In(L"Softness", kInt);
    const int mExponential = this->In(L"Exponential", kBool);
    const int mExpFactor = this->In(L"ExpFactor", kFloat2);
    const int mDrawAgents = this->In(L"drawAgents", kString);
    const int mPart = this->In(L"part", kBox2); // all that is drawn anew, in pixels; empty: the whole map
};
// Arrays in the namespace, since a string literal can't be a template argument itself.
constexpr wchar_t kSharpShadow[] = L"VE_SharpShadowMap";
constexpr wchar_t kSoftShadow[] = L"VE_SoftShadows_Map";

/// A picture to draw over without changing the first.
class CopiedPicture : public LibraryFragment<CopiedPicture> {
public:
    static constexpr const wchar_t* kName = L"CopiedPicture";
    CopiedPicture() { Out(L"output", kTarget); }
    // Copies the picture into a temporary target of the same size, format and multisample type.
    // Without a device, a picture or a target the output is null, and Run still succeeds.
    bool Run(ScriptInterpreter* interpreter) override {
        ATarget *picture = Input(mFramePicture)->AsTarget(), *copy = nullptr;
        if (AVirtualDevice* device = DeviceOf(interpreter); device && picture) {
            copy = interpreter->TemporaryTarget(picture->Width(), picture->Height(), picture->Format(),
                                                picture->MultisampleType());
            if (copy)
                device->CopyTarget(picture, copy);
        }
        Output(0)->AsTarget(copy);
        return true;
    }

private:
    const int mFramePicture = In(L"framePicture", kTarget);
};

// Draws a world into a map of style ids that StyleCompositePass reads later. The map has the size
// of the described target, and the targets and the override effect that were there before are put
// back.
class StyleIDPass : public LibraryFragment<StyleIDPass> {
public:
    static constexpr const wchar_t* kName = L"NPR_StyleIDPass";
    StyleIDPass() { Out(L"map", kTarget); }
    bool Run(ScriptInterpreter* interpreter) override {
        AVirtualDevice* device = DeviceOf(interpreter);
        const ATarget* like = Input(mFinalDesc)->AsTarget();
        static const UString* const solidName = Intern(L"Stock_Solid");
        IRenderEffect* solid = device ? device->Caches()->Effects()->Find(solidName) : nullptr;
        AutoPtr<EffectInstance> made = solid ? solid->CreateInstance() : nullptr;
        auto* effect = dynamic_cast<SolidEffectInstance*>(made.Get());
        if (!like || !effect)
            return false;
        AutoPtr<ATarget> oldColor = device->ColorTarget(), oldDepth = device->DepthTarget();
        // A single sample, whatever the described target has: averaging several at an edge would
        // mix two ids into a number that belongs to neither. The depth target has to follow with a
        // single sample too.
        ATarget* map = interpreter->TemporaryTarget(like->Width(), like->Height(), kBgra8, 1);
        interpreter->BindColor(map);
        ATarget* depth = interpreter->TemporaryTarget(like->Width(), like->Height(), interpreter->DepthFormat(), 1);
        ATarget* frame = Input(mFrameDepth)->AsTarget();
        // With a copy of the frame's depths, the scene hides what lies behind it, while the
        // frame's own depths stay unchanged.
        const bool isHidden = frame && depth && device->CopyTarget(frame, depth);
        interpreter->BindDepth(depth);
        // Copied depths must not be cleared away again. If there was no frame or the copy failed,
        // the depth target holds nothing useful and is cleared as well.
        device->Clear(isHidden ? kClearColor : kClearColor | kClearDepth | kClearStencil, {0, 0, 0, 0}, 1, 0);
        ScriptPipeRenderer& renderer = mRenderer.With(Input(mDrawAgents)->AsString());
        ADrawContext& context = *interpreter->DrawContext();
        AutoPtr<EffectInstance> before = context.OverrideEffect();
        effect->ColorSource(1);
        context.OverrideEffect(effect);
        static const UString* const ids = Intern(L"StyleIDPass");
        // Marks the context for the time of this rendering. It is removed right after, so that
        // later passes on the same context don't find it.
        context.SetVoidAttachment(ids, std::intptr_t(1));
        renderer.Render(context, Input(mWorld)->AsWorld(), Input(mCamera)->AsCamera());
        context.RemoveAttachment(ids);
        context.OverrideEffect(before.Get());
        device->SetTargets(1, oldColor.Get(), oldDepth.Get());
        device->TargetsBound();
        Output(0)->AsTarget(map);
        return true;
    }

private:
    OwnRenderer mRenderer;

    const int mWorld = In(L"world", kWorld);
    const int mCamera = In(L"camera", kCamera);
    const int mDrawAgents = In(L"drawAgents", kString);
    const int mMultiThreaded = In(L"multiThreaded", kBool);
    const int mFinalDesc = In(L"finalDesc", kTarget);
    const int mFrameDepth = In(L"frameDepth", kTarget); // of what may hide the world
};

// Puts a picture together from several styles. Style 0 is copied as the ground, and each further
// style is drawn over it with the map of ids and its own number, which picks the pixels it covers.
class StyleCompositePass : public LibraryFragment<StyleCompositePass> {
public:
    static constexpr const wchar_t* kName = L"NPR_StyleCompositePass";
    StyleCompositePass() { Out(L"output", kTarget); }
    using LibraryFragment::Input;
    /// "style1" to "style255" are made when they are asked for.
    InParameter* Input(const UString* name) override {
        // A declared input comes first, which includes "style0". Other names have to be those of a
        // style, or the answer is null.
        InParameter* there = LibraryFragment::Input(name);
        const int id = there || !name ? 0 : IdOf(name);
        // The new input is added behind the existing ones, which is where the loop in Run looks
        // for styles.
        return id > 0 ? Input(In(name->Text().c_str(), kTarget)) : there;
    }
    bool Run(ScriptInterpreter* interpreter) override {
        AVirtualDevice* device = DeviceOf(interpreter);
        ATarget *ids = Input(mIdMap)->AsTarget(), *final = Input(mFinal)->AsTarget();
        if (!device)
            return false;
        // Without a final target a temporary one in the likeness of style 0 is made; with neither
        // there is nothing to draw into and Run fails.
        if (!final && Input(mStyle0)->AsTarget())
            final = BindFinal(*interpreter, nullptr, Input(mStyle0)->AsTarget());
        Output(0)->AsTarget(final);
        if (!final)
            return false;
        // Does nothing when style 0 is missing or is itself the final target.
        Copy(*interpreter, Input(mStyle0)->AsTarget(), final);
        // Each further style covers the pixels of its id.
        static const UString* const effectName = Intern(L"StylePicture");
        IRenderEffect* effect = device->Caches()->Effects()->Find(effectName);
        // Everything declared after style 0 is taken to be a style. Without the map of ids or the
        // effect the loop doesn't start and the ground alone remains.
        for (int i = mStyle0 + 1; ids && effect && i < Inputs()->Count(); ++i) {
            ATarget* picture = Input(i)->AsTarget();
            if (!picture)
                continue;
            AutoPtr<EffectInstance> instance = effect->CreateInstance();
            AutoPtr<TextureInstance> pictures[] = {new TextureInstance(picture), new TextureInstance(ids)};
            instance->Parameter(kStyleValues["picture"])->AsTexture(pictures[0].Get());
            instance->Parameter(kStyleValues["ids"])->AsTexture(pictures[1].Get());
            // The id comes from the input's name and not from its index, as styles are added in
            // the order in which they are asked for: "style5" may stand before "style2".
            instance->Parameter(kStyleValues["id"])->AsInt(IdOf(Input(i)->Name()));
            interpreter->BindColor(final);
            StateSetter setter(device);
            setter.DepthEnable(false);
            setter.BlendEnable(false);
            setter.CullMode(kCullNone);
            setter.Commit();
            DrawManager().DrawFullScreen(*interpreter->DrawContext(), instance.Get());
            setter.Restore();
        }
        return true;
    }

private:
    /// The number in "style<n>", 0 for any other name.
    static int IdOf(const UString* name) {
        const KString& text = name->Text();
        // Lets one to three digits through, so the number below can't pass 999 and overflow.
        if (text.compare(0, 5, L"style") != 0 || text.size() < 6 || text.size() > 8)
            return 0;
        int id = 0;
        for (std::size_t i = 5; i < text.size(); ++i) {
            if (text[i] < L'0' || text[i] > L'9')
                return 0;
            // "style12" goes from 0 to 1 to 12. Leading zeros are accepted, so "style007" gives 7.
            id = id * 10 + (text[i] - L'0');
        }
        // "style300" has the right form but lies beyond the range and gives 0, like a name that
        // isn't a style.
        return id <= 255 ? id : 0;
    }

    const int mIdMap = In(L"idMap", kTarget);
    const int mCamera = In(L"camera", kCamera);
    const int mFinal = In(L"final", kTarget);
    // Has to stay the last input that is declared here, since Run takes the ones behind it for
    // further styles.
    const int mStyle0 = In(L"style0", kTarget);
};

/// The sky is drawn by the physical sky's own fragment.
class SkyBackground : public LibraryFragment<SkyBackground> {
public:
    static constexpr const wchar_t* kName = L"VE_SkyBackgroundGraph";
    SkyBackground() { Out(L"output", kTarget); }
    // Hands the target on untouched, so whatever is connected to the output still receives the
    // picture.
    bool Run(ScriptInterpreter*) override {
        Output(0)->AsTarget(Input(mFinal)->AsTarget());
        return true;
    }

private:
    const int mFinal = In(L"final", kTarget);
};

} // namespace

// Makes the classes above known to the factory, which can then create them by name for the library
// file. A new fragment class needs a line here to be found. FragmentManager::LoadLibrary calls
// this once, before it reads a file.
void AddFrameFragments(ClassFactory& factory) {
    CopyRegion::Register(factory);
    ClearFragment::Register(factory);
    PipelineRenderer::Register(factory);
    DepthStencil::Register(factory);
    Evaluate::Register(factory);
    IntersectionEdgesValidity::Register(factory);
    ToneMapping::Register(factory);
    Gradient::Register(factory);
    BackgroundImage::Register(factory);
    PhysicalSky::Register(factory);
    HighlightPass::Register(factory);
    // One template gives two classes, which differ in their registered name and in the name of the
    // camera input.
    ShadowMap<kSharpShadow>::Register(factory);
    ShadowMap<kSoftShadow>::Register(factory);
    CopiedPicture::Register(factory);
    StyleIDPass::Register(factory);
    StyleCompositePass::Register(factory);
    SkyBackground::Register(factory);
}

} // namespace VYR::Graphics
