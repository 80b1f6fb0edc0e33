/*
 * Draws large numbers of lines on up to four threads, each with its own context that shares
 * objects with the caller's. Take cuts lines into chunks and Pass queues them. Run draws chunks
 * side by side but flushes them strictly by number, which keeps their order. Finish hands over the
 * last chunk and waits until all are flushed and finished. The mutex guards the queue and the
 * counters of flushed chunks and unfinished threads; the chunk being filled belongs to the
 * caller's thread.
 */
#include "render/opengl/GLLineThreads.h"

#include "render/meshes/SimpleMesh.h"

#include <epoxy/egl.h>

#include <algorithm>
#include <unordered_map>
#include <utility>

namespace VYR::Devices {

namespace {

constexpr unsigned kMostThreads = 4;
constexpr GLsizei kWorthwhile = 16384, kChunk = 65536; // indices

// What a thread has OpenGL keep until it flushes, in bytes. At 36 megabytes OpenGL would flush by itself, and out of
// turn.
struct Memory {
    static constexpr float kMost = 32 << 20;
    float line, change; // for one line; for each change of what its pixels read, which takes all state along

    explicit Memory(const GLLineThreads::Look& look) {
        constexpr float kTile = 10, kTileEdge = 64; // for each of the picture's tiles that a line crosses
        const float columns = look.viewport[2] / kTileEdge + 1, rows = look.viewport[3] / kTileEdge + 1;
        // A viewport of 1920 by 1080 has 31 columns and about 18 rows, which makes some 990 bytes
        // a line and 71000 a change.
        line = 500 + (columns + rows) * kTile;
        change = (64 << 10) + columns * rows * kTile;
    }
};

// What a thread's context is set to, with nothing left from one chunk to the next but programs.
class LineContext {
public:
    // Needs the thread's context to be current. Framebuffers, vertex arrays and the clip control
    // aren't shared between contexts, so each thread sets up its own.
    LineContext() {
        glClipControl(GL_UPPER_LEFT, GL_ZERO_TO_ONE);
        glCreateFramebuffers(1, &mFramebuffer);
        glBindFramebuffer(GL_FRAMEBUFFER, mFramebuffer);
        glCreateVertexArrays(GLLineThreads::kKinds, mInputs);
        for (int kind = 0; kind < GLLineThreads::kKinds; ++kind) {
            // The stride so far is the offset of the next field, so the order of the calls is the
            // layout of a vertex. The four kinds end with 12, 16, 16 and 20 bytes.
            const auto add = [&, input = mInputs[kind]](GLuint place, GLint size, GLenum type) {
                glVertexArrayAttribFormat(input, place, size, type, type == GL_UNSIGNED_BYTE,
                                          static_cast<GLuint>(mStrides[kind]));
                glVertexArrayAttribBinding(input, place, 0);
                glEnableVertexArrayAttrib(input, place);
                mStrides[kind] += place == 0 ? 12 : 4;
            };
            add(0, 3, GL_FLOAT);
            if (kind & GLLineThreads::kColoured)
                add(3, GL_BGRA, GL_UNSIGNED_BYTE);
            if (kind & GLLineThreads::kByParts)
                add(12, 1, GL_FLOAT);
        }
    }

    void Draw(const std::vector<GLLineThreads::Lines>& all) {
        const GLLineThreads::Look* last = nullptr;
        for (const GLLineThreads::Lines& lines : all) {
            // The first lines of a chunk always set everything, which they must: LetGo may have
            // taken the textures off the framebuffer since.
            if (!last || *last != lines.look)
                Apply(lines.look);
            last = &lines.look;
            // Uniforms belong to the program, so they come after Apply has chosen it.
            glUniformMatrix4fv(GLShaders::kClip, 1, GL_FALSE, lines.clip.Data());
            glUniform4f(GLShaders::kColour, lines.colourValue.x, lines.colourValue.y, lines.colourValue.z,
                        lines.colourValue.w);
            glUniform4f(GLShaders::kDepth, lines.depthValues.x, lines.depthValues.y, lines.depthValues.z,
                        lines.depthValues.w);
            if (lines.look.program.isInPlane)
                glUniform4f(GLShaders::kPlane, lines.plane.x, lines.plane.y, lines.plane.z, lines.plane.w);
            if (lines.partPlanes)
                glUniform4fv(GLShaders::kPartPlanes, static_cast<GLsizei>(lines.partPlanes->size()),
                             &lines.partPlanes->front().x);
            const GLuint input = mInputs[lines.kind];
            glBindVertexArray(input);
            glVertexArrayVertexBuffer(input, 0, lines.vertices, 0, mStrides[lines.kind]);
            glVertexArrayElementBuffer(input, lines.indices);
            glDrawElementsBaseVertex(GL_LINES, lines.count, lines.indexType,
                                     reinterpret_cast<const void*>(lines.firstIndex), lines.baseVertex);
        }
    }

    // Textures stay as long as something is drawn to them.
    void LetGo() {
        for (const GLenum attachment : {GL_COLOR_ATTACHMENT0, GL_DEPTH_STENCIL_ATTACHMENT})
            glNamedFramebufferTexture(mFramebuffer, attachment, 0, 0);
    }

private:
    void Apply(const GLLineThreads::Look& look) {
        glNamedFramebufferTexture(mFramebuffer, GL_COLOR_ATTACHMENT0, look.colour, 0);
        glNamedFramebufferTexture(mFramebuffer, GL_DEPTH_STENCIL_ATTACHMENT, look.depth, 0);
        glNamedFramebufferDrawBuffer(mFramebuffer, look.colour ? GL_COLOR_ATTACHMENT0 : GL_NONE);
        // Each thread links its own programs. Uniform values live in the program, and threads with
        // a common one would overwrite each other's.
        GLuint& program = mPrograms[look.program];
        if (!program)
            program = GLShaders::Link(look.program);
        glUseProgram(program);
        glViewportIndexedf(0, look.viewport[0], look.viewport[1], look.viewport[2], look.viewport[3]);
        const auto& [left, top, right, bottom] = look.scissor;
        Switch(GL_SCISSOR_TEST, look.isCut);
        // An empty cut may have its right before its left, and OpenGL refuses negative sizes.
        glScissor(left, top, std::max(0, right - left), std::max(0, bottom - top));
        Switch(GL_DEPTH_TEST, look.depthTest);
        Switch(GL_DEPTH_CLAMP, look.depthClamp);
        glDepthMask(look.depthWrite);
        glDepthFunc(look.depthFunction);
        // The exchange stores the new marks and hands over the old ones, so that only a difference
        // reaches OpenGL.
        look.marks.Apply(std::exchange(mMarks, look.marks));
    }
    static void Switch(GLenum what, bool on) { on ? glEnable(what) : glDisable(what); }

    GLuint mFramebuffer = 0, mInputs[GLLineThreads::kKinds] = {};
    GLsizei mStrides[GLLineThreads::kKinds] = {};
    std::unordered_map<GLShaders::Key, GLuint, GLShaders::Key::Hash> mPrograms;
    GLMarks mMarks;
};

} // namespace

void GLMarks::Apply(const GLMarks& last) const {
    if (*this == last)
        return;
    if (isOn != last.isOn)
        isOn ? glEnable(GL_STENCIL_TEST) : glDisable(GL_STENCIL_TEST);
    glStencilFunc(function, value, read);
    glStencilOp(GL_KEEP, GL_KEEP, areWritten ? GL_REPLACE : GL_KEEP);
}

// Tells which of the prepared inputs fits, or -1 if none does. Sizes and offsets count in units of
// four bytes: 3 for the position, then one each for colour and plane.
int GLLineThreads::KindOf(const AVertexFormat& format) {
    const VertexField *colour = format.Field(7), *plane = format.Field(kPlaneUsage);
    if ((colour && (colour->Type != 4 || colour->Offset != 3)) ||
        format.VertexSize() != 3u + (colour ? 1 : 0) + (plane ? 1 : 0))
        return -1;
    return (colour ? kColoured : 0) | (plane ? kByParts : 0);
}

// Only takes note; the threads start when Take has seen enough lines. While mContext is null, Take
// leaves all lines to the caller.
void GLLineThreads::Open(void* display, void* context) {
    if (!GLShaders::IsSoftware())
        return;
    mDisplay = display;
    mContext = context;
}

// Chunks still queued are drawn first, as Run ends only with an empty queue. The flag is set under
// the lock, or a thread about to wait could miss the call and never be joined.
void GLLineThreads::Close() {
    {
        std::lock_guard lock(mMutex);
        mEnds = true;
    }
    mWork.notify_all();
    for (std::thread& thread : mThreads)
        thread.join();
    mThreads.clear();
    mContext = nullptr;
}

void* GLLineThreads::MakeContext() const {
    const EGLint attributes[] = {EGL_CONTEXT_MAJOR_VERSION, 4, EGL_CONTEXT_MINOR_VERSION, 5, EGL_NONE};
    return eglCreateContext(mDisplay, EGL_NO_CONFIG_KHR, mContext, attributes);
}

bool GLLineThreads::Start() {
    if (!mThreads.empty())
        return true;
    // 8 hardware threads give 4 of these, 4 give 2, and fewer give none.
    const unsigned count = std::min(kMostThreads, std::thread::hardware_concurrency() / 2);
    void* const first = count > 1 ? MakeContext() : EGL_NO_CONTEXT; // one thread more gains nothing
    if (first == EGL_NO_CONTEXT) {
        // Without a context Take gives up at its first check from now on, so this isn't tried for
        // every batch.
        mContext = nullptr;
        return false;
    }
    mThreads.emplace_back([this, first] { Run(first); });
    // The others make theirs themselves: that takes milliseconds. One that gets none leaves the work to the first.
    while (mThreads.size() < count)
        mThreads.emplace_back([this] {
            // The API is bound per thread, and making a context needs it before Run gets to bind
            // it.
            eglBindAPI(EGL_OPENGL_API);
            if (void* const own = MakeContext(); own != EGL_NO_CONTEXT)
                Run(own);
        });
    return true;
}

// False means that the caller has to draw the lines itself. Once it was true it stays so until
// Finish, because lines drawn by the caller in between would get out of order.
bool GLLineThreads::Take(const Lines& lines) {
    if (!mContext)
        return false;
    if (!mTakes) {
        // The check comes before the addition, so the batch that passes the limit is still the
        // caller's, however large.
        if (mDrawn < kWorthwhile) {
            mDrawn += lines.count;
            return false;
        }
        if (!Start())
            return false;
        glFlush(); // what the caller drew lies beneath
        mTakes = true;
    }
    const Memory memory(lines.look);
    const std::size_t size = lines.indexType == GL_UNSIGNED_SHORT ? 2 : 4;
    for (GLsizei first = 0; first < lines.count;) {
        const bool isChange = mNext.lines.empty() || mNext.lines.back().look != lines.look;
        const float bytes = mNext.bytes + (isChange ? memory.change : 0);
        // Two indices make a line. With the 990 bytes of a full HD viewport, memory would do for
        // about 67700 indices, so kChunk is the limit there; larger pictures or many changes of
        // look make chunks smaller.
        const auto room =
            std::min(kChunk - mNext.count, 2 * static_cast<GLsizei>((Memory::kMost - bytes) / memory.line));
        // The loop then goes on with an empty chunk, where the look counts as a change again.
        if (room <= 0) {
            Pass();
            continue;
        }
        Lines part = lines;
        // An offset in bytes, hence the size of an index.
        part.firstIndex += static_cast<std::size_t>(first) * size;
        part.count = std::min(lines.count - first, room);
        first += part.count;
        mNext.count += part.count;
        mNext.bytes = bytes + static_cast<float>(part.count / 2) * memory.line;
        mNext.lines.push_back(part);
    }
    return true;
}

// Numbers follow each other without a gap, because Run waits for each of them in turn.
void GLLineThreads::Pass() {
    const std::uint64_t number = mNext.number;
    {
        std::lock_guard lock(mMutex);
        mChunks.push_back(std::move(mNext));
    }
    mWork.notify_one();
    mNext = {number + 1, 0, 0, {}};
}

void GLLineThreads::Finish() {
    mDrawn = 0;
    if (!mTakes)
        return;
    if (mNext.count > 0)
        Pass();
    std::unique_lock lock(mMutex);
    // The chunk now being filled is empty, so its number is how many were passed. Flushed alone
    // isn't enough: each thread must also have finished what it drew.
    mTurn.wait(lock, [this] { return mFlushed == mNext.number && mUnfinished == 0; });
    mTakes = false;
}

void GLLineThreads::Run(void* context) {
    eglBindAPI(EGL_OPENGL_API);
    eglMakeCurrent(mDisplay, EGL_NO_SURFACE, EGL_NO_SURFACE, context);
    LineContext gl;
    std::unique_lock lock(mMutex);
    for (bool isFinished = true;;) {
        // With nothing left to take, the thread finishes its drawing before it sleeps. It does so
        // without the lock, so that others can go on, and only then stops counting as unfinished.
        if (mChunks.empty() && !isFinished) {
            lock.unlock();
            gl.LetGo();
            glFinish();
            lock.lock();
            isFinished = true;
            --mUnfinished;
            mTurn.notify_all();
        }
        mWork.wait(lock, [this] { return mEnds || !mChunks.empty(); });
        if (mChunks.empty())
            break;
        const Chunk chunk = std::move(mChunks.front());
        mChunks.pop_front();
        lock.unlock();
        gl.Draw(chunk.lines);
        lock.lock();
        // Drawing may overtake, flushing may not: chunk 3 waits here until 0, 1 and 2 are flushed.
        mTurn.wait(lock, [&] { return mFlushed == chunk.number; });
        lock.unlock();
        glFlush();
        lock.lock();
        ++mFlushed;
        // A thread counts once, however many chunks it draws before it finishes. This happens
        // under the same lock as the count of flushed chunks, or Finish could see all flushed and
        // none unfinished too early.
        mUnfinished += isFinished ? 1 : 0;
        isFinished = false;
        // Threads and Finish wait on the same condition, so waking just one could wake the wrong
        // one.
        mTurn.notify_all();
    }
    lock.unlock();
    // Released first, since EGL puts off destroying a context as long as it is current.
    eglMakeCurrent(mDisplay, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    eglDestroyContext(mDisplay, context);
}

} // namespace VYR::Devices
