// What a pick hands to its agents with each node. Internal to the stage and its agents.
#pragma once

#include <vector>

#include "render/device/ADrawContext.h"
#include "render/scene/GFXItemIntersection.h"
#include "render/scene/SelectionContext.h"

namespace VYR::Graphics {

struct Pick {
    SelectionContext& Selection;
    IIntersectionList& Hits;
    /// Where each hit is seen, in the order of the list: x, y and depth.
    std::vector<double3> Seen;

    /// Tells that the node isn't in the region. The answer true ends the walk.
    void Miss(ADrawContext& context, ARenderNode* node) {
        if (!Selection.OnMiss)
            return;
        AutoPtr<IIntersection> record = new GFXItemIntersection(node, 0, NotHit);
        SelectionCBData data(record.Get(), Selection.Data);
        if (Selection.OnMiss(data))
            context.Abort(true);
    }
    /// The inside of a drawable is searched for something that lies outside.
    bool CulledIsMiss() const { return Selection.Kind == 1 && !Selection.OnHit; }

    void Measure(const ADrawContext& context, const TraversalState& state) {
        const int count = Hits.Count();
        if (static_cast<int>(Seen.size()) >= count)
            return;
        Matrix4<double> toClip = context.ExactViewProjection(), node;
        if (state.FullMatrix(node))
            toClip = node * toClip;
        for (int i = static_cast<int>(Seen.size()); i < count; ++i) {
            // A group may report what it found further below: points lie in the space of the hit node.
            const ARenderNode* hitNode = Hits.Item(i)->HitNode();
            const bool below = hitNode && hitNode != state.RenderNode() && hitNode->WorldMatrix(node);
            const double4 place(Hits.Item(i)->Point(), 1);
            const double4 p =
                below ? context.ExactViewProjection().Transform(node.Transform(place)) : toClip.Transform(place);
            Seen.push_back(p.w != 0 ? double3(p.x / p.w, p.y / p.w, p.z / p.w) : double3());
        }
    }
};

} // namespace VYR::Graphics
