// Where faces of two bodies coincide, as those of walls that cross, rounding would decide for each pixel which one
// shows. So bodies that reach into each other, and surfaces that lie on them, are drawn some small steps nearer to the
// eye, the later one more than those before it. Owned by the device, draw thread.
#pragma once

#include <cstdint>
#include <utility>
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
    // the same twice. Of an opened one inner sides show.
    int Find(const SimpleMesh& mesh, const Matrix4<double>& world, bool isOpened);

private:
    struct Body {
        double3 low, high;
        const AVertexBuffer* vertices;
        bool isOpened;
        int step;
        int before; // of the same size; -1: none
    };
    // A body in one of the cubes of space that it touches.
    struct Link {
        std::uint64_t cube;
        int body, next; // -1: none
    };
    // Bodies of about one size have cubes into which one of them fits, so that small ones don't hide the large ones
    // near them among many others.
    struct Size {
        int number;
        double cube; // how long its sides are
        int latest = -1;
    };
    struct Cubes {
        double3 from, to;
        double count; // infinite where cubes have no numbers of their own
    };
    static Cubes CubesOf(const Size& size, const double3& low, const double3& high);
    template <typename F>
    static void ForEach(const Size& size, const Cubes& cubes, F cube);
    Size& SizeOf(double length);
    int& First(std::uint64_t cube) { return mFirst[cube >> 32 & (mFirst.size() - 1)]; }
    void Enter(std::size_t link) {
        mLinks[link].next = std::exchange(First(mLinks[link].cube), static_cast<int>(link));
    }

    std::vector<Body> mBodies;
    int mLast = 0;
    std::vector<Size> mSizes;
    std::vector<int> mFirst; // links by cube, the latest first; cubes may share one of the places, a power of two
    std::vector<Link> mLinks;
};

} // namespace VYR::Devices
