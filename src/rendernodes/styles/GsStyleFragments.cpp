/*
 * Defines the style fragments that fit drawn lines to the device's line weights, and registers a
 * prototype of each under its class name. While drawing, a resolver object set as an input turns
 * the weights of the device, which is found through the traversal state, into pixels.
 * GsLineWeightPreprocessor writes that width into the style context and GsOverrideLineStroke reads
 * it there, so the first has to run before the second. GsStyleFragmentBegin instead puts thin
 * lines straight into the cache named after GsStyleFragmentEnd.
 */
#include "rendernodes/styles/GsStyleFragments.h"

#include "common/GsNames.h"
#include "frame/GsDrawDevice.h"
#include "frame/agents/GsLineWeightResolver.h"
#include "frame/panes/GsPaneContext.h"
#include "render/effects/StockEffects.h"
#include "render/lines/LineBuffer.h"
#include "render/lines/StyleEngine.h"
#include "render/lines/StyleFragment.h"
#include "render/lines/StyleParameters.h"
#include "render/objects/ClassFactory.h"
#include "render/objects/ObjModel.h"
#include "render/scene/TraversalState.h"

#include <mutex>

using namespace VYR::Graphics;
using VYR::Objects::ARefCounted;
using VYR::Objects::AutoPtr;
using VYR::Objects::ObjModel;
using VYR::Objects::UString;

namespace {

/// What the fragments of this system have in common.
class GsStyleGraphFragment : public StyleFragment {
    VYR_INTERFACE(GsStyleGraphFragment, StyleFragment, L"GsStyleGraphFragment")

protected:
    void addInput(const UString* name, int type) {
        const AutoPtr<VYR::Devices::InParameter> input = new VYR::Devices::InParameter(this, name, type);
        Inputs()->Add(input.Get());
    }
    template <typename T>
    T* objectOf(const UString* name) {
        // Null covers three cases alike: no input of that name, no object in it, or an object of
        // another type.
        VYR::Devices::InParameter* input = Input(name);
        return input ? dynamic_cast<T*>(input->AsCountedObject()) : nullptr;
    }
    /// Pixels of the line weight on the device that is drawn for; 0 where nothing says so.
    uint32_t resolvedWidth(const UString* resolverInput, const StyleGraphContext& context) {
        // A missing resolver and missing weights both give 0, so a caller that must tell them
        // apart has to look for the resolver itself.
        const auto* resolver = objectOf<GsLineWeightResolver>(resolverInput);
        const GsLineWeights* weights = weightsOf(context);
        return resolver && weights ? resolver->resolve(weights) : 0;
    }
    static const GsLineWeights* weightsOf(const StyleGraphContext& context) {
        // The attachment is an untyped pointer, so this cast holds only as long as a GsPaneContext
        // is what gets attached under this name.
        const auto* pane =
            context.State ? static_cast<GsPaneContext*>(context.State->VoidAttachment(GsName::PaneContext)) : nullptr;
        // This points into the pane's device and is good only while that device lives.
        return pane && pane->device ? &pane->device->lineWeights : nullptr;
    }
};

class GsStyleGraphProfileBegin final : public GsStyleGraphFragment {
    VYR_INTERFACE(GsStyleGraphProfileBegin, GsStyleGraphFragment, L"GsStyleGraphProfileBegin")
    GsStyleGraphProfileBegin* Clone() override { return new GsStyleGraphProfileBegin(*this); }
};
class GsStyleGraphProfileEnd final : public GsStyleGraphFragment {
    VYR_INTERFACE(GsStyleGraphProfileEnd, GsStyleGraphFragment, L"GsStyleGraphProfileEnd")
    GsStyleGraphProfileEnd* Clone() override { return new GsStyleGraphProfileEnd(*this); }
};

class GsLineWeightPreprocessor final : public GsStyleGraphFragment {
    VYR_INTERFACE(GsLineWeightPreprocessor, GsStyleGraphFragment, L"GsLineWeightPreprocessor")
    GsLineWeightPreprocessor() { addInput(GsName::LineWeightResolver, VYR::Devices::kCountedObject); }
    GsLineWeightPreprocessor* Clone() override { return new GsLineWeightPreprocessor(*this); }
    // Besides choosing the level, this puts the widths into the context, where
    // GsOverrideLineStroke::ProcessItem picks them up. A width of 0 leaves the context as it was.
    int GetStyleLOD(StyleGraphContext& context) override {
        const uint32_t width = resolvedWidth(GsName::LineWeightResolver, context);
        if (width) {
            context.Width = width;
            // No null checks are needed here: a width other than 0 proves that both the resolver
            // and the weights were found.
            context.Widths =
                objectOf<GsLineWeightResolver>(GsName::LineWeightResolver)->resolveEach(weightsOf(context));
        }
        // Level 0 is for two pixels and more; level 1 is for one pixel and for an unknown width.
        return width > 1 ? 0 : 1;
    }
};

class GsOverrideLineStroke final : public GsStyleGraphFragment {
    VYR_INTERFACE(GsOverrideLineStroke, GsStyleGraphFragment, L"GsOverrideLineStroke")
    GsOverrideLineStroke* Clone() override { return new GsOverrideLineStroke(*this); }
    bool ProcessItem(StyleGraphContext& context, ARefCounted* item, CacheContainer& out) override {
        // Entries that aren't wrapped lines with a render item and a stroke go on unchanged, and
        // so do lines while the context has no width.
        if (auto* line = dynamic_cast<LineBufferWrapper*>(item);
            line && line->RenderItem() && line->Stroke() && context.Width > 0) {
            // The width goes into a copy, so that the stroke the line came with stays as it is for
            // others that hold it.
            const AutoPtr<LineStroke> stroke = new LineStroke(*line->Stroke());
            stroke->DeviceWidth(context.Width);
            stroke->Widths(context.Widths);
            line->Stroke(stroke.Get());
        }
        out.Add(item);
        return true;
    }
};

class GsStyleFragmentBegin final : public GsStyleGraphFragment {
    VYR_INTERFACE(GsStyleFragmentBegin, GsStyleGraphFragment, L"GsStyleFragmentBegin")
    GsStyleFragmentBegin() {
        addInput(GsName::LineWeightDetermination, VYR::Devices::kCountedObject);
        addInput(GsName::SwitchEnabled, VYR::Devices::kBool);
        addInput(StyleParameters::SymbolEngine, VYR::Devices::kSymbolEngine);
        // Off until somebody sets the input, so by default lines take the whole chain.
        Input(GsName::SwitchEnabled)->AsBool(false);
    }
    GsStyleFragmentBegin* Clone() override { return new GsStyleFragmentBegin(*this); }

    bool ProcessItem(StyleGraphContext& context, ARefCounted* entry, CacheContainer& out) override {
        auto* item = dynamic_cast<VYR::Devices::IRenderItem*>(entry);
        // The resolver is asked for separately because without one resolvedWidth() gives 0, which
        // would pass for a thin line. With a resolver, 0 and 1 both count as thin, and 2 is the
        // first width that goes on through the chain.
        if (!item || !context.State || !context.StyleLODs || !Input(GsName::SwitchEnabled)->AsBool() ||
            !objectOf<GsLineWeightResolver>(GsName::LineWeightDetermination) ||
            resolvedWidth(GsName::LineWeightDetermination, context) > 1) {
            out.Add(entry);
            return true;
        }
        // A thin line needs none of what follows.
        const AutoPtr<VYR::Devices::IRenderItem> smooth = smoothed(*item);
        // The entry is filed under the name that add() below gives the end fragment's output as
        // its key, so it turns up as the result of the chain. If smoothing gave nothing, the entry
        // itself is filed.
        context.StyleLODs->AddCache(context.State->DataID(), GsName::GsStyleFragmentEnd, context.StyleLOD,
                                    smooth ? smooth.Get() : entry, true, 1);
        return false;
    }

private:
    /// Null unless the line is to be drawn without steps and an engine is there for it.
    AutoPtr<VYR::Devices::IRenderItem> smoothed(VYR::Devices::IRenderItem& item) {
        // Smoothing asks for a solid effect with antialiasing switched on; with another kind of
        // effect the cast gives null and the line stays as it is.
        const auto* effect = dynamic_cast<VYR::Devices::SolidEffectInstance*>(item.EffectInst());
        auto* engine = objectOf<StyleEngine>(StyleParameters::SymbolEngine);
        if (!engine || !effect || !effect->AntialiasEnabled())
            return nullptr;
        const AutoPtr<LineBufferWrapper> line = WrapLine(&item);
        return line ? engine->Stylise(line.Get(), line->WorldMatrix()) : nullptr;
    }
};

class GsStyleFragmentEnd final : public GsStyleGraphFragment {
    VYR_INTERFACE(GsStyleFragmentEnd, GsStyleGraphFragment, L"GsStyleFragmentEnd")
    GsStyleFragmentEnd* Clone() override { return new GsStyleFragmentEnd(*this); }
};

// Makes one fragment as the prototype for its class. Its output is cached under the class name
// alone, since the assignment replaces the keys that were there.
template <typename Fragment>
void add() {
    const AutoPtr<Fragment> fragment = new Fragment;
    const UString* name = fragment->ClassName();
    VYR::Devices::OutParameter* output = fragment->Output(StyleFragment::OutputCacheID);
    output->IsCached(true);
    output->Keys() = {name};
    ObjModel::Factory().AddObject(name, static_cast<VYR::Objects::IClone*>(fragment.Get()));
}

} // namespace

void registerStyleGraphFragments() {
    static std::once_flag done;
    // Threads that come here during the first call wait until the prototypes are registered.
    std::call_once(done, [] {
        add<GsStyleGraphProfileBegin>();
        add<GsStyleGraphProfileEnd>();
        add<GsLineWeightPreprocessor>();
        add<GsOverrideLineStroke>();
        add<GsStyleFragmentBegin>();
        add<GsStyleFragmentEnd>();
    });
}
