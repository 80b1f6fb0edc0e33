/*
 * Translates the edge settings of an attribute context into what the renderer's edge styles take.
 * One function gives the flags that tell which effects are wanted, the parameter table is filled
 * with a value for each parameter of the effects that are on, and the last function copies those
 * values to the inputs of a style graph. The table's constructor and the copying test the same
 * context and request, so both should be given the same ones.
 */
#include "rendernodes/styles/GsEdgeEffects.h"

#include "common/GsGlobals.h"
#include "common/GsNames.h"
#include "host/Spanlet.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/TextureInstance.h"
#include "render/lines/StyleGraph.h"
#include "rendernodes/GsAttributeContext.h"

#include <algorithm>

using namespace VYR::Devices;
using GsVisualEffect2::EdgeEffect;
using VYR::Objects::AutoPtr;
using VYR::Objects::Intern;
using VYR::Objects::UString;

uint32_t edgeEffectFlags(const GsAttributeContext& context, uint32_t request) {
    constexpr int kEffectLevel = 30;
    uint32_t flags = 0;
    // Only these four effects depend on the feature level; line weight, linetype and antialiasing
    // are flagged whatever the device can do.
    if (context.hasEdgeModifiers() && Spanlet::global()->config()->hardwareInfo.featureLevel >= kEffectLevel)
        flags = (context.edgeModifier1() ? kJitter : 0u) | (context.edgeModifierByte() ? kLineExtension : 0u) |
                (context.edgeModifier8() ? kSausage : 0u) | (context.edgeModifier4() ? kWiggle : 0u);
    if (showsLineWeight(context))
        flags |= kShowsLineWeight;
    if (context.hasLinePattern())
        flags |= kHasEdgeLinetype;
    if (request & kWantsAntialiasing)
        flags |= kAntialiased;
    // Takes away line extension alone, and does so last, whatever the context says.
    return request & kWantsNoLineExtension ? flags & ~uint32_t(kLineExtension) : flags;
}

bool showsLineWeight(const GsAttributeContext& context) {
    // Pens, when there are any, decide alone: one with a width above 0 is enough. Without pens the
    // line weight must be more than one pixel, so a weight of exactly 1 doesn't count.
    return context.pens().empty() ? context.hasLineWeight() && context.lineWeightPixels() > 1
                                  : std::ranges::any_of(context.pens(), [](const auto& pen) { return pen.width > 0; });
}

namespace GsVisualEffect2 {

// Effects that are off get no values here, so their parameters must not be copied from this table.
GsEdgeEffectParameterTable::GsEdgeEffectParameterTable(GsAttributeContext& context, uint32_t request) {
    const auto setInt = [this](EdgeEffect effect, const wchar_t* name, int value) {
        effectParameter(effect, Intern(name), kInt)->AsInt(value);
        parameterChanged(effect);
    };
    const auto setFloat = [this](EdgeEffect effect, const wchar_t* name, float value) {
        setEffectFloat(effect, Intern(name), value);
    };
    if (context.edgeModifier1()) {
        // Level 0 still gives one stroke: count 1 and delta 2. Level 2 gives count 3 and delta 6.
        const uint32_t level = context.edgeModifierAmountA();
        setInt(EdgeEffect::Jitter, L"JitterFragment_count", int(level + 1));
        setFloat(EdgeEffect::Jitter, L"JitterFragment_delta", 2.0f * float(level + 1));
        setInt(EdgeEffect::Jitter, L"JitterFragment_seed", 0);
    }
    if (context.edgeModifierByte() && !(request & kWantsNoLineExtension)) {
        // The least and greatest extension are the same, so the length doesn't vary: a value of 10
        // gives 6.5 for both.
        const float length = context.edgeModifierValue() * 0.65f;
        setFloat(EdgeEffect::LineExtension, L"LineExtensionFragment_extMin", length);
        setFloat(EdgeEffect::LineExtension, L"LineExtensionFragment_extMax", length);
        setFloat(EdgeEffect::LineExtension, L"LineExtensionFragment_visLength", 0.5f);
        setFloat(EdgeEffect::LineExtension, L"LineExtensionFragment_curvatureMin", 135);
        setFloat(EdgeEffect::LineExtension, L"LineExtensionFragment_viewCosMin", 45);
    }
    if (context.edgeModifier8()) {
        const std::wstring texture = context.extendedStyleName();
        if (texture.empty())
            return;
        setSausage(context, Intern(texture));
    }
    if (context.edgeModifier4()) {
        // Level 2 gives displacement 8, sketch 4 and both frequencies 0.12. The added 1 keeps the
        // frequencies above 0 at level 0, where the displacements are 0.
        const auto level = float(context.edgeModifierAmountB());
        setFloat(EdgeEffect::Wiggle, L"WiggleFragment_displacement", 4 * level);
        setFloat(EdgeEffect::Wiggle, L"WiggleFragment_sketch", 2 * level);
        setFloat(EdgeEffect::Wiggle, L"WiggleFragment_traceFreq", 0.04f * (level + 1));
        setFloat(EdgeEffect::Wiggle, L"WiggleFragment_sketchFreq", 0.04f * (level + 1));
        setFloat(EdgeEffect::Wiggle, L"WiggleFragment_decay", 20);
        setFloat(EdgeEffect::Wiggle, L"WiggleFragment_lacunarity", 2);
        setFloat(EdgeEffect::Wiggle, L"WiggleFragment_DPI", 120);
        setInt(EdgeEffect::Wiggle, L"WiggleFragment_seed", 18716);
    }
    // Hidden edges and silhouettes are extracted with the same crease angle.
    const double crease = context.visualStyleData().misc().prop13Angle;
    if (context.showsHiddenEdges())
        setExtraction(EdgeEffect::EdgeExtraction, crease);
    if (context.hasSilhouettes())
        setExtraction(EdgeEffect::SilhouetteExtraction, crease);
}

// Sets either all parameters of the effect or none: without a device or a texture of that name it
// leaves before the first one.
void GsEdgeEffectParameterTable::setSausage(GsAttributeContext& context, const UString* name) {
    AVirtualDevice* device = GsGlobals::get().virtualDevice;
    const AutoPtr<ASimpleTexture> texture = device ? AcquireTexture(device, name->Text().c_str()) : nullptr;
    if (!texture)
        return;
    // The parameter takes an instance, not the texture itself, so one is made around it.
    const AutoPtr<TextureInstance> instance = new TextureInstance(texture.Get());
    effectParameter(EdgeEffect::Sausage, GsName::SausageFragment_texture, kTexture)->AsTexture(instance.Get());
    effectParameter(EdgeEffect::Sausage, GsName::SausageFragment_isNDCPoint, kBool)->AsBool(false);
    const GsRgb color = context.edgeColor();
    effectParameter(EdgeEffect::Sausage, GsName::SausageFragment_strokeColor, kFloat3)
        ->AsFloat3({color[0], color[1], color[2]});
    // The stroke width is converted by kBrushUnit before it goes to the fragment, while the
    // opacity is passed on as it is.
    setEffectFloat(EdgeEffect::Sausage, GsName::SausageFragment_lineWeight, context.texturedStrokeWidth() * kBrushUnit);
    setEffectFloat(EdgeEffect::Sausage, GsName::SausageFragment_strokeOpacity, context.edgeStyleScale());
}

// Everything but the crease angle is fixed, so the effects set through here differ only in what
// the caller passes. Contours and hanging edges are asked for, feature edges and clipping are not.
void GsEdgeEffectParameterTable::setExtraction(EdgeEffect effect, double creaseAngle) {
    const auto setBool = [&](const wchar_t* name, bool value) {
        effectParameter(effect, Intern(name), kBool)->AsBool(value);
    };
    setBool(L"GetEdgeFragment_getFeatureEdges", false);
    setBool(L"GetEdgeFragment_getContours", true);
    setBool(L"GetEdgeFragment_includeHangingEdges", true);
    setBool(L"GetEdgeFragment_doClipping", false);
    setEffectFloat(effect, GsName::GetEdgeFragment_creaseAngle, float(creaseAngle));
    setEffectFloat(effect, GsName::GetEdgeFragment_shadingNormalAngle, 29);
    setEffectFloat(effect, GsName::GetEdgeFragment_contourDepthBias, 0);
}

} // namespace GsVisualEffect2

void applyEdgeEffectParameters(GsVisualEffect2::GsEdgeEffectParameterTable& table, VYR::Graphics::StyleGraph* graph,
                               const GsAttributeContext& context, uint32_t request) {
    if (!graph)
        return;
    // These conditions repeat those in the table's constructor and have to change along with them:
    // an effect switched on only here would copy parameters that were not set.
    const std::pair<EdgeEffect, bool> effects[] = {
        {EdgeEffect::Jitter, context.edgeModifier1()},
        {EdgeEffect::LineExtension, context.edgeModifierByte() && !(request & kWantsNoLineExtension)},
        {EdgeEffect::Sausage, context.edgeModifier8()},
        {EdgeEffect::Wiggle, context.edgeModifier4()},
        {EdgeEffect::EdgeExtraction, context.showsHiddenEdges()},
    };
    // Inputs of effects that are off keep the values the graph already has.
    for (const auto& [effect, isOn] : effects)
        if (isOn)
            table.copyEffectParameters(effect, *graph->Inputs());
}
