/*
 * Turns freshly recorded content into the forms in which it is kept, and picks the form to draw.
 * GsStdContainer::optimized decides between a single tessellation, a set ordered by parameter
 * value, a modifier set and a plain geometry container. A tessellation set draws its first member.
 * A modifier set keeps one content per view and place, described by a GsViewRecord, and reuses it
 * while the record still fits; otherwise it lets the entity draw again into a new container.
 * Wrapping content in a GsTessellation moves the children out of the source, so bounds have to be
 * read beforehand.
 */
#include "model/regeneration/GsTessellation.h"

#include "capture/QorViewportDraw.h"
#include "capture/QorWorldDraw.h"
#include "common/GsHostQueries.h"
#include "common/MatrixStack.h"
#include "drawables/containers/GsIndexedGeomContainer.h"
#include "drawables/containers/GsOptimizedGeomContainer.h"
#include "drawables/containers/GsStdContainer.h"
#include "drawables/primitives/appendTristripPoints.h"
#include "host/Spanlet.h"
#include "host/ZxArray.h"
#include "host/ZxGsDrawableLink.h"
#include "model/GsModel.h"
#include "model/regeneration/GsRegenPacket.h"
#include "scene/GsLinetypeNode.h"
#include "scene/GsNode.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsSceneModel.h"
#include "scene/GsTraversalRequest.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <utility>

// The source's properties are read first, then its children are taken over rather than copied.
GsTessellation::GsTessellation(GsStdContainer& source)
    : m_hasNodes(source.hasNodes()), m_deviation(source.parameterValue()), m_flags(source.flags()) {
    setInheritedFlag(source.inheritedFlag());
    m_children = source.takeChildren();
}

void GsTessellation::accept(GsVisitor& visitor) { visitor.visitTessellation(*this); }

GsBounds GsTessellation::bounds() const {
    GsBounds box;
    MatrixStack stack;
    // Computed anew on each call, starting from an empty matrix stack, so the box is in the
    // tessellation's own space. The children must not be null.
    for (const auto& child : m_children.items)
        child->addTransformedBounds(box, stack);
    return box;
}

void GsTessellation::addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const {
    stack.addTo(bounds, this->bounds());
}

GsPtr<GsContainer> GsTessellation::cloneForSubHighlight(const GsMarkerList& markers) const {
    // The clone is a plain working container, not a tessellation; GsTessellationSet wraps it again
    // and relies on that type.
    const GsPtr<GsStdContainer> clone = m_children.cloneForSubHighlight(markers, inheritedFlag());
    if (clone)
        clone->setFlags(m_flags);
    return clone;
}

void GsTessellation::selectTristrips(GsDrawableList& found) const { collectTristrips(m_children.items, found); }
void GsTessellation::selectRenderBuffers(GsDrawableList& found) const {
    collectDrawablesOfType(m_children.items, GsDrawableType::RenderBuffer, found);
}

// Bounds and flags are copied here, so the set has to be built before a GsTessellation takes the
// source's children.
GsTessellationSet::GsTessellationSet(const GsStdContainer& source, GsNode* sourceNode)
    : m_parameterKind(source.parameterKind()), m_flags(source.flags()), m_bounds(source.bounds()),
      m_sourceNode(sourceNode) {
    setInheritedFlag(source.inheritedFlag());
}

GsLODInstanceProducer& GsTessellationSet::levels() {
    // Made on first use, then kept.
    if (!m_levels)
        m_levels = new GsLODInstanceProducer(m_sourceNode);
    return *m_levels;
}

void GsTessellationSet::accept(GsVisitor& visitor) { visitor.visitTessellationSet(*this); }

void GsTessellationSet::addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const {
    stack.addTo(bounds, this->bounds());
}

GsBounds GsTessellationSet::bounds() const {
    // The last tessellation, the one with the lowest parameter, stands for the set. If it contains
    // nodes its box is measured anew; otherwise the stored box serves.
    return !isEmpty() && m_tessellations.back()->hasNodes() ? m_tessellations.back()->bounds() : m_bounds;
}

void GsTessellationSet::addTessellation(GsPtr<GsTessellation> tessellation, const GsBounds& bounds) {
    const double low = tessellation->parameterValue();
    // The list runs from high to low values. With 4 and 1 present, 2 goes before the 1, giving 4,
    // 2, 1; an equal value goes behind those already there.
    const auto place = std::find_if(m_tessellations.begin(), m_tessellations.end(),
                                    [&](const auto& other) { return other->parameterValue() < low; });
    const bool isLast = place == m_tessellations.end();
    // The newest tessellation becomes the current one wherever it lands, which the two select
    // methods use. It is copied before the pointer is moved into the list.
    m_current = tessellation;
    m_tessellations.insert(place, std::move(tessellation));
    // The stored box belongs to the lowest value: adding 0.5 to 4, 2, 1 replaces it, adding 3
    // doesn't.
    if (isLast)
        m_bounds = bounds;
}

void GsTessellationSet::drawTessellation(GsViewState& view, GsNode* node, GsTessellation& tessellation) {
    // Held while it draws, in case the set drops it meanwhile.
    const GsPtr<GsTessellation> kept(&tessellation);
    kept->drawChildren(view, node);
}

void GsTessellationSet::drawChildren(GsViewState& view, GsNode* node) {
    // The first entry has the highest parameter value. An empty set draws nothing.
    if (!m_tessellations.empty())
        drawTessellation(view, node, *m_tessellations.front());
}

void GsTessellationSet::traverseChildren(GsTraversalRequest& request, uint8_t flags, GsNode* node) {
    if (!m_tessellations.empty())
        m_tessellations.front()->traverseChildren(request, flags, node);
}

void GsTessellationSet::removeAllChildren() {
    m_bounds.clear();
    m_current = nullptr;
    // The member is empty before the old tessellations are released, so code that runs during
    // their release finds an empty set.
    std::exchange(m_tessellations, {}).clear();
}

GsDrawable* GsTessellationSet::childAt(size_t index) const {
    return index < m_tessellations.size() ? m_tessellations[index].get() : nullptr;
}

bool GsTessellationSet::containsChild(const GsDrawable* child) const {
    return std::any_of(m_tessellations.begin(), m_tessellations.end(),
                       [&](const auto& part) { return part.get() == child || part->containsChild(child); });
}

GsDrawable* GsTessellationSet::findChildOfType(uint32_t code) const {
    return !isEmpty() && GsDrawableType::matches(GsDrawableType::Tessellation, code) ? m_tessellations.front().get()
                                                                                     : nullptr;
}

void GsTessellationSet::visitChildren(GsVisitor& visitor) {
    for (const auto& tessellation : m_tessellations)
        tessellation->accept(visitor);
}

GsPtr<GsContainer> GsTessellationSet::cloneForSubHighlight(const GsMarkerList& markers) const {
    GsPtr<GsTessellationSet> set = new GsTessellationSet();
    for (const auto& tessellation : m_tessellations) {
        const GsPtr<GsContainer> clone = tessellation->cloneForSubHighlight(markers);
        if (!clone)
            continue;
        // Measured before the clone's children move into the new tessellation.
        const GsBounds box = clone->bounds();
        GsPtr<GsTessellation> form = new GsTessellation(static_cast<GsStdContainer&>(*clone));
        // The parameter comes from the original, so the new set gets the same order. Tessellations
        // without a marked piece are left out, and a set with none at all yields null.
        form->setParameter(m_parameterKind, tessellation->parameterValue());
        set->addTessellation(form, box);
    }
    return set->isEmpty() ? nullptr : GsPtr<GsContainer>(set);
}

void GsTessellationSet::selectTristrips(GsDrawableList& found) const {
    if (m_current)
        m_current->selectTristrips(found);
}
void GsTessellationSet::selectRenderBuffers(GsDrawableList& found) const {
    if (m_current)
        m_current->selectRenderBuffers(found);
}

GsViewRecord::GsViewRecord(GsViewState& view) : view(&view) {
    const TraitsStateRecord& record = view.traits().top();
    // The linetype node's object id is preferred; without such a node the object id of the current
    // traits is taken.
    ownerId = record.linetypeNode.value ? record.linetypeNode.value->objectId().value() : record.objectId.value();
    linetypeChanges = GsLinetypeNode::changes();
    linetypeScale = GsLinetypeNode::scaleInForce(view);
    // The size of a pixel at the origin stands for the zoom, and drawChildren compares it with a
    // tolerance.
    deviation = float(view.pixelSizeAt({0, 0, 0}));
    window = view.transforms().deviceFromModel(view.parameters());
    ZxArray<ZxGsDrawableLink> links;
    view.traits().collectDrawablePath(links);
    for (int i = 0; i < links.length(); ++i)
        path.push_back(static_cast<GsNode*>(links[i].node));
    // The node that is drawn counts as a place only once it has its content, which may be in the making.
    if (!path.empty() && path.back() == record.currentDrawable)
        path.pop_back();
    const GsNodeInstance* current = view.traits().currentInstance();
    // An instance of some other node says nothing about this one, so it is left null, which
    // isSamePlace takes as matching any instance.
    if (current && current->node() == record.currentDrawable)
        instance = current;
}

bool GsViewRecord::isSamePlace(const GsViewRecord& other) const {
    // The instances differ only if both are known and unequal.
    return isSamePath(other) && (!instance || !other.instance || instance == other.instance);
}

bool GsViewRecord::isSamePath(const GsViewRecord& other) const { return view == other.view && path == other.path; }

void GsGeometryModifierSet::accept(GsVisitor& visitor) { visitor.visitGeometryModifierSet(*this); }

void GsGeometryModifierSet::addRecord(const GsViewRecord& record, GsPtr<GsContainer> content) {
    // New entries go to the end, so the back of the list is the most recent; contentFor and the
    // highlight case rely on this.
    m_entries.push_back({record, std::move(content)});
}

GsContainer* GsGeometryModifierSet::contentFor(const GsViewState& view, const GsNodeInstance* instance) const {
    // Searched from the back for the newest entry of the view. A null instance accepts any, and
    // the result is null if nothing was made for this view.
    const auto found = std::find_if(m_entries.rbegin(), m_entries.rend(), [&](const Entry& entry) {
        return entry.record.view == &view && (!instance || entry.record.instance == instance);
    });
    return found == m_entries.rend() ? nullptr : found->content.get();
}

void GsGeometryModifierSet::traverseChildren(GsTraversalRequest& request, uint8_t flags, GsNode* node) {
    // The view's own content replaces the tessellations; they are traversed only when it has none.
    if (GsContainer* content = contentFor(*request.view, nullptr))
        content->traverseChildren(request, flags, node);
    else
        GsTessellationSet::traverseChildren(request, flags, node);
}

bool GsGeometryModifierSet::containsChild(const GsDrawable* child) const {
    return GsTessellationSet::containsChild(child) || std::ranges::any_of(m_entries, [&](const Entry& entry) {
               return entry.content && entry.content->containsChild(child);
           });
}

void GsGeometryModifierSet::visitChildren(GsVisitor& visitor) {
    GsTessellationSet::visitChildren(visitor);
    for (const Entry& entry : m_entries)
        if (entry.content)
            entry.content->accept(visitor);
}

GsBounds GsGeometryModifierSet::bounds() const {
    // The box covers the tessellations and the contents of all views together.
    GsBounds box = GsTessellationSet::bounds();
    for (const Entry& entry : m_entries)
        if (entry.content)
            entry.content->addBounds(box);
    return box;
}

void GsGeometryModifierSet::removeAllChildren() {
    GsTessellationSet::removeAllChildren();
    std::exchange(m_entries, {}).clear();
}

void GsGeometryModifierSet::drawChildren(GsViewState& view, GsNode* node) {
    const GsViewRecord record(view);
    const double tolerance = Spanlet::global()->config()->coarseDeviation ? 0.7
                             : view.host().isInteractive()                ? 0.8
                                                                          : 0.98;
    // An entry can be reused only if place, owner and linetype state agree. Content made for a
    // single draw also needs an unchanged window matrix.
    const auto serves = [&](const Entry& entry) {
        if (!entry.record.isSamePlace(record) || entry.record.ownerId != record.ownerId ||
            entry.record.linetypeChanges != record.linetypeChanges ||
            entry.record.linetypeScale != record.linetypeScale ||
            (entry.content && entry.content->testFlags(kMadeForOneDraw) &&
             !entry.record.window.isEqualTo(record.window)))
            return false;
        const double present = entry.record.deviation, wanted = record.deviation;
        // With a tolerance of 0.8, content made at deviation 10 serves from 8 to 12.5; with 0.7,
        // from 7 to about 14.3. Two negative deviations always match, a negative and a positive
        // one never do.
        return (present < 0 && wanted < 0) || (wanted >= present * tolerance && wanted <= present / tolerance);
    };
    GsPtr<GsContainer> content;
    if (const auto found = std::find_if(m_entries.begin(), m_entries.end(), serves); found != m_entries.end()) {
        // The content is copied out before the erase invalidates the iterator. The entry then
        // returns at the end with the current record, as the newest one.
        content = found->content;
        m_entries.erase(found);
        m_entries.push_back({record, content});
    } else if (view.walk().model && view.walk().model->renderType() == GsModel::kHighlight) {
        if (!m_entries.empty())
            content = m_entries.back().content;
    } else if (node) {
        // The outdated content for this place goes before the new one is made, along with entries
        // on the same path whose instance the node no longer has.
        std::erase_if(m_entries, [&](const Entry& entry) {
            return entry.record.isSamePlace(record) ||
                   (entry.record.isSamePath(record) && !node->hasInstance(entry.record.instance));
        });
        content = regenerate(view, *node);
        // Empty results aren't remembered, so the next draw tries again.
        if (content)
            addRecord(record, content);
    }
    if (content)
        content->drawChildren(view, node);
}

GsPtr<GsContainer> GsGeometryModifierSet::regenerate(GsViewState& view, GsNode& node) {
    GsModel* model = toGsModel(view.walk().model);
    QorWorldDraw* worldDraw = view.worldDraw();
    QorViewportDraw* viewportDraw = view.viewportDraw();
    const bool wasOpen = node.hasFlag(GsNodeFlag::kOpen);
    // Both adapters are required, although one is used. The node is opened last, so the other
    // failures leave nothing to close.
    if (!worldDraw || !viewportDraw || (!wasOpen && !node.openDrawable(model, 0)))
        return nullptr;
    GsPtr<GsStdContainer> content = GsStdContainer::acquire();
    content->setInheritedFlag(inheritedFlag());
    {
        const ScopedWorkingDatabase database(*node.drawable());
        const TraitsRecordScope traits(view.traits()); // the content is drawn afterwards
        // Kind 4 is drawn as type 4, all others as type 2.
        const uint32_t type = m_parameterKind == 4 ? 4 : 2;
        // Redirects either adapter into the new container for one call. Type, target and
        // recordOnly are saved and put back, since the adapters are in use by the walk that is
        // under way.
        const auto drawInto = [&](auto& adapter, auto call) {
            const uint32_t adapterType = adapter.regenType();
            const uint32_t bundleType = view.traits().bundle().common().regenType;
            adapter.setRegenType(type);
            view.traits().bundle().setCommon(&GsAttributeBundle::CommonAttributes::regenType, type);
            GsContainer* former = adapter.setTraitsDrawable(content.get(), false);
            const bool recordedOnly = std::exchange(adapter.recordOnly, true);
            call(*node.drawable(), adapter);
            adapter.recordOnly = recordedOnly;
            adapter.restoreTraitsDrawable(former);
            adapter.setRegenType(adapterType);
            view.traits().bundle().setCommon(&GsAttributeBundle::CommonAttributes::regenType, bundleType);
        };
        // The content is drawn again by the same kind of call that it first came from.
        if (testFlags(kFromViewportDraw))
            drawInto(*viewportDraw, callViewportDraw);
        else
            drawInto(*worldDraw, callWorldDraw);
    }
    // After the scope above, so the drawable is still there when database and traits are put back.
    if (!wasOpen)
        node.closeDrawable(model);
    if (content->isEmpty())
        return nullptr;
    content->compactAttributes();
    // Without this, optimized would wrap the content in another modifier set. With a null view and
    // kNoTessellationSet, it yields a GsTessellation if kAsTessellation is set and a
    // GsOptimizedGeomContainer otherwise.
    content->clearFlags(kAsModifierSet);
    return content->optimized(nullptr, kNoTessellationSet, &node);
}

GsPtr<GsContainer> GsGeometryModifierSet::cloneForSubHighlight(const GsMarkerList& markers) const {
    GsPtr<GsGeometryModifierSet> set = new GsGeometryModifierSet();
    // The entries keep their order, so the last one is still the newest when the highlight is
    // drawn.
    for (const Entry& entry : m_entries)
        if (GsPtr<GsContainer> clone = entry.content ? entry.content->cloneForSubHighlight(markers) : nullptr)
            set->addRecord(entry.record, std::move(clone));
    return set->m_entries.empty() ? nullptr : GsPtr<GsContainer>(set);
}

// The working container becomes one of the forms in which content is kept.

GsPtr<GsContainer> GsStdContainer::optimized(GsViewState* view, uint32_t options, GsNode* node) {
    m_children.shrink();
    // The tests run by precedence: a container flagged both as tessellation and as modifier set
    // becomes a bare tessellation.
    if (m_flags & kAsTessellation)
        return new GsTessellation(*this);
    // Copied now, because the tessellations made below take the children away.
    const GsBounds box = m_bounds;
    if (m_flags & kAsModifierSet) {
        GsPtr<GsGeometryModifierSet> set = new GsGeometryModifierSet();
        set->setInheritedFlag(inheritedFlag());
        set->setFlags(m_flags);
        // With a view, this container itself becomes the content recorded for that view. Without
        // one there is nothing to record it under, so its children become a tessellation of the
        // set.
        if (view)
            set->addRecord(GsViewRecord(*view), this);
        else
            set->addTessellation(new GsTessellation(*this), box);
        return set;
    }
    // Needs the setting, a parameter on the content and a caller that hasn't excluded sets;
    // content without a parameter has no place in their order.
    if (Spanlet::global()->config()->tessellationSets && (m_flags & kHasParameter) && !(options & kNoTessellationSet)) {
        GsPtr<GsTessellationSet> set = new GsTessellationSet(*this, node);
        set->addTessellation(new GsTessellation(*this), box);
        return set;
    }
    const GsSceneModel* model = view ? view->walk().model : nullptr;
    // Indexed geometry is made for the main model only. Without a view the model is unknown, and
    // the optimized form is taken.
    if (model && model->renderType() == GsSceneModel::kMain)
        return new GsIndexedGeomContainer(*this);
    return new GsOptimizedGeomContainer(*this);
}
