// Faces of bodies in the region of a pick, as the view shows them. They tell what lies on a body, or before it, though
// other parts of the body are nearer within the region. Draw thread.
#pragma once

#include "render/geometry/Vec.h"

#include <array>
#include <cstdint>
#include <vector>

namespace VYR::Graphics {
class ARenderNode;
}

namespace VYR::Devices {

class IIntersection;
class IRenderGeom;

class SeenFaces {
    struct Face;

public:
    // A pixel's way across the view, from -1 to 1, and how much nearer flat things come in clip space than they lie.
    SeenFaces(const double2& pixel, double lift) : mPixel(pixel), mLift(lift) {}

    // In clip space, before the eye.
    void Add(const Graphics::ARenderNode* node, const IRenderGeom& mesh, std::uint32_t index,
             const std::array<double4, 3>& corners);
    // The faces that cover a point's place, which is asked for once: there may be very many bodies.
    class Covering {
    public:
        // Whether a body lies behind the point, both as they are seen: it covers the point's place, or goes on there in
        // what does, as one part of the ground in the next.
        bool IsBehind(const IIntersection& body, const double3& seen) const;
        // Whether a body hides the point; null: any.
        bool Hide(const IIntersection* body = nullptr) const;
        // Whether one that hides the point would hide another one, too, if it went on there.
        bool GoBefore(const double3& other) const;

    private:
        friend class SeenFaces;
        double3 mPoint;
        std::vector<const Face*> mBefore, mAfter;
    };
    // Of a point with its depth. Holds until more faces come.
    Covering At(const double3& point) const;

private:
    struct Face {
        const Graphics::ARenderNode* node;
        const IRenderGeom* mesh;
        std::ptrdiff_t part;
        double3 first, depths; // a corner, and how the depth changes from there along x and y; z: what gives way
        double2 sides[2];      // to the others
    };
    static bool IsOf(const Face& face, const IIntersection& body);

    double2 mPixel;
    double mLift;
    std::vector<Face> mFaces;
};

// Of a mesh that holds several things: the number of the one to which a hit's or a face's number belongs, from 1 on.
std::ptrdiff_t PartOf(const IRenderGeom* mesh, std::uint32_t index);

} // namespace VYR::Devices
