/*
 * Turns the sketch settings of edges into a chain of line style fragments. GsSketch::of reads the
 * amounts from the context, add makes fragments for them and connects each to the one before, and
 * appendTo gives the end of the chain to a graph.
 */
#include "rendernodes/styles/GsStyleChain.h"

#include "host/Spanlet.h"
#include "render/lines/StyleGraph.h"
#include "render/objects/ClassFactory.h"
#include "render/objects/ObjModel.h"
#include "rendernodes/GsAttributeContext.h"

using namespace VYR::Graphics;
using VYR::Objects::Intern;

GsSketch GsSketch::of(const GsAttributeContext& context) {
    GsSketch sketch;
    constexpr int kEffectLevel = 30;
    if (!context.hasEdgeModifiers() || Spanlet::global()->config()->hardwareInfo.featureLevel < kEffectLevel)
        return sketch;
    // An amount of 0 means one stroke, the plain line, for which add makes no jitter fragment. An
    // amount of 2 gives 3 strokes and a delta of 6.
    if (context.edgeModifier1())
        sketch.strokes = context.edgeModifierAmountA() + 1;
    if (context.edgeModifierByte())
        sketch.overhang = context.edgeModifierValue() * 0.65f;
    if (context.edgeModifier4())
        sketch.wiggle = context.edgeModifierAmountB();
    return sketch;
}

StyleFragment* GsStyleChain::add(const wchar_t* name) {
    const VYR::Objects::AutoPtr<StyleFragment> next =
        m_broken ? nullptr : VYR::Objects::ObjModel::Factory().Create<StyleFragment>(Intern(name));
    // A failure is final: later calls create nothing, m_last stays null and appendTo returns false
    // without touching the graph, so half a chain is not drawn.
    m_broken = !next;
    if (next && m_last)
        VYR::Devices::FragmentGraph::Connect(m_last->Output(StyleFragment::OutputCacheID),
                                             next->Input(StyleFragment::InputCacheID));
    m_last = next;
    return next.Get();
}

void GsStyleChain::add(const GsSketch& sketch) {
    // Inputs are set here and not on the graph, which may hold several fragments of a kind.
    const auto set = [](StyleFragment* fragment, const wchar_t* input, float value) {
        if (fragment)
            fragment->Input(Intern(input))->AsFloat(value);
    };
    if (sketch.strokes > 1)
        if (StyleFragment* jitter = add(L"JitterFragment")) {
            jitter->Input(Intern(L"count"))->AsInt(int(sketch.strokes));
            set(jitter, L"delta", 2.0f * float(sketch.strokes));
        }
    if (sketch.overhang > 0) {
        StyleFragment* extension = add(L"LineExtensionFragment");
        set(extension, L"extMin", sketch.overhang);
        set(extension, L"extMax", sketch.overhang);
        set(extension, L"curvatureMin", 135);
    }
    if (sketch.wiggle > 0) {
        // A wiggle of 2 gives a displacement of 8 and a frequency of 0.04 * 3 = 0.12.
        StyleFragment* wiggle = add(L"WiggleFragment");
        set(wiggle, L"displacement", 4.0f * float(sketch.wiggle));
        set(wiggle, L"traceFreq", 0.04f * float(sketch.wiggle + 1));
    }
}

bool GsStyleChain::appendTo(StyleGraph& graph) const {
    if (m_last)
        graph.AddGraph(m_last->Output(StyleFragment::OutputCacheID));
    return m_last;
}
