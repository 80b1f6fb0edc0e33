/*
 * Replaces a mesh that is seen small by one with fewer points and lines. For measures how much of
 * mesh space a pixel covers, rounds that to a cell size and compares it with the mean distances in
 * the mesh's things, measured once, in parallel. Where points lie closely enough, a Thinner merges
 * those of one cell and the result is kept with its cell size; otherwise the mesh itself is
 * returned. Triangle areas go another way, with one grown version. What is measured or made isn't
 * checked again, so an object must serve one unchanging mesh.
 */
#include "render/meshes/CoarserMeshes.h"

#include "render/device/ADrawContext.h"
#include "render/lines/WideLines.h"
#include "render/meshes/MeshReader.h"
#include "render/meshes/SimpleMesh.h"
#include "render/meshes/ThinAreas.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <span>
#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>

namespace VYR::Devices {

namespace {

// No cell size exceeds it, so a thing with this distance is kept as it is.
constexpr float kNever = std::numeric_limits<float>::infinity();
// Of a pixel, at most: points in a cell of that size become one.
constexpr double kCellSize = 0.5;
// Things whose points lie further apart, on average, stay as they are: to join one point in two takes longer than it
// spares.
constexpr double kFarthest = 0.5;    // cells
constexpr std::uint32_t kFewest = 8; // points or lines of a thing
constexpr std::uint32_t kNoNumber = ~0u;

// Keys and a number for each. Cleared by whoever begins with the next thing. It grows with what it holds, not with what
// is looked up: mostly a thousand points become a few.
class Numbers {
public:
    void Clear() {
        mCount = 0;
        Resize(6);
    }
    // That of the key, the given one when it is new.
    std::uint32_t Find(std::uint64_t key, std::uint32_t next) {
        // A caller sees that a key is new when it gets next back, so next must be a number that
        // isn't in use yet. Growing moves the entries and leaves this reference stale, which is
        // why next is returned and not the entry's number.
        Entry& entry = At(key);
        if (entry.number != kNoNumber)
            return entry.number;
        entry = {key, next};
        // At most half the entries stay taken, so the search in At comes to an empty one. The 33rd
        // key turns 64 entries into 256.
        if (2 * ++mCount > mSize)
            Grow();
        return next;
    }

private:
    struct Entry {
        std::uint64_t key;
        std::uint32_t number;
    };

    Entry& At(std::uint64_t key) {
        // The multiplication spreads keys that lie close together, and its topmost bits are the
        // place; with 64 entries mShift is 58. Other keys found there send the search on, round
        // the end to the front.
        std::size_t place = key * 0x9E3779B97F4A7C15u >> mShift;
        while (mEntries[place].number != kNoNumber && mEntries[place].key != key)
            place = (place + 1) & (mSize - 1);
        return mEntries[place];
    }
    void Resize(int bits) {
        mShift = 64 - bits;
        mSize = std::size_t(1) << bits;
        mEntries.resize(std::max(mEntries.size(), mSize));
        std::fill_n(mEntries.begin(), mSize, Entry{0, kNoNumber});
    }
    void Grow() {
        const std::vector<Entry> before(mEntries.begin(), mEntries.begin() + std::ptrdiff_t(mSize));
        Resize(64 - mShift + 2);
        for (const Entry& entry : before)
            if (entry.number != kNoNumber)
                At(entry.key) = entry;
    }

    std::vector<Entry> mEntries;
    std::size_t mSize = 0, mCount = 0;
    int mShift = 0;
};

bool IsLess(const float3& p, const float3& q) { return p.x != q.x ? p.x < q.x : p.y != q.y ? p.y < q.y : p.z < q.z; }

// Reads the things of a mesh one by one.
class Things {
public:
    explicit Things(SimpleMesh& mesh, bool everything = true)
        : mItems(mesh.Items()), mAreLines(mesh.PrimitiveType() == kLineList),
          mReader(mesh.VertexBuffer(), mesh.IndexBuffer(), everything) {}

    explicit operator bool() const { return bool(mReader); }
    const MeshReader& Reader() const { return mReader; }
    std::size_t Count() const { return std::max<std::size_t>(mItems.size(), 1); }
    // In lines or points, not indices. Behind the last item comes the end of the mesh, and a mesh
    // without items is one thing: First(0) is 0, First(1) is all.
    std::uint32_t First(std::size_t thing) const {
        const std::uint32_t all = mReader.ElementCount() / (mAreLines ? 2 : 1);
        return thing < mItems.size() ? mItems[thing].first : thing == 0 ? 0 : all;
    }
    // Calls f(a, b) for each line; both are one for points.
    template <class F>
    void Each(std::size_t thing, F f) const {
        const std::uint32_t from = First(thing), to = First(thing + 1);
        if (mAreLines)
            mReader.Segments(
                kLineList, [&](std::uint32_t, std::uint32_t a, std::uint32_t b) { return f(a, b), true; }, from, to);
        else
            for (std::uint32_t i = from; i < to; ++i)
                if (const std::uint32_t point = mReader.Vertex(i); point < mReader.VertexCount())
                    f(point, point);
    }
    // Of a thing that needn't have been read.
    CoarserMeshes::Extent ExtentOf(std::size_t thing) {
        const std::uint32_t count = First(thing + 1) - First(thing);
        if (count < kFewest)
            return {kNever, {}};
        mReader.Read(First(thing), First(thing + 1));
        std::optional<float3> least;
        const auto include = [&](const float3& place) {
            if (!least || IsLess(place, *least))
                least = place;
        };
        if (mAreLines) {
            float length = 0;
            Each(thing, [&](std::uint32_t a, std::uint32_t b) {
                const float3 from = mReader.Position(a), to = mReader.Position(b);
                length += Length(to - from);
                include(from);
                include(to);
            });
            return {length / static_cast<float>(count), least.value_or(float3())};
        }
        // Points have no lines to measure, so they count as if spread evenly over a square: 100
        // points in a box with a diagonal of 10 lie 1 apart.
        SBox3 box;
        Each(thing, [&](std::uint32_t a, std::uint32_t) {
            const float3 place = mReader.Position(a);
            box.IncludePoint(double3(place));
            include(place);
        });
        return {static_cast<float>(Length(box.mMax - box.mMin) / std::sqrt(count)), least.value_or(float3())};
    }

private:
    const std::vector<SimpleMesh::Item>& mItems;
    const bool mAreLines;
    MeshReader mReader;
};

// Most meshes are never drawn coarser, and a first picture waits for this: nothing is copied whole, and all cores help.
std::vector<CoarserMeshes::Extent> ExtentsOf(SimpleMesh& mesh) {
    const Things unread(mesh, false);
    std::vector<CoarserMeshes::Extent> extents(unread.Count(), {kNever, {}});
    if (!unread)
        return extents;
    constexpr std::size_t kAtOnce = 64;
    tbb::this_task_arena::isolate([&] { // nobody else's work meanwhile
        tbb::parallel_for(tbb::blocked_range<std::size_t>(0, extents.size(), kAtOnce), [&](const auto& range) {
            // ExtentOf loads ranges into its reader, so each task needs a copy of its own. The
            // tasks share extents, but no two write the same element.
            Things things = unread;
            for (std::size_t thing = range.begin(); thing < range.end(); ++thing)
                extents[thing] = things.ExtentOf(thing);
        });
    });
    return extents;
}

// Points of one cell become the least of them, in whatever order they come: edges that are searched for have none. Of
// lines between the same two cells one is left, and one that opposes it: a line doesn't light the pixel in which it
// ends, and the strokes of a text end everywhere.
class Thinner {
public:
    Thinner(SimpleMesh& mesh, const Things& things, const std::vector<CoarserMeshes::Extent>& extents, double cell)
        : mMesh(mesh), mThings(things), mExtents(extents), mCell(cell), mPerCell(1 / cell),
          mAreWide(Graphics::WideLines::WidthOf(&mesh) > 0), mAreLines(mesh.PrimitiveType() == kLineList),
          mFormat(mesh.VertexBuffer()->VertexFormat()) {
        const VertexField* colour = mFormat->Field(7);
        mColour = colour && colour->Type == 4 ? static_cast<int>(colour->Offset) : -1;
    }

    AutoPtr<SimpleMesh> Make() {
        std::vector<SimpleMesh::Item> items = mMesh.Items();
        for (std::size_t thing = 0; thing < mThings.Count(); ++thing) {
            // The thing starts where the indices written so far end, so this has to come before
            // its own are added.
            if (thing < items.size())
                items[thing].first = static_cast<std::uint32_t>(mIndices.size() / (mAreLines ? 2 : 1));
            mExtents[thing].distance < mCell* kFarthest ? Thin(thing) : Keep(thing);
        }
        const std::uint32_t points = mPointCount;
        // Null makes For go on with the mesh itself. It is kept in the level like a mesh, so the
        // work isn't repeated while that level lasts.
        if (points == 0 || mIndices.empty())
            return nullptr;
        const AutoPtr<AVertexBuffer> vertices =
            new AVertexBuffer(mFormat, points, static_cast<std::uint32_t>(mWords.size()), mWords.data(), 0, 3, 2);
        AutoPtr<AIndexBuffer> indices;
        const auto count = static_cast<std::uint32_t>(mIndices.size());
        if (points <= 0x10000) {
            const std::vector<std::uint16_t> narrow(mIndices.begin(), mIndices.end());
            indices = new AIndexBuffer(count, true, narrow.data(), 0, 3, 2);
        } else {
            indices = new AIndexBuffer(count, false, mIndices.data(), 0, 3, 2);
        }
        // A virtual call: wide lines keep their pen this way.
        return mMesh.WithBuffers(vertices.Get(), indices.Get(), std::move(items));
    }

private:
    void TakeWords(std::uint32_t point) {
        const std::uint32_t* words = mThings.Reader().Words(point);
        mWords.insert(mWords.end(), words, words + mFormat->VertexSize());
    }
    std::uint32_t Take(std::uint32_t point) {
        TakeWords(point);
        return mPointCount++;
    }
    void Add(std::uint32_t a, std::uint32_t b) {
        mIndices.push_back(a);
        if (mAreLines)
            mIndices.push_back(b);
    }
    void Keep(std::size_t thing) {
        // Points are numbered anew for each thing, so things share none. Find gives mPointCount
        // back for a new point, and Take then uses just that number.
        mPoints.Clear();
        const auto number = [&](std::uint32_t point) {
            const std::uint32_t found = mPoints.Find(point, mPointCount);
            return found == mPointCount ? Take(point) : found;
        };
        mThings.Each(thing, [&](std::uint32_t a, std::uint32_t b) {
            const std::uint32_t from = number(a);
            Add(from, number(b));
        });
    }
    // Of the grid that the thing has for itself.
    std::uint64_t CellOf(const float3& away, std::uint32_t point) const {
        // Points that lie on a grid of their own must not lie on the borders of cells.
        constexpr double kBeside = 0.381966;
        // Rounds down, below zero as well: -0.3 is cut to 0, then lowered to -1. The least point
        // is least by x first, so others can lie below it in y or z. The clamp keeps the
        // conversion to 64 bits within range.
        const auto along = [&](float way) {
            const double cells = double(way) * mPerCell + kBeside;
            const auto whole = static_cast<std::int64_t>(std::clamp(cells, -0x1p62, 0x1p62));
            return static_cast<std::uint64_t>(whole - (cells < double(whole))) & 0x1FFFFF;
        };
        // Three numbers of 21 bits fill 63 bits. The colour is mixed in so that points of one cell
        // but of different colours stay apart.
        const std::uint64_t key = along(away.x) << 42 | along(away.y) << 21 | along(away.z);
        return mColour >= 0 ? key ^ std::uint64_t(mThings.Reader().Words(point)[mColour]) << 31 : key;
    }
    // Numbers the cells that the thing's points fall in, then writes one vertex for each. numberOf
    // only counts mPointCount up, so the words of all cells have to follow, in the same order,
    // before Take may add further points.
    void Thin(std::size_t thing) {
        mPoints.Clear();
        mLines.Clear();
        mCells.clear();
        const MeshReader& reader = mThings.Reader();
        const float3 least = mExtents[thing].least;
        const std::uint32_t before = mPointCount;
        // Mostly the next point is the same one, or lies in the same cell.
        std::uint32_t latest = kNoNumber, number = kNoNumber;
        std::uint64_t key = 0;
        const auto numberOf = [&](std::uint32_t point) {
            if (point == latest)
                return number;
            latest = point;
            const float3 place = reader.Position(point);
            if (const std::uint64_t its = CellOf(place - least, point); number == kNoNumber || its != key) {
                key = its;
                number = mPoints.Find(key, mPointCount);
            }
            if (number == mPointCount) {
                ++mPointCount;
                mCells.push_back({{point, place}, {point, place}, !mAreLines});
            } else if (Cell& cell = mCells[number - before]; IsLess(place, cell.least.place)) {
                cell.least = {point, place};
            } else if (IsLess(cell.greatest.place, place)) {
                cell.greatest = {point, place};
            }
            return number;
        };
        mThings.Each(thing, [&](std::uint32_t a, std::uint32_t b) {
            const std::uint32_t from = numberOf(a), to = numberOf(b);
            // Lines within one cell aren't added here; the cell stays untied unless another line
            // reaches it. The key holds the direction, so 3-5 and 5-3 both remain. mCount runs on
            // from thing to thing although mLines is cleared: it only has to be new.
            if ((mAreLines && from == to) || mLines.Find(std::uint64_t(from) << 32 | to, mCount) != mCount)
                return;
            ++mCount;
            mCells[from - before].isTied = mCells[to - before].isTied = true;
            Add(from, to);
        });
        for (const Cell& cell : mCells)
            TakeWords(cell.least.point);
        for (std::uint32_t i = 0; i < mCells.size(); ++i) {
            if (mCells[i].isTied)
                continue;
            // What lies within one cell is a dot: there and back.
            const std::uint32_t from = before + i, to = Take(mCells[i].greatest.point);
            Add(from, to);
            if (!mAreWide)
                Add(to, from);
        }
    }

    SimpleMesh& mMesh;
    const Things& mThings;
    const std::vector<CoarserMeshes::Extent>& mExtents;
    const double mCell, mPerCell;
    const bool mAreWide, mAreLines;
    AVertexFormat* const mFormat;
    int mColour;
    Numbers mPoints, mLines;
    std::uint32_t mPointCount = 0, mCount = 0;
    std::vector<std::uint32_t> mWords, mIndices;
    struct Place {
        std::uint32_t point;
        float3 place;
    };
    struct Cell {
        Place least, greatest;
        bool isTied; // to another one, by a line
    };
    std::vector<Cell> mCells; // of the thing
};

} // namespace

CoarserMeshes::CoarserMeshes() = default;
CoarserMeshes::~CoarserMeshes() = default;
// A copy starts empty and measures for itself, as what is kept here belongs to one mesh.
CoarserMeshes::CoarserMeshes(const CoarserMeshes&) {}

double PixelSizeAt(double depth, const Matrix4<double>& toClip, const SBox2& view) {
    const auto& m = toClip.m;
    // Points are rows here, so column c holds what x, y or w in clip space gains along each mesh
    // axis. w is added for the sideways shift that a change of depth brings at the edge of the
    // picture.
    const auto squared = [&](int c) { return m[0][c] * m[0][c] + m[1][c] * m[1][c] + m[2][c] * m[2][c]; };
    // Clip space runs from -1 to 1, hence the half. A column of length 0.01 in a parallel view
    // 1000 pixels wide gives 5 pixels per unit, so at depth 1 a pixel covers 0.2. The larger of
    // both directions counts, so that neither is made too coarse.
    const double pixels = std::max(std::sqrt(squared(0) + squared(3)) * (view.maxX - view.minX),
                                   std::sqrt(squared(1) + squared(3)) * (view.maxY - view.minY)) /
                          2;
    return depth > 0 && pixels > 0 ? depth / pixels : 0;
}

double CoarserMeshes::PixelSize(SimpleMesh& mesh, const Matrix4<double>& toClip, const SBox2& view) {
    const auto& m = toClip.m;
    // In a parallel view w is the same everywhere. Otherwise the nearest point counts, as it is
    // seen largest.
    double nearest = m[3][3];
    if (m[0][3] != 0 || m[1][3] != 0 || m[2][3] != 0) {
        if (mesh.HasItems())
            return 0;
        if (!mBox) {
            mBox.emplace();
            const MeshReader reader(mesh.VertexBuffer(), nullptr);
            for (std::uint32_t vertex = 0; reader && vertex < reader.VertexCount(); ++vertex)
                mBox->IncludePoint(double3(reader.Position(vertex)));
        }
        // w is linear, so its least value in the box is the sum of the least on each axis. With a
        // factor of -1 for z, and z from -20 to -5, that axis gives 5.
        for (int axis = 0; axis < 3; ++axis)
            nearest += std::min(m[axis][3] * mBox->mMin[axis], m[axis][3] * mBox->mMax[axis]);
    }
    return PixelSizeAt(nearest, toClip, view);
}

static bool MayBeCoarser(const SimpleMesh& mesh) {
    const int type = mesh.PrimitiveType(), count = mesh.ElementCount();
    const bool isWorthwhile =
        type == kLineList ? count >= int(kFewest) * 2 : type == kPointList && count >= int(kFewest);
    return isWorthwhile && !mesh.OnlyPlane() && mesh.StreamCount() == 1 && !(mesh.TypeWord() & kNeverCoarser);
}

// Whether such a mesh, seen there, is one of areas, and not nearly from their edge.
static bool MayGrow(const SimpleMesh& mesh, const Matrix4<double>& toClip) {
    const auto& m = toClip.m;
    if (m[0][3] != 0 || m[1][3] != 0 || m[2][3] != 0)
        return false;
    // Columns 0 and 1 are the directions to the right and upwards on the screen, in mesh space;
    // across both lies the line of sight. For a normal of length 1, the limit of 0.2 means more
    // than some 11.5 degrees between areas and sight.
    const double3 sight = Cross(double3(m[0][0], m[1][0], m[2][0]), double3(m[0][1], m[1][1], m[2][1]));
    constexpr double kAslant = 0.2;
    return std::abs(Dot(NormalOfAreas(mesh), sight)) > kAslant * Length(sight);
}

static bool AreAreas(const SimpleMesh& mesh) {
    return mesh.PrimitiveType() == kTriangleList && !(mesh.TypeWord() & kNeverCoarser) && mesh.StreamCount() == 1 &&
           !mesh.VertexFormat()->Field(Graphics::kStrokeUsage);
}

SimpleMesh& CoarserMeshes::For(SimpleMesh& mesh, const ADrawContext& context) {
    return MayBeCoarser(mesh) || AreAreas(mesh)
               ? For(mesh, context.ExactWorldMatrix() * context.ExactViewProjection(), context.Viewport())
               : mesh;
}

SimpleMesh& CoarserMeshes::For(SimpleMesh& mesh, const Matrix4<double>& toClip, const SBox2& view) {
    if (AreAreas(mesh)) {
        if (!MayGrow(mesh, toClip))
            return mesh;
        // mExtents serves here as a mark that mFinest has been measured. The one level has cell
        // size 0, and a null mesh in it is remembered as well.
        if (mExtents.empty()) {
            mFinest = LeastWidthOf(mesh);
            mExtents.push_back({mFinest, {}});
        }
        if (!(mFinest < PixelSize(mesh, toClip, view)))
            return mesh;
        if (mLevels.empty())
            mLevels.push_back({0, GrowingAreas(mesh)});
        return mLevels.front().mesh ? *mLevels.front().mesh : mesh;
    }
    if (!MayBeCoarser(mesh))
        return mesh;
    const double pixel = PixelSize(mesh, toClip, view);
    // Written so that NaN leaves too; the logarithm below needs a positive size.
    if (!(pixel > 0))
        return mesh;
    // Most steps of a zoom leave it as it is.
    const double cell = std::exp2(std::floor(std::log2(pixel * kCellSize)));
    if (mExtents.empty()) {
        mExtents = ExtentsOf(mesh);
        mFinest = std::ranges::min(mExtents, {}, &Extent::distance).distance;
    }
    if (!(mFinest < cell * kFarthest))
        return mesh;
    const auto known = std::ranges::find(mLevels, cell, &Level::cell);
    if (known != mLevels.end()) {
        // The level used last stands in front, so pop_back below drops the one unused for longest.
        std::rotate(mLevels.begin(), known, known + 1);
    } else {
        constexpr std::size_t kMost = 8; // inserts and windows show the same at different sizes
        if (mLevels.size() == kMost)
            mLevels.pop_back();
        mLevels.insert(mLevels.begin(), {cell, Thinner(mesh, Things(mesh), mExtents, cell).Make()});
    }
    return mLevels.front().mesh ? *mLevels.front().mesh : mesh;
}

} // namespace VYR::Devices
