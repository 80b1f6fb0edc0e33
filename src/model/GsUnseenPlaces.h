#pragma once

#include "common/GsBounds.h"

#include <array>
#include <cstdint>
#include <unordered_map>
#include <vector>

class GsDrawable;
class GsNode;
class GsStdGenericNode;
struct ZxGeMatrix3d;
struct ZxGePoint2d;
struct ZxGePoint3d;

/// What a view hasn't built because it lies far beside the picture, as most of a large drawing does where a small part
/// is shown. Its places have nothing in them, like those on a layer that is off, until the camera comes near. Owned by
/// the view, main thread.
class GsUnseenPlaces {
public:
    /// The part of space that is seen in a rectangle of the picture, however near or far.
    class Sight {
    public:
        Sight() = default;
        /// The matrix leads from the world to pixels, in which the rectangle is given; the target is before the eye.
        Sight(const ZxGeMatrix3d& toPixels, const ZxGePoint2d& low, const ZxGePoint2d& high, const ZxGePoint3d& target);
        bool misses(const GsBounds& box) const;

    private:
        std::array<std::array<double, 4>, 4> m_planes = {}; ///< positive on the inner side
    };

    /// Before a walk that comes to every place. What is in sight has to be built.
    void beginWalk(const Sight& sight);
    /// Whether the place of the entity, which is valid, stays empty.
    bool add(const GsStdGenericNode& entity);
    bool areThere() const noexcept { return !m_boxes.empty(); }
    bool areIn(const Sight& sight) const;

private:
    bool staysInBox(const GsStdGenericNode& node);
    bool staysInBox(const GsDrawable& drawable);

    Sight m_sight;
    std::vector<GsBounds> m_boxes;
    std::unordered_map<const GsNode*, bool> m_blocks; ///< met in this walk, and whether each stays in its box
};
