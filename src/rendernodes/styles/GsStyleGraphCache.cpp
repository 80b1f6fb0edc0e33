/*
 * Builds style graphs as chains of fragments chosen by effect flags, and keeps one prototype for
 * each set of flags in the class factory. The first request for a set builds and registers the
 * prototype; that request and later ones get an object made from it by name. GsStyleChain links
 * each new fragment to the output of the last and gives up the whole chain when one can't be made,
 * so there is no graph with a gap. The registered names are remembered so that they can be removed
 * together.
 */
#include "rendernodes/styles/GsStyleGraphCache.h"

#include "common/GsNames.h"
#include "render/lines/StyleParameters.h"
#include "render/objects/ClassFactory.h"
#include "render/objects/ObjModel.h"
#include "rendernodes/styles/GsEdgeEffects.h"
#include "worlds/GsRecordKey.h"

#include <vector>

using namespace VYR::Graphics;
using VYR::Devices::FragmentGraph;
using VYR::Objects::Intern;
using VYR::Objects::ObjModel;
using VYR::Objects::UString;

namespace {

// Holds the names that the factory accepted from here, which are the ones to remove at the end.
std::vector<const UString*>& prototypeNames() {
    static std::vector<const UString*> names;
    return names;
}

AutoPtr<StyleGraph> buildEffectGraph(uint32_t effects) {
    const bool weighted = effects & kShowsLineWeight, patterned = effects & kHasEdgeLinetype;
    const bool staysOnScreen = effects & kStaysOnScreen;
    GsStyleChain chain;
    chain.add(L"GsStyleGraphProfileBegin");
    if (effects & kExtractsEdges)
        chain.add(L"GetEdgeFragment");
    // Has to come before the costly steps, because thin lines skip from here to GsStyleFragmentEnd
    // at the bottom.
    if (weighted)
        chain.add(L"GsStyleFragmentBegin");
    chain.add(L"ToStylizationDataTypeFragment");
    if (effects & kSketched) {
        // The sketch effects work on screen lines, so they stand between this conversion and the
        // way back.
        chain.add(L"ModelToScreenLineFragment", L"ModelToScreenLineFragmentKey");
        if (effects & kJitter)
            chain.add(L"JitterFragment");
        if (effects & kLineExtension)
            chain.add(L"LineExtensionFragment");
        if (effects & kWiggle)
            chain.add(L"WiggleFragment");
        if (effects & kSausage)
            chain.add(L"SausageFragment");
        if (!staysOnScreen)
            chain.add(L"ScreenToModelLineFragment");
    }
    // Sets the width in the style context, which GsOverrideLineStroke needs further down.
    if (weighted || patterned)
        chain.add(L"GsLineWeightPreprocessor");
    chain.add(L"SymbolizationFragment");
    chain.add(L"LineThicknessFragment");
    if (weighted || patterned) {
        // Sketched lines that stay on screen were converted above and never went back, so a second
        // conversion is left out.
        if (!staysOnScreen)
            chain.add(L"ModelToScreenLineFragment");
        if (patterned)
            chain.add(L"LinePatternFragment");
        if (weighted) {
            // The stroke must have its width before LineWeightFragment, which comes next.
            chain.add(L"GsOverrideLineStroke");
            chain.add(L"LineWeightFragment");
        }
    } else if (effects & kAntialiased) {
        chain.add(L"LineWeightFragment");
    }
    chain.add(L"GsStyleGraphProfileEnd");
    chain.add(L"GsStyleFragmentEnd");
    return chain.toGraph();
}

} // namespace

uint64_t styleGraphKey(const GsStyleGraphKey& record) {
    // A new field changes the size and stops the build here, a reminder to look for gaps whose
    // bytes would be undefined.
    static_assert(sizeof(GsStyleGraphKey) == 96, "without padding, so that equal records have equal bytes");
    return styleGraphKey(internBinaryKey(GsName::QUOR_StyleGraph, &record, sizeof record));
}

AutoPtr<StyleGraph> effectStyleGraph(uint32_t effects) {
    const UString* name = internRecordKey(GsName::QUOR_StyleGraph, effects);
    if (!ObjModel::Factory().Find(name)) {
        const AutoPtr<StyleGraph> prototype = buildEffectGraph(effects);
        // Nothing is registered after a failure, so the next request tries to build again.
        if (!prototype)
            return nullptr;
        registerStyleGraphPrototype(name, *prototype);
    }
    return ObjModel::Factory().Create<StyleGraph>(name);
}

void registerStyleGraphPrototype(const UString* name, StyleGraph& graph) {
    graph.Name(name);
    // A name that the factory refuses isn't noted, so unregistering won't remove an object that
    // was put there by others.
    if (ObjModel::Factory().AddObject(name, static_cast<VYR::Objects::IClone*>(&graph)))
        prototypeNames().push_back(name);
}

void unregisterStyleGraphPrototypes() {
    for (const UString* name : prototypeNames())
        ObjModel::Factory().RemoveObject(name);
    prototypeNames().clear();
}

StyleFragment* GsStyleChain::add(const wchar_t* name) {
    // Once broken, a chain stays so: next is null from then on, which sets m_broken again and
    // keeps m_last empty.
    const AutoPtr<StyleFragment> next = m_broken ? nullptr : ObjModel::Factory().Create<StyleFragment>(Intern(name));
    m_broken = !next;
    if (next) {
        next->Name(Intern(name)); // a graph's inputs are named after it
        if (m_last)
            FragmentGraph::Connect(m_last->Output(StyleFragment::OutputCacheID),
                                   next->Input(StyleFragment::InputCacheID));
    }
    // This keeps the returned fragment alive at least until the next add().
    m_last = next;
    return next.Get();
}

void GsStyleChain::add(const wchar_t* name, const wchar_t* tag) {
    if (StyleFragment* fragment = add(name)) {
        auto& keys = fragment->Output(StyleFragment::OutputCacheID)->Keys();
        // The tag goes in front of the fragment's own keys, which stay valid.
        keys.insert(keys.begin(), Intern(tag));
    }
}

bool GsStyleChain::appendTo(StyleGraph& graph) const {
    if (m_last)
        graph.AddGraph(m_last->Output(StyleFragment::OutputCacheID));
    return m_last;
}

AutoPtr<StyleGraph> GsStyleChain::toGraph() const {
    AutoPtr<StyleGraph> graph = new StyleGraph;
    if (!appendTo(*graph))
        return nullptr;
    graph->AddKeyword(StyleGraphs::SuperClassID);
    return graph;
}
