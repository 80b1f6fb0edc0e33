#pragma once

#include "common/GsColorMath.h"
#include "drawables/primitives/GsResourceCache.h"
#include "render/lines/StyleFragment.h"
#include "render/lines/StyleGraph.h"

/// Style graphs by the looks that they give, so that all nodes of a look share one. Part of the node builders' context;
/// used on the thread that builds render nodes.
using GsStyleGraphCache = GsResourceCache<VYR::Devices::FragmentGraph>;

/// What tells the style graphs of lines and edges apart.
struct GsStyleGraphKey {
    /// How a pattern is laid along a line: in pixels, round a loop, on through the corners, or anew at each of them.
    enum PatternKind : uint32_t { kScreen = 2, kThroughCorners = 4, kAtCorners = 5, kLoop = 6 };

    uint32_t effects = 0; ///< GsEdgeEffectFlag
    uint32_t jitter = 0, wiggle = 0;
    float extension = 0;
    GsRgb color = {};
    float opacity = 1;
    uint32_t weightInPixels = 0;
    int32_t weight = 0;
    double patternScale = 0;
    uint32_t screenPattern = 0;
    uint32_t patternKind = kAtCorners;
    double creaseAngle = 0;
    const VYR::Objects::UString *style = nullptr, *second = nullptr;
    /// Strokes are kept with their form and width, and line styles with their dashes: all may change under the same
    /// names.
    uint64_t dashes = 0;
    float width = 0;
    uint16_t cap = 0, join = 0;
};

/// Equal for equal records.
uint64_t styleGraphKey(const GsStyleGraphKey& record);
inline uint64_t styleGraphKey(const VYR::Objects::UString* name) { return reinterpret_cast<uint64_t>(name); }

/// Build answers a new graph, or null when there can't be one.
template <typename Build>
VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> findOrBuildStyleGraph(GsStyleGraphCache& cache, uint64_t key,
                                                                       Build build) {
    using VYR::Graphics::StyleGraph;
    if (VYR::Devices::FragmentGraph* known = cache.findAndTouch(key))
        return dynamic_cast<StyleGraph*>(known);
    VYR::Objects::AutoPtr<StyleGraph> graph = build();
    if (graph && key)
        cache.insert(key, graph.Get());
    return graph;
}

/// A new graph that draws lines with these effects (GsEdgeEffectFlag); its inputs are still to be set.
VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> effectStyleGraph(uint32_t effects);

/// Named graphs of which others are clones; they leave the class factory with the last kernel.
void registerStyleGraphPrototype(const VYR::Objects::UString* name, VYR::Graphics::StyleGraph& graph);
void unregisterStyleGraphPrototypes();

/// Style fragments one behind the other, each fed by the one before.
class GsStyleChain {
public:
    /// Null when the class factory doesn't have the fragment; the chain is empty then.
    VYR::Graphics::StyleFragment* add(const wchar_t* name);
    /// The same, and others can find the output under the tag.
    void add(const wchar_t* name, const wchar_t* tag);
    /// The chain's result becomes an output of the graph.
    bool appendTo(VYR::Graphics::StyleGraph& graph) const;
    /// A graph of just this chain; null when that is empty.
    VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> toGraph() const;

private:
    VYR::Objects::AutoPtr<VYR::Graphics::StyleFragment> m_last;
    bool m_broken = false;
};
