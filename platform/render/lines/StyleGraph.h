// A fragment graph over a node's items. Shared by all nodes of equal styling; run on the draw thread.
#pragma once

#include <optional>

#include "render/fragments/FragmentGraph.h"
#include "render/objects/ObjModel.h"

namespace VYR::Graphics {

class StyleGraph : public FragmentGraph {
    VYR_INTERFACE(StyleGraph, FragmentGraph, L"StyleGraph")
    /// Output ids under which a pass leaves its items. Each output has its own: some hold for one camera only.
    struct Pass {
        std::vector<const UString*> OutputIDs;
    };
    struct InterpretRecord {
        ADrawContext* Context = nullptr;
        TraversalState* State = nullptr;
        AttributeLODList* Attributes = nullptr;
        int Level = 15;
        int Zero = 0;
    };

    StyleGraph();
    StyleGraph(const StyleGraph&);
    ~StyleGraph() override;
    StyleGraph* Clone() override;

    /// True when a fragment works in screen space: its outputs hold for one camera only.
    virtual bool IsViewDependent() const;
    /// True when its outputs hold as long as the style engine's size of dots.
    bool HasDots() const;
    /// How far symbols of its linetypes show beside the lines, in their space.
    double Reach() const;
    /// What graphs that work in screen space see of a camera. It stays when a parallel view moves sideways.
    static std::uint64_t ViewStamp(const ADrawContext&);
    /// Of a node's outputs in that view, all or those of a pass: they hold until it changes.
    std::uint64_t OutputStamp(std::uint64_t viewStamp, const TraversalState&, const Pass* pass = nullptr) const;
    const std::vector<Pass>& Passes() const;
    using FragmentGraph::Interpret;
    /// Runs each unstylised item of the list at that level through the chain; adds what comes out under the pass's ids.
    void Interpret(const Pass&, const InterpretRecord&);

    /// Tells this graph's results from those of others. Symbols of linetypes have some for each grain that they are
    /// seen with: windows and inserts show the same lines at different sizes.
    std::uint64_t ResultsIn(const TraversalState&) const;
    bool HasMade(std::uint64_t results) const { return results >> kGrainBits == mSerial; }

protected:
    void PartsChanged() override;

private:
    friend class StyleFragment;
    /// The fragments behind one output, first to last.
    struct Chain {
        const UString* OutputID;
        std::vector<StyleFragment*> Links;
    };
    void Collect() const;
    /// What the fragments answer depends on the inputs, which they get when the graph runs: the first time is too late.
    void Prepare() const;
    bool Any(bool (StyleFragment::*answer)() const, const Pass* pass = nullptr) const;
    std::optional<int> Grain(const TraversalState&) const;
    static constexpr int kGrainBits = 8;

    const std::uint64_t mSerial = ObjModel::NextUID();
    mutable std::vector<Pass> mPasses;
    mutable std::vector<Chain> mChains;
    mutable bool mCollected = false;
    bool mHasRun = false;
};

} // namespace VYR::Graphics
