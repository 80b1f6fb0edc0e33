/*
 * Turns the raw lines stored for a scene item into finished render items by sending them through
 * chains of style fragments. Collect finds the chains by walking back from the graph's outputs and
 * keeps them until the parts change. Interpret runs the chains of one pass, hands the items from
 * link to link and files the results under each chain's OutputID. The stamps and ResultsIn boil
 * down what those results depend on to numbers that can be compared. While a link runs, it reaches
 * its containers through pointers that Interpret lends it, so one fragment can't serve two runs at
 * once.
 */
#include "render/lines/StyleGraph.h"

#include <algorithm>
#include <cmath>

#include "render/device/ADrawContext.h"
#include "render/device/Sys.h"
#include "render/lines/LineBuffer.h"
#include "render/lines/LineStyle.h"
#include "render/lines/StyleEngine.h"
#include "render/lines/StyleFragment.h"
#include "render/lines/StyleParameters.h"
#include "render/scene/TraversalState.h"

namespace VYR::Graphics {

StyleFragment::StyleFragment() {
    Inputs()->Add(new InParameter(this, InputCacheID, kCountedObject));
    Outputs()->Add(new OutParameter(this, OutputCacheID, kCountedObject));
}
// Copies the base alone: mTaken, mGiven and mLeft belong to a run and must not pass to the copy.
StyleFragment::StyleFragment(const StyleFragment& other) : AProcFragment(other) {}
StyleFragment::~StyleFragment() = default;
StyleFragment* StyleFragment::Clone() { return new StyleFragment(*this); }
int StyleFragment::GetStyleLODbitCount() const { return 0; }
// Zero leaves the context's StyleLOD as an earlier link set it.
int StyleFragment::GetStyleLOD(StyleGraphContext&) { return 0; }
void StyleFragment::LineProcessed(StyleGraphContext&) {}
void StyleFragment::ProcessGraphicsScheme(StyleGraphContext&) {}
void StyleFragment::Reserved2() {}

// True means the item's result is in the container handed in; false sends RunInternal to look for
// it at the chain's end.
bool StyleFragment::ProcessItem(StyleGraphContext&, ARefCounted* item, CacheContainer& out) {
    out.Add(item);
    return true;
}

// Does nothing unless Interpret has lent both containers. Results found at the chain's end go to
// mLeft and so skip the links that follow.
bool StyleFragment::RunInternal(StyleGraphContext& context) {
    static const UString* const end = Intern(L"GsStyleFragmentEnd");
    for (int i = 0; mTaken && mGiven && i < mTaken->Count(); ++i) {
        if (ProcessItem(context, mTaken->Entry(i), *mGiven))
            continue;
        // The fragment may have left the item's result where the chain's end would have put it.
        CacheContainer* results =
            context.StyleLODs && context.State
                ? context.StyleLODs->GetCacheContainer(context.State->DataID(), end, context.StyleLOD)
                : nullptr;
        for (int k = 0; results && mLeft && k < results->Count(); ++k)
            mLeft->Add(results->Entry(k));
        // Emptied at once, or the next item that returns false would add the same results again.
        if (results)
            results->Clear();
    }
    return true;
}

void StyleFragment::BuildCacheDependency(FragmentGraph* graph) {
    if (auto* style = dynamic_cast<StyleGraph*>(graph)) {
        style->mCollected = false;
        style->Passes();
    }
}

StyleGraph::StyleGraph() = default;
// The chains aren't copied, as they point to the links of the other graph.
StyleGraph::StyleGraph(const StyleGraph& other) : FragmentGraph(other) {}
StyleGraph::~StyleGraph() = default;
StyleGraph* StyleGraph::Clone() { return new StyleGraph(*this); }
void StyleGraph::PartsChanged() { mCollected = false; }

// Rebuilds chains and passes on demand, so callers needn't know whether the parts have changed.
void StyleGraph::Collect() const {
    if (mCollected)
        return;
    auto& graph = const_cast<StyleGraph&>(*this);
    mCollected = true;
    mChains.clear();
    mPasses.clear();
    for (int i = 0; i < graph.Outputs()->Count(); ++i) {
        OutParameter* output = graph.Output(i);
        Chain chain{nullptr, {}};
        // Walks upstream but inserts at the front, so Links ends up in running order: an output
        // fed by B, itself fed by A, gives {A, B}.
        for (OutParameter* from = output; from;) {
            auto* link = dynamic_cast<StyleFragment*>(from->Owner());
            // A ring ends where it closes.
            if (!link || std::find(chain.Links.begin(), chain.Links.end(), link) != chain.Links.end())
                break;
            chain.Links.insert(chain.Links.begin(), link);
            from = FragmentGraph::Feeder(link->Input(StyleFragment::InputCacheID));
        }
        if (chain.Links.empty())
            continue;
        // IDs must differ, because passes find their chains by them. If outputs 0 and 1 both carry
        // the key Edges, the second becomes Edges.1.
        chain.OutputID = output->Keys().empty() ? chain.Links.back()->ClassName() : output->Keys().front();
        // Edges and outlines end alike, but only outlines are made anew for each camera.
        if (std::ranges::find(mChains, chain.OutputID, &Chain::OutputID) != mChains.end())
            chain.OutputID = Intern(chain.OutputID->Text() + L"." + std::to_wstring(i));
        mPasses.push_back({{chain.OutputID}});
        mChains.push_back(std::move(chain));
    }
    // A chain without links still lets Interpret carry the raw items straight to an output.
    if (mChains.empty()) {
        static const UString* const unchanged = Intern(L"Unchanged");
        mChains.push_back({unchanged, {}});
        mPasses.push_back({{unchanged}});
    }
}

// Links may be asked about their settings before any run, so their inputs have to be passed on
// first.
void StyleGraph::Prepare() const {
    if (!mHasRun)
        const_cast<StyleGraph*>(this)->PassInputs();
}

bool StyleGraph::IsViewDependent() const { return Any(&StyleFragment::WorksOnScreen); }
bool StyleGraph::HasDots() const { return Any(&StyleFragment::HasDots); }

namespace {

// FNV-1a over raw bytes. Padding would count too, so pass types that have none.
void Mix(std::uint64_t& hash, const void* data, std::size_t size) {
    for (std::size_t i = 0; i < size; ++i)
        hash = (hash ^ static_cast<const unsigned char*>(data)[i]) * 1099511628211ull;
}

} // namespace

// The input may hold one style or a list. For a list the largest reach counts, empty entries give
// 0, and so does an input that holds neither.
double StyleGraph::Reach() const {
    InParameter* input = const_cast<StyleGraph*>(this)->Input(StyleParameters::LineStyle);
    ARefCounted* const held = input ? input->AsCountedObject() : nullptr;
    if (const auto* style = dynamic_cast<LineStyle*>(held))
        return style->Reach();
    double reach = 0;
    if (const auto* styles = dynamic_cast<LineStyles*>(held))
        for (const AutoPtr<LineStyle>& style : styles->All)
            reach = std::max(reach, style ? style->Reach() : 0);
    return reach;
}

std::uint64_t StyleGraph::ViewStamp(const ADrawContext& context) {
    // Depths don't count: their range follows what the view shows.
    const Matrix4<double>& m = context.ExactViewProjection();
    // In a parallel view w doesn't depend on the position, so the fourth column is zero in the
    // first three rows.
    const bool parallel = m.m[0][3] == 0 && m.m[1][3] == 0 && m.m[2][3] == 0;
    // Starts above zero so that an all-zero matrix doesn't divide by zero below.
    double largest = 1e-300;
    for (int row = 0; row < 3; ++row)
        for (const int column : {0, 1, 3})
            largest = std::max(largest, std::abs(m.m[row][column]));
    std::uint64_t hash = 1469598103934665603ull;
    // Rounded: a camera that moves never keeps its direction to the last bit.
    const auto scale = static_cast<float>(largest);
    Mix(hash, &scale, sizeof scale);
    for (int row = 0; row < 3; ++row)
        for (const int column : {0, 1, 3}) {
            // With a largest entry of 2, an entry of 1 becomes 5000000000; differences far below
            // one part in 1e10 mostly round away.
            const auto share = static_cast<std::int64_t>(std::llround(m.m[row][column] / largest * 1e10));
            Mix(hash, &share, sizeof share);
        }
    // The last row holds the shift. Leaving it out in a parallel view lets panning keep the stamp.
    if (!parallel)
        Mix(hash, m.m[3], sizeof m.m[3]);
    const SBox2 view = context.Viewport();
    Mix(hash, &view, sizeof view);
    return hash;
}

// Links that work on screen tie the result to view and place; otherwise dots and grain decide, and
// moving the camera matters only as far as it changes the grain.
std::uint64_t StyleGraph::OutputStamp(std::uint64_t viewStamp, const TraversalState& state, const Pass* pass) const {
    Prepare();
    if (Any(&StyleFragment::WorksOnScreen, pass)) {
        // Wherever it stands, a thing looks alike in a parallel view.
        const bool isParallel = state.Context() && state.Context()->ExactProjectionMatrix().m[2][3] == 0;
        // Three rows leave out the translation, so in a parallel view moving a thing keeps its
        // stamp while turning or scaling it changes it.
        if (Matrix4<double> place; state.FullMatrix(place))
            Mix(viewStamp, &place, isParallel ? sizeof place.m[0] * 3 : sizeof place);
        return viewStamp;
    }
    std::uint64_t stamp = HasDots() ? Sys::StyleEngine()->DotStamp() : 0;
    if (const std::optional<int> grain = Grain(state))
        Mix(stamp, &*grain, sizeof *grain);
    return stamp;
}

// The first link with an answer wins, in chain order; later ones aren't asked.
std::optional<int> StyleGraph::Grain(const TraversalState& state) const {
    Collect();
    StyleGraphContext context;
    context.Context = state.Context();
    context.State = &const_cast<TraversalState&>(state);
    for (const Chain& chain : mChains)
        for (const StyleFragment* link : chain.Links)
            if (const std::optional<int> grain = link->Grain(context))
                return grain;
    return std::nullopt;
}

std::uint64_t StyleGraph::ResultsIn(const TraversalState& state) const {
    Prepare();
    // The serial sits above the grain. The cast stops a negative grain from spreading into it: -1
    // becomes 255. No grain counts as 0.
    return mSerial << kGrainBits | static_cast<std::uint8_t>(Grain(state).value_or(0));
}

// Without a pass, the links of all chains are asked.
bool StyleGraph::Any(bool (StyleFragment::*answer)() const, const Pass* pass) const {
    Collect();
    for (const Chain& chain : mChains)
        if (!pass || std::ranges::find(pass->OutputIDs, chain.OutputID) != pass->OutputIDs.end())
            for (const StyleFragment* link : chain.Links)
                if ((link->*answer)())
                    return true;
    return false;
}

const std::vector<StyleGraph::Pass>& StyleGraph::Passes() const {
    Collect();
    return mPasses;
}

void StyleGraph::Interpret(const Pass& pass, const InterpretRecord& record) {
    if (!record.State || !record.Attributes)
        return;
    Collect();
    PassInputs();
    // Set before ResultsIn, whose Prepare would otherwise pass the inputs a second time.
    mHasRun = true;
    const UString* dataId = record.State->DataID();
    const std::uint64_t results = ResultsIn(*record.State);
    const CacheContainer* raw =
        record.Attributes->GetClosestCacheContainer(dataId, AttributeLODList::UnstylizedID, record.Level);
    // Made even when there are no raw lines, so the pass still leaves an output marked with these
    // results.
    for (const UString* id : pass.OutputIDs)
        record.Attributes->NewGraphOutput(dataId, id, record.Level, results);
    if (!raw)
        return;
    StyleEngine* engine = Sys::StyleEngine();
    for (const Chain& chain : mChains) {
        if (std::find(pass.OutputIDs.begin(), pass.OutputIDs.end(), chain.OutputID) == pass.OutputIDs.end())
            continue;
        StyleGraphContext context;
        context.Context = record.Context;
        context.State = record.State;
        context.StyleLODs = record.Attributes;
        context.IsForView = record.Context && Any(&StyleFragment::WorksOnScreen, &pass);
        context.Grain = Grain(*record.State).value_or(0);
        // The last link with a nonzero answer decides: 0, 2, 0, 3 gives 3. This must be settled
        // before any link runs, since RunInternal looks up its end container by it.
        for (StyleFragment* link : chain.Links)
            if (const int lod = link->GetStyleLOD(context))
                context.StyleLOD = lod;

        CacheContainer taken(record.Level), left(record.Level);
        for (int i = 0; i < raw->Count(); ++i)
            if (raw->Item(i))
                taken.Add(raw->Entry(i));
        for (StyleFragment* link : chain.Links) {
            CacheContainer given(record.Level);
            link->ProcessGraphicsScheme(context);
            link->mTaken = &taken;
            link->mGiven = &given;
            link->mLeft = &left;
            link->RunInternal(context);
            // These point to locals of this loop and must not outlive the call.
            link->mTaken = nullptr;
            link->mGiven = link->mLeft = nullptr;
            // What this link gave is what the next one takes, while left keeps gathering over the
            // whole chain.
            taken = std::move(given);
            // Every link hears of it, including those that have already run; the flag is then
            // reset so the next link reports for itself.
            if (context.Lines)
                for (StyleFragment* told : chain.Links)
                    told->LineProcessed(context);
            context.Lines = false;
        }

        // Looked up anew: fragments may have added to the list.
        CacheContainer* output = record.Attributes->GraphOutput(dataId, chain.OutputID, record.Level, results);
        for (const CacheContainer* results : {&left, &taken})
            for (int i = 0; output && i < results->Count(); ++i) {
                ARefCounted* entry = results->Entry(i);
                // Finished render items go out as they are. Line buffers need the engine to become
                // items; entries of other kinds, or those the engine returns nothing for, are
                // dropped.
                if (results->Item(i)) {
                    output->Add(entry, true);
                } else if (auto* line = dynamic_cast<LineBufferWrapper*>(entry); line && engine) {
                    if (AutoPtr<Devices::IRenderItem> item = engine->Stylise(line, line->WorldMatrix()))
                        output->Add(item.Get(), true);
                }
            }
    }
}

} // namespace VYR::Graphics
