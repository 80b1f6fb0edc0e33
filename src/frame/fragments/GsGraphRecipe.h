#pragma once

#include "render/fragments/FragmentGraph.h"
#include "render/objects/AutoPtr.h"

#include <map>
#include <string>
#include <string_view>

/// Builds a fragment graph from a list of steps, one a line:
///
///     part ID NAME              a fragment by its library name
///     graph ID NAME             an empty graph
///     call ID NAME              the part's name from now on
///     in ID.INPUT NAME          another name for an input; `out` for an output
///     own ID.INPUT [NUMBER...]  each graph keeps its own value, which may be given at once
///     none ID.INPUT             the same, without a target
///     set ID.INPUT NUMBER...
///     wire ID.OUTPUT ID.INPUT
///     into ID ID.OUTPUT         makes it the next output of that graph
///     give ID.OUTPUT            the same for the graph that is being built
///     keyword NAME
///
/// Outputs and inputs go by name or place, "*" stands for all outputs in order. For the thread that builds.
class GsGraphRecipe {
public:
    /// A part that the steps can use.
    void provide(std::wstring_view id, VYR::Devices::AFragment* part) { m_parts[std::wstring(id)] = part; }
    /// Stops at a part that can't be had: false then.
    bool build(std::wstring_view steps);
    VYR::Devices::AFragment* part(std::wstring_view id) const;
    VYR::Devices::FragmentGraph* graph() const { return m_graph.Get(); }
    /// Makes the graph a prototype of that name in the class factory. False when that is refused.
    bool enroll(const VYR::Objects::UString* name, int numericProperty = 0);

private:
    struct Port;
    Port port(const std::wstring& text) const;
    bool step(const std::wstring& line);
    void addOutputs(VYR::Devices::FragmentGraph& graph, const Port& from);

    VYR::Objects::AutoPtr<VYR::Devices::FragmentGraph> m_graph = new VYR::Devices::FragmentGraph;
    std::map<std::wstring, VYR::Objects::AutoPtr<VYR::Devices::AFragment>> m_parts;
};
