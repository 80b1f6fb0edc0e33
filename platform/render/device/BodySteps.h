// Where faces of two bodies coincide, as those of walls that cross, rounding would decide for each pixel which one
// shows. So bodies that reach into each other are drawn some small steps nearer to the eye, the later one more than
// those before it. Owned by the device, draw thread.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "render/geometry/Matrix4.h"

namespace VYR::Devices {

class AVertexBuffer;
class SimpleMesh;

class BodySteps {
public:
    static constexpr int kMost = 15;

    BodySteps();
    // All is drawn anew.
    void Clear();
    // Of a mesh with a box, as the matrix places it: from 0 to kMost. The same one drawn twice, or a part of it, has
    // the same twice.
    int Find(const SimpleMesh& mesh, const Matrix4<double>& world, bool isOpened);

private:
    struct Body {
        double3 low, high;
        const AVertexBuffer* vertices;
        bool isOpened;
        int step;
    };
    struct Link {
        int body, next; // -1: none
    };
    static constexpr int kCubes = 4096;

    std::vector<Body> mBodies;
    int mLast = 0;
    // Bodies by the cubes of space that they touch, which share places here, the latest first. What touches many stands
    // among the large ones.
    double mEdge = 0; // of a cube: as long as most bodies
    std::array<int, kCubes> mFirst;
    std::vector<Link> mLinks;
    std::vector<int> mLarge;
};

} // namespace VYR::Devices
