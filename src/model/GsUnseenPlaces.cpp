/*
 * Keeps the boxes of entities that a walk may leave unbuilt, and tells later whether a changed
 * sight reaches one of them. The walk starts with beginWalk, which sets the sight and forgets the
 * last walk's boxes and blocks; add then takes an entity only if its box lies outside and its
 * content can't show beyond that box. Doubtful cases are refused, which means that they get built.
 * Afterwards areIn tests the kept boxes against another sight.
 */
#include "model/GsUnseenPlaces.h"

#include "drawables/primitives/GsMergedShapes.h"
#include "host/ZxGeMatrix3d.h"
#include "host/ZxGePoint2d.h"
#include "model/GsNodeConsolidation.h"
#include "model/GsStdGenericNode.h"

#include <algorithm>
#include <cmath>

GsUnseenPlaces::Sight::Sight(const ZxGeMatrix3d& toPixels, const ZxGePoint2d& low, const ZxGePoint2d& high,
                             const ZxGePoint3d& target) {
    // A pixel's place is that of the point divided by its weight, which has one sign before the eye.
    const double weight =
        toPixels(3, 0) * target.x + toPixels(3, 1) * target.y + toPixels(3, 2) * target.z + toPixels(3, 3);
    // With a weight of -2 at the target, both sides of the tests below would swap; turning all
    // rows round makes the weight positive before the eye.
    const double sign = weight < 0 ? -1 : 1;
    for (int i = 0; i < 4; ++i) {
        const double x = sign * toPixels(0, i), y = sign * toPixels(1, i), w = sign * toPixels(3, i);
        // Multiplying by the weight avoids the division: for a range of 0 to 100, x = 300 and w =
        // 2 mean pixel 150, and 100 * 2 - 300 = -100 puts it outside. No plane bounds the depth.
        const double sides[] = {x - low.x * w, high.x * w - x, y - low.y * w, high.y * w - y};
        for (size_t side = 0; side < 4; ++side)
            m_planes[side][size_t(i)] = sides[side];
    }
}

bool GsUnseenPlaces::Sight::misses(const GsBounds& box) const {
    // Some lines and letters reach a little beyond their boxes.
    constexpr double kBeyond = 0.25;
    // The margin follows the longest side, so flat boxes gain thickness too: halves of 4, 1 and 0
    // grow by 0.25 * 4 to 5, 2 and 1.
    double half[3], longest = 0;
    for (size_t axis = 0; axis < 3; ++axis) {
        half[axis] = (box.max[axis] - box.min[axis]) / 2;
        longest = std::max(longest, half[axis]);
    }
    return std::ranges::any_of(m_planes, [&](const std::array<double, 4>& plane) {
        double nearest = plane[3];
        for (size_t axis = 0; axis < 3; ++axis)
            nearest +=
                plane[axis] * (box.min[axis] + half[axis]) + std::abs(plane[axis]) * (half[axis] + kBeyond * longest);
        // This is the plane's greatest value within the box, so below zero the whole box is
        // outside. A box beyond a corner may pass all four planes and count as seen.
        return nearest < 0;
    });
}

void GsUnseenPlaces::beginWalk(const Sight& sight) {
    m_sight = sight;
    m_boxes.clear();
    m_blocks.clear();
}

bool GsUnseenPlaces::areIn(const Sight& sight) const {
    return std::ranges::any_of(m_boxes, [&](const GsBounds& box) { return !sight.misses(box); });
}

bool GsUnseenPlaces::add(const GsStdGenericNode& entity) {
    GsBounds box;
    // Merged entities are drawn together, so the box has to cover all of them.
    if (const GsMergedShapes* merged = entity.mergedShapes()) {
        for (const GsMergedShapes::Part& part : merged->parts())
            if (part.entity)
                part.entity->addBounds(box);
    } else {
        box = entity.boundsOfResults();
    }
    // The walk through the content comes last, as it costs most. An empty box is refused because
    // areIn could not find it again.
    if (box.isEmpty() || !m_sight.misses(box) || !staysInBox(entity))
        return false;
    m_boxes.push_back(box);
    return true;
}

/// Whether the node shows nothing elsewhere, lights nothing, and is the same for every camera.
bool GsUnseenPlaces::staysInBox(const GsStdGenericNode& node) {
    constexpr uint32_t kFollowsViews = GsNodeFlag::kHasViewportDraw | GsNodeFlag::kViewportDrawSuppressed |
                                       GsNodeFlag::kRegenEveryDraw | GsNodeFlag::kViewportDrawPerView |
                                       GsNodeFlag::kViewportDrawPerBlock;
    if (!node.isValid() || node.hasFlag(kFollowsViews))
        return false;
    if (!node.children())
        return true;
    if (!isBlock(&node))
        return staysInBox(*node.children());
    // The false entered first is the answer that a block gets when it meets itself further down,
    // which ends the recursion and refuses it.
    const auto [known, isNew] = m_blocks.try_emplace(&node, false); // also for a block that holds itself
    if (!isNew)
        return known->second;
    const bool stays = staysInBox(*node.children());
    // Looked up anew, since the recursion may have added blocks and invalidated the iterator.
    return m_blocks[&node] = stays;
}

bool GsUnseenPlaces::staysInBox(const GsDrawable& drawable) {
    using Type = GsDrawableType::Code;
    switch (const uint32_t type = drawable.drawableType()) {
    case Type::StdGenericNode:
        return staysInBox(static_cast<const GsStdGenericNode&>(drawable));
    case Type::StdContainer:
    case Type::OptimizedGeomContainer:
    case Type::IndexedGeomContainer: {
        const auto& container = static_cast<const GsContainer&>(drawable);
        if (container.testFlags(GsContainer::kMadeForOneDraw | GsContainer::kAsTessellation |
                                GsContainer::kAsModifierSet))
            return false;
        for (size_t i = 0; i < container.childCount(); ++i)
            if (const GsDrawable* child = container.childAt(i); child && !staysInBox(*child))
                return false;
        return true;
    }
    // Handled here so that the rule on transforms below can't refuse it.
    case Type::PushTransform:
        return true;
    case Type::OwnerDraw:
    case Type::OwnerDraw2d:
    case Type::GdiDrawable:
    case Type::RenderBuffer:
    case Type::Symbol:
        return false;
    default:
        // Attributes pass unless they modify the transform or relate to the view, geometry unless
        // it is an abstract line; whatever is neither is refused.
        return GsDrawableType::isKindOf(type, Type::Attribute)
                   ? !GsDrawableType::isKindOf(type, Type::ModifyTransform) &&
                         !GsDrawableType::isKindOf(type, Type::ViewRelatedAttribute)
                   : GsDrawableType::isKindOf(type, Type::Geometry) &&
                         !GsDrawableType::isKindOf(type, Type::AbstractLine);
    }
}
