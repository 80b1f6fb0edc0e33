// The OpenGL side of a virtual device: context, uploads, programs and draw calls. Internal to the library. Everything
// but the link belongs to the thread that draws.
#pragma once

#include "render/device/ADrawContext.h"
#include "render/device/ASimpleTexture.h"
#include "render/device/BodySteps.h"
#include "render/device/DeviceStates.h"
#include "render/meshes/SimpleMesh.h"
#include "render/opengl/GLLineThreads.h"
#include "render/opengl/GLShaders.h"

#include <epoxy/gl.h>

#include <array>
#include <map>
#include <mutex>
#include <set>
#include <unordered_map>

namespace VYR::Devices {

class SeenPlanes;
class StockEffect;

// Outlives the device: what it gave out finds it through this, or learns that it is gone. GL names and buffer space
// that any thread gives back wait here for the draw thread.
class GLLink {
public:
    enum class Kind { Texture, Query };
    void Discard(Kind kind, GLuint name);
    void Discard(GLuint page, std::uint32_t offset, std::uint32_t size);
    // Null when its GL content is gone. For the draw thread.
    GLDevice* Device() const { return mDevice; }

private:
    friend class GLDevice;
    struct Space {
        GLuint page;
        std::uint32_t offset, size;
    };
    std::mutex mMutex;
    std::atomic<GLDevice*> mDevice{nullptr};
    std::vector<std::pair<Kind, GLuint>> mNames;
    std::vector<Space> mSpaces;
};

// Part of a page, a large GL buffer that many small ones share.
class GLSlice {
public:
    GLSlice(std::shared_ptr<GLLink> link, GLuint page, std::uint32_t offset, std::uint32_t size)
        : mLink(std::move(link)), mPage(page), mOffset(offset), mSize(size) {}
    ~GLSlice() { mLink->Discard(mPage, mOffset, mSize); }

    const std::shared_ptr<GLLink> mLink;
    const GLuint mPage;
    const std::uint32_t mOffset, mSize; // bytes
};

class GLTexture {
public:
    GLTexture(std::shared_ptr<GLLink> link, GLuint name, GLuint samples)
        : mLink(std::move(link)), mName(name), mSamples(samples) {}
    ~GLTexture();

    const std::shared_ptr<GLLink> mLink;
    const GLuint mName;    // what is sampled and read
    const GLuint mSamples; // multisampled picture to draw to, or 0
    bool mResolved = true; // mName shows what mSamples holds
};

class GLDevice {
public:
    // Null when there is no usable OpenGL.
    static std::unique_ptr<GLDevice> Create();
    ~GLDevice();
    const std::shared_ptr<GLLink>& Link() const { return mLink; }

    // Makes the context current on this thread, with all that was drawn before; false when another thread holds it.
    bool Enter();
    void Leave();
    // After a window was closed: lets go of what only its pictures needed.
    void DropUnused();

    // Targets, clearing, copies. Null targets are allowed.
    void Bind(ATarget* colour, ATarget* depth);
    void Clear(std::uint32_t flags, const float4& colour, float depth, int stencil, const int* rectangle);
    bool Copy(ATarget& source, ATarget& destination);
    // False unless both have the same samples.
    bool CopyPart(ATarget& source, int sourceX, int sourceY, int width, int height, ATarget& destination, int x, int y);
    bool Read(ASimpleTexture& texture, void* pixels);
    // As words 0xAARRGGBB, whatever the format.
    bool ReadFrame(ASimpleTexture& texture, std::uint32_t* pixels);
    // The device's copy, made or renewed; null on failure.
    GLTexture* Upload(ASimpleTexture& texture);
    // Puts an empty array of square pictures in the old one's place. Its name differs, by which the device knows what
    // is bound.
    static void RenewArray(GLuint& array, GLenum storage, int size, int layers);
    // Between its pixels unless they hold whole numbers, and no further than its borders.
    static void ReadsSmoothly(GLuint array, GLenum storage = 0);
    // So many groups of a compute program that reads the texture.
    void Compute(GLuint program, GLuint texture, int columns, int rows);
    // Into a layer of another one, from its upper left corner.
    bool UploadTo(GLuint array, int layer, const ASimpleTexture& texture);

    // What is drawn next; both null: nothing.
    void Look(StockEffect* effect, EffectInstance* instance) {
        mEffect = effect;
        mInstance = instance;
    }
    // The far sides of faces are drawn before the near ones, through which they are seen.
    void FarSidesFirst(bool on) { mFarSidesFirst = on; }
    // Of the bodies in the depth buffer that is drawn to; null without one.
    BodySteps* Bodies();
    // Of the view that the context shows.
    SeenPlanes& Planes(const ADrawContext& context);
    void Draw(ADrawContext& context, SimpleMesh& mesh);

    void Viewport(const SBox2& rectangle);
    GLuint NewQuery();
    bool BeginQuery(GLuint name);
    void EndQuery();
    std::uint32_t QueryResult(GLuint name);
    void Finish();
    void Mark(const wchar_t* begin); // null ends the last one

    int mMaxSize = 0;
    std::vector<int> mSampleCounts;

private:
    struct Program;
    struct Page {
        std::uint32_t size;
        std::map<std::uint32_t, std::uint32_t> free; // offset, size
    };
    struct State; // what the context is set to
    // Pixels that no target has any more, for the next one of the kind that needs its own.
    struct Spare {
        std::shared_ptr<GLTexture> texture;
        int width, height, samples;
        EFormat format;
    };
    struct VertexInput {
        GLuint name;
        std::uint32_t fields; // GLShaders::Field
        int streams;
        std::uint32_t strides[8];
    };

    // To a vertex input.
    struct Attached {
        GLuint pages[8] = {}, indices = 0;
        std::uint32_t offsets[8] = {};
    };
    struct WaitingBody;
    class DrawCall;

    GLDevice() = default;
    bool Open();
    bool TakeContext();
    void Collect();
    std::shared_ptr<GLSlice> Allocate(std::uint32_t size, std::uint32_t alignment);
    // Room for contents that are made for the upload alone.
    std::uint32_t* Made(std::size_t words);
    bool Upload(AVertexBuffer& buffer);
    // So many indices make a primitive.
    bool Upload(AIndexBuffer& buffer, std::uint32_t vertexCount, std::uint32_t group);
    const VertexInput* Input(AVertexBuffer& buffer);
    Program* FindProgram(const GLShaders::Key& key);
    void Attach(const VertexInput& input, const Attached& wanted);
    // Which sides are seen, and how far behind their place in slopes.
    void PlaceSides(bool mirrored, int cull, const float2& offset);
    // Whether the device's states are such that, whatever comes first, the nearest thing is seen.
    bool IsOpaque(const AVirtualDevice& device, bool parallel) const;
    void ColourWaiting();
    // Once more, with all bodies there.
    void DrawHalfHidden();
    // What is drawn then finds the depths so far in a texture, and leaves none.
    void ReadDepth();
    // Draws all that was put off.
    void Complete();
    // The offset is in slopes of the faces drawn. Sides that nobody sees are left out: kCullNone for none.
    void ApplyStates(AVirtualDevice& device, bool mirrored, const float2& offset, bool parallel, int unseen);
    void BindTexture(int unit, TextureInstance* texture);
    // With its own way of being sampled; 0: none.
    void BindTexture(int unit, GLuint name);
    void BindTiles(GLShaders::Values& values, ADrawContext& context);
    // Null on failure.
    std::shared_ptr<GLTexture> MakeTexture(const ASimpleTexture& texture);
    // Whether copies of the target may share its pixels.
    static bool CanShare(const ASimpleTexture& target);
    // Gives the target pixels that no copy shares; false when there is no memory for them.
    bool Own(ASimpleTexture& target, bool keepsPicture);
    // Carries out the clear that waits.
    void Settle(ASimpleTexture& target);
    // Makes the bound targets ready to be drawn to.
    void Prepare();
    void Attach(GLuint framebuffer, GLenum attachment, ATarget* target);
    void ClearAttached(GLuint framebuffer, std::uint32_t flags, const ASimpleTexture::Cleared& to,
                       const int* rectangle);
    void Resolve(ASimpleTexture& texture);
    void Touched();
    // The number of the next thing that covers each pixel no more than once.
    int NextOnce(bool keepsLines);
    void SetMarks(const GLMarks& marks);

    std::shared_ptr<GLLink> mLink;
    void* mContext = nullptr;
    std::uint64_t mSerial = 0;
    void AddFree(GLuint name, Page& page, std::uint32_t offset, std::uint32_t size);
    void RemoveFree(GLuint name, Page& page, std::map<std::uint32_t, std::uint32_t>::iterator space);

    std::unordered_map<GLuint, Page> mPages;
    std::set<std::array<std::uint32_t, 3>> mFreeBySize; // size, page, offset: the same spaces
    GLuint mEmptyPage = 0;                              // the last one that was kept
    std::map<std::array<std::uint32_t, 8>, VertexInput> mInputs;
    std::vector<std::uint32_t> mMade;
    std::array<std::uint32_t, 8> mLastInputKey{};
    const VertexInput* mLastInput = nullptr;
    // Of the mesh that is drawn: first index and number of each part in view, and the planes of its parts.
    std::vector<std::pair<std::uint32_t, std::uint32_t>> mSeen;
    std::vector<float4> mPartPlanes;
    std::unordered_map<GLShaders::Key, std::unique_ptr<Program>, GLShaders::Key::Hash> mPrograms;
    std::unique_ptr<State> mState;
    std::unique_ptr<SeenPlanes> mPlanes; // where there are no depths
    bool mFarSidesFirst = false;
    int mLastOnce = -1; // -1: the stencil buffer holds nothing known
    GLuint mDrawFramebuffer = 0, mReadFramebuffer = 0, mCopyFramebuffer = 0;
    GLuint mEmptyTexture = 0;
    GLuint mSamplers[5][5][2] = {};
    AutoPtr<ATarget> mColour, mDepth;
    bool mPrepared = false, mReadsDepth = false;
    bool mCounts = false; // a query is open
    bool mIsSoftware = false;
    std::vector<Spare> mSpares; // the newest last
    StockEffect* mEffect = nullptr;
    EffectInstance* mInstance = nullptr;
    GLLineThreads mLineThreads;
};

} // namespace VYR::Devices
