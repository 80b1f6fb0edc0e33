/*
 * Turns the backgrounds a host can set into a look for the scene style of the view, together with
 * the light they throw on the scene. create() picks the class by drawable type; draw() then calls
 * show() for the look and colour, and passes on light and surroundings. Most of the work is in the
 * look() methods, which fit an image to the viewport or place the horizon and ground bands from
 * the camera. Without a draw view nothing is set.
 */
#include "shading/GsBackground.h"

#include "common/GsHostColors.h"
#include "frame/GsDrawView.h"
#include "host/ZxGiEnums.h"
#include "images/GsImageFiles.h"
#include "imaging/ImageServices.h"
#include "scene/GsDeviceState.h"
#include "scene/GsRenderPass.h"
#include "scene/GsViewState.h"
#include "scene/state/GsColorResolution.h"
#include "windows/SystemServices.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <utility>

namespace {

/// Of the viewport as it lies on a sheet that may be turned.
std::array<int32_t, 2> sizeOnSheet(const GsViewState& view) {
    const ZxGsDCRect& rect = view.viewport().rect.value;
    // The edges are inclusive: left 0 and right 799 make 800 columns.
    std::array<int32_t, 2> size{rect.right - rect.left + 1, rect.top - rect.bottom + 1};
    // One or three quarter turns on a plot exchange width and height; a half turn doesn't.
    if (const GsDisplayState& output = view.renderPass().displayState;
        output.isPlotting() && (output.quarterTurns == 1 || output.quarterTurns == 3))
        std::swap(size[0], size[1]);
    return size;
}

uint32_t part(uint32_t color, int shift) { return color >> shift & 0xFF; }

uint32_t mix(uint32_t a, float weightA, uint32_t b, float weightB) {
    // The result is always opaque, whatever the alpha of the two colours.
    uint32_t color = 0xFF000000;
    for (int shift : {0, 8, 16}) {
        const float sum = float(part(a, shift)) / 255 * weightA + float(part(b, shift)) / 255 * weightB;
        // The clamp keeps weights that add up to more than 1 from spilling into the next channel.
        // Scaling by 255.99 and cutting off gives 255 for 1.0 and 127 for 0.5.
        color |= uint32_t(std::clamp(sum, 0.0f, 1.0f) * 255.99f) << shift;
    }
    return color;
}

void showLook(GsViewState& view, const GsBackgroundLook& look, uint32_t color) {
    if (GsDrawView* drawView = view.drawView())
        drawView->sceneStyle().setBackground(
            look, {float(part(color, 16)) / 255, float(part(color, 8)) / 255, float(part(color, 0)) / 255, 1.0f});
}

/// What a background lights the scene with, drawn and traced.
void shineWith(GsViewState& view, VYR::Devices::LightInstance* light,
               const GsBackgroundLooks::Surroundings& surroundings) {
    GsDrawView* drawView = view.drawView();
    if (!drawView)
        return;
    drawView->lighting().setEnvironmentLight(light);
    drawView->sceneStyle().edit([&](GsDrawSceneStyle::Data& data) { data.surroundings = surroundings; });
}

} // namespace

GsPtr<GsBackground> GsBackground::create(uint32_t drawableType) {
    switch (drawableType) {
    case kSolidBackground:
        return new GsBackgroundSolid;
    case kGradientBackground:
        return new GsBackgroundGradient;
    case kImageBackground:
        return new GsBackgroundImage;
    case kGroundPlaneBackground:
        return new GsBackgroundGroundPlane;
    case kSkyBackground:
        return new GsBackgroundSky;
    case kImageBasedLightBackground:
        return new GsBackgroundIBL2;
    default:
        // Callers have to expect null for a type that isn't listed.
        return nullptr;
    }
}

uint32_t GsBackground::backgroundColor(const GsViewState& view) const {
    // Opaque black when the view has no device state.
    return 0xFF000000 | (view.deviceState() ? view.deviceState()->backgroundColor() : 0);
}

void GsBackground::draw(GsViewState& view) {
    show(view);
    shineWith(view, light(), surroundings());
}

void GsBackground::show(GsViewState& view) { showLook(view, look(view), backgroundColor(view)); }

void GsBackgroundSolid::drawColor(GsViewState& view, uint32_t color) {
    showLook(view, GsBackgroundLooks::Solid(), color);
    // Replaces the light and surroundings that an earlier background may have set.
    shineWith(view, nullptr, {});
}

uint32_t GsBackgroundGradient::backgroundColor(const GsViewState&) const {
    // One colour to stand for the whole gradient: the middle one if there is a middle band,
    // otherwise equal parts of top and bottom.
    return height > 0 ? middle : mix(top, 0.5f, bottom, 0.5f);
}

GsBackgroundLook GsBackgroundGradient::look(GsViewState&) const {
    return GsBackgroundLooks::Gradient{top, middle, bottom, rotation, height};
}

void GsBackgroundImage::setImageFile(const wchar_t* path) {
    std::error_code error;
    // The overload with an error code doesn't throw for a path that can't be examined; it answers
    // false. Null and empty paths are sorted out before. After a failure m_file may still hold an
    // earlier path, but look() goes by m_isLoaded and shows a plain colour.
    m_isLoaded = path && *path && std::filesystem::exists(windows::toPath(path), error);
    if (!m_isLoaded)
        return;
    m_file = path;
    // A file that can't be read shows as an empty square.
    readImageFile(path, 0x400000, m_width, m_height);
}

GsBackgroundLook GsBackgroundImage::look(GsViewState& view) const {
    if (!m_isLoaded)
        return GsBackgroundLooks::Solid();
    GsBackgroundLooks::Image look{m_file, fitToScreen, keepAspect, tiling, {xOffset, yOffset}, {xScale, yScale}};
    const auto [columns, rows] = sizeOnSheet(view);
    // The host's own offset and scale stand unless the image is to fit. An empty viewport is left
    // out as its size is a divisor below.
    if (!fitToScreen || columns <= 0 || rows <= 0)
        return look;
    const float width = float(columns), height = float(rows), w = float(m_width), h = float(m_height);
    if (!keepAspect) {
        // Each direction is stretched by itself: an image of 400 x 200 in a view of 800 x 600 gets
        // the scale {2, 3}.
        look.scale = {width / w, height / h};
    } else if (w / h > width / height) {
        // The image is wider in shape than the view, so its height fills the view and the sides
        // stand over. At 400 x 200 in 800 x 600 it would be 1200 wide, and the offset is the share
        // that doesn't fit, 400 / 1200 = 1/3.
        const float whole = height / h * w;
        look.offset = {std::max((whole - width) / whole, 0.0f), 0};
    } else {
        // The same with the directions exchanged: 400 x 400 in 800 x 600 would be 800 high, and
        // the offset is 200 / 800 = 0.25.
        const float whole = width / w * h;
        look.offset = {0, std::max((whole - height) / whole, 0.0f)};
    }
    return look;
}

GsBackgroundLook GsBackgroundGroundPlane::look(GsViewState& view) const {
    GsBackgroundLooks::GroundPlane look;
    const int32_t height = sizeOnSheet(view)[1];
    const GsViewCamera& camera = view.parameters().camera;
    // Towards the eye. A mirrored camera stands behind the target, and its right is the eye's left.
    const double way = view.parameters().mirrorMode == 1 ? 1 : -1;
    const ZxGeVector3d back = camera.sightDirection() * way, sideways = camera.sideDirection() * way;

    // What the upper and the lower corners look at.
    const double distance = camera.distance();
    // Height of a corner's line of sight as a number from -1, straight down, to 1, straight up.
    // The vector "back" points at the eye, so it is subtracted to look into the scene.
    const auto cornerHeight = [&](double up, double side) {
        const ZxGeVector3d ray = camera.upDirection() * (up * camera.fieldHeight / 2) +
                                 sideways * (side * camera.fieldWidth / 2) - back * distance;
        return float(ray.z / std::max(ray.length(), 1e-300));
    };
    const auto cornerColor = [&](float z) {
        // The horizon colour is reached at 0 from both sides. A height of 0.25 takes a quarter of
        // the zenith colour, and -0.25 a quarter of the underground one.
        return z > 0 ? mix(colors[kZenith], z, colors[kSkyHorizon], 1 - z)
                     : mix(colors[kSkyHorizon], 1 + z, colors[kUndergroundHorizon], -z);
    };
    const float upper = cornerHeight(1, 1), lower = cornerHeight(-1, -1);
    // Decided by comparing the two corners, not by the height of the eye. It sets the order of the
    // ground colours below.
    look.cameraBelowGround = upper < lower;
    look.skyTop = cornerColor(upper);
    look.skyBottom = cornerColor(lower);
    // When the view looks upwards, the sky colours are enough and the ground bands keep their
    // defaults. The height is a divisor in place().
    if (back.z < -0.01 || height <= 0)
        return look;

    // The horizon is where the ground's far points lie on the device.
    const ZxGeMatrix3d& toDevice = view.transforms().worldToDevice(view.parameters(), false);
    const auto project = [&](const ZxGePoint3d& p, std::array<double, 2>& out) {
        const auto row = [&](int r) {
            return toDevice(r, 0) * p.x + toDevice(r, 1) * p.y + toDevice(r, 2) * p.z + toDevice(r, 3);
        };
        const double weight = row(3);
        out = {row(0) / weight, row(1) / weight};
        // Tested after the division, so out is usable only when this answers true.
        return std::abs(weight) > 1e-12;
    };
    // The bands are placed by the origin or, once the eye comes near it, by a point of the ground before the eye.
    ZxGePoint3d near;
    // A parallel or nearly vertical view keeps the origin. The level part of the direction is also
    // a divisor below.
    if (const double level = std::hypot(back.x, back.y); camera.isPerspective() && level > 1e-3) {
        const ZxGePoint3d eye = camera.target.value + back * distance;
        const double x = -back.x / level, y = -back.y / level;
        // The first value reaches the ground point ahead that is closest to the origin, the second
        // keeps it well before the eye. For a nearly level view along y from (0, -100, 10), 100
        // beats 40 and the origin is hit; from (0, -10, 10), 40 wins and the point is at y = 30.
        const double reach = std::max(-(eye.x * x + eye.y * y), 4 * std::abs(eye.z) / level);
        near = {eye.x + x * reach, eye.y + y * reach, 0};
    }
    std::array<double, 2> q0, q1, q2;
    // Points this far out on the x and y axes stand for infinity; the line through their images is
    // the horizon.
    if (!project({1e16, 0, 0}, q1) || !project({0, 1e16, 0}, q2) || !project(near, q0))
        return look;
    const double length = std::hypot(q2[0] - q1[0], q2[1] - q1[1]);
    const double dx = (q2[0] - q1[0]) / length, dy = (q2[1] - q1[1]) / length;
    // Written so that a NaN, which arises when both points coincide, returns here as well as an
    // upright horizon, which has no slope.
    if (!(std::abs(dx) >= 1e-12))
        return look;
    const double slope = dy / dx, start = q1[1] - slope * q1[0];
    // Limits the value before cutting it off, so that a horizon far outside the view stays a
    // manageable number.
    const auto whole = [](double value) { return std::trunc(std::clamp(value, -1e9, 1e9)); };
    const double horizon = whole(start);
    // Puts the ground twice as far from the horizon as the near point. With a level horizon at 400
    // and the near point at 300 it is 200, so the quarter lies at 350 and the half at 300, on the
    // near point itself.
    double ground = horizon - 2 * whole(whole(slope * q0[0] + start) - q0[1]);
    const double quarter = whole((ground - horizon) * 0.25 + horizon), half = whole((ground - horizon) * 0.5 + horizon);
    // Moved out to the edge of the view or beyond only after the quarter and the half are taken,
    // which would otherwise shift with it. The 200 of the example becomes 0.
    ground = horizon < ground ? std::max(ground, height - 1.0) : std::min(ground, 0.0);
    const auto place = [&](double y) { return float(std::clamp(y, 0.0, double(height))) / float(height); };
    const float h = place(horizon), q = place(quarter), m = place(half), g = place(ground);

    uint32_t middle = 0xFF000000;
    // Three parts of the near colour and one of the far, channel by channel: 200 and 100 give 175.
    for (int shift : {0, 8, 16})
        middle |= (3 * part(colors[kNear], shift) + part(colors[kFar], shift)) / 4 << shift;
    std::array<float, 3>& p = look.positions;
    if (!look.cameraBelowGround) {
        // In each of the four cases the positions fall from first to last, counted from the
        // opposite edge where the ground lies above the horizon. In a view 600 high the example
        // gives about 0.67, 0.58 and 0.5.
        p = h < g ? std::array{1 - h, 1 - q, 1 - m} : std::array{h, q, m};
        look.ground = {colors[kFar], middle, colors[kNear]};
    } else {
        p = g < h ? std::array{1 - m, 1 - q, 1 - h} : std::array{m, q, h};
        look.ground = {colors[kNear], middle, colors[kFar]};
    }
    p[0] = std::min(p[0], 1.0f);
    // The last position is limited before the middle one, which needs it as its lower bound. The
    // std::max calls keep each lower bound from exceeding the upper one, as std::clamp demands.
    p[2] = std::clamp(p[2], 0.0f, std::max(p[0], 0.0f));
    p[1] = std::clamp(p[1], p[2], std::max(p[0], p[2]));
    // No ground is to be seen when the first position has sunk to 0 or the last has risen to 1.
    look.groundVisible = !(p[0] < 1e-12f || 1 - p[2] < 1e-12f);
    return look;
}

GsBackgroundLook GsBackgroundSky::look(GsViewState& view) const {
    // Colours are resolved against this view, so the look has to be made anew for each view.
    const auto resolved = [&](const ZxCmColor& color) {
        GsColorValue value;
        convertCmColor(value, color);
        return resolveColor(view, value);
    };
    GsBackgroundLooks::Sky look;
    look.multiplier = float(sky.multiplier);
    look.haze = float(sky.haze);
    look.saturation = float(sky.saturation);
    look.horizonHeight = float(sky.horizonHeight);
    look.horizonBlur = float(sky.horizonBlur);
    look.groundColor = resolved(sky.groundColor);
    look.nightColor = resolved(sky.nightColor);
    look.sunDirection = {sky.sunDirection.x, sky.sunDirection.y, sky.sunDirection.z};
    look.sunDiskIntensity = float(sky.sunDiskIntensity);
    look.sunDiskScale = float(sky.sunDiskScale);
    look.sunGlowIntensity = float(sky.sunGlowIntensity);
    look.illumination = sky.illumination;
    return look;
}

GsBackgroundIBL2::GsBackgroundIBL2() {
    // As from a bright sky.
    VYR::Devices::BasicLightValues values;
    values.Color = values.SpecularColor = {0.5f, 0.5f, 0.5f};
    m_light = new VYR::Devices::LightInstance(values);
}

uint32_t GsBackgroundIBL2::backgroundColor(const GsViewState& view) const {
    // Answers with the colour of the background that is actually shown.
    return secondaryBackground ? secondaryBackground->backgroundColor(view) : GsBackground::backgroundColor(view);
}

void GsBackgroundIBL2::show(GsViewState& view) {
    if (secondaryBackground)
        secondaryBackground->show(view);
    else
        GsBackground::show(view);
}
