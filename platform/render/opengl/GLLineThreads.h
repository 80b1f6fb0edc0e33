// Long lists of thin lines, drawn by several threads. OpenGL in software prepares lines one by one on the thread that
// draws them and colours pixels only when it is flushed. Here each thread prepares some of them in a context of its
// own, and all flush in the order in which the lines came: the picture is the same. Internal to the library, for the
// thread that draws.
#pragma once

#include "render/device/VertexFormat.h"
#include "render/geometry/Matrix4.h"
#include "render/opengl/GLShaders.h"

#include <epoxy/gl.h>

#include <array>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

namespace VYR::Devices {

// What the stencil buffer holds for a pixel: whether a line is seen there, and the number of the last thing that was to
// cover it no more than once.
struct GLMarks {
    static constexpr GLint kLine = 128;
    GLenum function = GL_ALWAYS;
    GLint value = 0;   // also what is written
    GLuint read = 255; // bits
    bool isOn = false, areWritten = false;
    bool operator==(const GLMarks&) const = default;
    // From what was set before.
    void Apply(const GLMarks& last) const;
};

class GLLineThreads {
public:
    struct Look {
        GLShaders::Key program;
        GLuint colour = 0, depth = 0; // textures to draw to
        std::array<float, 4> viewport{};
        std::array<int, 4> scissor{}; // edges
        bool isCut = false, depthTest = false, depthWrite = false, depthClamp = false;
        GLenum depthFunction = GL_LESS;
        GLMarks marks;
        bool operator==(const Look&) const = default;
    };
    struct Lines {
        Look look;
        ADevMatrix clip;
        float4 colourValue, depthValues, plane;
        std::shared_ptr<const std::vector<float4>> partPlanes; // null unless the program asks for them
        GLuint vertices = 0, indices = 0;                      // buffers
        int kind = 0;
        GLenum indexType = GL_UNSIGNED_SHORT;
        std::size_t firstIndex = 0;
        GLsizei count = 0; // of indices
        GLint baseVertex = 0;
    };

    // What vertices have beside their position, in this order: a colour, the number of a plane.
    enum Kind { kColoured = 1, kByParts = 2, kKinds = 4 };
    // -1: something else.
    static int KindOf(const AVertexFormat& format);

    // For the current context, whose objects the threads use. Without this call nothing is ever taken.
    void Open(void* display, void* context);
    // Before the context goes.
    void Close();
    // False: the caller draws them. So it does with the first ones after each Finish, for which threads aren't worth
    // it.
    bool Take(const Lines& lines);
    // Returns when all that was taken is drawn: before the caller draws anything else, reads, or changes what they use.
    void Finish();

private:
    struct Chunk {
        std::uint64_t number = 0;
        GLsizei count = 0; // of indices
        float bytes = 0;   // that OpenGL keeps for them
        std::vector<Lines> lines;
    };
    void* MakeContext() const;
    bool Start();
    void Pass();
    void Run(void* context);

    void *mDisplay = nullptr, *mContext = nullptr;
    GLsizei mDrawn = 0; // indices that the caller got back since the last Finish
    bool mTakes = false;
    Chunk mNext;
    std::vector<std::thread> mThreads;

    std::mutex mMutex; // of what follows
    std::condition_variable mWork, mTurn;
    std::deque<Chunk> mChunks;
    std::uint64_t mFlushed = 0; // chunks
    int mUnfinished = 0;        // threads whose lines may still be in the making
    bool mEnds = false;
};

} // namespace VYR::Devices
