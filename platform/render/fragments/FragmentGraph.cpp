/*
 * Wires fragments into graphs, merges the open inputs of the parts into inputs of the graph, and
 * runs on demand what the outputs need. Changes to parts or wiring end in Scan, which rebuilds
 * mMerged and the graph's inputs. Interpret walks back from each output through a Run, feeding
 * wanted inputs before a part runs. Values set on a graph go from its merged inputs down to their
 * targets in PassDown. The graph's outputs are the output objects of its parts, not copies.
 */
#include "render/fragments/FragmentGraph.h"

#include <algorithm>
#include <unordered_map>

#include "render/fragments/AProcFragment.h"
#include "render/fragments/IScriptDebugHook.h"
#include "render/fragments/ScriptFragment.h"

namespace VYR::Devices {

namespace {

/// Parameters of a fragment and of all that it holds, with those of its copy.
using ParameterMap = std::unordered_map<const AParameter*, AParameter*>;

// Pairs parameters by position, so a clone has to keep the order and number of parameters and
// parts. A graph's outputs are those of its parts and get mapped in the recursion, hence the early
// return.
void MapParameters(AFragment& from, AFragment& to, ParameterMap& map) {
    for (int i = 0; i < from.Inputs()->Count(); ++i)
        map[(*from.Inputs())[i]] = (*to.Inputs())[i];
    auto *graph = dynamic_cast<FragmentGraph*>(&from), *copy = dynamic_cast<FragmentGraph*>(&to);
    if (graph && copy) {
        for (int i = 0; i < graph->PartCount(); ++i)
            MapParameters(*graph->Part(i), *copy->Part(i), map);
        return;
    }
    for (int i = 0; i < from.Outputs()->Count(); ++i)
        map[(*from.Outputs())[i]] = (*to.Outputs())[i];
}

AFragment* OwnerOf(const OutParameter* output) { return output ? output->Owner() : nullptr; }

// A fragment counts as within itself; null is within nothing.
bool IsWithin(const AFragment* fragment, const AFragment* holder) {
    while (fragment && fragment != holder)
        fragment = fragment->Parent();
    return fragment != nullptr;
}

/// Calls the function for the fragment's inputs and those of all that it holds.
template <class F>
void ForEachInput(AFragment& fragment, const F& function) {
    for (int i = 0; i < fragment.Inputs()->Count(); ++i)
        function(*fragment.Input(i));
    if (auto* graph = dynamic_cast<FragmentGraph*>(&fragment))
        for (int i = 0; i < graph->PartCount(); ++i)
            ForEachInput(*graph->Part(i), function);
}

} // namespace

FragmentGraph::FragmentGraph() = default;

FragmentGraph::FragmentGraph(const FragmentGraph& other) : AFragment(other, WithoutParameters()) {
    ParameterMap map;
    for (const AutoPtr<AFragment>& part : other.mParts) {
        AutoPtr<AFragment> copy = part->Clone();
        copy->mParent = this;
        MapParameters(*part, *copy, map);
        mParts.push_back(copy);
    }
    for (const Merged& merged : other.mMerged) {
        Merged copy;
        copy.Input = new InParameter(*merged.Input);
        copy.Input->Owner(this);
        copy.Key = merged.Key;
        copy.Given = merged.Given;
        for (const InParameter* target : merged.Targets)
            copy.Targets.push_back(static_cast<InParameter*>(map[target]));
        Inputs()->Add(copy.Input.Get());
        mMerged.push_back(std::move(copy));
    }
    // Wiring waits until all parts are cloned, since a feeder may stand after the part it feeds.
    // Sources outside this graph are not in the map and are passed over.
    for (const auto& [from, to] : map)
        if (auto* input = dynamic_cast<const InParameter*>(from))
            if (const auto source = map.find(input->Source()); source != map.end())
                static_cast<InParameter*>(to)->Source(static_cast<OutParameter*>(source->second));
    AParameterSet& outputs = *const_cast<FragmentGraph&>(other).Outputs();
    for (int i = 0; i < outputs.Count(); ++i)
        if (const auto output = map.find(outputs[i]); output != map.end())
            Outputs()->Add(output->second);
}

FragmentGraph::~FragmentGraph() {
    // Parts may be held elsewhere and outlive the graph, and mParent is a plain pointer.
    for (const AutoPtr<AFragment>& part : mParts)
        part->mParent = nullptr;
}
FragmentGraph* FragmentGraph::Clone() { return new FragmentGraph(*this); }

AFragment* FragmentGraph::Part(int index) const {
    return index >= 0 && index < PartCount() ? mParts[index].Get() : nullptr;
}
AFragment* FragmentGraph::Part(const UString* name) const {
    for (const AutoPtr<AFragment>& part : mParts)
        if (part->Name() == name)
            return part.Get();
    return nullptr;
}

AFragment* FragmentGraph::Holder(AFragment* fragment) const {
    while (fragment && fragment->Parent() && fragment->Parent() != this)
        fragment = fragment->Parent();
    return fragment;
}

void FragmentGraph::Connect(OutParameter* output, InParameter* input) {
    if (!output || !input)
        return;
    input->Source(output);
    auto* graph = dynamic_cast<FragmentGraph*>(input->Owner());
    // Scan keeps one graph input for each key and type, so inputs of the same name but another
    // type get this source as well.
    if (graph)
        for (const Merged& merged : graph->mMerged)
            if (merged.Input.Get() != input && merged.Input->Name() == input->Name())
                merged.Input->Source(output);
    AFragment* fed = input->Owner();
    if (FragmentGraph* around = fed ? fed->Parent() : nullptr) {
        // Within a graph the wiring decides what the graph's own inputs are.
        if (AFragment* feeder = around->Holder(OwnerOf(output)); feeder && feeder != around)
            around->TakeIn(feeder);
        around->Scan();
        around->PartsChanged();
        return;
    }
    // Until a graph takes both in, the fed one keeps its feeder.
    AFragment* feeder = OwnerOf(output);
    // The outermost graph is kept, because it holds the fragments inside it.
    while (feeder && feeder->Parent())
        feeder = feeder->Parent();
    if (fed && feeder && fed != feeder)
        fed->mFeeders.emplace_back(feeder);
}

void FragmentGraph::TakeIn(AFragment* part) {
    // A part that holds this graph is refused, as the graph would then contain itself.
    if (!part || part->mParent == this || IsWithin(this, part))
        return;
    // Set before the recursion, so that a ring of wired fragments ends at the test above.
    part->mParent = this;
    mParts.emplace_back(part);
    for (int i = 0; i < part->Inputs()->Count(); ++i)
        if (AFragment* feeder = Holder(OwnerOf(part->Input(i)->Source())))
            TakeIn(feeder);
    // What still feeds the part is in mParts by now, so these references can go.
    part->mFeeders.clear();
}

void FragmentGraph::AddGraph(OutParameter* output, bool) {
    if (!output)
        return;
    TakeIn(Holder(output->Owner()));
    Outputs()->Add(output);
    Scan();
    PartsChanged();
}

void FragmentGraph::RescanInputs(bool, bool) {
    Scan();
    PartsChanged();
}

// Groups the open inputs of all parts by key and type, in part order. A group seen before takes
// its input object from old, so pointers to it and its value survive a change of wiring. Two open
// float inputs called Size share one graph input; a float and an int of that name stay apart.
void FragmentGraph::Scan() {
    std::vector<Merged> old;
    old.swap(mMerged);
    for (const AutoPtr<AFragment>& part : mParts) {
        for (int i = 0; i < part->Inputs()->Count(); ++i) {
            InParameter* input = part->Input(i);
            if (input->Source() || !input->Name())
                continue;
            const UString* key = input->Name();
            // Such inputs get the part's name in front: parts A and B yield A_Size and B_Size,
            // each set by itself.
            if (input->IsNotSharableParam())
                key = Intern((part->Name() ? part->Name()->Text() : KString()) + L"_" + key->Text());
            const auto same = [&](const Merged& merged) {
                return merged.Key == key && merged.Input->Type() == input->Type();
            };
            auto place = std::find_if(mMerged.begin(), mMerged.end(), same);
            if (place == mMerged.end()) {
                if (auto known = std::find_if(old.begin(), old.end(), same); known != old.end())
                    mMerged.push_back({known->Input, key, {}, known->Given});
                else
                    mMerged.push_back({new InParameter(this, key, input->Type()), key, {}, false});
                place = mMerged.end() - 1;
            }
            Merged& merged = *place;
            merged.Targets.push_back(input);
            // A part that is new here gets what the others were given.
            const bool known = std::any_of(old.begin(), old.end(), [&](const Merged& before) {
                return before.Input.Get() == merged.Input.Get() &&
                       std::find(before.Targets.begin(), before.Targets.end(), input) != before.Targets.end();
            });
            // Once the graph has handed down a value, a newly joined input receives it. Before
            // that, the first part with a value supplies the default: with Size 2 in A and then 3
            // in B, the graph's input shows 2, and both parts keep their own until it is set.
            if (merged.Given && !known)
                input->CopyValue(*merged.Input);
            else if (!merged.Given && !merged.Input->IsSet() && input->IsSet()) {
                merged.Input->CopyValue(*input);
                // Otherwise this default would look like a value set on the graph, and the loop
                // below would copy it over all targets.
                merged.Input->ClearChanged();
            }
        }
    }
    // Refilled in the order of mMerged, so an input's index may shift when parts or wiring change.
    while (Inputs()->Count())
        Inputs()->Remove((*Inputs())[0]);
    for (Merged& merged : mMerged) {
        Inputs()->Add(merged.Input.Get());
        if (merged.Input->IsChanged())
            PassDown(merged);
    }
}

FragmentGraph::Merged* FragmentGraph::MergedInput(const InParameter* target) {
    for (Merged& merged : mMerged)
        if (std::find(merged.Targets.begin(), merged.Targets.end(), target) != merged.Targets.end())
            return &merged;
    return nullptr;
}

OutParameter* FragmentGraph::Feeder(InParameter* input) {
    // Each round goes from an open input to the input that stands for it one graph further out,
    // until one has a source or no graph is left.
    while (input && !input->Source()) {
        FragmentGraph* graph = input->Owner() ? input->Owner()->Parent() : nullptr;
        const Merged* merged = graph ? graph->MergedInput(input) : nullptr;
        input = merged ? merged->Input.Get() : nullptr;
    }
    return input ? input->Source() : nullptr;
}

void FragmentGraph::PassDown(Merged& merged) {
    for (InParameter* target : merged.Targets)
        target->CopyValue(*merged.Input);
    merged.Input->ClearChanged();
    // Tells Scan to give the value to inputs that join later.
    merged.Given = true;
}

void FragmentGraph::PassInputs() {
    // The graph's own values go first, so nested graphs already hold them when they pass on
    // theirs.
    for (Merged& merged : mMerged)
        if (merged.Input->IsChanged())
            PassDown(merged);
    for (const AutoPtr<AFragment>& part : mParts)
        if (auto* graph = dynamic_cast<FragmentGraph*>(part.Get()))
            graph->PassInputs();
}

void FragmentGraph::Remove(AFragment* part) {
    const auto place =
        std::find_if(mParts.begin(), mParts.end(), [&](const AutoPtr<AFragment>& held) { return held.Get() == part; });
    if (place == mParts.end())
        return;
    // May be the last reference once the part is erased, and part is still written to after that.
    AutoPtr<AFragment> held = *place;
    // Both directions are cut: first inputs in the part that are fed from outside it, then inputs
    // elsewhere in the graph that it feeds. Wires inside the part stay.
    ForEachInput(*part, [&](InParameter& input) {
        if (input.Source() && !IsWithin(OwnerOf(input.Source()), part))
            input.Source(nullptr);
    });
    ForEachInput(*this, [&](InParameter& input) {
        if (input.Source() && IsWithin(OwnerOf(input.Source()), part) && !IsWithin(input.Owner(), part))
            input.Source(nullptr);
    });
    // Goes backwards, so that removing one output does not shift those still to be visited.
    for (int i = Outputs()->Count(); i-- > 0;)
        if (IsWithin(Output(i)->Owner(), part))
            Outputs()->Remove(Output(i));
    mParts.erase(place);
    part->mParent = nullptr;
    Scan();
    PartsChanged();
}

/// One call of Interpret: before a part runs, what feeds its wanted inputs runs.
struct FragmentGraph::Run {
    FragmentGraph& Top;
    ScriptInterpreter* Interpreter;
    std::uint64_t Id;

    // Runs what feeds the input. If it has no source, the search moves to the graph input that
    // stands for it, but not to graphs around Top. The feeder runs before PassDown, so that the
    // targets get the value of this run.
    void Feed(InParameter* input, AFragment* owner) {
        if (OutParameter* source = input->Source()) {
            Part(source->Owner(), source);
            return;
        }
        FragmentGraph* graph = owner == &Top ? nullptr : owner->mParent;
        Merged* merged = graph ? graph->MergedInput(input) : nullptr;
        if (!merged)
            return;
        Feed(merged->Input.Get(), graph);
        if (merged->Input->IsChanged())
            PassDown(*merged);
    }

    void Part(AFragment* part, OutParameter* asked) {
        if (!part || part->mLastRun == Id)
            return;
        // Marked before feeding, so a ring of wires ends here, and a part that feeds several
        // others runs once a call.
        part->mLastRun = Id;
        AutoPtr<AFragment> held = part;
        for (int i = 0; i < part->Inputs()->Count(); ++i)
            if (part->WantsInput(i))
                Feed(part->Input(i), part);
        IScriptDebugHook* hook = IScriptDebugHook::mDebugHook;
        if (auto* script = dynamic_cast<Graphics::ScriptFragment*>(part)) {
            if (hook)
                hook->BeginFragment(part, Interpreter, asked);
            script->Render(Interpreter);
            if (hook)
                hook->EndFragment(part, Interpreter);
        } else if (auto* procedure = dynamic_cast<AProcFragment*>(part)) {
            // After a failed Initialize the part still counts as done for this call; the next
            // Interpret that reaches it tries again.
            if (!procedure->IsInitialized() && !procedure->Initialize())
                return;
            if (hook)
                hook->BeginProcedure(part, Interpreter);
            procedure->Run(Interpreter);
            if (hook)
                hook->EndFragment(part, Interpreter);
        }
    }
};

void FragmentGraph::Interpret(ScriptInterpreter* interpreter) {
    // Shared by all graphs, so that two calls do not get the same id. The first is 1, as mLastRun
    // starts at 0.
    static std::uint64_t runs = 0;
    AutoPtr<FragmentGraph> held = this;
    Run run{*this, interpreter, ++runs};
    for (int i = 0; i < Outputs()->Count(); ++i)
        run.Part(Output(i)->Owner(), Output(i));
    // A graph that gives nothing out is run for what it does.
    if (Outputs()->Count() == 0)
        for (int i = 0; i < PartCount(); ++i)
            run.Part(Part(i), nullptr);
}

} // namespace VYR::Devices
