/*
 * Rebuilds a world's two lists of agents, each in a new list that then replaces the old one.
 * Agents go in as clones whose level of detail strategy has an invisible threshold of 0, except
 * swap agents of the realizing list, which give way to an imposter swap agent. The order of the
 * old list is kept.
 */
#include "worlds/newDrawOrderWorld.h"

#include "common/GsNames.h"
#include "render/scene/PixelBasedLODStrategy.h"

using namespace VYR::Graphics;

namespace {

const UString* const lodStrategy = Intern(L"LOD Strategy");

// Changes a clone, so the agent in the world's list stays as it was; one without this input is
// copied unchanged.
void appendWithStrategy(ListOfAgents& list, const AAgent& agent) {
    std::unique_ptr<AAgent> copy(const_cast<AAgent&>(agent).Clone());
    if (AParameter* input = (*copy->Inputs())[lodStrategy]) {
        const AutoPtr<PixelBasedLODStrategy> strategy = new PixelBasedLODStrategy;
        strategy->InvisibleThreshold(0);
        input->AsCountedObject(strategy.Get());
    }
    list.Append(std::move(copy));
}

} // namespace

void setUpDrawOrderAgents(VYR::Tessaro::BaseDrawOrderWorld& world) {
    ListOfAgents merging;
    for (int i = 0; i < world.ConsolidationAgents().Count(); ++i)
        appendWithStrategy(merging, *world.ConsolidationAgents()[i]);
    world.ConsolidationAgents(std::move(merging));

    ListOfAgents realizing;
    for (int i = 0; i < world.RealizeAgents().Count(); ++i) {
        AAgent& agent = *world.RealizeAgents()[i];
        if (agent.GetInterface(GsName::SwapAgent)) {
            // Styles are laid over merged items, not over their parts.
            if (AAgent* swap = realizing.AddAgent(GsName::ImposterSwapAgent))
                (*swap->Inputs())[GsName::UseStyleGraph]->AsBool(false);
        } else {
            appendWithStrategy(realizing, agent);
        }
        // Asked of the old agent, so the state agent comes directly behind the copy.
        if (agent.GetInterface(GsName::DrawOrderSetZAgent))
            realizing.AddAgent(GsName::GsRenderStateAgent);
    }
    world.RealizeAgents(std::move(realizing));
}
