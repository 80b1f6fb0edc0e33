/*
 * Lets a test script what an entity draws and then read back how it was asked. The test fills the
 * lists of callables and the answers beforehand; a draw or attribute call bumps its counter, plays
 * its list in order on the traits and geometry it was given, and returns the stored answer. The
 * functions in namespace script build such callables with a generic geometry parameter, so one
 * step fits the world list and the viewport list alike. Steps keep copies of their arguments, but
 * draw() copies only the pointer, so its drawable has to outlive the entity's draws.
 */
#pragma once

#include "host/ZxDbDatabase.h"
#include "host/ZxGeContext.h"
#include "host/ZxGeLineSeg2d.h"
#include "host/ZxGiDrawableTraits.h"
#include "host/ZxGiViewportDraw.h"
#include "host/ZxGiViewportGeometry.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"

#include <functional>
#include <string>
#include <vector>

/// An entity that plays back a list of traits and geometry calls and counts how often it is asked. Any database class
/// can be scripted: ScriptedEntity<ZxDbHatch>, ScriptedEntity<ZxDbMaterial>. Main thread.
///
///     ScriptedEntity<> entity;
///     entity.world = {script::color(1), script::circle({0, 0, 0}, 5), script::line({0, 0, 0}, {1, 0, 0})};
///     entity.viewport = {script::line({0, 0, 0}, {0, 1, 0})};
///     entity.worldComplete = false;
template <class Base = ZxDbEntity>
class ScriptedEntity : public Base {
public:
    std::vector<std::function<void(ZxGiDrawableTraits&)>> attributes;
    std::vector<std::function<void(ZxGiSubEntityTraits&, ZxGiWorldGeometry&)>> world;
    std::vector<std::function<void(ZxGiSubEntityTraits&, ZxGiViewportGeometry&)>> viewport;

    // The answers.
    uint32_t flags = kEntity;
    // worldDraw() returns this as it stands and does not look whether viewport has steps; the test
    // has to match the two.
    bool worldComplete = true;
    uint32_t logicalFlags = 0;
    uint32_t type = kGeometry;
    // Without a value bounds() answers false and leaves the caller's box as it was.
    std::optional<ZxDbExtents> extents;

    // What was asked.
    int attributeCalls = 0, worldDraws = 0, viewportDraws = 0, logicalFlagCalls = 0;
    // Pushed before the first step, so an empty or broken-off draw leaves an entry too.
    std::vector<uint32_t> regenTypes; // of every draw, in order
    int stepsDone = 0;                // geometry steps of all draws; a break leaves some out

    uint32_t setAttributes(ZxGiDrawableTraits* traits) override {
        ++attributeCalls;
        // The base goes first, so the scripted steps can replace what it set.
        Base::setAttributes(traits);
        for (auto& step : attributes)
            step(*traits);
        return flags;
    }
    bool worldDraw(ZxGiWorldDraw* draw) override {
        ++worldDraws;
        play(world, *draw, draw->geometry());
        return worldComplete;
    }
    void viewportDraw(ZxGiViewportDraw* draw) override {
        ++viewportDraws;
        play(viewport, *draw, draw->geometry());
    }
    uint32_t viewportDrawLogicalFlags(ZxGiViewportDraw*) override {
        ++logicalFlagCalls;
        return logicalFlags;
    }
    uint32_t drawableType() const override { return type; }
    bool bounds(ZxDbExtents& box) const override {
        if (extents)
            box = *extents;
        return extents.has_value();
    }

private:
    // A template because the two lists hold different function types for different geometries;
    // traits, regen type and abort come from the common draw.
    template <class Steps, class Geometry>
    void play(Steps& steps, ZxGiCommonDraw& draw, Geometry& geometry) {
        regenTypes.push_back(draw.regenType());
        for (auto& step : steps) {
            // Asked before each step, the first included: if the second of three steps raises the
            // abort, that step still counts and stepsDone grows by 2.
            if (draw.regenAbort())
                return;
            step(draw.subEntityTraits(), geometry);
            ++stepsDone;
        }
    }
};

/// Ready steps for both draws. Anything else is a lambda: [](auto& traits, auto& geometry) { ... }.
namespace script {

inline auto color(uint16_t index) {
    return [=](ZxGiSubEntityTraits& traits, auto&) { traits.setColor(index); };
}
inline auto linetype(ZxDbObjectId id, double scale = 1) {
    return [=](ZxGiSubEntityTraits& traits, auto&) {
        traits.setLineType(id);
        traits.setLineTypeScale(scale);
    };
}
inline auto layer(ZxDbObjectId id) {
    return [=](ZxGiSubEntityTraits& traits, auto&) { traits.setLayer(id); };
}
inline auto marker(int64_t value) {
    return [=](ZxGiSubEntityTraits& traits, auto&) { traits.setSelectionMarker(value); };
}
inline auto fill(ZxGiFillType type) {
    return [=](ZxGiSubEntityTraits& traits, auto&) { traits.setFillType(type); };
}
inline auto polyline(std::vector<ZxGePoint3d> points, int64_t baseMarker = -1) {
    return [=](ZxGiSubEntityTraits&, auto& geometry) {
        geometry.polylineWithNormal(uint32_t(points.size()), points.data(), nullptr, baseMarker);
    };
}
inline auto line(ZxGePoint3d from, ZxGePoint3d to) { return polyline({from, to}); }
inline auto polygon(std::vector<ZxGePoint3d> points) {
    return [=](ZxGiSubEntityTraits&, auto& geometry) { geometry.polygon(uint32_t(points.size()), points.data()); };
}
inline auto circle(ZxGePoint3d centre, double radius, ZxGeVector3d normal = ZxGeVector3d::kZAxis) {
    return [=](ZxGiSubEntityTraits&, auto& geometry) { geometry.circle(centre, radius, normal); };
}
/// The straight sides of an area that is filled.
inline auto boundary(std::vector<ZxGePoint2d> corners) {
    return [=](ZxGiSubEntityTraits&, auto& geometry) {
        std::vector<ZxGeLineSeg2d> sides;
        // The modulo closes the loop: three corners give the sides 0-1, 1-2 and 2-0.
        for (size_t i = 0; i < corners.size(); ++i)
            sides.emplace_back(corners[i], corners[(i + 1) % corners.size()]);
        // Addresses are taken only once sides is full, as a growing vector would move its
        // elements. The loop owns nothing, so sides has to live until edge() returns.
        ZxArray<ZxGeCurve2d*> loop;
        for (ZxGeLineSeg2d& side : sides)
            loop.append(&side);
        geometry.edge(loop);
    };
}
inline auto mesh(uint32_t rows, uint32_t columns, std::vector<ZxGePoint3d> points) {
    return [=](ZxGiSubEntityTraits&, auto& geometry) {
        geometry.mesh(rows, columns, points.data(), nullptr, nullptr, nullptr, false);
    };
}
/// Faces as count and indices, repeated; a negative count is a hole.
inline auto shell(std::vector<ZxGePoint3d> points, std::vector<int32_t> faces) {
    // The second length counts the numbers in the list, not the faces: one quad {4, 0, 1, 2, 3}
    // passes 5.
    return [=](ZxGiSubEntityTraits&, auto& geometry) {
        geometry.shell(uint32_t(points.size()), points.data(), uint32_t(faces.size()), faces.data(), nullptr, nullptr,
                       nullptr, nullptr, false);
    };
}
// Needs a popTransform() later in the same list, or the steps after it stay moved.
inline auto pushTransform(ZxGeMatrix3d matrix) {
    return [=](ZxGiSubEntityTraits&, auto& geometry) { geometry.pushModelTransform(matrix); };
}
inline auto popTransform() {
    return [](ZxGiSubEntityTraits&, auto& geometry) { geometry.popModelTransform(); };
}
inline auto draw(ZxGiDrawable* drawable) {
    return [=](ZxGiSubEntityTraits&, auto& geometry) { geometry.draw(drawable); };
}

} // namespace script
