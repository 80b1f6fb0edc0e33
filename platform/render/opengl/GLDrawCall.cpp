#include "render/opengl/GLDeviceState.h"

#include "render/device/AVirtualDevice.h"
#include "render/device/Sys.h"
#include "render/device/TextureInstance.h"
#include "render/effects/StockEffect.h"
#include "render/geometry/XPlaneSet.h"
#include "render/lines/WideLines.h"
#include "render/meshes/ItemSides.h"
#include "render/meshes/PenBorder.h"
#include "render/meshes/SeenPlanes.h"
#include "render/meshes/ThinAreas.h"
#include "render/scene/SpatialCells.h"

#include <algorithm>

namespace VYR::Devices {

namespace {

// How far one step of an item's bias moves it towards the eye, in lifts of flat things: whatever the view's depth is.
constexpr double kBiasStep = 1.0 / 16;
// Of the whole depth: as little as shows.
constexpr float kJustBefore = 1.0f / (1 << 20);
// Of a pixel's slope. Lines are drawn up to half a pixel beside their place, and the bodies on which they lie give way
// by so much: those are edges, but also level lines on the ground. Of bodies whose faces coincide the later one comes
// before the others.
constexpr float kLineOffset = 0.55f, kBodyStep = 1.0f / 128;
constexpr double kLevelStep = 0.01;       // the same on all slopes: in lifts of flat things
constexpr std::uint32_t kMostUnseen = 64; // indices
constexpr double kMostSlope = 5;          // of what gives way, where surfaces bend away: pixels back for one aside
constexpr double kPixelsToWait = 64;      // for each index: fewer are coloured at once
constexpr double kPixelsToOpen = 256;     // of surfaces: nobody sees what the inner sides of smaller ones lie on

std::optional<GLenum> ModeOf(int primitiveType) {
    switch (primitiveType) {
    case kPointList:
        return GL_POINTS;
    case kLineList:
        return GL_LINES;
    case kLineStrip:
        return GL_LINE_STRIP;
    case kTriangleList:
        return GL_TRIANGLES;
    case kTriangleStrip:
        return GL_TRIANGLE_STRIP;
    default:
        return std::nullopt;
    }
}

// Whether a matrix turns what is clockwise the other way round.
bool IsMirrored(const Matrix4<double>& matrix) {
    const auto row = [&](int r) { return double3(matrix.m[r][0], matrix.m[r][1], matrix.m[r][2]); };
    return Dot(Cross(row(0), row(1)), row(2)) < 0;
}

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

} // namespace

// One mesh on its way to OpenGL, step by step. Each step reads what those before it have found out.
class GLDevice::DrawCall {
public:
    DrawCall(GLDevice& device, ADrawContext& context, SimpleMesh& mesh)
        : mGL(device), mState(*device.mState), mContext(context), mDevice(*context.VirtualDevice()), mMesh(mesh),
          mWide(InterfaceOf<Graphics::WideLines>(&mesh)), mVertices(*mesh.VertexBuffer()),
          mIndices(mWide ? mWide->Neighbours() : mesh.IndexBuffer()), mWorld(context.ExactWorldMatrix()),
          mToClip(mWorld * context.ExactViewProjection()), mView(mDevice.Viewport()),
          mIsParallel(context.ExactProjectionMatrix().m[2][3] == 0) {}

    void Run() {
        if (!UploadBuffers())
            return;
        FindLook();
        FindPlace();
        if (!ChooseProgram())
            return;
        AttachBuffers();
        SendPlace();
        SendLook();
        SetStates();
        if (mCutTo)
            CutToRectangle();
        if (mWaits)
            Wait();
        ChooseThread();
        if (mGL.mFarSidesFirst && mIsSolid && mState.cull != kCullFront && mState.cull != kCullBack)
            DrawBothSides();
        else
            DrawItems();
        if (mHasRims && !mIsOnce && mState.depthWrite)
            DrawRims();
        if (MayBeHalfHidden())
            DrawLater();
        mGL.Touched();
    }

private:
    // In the order of their use. False: nothing is drawn.
    bool UploadBuffers();
    void FindLook();
    void TakeHolesOfImage();
    void FindPlace();
    SeenPlanes::Ground Ground(SeenPlanes& planes) const; // of lines that lie in no plane
    bool FindPartPlanes(SeenPlanes& planes);
    void MindRim(SeenPlanes& planes, int plane, const FlatPlace& place, float4& depth);
    float3 SeenSide() const;
    bool ChooseProgram();
    void AttachBuffers();
    void SendPlace();
    void SendClipPlanes();
    void FindBorders();
    void SendBorders();
    void CutToRectangle();
    void SendLook();
    void SetStates();
    void SetMarks(bool isOnce);
    void FindOffset();
    void Wait();
    void ChooseThread();
    void DrawBothSides();
    void DrawItems();
    void DrawRims();
    bool MayBeHalfHidden();
    void DrawLater();
    bool IsAtBody(const float* box) const;
    bool IsHalfHidden(const float* box, std::uint32_t part) const;
    double PixelSize() const;
    ItemSides Sides() const;
    bool FindSeenItems();
    void DrawPart(std::uint32_t first, std::uint32_t count);
    GLLineThreads::Look LineLook() const;

    GLDevice& mGL;
    State& mState;
    ADrawContext& mContext;
    AVirtualDevice& mDevice;
    SimpleMesh& mMesh;
    Graphics::WideLines* const mWide; // null for others
    AVertexBuffer& mVertices;
    AIndexBuffer* const mIndices; // null: vertex after vertex
    const Matrix4<double> mWorld, mToClip;
    const SBox2 mView;
    const bool mIsParallel;

    // Set by UploadBuffers and AttachBuffers.
    GLenum mMode = GL_POINTS;
    std::uint32_t mVertexCount = 0;
    int mStreams = 0;
    const VertexInput* mInput = nullptr;
    Attached mAttached;
    GLint mBaseVertex = 0;

    // Set by FindLook.
    GLShaders::Values mValues;
    StockEffect::Kind mKind{};
    std::uint32_t mLighting = 0;
    double4 mClipPlanes[8];
    int mClipPlaneCount = 0;

    // Set by FindPlace.
    bool mIsBand = false;      // lines that are triangles already
    bool mAreFaces = false;    // also flat ones
    bool mIsSolid = false;     // faces that lie in no single plane
    bool mIsBody = false;      // such faces that hide and are hidden
    bool mHidesOthers = false; // by its depth
    bool mHasPartPlanes = false, mIsInPlane = false;
    bool mIsOpened = false; // cut open or seen through: its inner sides show
    bool mHasRims = false;  // of heavy lines, to be drawn beside areas of their plane
    float4 mPlaneDepth;
    ADevMatrix mClip;
    float4 mDepths, mSide;
    float2 mOffset; // of a body

    // Set by ChooseProgram.
    bool mIsOnce = false; // each pixel no more than once
    bool mIsSmooth = false;
    std::optional<SBox2> mCutTo; // of the window, what borders leave
    std::optional<float4> mMask; // of its pixels
    bool mWaits = false;         // leaves its depths only, and is coloured later
    GLShaders::Key mProgramKey;
    Program *mLook = nullptr, *mProgram = nullptr; // the one that colours it, and the one for now

    // Of lines that bodies may hide by half; set by MayBeHalfHidden and DrawLater.
    std::vector<int> mPlaneNumbers;                              // of the mesh, or of its parts by their numbers
    double mReach = 0;                                           // half of their width, at the distance 1
    std::vector<std::pair<std::uint32_t, std::uint32_t>> mParts; // near bodies: first index and number
    // Of plain thin lines, which other threads may draw; set by ChooseThread.
    int mLineKind = -1;
    std::shared_ptr<const std::vector<float4>> mLinePlanes;
};

void GLDevice::Draw(ADrawContext& context, SimpleMesh& mesh) {
    if (!mEffect || !mInstance || !mesh.VertexBuffer() || (!mColour && !mDepth) || !TakeContext())
        return;
    if (!mState->halfHidden.empty() && !context.VirtualDevice()->CurrentDepthStencil().DepthWrite)
        DrawHalfHidden(); // what is clear lies over them
    Prepare();
    DrawCall(*this, context, mesh).Run();
}

bool GLDevice::DrawCall::UploadBuffers() {
    const std::optional<GLenum> mode = ModeOf(mMesh.PrimitiveType());
    if (!mode) {
        Sys::Error(L"Invalid primitive type");
        return false;
    }
    if (mWide && !mIndices)
        return false;
    mMode = mWide ? GL_LINES_ADJACENCY : *mode;
    const std::uint32_t corners = mWide ? 4 : mMode == GL_LINES ? 2 : mMode == GL_TRIANGLES ? 3 : 1;

    mVertexCount = mVertices.VertexCount();
    mStreams = std::min(mVertices.SubBufferCount(), 8);
    for (int i = 0; i < mStreams; ++i) {
        AVertexBuffer& stream = *mVertices.SubBuffer(i);
        mVertexCount = std::min(mVertexCount, stream.VertexCount());
        if (!mGL.Upload(stream))
            return false;
    }
    if (mVertexCount == 0 || (mIndices && !mGL.Upload(*mIndices, mVertexCount, corners)))
        return false;
    mInput = mGL.Input(mVertices);
    return mInput->fields & GLShaders::kPositionField;
}

// What is clear in a raster image throws no shadow: its own program then tells how far the rest is from the light.
void GLDevice::DrawCall::TakeHolesOfImage() {
    static const UString* const name = Intern(L"Tessaro_RasterImage");
    EffectInstance* const own = mContext.ActiveItem() ? mContext.ActiveItem()->EffectInst() : nullptr;
    auto* const effect = own ? dynamic_cast<ARenderEffect*>(own->Effect()) : nullptr;
    if (!effect || effect->Name() != name)
        return;
    StockEffect* const shown = mGL.mEffect;
    EffectInstance* const instance = mGL.mInstance;
    effect->Update(mContext, own);
    GLShaders::Values image;
    if (mGL.mEffect && mGL.mInstance)
        GLShaders::Collect(image, mContext, *mGL.mEffect, *mGL.mInstance, mMesh, mInput->fields);
    mGL.Look(shown, instance);
    if (!(image.flags & GLShaders::kTexelAlpha))
        return;
    const float4 distances = mValues.extra[0];
    image.extra[0] = {distances.x, distances.y, 0, image.extra[0].w};
    image.extra[2] = {distances.z, distances.w, mValues.extra[1].x, image.extra[2].w};
    image.flags = (image.flags & ~(GLShaders::kAdjusted | GLShaders::kVertexOrder)) | GLShaders::kNeedsView |
                  GLShaders::kGivesDistance;
    image.ordered = false;
    mValues = image;
    mKind = StockEffect::Kind::RasterImage;
}

void GLDevice::DrawCall::FindLook() {
    for (APlaneSetBase* set : {mContext.ClippingPlanes(), mContext.ItemClippingPlanes()}) {
        double4 active[8];
        const int count = set ? set->ActivePlanes(active) : 0;
        for (int i = 0; i < count && mClipPlaneCount < 8; ++i)
            mClipPlanes[mClipPlaneCount++] = active[i];
    }
    GLShaders::Collect(mValues, mContext, *mGL.mEffect, *mGL.mInstance, mMesh, mInput->fields);
    mKind = mGL.mEffect->LookKind();
    if (mKind == StockEffect::Kind::DepthMap)
        TakeHolesOfImage();
    GLLights& lights = mState.lights;
    if (mValues.flags & GLShaders::kLit) {
        if (lights.Find(mContext, mMesh)) {
            mGL.ColourWaiting();
            lights.Send(mGL);
        }
        mLighting = lights.Lighting();
    }
    if (!mContext.ReceivesShadow())
        mLighting &= ~(GLShaders::kAnyMaps | GLShaders::kOneShadowed);
    // At once: what waits to be coloured may read them, too.
    if (mLighting & GLShaders::kAnyMaps)
        for (int kind = 0; const GLShadowMaps& maps : lights.ShadowMaps())
            mGL.BindTexture(GLShaders::kShadowMaps + kind++, maps.Texture());
    if (mLighting & GLShaders::kWebs)
        mGL.BindTexture(GLShaders::kLightWebs, lights.Webs());
}

// What is flat takes its depth from its plane, a little before bodies, which stay where they are. Edges lie in the
// planes of two faces and other lines in none: they come before both. Pictures of depths take everything as it lies.
SeenPlanes::Ground GLDevice::DrawCall::Ground(SeenPlanes& planes) const {
    const bool isHeavy = mWide && !mWide->Pen().IsOutline(); // it lies on more than its own faces
    if (!mMesh.EdgeBox() || isHeavy || mValues.smooth)
        return {SeenPlanes::kBeforeFlat, {}};
    return planes.GroundOf(mMesh, mWorld);
}

void GLDevice::DrawCall::FindPlace() {
    mIsBand = (mInput->fields & GLShaders::kBandField) && !(mMesh.TypeWord() & kGrowingAreas);
    mAreFaces = (mMode == GL_TRIANGLES || mMode == GL_TRIANGLE_STRIP) && !mIsBand;
    mHidesOthers = mGL.mDepth && mDevice.CurrentDepthStencil().DepthTest && !mValues.ordered;
    const bool isPlaced = mHidesOthers && mGL.mEffect->LookKind() != StockEffect::Kind::DepthMap;
    SeenPlanes* const planes = isPlaced ? &mGL.Planes(mContext) : nullptr;
    const int plane = planes ? planes->Find(mMesh, mWorld, mWide) : -1;
    const bool isFlat = plane >= 0 && planes->HasDepth(plane);
    mIsSolid = mAreFaces && plane < 0;
    mIsBody = mIsSolid && isPlaced;

    const double bias = planes ? mContext.Bias() * kBiasStep * planes->Lift() : 0;
    const bool areLines = isPlaced && !isFlat && !mIsBody; // or points
    const SeenPlanes::Ground ground = areLines ? Ground(*planes) : SeenPlanes::Ground();
    const bool isOutline = areLines && mWide && mWide->Pen().IsOutline();
    mPlaneDepth = isFlat ? planes->Depth(plane) : ground.depth;
    if (isOutline) // before the lines where bodies meet the ground, which come later
        mPlaneDepth.z -= kJustBefore;
    if (isFlat && mWide)
        MindRim(*planes, plane, *mMesh.Plane(), mPlaneDepth);
    mHasPartPlanes = planes && mMesh.PlanesOfParts() && (mInput->fields & GLShaders::kPlaneField);
    mIsInPlane = mHasPartPlanes ? FindPartPlanes(*planes) : mPlaneDepth.w > 0;

    Matrix4<double> placed = mToClip;
    if (isFlat && !mIsInPlane)
        for (int row = 0; row < 4; ++row)
            placed.m[row][2] = row == 3 ? mPlaneDepth.z : 0;
    else if (areLines)
        placed.m[3][2] -= (ground.lift + (mMesh.TypeWord() & kBeforeEdges ? 0.25 : 0)) * planes->Lift();
    mClip = ADevMatrix(placed);
    const float size = mWide ? 0 : std::max(mValues.pointSize, mContext.PointSize());
    mDepths = {mValues.ordered ? mContext.DrawOrderZ() : 0, static_cast<float>(bias),
               isOutline ? static_cast<float>(planes->Lift()) : size, 0};
    mSide = float4(SeenSide(), mIsParallel ? 1 : 0);
    mIsOpened = mDevice.CurrentBlend().Enable || mClipPlaneCount ||
                (mAreFaces && !mIsParallel && mMesh.ModelBox() && !IsBeforeEye(mMesh.ModelBox(), mToClip));
    if (mIsBody && !mHasPartPlanes)
        FindOffset();
}

// Of the ground, which an eye above it sees from above only: the way up. At its crests a few pixels show of faces that
// are turned away, and these must not look as from below. 0: both sides may be seen, as those of a roof from the street
// or of a tray from above.
float3 GLDevice::DrawCall::SeenSide() const {
    const float* const box = mMesh.ModelBox();
    if (!mIsBody || !(mValues.flags & GLShaders::kLit) || !box || !IsLevel(mMesh))
        return {};
    const Matrix4<double>& toEye = mContext.ExactViewMatrix();
    const Matrix4<double> toMesh = (mWorld * toEye).Inverse();
    const double3 up = toEye.TransformVector(double3(0, 0, 1)), outside(mMesh.Outside());
    const double rise = Dot(outside, Normalize(toMesh.TransformVector(up))), side = rise < 0 ? -1 : 1;
    const double3 low(box[0], box[1], box[2]), half = (double3(box[3], box[4], box[5]) - low) * 0.5;
    const double reach = std::abs(outside.x) * half.x + std::abs(outside.y) * half.y + std::abs(outside.z) * half.z;
    // From its middle. Hills that are seen from far away show both sides, however high the eye is: it counts as no
    // farther away than the surface is long.
    double3 eye = mIsParallel ? toMesh.TransformVector(double3(0, 0, -1)) : toMesh.TransformPoint({}) - low - half;
    if (const double away = Length(eye), most = 2 * Length(half); mIsParallel || away > most)
        eye = eye * (most / away);
    const bool isWall = std::abs(rise) < 0.5, isHollow = side * mMesh.Bulge() < -0.5 * reach;
    return !isWall && !isHollow && side * Dot(outside, eye) > reach ? float3(up) : float3();
}

// Of each part of the mesh. Answers whether the depth of any changes from pixel to pixel.
bool GLDevice::DrawCall::FindPartPlanes(SeenPlanes& planes) {
    bool haveSlopes = false;
    std::vector<float4>& found = mGL.mPartPlanes;
    found.assign(1, float4());
    for (const FlatPlace& part : *mMesh.PlanesOfParts()) {
        const bool isShown = mMesh.OnlyPlane().value_or(found.size()) == found.size();
        const int plane = isShown ? planes.Find(part, mWorld, mWide) : -1;
        float4& seen = found.emplace_back();
        if (plane < 0 || !planes.HasDepth(plane))
            continue;
        seen = planes.Depth(plane);
        if (mWide)
            MindRim(planes, plane, part, seen);
        haveSlopes = haveSlopes || seen.w > 0;
    }
    return haveSlopes;
}

// Of a heavy line on a slope, in a plan.
void GLDevice::DrawCall::MindRim(SeenPlanes& planes, int plane, const FlatPlace& place, float4& depth) {
    if (!(depth.w > 0) || !planes.IsPlan())
        return;
    if (planes.HaveAreasIn(plane, place, mWorld))
        mHasRims = true;
    else
        depth = planes.WithRim(depth);
}

bool GLDevice::DrawCall::ChooseProgram() {
    // The pieces of a wide line overlap at its corners and ends, the strokes of a text where they meet.
    mIsOnce = (mWide || mIsBand || (mMesh.TypeWord() & Graphics::kCoversOnce)) && mGL.mDepth &&
              mDevice.CurrentBlend().Enable && (mValues.colour.w < 1 || (mValues.flags & GLShaders::kVertexOpacity));
    mIsSmooth = mValues.smooth && !mAreFaces;
    const bool isOpaque = !mIsOnce && !mIsSmooth && mHidesOthers && !mContext.IsCoat() &&
                          mGL.IsOpaque(mDevice, mIsParallel) && !(mValues.flags & GLShaders::kAnyPicture) &&
                          !mClipPlaneCount;
    if (!isOpaque)
        mGL.ColourWaiting();
    mWaits = isOpaque && mIsBody && !mMesh.HasItems() && mIndices && mGL.mIsSoftware &&
             (mLighting & GLShaders::kAnyMaps) && !mIndices->mCleanFor && mMesh.ModelBox() &&
             PixelsAround(mMesh.ModelBox(), mToClip, mView) > kPixelsToWait * mIndices->IndexCount();

    mProgramKey = GLShaders::Key(mKind, mValues.flags, mInput->fields);
    mProgramKey.clipPlanes = static_cast<std::uint32_t>(mClipPlaneCount);
    mProgramKey.lighting = mLighting;
    mProgramKey.isInPlane = mIsInPlane;
    mProgramKey.hasPartPlanes = mHasPartPlanes;
    if (mWide)
        mProgramKey.Pen(mWide->Pen());
    FindBorders();
    mLook = mGL.FindProgram(mProgramKey);
    mProgram = mWaits ? mGL.FindProgram(GLShaders::Key()) : mLook;
    if (!mLook->name || !mProgram->name)
        return false;
    if (mState.program != mProgram->name)
        glUseProgram(mState.program = mProgram->name);
    return true;
}

void GLDevice::DrawCall::AttachBuffers() {
    // Buffers of one page need no new binding.
    const bool isOnePage = mStreams == 1;
    for (int i = 0; i < mStreams; ++i) {
        const GLSlice& slice = *mVertices.SubBuffer(i)->mSlice;
        mAttached.pages[i] = slice.mPage;
        mAttached.offsets[i] = isOnePage ? 0 : slice.mOffset;
    }
    if (mIndices)
        mAttached.indices = mIndices->mSlice->mPage;
    if (isOnePage)
        mBaseVertex = static_cast<GLint>(mVertices.SubBuffer(0)->mSlice->mOffset / mInput->strides[0]);
    mGL.Attach(*mInput, mAttached);
}

void GLDevice::DrawCall::SendPlace() {
    if (mHasPartPlanes)
        glUniform4fv(GLShaders::kPartPlanes, static_cast<GLsizei>(mGL.mPartPlanes.size()), &mGL.mPartPlanes[0].x);
    else if (mIsInPlane)
        mProgram->Set(GLShaders::kPlane, mPlaneDepth);
    mProgram->Set(GLShaders::kClip, mClip);
    mProgram->Set(GLShaders::kDepth, mDepths);
    if (mValues.flags & GLShaders::kNeedsView) {
        mProgram->Set(GLShaders::kView, ADevMatrix(mWorld * mContext.ExactViewMatrix()));
        mProgram->Set(GLShaders::kSide, mSide);
    }
    if (mWide || (mInput->fields & GLShaders::kBandField)) {
        const auto half = mWide ? static_cast<float>(mWide->Pen().LineWeight() / 2) : 0;
        mProgram->Set(GLShaders::kWindow, {mView.maxX - mView.minX, mView.maxY - mView.minY, half,
                                           mWide ? mWide->Pen().Beside().value_or(-half) : 0});
    }
    if (mWide)
        mProgram->Set(GLShaders::kWidths, std::span(mWide->Pen().Widths()));
    SendClipPlanes();
    if (mMask)
        mProgram->Set(GLShaders::kBorders, *mMask);
    else if (mProgramKey.borders)
        SendBorders();
}

// Heavy lines are cut where they are seen: by a rectangle of the window if that will do, else pixel by pixel.
void GLDevice::DrawCall::FindBorders() {
    if (!mWide || !mMesh.Borders())
        return;
    const std::vector<Graphics::PenBorder>& borders = *mMesh.Borders();
    const GLBorders::View view{mContext.ExactViewProjection(), mView, mIsParallel};
    const double reach = std::max(mWide->Pen().LineWeight(), mWide->Pen().WholeWidth()) / 2 + 1;
    if (std::ranges::all_of(borders, [&](const Graphics::PenBorder& border) {
            return mMesh.ModelBox() && GLBorders::AreFarWithin(border, SBox3(mMesh.ModelBox()), reach, view);
        }))
        return;
    if (mWide->Pen().Widths().empty()) // thin ones end at the boundary, and show there
        mCutTo = GLBorders::RectangleOf(borders, view);
    if (mCutTo)
        return;
    const bool hasSamples = mGL.mColour && mGL.mColour->mGL->mSamples;
    if (mGL.mIsSoftware && !hasSamples)
        mMask = mState.borders.BindMask(borders, view);
    mProgramKey.isMasked = mMask.has_value();
    if (!mMask)
        mProgramKey.borders = static_cast<std::uint32_t>(borders.size());
}

void GLDevice::DrawCall::CutToRectangle() {
    int edges[4] = {static_cast<int>(mCutTo->minX), static_cast<int>(mCutTo->minY), static_cast<int>(mCutTo->maxX),
                    static_cast<int>(mCutTo->maxY)};
    if (!mState.scissor)
        Switch(GL_SCISSOR_TEST, mState.scissor = true);
    else
        for (int i = 0; i < 2; ++i) {
            edges[i] = std::max(edges[i], mState.scissorBox[i]);
            edges[i + 2] = std::min(edges[i + 2], mState.scissorBox[i + 2]);
        }
    std::copy(edges, edges + 4, mState.scissorBox);
    glScissor(edges[0], edges[1], std::max(0, edges[2] - edges[0]), std::max(0, edges[3] - edges[1]));
}

void GLDevice::DrawCall::SendBorders() {
    int place = GLShaders::kBorders;
    const auto send = [&](const Matrix4<double>& m, int column, double origin) {
        mProgram->Set(place++, float4(static_cast<float>(m.m[0][column]), static_cast<float>(m.m[1][column]),
                                      static_cast<float>(m.m[2][column]), static_cast<float>(m.m[3][column] - origin)));
    };
    for (GLuint number = 0; const Graphics::PenBorder& border : *mMesh.Borders()) {
        const Matrix4<double> toClip = border.Clip->FromPlane() * mContext.ExactViewProjection();
        const double2 origin = GLBorders::OriginOf(*border.Clip, toClip);
        mState.borders.Bind(number++, *border.Clip, origin);
        send(border.ToPlane, 0, origin.x);
        send(border.ToPlane, 1, origin.y);
        for (const int column : {0, 1, 3})
            send(toClip, column, 0);
    }
}

void GLDevice::DrawCall::SendClipPlanes() {
    for (int i = 0; i < mClipPlaneCount; ++i) {
        // In the mesh's own space, where coordinates are small.
        const auto& m = mWorld.m;
        const double4& p = mClipPlanes[i];
        float4 own;
        for (int r = 0; r < 4; ++r)
            own[r] = static_cast<float>(m[r][0] * p.x + m[r][1] * p.y + m[r][2] * p.z + m[r][3] * p.w);
        mProgram->Set(GLShaders::kPlanes + i, own);
    }
    for (; mState.planes < mClipPlaneCount; ++mState.planes)
        glEnable(GL_CLIP_DISTANCE0 + static_cast<GLenum>(mState.planes));
    for (; mState.planes > mClipPlaneCount; --mState.planes)
        glDisable(GL_CLIP_DISTANCE0 + static_cast<GLenum>(mState.planes - 1));
}

void GLDevice::DrawCall::SendLook() {
    if (mKind == StockEffect::Kind::RasterImage)
        mGL.BindTiles(mValues, mContext);
    else
        for (int i = 0; i < mValues.textureCount; ++i)
            mGL.BindTexture(i, mValues.textures[i]);
    for (int i = 0; i < GLShaders::kMaxMaterialMaps; ++i)
        if (mValues.maps[i])
            mGL.BindTexture(GLShaders::kMaterialMaps + i, mValues.maps[i]);

    mProgram->Set(GLShaders::kColour, mValues.colour);
    const TextureInstance* const picture = mValues.textureCount > 0 ? mValues.textures[0] : nullptr;
    mProgram->Set(GLShaders::kPlacement, picture && picture->Matrix() ? *picture->Matrix() : mValues.placement);
    for (int i = 0; i < mValues.extraCount; ++i)
        mProgram->Set(GLShaders::kExtra + i, mValues.extra[i]);
    for (int i = 0; i <= GLShaders::kMaxMaterialMaps; ++i)
        if (const SolidPattern& pattern = mValues.patterns[static_cast<std::size_t>(i)]) {
            mProgram->Set(GLShaders::kPatterns + 3 * i, pattern.Values);
            mProgram->Set(GLShaders::kPatterns + 3 * i + 1, pattern.First);
            mProgram->Set(GLShaders::kPatterns + 3 * i + 2, pattern.Second);
        }
}

void GLDevice::DrawCall::SetStates() {
    const bool hidesInside = mIsSolid && mHidesOthers && mGL.mColour && mGL.mColour->mFace < 0 && !mIsOpened &&
                             mMesh.ClosedSkin() != SimpleMesh::Skin::Open &&
                             !(mValues.flags & (GLShaders::kTexelAlpha | GLShaders::kOpacityMap));
    SetMarks(mIsOnce);
    mGL.ApplyStates(mDevice, IsMirrored(mWorld), mOffset, mIsParallel,
                    hidesInside ? InnerSide(mMesh.ClosedSkin(), mContext, mIsParallel) : +kCullNone);
    if (mState.smooth != mIsSmooth)
        Switch(GL_LINE_SMOOTH, mState.smooth = mIsSmooth);
    if (mIsSmooth && !mState.blend) { // their edges need it
        constexpr GLenum factors[4] = {GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA};
        Switch(GL_BLEND, mState.blend = true);
        std::copy(factors, factors + 4, mState.blendFactors);
        glBlendFuncSeparate(factors[0], factors[1], factors[2], factors[3]);
    }
}

void GLDevice::DrawCall::SetMarks(bool isOnce) {
    const ADepthStencilState& depth = mDevice.CurrentDepthStencil();
    // What is drawn behind others leaves the places free where lines are seen. A pass for that asks to keep them.
    static const UString* const theLines = Intern(L"KeepsLines");
    const bool keepsLines = mGL.mDepth && mContext.VoidAttachment(theLines);
    GLMarks marks;
    marks.isOn = isOnce || keepsLines;
    if (keepsLines && depth.Compare == kGreater) {
        // Behind others. Numbers grow, so that those of what was drawn before are less, and a line is more than all.
        marks.function = GL_GREATER;
        marks.value = isOnce ? mGL.NextOnce(keepsLines) : GLMarks::kLine;
        marks.areWritten = isOnce;
    } else if (marks.isOn) {
        marks.function = isOnce ? GL_NOTEQUAL : GL_ALWAYS;
        marks.value = (isOnce ? mGL.NextOnce(keepsLines) : 0) + (mAreFaces ? 0 : GLMarks::kLine);
        marks.read = GLMarks::kLine - 1;
        marks.areWritten = isOnce || !mAreFaces || depth.DepthWrite;
    }
    mGL.SetMarks(marks);
}

// Where a surface with an open inside bends away, its near side must not give way so far that the inside shows before
// it. Whatever coincides there keeps its order. The ground isn't bounded: lines lie on it, however flat the view is.
void GLDevice::DrawCall::FindOffset() {
    BodySteps* const bodies = mMesh.ModelBox() ? mGL.Bodies() : nullptr;
    const bool isOpen = mMesh.ClosedSkin() == SimpleMesh::Skin::Open;
    const bool isOpened =
        mIsOpened || (bodies && isOpen && PixelsAround(mMesh.ModelBox(), mToClip, mView) > kPixelsToOpen);
    int step = bodies ? bodies->Find(mMesh, mWorld, isOpened) : 0;
    // Software OpenGL compiles code for each offset, so all bodies have that of the first. Its depths are so exact that
    // steps needn't grow with the slope.
    if (mGL.mIsSoftware) {
        mDepths.y -= static_cast<float>((BodySteps::kMost - step) * kLevelStep * mGL.Planes(mContext).Lift());
        step = 0;
    }
    mOffset.x = kLineOffset + kBodyStep * static_cast<float>(BodySteps::kMost - step);
    if (!isOpen || IsLevel(mMesh))
        return;
    // In perspective where the eye looks, which is twenty times as far as the front.
    const auto& lens = mContext.ExactProjectionMatrix().m;
    const double pixel = 2 / (std::abs(lens[0][0]) * (mView.maxX - mView.minX));
    const double limit = kMostSlope * pixel * (mIsParallel ? std::abs(lens[2][2]) : 1.0 / 20);
    // Software OpenGL makes a program for each value.
    mOffset.y = mOffset.x * static_cast<float>(std::exp2(std::round(std::log2(limit))));
}

void GLDevice::DrawCall::Wait() {
    glColorMask(false, false, false, mState.colour = false);
    WaitingBody& body = mState.waiting.emplace_back();
    body.program = mLook;
    body.clip = mClip;
    body.view = ADevMatrix(mWorld * mContext.ExactViewMatrix());
    body.colour = mValues.colour;
    body.depths = mDepths;
    body.side = mSide;
    std::copy(mValues.extra, mValues.extra + 4, body.extra);
    body.mirrored = mState.mirrored;
    body.cull = mState.cull;
    body.offset = mOffset;
    body.input = mInput;
    body.attached = mAttached;
    body.held = {mIndices->mSlice};
    for (int i = 0; i < mStreams; ++i)
        body.held.push_back(mVertices.SubBuffer(i)->mSlice);
    body.mode = mMode;
    body.baseVertex = mBaseVertex;
}

// Plain thin lines may be drawn by other threads. All else waits until those are there.
void GLDevice::DrawCall::ChooseThread() {
    const auto isPicture = [](const ATarget* target) { return !target || target->mFace < 0; };
    if (mMode == GL_LINES && mStreams == 1 && !(mValues.flags & ~GLShaders::kVertexColour) && mIndices &&
        !mIndices->mCleanFor && !mValues.extraCount && !mClipPlaneCount && !mState.blend && !mState.smooth &&
        mState.colour && !mGL.mCounts && isPicture(mGL.mColour.Get()) && isPicture(mGL.mDepth.Get())) {
        const int kind = GLLineThreads::KindOf(*mVertices.SubBuffer(0)->VertexFormat());
        const bool areColoured = kind > 0 && (kind & GLLineThreads::kColoured);
        if (areColoured == (mValues.flags == GLShaders::kVertexColour))
            mLineKind = kind;
    }
    if (mLineKind < 0)
        mGL.mLineThreads.Finish();
    else if (mHasPartPlanes)
        mLinePlanes = std::make_shared<const std::vector<float4>>(mGL.mPartPlanes);
}

void GLDevice::DrawCall::DrawBothSides() {
    Switch(GL_CULL_FACE, true);
    for (const GLenum hidden : {GL_FRONT, GL_BACK}) {
        glCullFace(hidden);
        DrawItems();
    }
    Switch(GL_CULL_FACE, false);
}

// Once more, as lines that lie on the ground as well. What is drawn later on the slope covers them as before: they
// leave no depths.
void GLDevice::DrawCall::DrawRims() {
    const SeenPlanes& planes = mGL.Planes(mContext);
    mPlaneDepth = planes.WithRim(mPlaneDepth);
    for (float4& depth : mGL.mPartPlanes)
        depth = planes.WithRim(depth);
    SendPlace();
    glDepthMask(false);
    DrawItems();
    glDepthMask(true);
}

// Of a line in a plane that is seen steeply one half lies behind a body that stands across the plane, as a vase does in
// that of a ring: half of the pixels of a thin one.
bool GLDevice::DrawCall::MayBeHalfHidden() {
    constexpr std::uint32_t kTakesMore = GLShaders::kLit | GLShaders::kNeedsView | GLShaders::kAnyPicture;
    const bool isPlain = !mIsOnce && !mIsSmooth && !mState.blend && !mMask && !mProgramKey.borders &&
                         !mValues.textureCount && !(mValues.flags & kTakesMore);
    if (mAreFaces || mIsBand || !mIsInPlane || mMode == GL_POINTS || !mMesh.ModelBox() || !isPlain || !mGL.mColour ||
        mGL.mCounts || mGL.mDepth->mFace >= 0 || !mState.colour || !mState.depthWrite ||
        mState.depthFunction != GL_LEQUAL)
        return false;
    SeenPlanes& planes = mGL.Planes(mContext);
    if (planes.IsPlan())
        return false;
    const double half = mWide ? std::max(1.0, double(Graphics::WideLines::WidthOf(&mMesh))) / 2 : 0.5;
    mReach = half * PixelSize();
    if (!IsAtBody(mMesh.ModelBox()))
        return false;
    const auto isSteep = [&](const float4& depth, const FlatPlace& place) {
        const double deeper = half * std::max(std::abs(depth.x), std::abs(depth.y));
        return depth.w > 0 && deeper * mToClip.Transform(double4(place.middle, 1)).w > planes.Lift();
    };
    if (!mHasPartPlanes) {
        if (!mMesh.Plane() || mPlaneDepth.w != 1 || !isSteep(mPlaneDepth, *mMesh.Plane()))
            return false;
        mPlaneNumbers = {planes.Find(mMesh, mWorld, mWide)};
        return true;
    }
    mPlaneNumbers = {-1};
    bool isAny = false;
    for (const FlatPlace& place : *mMesh.PlanesOfParts()) {
        float4& depth = mGL.mPartPlanes[mPlaneNumbers.size()];
        depth.w = isSteep(depth, place) ? 1 : 0;
        mPlaneNumbers.push_back(depth.w > 0 ? planes.Find(place, mWorld, mWide) : -1);
        isAny = isAny || depth.w > 0;
    }
    return isAny;
}

// How large a pixel is at the distance 1 from the eye, or anywhere in parallel.
double GLDevice::DrawCall::PixelSize() const {
    return 2 / (std::abs(mContext.ExactProjectionMatrix().m[0][0]) * (double(mView.maxX) - mView.minX));
}

// Whether a body may hide a half of lines in that box, as far as they are wide. Of smaller things there may be very
// many, and nobody sees gaps in them.
bool GLDevice::DrawCall::IsAtBody(const float* box) const {
    constexpr double kSmallest = 32; // pixels
    double away = mToClip.m[3][3];   // of the farthest corner
    for (int axis = 0; axis < 3; ++axis)
        away += std::max(mToClip.m[axis][3] * box[axis], mToClip.m[axis][3] * box[axis + 3]);
    SBox3 placed(box);
    placed.TransformAndRebox(mWorld);
    return Length(placed.mMax - placed.mMin) > kSmallest * away * PixelSize() &&
           mGL.Planes(mContext).MayBeBodyAt(placed, away * mReach);
}

// Whether something in that box has to be drawn once more: not below an area that comes later.
bool GLDevice::DrawCall::IsHalfHidden(const float* box, std::uint32_t part) const {
    const int plane = mPlaneNumbers[mHasPartPlanes ? part : 0];
    if (plane < 0 || !IsAtBody(box))
        return false;
    const Graphics::ARenderNode* const node = mContext.ActiveNode();
    SBox3 placed(box);
    placed.TransformAndRebox(mWorld);
    return !mGL.Planes(mContext).HaveAreasIn(plane, placed, node ? Graphics::ASpatialCell::Order(*node) : 0);
}

// Once more, when all bodies are there.
void GLDevice::DrawCall::DrawLater() {
    // As far back as a pixel is wide, for a depth: the first number and the second one times that depth.
    const auto& lens = mContext.ExactProjectionMatrix().m;
    const double first = mIsParallel ? lens[2][2] : -lens[2][2] / lens[2][3];
    mValues.extra[0] =
        float4(static_cast<float>(first * PixelSize()), mIsParallel ? 0 : static_cast<float>(PixelSize()), 0, 0);
    mValues.extraCount = std::max(mValues.extraCount, 1);
    mProgramKey.isHalfHidden = true;
    mLineKind = -1;
    const bool areItems = FindSeenItems();
    if (areItems ? mGL.mSeen.empty() : !IsHalfHidden(mMesh.ModelBox(), 0))
        return;
    if (areItems)
        mParts = mGL.mSeen;
    mState.halfHidden.push_back([call = *this, mesh = AutoPtr<SimpleMesh>(&mMesh), isClamped = mState.clamp,
                                 isCut = mState.scissor, cut = std::to_array(mState.scissorBox),
                                 planes = mHasPartPlanes ? mGL.mPartPlanes : std::vector<float4>()]() mutable {
        GLDevice& device = call.mGL;
        State& state = call.mState;
        device.ReadDepth();
        call.mProgram = device.FindProgram(call.mProgramKey);
        if (!call.mProgram->name)
            return;
        if (state.program != call.mProgram->name)
            glUseProgram(state.program = call.mProgram->name);
        if (state.clamp != isClamped)
            Switch(GL_DEPTH_CLAMP, state.clamp = isClamped);
        if (state.scissor != isCut)
            Switch(GL_SCISSOR_TEST, state.scissor = isCut);
        if (isCut) {
            std::ranges::copy(cut, state.scissorBox);
            glScissor(cut[0], cut[1], std::max(0, cut[2] - cut[0]), std::max(0, cut[3] - cut[1]));
        }
        device.mPartPlanes = std::move(planes);
        call.AttachBuffers();
        call.SendPlace();
        call.SendLook();
        call.DrawItems();
    });
}

void GLDevice::DrawCall::DrawItems() {
    if (const bool restart = mIndices && mIndices->mCleanFor != 0; mState.restart != restart)
        Switch(GL_PRIMITIVE_RESTART_FIXED_INDEX, mState.restart = restart);
    const std::uint32_t end = !mIndices ? mVertexCount : mWide ? mIndices->IndexCount() / 2 : mIndices->IndexCount();
    if (mIsOnce && mMesh.Items().size() > 1) {
        // Where two things cross both are seen.
        const std::vector<SimpleMesh::Item>& items = mMesh.Items();
        const ItemSides sides = Sides();
        for (std::size_t i = 0; i < items.size(); ++i) {
            const std::uint32_t first = items[i].first * 2;
            if (!mMesh.Shows(items[i]) || sides.Find(items[i].box) == ItemSides::kOutside)
                continue;
            SetMarks(mWide || mIsBand || items[i].coversOnce);
            DrawPart(first, (i + 1 < items.size() ? items[i + 1].first * 2 : end) - first);
        }
    } else if (!FindSeenItems()) {
        DrawPart(0, end);
    } else {
        for (const auto& [first, count] : mGL.mSeen)
            DrawPart(first, count);
    }
}

// Of the view, and a line's width farther out.
ItemSides GLDevice::DrawCall::Sides() const {
    const double width = std::max(8.0f, Graphics::WideLines::WidthOf(&mMesh));
    const double x = 1 + width / std::max(1.0, double(mView.maxX) - mView.minX);
    const double y = 1 + width / std::max(1.0, double(mView.maxY) - mView.minY);
    return ItemSides(mToClip, -x, x, -y, y);
}

// Where a mesh of several items isn't wholly in view: those that are.
bool GLDevice::DrawCall::FindSeenItems() {
    if (!mParts.empty()) {
        mGL.mSeen = mParts;
        return true;
    }
    const std::uint32_t corners = mMesh.PrimitiveType() == kTriangleList ? 3 : 2;
    if (!mMesh.HasItems() || (corners == 2 && mMesh.PrimitiveType() != kLineList) || !mMesh.ModelBox())
        return false;
    const ItemSides sides = Sides();
    const bool isHalfHidden = mProgramKey.isHalfHidden, isWhole = !mMesh.OnlyPlane() && !isHalfHidden;
    if (isWhole && sides.Find(mMesh.ModelBox()) == ItemSides::kInside)
        return false;
    const std::vector<SimpleMesh::Item>& items = mMesh.Items();
    if (isWhole && items.size() < 2)
        return false;
    auto& seen = mGL.mSeen;
    seen.clear();
    for (std::size_t i = 0; i < items.size(); ++i) {
        if (!mMesh.Shows(items[i]) || sides.Find(items[i].box) == ItemSides::kOutside ||
            (isHalfHidden && !IsHalfHidden(items[i].box, items[i].plane)))
            continue;
        const std::uint32_t first = items[i].first * corners;
        const std::uint32_t end =
            i + 1 < items.size() ? items[i + 1].first * corners : static_cast<std::uint32_t>(mMesh.ElementCount());
        // A little that nobody sees costs less than a further call.
        if (!seen.empty() && first - (seen.back().first + seen.back().second) <= (isWhole ? kMostUnseen : 0))
            seen.back().second = end - seen.back().first;
        else
            seen.emplace_back(first, end - first);
    }
    return true;
}

// So many indices, or vertices where there are none.
void GLDevice::DrawCall::DrawPart(std::uint32_t first, std::uint32_t count) {
    if (!mIndices)
        return glDrawArrays(mMode, mBaseVertex + static_cast<GLint>(first), static_cast<GLsizei>(count));
    const GLenum type = mIndices->mShort ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT;
    if (mWide) // twice as many indices as the list of the same lines
        first *= 2, count *= 2;
    const std::size_t start = mIndices->mSlice->mOffset + std::size_t(first) * (mIndices->mShort ? 2 : 4);
    if (mLineKind >= 0) {
        GLLineThreads::Lines lines{LineLook(), mClip, mValues.colour, mDepths, mPlaneDepth, mLinePlanes};
        lines.vertices = mAttached.pages[0];
        lines.kind = mLineKind;
        lines.indices = mAttached.indices;
        lines.indexType = type;
        lines.firstIndex = start;
        lines.count = static_cast<GLsizei>(count & ~1u);
        lines.baseVertex = mBaseVertex;
        if (mGL.mLineThreads.Take(lines))
            return;
    }
    if (mWaits) {
        mState.waiting.back().indexType = type;
        mState.waiting.back().parts.emplace_back(start, static_cast<GLsizei>(count));
    }
    glDrawElementsBaseVertex(mMode, static_cast<GLsizei>(count), type, reinterpret_cast<const void*>(start),
                             mBaseVertex);
}

GLLineThreads::Look GLDevice::DrawCall::LineLook() const {
    GLLineThreads::Look look;
    look.program = mProgramKey;
    const auto name = [](const ATarget* target) {
        return !target ? 0 : target->mGL->mSamples ? target->mGL->mSamples : target->mGL->mName;
    };
    look.colour = name(mGL.mColour.Get());
    look.depth = name(mGL.mDepth.Get());
    look.viewport = {mView.minX, mView.minY, mView.maxX - mView.minX, mView.maxY - mView.minY};
    look.isCut = mState.scissor;
    std::copy(mState.scissorBox, mState.scissorBox + 4, look.scissor.begin());
    look.depthTest = mState.depthTest;
    look.depthWrite = mState.depthWrite;
    look.depthClamp = mState.clamp;
    look.depthFunction = mState.depthFunction;
    look.marks = mState.marks;
    return look;
}

} // namespace VYR::Devices
