#include "render/opengl/GLDevice.h"

#include "render/device/AVirtualDevice.h"
#include "render/device/Sys.h"
#include "render/device/TextureInstance.h"
#include "render/effects/Lights.h"
#include "render/effects/StockEffect.h"
#include "render/effects/StockEffects.h"
#include "render/fragments/AFragment.h"
#include "render/geometry/XPlaneSet.h"
#include "render/lines/WideLines.h"
#include "render/meshes/ItemSides.h"
#include "render/meshes/SeenPlanes.h"
#include "render/opengl/GLFormats.h"
#include "render/opengl/GLImageTiles.h"
#include "render/opengl/GLLightWebs.h"
#include "render/opengl/GLShaders.h"
#include "render/opengl/GLShadowMaps.h"

#include <epoxy/egl.h>

#include <algorithm>
#include <bit>
#include <bitset>
#include <cmath>
#include <cstring>
#include <limits>
#include <numbers>

namespace VYR::Devices {

namespace {

constexpr std::uint32_t kPageSize = 4u << 20;
constexpr int kTextureUnits = GLShaders::kMaterialMaps + GLShaders::kMaxMaterialMaps;
// Depth that one step of an item's bias moves it towards the eye.
constexpr float kBiasStep = 1.0f / 65536;
// Of a pixel's slope. Edges are drawn up to half a pixel beside their place, and the faces on which they lie give way
// by so much. Of bodies whose faces coincide the later one comes before the others.
constexpr float kEdgeOffset = 0.55f, kBodyStep = 1.0f / 64;
constexpr int kMostBodySteps = 6;
constexpr std::uint32_t kMostUnseen = 64; // indices
constexpr double kPixelsToWait = 64;      // for each index: fewer are coloured at once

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

// The device whose context is current on this thread; a thread that ends leaves it.
struct ThreadContext {
    std::uint64_t serial = 0;
    ~ThreadContext() {
        if (serial)
            eglMakeCurrent(Display(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    }
};
thread_local ThreadContext threadContext;

// Whether a matrix turns what is clockwise the other way round.
bool IsMirrored(const Matrix4<double>& matrix) {
    const auto row = [&](int r) { return double3(matrix.m[r][0], matrix.m[r][1], matrix.m[r][2]); };
    return Dot(Cross(row(0), row(1)), row(2)) < 0;
}

constexpr int kPhotometricSpot = 2; // of lighting modes

bool IsDistant(LightInstance& light) {
    const int kind = light.LightProperties().Kind();
    return kind == kDistantLight || (kind == kPhotometricLight && !light.LightingMode());
}

/// A light that doesn't shine on everything.
struct Lamp {
    int number; // in its scheme
    double3 place, way;
    double reach, angle; // half of its cone; pi: all around

    Lamp(int number, LightInstance& light, float brightness) : number(number) {
        const BasicLightProperties& values = light.LightProperties();
        place = values.Position();
        way = Normalize(double3(values.Direction()));
        reach = values.Range() > 0 ? double(values.Range()) : std::numeric_limits<double>::infinity();
        // Where it is too faint to change a picture it doesn't count.
        constexpr double kFaint = 1.0 / 1024;
        const float3 colour = values.Color(), shine = values.SpecularColor(), fall = values.Attenuation();
        const double strongest = double(std::max({colour.x, colour.y, colour.z, shine.x, shine.y, shine.z})) *
                                 double(light.mUnitFactor * brightness);
        const double lost = double(fall.x) - strongest / kFaint; // fall.z d d + fall.y d + lost = 0
        if (fall.z > 0)
            reach = std::min(reach, (std::sqrt(std::max(double(fall.y) * fall.y - 4 * fall.z * lost, 0.0)) - fall.y) /
                                        (2 * double(fall.z)));
        else if (fall.y > 0)
            reach = std::min(reach, std::max(-lost / fall.y, 0.0));
        const double cone = values.SpotlightCone().y;
        angle = values.Kind() == kSpotLight ? cone / 2
                : values.Kind() == kPhotometricLight && light.LightingMode()->Kind() == kPhotometricSpot
                    ? std::acos(std::clamp(cone, -1.0, 1.0))
                    : std::numbers::pi;
    }
    bool Reaches(const SBox3& box) const {
        const double3 to = (box.mMin + box.mMax) * 0.5 - place;
        const double size = Length(box.mMax - box.mMin) / 2, away = Length(to);
        if (away <= size)
            return true;
        double3 least; // to the nearest point
        for (int axis = 0; axis < 3; ++axis)
            least[axis] = std::clamp(place[axis], box.mMin[axis], box.mMax[axis]) - place[axis];
        return Length(least) <= reach &&
               std::acos(std::clamp(Dot(to, way) / away, -1.0, 1.0)) <= angle + std::asin(size / away);
    }
};

// Whether the nearest corner of a box, minimum and maximum, is so far from the eye that nothing of it is cut off.
bool IsBeforeEye(const float* box, const Matrix4<double>& toClip) {
    double least = toClip.m[3][2];
    for (int axis = 0; axis < 3; ++axis)
        least += std::min(toClip.m[axis][2] * box[axis], toClip.m[axis][2] * box[axis + 3]);
    return least >= 0;
}

// Of the view, at most, that a box covers: minimum and maximum.
double PixelsAround(const float* box, const Matrix4<double>& toClip, const SBox2& view) {
    double2 low(1, 1), high(-1, -1);
    for (int corner = 0; corner < 8; ++corner) {
        const double4 at =
            toClip.Transform(double4(box[corner & 1 ? 3 : 0], box[corner & 2 ? 4 : 1], box[corner & 4 ? 5 : 2], 1));
        if (!(at.w > 0))
            return (view.maxX - view.minX) * (view.maxY - view.minY);
        for (int axis = 0; axis < 2; ++axis) {
            low[axis] = std::clamp(at[axis] / at.w, -1.0, low[axis]);
            high[axis] = std::clamp(at[axis] / at.w, high[axis], 1.0);
        }
    }
    return std::max(high.x - low.x, 0.0) * std::max(high.y - low.y, 0.0) / 4 * (view.maxX - view.minX) *
           (view.maxY - view.minY);
}

// Of closed bodies, for a view that may be seen in a mirror, as those of lights are.
int InnerSide(SimpleMesh::Skin skin, const ADrawContext& context, bool parallel) {
    const auto& m = context.ExactViewProjection().m;
    const auto column = [&](int c) { return double3(m[0][c], m[1][c], m[2][c]); };
    const bool isMirrored = Dot(Cross(column(0), column(1)), column(parallel ? 2 : 3)) > 0;
    return isMirrored == (skin == SimpleMesh::Skin::Clockwise) ? kCullFront : kCullBack;
}

GLenum CompareFunction(int compare) {
    return compare >= kNever && compare <= kAlways ? GL_NEVER + static_cast<GLenum>(compare - kNever) : GL_LEQUAL;
}

GLenum BlendFactor(int factor) {
    switch (factor) {
    case kZero:
        return GL_ZERO;
    case 3:
        return GL_SRC_COLOR;
    case 4:
        return GL_ONE_MINUS_SRC_COLOR;
    case kSourceAlpha:
        return GL_SRC_ALPHA;
    case kInvSourceAlpha:
        return GL_ONE_MINUS_SRC_ALPHA;
    default:
        return GL_ONE;
    }
}

void Switch(GLenum what, bool on) {
    if (on)
        glEnable(what);
    else
        glDisable(what);
}

constexpr GLuint kPlaneAttribute = 12;
struct Attribute {
    std::uint32_t usage;
    GLuint location;
    bool integer;
};
// Usages of vertex fields in the order of the shaders' attributes.
constexpr Attribute kAttributes[] = {{0, 0, false},
                                     {1, 1, false},
                                     {2, 2, false},
                                     {7, 3, false},
                                     {5, 4, false},
                                     {0x202, 5, true},
                                     {12, 6, false},
                                     {13, 7, false},
                                     {14, 8, false},
                                     {0x302, 9, false},
                                     {0x402, 10, false},
                                     {0x502, 11, false},
                                     {kPlaneUsage, kPlaneAttribute, false}};

} // namespace

struct GLDevice::State {
    GLuint program = 0, input = 0;
    bool depthTest = false, depthWrite = true, clamp = false;
    GLenum depthFunction = GL_LESS;
    int cull = kCullNone;
    bool blend = false;
    GLenum blendFactors[4] = {GL_ONE, GL_ZERO, GL_ONE, GL_ZERO};
    bool mirrored = false;
    bool once = false;
    bool colour = true, wire = false, smooth = false, restart = false;
    float offset = 0;
    bool scissor = false;
    int scissorBox[4] = {0, 0, 0, 0};
    int planes = 0;
    GLuint textures[kTextureUnits] = {}, samplers[kTextureUnits] = {};
    // What the buffer of lights holds.
    GraphicScheme* scheme = nullptr;
    std::uint64_t lightChange = ~0ull;
    int lightCount = -1;
    Matrix4<double> lightView;
    std::vector<Lamp> lamps; // of the scheme
    std::bitset<GLShaders::kMaxLights> lit;
    std::uint32_t lighting = 0;
    std::array<GLShadowMaps, 3> shadowMaps; // by kind, in the order of their texture units
    GLLightWebs lightWebs;
    GLImageTiles imageTiles;
    // Of vertex inputs, by name: what is attached to them.
    std::unordered_map<GLuint, Attached> attached;
    std::vector<WaitingBody> waiting;
};

// In the light of a sun with a map a pixel takes software OpenGL long. Such bodies first leave only their depths, and
// each pixel gets its colour once, when all that may hide it is there.
struct GLDevice::WaitingBody {
    Program* program;
    ADevMatrix clip, view;
    float4 colour, depths, extra[4];
    bool mirrored;
    int cull;
    float offset;
    const VertexInput* input;
    Attached attached;
    std::vector<std::shared_ptr<GLSlice>> held; // what is attached
    GLenum mode, indexType;
    GLint baseVertex;
    std::vector<std::pair<std::size_t, GLsizei>> parts; // first byte and number of their indices
};

struct GLDevice::Program {
    GLuint name = 0;
    // Values last sent, by location; the first component starts as a number that no caller sends.
    float values[GLShaders::kUniformCount][16];

    Program() {
        for (auto& value : values)
            value[0] = std::numeric_limits<float>::quiet_NaN();
    }
    bool Changes(int location, const float* data, std::size_t count) {
        if (std::memcmp(values[location], data, count * sizeof(float)) == 0)
            return false;
        std::memcpy(values[location], data, count * sizeof(float));
        return true;
    }
    void Set(int location, const ADevMatrix& matrix) {
        if (Changes(location, matrix.Data(), 16))
            glUniformMatrix4fv(location, 1, GL_FALSE, matrix.Data());
    }
    void Set(int location, const float4& value) {
        const float data[4] = {value.x, value.y, value.z, value.w};
        if (Changes(location, data, 4))
            glUniform4fv(location, 1, data);
    }
    // Four at a location.
    void Set(int location, std::span<const float> values) {
        for (std::size_t i = 0; i < values.size() && location < GLShaders::kUniformCount; i += 4, ++location) {
            float4 four;
            for (std::size_t k = i; k < std::min(i + 4, values.size()); ++k)
                four[static_cast<int>(k - i)] = values[k];
            Set(location, four);
        }
    }
};

// --- Link ---------------------------------------------------------------------------------------------------------

void GLLink::Discard(Kind kind, GLuint name) {
    std::lock_guard lock(mMutex);
    if (mDevice && name)
        mNames.emplace_back(kind, name);
}

void GLLink::Discard(GLuint page, std::uint32_t offset, std::uint32_t size) {
    std::lock_guard lock(mMutex);
    if (mDevice)
        mSpaces.push_back({page, offset, size});
}

GLTexture::~GLTexture() {
    mLink->Discard(GLLink::Kind::Texture, mName);
    mLink->Discard(GLLink::Kind::Texture, mSamples);
}

// --- Context ------------------------------------------------------------------------------------------------------

std::unique_ptr<GLDevice> GLDevice::Create() {
    std::unique_ptr<GLDevice> device(new GLDevice);
    if (!device->Open())
        return nullptr;
    return device;
}

bool GLDevice::Open() {
    static std::atomic<std::uint64_t> lastSerial{0};
    const EGLDisplay display = Display();
    if (display == EGL_NO_DISPLAY || !eglBindAPI(EGL_OPENGL_API))
        return false;
    const EGLint attributes[] = {
        EGL_CONTEXT_MAJOR_VERSION,           4,       EGL_CONTEXT_MINOR_VERSION, 5, EGL_CONTEXT_OPENGL_PROFILE_MASK,
        EGL_CONTEXT_OPENGL_CORE_PROFILE_BIT, EGL_NONE};
    mContext = eglCreateContext(display, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, attributes);
    if (mContext == EGL_NO_CONTEXT)
        return false;
    mSerial = ++lastSerial;
    mLink = std::make_shared<GLLink>();
    mLink->mDevice = this;
    mState = std::make_unique<State>();
    if (!Enter())
        return false;

    glClipControl(GL_UPPER_LEFT, GL_ZERO_TO_ONE);
    glFrontFace(GL_CW);
    glEnable(GL_PROGRAM_POINT_SIZE);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glCreateFramebuffers(1, &mDrawFramebuffer);
    glCreateFramebuffers(1, &mReadFramebuffer);
    glCreateFramebuffers(1, &mCopyFramebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, mDrawFramebuffer);

    glCreateBuffers(1, &mLights);
    glNamedBufferStorage(mLights, sizeof(GLShaders::LightBlock), nullptr, GL_DYNAMIC_STORAGE_BIT);
    glBindBufferBase(GL_UNIFORM_BUFFER, 0, mLights);

    const std::uint8_t nothing[4] = {};
    glCreateTextures(GL_TEXTURE_2D, 1, &mEmptyTexture);
    glTextureStorage2D(mEmptyTexture, 1, GL_RGBA8, 1, 1);
    glTextureSubImage2D(mEmptyTexture, 0, 0, 0, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, nothing);
    for (int unit = 0; unit < kTextureUnits; ++unit)
        glBindTextureUnit(static_cast<GLuint>(unit), mState->textures[unit] = mEmptyTexture);

    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &mMaxSize);
    GLint most = 1;
    glGetIntegerv(GL_MAX_SAMPLES, &most);
    for (int samples = 1; samples <= 8; samples *= 2)
        if (samples == 1 || samples <= most)
            mSampleCounts.push_back(samples);
    mIsSoftware = GLShaders::IsSoftware();
    mLineThreads.Open(Display(), mContext);
    const bool good = glGetError() == GL_NO_ERROR;
    Leave(); // whoever draws takes it
    return good;
}

GLDevice::~GLDevice() {
    if (mLink) {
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
    Complete();
    return true;
}

bool GLDevice::TakeContext() {
    if (threadContext.serial == mSerial)
        return true;
    eglBindAPI(EGL_OPENGL_API);
    if (!eglMakeCurrent(Display(), EGL_NO_SURFACE, EGL_NO_SURFACE, mContext)) {
        Sys::Error(L"Another thread is drawing");
        return false;
    }
    threadContext.serial = mSerial;
    return true;
}

void GLDevice::Leave() {
    if (threadContext.serial != mSerial)
        return;
    Complete();
    eglMakeCurrent(Display(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    threadContext.serial = 0;
}

void GLDevice::DropUnused() {
    if (Enter())
        for (GLShadowMaps& maps : mState->shadowMaps)
            maps.DropUnused();
}

void GLDevice::Collect() {
    std::vector<std::pair<GLLink::Kind, GLuint>> names;
    std::vector<GLLink::Space> spaces;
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
        take();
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

// --- Buffers ------------------------------------------------------------------------------------------------------

void GLDevice::AddFree(GLuint name, Page& page, std::uint32_t offset, std::uint32_t size) {
    page.free.emplace(offset, size);
    mFreeBySize.insert({size, name, offset});
}
void GLDevice::RemoveFree(GLuint name, Page& page, std::map<std::uint32_t, std::uint32_t>::iterator space) {
    mFreeBySize.erase({space->second, name, space->first});
    page.free.erase(space);
}

std::shared_ptr<GLSlice> GLDevice::Allocate(std::uint32_t size, std::uint32_t alignment) {
    if (size <= kPageSize / 4) {
        // The smallest space that holds it wherever the space starts.
        const auto found = mFreeBySize.lower_bound({size + alignment - 1, 0, 0});
        if (found != mFreeBySize.end()) {
            const auto [available, name, offset] = *found;
            Page& page = mPages[name];
            const std::uint32_t start = (offset + alignment - 1) / alignment * alignment;
            RemoveFree(name, page, page.free.find(offset));
            if (start > offset)
                AddFree(name, page, offset, start - offset);
            if (start + size < offset + available)
                AddFree(name, page, start + size, offset + available - start - size);
            return std::make_shared<GLSlice>(mLink, name, start, size);
        }
    }
    const std::uint32_t pageSize = size <= kPageSize / 4 ? kPageSize : std::max(size, kPageSize + 4);
    while (glGetError() != GL_NO_ERROR) {
    }
    GLuint name = 0;
    glCreateBuffers(1, &name);
    glNamedBufferStorage(name, pageSize, nullptr, GL_DYNAMIC_STORAGE_BIT);
    if (glGetError() != GL_NO_ERROR) {
        glDeleteBuffers(1, &name);
        Sys::Error(L"No memory for a buffer");
        return nullptr;
    }
    Page& page = mPages[name];
    page.size = pageSize;
    if (pageSize > size)
        AddFree(name, page, size, pageSize - size);
    return std::make_shared<GLSlice>(mLink, name, 0, size);
}

std::uint32_t* GLDevice::Made(std::size_t words) {
    constexpr std::size_t kKept = 1 << 18;
    if (mMade.size() > kKept && words <= kKept)
        mMade = {};
    if (mMade.size() < words)
        mMade.resize(words);
    return mMade.data();
}

bool GLDevice::Upload(AVertexBuffer& buffer) {
    const std::uint32_t version = buffer.mVersion;
    if (buffer.mSlice && buffer.mUploaded == version && buffer.mSlice->mLink == mLink)
        return true;
    const APrimitiveSource* const source = buffer.Source();
    const std::size_t words = source ? std::size_t(buffer.mVertexCount) * buffer.VertexSize() : buffer.mData.size();
    if (words == 0 || words > 0x3FFFFFFF)
        return false;
    const auto bytes = static_cast<std::uint32_t>(words * 4);
    if (buffer.mSlice)
        Complete(); // what it held may still be drawn
    if (!buffer.mSlice || buffer.mSlice->mLink != mLink || buffer.mSlice->mSize != bytes)
        buffer.mSlice = Allocate(bytes, std::max(1u, buffer.VertexSize()) * 4);
    if (!buffer.mSlice)
        return false;
    const std::uint32_t* data = buffer.mData.data();
    if (source) {
        std::uint32_t* const made = Made(words);
        source->Points(0, buffer.mVertexCount, reinterpret_cast<float*>(made));
        data = made;
    }
    glNamedBufferSubData(buffer.mSlice->mPage, buffer.mSlice->mOffset, bytes, data);
    buffer.mUploaded = version;
    return true;
}

bool GLDevice::Upload(AIndexBuffer& buffer, std::uint32_t vertexCount, std::uint32_t group) {
    const std::uint32_t version = buffer.mVersion;
    const bool current = buffer.mSlice && buffer.mUploaded == version && buffer.mSlice->mLink == mLink;
    if (current && buffer.mMaxIndex < vertexCount && buffer.mCleanFor == 0)
        return true;
    if (current && buffer.mCleanFor == vertexCount)
        return true;
    std::uint32_t greatest = 0;
    const std::uint32_t* wide = buffer.mData.data();
    if (buffer.Source()) {
        std::uint32_t* const made = Made(buffer.mSixteenBit ? (buffer.mCount + 1) / 2 : buffer.mCount);
        buffer.Make(made);
        wide = made;
    }
    const void* data = wide;
    const auto* const narrow = static_cast<const std::uint16_t*>(data);
    if (buffer.mSixteenBit)
        for (std::uint32_t i = 0; i < buffer.mCount; ++i)
            greatest = std::max<std::uint32_t>(greatest, narrow[i]);
    else
        for (std::uint32_t i = 0; i < buffer.mCount; ++i)
            greatest = std::max(greatest, wide[i]);
    buffer.mMaxIndex = greatest;
    buffer.mCleanFor = 0;
    buffer.mShort = buffer.mSixteenBit && greatest < vertexCount;
    std::vector<std::uint32_t> indices;
    if (greatest >= vertexCount) {
        indices.resize(buffer.mCount);
        for (std::uint32_t i = 0; i < buffer.mCount; ++i)
            indices[i] = buffer.mSixteenBit ? narrow[i] : wide[i];
        data = indices.data();
        // Primitives that reach beyond the vertices are cut out by the restart index.
        for (std::size_t i = 0; i < indices.size(); i += group) {
            const auto first = indices.begin() + static_cast<std::ptrdiff_t>(i);
            const auto last = indices.begin() + static_cast<std::ptrdiff_t>(std::min(i + group, indices.size()));
            if (std::any_of(first, last, [&](std::uint32_t index) { return index >= vertexCount; }))
                std::fill(first, last, 0xFFFFFFFFu);
        }
        buffer.mCleanFor = vertexCount;
    }
    if (buffer.mCount == 0 || buffer.mCount > 0x3FFFFFFF)
        return false;
    const std::uint32_t bytes = buffer.mCount * (buffer.mShort ? 2 : 4);
    if (buffer.mSlice)
        Complete();
    if (!buffer.mSlice || buffer.mSlice->mLink != mLink || buffer.mSlice->mSize != bytes)
        buffer.mSlice = Allocate(bytes, 4);
    if (!buffer.mSlice)
        return false;
    glNamedBufferSubData(buffer.mSlice->mPage, buffer.mSlice->mOffset, bytes, data);
    buffer.mUploaded = version;
    return true;
}

const GLDevice::VertexInput* GLDevice::Input(AVertexBuffer& buffer) {
    std::array<std::uint32_t, 8> key{};
    const int streams = std::min(buffer.SubBufferCount(), 8);
    for (int i = 0; i < streams; ++i) {
        const AVertexFormat* format = buffer.SubBuffer(i)->VertexFormat();
        key[static_cast<std::size_t>(i)] = format ? format->Identity() : 0;
    }
    if (mLastInput && key == mLastInputKey)
        return mLastInput;
    auto [found, isNew] = mInputs.try_emplace(key);
    VertexInput& input = found->second;
    if (isNew) {
        input = {};
        input.streams = streams;
        glCreateVertexArrays(1, &input.name);
        for (int i = 0; i < streams; ++i) {
            const AVertexFormat* format = buffer.SubBuffer(i)->VertexFormat();
            if (!format)
                continue;
            input.strides[i] = format->VertexSize() * 4;
            for (const Attribute& attribute : kAttributes) {
                const VertexField* field = format->Field(attribute.usage);
                if (!field || (input.fields >> attribute.location & 1))
                    continue;
                input.fields |= 1u << attribute.location;
                const std::uint32_t offset = field->Offset * 4;
                if (attribute.integer) {
                    glVertexArrayAttribIFormat(input.name, attribute.location, 2, GL_UNSIGNED_INT, offset);
                } else {
                    GLint size = static_cast<GLint>(field->Type) + 1;
                    GLenum type = GL_FLOAT;
                    bool normalised = false;
                    if (field->Type == 4) {
                        size = GL_BGRA;
                        type = GL_UNSIGNED_BYTE;
                        normalised = true;
                    } else if (field->Type == 5) {
                        size = 4;
                        type = GL_UNSIGNED_BYTE;
                    } else if (field->Type == 6 || field->Type == 7) {
                        size = field->Type == 6 ? 2 : 4;
                        type = GL_SHORT;
                    } else if (field->Type >= 20) {
                        size = static_cast<GLint>(field->Type) - 19;
                        type = GL_INT;
                    }
                    glVertexArrayAttribFormat(input.name, attribute.location, size, type, normalised, offset);
                }
                glVertexArrayAttribBinding(input.name, attribute.location, static_cast<GLuint>(i));
                glEnableVertexArrayAttrib(input.name, attribute.location);
            }
        }
    }
    mLastInputKey = key;
    return mLastInput = &input;
}

// --- Textures and targets -----------------------------------------------------------------------------------------

std::shared_ptr<GLTexture> GLDevice::MakeTexture(const ASimpleTexture& texture) {
    const GLFormat format = FindFormat(texture.mFormat);
    const bool cube = texture.mKind == kTextureCube;
    while (glGetError() != GL_NO_ERROR) {
    }
    GLuint name = 0, samples = 0;
    glCreateTextures(cube ? GL_TEXTURE_CUBE_MAP : GL_TEXTURE_2D, 1, &name);
    // Pictures on faces are also seen from afar.
    const bool isPicture = texture.mSamples == 0 && !cube;
    const int levels = isPicture ? std::bit_width(static_cast<unsigned>(std::max(texture.mWidth, texture.mHeight))) : 1;
    glTextureStorage2D(name, levels, format.storage, texture.mWidth, texture.mHeight);
    glTextureParameteri(name, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    if (format.grey) {
        const GLint swizzle[4] = {GL_RED, GL_RED, GL_RED, GL_ONE};
        glTextureParameteriv(name, GL_TEXTURE_SWIZZLE_RGBA, swizzle);
    }
    if (texture.mSamples > 1 && !cube) {
        glCreateTextures(GL_TEXTURE_2D_MULTISAMPLE, 1, &samples);
        glTextureStorage2DMultisample(samples, texture.mSamples, format.storage, texture.mWidth, texture.mHeight,
                                      GL_TRUE);
    }
    const GLenum error = glGetError();
    auto made = std::make_shared<GLTexture>(mLink, name, samples);
    if (error == GL_NO_ERROR)
        return made;
    Sys::Error(L"No memory for a texture");
    return nullptr;
}

GLTexture* GLDevice::Upload(ASimpleTexture& texture) {
    if (texture.mCleared)
        Settle(texture);
    const std::uint32_t version = texture.mVersion;
    if (texture.mGL && texture.mGL->mLink == mLink && texture.mUploaded == version)
        return texture.mGL.get();
    const GLFormat format = FindFormat(texture.mFormat);
    if (!format.storage || texture.mWidth < 1 || texture.mHeight < 1 || !Enter())
        return nullptr;
    if (!texture.mGL || texture.mGL->mLink != mLink)
        texture.mGL = MakeTexture(texture);
    if (!texture.mGL)
        return nullptr;
    if (!texture.mPixels.empty() && texture.mSamples == 0) {
        glTextureSubImage2D(texture.mGL->mName, 0, 0, 0, texture.mWidth, texture.mHeight, format.channels, format.type,
                            texture.mPixels.data());
        glGenerateTextureMipmap(texture.mGL->mName);
    }
    texture.mUploaded = version;
    return texture.mGL.get();
}

bool GLDevice::CanShare(const ASimpleTexture& target) {
    return target.mKind == kTexture2D && target.mSamples > 0 && static_cast<const ATarget&>(target).mFace < 0;
}

bool GLDevice::Own(ASimpleTexture& target, bool keepsPicture) {
    const GLTexture* shared = Upload(target);
    if (!shared || !CanShare(target) || target.mGL.use_count() == 1)
        return shared != nullptr;
    std::shared_ptr<GLTexture> own;
    const auto spare = std::ranges::find_if(mSpares, [&](const Spare& s) {
        return s.width == target.mWidth && s.height == target.mHeight && s.samples == target.mSamples &&
               s.format == target.mFormat;
    });
    if (spare != mSpares.end()) {
        own = std::move(spare->texture);
        mSpares.erase(spare);
    } else {
        own = MakeTexture(target);
    }
    if (!own)
        return false;
    if (keepsPicture) {
        const bool samples = shared->mSamples != 0;
        const GLenum kind = samples ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
        glCopyImageSubData(samples ? shared->mSamples : shared->mName, kind, 0, 0, 0, 0,
                           samples ? own->mSamples : own->mName, kind, 0, 0, 0, 0, target.mWidth, target.mHeight, 1);
        own->mResolved = !samples;
    }
    target.mGL = std::move(own);
    return true;
}

void GLDevice::Settle(ASimpleTexture& target) {
    const ASimpleTexture::Cleared to = *std::exchange(target.mCleared, std::nullopt);
    if (!Enter() || !Own(target, false))
        return;
    const bool depth = IsDepth(target.mFormat);
    Attach(mCopyFramebuffer, GL_COLOR_ATTACHMENT0, depth ? nullptr : static_cast<ATarget*>(&target));
    Attach(mCopyFramebuffer, GL_DEPTH_STENCIL_ATTACHMENT, depth ? static_cast<ATarget*>(&target) : nullptr);
    ClearAttached(mCopyFramebuffer, depth ? kClearDepth | kClearStencil : kClearColor, to, nullptr);
    target.mGL->mResolved = target.mGL->mSamples == 0;
}

void GLDevice::RenewArray(GLuint& array, GLenum storage, int size, int layers) {
    const GLuint old = array;
    glCreateTextures(GL_TEXTURE_2D_ARRAY, 1, &array);
    glDeleteTextures(1, &old);
    glTextureStorage3D(array, 1, storage, size, size, layers);
    ReadsSmoothly(array, storage);
}

void GLDevice::ReadsSmoothly(GLuint array, GLenum storage) {
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTextureParameteri(array, filter, storage == GL_RG32UI || storage == GL_R16UI ? GL_NEAREST : GL_LINEAR);
    for (const GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
        glTextureParameteri(array, side, GL_CLAMP_TO_EDGE);
}

bool GLDevice::UploadTo(GLuint array, int layer, const ASimpleTexture& texture) {
    const GLFormat format = FindFormat(texture.mFormat);
    if (!format.storage || texture.mPixels.empty())
        return false;
    glTextureSubImage3D(array, 0, 0, 0, layer, texture.mWidth, texture.mHeight, 1, format.channels, format.type,
                        texture.mPixels.data());
    return true;
}

void GLDevice::Attach(GLuint framebuffer, GLenum attachment, ATarget* target) {
    const GLTexture* texture = target ? Upload(*target) : nullptr;
    if (!texture)
        glNamedFramebufferTexture(framebuffer, attachment, 0, 0);
    else if (target->mFace >= 0)
        glNamedFramebufferTextureLayer(framebuffer, attachment, texture->mName, 0, target->mFace);
    else
        glNamedFramebufferTexture(framebuffer, attachment, texture->mSamples ? texture->mSamples : texture->mName, 0);
}

void GLDevice::Bind(ATarget* colour, ATarget* depth) {
    if (!Enter())
        return;
    Collect();
    if (colour == mColour.Get() && depth == mDepth.Get())
        return;
    mColour = colour;
    mDepth = depth;
    mPrepared = false;
    mLastOnce = -1;
}

void GLDevice::Prepare() {
    if (mPrepared)
        return;
    mLineThreads.Finish();
    mPrepared = true;
    std::optional<ASimpleTexture::Cleared> cleared[2];
    const auto attach = [&](ATarget* target, GLenum attachment, std::optional<ASimpleTexture::Cleared>& to) {
        if (target)
            to = std::exchange(target->mCleared, std::nullopt);
        // Without pixels of its own it would be drawn into its copies.
        Attach(mDrawFramebuffer, attachment, target && Own(*target, !to) ? target : nullptr);
    };
    attach(mColour.Get(), GL_COLOR_ATTACHMENT0, cleared[0]);
    attach(mDepth.Get(), GL_DEPTH_STENCIL_ATTACHMENT, cleared[1]);
    glNamedFramebufferDrawBuffer(mDrawFramebuffer, mColour ? GL_COLOR_ATTACHMENT0 : GL_NONE);
    if ((mColour || mDepth) &&
        glCheckNamedFramebufferStatus(mDrawFramebuffer, GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
        Sys::Error(L"These targets can't be drawn to together");
    if (cleared[0])
        ClearAttached(mDrawFramebuffer, kClearColor, *cleared[0], nullptr);
    if (cleared[1])
        ClearAttached(mDrawFramebuffer, kClearDepth | kClearStencil, *cleared[1], nullptr);
}

void GLDevice::Touched() {
    if (mColour && mColour->mGL)
        mColour->mGL->mResolved = mColour->mGL->mSamples == 0;
    if (mDepth && mDepth->mGL)
        mDepth->mGL->mResolved = mDepth->mGL->mSamples == 0;
}

void GLDevice::Resolve(ASimpleTexture& texture) {
    GLTexture* gl = texture.mGL.get();
    if (!gl || gl->mResolved || !gl->mSamples)
        return;
    const bool depth = IsDepth(texture.mFormat);
    const GLenum attachment = depth ? GL_DEPTH_STENCIL_ATTACHMENT : GL_COLOR_ATTACHMENT0;
    const GLenum other = depth ? GL_COLOR_ATTACHMENT0 : GL_DEPTH_STENCIL_ATTACHMENT;
    for (GLuint framebuffer : {mReadFramebuffer, mCopyFramebuffer})
        glNamedFramebufferTexture(framebuffer, other, 0, 0);
    glNamedFramebufferTexture(mReadFramebuffer, attachment, gl->mSamples, 0);
    glNamedFramebufferTexture(mCopyFramebuffer, attachment, gl->mName, 0);
    if (mState->scissor)
        glDisable(GL_SCISSOR_TEST);
    glBlitNamedFramebuffer(mReadFramebuffer, mCopyFramebuffer, 0, 0, texture.mWidth, texture.mHeight, 0, 0,
                           texture.mWidth, texture.mHeight,
                           depth ? GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT : GL_COLOR_BUFFER_BIT, GL_NEAREST);
    if (mState->scissor)
        glEnable(GL_SCISSOR_TEST);
    gl->mResolved = true;
}

void GLDevice::ClearAttached(GLuint framebuffer, std::uint32_t flags, const ASimpleTexture::Cleared& to,
                             const int* rectangle) {
    State& state = *mState;
    const bool scissor = rectangle != nullptr;
    if (scissor) {
        glScissor(rectangle[0], rectangle[1], rectangle[2] - rectangle[0], rectangle[3] - rectangle[1]);
        std::copy(rectangle, rectangle + 4, state.scissorBox);
    }
    if (state.scissor != scissor)
        Switch(GL_SCISSOR_TEST, state.scissor = scissor);
    if (flags & kClearColor) {
        if (!state.colour)
            glColorMask(state.colour = true, GL_TRUE, GL_TRUE, GL_TRUE);
        const float value[4] = {to.colour.x, to.colour.y, to.colour.z, to.colour.w};
        glClearNamedFramebufferfv(framebuffer, GL_COLOR, 0, value);
    }
    if (flags & (kClearDepth | kClearStencil)) {
        if (!state.depthWrite)
            glDepthMask(state.depthWrite = true);
        if ((flags & kClearDepth) && (flags & kClearStencil))
            glClearNamedFramebufferfi(framebuffer, GL_DEPTH_STENCIL, 0, to.depth, to.stencil);
        else if (flags & kClearDepth)
            glClearNamedFramebufferfv(framebuffer, GL_DEPTH, 0, &to.depth);
        else
            glClearNamedFramebufferiv(framebuffer, GL_STENCIL, 0, &to.stencil);
    }
}

void GLDevice::Clear(std::uint32_t flags, const float4& colour, float depth, int stencil, const int* rectangle) {
    if (!Enter())
        return;
    if (flags & kClearDepth) {
        mBodyLayers.Clear();
        for (const auto& planes : mPlanes)
            planes->ForgetAreas();
    }
    if (flags & (kClearDepth | kClearStencil))
        mLastOnce = -1;
    const ASimpleTexture::Cleared to{colour, depth, stencil};
    const auto clear = [&](ATarget* target, std::uint32_t all) {
        if (!target || !(flags & all))
            return;
        if (!rectangle && (flags & all) == all && CanShare(*target)) {
            target->mCleared = to;
            mPrepared = false;
            return;
        }
        Prepare();
        ClearAttached(mDrawFramebuffer, flags & all, to, rectangle);
        Touched();
    };
    clear(mColour.Get(), kClearColor);
    clear(mDepth.Get(), kClearDepth | kClearStencil);
}

bool GLDevice::Copy(ATarget& source, ATarget& destination) {
    if (!Enter() || !Upload(source))
        return false;
    if (&destination == mDepth.Get())
        mLastOnce = -1;
    destination.mCleared.reset();
    mPrepared = false;
    if (CanShare(source) && CanShare(destination) && source.mSamples == destination.mSamples) {
        constexpr std::size_t kMostSpares = 4;
        if (destination.mGL.use_count() == 1 && destination.mGL->mLink == mLink) {
            if (mSpares.size() == kMostSpares)
                mSpares.erase(mSpares.begin());
            mSpares.push_back({std::move(destination.mGL), destination.mWidth, destination.mHeight,
                               destination.mSamples, destination.mFormat});
        }
        destination.mGL = source.mGL;
        destination.mUploaded = destination.mVersion;
        return true;
    }
    if (!Own(destination, false))
        return false;
    GLTexture &from = *source.mGL, &to = *destination.mGL;
    Resolve(source);
    const GLenum target = source.mKind == kTextureCube && source.mFace < 0 ? GL_TEXTURE_CUBE_MAP : GL_TEXTURE_2D;
    while (glGetError() != GL_NO_ERROR) {
    }
    if (!to.mSamples) {
        glCopyImageSubData(from.mName, target, 0, 0, 0, 0, to.mName, target, 0, 0, 0, 0, source.mWidth, source.mHeight,
                           target == GL_TEXTURE_2D ? 1 : 6);
    } else {
        const bool depth = IsDepth(source.mFormat);
        const GLenum attachment = depth ? GL_DEPTH_STENCIL_ATTACHMENT : GL_COLOR_ATTACHMENT0;
        const GLenum other = depth ? GL_COLOR_ATTACHMENT0 : GL_DEPTH_STENCIL_ATTACHMENT;
        for (GLuint framebuffer : {mReadFramebuffer, mCopyFramebuffer})
            glNamedFramebufferTexture(framebuffer, other, 0, 0);
        glNamedFramebufferTexture(mReadFramebuffer, attachment, from.mName, 0);
        glNamedFramebufferTexture(mCopyFramebuffer, attachment, to.mSamples, 0);
        if (mState->scissor)
            Switch(GL_SCISSOR_TEST, mState->scissor = false);
        glBlitNamedFramebuffer(mReadFramebuffer, mCopyFramebuffer, 0, 0, source.mWidth, source.mHeight, 0, 0,
                               source.mWidth, source.mHeight,
                               depth ? GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT : GL_COLOR_BUFFER_BIT, GL_NEAREST);
        to.mResolved = false;
    }
    return glGetError() == GL_NO_ERROR;
}

bool GLDevice::CopyPart(ATarget& source, int sourceX, int sourceY, int width, int height, ATarget& destination, int x,
                        int y) {
    if (source.mKind != kTexture2D || destination.mKind != kTexture2D || source.mSamples != destination.mSamples ||
        !Enter() || !Upload(source))
        return false;
    const auto isWhole = [&](const ATarget& target) { return width == target.mWidth && height == target.mHeight; };
    if (isWhole(source) && isWhole(destination))
        return Copy(source, destination);
    if (!Own(destination, true))
        return false;
    mPrepared = false;
    GLTexture &from = *source.mGL, &to = *destination.mGL;
    if (!from.mSamples != !to.mSamples)
        return false;
    const GLenum target = from.mSamples ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    glCopyImageSubData(from.mSamples ? from.mSamples : from.mName, target, 0, sourceX, sourceY, 0,
                       to.mSamples ? to.mSamples : to.mName, target, 0, x, y, 0, width, height, 1);
    if (to.mSamples)
        to.mResolved = false;
    return true;
}

bool GLDevice::Read(ASimpleTexture& texture, void* pixels) {
    const GLFormat format = FindFormat(texture.mFormat);
    if (!Enter() || !Upload(texture))
        return false;
    Resolve(texture);
    const GLsizei size = texture.mWidth * texture.mHeight * format.bytes;
    while (glGetError() != GL_NO_ERROR) {
    }
    const auto* face = dynamic_cast<ATarget*>(&texture);
    glGetTextureSubImage(texture.mGL->mName, 0, 0, 0, face && face->mFace > 0 ? face->mFace : 0, texture.mWidth,
                         texture.mHeight, 1, format.channels, format.type, size, pixels);
    return glGetError() == GL_NO_ERROR;
}

bool GLDevice::ReadFrame(ASimpleTexture& texture, std::uint32_t* pixels) {
    if (!Enter() || !Upload(texture))
        return false;
    Resolve(texture);
    glGetTextureImage(texture.mGL->mName, 0, GL_BGRA, GL_UNSIGNED_BYTE, texture.mWidth * texture.mHeight * 4, pixels);
    return glGetError() == GL_NO_ERROR;
}

GLuint GLDevice::NewQuery() {
    GLuint name = 0;
    if (Enter())
        glCreateQueries(GL_SAMPLES_PASSED, 1, &name);
    return name;
}
bool GLDevice::BeginQuery(GLuint name) {
    if (!name || !Enter())
        return false;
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
    GLuint samples = 1;
    if (Enter())
        glGetQueryObjectuiv(name, GL_QUERY_RESULT, &samples);
    return samples;
}

void GLDevice::Finish() {
    if (Enter())
        glFlush();
}

void GLDevice::Mark(const wchar_t* begin) {
    if (threadContext.serial != mSerial)
        return; // marks alone needn't take the context
    if (!begin)
        return glPopDebugGroup();
    const std::wstring_view wide(begin);
    const std::string text(wide.begin(), wide.end());
    glPushDebugGroup(GL_DEBUG_SOURCE_APPLICATION, 0, static_cast<GLsizei>(text.size()), text.c_str());
}

void GLDevice::Viewport(const SBox2& r) {
    if (Enter())
        glViewportIndexedf(0, r.minX, r.minY, r.maxX - r.minX, r.maxY - r.minY);
}

// --- Drawing ------------------------------------------------------------------------------------------------------

GLDevice::Program* GLDevice::FindProgram(std::uint64_t key) {
    auto& program = mPrograms[key];
    if (program)
        return program.get();
    program = std::make_unique<Program>();
    program->name = GLShaders::Link(key);
    return program.get();
}

void GLDevice::PlaceSides(bool mirrored, int cull, float offset) {
    State& state = *mState;
    if (state.mirrored != mirrored)
        glFrontFace((state.mirrored = mirrored) ? GL_CCW : GL_CW);
    if (state.cull != cull) {
        if ((cull == kCullFront || cull == kCullBack) != (state.cull == kCullFront || state.cull == kCullBack))
            Switch(GL_CULL_FACE, cull == kCullFront || cull == kCullBack);
        glCullFace(cull == kCullFront ? GL_FRONT : GL_BACK);
        state.cull = cull;
    }
    if (state.offset != offset) {
        if ((state.offset != 0) != (offset != 0))
            Switch(GL_POLYGON_OFFSET_FILL, offset != 0);
        glPolygonOffset(state.offset = offset, 0);
    }
}

void GLDevice::Attach(const VertexInput& input, const Attached& wanted) {
    if (mState->input != input.name)
        glBindVertexArray(mState->input = input.name);
    Attached& attached = mState->attached[input.name];
    for (int i = 0; i < input.streams; ++i) {
        if (attached.pages[i] == wanted.pages[i] && attached.offsets[i] == wanted.offsets[i])
            continue;
        attached.pages[i] = wanted.pages[i];
        attached.offsets[i] = wanted.offsets[i];
        glVertexArrayVertexBuffer(input.name, static_cast<GLuint>(i), wanted.pages[i], wanted.offsets[i],
                                  static_cast<GLsizei>(input.strides[i]));
    }
    if (wanted.indices && attached.indices != wanted.indices)
        glVertexArrayElementBuffer(input.name, attached.indices = wanted.indices);
}

bool GLDevice::IsOpaque(const AVirtualDevice& device, bool parallel) const {
    const ADepthStencilState& depth = device.CurrentDepthStencil();
    const RasterizerDesc& raster = device.CurrentRasterizer().Desc;
    const ABlendState& blend = device.CurrentBlend();
    if (!mColour || mCounts || mFarSidesFirst || !depth.DepthWrite || CompareFunction(depth.Compare) != GL_LEQUAL ||
        raster.Fill == 2 || blend.Enable || !blend.WriteColor)
        return false;
    // Those that wait are coloured with what is set now.
    const State& state = *mState;
    SBox2 box;
    const bool scissor = device.Scissor(box);
    return state.waiting.empty() ||
           (state.clamp == (parallel || !raster.DepthClip) && state.scissor == scissor &&
            (!scissor || std::equal(state.scissorBox, state.scissorBox + 4,
                                    std::array{box.minX, box.minY, box.maxX, box.maxY}.begin(),
                                    [](int edge, float other) { return edge == static_cast<int>(other); })));
}

void GLDevice::ColourWaiting() {
    State& state = *mState;
    if (state.waiting.empty())
        return;
    mLineThreads.Finish();
    if (!state.colour)
        glColorMask(true, true, true, state.colour = true);
    if (state.restart)
        Switch(GL_PRIMITIVE_RESTART_FIXED_INDEX, state.restart = false);
    for (const WaitingBody& body : state.waiting) {
        if (state.program != body.program->name)
            glUseProgram(state.program = body.program->name);
        body.program->Set(GLShaders::kClip, body.clip);
        body.program->Set(GLShaders::kView, body.view);
        body.program->Set(GLShaders::kColour, body.colour);
        body.program->Set(GLShaders::kDepth, body.depths);
        for (int i = 0; i < 4; ++i)
            body.program->Set(GLShaders::kExtra + i, body.extra[i]);
        Attach(*body.input, body.attached);
        PlaceSides(body.mirrored, body.cull, body.offset);
        for (const auto& [start, count] : body.parts)
            glDrawElementsBaseVertex(body.mode, count, body.indexType, reinterpret_cast<const void*>(start),
                                     body.baseVertex);
    }
    state.waiting.clear();
}

void GLDevice::Complete() {
    ColourWaiting();
    mLineThreads.Finish();
}

void GLDevice::ApplyStates(AVirtualDevice& device, float offset, bool parallel, int unseen) {
    State& state = *mState;
    const ADepthStencilState& depth = device.CurrentDepthStencil();
    if (state.depthTest != depth.DepthTest)
        Switch(GL_DEPTH_TEST, state.depthTest = depth.DepthTest);
    if (state.depthWrite != depth.DepthWrite)
        glDepthMask(state.depthWrite = depth.DepthWrite);
    if (const GLenum function = CompareFunction(depth.Compare); state.depthFunction != function)
        glDepthFunc(state.depthFunction = function);

    const RasterizerDesc& raster = device.CurrentRasterizer().Desc;
    const int cull = raster.Cull == kCullNone && raster.Fill != 2 ? unseen : static_cast<int>(raster.Cull);
    PlaceSides(state.mirrored, cull, offset);
    if (state.wire != (raster.Fill == 2))
        glPolygonMode(GL_FRONT_AND_BACK, (state.wire = raster.Fill == 2) ? GL_LINE : GL_FILL);
    // A parallel view has no front and no back: the range of its depths only serves what has a box.
    if (const bool clamp = parallel || !raster.DepthClip; state.clamp != clamp)
        Switch(GL_DEPTH_CLAMP, state.clamp = clamp);

    SBox2 box;
    const bool scissor = device.Scissor(box);
    if (state.scissor != scissor)
        Switch(GL_SCISSOR_TEST, state.scissor = scissor);
    if (scissor) {
        const int edges[4] = {static_cast<int>(box.minX), static_cast<int>(box.minY), static_cast<int>(box.maxX),
                              static_cast<int>(box.maxY)};
        if (!std::equal(edges, edges + 4, state.scissorBox)) {
            std::copy(edges, edges + 4, state.scissorBox);
            glScissor(edges[0], edges[1], std::max(0, edges[2] - edges[0]), std::max(0, edges[3] - edges[1]));
        }
    }

    const ABlendState& blend = device.CurrentBlend();
    if (state.blend != blend.Enable)
        Switch(GL_BLEND, state.blend = blend.Enable);
    if (blend.Enable) {
        const GLenum factors[4] = {BlendFactor(blend.Source), BlendFactor(blend.Destination),
                                   BlendFactor(blend.AlphaSource), BlendFactor(blend.AlphaDestination)};
        if (!std::equal(factors, factors + 4, state.blendFactors)) {
            std::copy(factors, factors + 4, state.blendFactors);
            glBlendFuncSeparate(factors[0], factors[1], factors[2], factors[3]);
        }
    }
    if (state.colour != blend.WriteColor) {
        state.colour = blend.WriteColor;
        glColorMask(state.colour, state.colour, state.colour, state.colour);
    }
}

int GLDevice::NextOnce() {
    // Every use has a mark of its own, so that the buffer is cleared but rarely.
    if (mLastOnce < 0 || mLastOnce == 255) {
        mLineThreads.Finish();
        if (mState->scissor)
            glDisable(GL_SCISSOR_TEST);
        const GLint nothing = 0;
        glClearNamedFramebufferiv(mDrawFramebuffer, GL_STENCIL, 0, &nothing);
        if (mState->scissor)
            glEnable(GL_SCISSOR_TEST);
        mLastOnce = 0;
    }
    return ++mLastOnce;
}

void GLDevice::DrawOnce(bool on) {
    State& state = *mState;
    if (state.once != on)
        Switch(GL_STENCIL_TEST, state.once = on);
    if (!on)
        return;
    glStencilFunc(GL_NOTEQUAL, NextOnce(), 255);
    glStencilOp(GL_KEEP, GL_KEEP, GL_REPLACE);
}

void GLDevice::BindTexture(int unit, TextureInstance* instance) {
    ASimpleTexture* texture = instance ? instance->TheTexture() : nullptr;
    if (texture && texture->mShown)
        texture = texture->mShown;
    GLuint name = mEmptyTexture;
    // A bound target can't be read at the same time.
    if (texture && texture != mColour.Get() && texture != mDepth.Get()) {
        if (GLTexture* gl = Upload(*texture)) {
            Resolve(*texture);
            name = gl->mName;
            instance->mResource = gl;
        }
    }
    if (mState->textures[unit] != name)
        glBindTextureUnit(static_cast<GLuint>(unit), mState->textures[unit] = name);

    const ASamplerState* sampler = instance ? instance->Sampler() : nullptr;
    const int u = sampler ? std::clamp(sampler->AddressU, 1, 4) : kWrap;
    const int v = sampler ? std::clamp(sampler->AddressV, 1, 4) : kWrap;
    const bool linear = !sampler || sampler->Linear;
    GLuint& object = mSamplers[u][v][linear];
    if (!object) {
        static constexpr GLint modes[5] = {0, GL_REPEAT, GL_MIRRORED_REPEAT, GL_CLAMP_TO_EDGE, GL_CLAMP_TO_BORDER};
        glCreateSamplers(1, &object);
        glSamplerParameteri(object, GL_TEXTURE_WRAP_S, modes[u]);
        glSamplerParameteri(object, GL_TEXTURE_WRAP_T, modes[v]);
        glSamplerParameteri(object, GL_TEXTURE_MIN_FILTER, linear ? GL_LINEAR_MIPMAP_LINEAR : GL_NEAREST);
        glSamplerParameteri(object, GL_TEXTURE_MAG_FILTER, linear ? GL_LINEAR : GL_NEAREST);
    }
    if (mState->samplers[unit] != object)
        glBindSampler(static_cast<GLuint>(unit), mState->samplers[unit] = object);
}

void GLDevice::BindTexture(int unit, GLuint name) {
    if (mState->textures[unit] != name)
        glBindTextureUnit(static_cast<GLuint>(unit), mState->textures[unit] = name);
    if (mState->samplers[unit] != 0)
        glBindSampler(static_cast<GLuint>(unit), mState->samplers[unit] = 0);
}

void GLDevice::BindTiles(GLShaders::Values& values, ADrawContext& context) {
    static const UString* const captured = Intern(L"BackgroundAttachment");
    GLImageTiles& tiles = mState->imageTiles;
    for (int i = 0; i < values.textureCount; ++i) {
        ASimpleTexture* tile = values.textures[i] ? values.textures[i]->TheTexture() : nullptr;
        float4& told = values.extra[GLShaders::kFirstTile + i];
        told.z = static_cast<float>(tiles.LayerOf(*this, tile));
        // Both sides in one number.
        told.w = tile ? static_cast<float>(tile->Width() * 4096 + tile->Height()) : 0;
        if (tile && FindFormat(tile->Format()).grey)
            told.w = -told.w;
    }
    BindTexture(0, tiles.Texture());
    const bool isFaded = values.extra[0].z > 0;
    if (auto* behind = isFaded ? dynamic_cast<ASimpleTexture*>(context.RefCountedAttachment(captured)) : nullptr) {
        const AutoPtr<TextureInstance> instance = new TextureInstance(behind);
        BindTexture(1, instance.Get());
        values.extra[2].x = -1; // no colour
    }
}

void GLDevice::Compute(GLuint program, GLuint texture, int columns, int rows) {
    BindTexture(0, texture);
    if (mState->program != program)
        glUseProgram(mState->program = program);
    glDispatchCompute(static_cast<GLuint>(columns), static_cast<GLuint>(rows), 1);
    glMemoryBarrier(GL_TEXTURE_FETCH_BARRIER_BIT);
    BindTexture(0, GLuint(0));
}

std::uint32_t GLDevice::BindLights(ADrawContext& context, const SimpleMesh& mesh) {
    State& state = *mState;
    GraphicScheme* scheme = context.Scheme();
    const int count = scheme ? std::min(scheme->Count(), GLShaders::kMaxLights) : 0;
    const std::uint64_t change = BasicLightProperties::LastChange();
    const Matrix4<double>& view = context.ExactViewMatrix();
    const bool isSame = state.scheme == scheme && state.lightCount == count && state.lightChange == change;
    if (!isSame) {
        state.lamps.clear();
        for (int i = 0; i < count; ++i)
            if (LightInstance& light = *scheme->Light(i); !IsDistant(light))
                state.lamps.emplace_back(i, light, scheme->mBrightness);
    }
    std::bitset<GLShaders::kMaxLights> lit;
    for (int i = 0; i < count; ++i)
        lit.set(static_cast<std::size_t>(i));
    if (const float* own = state.lamps.empty() ? nullptr : mesh.ModelBox()) {
        SBox3 box{{own[0], own[1], own[2]}, {own[3], own[4], own[5]}};
        box.TransformAndRebox(context.ExactWorldMatrix());
        for (const Lamp& lamp : state.lamps)
            lit.set(static_cast<std::size_t>(lamp.number), lamp.Reaches(box));
    }
    if (isSame && state.lightView == view && state.lit == lit)
        return state.lighting;
    ColourWaiting();
    state.scheme = scheme;
    state.lightCount = count;
    state.lightChange = change;
    state.lightView = view;
    state.lit = lit;

    GLShaders::LightBlock block{};
    const Matrix4<double> back = view.Inverse();
    block.world = ADevMatrix(back);
    // Maps of moments can be blurred, those of depths can't.
    const auto kindOf = [](const TextureInstance* map) -> std::size_t {
        const EFormat format = map->TheTexture()->Format();
        return format == ShadowHelper::kDepthFormat ? 0 : format == ShadowHelper::kMomentsFormat ? 2 : 1;
    };
    std::array<std::vector<TextureInstance*>, 3> maps;
    for (int i = 0; i < count; ++i)
        if (TextureInstance* map = scheme->Light(i)->LightProperties().ShadowMap(); map && map->TheTexture())
            maps[kindOf(map)].push_back(map);
    if (!isSame)
        for (std::size_t kind = 0; kind < maps.size(); ++kind)
            state.shadowMaps[kind].Take(*this, maps[kind]);
    const auto placeOf = [&](const BasicLightProperties& light) {
        const TextureInstance* map = light.ShadowMap();
        return map && map->TheTexture() ? state.shadowMaps[kindOf(map)].Find(map) : nullptr;
    };
    std::vector<LightInstance*> lights;
    for (int i = 0; i < count; ++i)
        if (lit[static_cast<std::size_t>(i)])
            lights.push_back(scheme->Light(i));
    if (count > 0)
        block.ambient = float4(scheme->Light(0)->LightProperties().AmbientColor(), 1);
    block.count = static_cast<int>(lights.size());
    const auto rest = std::stable_partition(lights.begin(), lights.end(), [&](LightInstance* light) {
        return placeOf(light->LightProperties()) != nullptr;
    });
    block.shadowed = static_cast<int>(rest - lights.begin());
    state.lighting = 0;
    for (int i = 0; i < block.count; ++i) {
        LightInstance& instance = *lights[static_cast<std::size_t>(i)];
        BasicLightProperties& light = instance.LightProperties();
        int kind = light.Kind();
        float2 cone(-2, -3); // cosines: everything lies within
        if (kind == kPhotometricLight) {
            const int mode = instance.LightingMode() ? instance.LightingMode()->Kind() : -1;
            if (mode == 2)
                cone = light.SpotlightCone();
            kind = mode < 0 ? kDistantLight : kPointLight;
        } else if (kind == kSpotLight) {
            const float2 angles = light.SpotlightCone();
            cone = {std::cos(angles.x / 2), std::cos(angles.y / 2)};
        }
        const float factor = instance.mUnitFactor * scheme->mBrightness;
        const float range = light.Range() > 0 ? light.Range() : 1e19f;
        const double3 direction = view.TransformVector(double3(light.Direction()));
        GLShaders::Light& out = block.lights[i];
        out.position =
            float4(float3(view.TransformPoint(light.Position())), kind == kDistantLight ? 0.0f : 1 + light.Nearest());
        out.direction = float4(float3(Normalize(direction)), cone.x);
        out.colour = float4(light.Color() * factor, std::min(cone.y, cone.x - 1e-4f));
        out.specular = float4(light.SpecularColor() * factor, range);
        out.attenuation = float4(light.Attenuation(), 0);

        if (kind != kDistantLight)
            state.lighting |= GLShaders::kLamps;
        auto* const web = dynamic_cast<IESLightingMode*>(instance.LightingMode());
        out.web.x = -1;
        if (web && web->HasFile()) {
            out.web.x = static_cast<float>(state.lightWebs.LayerOf(web));
            state.lighting |= GLShaders::kWebs;
        }

        TextureInstance* map = light.ShadowMap();
        const GLShadowMaps::Place* place = placeOf(light);
        if (!place)
            continue;
        const bool cube = map->TheTexture()->Kind() == kTextureCube;
        state.lighting |= (cube ? GLShaders::kCubeMaps : GLShaders::kFlatMaps) | GLShaders::kSharpMaps << kindOf(map);
        const auto edge = static_cast<float>(map->TheTexture()->Width());
        GLShaders::Shadow& shadow = block.shadows[i];
        shadow.map = {static_cast<float>(place->layer), static_cast<float>(place->columns),
                      static_cast<float>(place->first), edge};
        const AFragment* reader = instance.Shadower() ? instance.Shadower()->Fragment() : nullptr;
        const KString name = reader && reader->Name() ? reader->Name()->Text() : KString();
        out.shadow = {cube ? -1.0f : 1.0f, light.ShadowRange().x, light.ShadowRange().y,
                      name.starts_with(L"shadowerExpVar") ? 2.0f
                      : name.starts_with(L"shadowerVar")  ? 1.0f
                                                          : 0.0f};
        out.attenuation.w = 2 / edge;
        if (cube) {
            Matrix4<double> around = back;
            for (int c = 0; c < 3; ++c)
                around.m[3][c] -= light.Position()[c];
            shadow.place = ADevMatrix(around);
        } else {
            // Straight to the texture's pixels and to the depths in them.
            Matrix4<double> toMap = back * light.ShadowTransform();
            const double scale = Length(double3(toMap.m[0][0], toMap.m[1][0], toMap.m[2][0]));
            out.attenuation.w /= static_cast<float>(std::max(scale, 1e-20));
            const Matrix4<double> away = back * light.ShadowViewTransform();
            const double near = light.ShadowRange().x, depth = std::max(light.ShadowRange().y - near, 1e-20);
            const auto [x, y, layer] = place->Corner(0);
            for (int r = 0; r < 4; ++r) {
                const double w = toMap.m[r][3], one = r == 3 ? 1 : 0;
                toMap.m[r][0] = (w + toMap.m[r][0]) * edge / 2 + w * x;
                toMap.m[r][1] = (w - toMap.m[r][1]) * edge / 2 + w * y;
                toMap.m[r][2] = (away.m[r][2] - one * near) / depth;
            }
            shadow.place = ADevMatrix(toMap);
            shadow.map = {static_cast<float>(x), static_cast<float>(y), static_cast<float>(layer), edge};
        }
    }
    if (block.shadowed == 1)
        state.lighting |= GLShaders::kOneShadowed;
    if (block.count <= GLShaders::kMostCounted)
        state.lighting |= static_cast<std::uint32_t>(block.count) * GLShaders::kCounted;
    const auto send = [&](const void* from, std::size_t size) {
        const auto offset = static_cast<const char*>(from) - reinterpret_cast<const char*>(&block);
        if (size > 0)
            glNamedBufferSubData(mLights, offset, static_cast<GLsizeiptr>(size), from);
    };
    send(&block, offsetof(GLShaders::LightBlock, lights) + lights.size() * sizeof(GLShaders::Light));
    send(block.shadows, static_cast<std::size_t>(block.shadowed) * sizeof(GLShaders::Shadow));
    return state.lighting;
}

SeenPlanes& GLDevice::Planes(const ADrawContext& context) {
    // As many as a window has panes. A view that is drawn again in parts finds its planes as they were.
    constexpr std::size_t kMost = 8;
    const auto known = std::ranges::find_if(mPlanes, [&](const auto& planes) { return planes->IsFor(context); });
    if (known != mPlanes.end()) {
        std::rotate(mPlanes.begin(), known, known + 1);
        return *mPlanes.front();
    }
    if (mPlanes.size() == kMost)
        mPlanes.pop_back();
    return **mPlanes.insert(mPlanes.begin(), std::make_unique<SeenPlanes>(context));
}

bool GLDevice::SeenItems(SimpleMesh& mesh, const Matrix4<double>& toClip, const AVirtualDevice& device) {
    const std::uint32_t corners = mesh.PrimitiveType() == kTriangleList ? 3 : 2;
    if (!mesh.HasItems() || (corners == 2 && mesh.PrimitiveType() != kLineList) || !mesh.ModelBox())
        return false;
    // A line's width farther out than the view.
    const SBox2 view = device.Viewport();
    const double width = std::max(8.0f, Graphics::WideLines::WidthOf(&mesh));
    const double x = 1 + width / std::max(1.0, double(view.maxX) - view.minX);
    const double y = 1 + width / std::max(1.0, double(view.maxY) - view.minY);
    const ItemSides sides(toClip, -x, x, -y, y);
    const bool isWhole = !mesh.OnlyPlane();
    if (isWhole && sides.Find(mesh.ModelBox()) == ItemSides::kInside)
        return false;
    const std::vector<SimpleMesh::Item>& items = mesh.Items();
    if (isWhole && items.size() < 2)
        return false;
    mSeen.clear();
    for (std::size_t i = 0; i < items.size(); ++i) {
        if (!mesh.Shows(items[i]) || sides.Find(items[i].box) == ItemSides::kOutside)
            continue;
        const std::uint32_t first = items[i].first * corners;
        const std::uint32_t end =
            i + 1 < items.size() ? items[i + 1].first * corners : static_cast<std::uint32_t>(mesh.ElementCount());
        // A little that nobody sees costs less than a further call.
        if (!mSeen.empty() && first - (mSeen.back().first + mSeen.back().second) <= (isWhole ? kMostUnseen : 0))
            mSeen.back().second = end - mSeen.back().first;
        else
            mSeen.emplace_back(first, end - first);
    }
    return true;
}

bool GLDevice::SeeParts(const SimpleMesh& mesh, const Matrix4<double>& world, SeenPlanes& planes, float bias) {
    bool haveSlopes = false;
    mPartPlanes.assign(1, float4());
    for (const FlatPlace& part : *mesh.PlanesOfParts()) {
        const bool isShown = mesh.OnlyPlane().value_or(mPartPlanes.size()) == mPartPlanes.size();
        const int plane = isShown ? planes.Find(part, world) : -1;
        float4& seen = mPartPlanes.emplace_back();
        if (plane < 0 || !planes.HasDepth(plane))
            continue;
        seen = planes.Depth(plane);
        seen.z -= bias;
        haveSlopes = haveSlopes || seen.w > 0;
    }
    return haveSlopes;
}

GLLineThreads::Look GLDevice::LineLook(std::uint64_t program, const SBox2& view) const {
    const State& state = *mState;
    GLLineThreads::Look look;
    look.program = program;
    const auto name = [](const ATarget* target) {
        return !target ? 0 : target->mGL->mSamples ? target->mGL->mSamples : target->mGL->mName;
    };
    look.colour = name(mColour.Get());
    look.depth = name(mDepth.Get());
    look.viewport = {view.minX, view.minY, view.maxX - view.minX, view.maxY - view.minY};
    look.isCut = state.scissor;
    std::copy(state.scissorBox, state.scissorBox + 4, look.scissor.begin());
    look.depthTest = state.depthTest;
    look.depthWrite = state.depthWrite;
    look.depthClamp = state.clamp;
    look.depthFunction = state.depthFunction;
    return look;
}

void GLDevice::Draw(ADrawContext& context, SimpleMesh& mesh) {
    auto* const wide = InterfaceOf<Graphics::WideLines>(&mesh);
    AVertexBuffer* vertices = mesh.VertexBuffer();
    AIndexBuffer* indices = wide ? wide->Neighbours() : mesh.IndexBuffer();
    AVirtualDevice* device = context.VirtualDevice();
    if (!mEffect || !mInstance || !vertices || (!mColour && !mDepth) || !TakeContext())
        return;
    Prepare();
    GLenum mode;
    switch (mesh.PrimitiveType()) {
    case kPointList:
        mode = GL_POINTS;
        break;
    case kLineList:
        mode = GL_LINES;
        break;
    case kLineStrip:
        mode = GL_LINE_STRIP;
        break;
    case kTriangleList:
        mode = GL_TRIANGLES;
        break;
    case kTriangleStrip:
        mode = GL_TRIANGLE_STRIP;
        break;
    default:
        Sys::Error(L"Invalid primitive type");
        return;
    }

    std::uint32_t group = mode == GL_LINES ? 2 : mode == GL_TRIANGLES ? 3 : 1; // of indices
    if (wide) {
        if (!indices)
            return;
        mode = GL_LINES_ADJACENCY;
        group = 4;
    }

    // Buffers.
    std::uint32_t vertexCount = vertices->VertexCount();
    const int streams = std::min(vertices->SubBufferCount(), 8);
    for (int i = 0; i < streams; ++i) {
        AVertexBuffer& stream = *vertices->SubBuffer(i);
        vertexCount = std::min(vertexCount, stream.VertexCount());
        if (!Upload(stream))
            return;
    }
    if (vertexCount == 0 || (indices && !Upload(*indices, vertexCount, group)))
        return;
    const VertexInput& input = *Input(*vertices);
    if (!(input.fields & 1))
        return;
    State& state = *mState;

    // Look.
    double4 planes[8];
    int planeCount = 0;
    for (APlaneSetBase* set : {context.ClippingPlanes(), context.ItemClippingPlanes()}) {
        double4 active[8];
        const int count = set ? set->ActivePlanes(active) : 0;
        for (int i = 0; i < count && planeCount < 8; ++i)
            planes[planeCount++] = active[i];
    }
    GLShaders::Values values;
    GLShaders::Collect(values, context, *mEffect, *mInstance, mesh, input.fields);
    std::uint32_t lighting = values.flags & GLShaders::kLit ? BindLights(context, mesh) : 0;
    if (!context.ReceivesShadow())
        lighting &= ~(GLShaders::kAnyMaps | GLShaders::kOneShadowed);
    if (lighting & GLShaders::kAnyMaps) {
        for (std::size_t kind = 0; kind < state.shadowMaps.size(); ++kind)
            BindTexture(GLShaders::kShadowMaps + static_cast<int>(kind), state.shadowMaps[kind].Texture());
    }
    if (lighting & GLShaders::kWebs)
        BindTexture(GLShaders::kLightWebs, state.lightWebs.Texture());
    const bool parallel = context.ExactProjectionMatrix().m[2][3] == 0;
    const Matrix4<double> world = context.ExactWorldMatrix(), toClip = world * context.ExactViewProjection();
    const SBox2 view = device->Viewport();

    // Place. What is flat takes its depth from its plane, a little before bodies, which stay where they are. Edges lie
    // in the planes of two faces and other lines in none: they come before both. Pictures of depths take everything as
    // it lies.
    const ADepthStencilState& depthState = device->CurrentDepthStencil();
    const bool isBand = input.fields >> 6 & 1;
    const bool faces = (mode == GL_TRIANGLES || mode == GL_TRIANGLE_STRIP) && !isBand;
    const bool hidesOthers = mDepth && depthState.DepthTest && !values.ordered;
    const bool isPlaced = hidesOthers && mEffect->LookKind() != StockEffect::Kind::DepthMap;
    SeenPlanes* const planesSeen = isPlaced ? &Planes(context) : nullptr;
    const int plane = planesSeen ? planesSeen->Find(mesh, world) : -1;
    const bool isFlat = plane >= 0 && planesSeen->HasDepth(plane), isBody = faces && plane < 0 && isPlaced;
    const float bias = static_cast<float>(context.Bias()) * kBiasStep;
    float4 pixels = isFlat ? planesSeen->Depth(plane) : float4();
    pixels.z -= bias;
    const bool areByParts = planesSeen && mesh.PlanesOfParts() && (input.fields >> kPlaneAttribute & 1);
    const bool isInPlane = areByParts ? SeeParts(mesh, world, *planesSeen, bias) : pixels.w > 0;
    Matrix4<double> placed = toClip;
    if (isFlat && !isInPlane)
        for (int row = 0; row < 4; ++row)
            placed.m[row][2] = row == 3 ? pixels.z : 0;
    else if (isPlaced && !isFlat && !isBody)
        placed.m[3][2] -= 2 * planesSeen->Lift();
    // The pieces of a wide line overlap at its corners and ends, the strokes of a text where they meet.
    const bool isOnce = (wide || isBand || (mesh.TypeWord() & Graphics::kCoversOnce)) && mDepth &&
                        device->CurrentBlend().Enable &&
                        (values.colour.w < 1 || (values.flags & GLShaders::kVertexOpacity));
    const std::uint64_t programKey =
        GLShaders::Key(*mEffect, values.flags, input.fields, planeCount, isInPlane, lighting) |
        (wide ? GLShaders::PenKey(wide->Pen()) : 0) | (areByParts ? GLShaders::kByParts : 0);
    const bool isSmooth = values.smooth && !faces;
    const bool isOpaque = !isOnce && !isSmooth && hidesOthers && !context.IsCoat() && IsOpaque(*device, parallel) &&
                          !(values.flags & GLShaders::kAnyPicture) && !planeCount;
    if (!isOpaque)
        ColourWaiting();
    const bool waits = isOpaque && isBody && !mesh.HasItems() && indices && mIsSoftware &&
                       (lighting & GLShaders::kAnyMaps) && !indices->mCleanFor && mesh.ModelBox() &&
                       PixelsAround(mesh.ModelBox(), toClip, view) > kPixelsToWait * indices->IndexCount();
    Program* const look = FindProgram(programKey);
    Program& program = waits ? *FindProgram(GLShaders::DepthKey()) : *look;
    if (!look->name || !program.name)
        return;
    if (state.program != program.name)
        glUseProgram(state.program = program.name);
    // Buffers of one page need no new binding.
    const bool isOnePage = streams == 1;
    Attached attached;
    for (int i = 0; i < streams; ++i) {
        const GLSlice& slice = *vertices->SubBuffer(i)->mSlice;
        attached.pages[i] = slice.mPage;
        attached.offsets[i] = isOnePage ? 0 : slice.mOffset;
    }
    if (indices)
        attached.indices = indices->mSlice->mPage;
    const GLint baseVertex =
        isOnePage ? static_cast<GLint>(vertices->SubBuffer(0)->mSlice->mOffset / input.strides[0]) : 0;
    Attach(input, attached);
    if (areByParts)
        glUniform4fv(GLShaders::kPartPlanes, static_cast<GLsizei>(mPartPlanes.size()), &mPartPlanes[0].x);
    else if (isInPlane)
        program.Set(GLShaders::kPlane, pixels);
    if (const bool mirrored = IsMirrored(world); state.mirrored != mirrored)
        glFrontFace((state.mirrored = mirrored) ? GL_CCW : GL_CW);
    const ADevMatrix clip(placed);
    const float4 depths(values.ordered ? context.DrawOrderZ() : 0, isFlat ? 0 : bias,
                        std::max(values.pointSize, context.PointSize()), parallel ? 1.0f : 0.0f);
    program.Set(GLShaders::kClip, clip);
    program.Set(GLShaders::kColour, values.colour);
    program.Set(GLShaders::kDepth, depths);
    if (wide || isBand) {
        const auto half = wide ? static_cast<float>(wide->Pen().LineWeight() / 2) : 0;
        program.Set(GLShaders::kWindow, {view.maxX - view.minX, view.maxY - view.minY, half,
                                         wide ? wide->Pen().Beside().value_or(-half) : 0});
        if (wide)
            program.Set(GLShaders::kWidths, std::span(wide->Pen().Widths()));
    }
    if (values.flags & GLShaders::kNeedsView)
        program.Set(GLShaders::kView, ADevMatrix(world * context.ExactViewMatrix()));
    for (int i = 0; i < planeCount; ++i) {
        // The plane in the mesh's own space, where coordinates are small.
        const auto& m = world.m;
        const double4& p = planes[i];
        float4 own;
        for (int r = 0; r < 4; ++r)
            own[r] = static_cast<float>(m[r][0] * p.x + m[r][1] * p.y + m[r][2] * p.z + m[r][3] * p.w);
        program.Set(GLShaders::kPlanes + i, own);
    }
    for (; state.planes < planeCount; ++state.planes)
        glEnable(GL_CLIP_DISTANCE0 + static_cast<GLenum>(state.planes));
    for (; state.planes > planeCount; --state.planes)
        glDisable(GL_CLIP_DISTANCE0 + static_cast<GLenum>(state.planes - 1));
    if (mEffect->LookKind() == StockEffect::Kind::RasterImage)
        BindTiles(values, context);
    else
        for (int i = 0; i < values.textureCount; ++i)
            BindTexture(i, values.textures[i]);
    for (int i = 0; i < GLShaders::kMaxMaterialMaps; ++i)
        if (values.maps[i])
            BindTexture(GLShaders::kMaterialMaps + i, values.maps[i]);
    if (values.textureCount > 0 && values.textures[0] && values.textures[0]->Matrix())
        program.Set(GLShaders::kPlacement, *values.textures[0]->Matrix());
    else
        program.Set(GLShaders::kPlacement, values.placement);
    for (int i = 0; i < values.extraCount; ++i)
        program.Set(GLShaders::kExtra + i, values.extra[i]);
    for (int i = 0; i <= GLShaders::kMaxMaterialMaps; ++i)
        if (const SolidPattern& pattern = values.patterns[static_cast<std::size_t>(i)]) {
            program.Set(GLShaders::kPatterns + 3 * i, pattern.Values);
            program.Set(GLShaders::kPatterns + 3 * i + 1, pattern.First);
            program.Set(GLShaders::kPatterns + 3 * i + 2, pattern.Second);
        }

    float offset = 0;
    if (isBody && !context.IsCoat())
        offset = (context.IsEdged() ? kEdgeOffset + kMostBodySteps * kBodyStep : 0) -
                 kBodyStep * static_cast<float>(mesh.ModelBox()
                                                    ? std::min(mBodyLayers.Add(mesh.ModelBox(), toClip), kMostBodySteps)
                                                    : 0);
    const bool hidesInside = faces && plane < 0 && hidesOthers && mColour && mColour->mFace < 0 &&
                             mesh.ClosedSkin() != SimpleMesh::Skin::Open && !planeCount &&
                             !device->CurrentBlend().Enable &&
                             !(values.flags & (GLShaders::kTexelAlpha | GLShaders::kOpacityMap)) &&
                             (parallel || IsBeforeEye(mesh.ModelBox(), toClip));
    DrawOnce(isOnce);
    ApplyStates(*device, offset, parallel, hidesInside ? InnerSide(mesh.ClosedSkin(), context, parallel) : +kCullNone);
    if (state.smooth != isSmooth)
        Switch(GL_LINE_SMOOTH, state.smooth = isSmooth);
    if (isSmooth && !state.blend) { // their edges need it
        constexpr GLenum factors[4] = {GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA};
        Switch(GL_BLEND, state.blend = true);
        std::copy(factors, factors + 4, state.blendFactors);
        glBlendFuncSeparate(factors[0], factors[1], factors[2], factors[3]);
    }

    // Plain thin lines may be drawn by other threads.
    const auto isPicture = [](const ATarget* target) { return !target || target->mFace < 0; };
    const int lineKind = mode == GL_LINES && streams == 1 && !(values.flags & ~GLShaders::kVertexColour)
                             ? GLLineThreads::KindOf(*vertices->SubBuffer(0)->VertexFormat())
                             : -1;
    const bool areColoured = lineKind > 0 && (lineKind & GLLineThreads::kColoured);
    const bool isPlainLine = lineKind >= 0 && areColoured == (values.flags == GLShaders::kVertexColour) && indices &&
                             !indices->mCleanFor && !values.extraCount && !planeCount && !state.blend &&
                             !state.smooth && state.colour && !mCounts && isPicture(mColour.Get()) &&
                             isPicture(mDepth.Get());
    const auto partPlanes =
        isPlainLine && areByParts ? std::make_shared<const std::vector<float4>>(mPartPlanes) : nullptr;
    if (waits) {
        glColorMask(false, false, false, state.colour = false);
        state.waiting.push_back({look,
                                 clip,
                                 ADevMatrix(world * context.ExactViewMatrix()),
                                 values.colour,
                                 depths,
                                 {},
                                 state.mirrored,
                                 state.cull,
                                 offset,
                                 &input,
                                 attached,
                                 {indices->mSlice},
                                 mode,
                                 GL_UNSIGNED_INT,
                                 baseVertex,
                                 {}});
        WaitingBody& body = state.waiting.back();
        std::copy(values.extra, values.extra + 4, body.extra);
        for (int i = 0; i < streams; ++i)
            body.held.push_back(vertices->SubBuffer(i)->mSlice);
    }
    const auto drawPart = [&](std::uint32_t first, std::uint32_t count) {
        if (!indices)
            return glDrawArrays(mode, baseVertex + static_cast<GLint>(first), static_cast<GLsizei>(count));
        const GLenum type = indices->mShort ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT;
        if (wide) // twice as many indices as the list of the same lines
            first *= 2, count *= 2;
        const std::size_t start = indices->mSlice->mOffset + std::size_t(first) * (indices->mShort ? 2 : 4);
        if (isPlainLine) {
            GLLineThreads::Lines lines{LineLook(programKey, view), clip, values.colour, depths, pixels, partPlanes};
            lines.vertices = attached.pages[0];
            lines.kind = lineKind;
            lines.indices = attached.indices;
            lines.indexType = type;
            lines.firstIndex = start;
            lines.count = static_cast<GLsizei>(count & ~1u);
            lines.baseVertex = baseVertex;
            if (mLineThreads.Take(lines))
                return;
        }
        if (waits) {
            state.waiting.back().indexType = type;
            state.waiting.back().parts.emplace_back(start, static_cast<GLsizei>(count));
        }
        glDrawElementsBaseVertex(mode, static_cast<GLsizei>(count), type, reinterpret_cast<const void*>(start),
                                 baseVertex);
    };
    if (!isPlainLine)
        mLineThreads.Finish();
    const auto draw = [&] {
        if (const bool restart = indices && indices->mCleanFor != 0; state.restart != restart)
            Switch(GL_PRIMITIVE_RESTART_FIXED_INDEX, state.restart = restart);
        const std::uint32_t end = !indices ? vertexCount : wide ? indices->IndexCount() / 2 : indices->IndexCount();
        if (isOnce && mesh.Items().size() > 1) {
            // Where two things cross both are seen.
            const std::vector<SimpleMesh::Item>& items = mesh.Items();
            for (std::size_t i = 0; i < items.size(); ++i) {
                const std::uint32_t first = items[i].first * 2;
                if (!mesh.Shows(items[i]))
                    continue;
                DrawOnce(wide || isBand || items[i].coversOnce);
                drawPart(first, (i + 1 < items.size() ? items[i + 1].first * 2 : end) - first);
            }
        } else if (!SeenItems(mesh, toClip, *device)) {
            drawPart(0, end);
        } else {
            for (const auto& [first, count] : mSeen)
                drawPart(first, count);
        }
    };
    // What is flat has no far side.
    if (mFarSidesFirst && faces && plane < 0 && state.cull != kCullFront && state.cull != kCullBack) {
        Switch(GL_CULL_FACE, true);
        for (const GLenum hidden : {GL_FRONT, GL_BACK}) {
            glCullFace(hidden);
            draw();
        }
        Switch(GL_CULL_FACE, false);
    } else {
        draw();
    }
    Touched();
}

} // namespace VYR::Devices
