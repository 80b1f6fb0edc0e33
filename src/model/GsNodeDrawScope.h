#pragma once

#include "common/GsBounds.h"
#include "common/GsPtr.h"
#include "model/GsNodeConsolidation.h"

#include <cstdint>

class GsDrawable;
class GsMarkerOverrideStack;
class GsNode;
class GsStdGenericNode;
class GsViewState;

/// Content is dimmed as a whole, unless the host leaves it out.
void applyDimming(const GsNode& node, GsViewState& view);
/// Whether the host leaves the node out while the view dims others that may look like it.
bool isLeftUndimmed(const GsNode& node, const GsViewState& view);

/// A scene node's turn in a draw walk: steps down to the node's instance, opens a level of attributes, tells the draw
/// adapters who is being drawn, and takes all of it back at the end. Until then the node keeps its results, whatever
/// entities do to it while they draw; an invalidation takes effect at the end. Whoever draws keeps the node alive. On
/// the stack, main thread.
class GsNodeDrawScope {
public:
    /// An entity that says what it is begins when its GsEntityTraits carry that out, others begin here. Until then it
    /// is taken for a repetition of the former entity, if there is one that can serve.
    enum Beginning { kDescribesItself, kIsDescribed };
    GsNodeDrawScope(GsStdGenericNode& node, GsViewState& view, Beginning beginning = kIsDescribed);
    ~GsNodeDrawScope();
    GsNodeDrawScope(const GsNodeDrawScope&) = delete;

    /// The one whose attributes are in force before the node has said what it is; null without one.
    const GsFormerEntity* formerEntity() const noexcept { return m_formerEntity; }
    /// The node is an entity: what it draws from here on is nested in it.
    void enterEntity();
    /// With what was in force around the node, whatever it has said about itself since.
    void beginAgain();

private:
    void countEntity(int32_t step);

    GsStdGenericNode& m_node;
    GsViewState& m_view;
    const GsFormerEntity* m_formerEntity = nullptr;
    GsNode* m_formerNode = nullptr; // of the adapters
    GsPtr<GsMarkerOverrideStack> m_formerMarkers;
    int32_t m_formerRolloverOff;
    GsNodeConsolidation m_children;
    GsNodeConsolidation* m_formerChildren;
    GsNodeConsolidation* m_formerSiblings;
    bool m_outermost;
    bool m_entity = false;
};
