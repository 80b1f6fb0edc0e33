// Drawables that entities draw inside themselves, and how precise curves have to be.

#include "capture/GsGeometryCollector.h"
#include "capture/QorDrawState.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/jobs/GsDrawContext.h"
#include "common/GsHostQueries.h"
#include "host/Spanlet.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbGlobals.h"
#include "host/ZxGiDrawable.h"
#include "model/GsModel.h"
#include "model/GsNodeConsolidation.h"
#include "model/GsStdGenericNode.h"
#include "scene/GsContainer.h"
#include "scene/GsNodeRegistry.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <cmath>

// Makes the nested drawable a child of what is being captured. Its node is found or created and
// tied to the model, then drawn or merely recorded while the outer entity's traits and fill are
// set aside. The result is false in all cases, also when the drawable was taken.
bool GsGeometryCollector::draw(ZxGiDrawable* drawable) {
    GsViewState& drawnFor = view();
    if (!drawable || drawnFor.shouldStopDrawing() || !beginPrimitive())
        return false;
    GsNodeConsolidation* siblings = drawnFor.walk().children;
    if (siblings ? siblings->classOf(*drawable).isViewport : isViewportEntity(drawable))
        return false;
    GsPtr<GsNode> nested = findNodeForDrawable(drawable);
    const bool isNew = !nested;
    // If A draws B and B draws A, the record of A is still on the traits stack, so the inner call
    // returns here instead of recursing without end.
    if (nested) {
        // A drawable that draws itself, also by way of others, ends there.
        const auto draws = [&](const TraitsStateRecord& record) { return record.currentDrawable == nested.get(); };
        if (!nested->isKindOf(GsDrawableType::StdNode) || std::ranges::any_of(drawnFor.traits().records(), draws))
            return false;
        nested->refreshDrawableId(*drawable);
    } else {
        nested = GsStdGenericNode::create(*drawable);
        attachNodeToDrawable(nested.get(), drawable);
    }
    nested->addModel(&model());
    model().addNodeToCache(*nested, isNew);

    // A part is a generic node that isn't held by an id.
    const bool isPart = nested->isKindOf(GsDrawableType::StdGenericNode) && !nested->hasFlag(GsNodeFlag::kHeldById);
    if (isPart)
        nested->setFlag2(GsNodeFlag2::kPart);

    // What was drawn before stays before.
    m_pending.tessellateWithLinetype();
    m_batcher.flushPrimitiveBatch();
    // The nested entity uses the same traits and has fills of its own.
    GsNode* const former = currentNode();
    QorSubEntityTraitsBase& ownTraits = traits();
    const QorSubEntityTraitsBase::OwnValues values = ownTraits.ownValues();
    GsTraitsStack& stack = drawnFor.traits();
    // The open fill is taken off the stack so that the nested entity can't add to it. Afterwards
    // it is put back, and a fill that the nested one left open is replaced, even if there was none
    // before.
    std::unique_ptr<GsOpenFill> fill = stack.openFill() ? stack.exchangeOpenFill(nullptr) : nullptr;
    // The drawable is lent to the node only for this draw. When only recording, the child isn't
    // drawn; a part that can't be recorded for the walk marks the container instead.
    if (!m_draw.recordOnly) {
        const GsNode::LentDrawable lent(*nested, *drawable);
        nested->draw(drawnFor);
    } else if (isPart && !static_cast<GsStdGenericNode&>(*nested).recordForWalk(drawnFor) && target()) {
        target()->setFlags(GsContainer::kAsModifierSet);
    }
    ownTraits.setOwnValues(values);
    if (fill || stack.openFill())
        stack.exchangeOpenFill(std::move(fill));
    // The flags are read from the nested node before it is moved into the container.
    if (GsContainer* container = target()) {
        if (!nested->needsViewportDraw())
            container->setFlags(GsContainer::kNeedsNoViewportDraw);
        container->addChild(std::move(nested));
    }
    if (former)
        former->setFlag2(GsNodeFlag2::kNoPartialReuse);
    return false;
}

// The counterpart for capture into a packet: the nested node is only recorded as a reference and
// not drawn here. Only direct self-nesting is refused, by comparing with the context's own node.
bool GsCommonGeometry::draw(ZxGiDrawable* drawable) {
    GsPtr<GsNode> nested = drawable ? findNodeForDrawable(drawable) : nullptr;
    if (!drawable || (!nested && isViewportEntity(drawable)))
        return false;
    if (!nested) {
        nested = GsStdGenericNode::create(*drawable);
        attachNodeToDrawable(nested.get(), drawable);
    }
    if (nested.get() == &m_context.node || !nested->isKindOf(GsDrawableType::StdNode))
        return false;
    nested->refreshDrawableId(*drawable);
    nested->addModel(&m_context.model);
    m_context.model.addNodeToCache(*nested);
    // A part may live no longer than this draw.
    if (nested->isKindOf(GsDrawableType::StdGenericNode) && !nested->hasFlag(GsNodeFlag::kHeldById)) {
        nested->setFlag2(GsNodeFlag2::kPart);
        // Asked while the drawable is still at hand. A part that can't be recorded marks the whole
        // stream as drawing in place.
        if (m_context.recordPart && !m_context.recordPart(*nested))
            m_context.stream.drawsInPlace = true;
    }
    m_context.record(GsPtr<GsDrawable>(nested.get()));
    m_context.node.setFlag2(GsNodeFlag2::kNoPartialReuse);
    return false;
}

// Gives the distance by which a curve may differ from its facets: half a pixel at the point, times
// the configured factor for the kind, times a share that shrinks as the smoothness setting grows.
double GsGeometryCollector::deviation(uint32_t kind, const ZxGePoint3d& point, std::pair<double, double>* range) {
    constexpr uint32_t kFacets = 4;
    constexpr double smallest = 1e-50;
    const Spanlet::Config& config = *Spanlet::global()->config();
    const ZxDbDatabase* database = hostGlobals().workingDatabase();
    const double resolution = database ? database->facetres() : 0.5;
    const double height = view().host().fieldHeight();

    double result;
    // The last result is reused while node, kind, field height and pixel size are the same, and
    // for facets the resolution too. The point isn't compared, so further points of one entity get
    // the value of the first.
    const bool isKnown = !config.reportDeviations && m_deviation.node && m_deviation.node == currentNode() &&
                         m_deviation.kind == kind && m_deviation.fieldHeight == height &&
                         m_deviation.pixelSize == view().transforms().pixelSize() &&
                         (kind != kFacets || m_deviation.facetResolution == resolution);
    if (isKnown) {
        result = m_deviation.deviation;
    } else {
        double share;
        if (kind == kFacets) {
            // A facet resolution of 0.5 gives a share of 2, so a pixel size of 0.1 and a factor of
            // 1 yield 0.1 * 0.5 * 1 * 2 = 0.1. A resolution near zero counts like 0.01.
            share = std::abs(resolution) > smallest ? 1 / resolution : 100;
        } else {
            const double percentage = view().host().viewportSetting();
            // A percentage of 200 halves the deviation; zero or less counts like 1000.
            share = percentage > 0 ? 100 / percentage : 0.1;
        }
        result = std::max(view().pixelSizeAt(point) * 0.5 * config.deviationFactor(int(kind)) * share, smallest);
        m_deviation = {currentNode(), kind, height, view().transforms().pixelSize(), resolution, result};
    }
    if (range) {
        // Memory is never short here.
        const double factor = config.deviationFactor(int(kind));
        // With a factor of 1 and a result of 0.1, the range is 0.1 / 6, about 0.017, to 0.2. A
        // factor of -0.2 would make the divisor zero, and the range is then 0 to 0.
        const double divisor = factor * 5 + 1;
        *range =
            std::abs(divisor) > smallest ? std::pair(result / divisor, (factor + 1) * result) : std::pair(0.0, 0.0);
    }
    return result;
}
