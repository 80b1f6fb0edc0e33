// Walks a world through a chain of agents. Draw thread.
#pragma once

#include "render/ListOfAgents.h"

namespace VYR::Graphics {

class Pipeline {
public:
    Pipeline();
    ~Pipeline();
    ListOfAgents& Agents() { return mAgents; }
    /// Null world: nothing is drawn.
    void Run(ADrawContext&, IWorld*, IRenderCamera*, TraversalState&);

private:
    class Walk;
    ListOfAgents mAgents;
    /// One state for each depth of the scene, kept from run to run for its storage.
    std::vector<AutoPtr<TraversalState>> mStates;
};

} // namespace VYR::Graphics
