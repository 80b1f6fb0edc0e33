/*
 * Nests clipping on stacks. Drawing a push copies the innermost clip set and adds this boundary's
 * entities to the copy; a pop drops that copy, which puts the outer clip back in force. The bounds
 * pass works apart from drawing and keeps its clip boxes on the MatrixStack. In both passes a push
 * needs its pop, or later drawables are clipped by a boundary that isn't theirs.
 */
#include "drawables/attributes/GsClipAttributes.h"

#include "common/GsClipSet.h"
#include "common/GsMatrixHelpers.h"
#include "common/MatrixStack.h"
#include "scene/GsViewState.h"
#include "scene/state/GsClipPolyLine.h"
#include "scene/state/GsSectioning.h"

#include <cmath>
#include <limits>
#include <utility>

GsPushClip::GsPushClip(std::unique_ptr<GsSectioning> sectioning) : m_sectioning(std::move(sectioning)) {}
GsPushClip::~GsPushClip() = default;

void GsPushClip::draw(GsViewState& view) {
    auto& sets = view.walk().clipSets;
    // A set goes on even without a sectioning, so that the matching pop has one to remove.
    sets.push_back(sets.empty() ? GsClipSet() : GsClipSet(sets.back()));
    if (m_sectioning)
        appendBoundaryEntities(*m_sectioning, view, sets.back());
}

/// A boundary reaches as far as one likes along its normal. One that is turned inside out leaves what lies around it.
void GsPushClip::addTransformedBounds(GsBounds&, MatrixStack& stack) const {
    constexpr double kFar = std::numeric_limits<double>::infinity();
    GsBounds box({-kFar, -kFar, -kFar}, {kFar, kFar, kFar});
    if (m_sectioning->clipSwitch == 0 && !m_sectioning->points.isEmpty()) {
        const ZxGeMatrix3d toModel = copyKvMatrixToGeMatrix(stack.top());
        const ZxGePoint3d first = toModel * m_sectioning->points[0];
        ZxGeVector3d normal, before;
        GsBounds outline;
        for (const ZxGePoint3d& point : m_sectioning->points) {
            const ZxGePoint3d corner = toModel * point;
            outline.add(corner.x, corner.y, corner.z);
            normal = normal + before.crossProduct(corner - first);
            before = corner - first;
        }
        const double along[] = {normal.x, normal.y, normal.z};
        // An axis gets limits just when the normal has no share in it. A rectangle from (0,0,0) to
        // (2,1,0) sums to the normal (0,0,4): x keeps 0 to 2, y keeps 0 to 1, z stays infinite.
        for (int axis = 0; axis < 3; ++axis)
            if (std::abs(along[axis]) <= 1e-9 * normal.length())
                box.min[axis] = outline.min[axis], box.max[axis] = outline.max[axis];
    }
    stack.pushClip(box);
}

void GsPopClip::addTransformedBounds(GsBounds&, MatrixStack& stack) const { stack.popClip(); }

void GsPopClip::draw(GsViewState& view) {
    if (auto& sets = view.walk().clipSets; !sets.empty())
        sets.pop_back();
}
