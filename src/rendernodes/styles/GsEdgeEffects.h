#pragma once

#include "render/device/AParameter.h"
#include "render/objects/AutoPtr.h"

#include <map>

class GsAttributeContext;
namespace VYR::Graphics {
class StyleGraph;
}

/// What a style graph does to lines, and so which fragments it has.
enum GsEdgeEffectFlag : uint32_t {
    kJitter = 0x1,        ///< several strokes, each a little beside the line
    kLineExtension = 0x2, ///< lines go on beyond corners
    kSausage = 0x4,       ///< drawn with a textured pen
    kWiggle = 0x8,
    kSketched = 0xF, ///< any of those
    kStaysOnScreen = 0x20,
    kExtractsEdges = 0x40,
    kShowsLineWeight = 0x200,
    kHasEdgeLinetype = 0x400,
    kAntialiased = 0x800,
};

constexpr float kBrushUnit = 16; ///< pixels for each unit of a textured pen's width

/// What a style graph is asked for; its other bits aren't read here.
enum GsEdgeEffectRequest : uint32_t { kWantsAntialiasing = 0x1, kWantsNoLineExtension = 0x40 };

uint32_t edgeEffectFlags(const GsAttributeContext& context, uint32_t request);
/// Lines are drawn wider than one pixel.
bool showsLineWeight(const GsAttributeContext& context);

/// Parameters by effect, on the stack of whoever sets up a graph with them.
template <typename Effect>
class GsParametersTable2 {
public:
    GsParametersTable2() = default;
    GsParametersTable2(const GsParametersTable2&) = delete;
    virtual ~GsParametersTable2() = default;
    virtual void parameterChanged(Effect) {}

    /// Made when missing.
    VYR::Devices::AParameterSet& effectParameterSet(Effect effect) {
        VYR::Objects::AutoPtr<VYR::Devices::AParameterSet>& set = m_sets[effect];
        if (!set)
            set = new VYR::Devices::AParameterSet;
        return *set;
    }
    /// Made with the type when missing; null without a name.
    VYR::Devices::AParameter* effectParameter(Effect effect, const VYR::Objects::UString* name, int type) {
        if (!name)
            return nullptr;
        VYR::Devices::AParameterSet& set = effectParameterSet(effect);
        if (VYR::Devices::AParameter* known = set[name])
            return known;
        set.Add(new VYR::Devices::AParameter(name, type));
        return set[name];
    }
    void setEffectFloat(Effect effect, const VYR::Objects::UString* name, float value) {
        if (VYR::Devices::AParameter* parameter = effectParameter(effect, name, VYR::Devices::kFloat))
            parameter->AsFloat(value);
        parameterChanged(effect);
    }
    /// The target takes the values of those parameters that it has, too.
    void copyEffectParameters(Effect effect, VYR::Devices::AParameterSet& target) {
        const VYR::Devices::AParameterSet& set = effectParameterSet(effect);
        for (int i = 0; i < set.Count(); ++i)
            if (VYR::Devices::AParameter* other = target[set[i]->Name()])
                other->CopyValue(*set[i]);
    }

private:
    std::map<Effect, VYR::Objects::AutoPtr<VYR::Devices::AParameterSet>> m_sets;
};

namespace GsVisualEffect2 {

enum class EdgeEffect : uint32_t {
    Jitter = 0x1,
    LineExtension = 0x2,
    Sausage = 0x4,
    Wiggle = 0x8,
    EdgeExtraction = 0x40,
    SilhouetteExtraction = 0x80,
};

/// What the visual style in force says about each effect.
class GsEdgeEffectParameterTable final : public GsParametersTable2<EdgeEffect> {
public:
    explicit GsEdgeEffectParameterTable(GsAttributeContext& context, uint32_t request = 0);

private:
    void setSausage(GsAttributeContext& context, const VYR::Objects::UString* texture);
    void setExtraction(EdgeEffect effect, double creaseAngle);
};

} // namespace GsVisualEffect2

/// Sets the inputs of the graph that the effects in force have. A null graph is fine.
void applyEdgeEffectParameters(GsVisualEffect2::GsEdgeEffectParameterTable& table, VYR::Graphics::StyleGraph* graph,
                               const GsAttributeContext& context, uint32_t request);
