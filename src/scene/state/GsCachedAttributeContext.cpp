/*
 * Takes a snapshot of the attributes that decide how lines look at one point of a walk and later
 * compares it with the state then in force. The constructor and isInForce read the same sources:
 * the top traits record, the walk's model and the refreshed transform product. A value added to
 * one must be added to the other, or a change in it goes unnoticed.
 */
#include "scene/state/GsCachedAttributeContext.h"

#include "scene/GsNode.h"
#include "scene/GsNodeFlags.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

namespace {

bool isHeldById(const TraitsStateRecord& traits) {
    const GsDrawable* drawn = traits.currentDrawable;
    return drawn && drawn->isKindOf(GsDrawableType::Node) &&
           static_cast<const GsNode*>(drawn)->hasFlag(GsNodeFlag::kHeldById);
}

// A null matrix counts as the identity, so it equals one with ones on the diagonal and zeros
// elsewhere. Elements are compared exactly, without a tolerance.
bool isSamePlace(const KV_Matrix& a, const KV_Matrix& b) {
    if (a == b)
        return true;
    const auto element = [](const KV_Matrix& matrix, int row, int column) {
        return matrix ? matrix->element(row, column) : row == column ? 1.0 : 0.0;
    };
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            if (element(a, row, column) != element(b, row, column))
                return false;
    return true;
}

} // namespace

GsCachedAttributeContext::GsCachedAttributeContext(GsViewState& view)
    : m_bundle(view.traits().bundle()), m_linetype(view.traits().top().linetypeNode.value),
      m_linetypeGeneration(view.traits().top().linetypeGeneration.value),
      m_closedLoop(view.traits().top().closedLoop.value), m_isHeldById(isHeldById(view.traits().top())),
      m_model(view.walk().model), m_transform(view.transforms().refreshStackProduct(view.parameters())) {}

bool GsCachedAttributeContext::isInForce(GsViewState& view) const {
    const TraitsStateRecord& traits = view.traits().top();
    return m_linetype == traits.linetypeNode.value && m_linetypeGeneration == traits.linetypeGeneration.value &&
           m_closedLoop == traits.closedLoop.value && m_isHeldById == isHeldById(traits) &&
           m_model == view.walk().model && m_bundle.isDrawnLike(traits.bundle) &&
           isSamePlace(m_transform, view.transforms().refreshStackProduct(view.parameters()));
}
