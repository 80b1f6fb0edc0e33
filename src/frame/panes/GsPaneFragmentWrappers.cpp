/*
 * Turns the state of a frame into parameters of the fragment that draws a pane. setupParameters
 * first lets the active wrapper set its values and then calls the pane's own applyToPane, whose
 * answer it returns. The overlay panes set few values and an agent chain; highlight and rollover
 * share one look and may take overrides from a file. The main pane does the most: ground planes,
 * clear region, a background branch and the contrast region, but only for its primary graph and
 * outside an interactive render.
 */
#include "frame/panes/GsPaneFragmentWrappers.h"

#include "common/GsNames.h"
#include "frame/GsDrawDevice.h"
#include "frame/GsDrawLighting.h"
#include "frame/GsDrawSceneStyle.h"
#include "frame/GsDrawView.h"
#include "frame/GsFrameOptions.h"
#include "frame/agents/GsAgentChains.h"
#include "frame/fragments/FragmentParameters.h"
#include "frame/panes/GsExposureParameters.h"
#include "frame/panes/GsPaneContext.h"
#include "host/Spanlet.h"
#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/effects/Lights.h"
#include "render/fragments/AFragment.h"
#include "render/fragments/ScriptInterpreter.h"
#include "render/scene/GroupNode.h"
#include "windows/SystemServices.h"
#include "worlds/GsObjectManager.h"
#include "worlds/GsWorldTypes.h"

#include <algorithm>
#include <fstream>
#include <sstream>

using namespace VYR::Devices;

namespace {
// Both are the same blue, about 48, 116, 251 of 255, since 0.1882 * 255 is 48; they differ only in
// alpha, a half against a quarter.
constexpr float4 kStrongColor = {0.1882f, 0.455f, 0.9843f, 0.5f};
constexpr float4 kWeakColor = {0.1882f, 0.455f, 0.9843f, 0.25f};

/// Short forms: the fragment's setters by kind.
struct Values {
    AFragment& fragment;
    void flag(const UString* name, bool value) { setFragmentParameterBool(fragment, name, value); }
    void number(const UString* name, int value) { setFragmentParameterInt(fragment, name, value); }
    void real(const UString* name, float value) { setFragmentParameterFloat(fragment, name, value); }
    void pair(const UString* name, const float2& value) { setFragmentParameterFloat2(fragment, name, value); }
    void color(const UString* name, const float4& value) { setFragmentParameterFloat4(fragment, name, value); }
    /// Of 0xRRGGBB.
    void rgb(const UString* name, uint32_t value) {
        // The shift binds tighter than the mask. For 0xFF8000 the parts are 255, 128 and 0, giving
        // 1, 0.502 and 0; alpha is fixed at 1 and bits above the lowest 24 are ignored.
        const auto part = [&](int shift) { return float(value >> shift & 0xFF) / 255.0f; };
        color(name, {part(16), part(8), part(0), 1.0f});
    }
};

float4 toFloat4(const std::array<float, 4>& color) { return {color[0], color[1], color[2], color[3]}; }

// Decides for the marked looks and the symbols alike whether occluded things are left out. A view
// with draw order never hides, whatever the configuration says.
bool hidesOccluded(const GsPaneContext& context) {
    return Spanlet::global()->config()->occlusion && !context.view->isDrawOrder();
}

/// Groups stay hidden until they are found to be seen, which nobody looks for any more.
void showGroups(VYR::Graphics::IWorld* world) {
    // A null world gives no iterator and the loop ends at once; the recursion relies on this for
    // groups without a world.
    const VYR::Graphics::IteratorPtr nodes = world ? world->GetIterator(VYR::Graphics::AllNodes) : nullptr;
    while (VYR::Graphics::ARenderNode* node = nodes ? nodes->Next() : nullptr)
        if (auto* group = InterfaceOf<VYR::Graphics::GroupNode>(node)) {
            group->mFlags &= ~uint32_t(VYR::Graphics::NotDrawn);
            showGroups(group->World());
        }
}

/// A look to try out, from a file: switches, then colours, then numbers, each group ended by a name with a tilde.
void readOverrides(AFragment& fragment, const wchar_t* path) {
    // Without the option the file isn't even opened, and a missing file leaves the look set before
    // as it is.
    if (!frameOptions.highlightEdit)
        return;
    std::ifstream file(windows::toPath(path));
    if (!file)
        return;
    constexpr size_t kLongestName = 79;
    // Reads up to 100 lines from where the last section stopped. A section also ends at a tilde, a
    // blank line, a name longer than 79 characters or a value that can't be read, and that line is
    // used up. Switches "a 1", "b 0" and "~" thus set two flags, and the next line is the first
    // colour.
    const auto section = [&](auto set) {
        std::string line;
        for (int i = 0; i < 100 && std::getline(file, line); ++i) {
            std::istringstream words(line);
            // The classic locale makes the point the decimal separator, whatever the system's
            // language.
            words.imbue(std::locale::classic());
            std::string name;
            if (!(words >> name) || name[0] == '~' || name.size() > kLongestName ||
                !set(Intern(std::wstring(name.begin(), name.end())), words))
                return;
        }
    };
    Values values{fragment};
    section([&](const UString* name, std::istream& words) {
        int number = 0;
        if (!(words >> number))
            return false;
        values.flag(name, number != 0);
        return true;
    });
    section([&](const UString* name, std::istream& words) {
        float4 color;
        if (!(words >> color.x >> color.y >> color.z >> color.w))
            return false;
        values.color(name, color);
        return true;
    });
    section([&](const UString* name, std::istream& words) {
        int number = 0;
        if (!(words >> number))
            return false;
        values.number(name, number);
        return true;
    });
}

/// What highlighted entities and those under the cursor have in common.
void setMarkedLook(Values& values, const GsPaneContext& context) {
    const bool hides = hidesOccluded(context);
    values.number(GsName::clearFlag, 0);
    values.flag(GsName::useLines, true);
    values.flag(GsName::useHiddenLines, false);
    values.flag(GsName::useBase, true);
    values.flag(GsName::useGlow, false);
    values.flag(GsName::lineGeometryOnTop, !(context.view->visualStyle().misc().flags & 0x8));
    // This and the next are opposites: either hidden faces are drawn or occluded parts are left
    // out.
    values.flag(GsName::drawHiddenFace, !hides);
    values.flag(GsName::hideOccluded, hides);
    values.flag(GsName::EnableTextNPR, true);
    values.number(GsName::haloWidth, 1);
    values.number(GsName::linesWidth, 1);
}
} // namespace

// The pane's own values come second, so they win over what the active wrapper set for the same
// parameter. The answer is that of applyToPane alone.
bool GsPaneFragmentWrapper::setupParameters(GsPaneContext& context) {
    active().setupParameters(context);
    return applyToPane(context);
}
bool GsPaneFragmentWrapper::afterRender(GsPaneContext& context) { return active().afterRender(context); }

// Compares the pointers, not the text, to save setting the string at each frame. A caller must
// therefore not refill a buffer in place, as the change would go unnoticed.
void GsPaneFragmentWrapper::setAgents(const wchar_t* chain) {
    if (std::exchange(m_agents, chain) != chain)
        setFragmentParameterString(*fragment(), GsName::drawAgents, chain);
}

bool GsSpritePaneFragmentWrapper::applyToPane(GsPaneContext& context) {
    setFragmentParameterInt(*fragment(), GsName::clearFlag, 0);
    setAgents(agentChain(context.interactiveRender ? GsAgentChain::kSpritePaneFaces : GsAgentChain::kSpritePane,
                         context.view->isDrawOrder()));
    return true;
}

bool GsLegacyHighlightPaneFragmentWrapper::applyToPane(GsPaneContext& context) {
    setFragmentParameterInt(*fragment(), GsName::clearFlag, 0);
    if (!context.view->isDrawOrder())
        setAgents(agentChain(GsAgentChain::kLegacyHighlightPane, false));
    return true;
}

bool GsDirectPaneFragmentWrapper::applyToPane(GsPaneContext& context) {
    setFragmentParameterInt(*fragment(), GsName::clearFlag, 0);
    setAgents(agentChain(GsAgentChain::kDirectPane, context.view->isDrawOrder()));
    return true;
}

bool GsSymbolsPaneFragmentWrapper::applyToPane(GsPaneContext& context) {
    setFragmentParameterInt(*fragment(), GsName::clearFlag, 0);
    const bool hides = hidesOccluded(context);
    // True only in the frame where hiding goes from on to off. Groups hidden until then would stay
    // so, hence they are shown once; while hiding stays on or stays off, nothing is walked.
    if (std::exchange(m_hides, hides) && !hides)
        if (const GsObjectManager* symbols = context.view->objectManager(GsWorldType::DirectTopMostSymbols))
            showGroups(symbols->world());
    setFragmentParameterBool(*fragment(), GsName::cullingObj, hides);
    setAgents(agentChain(GsAgentChain::kSymbolsPane, context.view->isDrawOrder()));
    return true;
}

bool GsContrastPaneFragmentWrapper::applyToPane(GsPaneContext& context) {
    setFragmentParameterInt(*fragment(), GsName::clearFlag, 0);
    setAgents(agentChain(GsAgentChain::kContrastPane, context.view->isDrawOrder()));
    return true;
}

// The shared look comes first, then the colours, and the file last so that its values win over
// both.
bool GsHighlightPaneFragmentWrapper::applyToPane(GsPaneContext& context) {
    Values values{*fragment()};
    setMarkedLook(values, context);
    values.flag(GsName::useHalo, true);
    values.color(GsName::lineColor, kStrongColor);
    values.color(GsName::baseColor, kWeakColor);
    values.color(GsName::backFaceColor, kWeakColor);
    values.color(GsName::haloColor, kStrongColor);
    readOverrides(values.fragment, L"c:\\highlightparam.ini");
    return true;
}

// Differs from the highlight in marking vertices, in taking its colour from the view and in using
// the strong form for vertices only. It leaves useHalo alone.
bool GsRolloverPaneFragmentWrapper::applyToPane(GsPaneContext& context) {
    Values values{*fragment()};
    setMarkedLook(values, context);
    values.flag(GsName::useVertices, true);
    values.number(GsName::verticesSize, 5);
    // The colour that stands out from the background.
    const uint32_t foreground = context.view->foregroundColor();
    const auto part = [&](int shift) { return float(foreground >> shift & 0xFF) / 255.0f; };
    const float4 strong(part(16), part(8), part(0), 0.5f), weak(strong.x, strong.y, strong.z, 0.25f);
    values.color(GsName::vertexColor, strong);
    values.color(GsName::lineColor, weak);
    values.color(GsName::baseColor, weak);
    values.color(GsName::backFaceColor, weak);
    values.color(GsName::haloColor, weak);
    readOverrides(values.fragment, L"c:\\rolloverparam.ini");
    return true;
}

namespace {
using SceneData = GsDrawSceneStyle::Data;

/// The ground: a plane that mirrors the scene, and one that receives its shadow.
void setGround(Values& values, const SceneData& scene, const GsVisualStyleProps& style, bool shadowsOn) {
    const GsReflectionLook& look = reflectionLook;
    constexpr float kRadius = 10000.0f;
    if (InParameter* offset = values.fragment.Input(GsName::ReflectionPlaneOffset))
        offset->AsDouble(scene.reflectionPlaneOffset);
    values.real(GsName::ReflectionPlaneRadius, kRadius);
    values.flag(GsName::ReflectionPlaneIsEnabled, scene.reflection);
    values.flag(GsName::EnableReflection, scene.reflection);
    setFragmentParameterFloat3(values.fragment, GsName::PlanarReflectionColor, look.color);
    values.real(GsName::PlanarReflectionSaturation, look.saturation);
    values.number(GsName::PlanarReflectionIntensityType, look.intensityMode);
    values.pair(GsName::PlanarReflectionIntensity, look.intensity);
    values.number(GsName::PlanarReflectionBlurType, look.blurMode);
    if (InParameter* blur = values.fragment.Input(GsName::PlanarReflectionBlurAmount))
        blur->AsInt2(look.blurAmount);
    values.flag(GsName::PlanarReflectionDistanceEnabled,
                look.intensityMode == GsReflectionLook::kDistance || look.blurMode == GsReflectionLook::kDistance);
    values.pair(GsName::PlanarReflectionDistanceRange, look.range);

    const float offset = scene.shadowPlaneOffset;
    // Offsets below 1e-9, negative ones included, are raised by 0.01: 0 becomes 0.01 and -1
    // becomes -0.99, while 0.5 stays.
    values.real(GsName::ShadowPlaneOffset, offset < 1e-9f ? offset + 0.01f : offset);
    values.real(GsName::ShadowPlaneRadius, kRadius);
    values.flag(GsName::ShadowPlaneIsEnabled, shadowsOn);
    if (shadowsOn) {
        // Mixes the scene's background with a dark grey. At t = 0.3 the background counts 0.7 and
        // the shade is 0.2 * 0.3 = 0.06, so a channel of 0.5 becomes 0.41. At 0 or 1 the
        // background drops out and the plane is a plain grey of 0.2.
        const float t = std::clamp(float(style.misc().prop26Value), 0.0f, 1.0f);
        const float background = t > 0 && t < 1 ? 1 - t : 0, shade = 0.2f * (background > 0 ? t : 1);
        const std::array<float, 4>& color = scene.backgroundColor;
        values.color(GsName::GroundPlaneColor, {background * color[0] + shade, background * color[1] + shade,
                                                background * color[2] + shade, 1.0f});
    }
}

/// Chooses one of the background branches of the scene graph and gives it its values.
struct SetBackground {
    // A visitor for the scene's background: each overload chooses its branch and fills in that
    // branch's values. It holds references, so it must not outlive the applyToPane call that makes
    // it.
    Values values;
    const SceneData& scene;
    const GsPaneContext& context;

    // The index must match the branches of the graph: 1 solid, 2 gradient, 3 image, 4 sky alone, 5
    // sky with ground, 6 physical sky. The background is captured unless the caller says
    // otherwise.
    void choose(int index, bool capture = true) {
        values.number(GsName::evaluateIndex, index);
        values.flag(GsName::enableBackgroundCapture, capture);
    }
    void operator()(std::monostate) {}
    // The colour itself is backgroundColor, which applyToPane sets beforehand. This look is
    // captured only while tone mapping is on.
    void operator()(const GsBackgroundLooks::Solid&) { choose(1, scene.toneMapping); }
    void operator()(const GsBackgroundLooks::Gradient& look) {
        choose(2);
        values.rgb(GsName::gradientColorTop, look.top);
        values.rgb(GsName::gradientColorMiddle, look.middle);
        values.rgb(GsName::gradientColorBottom, look.bottom);
        values.real(GsName::gradientMiddleTopPosition, 0.9f);
        values.real(GsName::gradientMiddlePosition, 0.5f);
        values.real(GsName::gradientMiddleBottomPosition, 0.15f);
        // The turn is given the other way round: 90 becomes 270, and 0 becomes 360.
        values.real(GsName::gradientRotationDegree, float(360.0 - look.rotation));
        values.flag(GsName::gradientUseTwoColors, !(look.height > 0));
    }
    void operator()(const GsBackgroundLooks::Image& look) {
        choose(3);
        setFragmentParameterString(values.fragment, GsName::backgroundImagePath, look.file);
        values.flag(GsName::backgroundImageFitToScreen, look.fitToScreen);
        values.flag(GsName::backgroundImageFixedAspectRatio, look.keepAspect);
        values.flag(GsName::backgroundImageUseTiling, look.tiling);
        values.pair(GsName::backgroundImageOffset, look.offset);
        values.pair(GsName::backgroundImageScale, look.scale);
    }
    void operator()(const GsBackgroundLooks::GroundPlane& look) {
        // With the ground out of sight only the sky is drawn, as a gradient of two colours whose
        // stops lie at 1 and 0.
        if (!look.groundVisible) {
            choose(4);
            values.rgb(GsName::GroundPlaneSky_gradientColorTop, look.skyTop);
            values.rgb(GsName::GroundPlaneSky_gradientColorBottom, look.skyBottom);
            values.real(GsName::GroundPlaneSky_gradientMiddleTopPosition, 1.0f);
            values.real(GsName::GroundPlaneSky_gradientMiddleBottomPosition, 0.0f);
            values.flag(GsName::GroundPlaneSky_gradientUseTwoColors, true);
            return;
        }
        choose(5);
        values.rgb(GsName::GroundPlaneSky1_gradientColorTop, look.skyTop);
        values.rgb(GsName::GroundPlaneSky1_gradientColorBottom, look.skyBottom);
        values.real(GsName::GroundPlaneSky1_gradientMiddleTopPosition, 1.0f);
        values.real(GsName::GroundPlaneSky1_gradientMiddleBottomPosition, 0.0f);
        values.flag(GsName::GroundPlaneSky1_gradientUseTwoColors, true);
        // The ground is a gradient of three colours within region(). Its stops come in the order
        // top, middle, bottom, and the ground array is read in the same order.
        const auto [top, middle, bottom] = look.stops();
        values.color(GsName::GroundPlaneGround_viewport, look.region());
        values.real(GsName::GroundPlaneGround_gradientMiddleTopPosition, top);
        values.real(GsName::GroundPlaneGround_gradientMiddlePosition, middle);
        values.real(GsName::GroundPlaneGround_gradientMiddleBottomPosition, bottom);
        values.rgb(GsName::GroundPlaneGround_gradientColorTop, look.ground[0]);
        values.rgb(GsName::GroundPlaneGround_gradientColorMiddle, look.ground[1]);
        values.rgb(GsName::GroundPlaneGround_gradientColorBottom, look.ground[2]);
        values.flag(GsName::GroundPlaneGround_gradientUseTwoColors, false);
    }
    void operator()(const GsBackgroundLooks::Sky& look) {
        choose(6);
        values.real(GsName::physicalSkyMultiplier, look.multiplier);
        values.real(GsName::physicalSkyHaze, look.haze);
        values.real(GsName::physicalSkyRedBlueShift, look.redBlueShift);
        values.real(GsName::physicalSkySaturation, look.saturation);
        values.real(GsName::physicalSkyHorizonHeight, look.horizonHeight);
        values.real(GsName::physicalSkyHorizonBlur, look.horizonBlur);
        values.rgb(GsName::physicalSkyGroundColor, look.groundColor);
        values.rgb(GsName::physicalSkyNightColor, look.nightColor);
        setFragmentParameterFloat3(values.fragment, GsName::physicalSkySunDirection, float3(look.sunDirection));
        values.real(GsName::physicalSkySunDiskIntensity, look.sunDiskIntensity);
        values.real(GsName::physicalSkySunDiskScale, look.sunDiskScale);
        values.real(GsName::physicalSkySunGlowIntensity, look.sunGlowIntensity);
        values.flag(GsName::physicalSkyYIsUp, look.yIsUp);
        values.flag(GsName::physicalSkyOn, true);
        setExposureParameters(values.fragment, scene.exposure, context.paneColor.Get());
        values.flag(GsName::active, true);
    }
};
} // namespace

// Three cases: the secondary graph gets a clear flag of 0, the interactive render one of 7 and
// nothing else, and the primary graph the whole set up of the scene. False comes back only in the
// last case, when the scene has no background.
bool GsMainPaneFragmentWrapper::applyToPane(GsPaneContext& context) {
    static const UString* const showEdges = Intern(L"intersectionEdgesShowEdges");
    GsDrawView& view = *context.view;
    Values values{*fragment()};
    if (!m_usePrimary) {
        values.number(GsName::clearFlag, 0);
    } else if (context.interactiveRender) {
        values.number(GsName::clearFlag, 7);
    } else {
        const SceneData& scene = view.sceneStyle().current();
        values.flag(GsName::useHDR, scene.highDynamicRange);
        if (scene.reflection || scene.shadowMode == GsDrawSceneStyle::kGroundShadow)
            setGround(values, scene, view.visualStyle(),
                      scene.shadowMode == GsDrawSceneStyle::kGroundShadow && view.lighting().hasShadowMaps());
        // Nothing below runs then, so clear region, colours and clear flag aren't renewed; the
        // values set above stay.
        if (std::holds_alternative<std::monostate>(scene.background))
            return false;

        AVirtualDevice& device = *context.interpreter->DrawContext()->VirtualDevice();
        // The clear region is the drawn part of the target in fractions. In a target of 800 by 600
        // a part from (400.5, 0.5) to (800.5, 600.5) gives 0.5, 0, 1, 1. A part as large as the
        // target gives 0, 0, 1, 1, and so does an empty target, which keeps the division from
        // meeting a zero.
        const SBox2 part = device.SubRectangle(), whole = device.TargetRectangle();
        const float width = whole.maxX - whole.minX, height = whole.maxY - whole.minY;
        float4 region(0, 0, 1, 1);
        if (width > 0 && height > 0 && (part.maxX - part.minX != width || part.maxY - part.minY != height))
            region = {(part.minX - 0.5f) / width, (part.minY - 0.5f) / height, (part.maxX - 0.5f) / width,
                      (part.maxY - 0.5f) / height};
        values.color(GsName::clearRegion, region);
        float4 background = toFloat4(scene.backgroundColor);
        if (view.isTransparent() && context.device) {
            const std::array<float, 3>& clear = context.device->clearColor();
            background = {clear[0], clear[1], clear[2], 1.0f};
        }
        values.color(GsName::backgroundColor, background);
        SetBackground set{values, scene, context};
        // Above feature level 30 the solid branch is used whatever look the scene has, with the
        // colour just set.
        if (Spanlet::global()->config()->hardwareInfo.featureLevel > 30)
            set(GsBackgroundLooks::Solid());
        else
            std::visit(set, scene.background);

        const GsDrawView::FrameColors colors = view.frameColors();
        values.flag(GsName::fillingEnabled, colors.hasContrastRegion);
        values.flag(GsName::invertRegion, true);
        if (colors.hasContrastRegion) {
            values.rgb(GsName::fillingColor, colors.contrastColor);
            // The region is one of the window, the pane's picture begins at the view's corner.
            const float left = context.region[0], top = context.region[1] - 1;
            // With the view's corner at (100, 50) left is 100 and top is 49, so a rectangle corner
            // at (150, 80) is passed as (50, 31).
            if (InParameter* rectangle = values.fragment.Input(GsName::fillingRegion))
                rectangle->AsBox2({float(colors.contrastRect[0]) - left, float(colors.contrastRect[1]) - top,
                                   float(colors.contrastRect[2]) - left, float(colors.contrastRect[3]) - top});
        }
        values.number(GsName::clearFlag, 7);
    }
    // Holds for both graphs. The main pane also asks hasIntersections before it looks for edges,
    // so the two tests have to agree.
    if (!context.interactiveRender) {
        values.flag(GsName::outputTextDepth, true);
        values.flag(showEdges, hasIntersections(view.visualStyle(), view.sceneStyle()));
    }
    return true;
}
