/*
 * Gives the nodes of a draw-order world their depths and puts off what has to be blended. The
 * agents share one DrawOrderTraversalState, attached to the traversal state: DrawOrderParentAgent
 * finds the node's attachment and parent, DrawOrderZAgent turns them into a depth, and
 * DrawOrderTransparencyAgent later sorts by that depth. The parent agent therefore has to come
 * before the Z agent. Transparent and antialiased items are gathered during the pass and drawn at
 * its end. Smaller depths are nearer, and the counters of a parent are atomic because several
 * threads may take depths from it.
 */
#include "frame/agents/DrawOrderAgents.h"

#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/StateSetter.h"
#include "render/effects/RenderItem.h"
#include "render/effects/StockEffects.h"
#include "render/objects/ClassFactory.h"
#include "worlds/DrawOrderAgent.h"
#include "worlds/DrawOrderLODConsolidation.h"
#include "worlds/DrawOrderTraversalState.h"
#include "worlds/DrawZDepthSegment.h"

#include <algorithm>
#include <utility>

using namespace VYR::Graphics;

namespace VYR::Tessaro {

namespace {

using OrderState = DrawOrderTraversalState;
using Parent = DrawOrderTraversalState::DrawOrderParent;

template <class A>
class NamedAgent : public DrawOrderAgent {
public:
    // Interned once for each agent class, so GetInterface can compare pointers instead of text.
    // The class A has to supply kName.
    static const UString* Name() {
        static const UString* const name = Intern(A::kName);
        return name;
    }
    void* GetInterface(const UString* id) override { return id == Name() ? this : nullptr; }
    const UString* ClassName() const override { return Name(); }
    AAgent* Clone() override { return copy<A>(); }
};

OrderState* orderOf(const TraversalState& state) {
    return static_cast<OrderState*>(state.ClientState(OrderState::InterfaceID));
}

float spacingOf(const NodeAttachment& place) { return place.segment ? place.segment->Owner().ZSpacing() : 0; }

/// False when the limit is there already.
bool raise(std::atomic<float>& limit, float value) {
    // A failed exchange loads the value another thread has put there into present, so the loop
    // ends as soon as that value is high enough. True means that this call did the raising.
    float present = limit;
    while (present < value)
        if (limit.compare_exchange_weak(present, value))
            return true;
    return false;
}

void raiseLimits(const Parent& parent, float z) {
    for (const Parent* outer = parent.enclosing.Get(); outer; outer = outer->enclosing.Get())
        raise(outer->attachment->limit, z - outer->baseZ);
}

/// Where the depths start that a node hands out.
void setBase(Parent& parent, bool withinOuter) {
    const Parent* outer = withinOuter ? parent.enclosing.Get() : nullptr;
    parent.maximumZ = outer ? outer->maximumZ : 0;
    // Within an outer parent, a z of 1 stands for the depth that parent has reached, and less lies
    // before it: with runningZ 0.75 and z 0.875 the base is 0.625. Without one, z is the base
    // itself.
    parent.baseZ = (outer ? outer->runningZ - 1 : 0) + parent.attachment->z;
    parent.runningZ = parent.baseZ;
    // Here maximumZ is the nearest depth at which parts may start. With baseZ 0.5, w 0.125 and a
    // spacing of 0.03125, nearest is 0.40625. It is taken over unless the value inherited from
    // outside is farther away already. A w of 0 sets no bound of its own.
    if (const float w = parent.attachment->w; w > 0) {
        const float nearest = parent.baseZ - w + spacingOf(*parent.attachment);
        if (parent.maximumZ > nearest)
            raiseLimits(parent, nearest);
        else
            parent.maximumZ = nearest;
    }
}

class DrawOrderParentAgent final : public NamedAgent<DrawOrderParentAgent> {
public:
    static constexpr const wchar_t* kName = L"DrawOrderParentAgent";
    bool BeginPass(ADrawContext&, IWorld* walked, bool) override {
        beginPass(walked);
        return true;
    }
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        if (!world())
            return Continue;
        ARenderNode* node = state.RenderNode();
        auto* group = InterfaceOf<BaseGroupNode>(node);
        auto* inner = group ? InterfaceOf<BaseDrawOrderWorld>(group->World()) : nullptr;
        OrderState* order = orderOf(state);
        if (!order)
            order = static_cast<OrderState*>(state.Attach(OrderState::InterfaceID));
        if (!order)
            return Continue;
        // A group that holds a draw-order world switches to that world. Other nodes keep the world
        // already set, and the agent's own serves only when there is none.
        if (inner || !order->world)
            order->world = inner ? inner : world();
        order->attachment = order->world->AttachmentOf(node);
        if (!node || !node->IsOriginal()) {
            order->isConsolidated = true;
        } else if (!order->attachment) {
            // The first node without an attachment is a part of its parent and gets depths from
            // it. The mark then stays, so a node that meets it already set counts as consolidated
            // and takes its depth from DrawOrderLODConsolidation.
            order->isConsolidated |= order->withinNode;
            order->withinNode = true;
        } else {
            order->isConsolidated = order->withinNode;
            if (!order->isConsolidated && !(order->parent && order->parent->attachment == order->attachment)) {
                // The new parent keeps the present one as its enclosing parent. One with the same
                // attachment is not stacked again, which would count its z twice.
                order->parent = new Parent(order->parent.Get(), order->attachment);
                if (group) // only what has items meets the next agent, and its parts must find a start
                    setBase(*order->parent, true);
            }
        }
        return Continue;
    }
};

class DrawOrderZAgent final : public NamedAgent<DrawOrderZAgent> {
public:
    static constexpr const wchar_t* kName = L"DrawOrderSetZAgent";
    bool BeginPass(ADrawContext& context, IWorld* walked, bool) override {
        beginPass(walked);
        context.DrawOrderZ(0);
        return false;
    }
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        if (OrderState* order = world() ? orderOf(state) : nullptr)
            setZ(*order, state);
        return Continue;
    }
    void EndPass(ADrawContext& context, IWorld*) override { context.DrawOrderZ(0); }

private:
    static void setZ(OrderState& order, const TraversalState& state) {
        // Without a node the depth stays as it was.
        if (order.isConsolidated) {
            if (const ARenderNode* node = state.RenderNode())
                order.z = DrawOrderLODConsolidation::ZOf(*node);
            return;
        }
        // Asked before a parent is made below, since a node that becomes its own parent is not a
        // part.
        const bool isPart = order.parent && !order.attachment;
        if (!order.parent) {
            if (!order.attachment)
                return;
            order.parent = new Parent(nullptr, order.attachment);
        }
        Parent& parent = *order.parent;
        if (!order.withinNode)
            setBase(parent, isPart);
        // A node with an attachment stands at its base, while a part takes the next free depths.
        // At least one item is counted, since none would give takeZ a negative size.
        order.z = isPart ? takeZ(parent, std::max<int>(1, int(state.Items().size())), *order.world) : parent.baseZ;
    }

    /// The next depths below a parent, one for each item.
    static float takeZ(Parent& parent, int items, const BaseDrawOrderWorld& world) {
        // Three items with a step of 0.01 span 0.02. From a runningZ of 0.5 and with a spacing of
        // 0.1 they take 0.5 to 0.48, and the next caller starts at 0.38. Taking and lowering are
        // one atomic step, so two threads don't get the same range.
        const float size = float(items - 1) * world.ZStep();
        const float first = parent.runningZ.fetch_sub(world.ZSpacing() + size), last = first - size;
        NodeAttachment& place = *parent.attachment;
        if (raise(place.limit, last - parent.baseZ) && place.w > 0 && place.w - spacingOf(place) < place.limit)
            raiseLimits(parent, last);
        // Once the depths have run past maximumZ, further parts all start there and no longer lie
        // apart.
        return std::max(parent.maximumZ, first);
    }
};

class DrawOrderTransparencyAgent final : public NamedAgent<DrawOrderTransparencyAgent> {
public:
    static constexpr const wchar_t* kName = L"DrawOrderTransparencyAgent";
    bool BeginPass(ADrawContext&, IWorld* walked, bool) override {
        beginPass(walked);
        return false;
    }
    int ProcessItems(ADrawContext& context, TraversalState& state, void*) override {
        OrderState* order = world() ? orderOf(state) : nullptr;
        if (!order || (!order->parent && !order->attachment))
            return Continue;
        if (!order->parent)
            order->parent = new Parent(nullptr, order->attachment);

        context.ExtraColorAndAlpha(state.ExtraColorAndAlpha()); // it may bring the transparency
        // When the context antialiases, smooth solid items are drawn now and again later;
        // otherwise only later.
        const bool keepsAntialiased = context.Antialias() != 0;
        AutoPtr<TraversalState> transparent, antialiased;
        auto& items = state.Items();
        for (size_t i = 0; i < items.size(); ++i) {
            // What only hides does so whatever its opacity.
            if (!items[i] || (items[i]->Ordinary() && items[i]->Ordinary()->RenderHidden()))
                continue;
            // The context's override wins over the item's own effect, here as a test for
            // transparency too.
            EffectInstance* effect = context.OverrideEffect() ? context.OverrideEffect() : items[i]->EffectInst();
            if (!effect)
                continue;
            // Moved, not copied: of opaque, transparent, opaque the pass keeps the first and
            // third, and the copy holds the second at index 1. Transparency is tested first, so a
            // transparent item with antialiasing goes only into the transparent list.
            if (effect->IsTransparent(context, state.Level())) {
                later(state, transparent)[i] = std::exchange(items[i], nullptr);
            } else if (const auto* solid = dynamic_cast<SolidEffectInstance*>(effect);
                       solid && solid->AntialiasEnabled()) {
                later(state, antialiased)[i] = items[i];
                if (!keepsAntialiased)
                    items[i] = nullptr;
            }
        }
        m_transparent->Add(transparent.Get());
        m_antialiased->Add(antialiased.Get());
        if (!transparent && !antialiased)
            return Continue;
        // Drawing is skipped only if every item has been moved away.
        return std::ranges::any_of(items, [](const auto& item) { return bool(item); }) ? Continue : NothingToDraw;
    }
    void EndPass(ADrawContext& context, IWorld*, DrawContextPool& pool) override {
        StateSetter states(context.VirtualDevice());
        drawDeferred(context, states, &pool);
    }

    bool drawsDeferred() const override { return true; }
    void drawDeferred(ADrawContext& context, StateSetter& states, DrawContextPool* pool) override {
        AVirtualDevice* device = context.VirtualDevice();
        // The lists are swapped for empty ones before anything else, so the next pass starts
        // afresh even when the method returns early. Without a device the gathered items are
        // dropped.
        const AutoPtr<TraversalStateList> transparent = std::exchange(m_transparent, new TraversalStateList);
        const AutoPtr<TraversalStateList> antialiased = std::exchange(m_antialiased, new TraversalStateList);
        if (!device || (transparent->Count() == 0 && antialiased->Count() == 0))
            return;
        context.Deferred(true);
        transparent->Sort(sortKey);
        // Blending that is already set stays untouched. Otherwise colour is mixed by source alpha,
        // while alpha adds up as coverage: 0.5 over 0.5 gives 0.75. Depth is tested but not
        // written, so that one transparent item doesn't hide another.
        if (!states.IsBlendSet(0)) {
            states.SourceBlend(kSourceAlpha);
            states.DestinationBlend(kInvSourceAlpha);
            states.AlphaDestinationBlend(kInvSourceAlpha);
            states.AlphaSourceBlend(kOne);
            states.BlendEnable(true, 0);
            states.DepthWrite(false);
            states.DepthFunction(kLessEqual);
            states.Commit();
        }
        const AutoPtr<ARasterizerState> rasterizer = device->RasterizerState(); // nodes may bring their own
        // Only the antialiased list may be split over the pool. The transparent one is drawn after
        // it on a single context, because the result of blending depends on the sorted order.
        if (pool)
            antialiased->ParallelDraw(*pool);
        else
            antialiased->Draw(context);
        transparent->Draw(context);
        device->SetRasterizerState(rasterizer.Get());
        states.Restore();
        context.DrawOrderZ(0);
        context.Deferred(false);
    }

private:
    /// The items of a copy that is drawn later, each at its own index.
    static std::vector<AutoPtr<IRenderItem>>& later(const TraversalState& state, AutoPtr<TraversalState>& copy) {
        // Made at first need, so a null copy tells ProcessItems that nothing was put off. The item
        // list gets the full length, as callers write at the index of the original.
        if (!copy) {
            copy = state.NewTraversalState();
            copy->SyncObject(nullptr);
            copy->Items().resize(state.Items().size());
        }
        return copy->Items();
    }
    static float sortKey(const TraversalStateList&, const TraversalState& state) {
        const OrderState* order = orderOf(state);
        // A state without an order is sorted as if at depth 1.
        return order ? order->z : 1;
    }

    AutoPtr<TraversalStateList> m_transparent = new TraversalStateList, m_antialiased = new TraversalStateList;
};

} // namespace

} // namespace VYR::Tessaro

using namespace VYR::Tessaro;

void registerDrawOrderAgents(ClassFactory& factory) {
    factory.AddObject(DrawOrderParentAgent::Name(), new DrawOrderParentAgent);
    factory.AddObject(DrawOrderZAgent::Name(), new DrawOrderZAgent);
    // Registered under the ID with which DrawOrderParentAgent attaches it and orderOf looks it up.
    factory.AddObject(OrderState::InterfaceID, new OrderState);
    factory.AddObject(DrawOrderTransparencyAgent::Name(), new DrawOrderTransparencyAgent);
}

// Mirrors registerDrawOrderAgents: whatever is added there has to be removed here under the same
// name.
void unregisterDrawOrderAgents(ClassFactory& factory) {
    factory.RemoveObject(DrawOrderParentAgent::Name());
    factory.RemoveObject(DrawOrderZAgent::Name());
    factory.RemoveObject(OrderState::InterfaceID);
    factory.RemoveObject(DrawOrderTransparencyAgent::Name());
}
