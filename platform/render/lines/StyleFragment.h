// A link of a style chain: takes a node's items one by one and hands on what it makes of them. Draw thread.
#pragma once

#include <optional>

#include "render/fragments/AProcFragment.h"
#include "render/lines/StyleGraph.h"
#include "render/scene/AttributeLODList.h"

namespace VYR::Graphics {

/// Belongs to one run of a chain on one node.
class StyleGraphContext {
public:
    /// Line width in pixels, from preprocessor to stroke override.
    double Width = 0;
    /// Of lines with pens of their own: that of each, by its number.
    std::vector<float> Widths;
    ADrawContext* Context = nullptr;
    TraversalState* State = nullptr;
    AttributeLODList* StyleLODs = nullptr;
    int StyleLOD = 0;
    /// With which the node's symbols are seen (LineStyle::Seen).
    int Grain = 0;
    /// What comes of it is shown to no other camera.
    bool IsForView = false;
    /// Set by the fragment that makes lines into strokes.
    bool Lines = false;
};

class StyleFragment : public AProcFragment {
    VYR_INTERFACE(StyleFragment, AProcFragment, L"StyleFragment")
    /// Input and output that every style fragment has; wired to chain them. The first key of the output is its id.
    inline static const UString* const InputCacheID = Intern(L"InputCache");
    inline static const UString* const OutputCacheID = Intern(L"OutputCache");

    StyleFragment();
    StyleFragment(const StyleFragment&);
    ~StyleFragment() override;
    StyleFragment* Clone() override;

    virtual int GetStyleLODbitCount() const;
    /// Called on every fragment before the items; the last answer other than 0 holds.
    virtual int GetStyleLOD(StyleGraphContext&);
    /// After a line was made into strokes.
    virtual void LineProcessed(StyleGraphContext&);
    virtual void ProcessGraphicsScheme(StyleGraphContext&);
    virtual void Reserved2();
    virtual bool RunInternal(StyleGraphContext&);
    /// What is put into `out` goes to the next fragment. False: the item leaves the chain.
    virtual bool ProcessItem(StyleGraphContext&, ARefCounted* item, CacheContainer& out);
    /// True when the result holds for one camera only.
    virtual bool WorksOnScreen() const { return false; }
    /// True when the result holds for one size of dots only.
    virtual bool HasDots() const { return false; }
    /// The result holds for that grain only; null: for any.
    virtual std::optional<int> Grain(const StyleGraphContext&) const { return std::nullopt; }

    /// After wiring; collects the passes.
    static void BuildCacheDependency(FragmentGraph*);

private:
    friend class StyleGraph;
    /// What RunInternal takes and gives; set by the graph.
    const CacheContainer* mTaken = nullptr;
    CacheContainer* mGiven = nullptr;
    /// Results of items that left the chain here.
    CacheContainer* mLeft = nullptr;
};

} // namespace VYR::Graphics
