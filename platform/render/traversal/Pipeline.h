// Walks a world through a chain of agents. Draw thread.
#pragma once

#include "render/traversal/ListOfAgents.h"

namespace VYR::Graphics {

class Pipeline {
public:
    /// Groups and cells inside each other; what lies deeper isn't found. A scene that contains itself must not end the
    /// process.
    static constexpr std::size_t kDeepest = 800;

    Pipeline();
    ~Pipeline();
    ListOfAgents& Agents() { return mAgents; }
    /// Handed to the agents with each node.
    void AgentData(void* data) { mData = data; }
    /// Null world: nothing is drawn.
    void Run(ADrawContext&, IWorld*, IRenderCamera*, TraversalState&);

private:
    class Walk;
    ListOfAgents mAgents;
    void* mData = nullptr;
    /// One state for each depth of the scene, kept from run to run for its storage.
    std::vector<AutoPtr<TraversalState>> mStates;
};

} // namespace VYR::Graphics
