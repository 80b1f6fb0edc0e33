/*
 * Brackets the drawing of one scene node. The constructor saves what the walk, the traits and the
 * draw adapters hold and puts the node's own values there, then either takes over the state of a
 * former sibling that can serve or goes on from the surrounding state and applies dimming. The
 * destructor draws what the children gathered while the node's state is still in force, and only
 * then restores what was saved. Scopes nest through the walk's children and siblings pointers, so
 * they must end in the reverse order of their beginning.
 */
#include "model/GsNodeDrawScope.h"

#include "capture/QorViewportDraw.h"
#include "capture/QorWorldDraw.h"
#include "model/GsModel.h"
#include "model/GsStdGenericNode.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsViewState.h"
#include "scene/state/GsMarkerOverrideStack.h"
#include "scene/state/GsTraitsStack.h"
#include "shading/GsDimmingMaterial.h"

#include <utility>

bool isLeftUndimmed(const GsNode& node, const GsViewState& view) {
    const GsModel* model = view.isDimming() ? toGsModel(view.walk().model) : nullptr;
    return model && node.hasFlag(GsNodeFlag::kHeldById) && model->dimmingExclusions().contains(node.objectId());
}

void applyDimming(const GsNode& node, GsViewState& view) {
    if (!view.isDimming() || view.currentStyleRecord().misc().prop25Mode == 0)
        return;
    using Bundle = GsAttributeBundle;
    Bundle& bundle = view.traits().bundle();
    const uint32_t before = bundle.common().dimming;
    const GsModel* model = toGsModel(view.walk().model);
    // Without a model, or while the model has no exclusion marked, the node counts as excluded and
    // isn't dimmed.
    const bool isExcluded = !model || !model->isDimmingExclusionMarked() || isLeftUndimmed(node, view);
    // What stands around it says so from the start, as nodes learn only later whether they nest.
    const bool isInside = (before & (Bundle::kNotDimmed | Bundle::kInsideNotDimmed)) != 0;
    // A node within one that is left out stays undimmed though it isn't excluded itself: if before
    // holds kNotDimmed, isInside is true and the bit is kept.
    const bool isDimmed = !isInside && !isExcluded;
    bundle.setCommon(&Bundle::CommonAttributes::dimming,
                     isDimmed ? uint32_t(Bundle::kDimmed) : before | Bundle::kNotDimmed);
    if (isDimmed)
        applyDimmingMaterial(bundle); // also on content without a material
}

// The parent's gathering becomes the siblings of this node, and m_children takes over for what is
// drawn inside it. m_formerSiblings is set from m_formerChildren, so their order in the class
// matters.
GsNodeDrawScope::GsNodeDrawScope(GsStdGenericNode& node, GsViewState& view, Beginning beginning)
    : m_node(node), m_view(view), m_formerMarkers(view.traits().saveMarkerOverrides()),
      m_formerRolloverOff(view.walk().rolloverOff), m_formerChildren(std::exchange(view.walk().children, &m_children)),
      m_formerSiblings(std::exchange(view.walk().siblings, m_formerChildren)),
      m_outermost(!node.hasFlag2(GsNodeFlag2::kDrawing)) {
    // m_outermost was read before this line. A second scope for a node that is already drawing
    // therefore finds the flag set and leaves endDrawing to the outer one.
    node.setFlag2(GsNodeFlag2::kDrawing);
    view.traits().restoreMarkerOverrides(nullptr); // those around it are found by whoever picks
    view.traits().pushNode(node);
    if (const ViewWorldDrawPair* adapters = view.walk().adapters) {
        m_formerNode = adapters->worldDraw->node;
        adapters->worldDraw->node = adapters->viewportDraw->node = &node;
    }
    if (const GsNodeConsolidation* siblings = view.walk().siblings; siblings && beginning == kDescribesItself)
        if (const GsFormerEntity* former = siblings->formerEntities.latest(); former && former->canServe(node, view))
            m_formerEntity = former;
    pushTraitsState(view, m_formerEntity ? &m_formerEntity->state : nullptr);
    view.setCurrentDrawable(&node);
    if (m_formerEntity)
        return;
    view.traits().lockEntity();
    if (beginning == kIsDescribed)
        view.traits().startEntity(node.changeStamp());
    applyDimming(node, view);
}

// Dimming is applied here because the constructor returns before it when a former entity serves.
void GsNodeDrawScope::beginAgain() {
    m_view.traits().beginUnlikeOthers();
    m_view.traits().startEntity(m_node.changeStamp());
    applyDimming(m_node, m_view);
}

GsNodeDrawScope::~GsNodeDrawScope() {
    m_children.finish(m_view);
    m_view.walk().children = m_formerChildren;
    m_view.walk().siblings = m_formerSiblings;
    if (m_entity)
        countEntity(-1);
    GsTraitsStack& traits = m_view.traits();
    if (!traits.instanceAboveNew(m_node))
        if (GsNodeInstance* instance = traits.currentInstance(); instance && instance->node() == &m_node)
            instance->attachDeferredLeaves(nullptr);
    popTraitsState(m_view);
    traits.restoreMarkerOverrides(std::move(m_formerMarkers));
    m_view.walk().rolloverOff = m_formerRolloverOff;
    if (const ViewWorldDrawPair* adapters = m_view.walk().adapters)
        adapters->worldDraw->node = adapters->viewportDraw->node = m_formerNode;
    traits.popChildInstance();
    if (m_outermost)
        m_node.endDrawing();
}

void GsNodeDrawScope::enterEntity() {
    // However often this is called, one step is counted, and the destructor takes just that one
    // back.
    if (!std::exchange(m_entity, true))
        countEntity(1);
}

void GsNodeDrawScope::countEntity(int32_t step) {
    if (const ViewWorldDrawPair* adapters = m_view.walk().adapters) {
        adapters->worldDraw->nesting += step;
        adapters->viewportDraw->nesting += step;
    }
    // Only the walk writes it: there is no need to lock out others, which takes long.
    std::atomic<int32_t>& nested = m_view.walk().regeneration.nested;
    nested.store(nested.load(std::memory_order_relaxed) + step, std::memory_order_relaxed);
}
