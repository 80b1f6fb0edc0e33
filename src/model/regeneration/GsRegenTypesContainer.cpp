/*
 * Keeps an entity's content in two parts and draws them one after the other under different
 * regeneration types: 4 for the primary, 2 for the secondary. regenerate fills the primary when
 * the view calls for it, and drawParts makes it later if it is still absent. Both go through
 * regeneratePrimary, which points the world draw adapter at a fresh container while the entity
 * draws. An optional transform is pushed before the parts and popped after them. Regeneration
 * type, pass switch and inherited flag are shared state, so the methods set them around each step
 * and put them back or to a fixed value.
 */
#include "model/regeneration/GsRegenTypesContainer.h"

#include "capture/QorWorldDraw.h"
#include "common/GsDoor.h"
#include "common/GsGlobals.h"
#include "common/GsHostQueries.h"
#include "common/GsMatrixHelpers.h"
#include "drawables/attributes/GsAttributeCache.h"
#include "drawables/attributes/GsTransforms.h"
#include "drawables/containers/GsStdContainer.h"
#include "host/Spanlet.h"
#include "host/ZxGsHostCallbacks.h"
#include "model/GsModel.h"
#include "model/regeneration/GsRegenPacket.h"
#include "model/regeneration/GsViewportDrawContainer.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsTraitsStack.h"

#include <utility>

using Common = GsAttributeBundle::CommonAttributes;
using LessCommon = GsAttributeBundle::LessCommonAttributes;

namespace {

/// Does its work when the scope ends.
template <typename Set>
class AtExit {
public:
    explicit AtExit(Set restore) : m_restore(std::move(restore)) {}
    ~AtExit() { m_restore(); }
    AtExit(const AtExit&) = delete;

private:
    Set m_restore;
};

/// Results are also replayed where nothing can be drawn anew, without an adapter.
void setRegenType(GsViewState& view, QorWorldDraw* worldDraw, uint32_t type) {
    // The type is kept in two places, the adapter and the attribute bundle, which must agree;
    // without an adapter the bundle alone carries it.
    if (worldDraw)
        worldDraw->setRegenType(type);
    view.traits().bundle().setCommon(&Common::regenType, type);
}

void setWorldPass(GsViewState& view, bool on) {
    auto& regeneration = view.walk().regeneration;
    // makeRegenPacket reads the flag under the same mutex.
    const std::lock_guard lock(regeneration.mutex);
    regeneration.worldPass = on;
}

} // namespace

GsRegenTypesContainer::GsRegenTypesContainer() = default;
GsRegenTypesContainer::GsRegenTypesContainer(GsPtr<GsContainer> primary, GsPtr<GsContainer> secondary)
    : m_primary(std::move(primary)), m_secondary(std::move(secondary)) {}
GsRegenTypesContainer::~GsRegenTypesContainer() = default;

void GsRegenTypesContainer::accept(GsVisitor& visitor) { visitor.visitRegenTypesContainer(*this); }

/// Calls a member of both parts, as far as they are there.
#define GS_BOTH(call)                                                                                                  \
    if (m_primary)                                                                                                     \
        m_primary->call;                                                                                               \
    if (m_secondary)                                                                                                   \
    m_secondary->call

void GsRegenTypesContainer::addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const {
    // Push and pop frame the parts, so the caller gets its stack back balanced.
    if (m_transform)
        m_transform->addTransformedBounds(bounds, stack);
    GS_BOTH(addTransformedBounds(bounds, stack));
    if (m_transform)
        GsAttributeCache::get().popTransform->addTransformedBounds(bounds, stack);
}

void GsRegenTypesContainer::addBounds(GsBounds& bounds) const { bounds.add(this->bounds()); }

GsBounds GsRegenTypesContainer::bounds() const {
    GsBounds box;
    GS_BOTH(addBounds(box));
    // The parts are united in their own space first, and the matrix is applied once to the whole
    // box. Transforming each part and the union again would apply it twice.
    if (m_transform)
        box.transformBy(&m_transform->matrix());
    return box;
}

void GsRegenTypesContainer::addChild(GsPtr<GsDrawable> child) { GS_BOTH(addChild(child)); }
void GsRegenTypesContainer::removeChild(GsDrawable* child) { GS_BOTH(removeChild(child)); }
void GsRegenTypesContainer::removeAllChildren() { GS_BOTH(removeAllChildren()); }
void GsRegenTypesContainer::compactAttributes() { GS_BOTH(compactAttributes()); }
void GsRegenTypesContainer::selectTristrips(GsDrawableList& found) const {
    // The transform and its pop go into the list around the parts' drawables, so whoever replays
    // the list in order sees them under the right matrix.
    if (m_transform)
        found.emplace_back(m_transform);
    GS_BOTH(selectTristrips(found));
    if (m_transform)
        found.emplace_back(GsAttributeCache::get().popTransform);
}
void GsRegenTypesContainer::selectRenderBuffers(GsDrawableList& found) const { GS_BOTH(selectRenderBuffers(found)); }
void GsRegenTypesContainer::setInheritedFlag(bool on) {
    GsContainer::setInheritedFlag(on);
    GS_BOTH(setInheritedFlag(on));
}
#undef GS_BOTH

bool GsRegenTypesContainer::isEmpty() const {
    return (!m_primary || m_primary->isEmpty()) && (!m_secondary || m_secondary->isEmpty());
}
size_t GsRegenTypesContainer::childCount() const {
    return (m_primary ? m_primary->childCount() : 0) + (m_secondary ? m_secondary->childCount() : 0);
}
bool GsRegenTypesContainer::containsChild(const GsDrawable* child) const {
    return (m_primary && m_primary->containsChild(child)) || (m_secondary && m_secondary->containsChild(child));
}
GsDrawable* GsRegenTypesContainer::findChildOfType(uint32_t code) const {
    GsDrawable* found = m_primary ? m_primary->findChildOfType(code) : nullptr;
    // The primary's match wins; the secondary is asked only when the primary has none.
    return found || !m_secondary ? found : m_secondary->findChildOfType(code);
}
bool GsRegenTypesContainer::testFlags(uint32_t bits) const {
    return (m_primary && m_primary->testFlags(bits)) || (m_secondary && m_secondary->testFlags(bits));
}

GsPtr<GsContainer> GsRegenTypesContainer::optimized(GsViewState* view, uint32_t options, GsNode* node) {
    // Each part may be replaced by another kind of container, while this one stays and is returned
    // itself.
    if (m_primary)
        m_primary = m_primary->optimized(view, options, node);
    if (m_secondary)
        m_secondary = m_secondary->optimized(view, options, node);
    return this;
}

bool GsRegenTypesContainer::invalidateRegenType(uint32_t kind, const GsViewState*) {
    if (kind != 1 && kind != 5)
        return false;
    // Kind 1 drops the secondary and kind 5 the primary. The member is null before the old part is
    // released at the end of the function, and the answer tells whether there was anything to
    // drop.
    const GsPtr<GsContainer> dropped = std::exchange(kind == 1 ? m_secondary : m_primary, nullptr);
    return bool(dropped);
}

bool GsRegenTypesContainer::transformChildren(const ZxGeMatrix3d& matrix) {
    // A second matrix is merged into the existing transform, so there is at most one push to undo.
    if (m_transform)
        m_transform->transformBy(toKvMatrix(matrix));
    else
        m_transform = new GsPushTransform(matrix);
    return true;
}

GsPtr<GsContainer> GsRegenTypesContainer::cloneForSubHighlight(const GsMarkerList& markers) const {
    GsPtr<GsContainer> primary = m_primary ? m_primary->cloneForSubHighlight(markers) : nullptr;
    GsPtr<GsContainer> secondary = m_secondary ? m_secondary->cloneForSubHighlight(markers) : nullptr;
    if (!primary && !secondary)
        return nullptr;
    // With one part cloned, the other is filled with an empty container. drawParts would take a
    // null primary as not yet made and let the whole entity draw again, where only the marked
    // pieces are wanted.
    GsPtr<GsContainer>& missing = primary ? secondary : primary;
    if (!missing) {
        missing = GsStdContainer::acquire();
        missing->setInheritedFlag(inheritedFlag());
    }
    return new GsRegenTypesContainer(std::move(primary), std::move(secondary));
}

void GsRegenTypesContainer::drawChildren(GsViewState& view, GsNode* node) {
    // The local pointer keeps push and pop paired, even if m_transform is changed while the parts
    // draw.
    const GsPtr<GsPushTransform> transform = m_transform;
    if (transform)
        transform->draw(view);
    drawParts(view, node);
    if (transform)
        GsAttributeCache::get().popTransform->draw(view);
}

void GsRegenTypesContainer::drawParts(GsViewState& view, GsNode* node) {
    QorWorldDraw* worldDraw = view.worldDraw();
    if (view.walk().isRolloverOff())
        return;
    GsAttributeBundle& bundle = view.traits().bundle();
    // Drawing calls into host code, so this container and each part are held by local pointers
    // until their drawing is over.
    const GsPtr<GsRegenTypesContainer> kept(this);
    bundle.setLessCommon(&LessCommon::passSwitch, true);
    // Also covers the early return for highlights below.
    const AtExit endPass([&] { bundle.setLessCommon(&LessCommon::passSwitch, false); });

    setWorldPass(view, true);
    if (const GsPtr<GsContainer> primary = m_primary) {
        // The type in force is read from the adapter, or from the bundle when results are replayed
        // without one.
        const uint32_t type = worldDraw ? worldDraw->regenType() : bundle.common().regenType;
        setRegenType(view, worldDraw, 4);
        primary->drawChildren(view, node);
        setRegenType(view, worldDraw, type);
    } else if (node && worldDraw && !Spanlet::global()->config()->noPrimaryWhileDrawing) {
        regeneratePrimary(view, *node, *worldDraw);
        if (m_primary)
            m_primary = m_primary->optimized(&view, 0, node);
    }
    setWorldPass(view, false);

    const bool plain = (view.currentStyleRecord().misc().flags & GsVisualStyleProps::kIsolines) == 0;
    // A highlight in a style without isolines ends with the primary; the secondary is not drawn.
    if (plain && view.walk().renderType == GsModel::kHighlight)
        return;
    const bool inherited = inheritedFlag();
    // The secondary's flag depends on the style of this draw. The call reaches both parts, so the
    // former value is put back at the end.
    setInheritedFlag(plain);
    if (const GsPtr<GsContainer> secondary = m_secondary) {
        // The secondary draws as pass 1 with type 2. The pass then returns to its former value,
        // the type to 4.
        const uint32_t pass = bundle.lessCommon().drawPass;
        bundle.setLessCommon(&LessCommon::drawPass, 1);
        setRegenType(view, worldDraw, 2);
        secondary->drawChildren(view, node);
        setRegenType(view, worldDraw, 4);
        bundle.setLessCommon(&LessCommon::drawPass, pass);
    }
    setInheritedFlag(inherited);
}

bool GsRegenTypesContainer::regenerate(GsViewState& view, GsNode& node, QorWorldDraw& worldDraw) {
    const uint32_t style = view.currentStyleRecord().misc().flags;
    setWorldPass(view, true);
    // The entity draws at once if the view isn't interactive, if faces are shown, or if the
    // style's flags are exactly kFacetEdges. In other styles nothing is drawn, the answer is true,
    // and the primary stays null until drawParts needs it.
    const bool wanted = !view.host().isInteractive() || (style & GsVisualStyleProps::kFacesShown) ||
                        style == GsVisualStyleProps::kFacetEdges;
    bool noViewportDraw = true;
    if (wanted) {
        const bool direct = (view.traits().bundle().common().layerState.value & GsAttributeBundle::kShown) &&
                            !view.walk().isRolloverOff();
        // The new content takes over this flag in regeneratePrimary, so it has to be set before
        // that call; afterwards it is cleared again.
        setInheritedFlag(!direct);
        noViewportDraw = regeneratePrimary(view, node, worldDraw);
    }
    setInheritedFlag(false);
    setWorldPass(view, false);
    return noViewportDraw;
}

bool GsRegenTypesContainer::regeneratePrimary(GsViewState& view, GsNode& node, QorWorldDraw& worldDraw) {
    GsModel* model = toGsModel(view.walk().model);
    // A node that is already open stays open; one opened here is closed again at the end. If
    // opening fails, the old primary is kept and the answer is true, so no viewport draw follows.
    const bool wasOpen = node.hasFlag(GsNodeFlag::kOpen);
    if (!wasOpen && !node.openDrawable(model, 0))
        return true;
    setRegenType(view, &worldDraw, 4);
    GsPtr<GsStdContainer> content = GsStdContainer::acquire();
    content->setInheritedFlag(inheritedFlag());
    // Stored even if the entity then draws nothing: an empty primary counts as made, and drawParts
    // won't ask the entity again.
    m_primary = content;
    ZxGsHostCallbacks* host = GsGlobals::get().hostCallbacks;
    // The host is asked only if the pass switch was already on, as it is when drawParts calls. The
    // test must therefore come before the switch is turned on below.
    if (view.traits().bundle().lessCommon().passSwitch && host &&
        GsDoor::callHost([=] { return host->wantsDirtyPrimary(); }, false))
        content->markDirty();
    GsAttributeBundle& bundle = view.traits().bundle();
    const bool passSwitch = bundle.lessCommon().passSwitch;
    bundle.setLessCommon(&LessCommon::passSwitch, true);
    bool noViewportDraw;
    {
        // The entity's database is the working one while it draws. The scope ends before
        // closeDrawable, while the drawable is still open.
        const ScopedWorkingDatabase database(*node.drawable());
        // What the entity draws lands in the new container until the former target is restored.
        GsContainer* former = worldDraw.setTraitsDrawable(content.get(), true);
        noViewportDraw = callWorldDraw(*node.drawable(), worldDraw);
        worldDraw.restoreTraitsDrawable(former);
    }
    bundle.setLessCommon(&LessCommon::passSwitch, passSwitch);
    setRegenType(view, &worldDraw, 4);
    if (!wasOpen)
        node.closeDrawable(model);
    return noViewportDraw;
}
