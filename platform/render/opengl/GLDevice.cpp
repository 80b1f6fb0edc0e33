/*
 * Runs an OpenGL 4.5 core context on EGL without a surface and lends it to the thread that draws.
 * Enter makes it current and remembers what the host had there; Leave puts that back. Both also
 * run DrawHalfHidden and Complete while the context is current. Owners of textures, queries and
 * buffer space may go on other threads: they leave names in the shared GLLink under its mutex, and
 * Collect, which needs the context, deletes them later and joins free space in the buffer pages.
 */
#include "render/opengl/GLDeviceState.h"

#include "render/device/AVirtualDevice.h"
#include "render/device/Sys.h"
#include "render/meshes/SeenPlanes.h"

#include <epoxy/egl.h>

#include <cstdlib>

namespace VYR::Devices {

namespace {

// Opened once for the process and shared by its devices; a failure is remembered, too.
EGLDisplay Display() {
    static const EGLDisplay display = [] {
        EGLDisplay found = EGL_NO_DISPLAY;
        if (epoxy_has_egl_extension(EGL_NO_DISPLAY, "EGL_MESA_platform_surfaceless"))
            found = eglGetPlatformDisplayEXT(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
        if (found == EGL_NO_DISPLAY)
            found = eglGetDisplay(EGL_DEFAULT_DISPLAY);
        if (found != EGL_NO_DISPLAY && !eglInitialize(found, nullptr, nullptr))
            found = EGL_NO_DISPLAY;
        return found;
    }();
    return display;
}

// The device whose context is current on this thread, in place of what the host had there; a thread that ends leaves
// it.
class ThreadContext {
public:
    // Without this, a thread that ends would keep the context and no other could take it.
    ~ThreadContext() {
        if (serial)
            GiveBack();
    }
    bool Take(std::uint64_t device, EGLContext context) {
        if (!serial) { // what a device finds in another one's place isn't the host's
            // EGL answers for the API that is bound, so the host's must be asked about before
            // OpenGL is bound.
            mApi = eglQueryAPI();
            mHosts = eglGetCurrentContext();
            mDisplay = eglGetCurrentDisplay();
            mDraw = eglGetCurrentSurface(EGL_DRAW);
            mRead = eglGetCurrentSurface(EGL_READ);
        }
        eglBindAPI(EGL_OPENGL_API);
        // Fails while another thread has the context. A device that was current here then stays
        // so, and its serial with it; if the thread was the host's, its API is bound again.
        if (eglMakeCurrent(Display(), EGL_NO_SURFACE, EGL_NO_SURFACE, context))
            serial = device;
        else if (!serial)
            eglBindAPI(mApi);
        return serial == device;
    }
    void GiveBack() {
        serial = 0;
        // The own context must go while OpenGL is still the bound API, since releasing works on
        // the bound one. Then the host's API and context come back.
        eglMakeCurrent(Display(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
        eglBindAPI(mApi);
        if (mHosts != EGL_NO_CONTEXT)
            eglMakeCurrent(mDisplay, mDraw, mRead, mHosts);
    }

    std::uint64_t serial = 0; // 0: the thread is the host's

private:
    EGLenum mApi = EGL_OPENGL_API;
    EGLContext mHosts = EGL_NO_CONTEXT;
    EGLDisplay mDisplay = EGL_NO_DISPLAY;
    EGLSurface mDraw = EGL_NO_SURFACE, mRead = EGL_NO_SURFACE;
};
thread_local ThreadContext threadContext;

// Software OpenGL takes some megabytes for each frame and gives them back. The C library hands them to the system each
// time, which can take longer than the frame itself, until a piece as large has come back to it once.
void KeepMemoryOfFrames() {
    // Volatile keeps the compiler from dropping the pair, whose result nobody uses. The piece has
    // 8 MiB.
    void* volatile piece = std::malloc(8 << 20);
    std::free(piece);
}

} // namespace

void GLLink::Discard(Kind kind, GLuint name) {
    std::lock_guard lock(mMutex);
    // After the device has gone there is nothing to delete: its context took the objects along. A
    // name of 0 stands for none.
    if (mDevice && name)
        mNames.emplace_back(kind, name);
}

void GLLink::Discard(GLuint page, std::uint32_t offset, std::uint32_t size) {
    std::lock_guard lock(mMutex);
    if (mDevice)
        mSpaces.push_back({page, offset, size});
}

GLTexture::~GLTexture() {
    // No call to OpenGL here, as the last owner may be on a thread without the context.
    mLink->Discard(GLLink::Kind::Texture, mName);
    mLink->Discard(GLLink::Kind::Texture, mSamples);
}

std::unique_ptr<GLDevice> GLDevice::Create() {
    std::unique_ptr<GLDevice> device(new GLDevice);
    // A device that opened halfway is destroyed here, so the destructor must cope with a missing
    // link or context.
    if (!device->Open())
        return nullptr;
    return device;
}

bool GLDevice::Open() {
    // Serials start at 1, as 0 means the host. Unlike addresses they don't come back, so a new
    // device is never taken for a former one.
    static std::atomic<std::uint64_t> lastSerial{0};
    const EGLDisplay display = Display();
    if (display == EGL_NO_DISPLAY)
        return false;
    const EGLint attributes[] = {
        EGL_CONTEXT_MAJOR_VERSION,           4,       EGL_CONTEXT_MINOR_VERSION, 5, EGL_CONTEXT_OPENGL_PROFILE_MASK,
        EGL_CONTEXT_OPENGL_CORE_PROFILE_BIT, EGL_NONE};
    // The host's API is bound again whether or not the context was created.
    const EGLenum hosts = eglQueryAPI();
    if (!eglBindAPI(EGL_OPENGL_API))
        return false;
    mContext = eglCreateContext(display, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, attributes);
    eglBindAPI(hosts);
    if (mContext == EGL_NO_CONTEXT)
        return false;
    mSerial = ++lastSerial;
    mLink = std::make_shared<GLLink>();
    mLink->mDevice = this;
    mState = std::make_unique<State>();
    if (!Enter())
        return false;

    // Depth runs from 0 to 1 instead of -1 to 1, and clip y = 1 falls on row 0 of the picture.
    glClipControl(GL_UPPER_LEFT, GL_ZERO_TO_ONE);
    glFrontFace(GL_CW);
    glEnable(GL_PROGRAM_POINT_SIZE);
    // Rows are packed without gaps; by default, OpenGL would expect one of 3 bytes to take 4.
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glCreateFramebuffers(1, &mDrawFramebuffer);
    glCreateFramebuffers(1, &mReadFramebuffer);
    glCreateFramebuffers(1, &mCopyFramebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, mDrawFramebuffer);

    mState->lights.Open();
    const std::uint8_t nothing[4] = {};
    glCreateTextures(GL_TEXTURE_2D, 1, &mEmptyTexture);
    glTextureStorage2D(mEmptyTexture, 1, GL_RGBA8, 1, 1);
    glTextureSubImage2D(mEmptyTexture, 0, 0, 0, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, nothing);
    // A unit that nobody has set reads as transparent black rather than from no texture.
    for (int unit = 0; unit < kTextureUnits; ++unit)
        glBindTextureUnit(static_cast<GLuint>(unit), mState->textures[unit] = mEmptyTexture);

    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &mMaxSize);
    GLint most = 1;
    glGetIntegerv(GL_MAX_SAMPLES, &most);
    // With a limit of 4 this gives 1, 2 and 4; a single sample is always offered.
    for (int samples = 1; samples <= 8; samples *= 2)
        if (samples == 1 || samples <= most)
            mSampleCounts.push_back(samples);
    mIsSoftware = GLShaders::IsSoftware();
    mLineThreads.Open(Display(), mContext);
    if (mIsSoftware)
        KeepMemoryOfFrames();
    // An error from any of the calls above makes opening fail.
    const bool good = glGetError() == GL_NO_ERROR;
    Leave(); // whoever draws takes it
    return good;
}

GLDevice::~GLDevice() {
    if (mLink) {
        // First of all, so that what is discarded from here on, such as by the two textures below,
        // is dropped and doesn't reach a device that is going.
        std::lock_guard lock(mLink->mMutex);
        mLink->mDevice = nullptr;
    }
    mColour = nullptr;
    mDepth = nullptr;
    mLineThreads.Close();
    if (mContext) {
        if (threadContext.serial == mSerial)
            Leave();
        // With the context go all its objects, once no thread has it any more.
        eglDestroyContext(Display(), mContext);
    }
}

bool GLDevice::Enter() {
    if (!TakeContext())
        return false;
    DrawHalfHidden();
    Complete();
    return true;
}

bool GLDevice::TakeContext() {
    // The usual case costs one comparison and no call to EGL.
    if (threadContext.serial == mSerial)
        return true;
    if (threadContext.Take(mSerial, mContext))
        return true;
    Sys::Error(L"Another thread is drawing");
    return false;
}

void GLDevice::Leave() {
    // On a thread that hasn't this device's context there is nothing to give back.
    if (threadContext.serial != mSerial)
        return;
    // Both need the context, so they come before it goes.
    DrawHalfHidden();
    Complete();
    threadContext.GiveBack();
}

void GLDevice::DropUnused() {
    if (Enter())
        for (GLShadowMaps& maps : mState->lights.ShadowMaps())
            maps.DropUnused();
}

void GLDevice::Collect() {
    std::vector<std::pair<GLLink::Kind, GLuint>> names;
    std::vector<GLLink::Space> spaces;
    // The lock covers just the moving of the lists, so other threads needn't wait for OpenGL.
    const auto take = [&] {
        std::lock_guard lock(mLink->mMutex);
        const auto move = [](auto& from, auto& to) { to.insert(to.end(), from.begin(), from.end()), from.clear(); };
        move(mLink->mNames, names);
        move(mLink->mSpaces, spaces);
    };
    take();
    const auto isTexture = [](const auto& name) { return name.first == GLLink::Kind::Texture; };
    if (std::ranges::any_of(names, isTexture)) {
        // A window may have gone: nothing else must keep what it was drawn to.
        mSpares.clear();
        // Clearing the spares may have discarded more textures, which go in the same round.
        take();
        // A texture that is deleted while attached to a framebuffer that isn't bound lives on
        // until it is detached.
        for (const GLuint framebuffer : {mReadFramebuffer, mCopyFramebuffer})
            for (const GLenum attachment : {GL_COLOR_ATTACHMENT0, GL_DEPTH_STENCIL_ATTACHMENT})
                glNamedFramebufferTexture(framebuffer, attachment, 0, 0);
    }
    for (auto [kind, name] : names) {
        if (kind == GLLink::Kind::Query) {
            glDeleteQueries(1, &name);
            continue;
        }
        glDeleteTextures(1, &name);
        // Deleting a texture unbinds it from its units. A record left behind would make a new
        // texture of the same name seem bound already.
        for (int unit = 0; unit < kTextureUnits; ++unit)
            if (mState->textures[unit] == name)
                mState->textures[unit] = 0;
    }
    if (std::ranges::any_of(names, isTexture)) {
        // Software OpenGL holds what its last pictures were drawn to, one for each that was under way at the same time,
        // until as many others have begun.
        constexpr int kMostUnderWay = 8, kTiny = 64;
        GLuint tiny;
        glCreateTextures(GL_TEXTURE_2D, 1, &tiny);
        glTextureStorage2D(tiny, 1, GL_RGBA8, kTiny, kTiny);
        glNamedFramebufferTexture(mCopyFramebuffer, GL_COLOR_ATTACHMENT0, tiny, 0);
        // Each flush ends one tiny picture; eight of them push the large ones out.
        for (int i = 0; i < kMostUnderWay; ++i) {
            ClearAttached(mCopyFramebuffer, kClearColor, {}, nullptr);
            glFlush();
        }
        glNamedFramebufferTexture(mCopyFramebuffer, GL_COLOR_ATTACHMENT0, 0, 0);
        glDeleteTextures(1, &tiny);
    }
    for (const GLLink::Space& space : spaces) {
        Page& page = mPages[space.page];
        std::uint32_t offset = space.offset, size = space.size;
        // Joins the space with free neighbours on either side: with 0 to 100 and 300 to 350 free,
        // giving back 100 to 300 leaves one piece from 0 to 350. Neighbours must leave the lists
        // first, or they would be counted twice.
        auto next = page.free.lower_bound(offset);
        if (next != page.free.begin()) {
            const auto before = std::prev(next);
            if (before->first + before->second == offset) {
                offset = before->first;
                size += before->second;
                RemoveFree(space.page, page, before);
            }
        }
        if (next != page.free.end() && offset + size == next->first) {
            size += next->second;
            RemoveFree(space.page, page, next);
        }
        // One empty page waits for the next contents.
        const bool isEmpty = size == page.size;
        // A page of the usual size stays if no other is wholly free. The lookup is needed because
        // the one remembered may have been filled since. Empty pages of other sizes go at once.
        if (!isEmpty || (page.size == kPageSize && !mFreeBySize.contains({kPageSize, mEmptyPage, 0}))) {
            AddFree(space.page, page, offset, size);
            if (isEmpty)
                mEmptyPage = space.page;
        } else {
            glDeleteBuffers(1, &space.page);
            mPages.erase(space.page);
            mState->attached.clear(); // the name may come back for another buffer
        }
    }
}

GLuint GLDevice::NewQuery() {
    GLuint name = 0;
    // Without the context the name stays 0, which BeginQuery refuses.
    if (Enter())
        glCreateQueries(GL_SAMPLES_PASSED, 1, &name);
    return name;
}
bool GLDevice::BeginQuery(GLuint name) {
    if (!name || !Enter())
        return false;
    // Old errors are read away, so that the answer below is about glBeginQuery alone.
    while (glGetError() != GL_NO_ERROR) {
    }
    glBeginQuery(GL_SAMPLES_PASSED, name);
    mCounts = true;
    return glGetError() == GL_NO_ERROR; // another one is still open
}
void GLDevice::EndQuery() {
    if (Enter())
        glEndQuery(GL_SAMPLES_PASSED);
    mCounts = false;
}
std::uint32_t GLDevice::QueryResult(GLuint name) {
    // If the context can't be taken, the answer is 1: better seen than wrongly hidden. Otherwise
    // the call waits until the count is there.
    GLuint samples = 1;
    if (Enter())
        glGetQueryObjectuiv(name, GL_QUERY_RESULT, &samples);
    return samples;
}

// Sends off what was recorded but doesn't wait until it is drawn.
void GLDevice::Finish() {
    if (Enter())
        glFlush();
}

void GLDevice::Mark(const wchar_t* begin) {
    if (threadContext.serial != mSerial)
        return; // marks alone needn't take the context
    // Null closes the group that was opened last.
    if (!begin)
        return glPopDebugGroup();
    const std::wstring_view wide(begin);
    const std::string text(wide.begin(), wide.end());
    glPushDebugGroup(GL_DEBUG_SOURCE_APPLICATION, 0, static_cast<GLsizei>(text.size()), text.c_str());
}

void GLDevice::Viewport(const SBox2& r) {
    // OpenGL wants a corner and a size: from 10 to 110 is a width of 100. Fractions are kept.
    if (Enter())
        glViewportIndexedf(0, r.minX, r.minY, r.maxX - r.minX, r.maxY - r.minY);
}

} // namespace VYR::Devices
