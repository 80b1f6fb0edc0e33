// Fragments wired output to input; itself a fragment, so graphs nest. Runs lazily, each part at most once a call.
#pragma once

#include <vector>

#include "render/fragments/AFragment.h"

namespace VYR::Devices {

class FragmentGraph : public AFragment {
    VYR_INTERFACE(FragmentGraph, AFragment, L"FragmentGraph")
    FragmentGraph();
    /// Deep: parts and nested graphs cloned, wired, merged and named as in the original.
    FragmentGraph(const FragmentGraph&);
    ~FragmentGraph() override;
    FragmentGraph* Clone() override;

    /// One output may feed many inputs; a second call replaces the source. Either null: nothing.
    static void Connect(OutParameter* output, InParameter* input);
    /// Makes the output the graph's next one. The topmost fragment that holds its owner, and all that feeds it,
    /// become parts.
    void AddGraph(OutParameter* output, bool shared = false);
    /// Scans again after a part gained, lost or renamed an input. Graph inputs that stay keep their object and value.
    void RescanInputs(bool, bool);
    int PartCount() const { return static_cast<int>(mParts.size()); }
    AFragment* Part(int index) const;
    AFragment* Part(const UString* name) const;
    /// Takes a part out, with its connections and its outputs.
    void Remove(AFragment* part);
    void Interpret(ScriptInterpreter*);
    /// The output that feeds an input, also through the inputs of graphs around it.
    static OutParameter* Feeder(InParameter* input);

protected:
    /// Copies values set on the graph into the inputs that they stand for, through nested graphs too.
    void PassInputs();
    /// Called after parts or wiring changed.
    virtual void PartsChanged() {}

private:
    friend class AFragment;
    /// One input of the graph and the part inputs that it stands for.
    struct Merged {
        AutoPtr<InParameter> Input;
        const UString* Key;
        std::vector<InParameter*> Targets;
        bool Given = false; ///< a value of the graph's own was handed down
    };
    struct Run;
    void Scan();
    void TakeIn(AFragment* part);
    Merged* MergedInput(const InParameter* target);
    static void PassDown(Merged&);
    /// The part of this graph that holds the fragment, or the topmost fragment around it when none does.
    AFragment* Holder(AFragment*) const;

    std::vector<AutoPtr<AFragment>> mParts;
    std::vector<Merged> mMerged;
};

} // namespace VYR::Devices
