/*
 * Runs a chain of agents over a scene, depth first. Run activates the camera, then builds a Walk,
 * which begins the pass for the agents, and goes through the nodes. Each node gets the state of
 * its depth and passes through the agents, whose verdicts decide whether its children are visited.
 * Cells only narrow down which nodes are looked at and don't go through ProcessItems themselves.
 * At the end agents finish their items before they end the pass, with the draw manager flushed
 * after both steps.
 */
#include "render/traversal/Pipeline.h"

#include <algorithm>

#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/device/DrawManager.h"
#include "render/scene/GroupNode.h"
#include "render/scene/SpatialCells.h"

namespace VYR::Graphics {

/// One run: the agents of the pass and the recursion through the scene.
class Pipeline::Walk {
public:
    Walk(Pipeline& pipeline, ADrawContext& context, IWorld* world)
        : mPipeline(pipeline), mContext(context), mPool(&context) {
        for (int i = 0; i < pipeline.mAgents.Count(); ++i)
            if (AAgent* agent = pipeline.mAgents[i]) {
                // The answer tells whether the agent wants groups. Agents that decline still see
                // leaves, and both lists keep the order of the pipeline.
                const bool groups = agent->BeginPass(context, world, false);
                mAgents.push_back(agent);
                if (groups)
                    mGroupAgents.push_back(agent);
            }
    }

    void Nodes(IWorldIterator* nodes, const TraversalState& parent, const TraversalState::Inherited* inherited,
               std::size_t depth) {
        if (!nodes || depth > kDeepest)
            return;
        // May move the pointers while calls further up hold references to their states. That is
        // fine, since the states themselves are separate objects and stay where they are.
        if (mPipeline.mStates.size() <= depth)
            mPipeline.mStates.resize(depth + 1);
        if (!mPipeline.mStates[depth])
            mPipeline.mStates[depth] = new TraversalState;
        TraversalState& state = *mPipeline.mStates[depth].Get();
        // Asked before each node, so an abort from an agent unwinds all levels without fetching
        // more nodes.
        while (!mContext.Abort()) {
            ARenderNode* node = nodes->Next();
            if (!node)
                break;
            // What the agents have collected so far has to be drawn before the iterator
            // synchronizes.
            if (nodes->IsNextDeferred()) {
                Finish();
                nodes->Synchronized(mContext, mPipeline, &mPool);
            }
            if (node->IsCell())
                Cell(*node, parent, inherited, depth);
            else
                Node(node, state, parent, inherited, depth);
        }
        // The state outlives the run, so it is begun again without a node once the siblings are
        // through.
        state.Begin(nullptr, parent, nullptr);
    }

    void End(IWorld* world) {
        Finish();
        for (AAgent* agent : mAgents)
            agent->EndPass(mContext, world, mPool);
        DrawManager::Flush(mContext);
    }

private:
    void Finish() {
        for (AAgent* agent : mAgents)
            agent->FinishItems(mContext);
        DrawManager::Flush(mContext);
    }

    void Cell(ARenderNode& node, const TraversalState& parent, const TraversalState::Inherited* inherited,
              std::size_t depth) {
        auto* cell = InterfaceOf<ASpatialCell>(&node);
        // Boxes in a cell are of no use for content on screen, so its children are then walked one
        // by one.
        if (!cell || (inherited && inherited->OnScreen)) {
            Nodes(node.GetIterator(Traversal).get(), parent, inherited, depth + 1);
            return;
        }
        // A box is taken only if all agents want it. Under a matrix it is first brought to the
        // space the agents test in.
        const IteratorPtr nodes = cell->Find([&](const SBox3& box) {
            SBox3 placed = box;
            if (inherited && inherited->HasMatrix)
                placed.TransformAndRebox(inherited->Matrix);
            return std::all_of(mAgents.begin(), mAgents.end(),
                               [&](AAgent* agent) { return agent->WantsBox(mContext, placed, mPipeline.mData); });
        });
        // Agents hear of the cell only when no matrix lies above it, as the cell itself is handed
        // over untransformed.
        if (!inherited || !inherited->HasMatrix)
            for (AAgent* agent : mAgents)
                agent->EnterCell(mContext, *cell);
        // A cell adds a level of depth but no state of its own: its nodes get the same parent and
        // inherited values.
        Nodes(nodes.get(), parent, inherited, depth + 1);
    }

    void Node(ARenderNode* node, TraversalState& state, const TraversalState& parent,
              const TraversalState::Inherited* inherited, std::size_t depth) {
        state.Begin(node, parent, inherited);
        const bool group = node->HasChildren();
        for (AAgent* agent : group ? mGroupAgents : mAgents) {
            const int verdict = agent->ProcessItems(mContext, state, mPipeline.mData);
            // Drop ends the node and all below it. Another verdict than Continue only skips the
            // remaining agents, and children are still visited.
            if (verdict == Drop)
                return;
            if (verdict != Continue)
                break;
        }
        if (group) {
            if (IteratorPtr children = node->GetIterator(Traversal)) {
                TraversalState::Inherited below;
                state.ForChildren(below);
                Nodes(children.get(), state, &below, depth + 1);
            }
        } else if (IteratorPtr children = std::move(state.Children())) {
            Nodes(children.get(), state, inherited, depth + 1);
        }
    }

    Pipeline& mPipeline;
    ADrawContext& mContext;
    DrawContextPool mPool;
    std::vector<AAgent*> mAgents, mGroupAgents;
};

Pipeline::Pipeline() = default;
Pipeline::~Pipeline() = default;

void Pipeline::Run(ADrawContext& context, IWorld* world, IRenderCamera* camera, TraversalState& root) {
    if (!world)
        return;
    // A null or other kind of camera leaves the context's camera settings as they are.
    if (auto* activated = dynamic_cast<ARenderCamera*>(camera))
        activated->Activate(context);
    root.Context(&context);
    // Keeps the world alive should an agent let go of it during the walk.
    AutoPtr<IWorld> held = world;
    // Made after the camera is active, because its constructor already calls BeginPass.
    Walk walk(*this, context, world);
    walk.Nodes(world->GetIterator(Traversal).get(), root, nullptr, 0);
    walk.End(world);
}

} // namespace VYR::Graphics
