/*
 * Holds the default behaviour of agents and the list that owns them. The defaults let an agent
 * override only the steps it needs: it accepts groups, lets each node continue and defers nothing.
 * The list is filled from text or one by one through the class factory, and its agents are
 * destroyed through their own Delete.
 */
#include "render/traversal/ListOfAgents.h"

#include <algorithm>

#include "render/objects/ClassFactory.h"
#include "render/objects/ObjModel.h"

namespace VYR::Graphics {

AAgent::AAgent() : mInputs(new AParameterSet), mOutputs(new AParameterSet) {}
AAgent::~AAgent() = default;
bool AAgent::BeginPass(ADrawContext&, IWorld*, bool) { return true; }
int AAgent::ProcessItems(ADrawContext&, TraversalState&, void*) { return Continue; }
// Passes on to the shorter form, so an agent may override whichever of the two it needs.
void AAgent::EndPass(ADrawContext& context, IWorld* world, DrawContextPool&) { EndPass(context, world); }
void AAgent::EndPass(ADrawContext&, IWorld*) {}
TraversalStateArray AAgent::GetDeferred(ADrawContext&, DrawContextPool&) { return {}; }
AutoPtr<TraversalState> AAgent::GetDeferred(ADrawContext&) { return nullptr; }
void AAgent::Inputs(AParameterSet* inputs) { mInputs = inputs; }
void AAgent::Outputs(AParameterSet* outputs) { mOutputs = outputs; }

ListOfAgents::ListOfAgents() = default;
ListOfAgents::ListOfAgents(ListOfAgents&& other) noexcept : mAgents(std::move(other.mAgents)) { other.mAgents.clear(); }
// Swaps, so the agents held until now live on in the other list until that one is cleared or
// destroyed.
ListOfAgents& ListOfAgents::operator=(ListOfAgents&& other) noexcept {
    mAgents.swap(other.mAgents);
    return *this;
}
ListOfAgents::~ListOfAgents() { Clear(); }

void ListOfAgents::Clear() {
    // Each pointer is released first, otherwise the unique_ptr would destroy the agent a second
    // time after Delete.
    for (std::unique_ptr<AAgent>& agent : mAgents)
        if (AAgent* owned = agent.release())
            owned->Delete();
    mAgents.clear();
}

ListOfAgents ListOfAgents::FromText(const std::wstring& names) {
    ListOfAgents list;
    // For "A, B" the first round takes "A" and sets from to 2, the second takes " B" and sets it
    // to 5, past the size of 4. Empty text gives one round with an empty name.
    for (std::size_t from = 0; from <= names.size();) {
        std::size_t to = std::min(names.find(L',', from), names.size());
        std::wstring name = names.substr(from, to - from);
        from = to + 1;
        // For a blank name the search gives npos, which erases it all; the line after it then
        // works on an empty string.
        name.erase(0, name.find_first_not_of(L" \t\r\n"));
        name.erase(name.find_last_not_of(L" \t\r\n") + 1);
        if (!name.empty())
            list.AddAgent(Intern(name));
    }
    return list;
}

AAgent* ListOfAgents::AddAgent(const UString* name) {
    std::unique_ptr<AAgent> agent(ObjModel::Factory().Create<AAgent>(name));
    if (!agent)
        return nullptr;
    mAgents.push_back(std::move(agent));
    return mAgents.back().get();
}

void ListOfAgents::Append(std::unique_ptr<AAgent> agent) { mAgents.push_back(std::move(agent)); }
void ListOfAgents::Insert(int index, std::unique_ptr<AAgent> agent) {
    // In a list of three, -1 becomes 0 and 9 becomes 3, which appends.
    index = std::clamp(index, 0, Count());
    mAgents.insert(mAgents.begin() + index, std::move(agent));
}
std::unique_ptr<AAgent> ListOfAgents::Take(int index) {
    if (index < 0 || index >= Count())
        return nullptr;
    std::unique_ptr<AAgent> agent = std::move(mAgents[index]);
    mAgents.erase(mAgents.begin() + index);
    return agent;
}

} // namespace VYR::Graphics
