/*
 * Holds what all primitives share when they are drawn. A primitive's draw leads to
 * findOrCreateInstance, for lines after a check whether the host has to cut the dashes first.
 * While a render node is built, the guards put the primitive's own words into the view's attribute
 * state and take them out again at the end of their scope. When dashes are wanted, the line isn't
 * drawn; its scene node is marked invalid and the walk is told, so that the node comes round
 * again.
 */
#include "scene/GsGeometry.h"

#include "common/MatrixStack.h"
#include "scene/GsInstance.h"
#include "scene/GsLinetypeNode.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>

namespace {

bool contains(const GsMarkerList& markers, int64_t marker) {
    return std::find(markers.begin(), markers.end(), marker) != markers.end();
}

/// Writes the three words and answers the former ones.
void exchangeWords(GsViewState& view, const uint32_t (&words)[3], uint32_t* former) {
    using Common = GsAttributeBundle::CommonAttributes;
    constexpr GsStamped<uint32_t> Common::*fields[] = {&Common::selectionFlags, &Common::selectionMarker,
                                                       &Common::selectionMarkerExtra};
    GsAttributeBundle& bundle = view.traits().bundle();
    const uint64_t stamp = view.traits().nodeStamp();
    for (int i = 0; i < 3; ++i) {
        if (former)
            former[i] = (bundle.common().*fields[i]).value;
        // The node's stamp goes with the value, both when the words are put in and when they are
        // put back.
        bundle.setCommon(fields[i], words[i], stamp);
    }
}

} // namespace

void GsGeometry::draw(GsViewState& view) { findOrCreateInstance(view, true); }

void GsGeometry::addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const {
    stack.addTo(bounds, this->bounds());
}

void GsGeometry::accept(GsVisitor& visitor) { visitor.visitGeometry(*this); }

void GsGeometry::reset() {
    // drawFlags stays as it was recorded; the marks below go back to zero.
    GsInstanceProducer::reset();
    selectionMarker = 0;
    primitiveFlags = selectionFlags = selectionWordB = selectionWordC = 0;
}

GsPtr<GsDrawable> GsGeometry::cloneForSubHighlight(const GsMarkerList& markers) {
    // The answer is this very primitive and not a copy, so a change to it would show in the
    // drawing as well. Zero counts as a marker like others here.
    return contains(markers, selectionMarker) ? this : nullptr;
}

GsSelectionWordGuard::GsSelectionWordGuard(GsViewState& view, const GsGeometry& geometry) : m_view(view) {
    // What an insert says about picks holds for its own content only, which others share.
    const uint32_t flags = view.traits().bundle().common().selectionFlags.value;
    // The flags go back in unchanged; just the two other words come from the primitive. All three
    // former values land in m_saved for the destructor.
    exchangeWords(view, {flags, geometry.selectionWordB, geometry.selectionWordC}, m_saved);
    // What is there for picks only has a node that isn't drawn. The state ends with the build.
    const GsSceneModel* model = view.walk().model;
    // The highlight model is left out, so that a primitive for picks can still show there. Without
    // a model the bit for shown is cleared, too.
    if ((geometry.primitiveFlags & GsGeometry::kSelectionOnly) &&
        !(model && model->renderType() == GsSceneModel::RenderType::kHighlight)) {
        GsAttributeBundle& bundle = view.traits().bundle();
        bundle.setCommon(&GsAttributeBundle::CommonAttributes::layerState,
                         bundle.common().layerState.value & ~uint32_t(GsAttributeBundle::kShown),
                         view.traits().nodeStamp());
    }
}
GsSelectionWordGuard::~GsSelectionWordGuard() { exchangeWords(m_view, m_saved, nullptr); }

GsLineBuildGuard::GsLineBuildGuard(GsViewState& view, const GsGeometry& geometry, GsInstance& instance)
    : GsSelectionWordGuard(view, geometry) {
    // Without a linetype node, linetypeOfLibrary answers null, so an outline stays whole.
    if (geometry.primitiveFlags & GsGeometry::kOutline)
        view.traits().top().linetypeNode.value = nullptr; // the state ends with the build
    const GsAttributeBundle& bundle = view.traits().bundle();
    // The mark is set or cleared on each build, since an instance may be built again under another
    // style. It needs both: draw pass 1 and a style whose flags lack kIsolines.
    instance.set(GsInstance::kPassDrawn,
                 bundle.lessCommon().drawPass == 1 &&
                     !(bundle.uncommon().style().value.misc().flags & GsVisualStyleProps::kIsolines));
}

bool drawOnceMore(GsViewState& view, bool isForPlace) {
    GsDrawable* current = view.traits().top().currentDrawable;
    // Only a scene node can be regenerated, and only while it is being drawn; otherwise the caller
    // has to draw the line as it is.
    if (!current || !current->isKindOf(GsDrawableType::Node))
        return false;
    GsNode& node = static_cast<GsNode&>(*current);
    if ((isForPlace && node.hasFlag2(GsNodeFlag2::kSuppressibleReplay)) || !node.hasFlag2(GsNodeFlag2::kDrawing))
        return false;
    // This flag ends the loop: the second time round the node is refused above and the line is
    // drawn with what there is. A request that isn't for this place neither looks at the flag nor
    // sets it.
    if (isForPlace)
        node.setFlag2(GsNodeFlag2::kSuppressibleReplay);
    node.invalidateSelf(0);
    view.walk().metElaborateLinetype = true;
    return true;
}

/// Null when the host has cut the dashes already.
static const GsLinetypeNode* linetypeOfLibrary(GsViewState& view) {
    const TraitsStateRecord& traits = view.traits().top();
    const GsNode* linetype = traits.linetypeNode.value;
    // The linetype in force may be a node of another kind, so its type is checked before the cast.
    return traits.bundle.common().elaborateLinetype.value != GsAttributeBundle::kCutByHost && linetype &&
                   linetype->isKindOf(GsDrawableType::LinetypeNode)
               ? static_cast<const GsLinetypeNode*>(linetype)
               : nullptr;
}

bool wantsDashesOfHost(GsViewState& view) {
    const GsLinetypeNode* linetype = linetypeOfLibrary(view);
    // A linetype that isn't complex goes to the host only if it has shape points and the setting
    // is kByLibraryButShapes.
    return linetype && (linetype->isComplex() ||
                        (linetype->shapePoints() > 0 && view.traits().bundle().common().elaborateLinetype.value ==
                                                            GsAttributeBundle::kByLibraryButShapes));
}

bool skipForElaborateLinetype(GsViewState& view, bool isBand) {
    // A band needs the host for any linetype that the library would dash, a plain line only for
    // those that the library can't lay.
    if (isBand ? !linetypeOfLibrary(view) : !wantsDashesOfHost(view))
        return false;
    // Lines of a node that has been asked for it before keep the dashes of the render library: nobody would draw them
    // anew as the host cuts them.
    return drawOnceMore(view, true);
}

void GsGeometry::drawInPlace(GsViewState& view) {
    // Both bits must be set before the instance is looked for, and go off again so that the next
    // drawable of the walk doesn't inherit them.
    constexpr uint32_t bits = GsViewWalk::kGeometry | GsViewWalk::kUpdateInPlace;
    view.walk().mode |= bits;
    findOrCreateInstance(view, false);
    view.walk().mode &= ~bits;
}

void GsGeometry::drawLine(GsViewState& view) {
    // An outline is asked first, so that it never sends its node round again for dashes it won't
    // have.
    if ((primitiveFlags & kOutline) || !skipForElaborateLinetype(view))
        drawInPlace(view);
}

bool segmentsForMarkerArray(const int64_t* markers, int32_t count, int64_t selectionMarker, const GsMarkerList& wanted,
                            std::vector<int32_t>& indices) {
    // False stands for the whole primitive. If its marker is wanted the answer is thus false; if
    // not, it is true with no index added, which means no part at all.
    if (!markers)
        return !contains(wanted, selectionMarker);
    for (int32_t i = 0; i < count; ++i)
        if (contains(wanted, markers[i]))
            indices.push_back(i);
    return true;
}
