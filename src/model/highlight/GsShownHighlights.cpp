/*
 * Draws the leaves under highlighted places a second time in one view, once for each look.
 * GsShownHighlights keeps one GsHighlightCopy per highlighted step and a list of the outdated
 * ones; change, remove and content reports keep the two up to date, and refresh does the building.
 * A copy finds the instance to follow, empties its own leaves and has buildHighlightInstance make
 * new ones under the look's settings. Copies whose place isn't shown stay listed and are tried
 * again at the next refresh.
 */
#include "model/highlight/GsShownHighlights.h"

#include "drawables/containers/GsAttributeContainer.h"
#include "host/ZxGiDrawable.h"
#include "model/GsModel.h"
#include "model/GsStdGenericNode.h"
#include "model/highlight/GsHighlightTree.h"
#include "rendernodes/highlight/buildHighlightInstance.h"
#include "scene/GsDeviceState.h"
#include "scene/GsNodeRegistry.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <utility>

namespace {

/// Puts a look in force for the builders: they ask the walk and the device.
class LookScope {
public:
    // The former values are saved before any is overwritten. A look without settings switches the
    // device highlight off in the walk but leaves the device's own values alone.
    LookScope(GsViewState& view, const GsHighlightLook& look)
        : m_walk(view.walk()), m_device(view.deviceState()), m_style(m_walk.highlightStyle),
          m_deviceHighlight(m_walk.deviceHighlight) {
        if (m_device)
            m_settings = m_device->highlightSettings();
        m_walk.highlightStyle = int32_t(look.style);
        m_walk.deviceHighlight = look.settings && !look.settings->rollover;
        if (m_device && look.settings) {
            std::ranges::copy(look.settings->values, m_device->highlightSettings().values.begin());
            m_device->highlightSettings().flag = look.settings->rollover;
        }
    }
    ~LookScope() {
        m_walk.highlightStyle = m_style;
        m_walk.deviceHighlight = m_deviceHighlight;
        if (m_device)
            m_device->highlightSettings() = m_settings;
    }
    LookScope(const LookScope&) = delete;

private:
    GsViewWalk& m_walk;
    GsDeviceState* const m_device;
    GsDeviceState::HighlightSettings m_settings;
    const int32_t m_style;
    const bool m_deviceHighlight;
};

/// An entity that was erased and has come back has another node.
void renewNode(GsHighlightTarget& target, GsSceneModel* model) {
    // A node that is still alive is kept without a search, and so is the target of a null id,
    // which can't be looked up.
    if (model && !target.id.isNull() && (!target.node || target.node->hasFlag(GsNodeFlag::kErased)))
        target.node = findNodeForObject(*model, target.id);
}

} // namespace

// One place

GsHighlightCopy::GsHighlightCopy(GsShownHighlights& owner, GsHighlightStep& step, GsViewModelEntry& entry)
    : m_owner(owner), m_step(step), m_leaves(nullptr, entry.root(), GsNodeInstance::kHighlight) {}

GsHighlightCopy::~GsHighlightCopy() = default;

// A report only puts the copy on the owner's list, so several of them before the next refresh cost
// one rebuild.
void GsHighlightCopy::contentChanged() { m_owner.outdate(*this); }

/// Some looks mix in the entity's own colour and width.
void GsHighlightCopy::applyAttributes(GsViewState& view) const {
    // Nodes are gathered from the followed instance upwards and replayed from the back: the
    // outermost entity's attributes are drawn first, those of inner ones on top of them.
    std::vector<const GsNode*> nodes;
    for (const GsNodeInstance* step = followed(); step; step = step->parent())
        if (step->node() && step->node()->isKindOf(GsDrawableType::StdGenericNode))
            nodes.push_back(step->node());
    for (; !nodes.empty(); nodes.pop_back()) {
        const GsAttributeContainer* attributes = static_cast<const GsStdGenericNode*>(nodes.back())->worldResults();
        for (size_t i = 0; attributes && i < attributes->childCount(); ++i)
            if (GsDrawable* attribute = attributes->childAt(i);
                attribute && attribute->isKindOf(GsDrawableType::Attribute))
                attribute->draw(view);
    }
}

bool GsHighlightCopy::refresh(GsViewState& view) {
    GsNode* const target = m_step.target.node.get();
    // Another one may draw it now.
    if (followed() && target && followed()->node() != &target->shownBy())
        follow(nullptr);
    if (!followed()) {
        std::vector<GsNode*> path;
        // This runs from the place up to the root and leaves out steps without a node; the path is
        // reversed afterwards because the search wants the root first.
        for (GsHighlightStep* step = &m_step; step; step = step->parent) {
            renewNode(step->target, view.mainModel());
            if (step->target.node)
                path.push_back(step->target.node.get());
        }
        std::ranges::reverse(path);
        if (m_step.target.node) {
            GsNode& shown = m_step.target.node->shownBy();
            // The step's own node was pushed first, so after the reversal it is the last one. The
            // node that shows it takes its position in the path.
            path.back() = &shown;
            follow(shown.findInstanceForPath(view, path));
        }
    }
    // Old leaves go even when the place isn't found, so nothing stays highlighted where the view
    // no longer shows it.
    m_leaves.removeChildren();
    if (!followed())
        return false;
    constexpr uint32_t kPlainStyle = 6;
    // Tells the builder how many looks of this place came before: three looks are built with 0, 1
    // and 2.
    uint32_t looksBelow = 0;
    for (const GsHighlightLook& look : m_step.looks) {
        const LookScope scope(view, look);
        const TraitsRecordScope traits(view.traits(), look.style != kPlainStyle);
        if (look.style != kPlainStyle)
            applyAttributes(view);
        followed()->forEachLeafOfSubtree([&](GsInstance* leaf) {
            buildHighlightInstance(*leaf, m_leaves, view, look.markers.empty() ? nullptr : &look.markers,
                                   m_step.target.node.get(), looksBelow);
        });
        ++looksBelow;
    }
    return true;
}

// All of a view

GsShownHighlights::~GsShownHighlights() = default;

void GsShownHighlights::outdate(GsHighlightCopy& copy) {
    // Set even when the copy is listed already: one that was merely waiting for its place now has
    // a real change.
    m_changed = true;
    if (copy.m_place != 0)
        return;
    m_outdated.push_back(&copy);
    copy.m_place = m_outdated.size();
}

void GsShownHighlights::change(GsHighlightStep& step) {
    std::unique_ptr<GsHighlightCopy>& copy = m_copies[&step];
    if (!copy)
        copy = std::make_unique<GsHighlightCopy>(*this, step, m_entry);
    // Letting go of the instance makes the next refresh search the path anew instead of rebuilding
    // from the old place.
    copy->follow(nullptr);
    outdate(*copy);
}

void GsShownHighlights::remove(const GsHighlightStep& step) {
    // The whole subtree loses its copies. A step without one is passed over, but its children have
    // been visited by then.
    for (const auto& [key, child] : step.children)
        remove(*child);
    const auto found = m_copies.find(&step);
    if (found == m_copies.end())
        return;
    // The last entry fills the gap, so nothing needs shifting. With A, B, C listed and A at place
    // 1 removed, C gets place 1 and the list is C, B. This comes before the erase, which destroys
    // the copy.
    if (const size_t place = found->second->m_place; place != 0) {
        m_outdated.back()->m_place = place;
        m_outdated[place - 1] = m_outdated.back();
        m_outdated.pop_back();
    }
    m_copies.erase(found);
}

void GsShownHighlights::refresh(GsViewState& view) {
    if (const uint64_t stamp = view.frameColors().backgroundStamp; stamp > m_colorStamp) {
        m_colorStamp = stamp;
        for (const auto& [step, copy] : m_copies)
            outdate(*copy);
    }
    // The colour check above may have set this through outdate. From here on, what remains listed
    // is only waiting, and isOutdated counts that just when the scene is drawn.
    m_changed = false;
    std::vector<GsHighlightCopy*> waiting;
    for (GsHighlightCopy* copy : std::exchange(m_outdated, {})) {
        copy->m_place = 0;
        if (copy->refresh(view))
            continue;
        // Those without a shown place are numbered afresh from 1 in the new list, whatever place
        // they had in the old one.
        waiting.push_back(copy);
        copy->m_place = waiting.size();
    }
    m_outdated = std::move(waiting);
}
