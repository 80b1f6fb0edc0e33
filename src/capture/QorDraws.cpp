/*
 * Builds what a world draw or a viewport draw hands to an entity and answers the entity's
 * questions from it. Constructing a QorDrawState makes its Parts, whose one geometry holds the
 * collector. Geometry calls, flushes by the adapter's own traits and changes of the target
 * container all meet in that collector. The world draw uses the world geometry, the viewport draw
 * the viewport geometry; both ask the view whether to stop and the model for its flag.
 */
#include "capture/QorContext.h"
#include "capture/QorGeometry.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/QorViewportDraw.h"
#include "capture/QorWorldDraw.h"
#include "capture/Viewport.h"
#include "scene/state/GsTraitsStack.h"

#include "host/Spanlet.h"
#include "host/ZxDbDatabase.h"
#include "scene/GsContainer.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"

#include <optional>

/// The objects that an adapter hands to entities. An adapter has one of the two geometries.
struct QorDrawState::Parts {
    // Runs while the QorDrawState is still being built. Its view is already bound and may be read
    // here, but its collector is taken from the finished Parts, so nothing made here may ask for
    // it yet.
    Parts(QorDrawState& draw, bool isViewport) : traits(draw), viewport(draw.view), context(draw, isViewport) {
        if (isViewport)
            viewportGeometry.emplace(draw);
        else
            worldGeometry.emplace(draw);
    }
    // The constructor fills exactly one of the two optionals, so when the first is empty the
    // second can be dereferenced without a test.
    GsGeometryCollector& collector() {
        return worldGeometry ? worldGeometry->collector() : viewportGeometry->collector();
    }

    // The geometries stand first so that they are destroyed last, after the traits, viewport and
    // context.
    std::optional<WorldGeometry> worldGeometry;
    std::optional<ViewportGeometry> viewportGeometry;
    QorDrawTraits traits;
    Viewport viewport;
    QorContext context;
};

// Members are initialised in the order of their declaration, not of this list: view before parts,
// parts before the two references into it, and traits last. Moving a declaration in the header can
// leave one of them reading an unbound reference.
QorDrawState::QorDrawState(GsSceneModel& model, GsViewState& view, uint32_t regenType, ZxGiCommonDraw& draw,
                           bool isViewport)
    : model(model), view(view), draw(draw), regenTypeWord(regenType), parts(std::make_unique<Parts>(*this, isViewport)),
      m_collector(parts->collector()), m_ownTraits(parts->traits), traits(&m_ownTraits) {}

// Must stay in this source file, since unique_ptr needs the complete Parts to delete it.
QorDrawState::~QorDrawState() = default;

// Reached only when traits no longer points at the adapter's own. If it is null or of an unrelated
// class the cast gives null, and the adapter's own traits answer instead.
QorSubEntityTraitsBase& QorDrawState::standInTraits() const noexcept {
    auto* standIn = dynamic_cast<QorSubEntityTraitsBase*>(traits);
    return standIn ? *standIn : m_ownTraits;
}

GsContainer* QorDrawState::setTraitsDrawable(GsContainer* container, bool drawImmediately) {
    return collector().setTraitsDrawable(container, drawImmediately);
}
void QorDrawState::restoreTraitsDrawable(GsContainer* previous) { collector().restoreTraitsDrawable(previous); }

void QorDrawState::setRegenType(uint32_t type) {
    // The constructor of the base fills only this copy; the bundle of the view learns the type
    // when this method is called.
    regenTypeWord = type;
    view.traits().bundle().setCommon(&GsAttributeBundle::CommonAttributes::regenType, type);
}

double QorDrawState::deviationForDraw(uint32_t kind, const ZxGePoint3d& point) const {
    GsGeometryCollector& geometry = collector();
    const double deviation = geometry.deviation(kind, point);
    // The deviation is computed in any case. It is stored, with its kind as the key, only if
    // reporting is on and there is a container to hold it.
    if (Spanlet::global()->config()->reportDeviations && geometry.target())
        geometry.target()->setParameter(kind, deviation);
    return deviation;
}

int32_t QorDrawState::isolines() const {
    const ZxDbDatabase* database = model.database();
    return database ? database->isolines() : 0;
}

ZxRxClass* QorWorldDraw::isA() const {
    // The static keeps the slot, not the class, so the name is looked up once while a class put
    // into the slot later is still seen.
    static const ZxRxClassSlot& slot = zxrxClassSlot(L"QorWorldDraw");
    return slot.load(std::memory_order_acquire);
}
bool QorWorldDraw::regenAbort() const { return view.shouldStopDrawing(); }
ZxGiSubEntityTraits& QorWorldDraw::subEntityTraits() const { return *traits; }
ZxGiGeometry* QorWorldDraw::rawGeometry() const { return &*parts->worldGeometry; }
bool QorWorldDraw::modelFlag() const { return model.viewFlag() != 0; }
ZxGiContext* QorWorldDraw::context() const { return &parts->context; }
ZxGiWorldGeometry& QorWorldDraw::geometry() const { return *parts->worldGeometry; }

// Passes itself to the base before it is fully built, which works because the base only stores the
// reference. Type 2 is given twice: once for the base's copy, and below for the view's attributes.
QorViewportDraw::QorViewportDraw(GsSceneModel& model, GsViewState& view) : QorDrawState(model, view, 2, *this, true) {
    setRegenType(2);
}
ZxRxClass* QorViewportDraw::isA() const {
    static const ZxRxClassSlot& slot = zxrxClassSlot(L"QorViewportDraw");
    return slot.load(std::memory_order_acquire);
}
bool QorViewportDraw::regenAbort() const { return view.shouldStopDrawing(); }
ZxGiSubEntityTraits& QorViewportDraw::subEntityTraits() const { return *traits; }
ZxGiGeometry* QorViewportDraw::rawGeometry() const { return &*parts->viewportGeometry; }
bool QorViewportDraw::modelFlag() const { return model.viewFlag() != 0; }
ZxGiContext* QorViewportDraw::context() const { return &parts->context; }
ZxGiViewport& QorViewportDraw::viewport() const { return parts->viewport; }
ZxGiViewportGeometry& QorViewportDraw::geometry() const { return *parts->viewportGeometry; }
ZxDbObjectId QorViewportDraw::viewportObjectId() const { return view.viewportObjectId(); }
