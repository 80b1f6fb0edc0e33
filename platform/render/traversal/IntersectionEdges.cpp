// Lines where faces cut through each other: an agent collects the triangles of the nodes that want them, a fragment
// cuts them and puts the lines into a list. What hasn't changed since the fragment's last run isn't cut again.
#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <set>
#include <span>
#include <string_view>
#include <tuple>
#include <unordered_map>
#include <utility>

#include <tbb/parallel_for_each.h>

#include "render/device/ADrawContext.h"
#include "render/fragments/LibraryClasses.h"
#include "render/fragments/LibraryFragment.h"
#include "render/fragments/ScriptInterpreter.h"
#include "render/meshes/MeshMaker.h"
#include "render/meshes/MeshReader.h"
#include "render/meshes/SeenPlanes.h"
#include "render/scene/GeometryNode.h"
#include "render/scene/IWorld.h"
#include "render/scene/TraversalState.h"
#include "render/traversal/LibraryAgent.h"
#include "render/traversal/ScriptPipeRenderer.h"

namespace VYR::Graphics {

namespace {

/// Of the size of what meets: so far apart it still touches.
constexpr double kRounding = 1e-6;

/// A little larger, so that boxes of what touches meet whatever rounding says.
SBox3 Widened(const SBox3& box) {
    const double size = Length(box.mMax - box.mMin) * kRounding;
    const double3 margin(size, size, size);
    return {box.mMin - margin, box.mMax + margin};
}

bool Meet(const SBox3& a, const SBox3& b) {
    return a.mMin.x <= b.mMax.x && b.mMin.x <= a.mMax.x && a.mMin.y <= b.mMax.y && b.mMin.y <= a.mMax.y &&
           a.mMin.z <= b.mMax.z && b.mMin.z <= a.mMax.z;
}

struct Triangle {
    std::array<double3, 3> Corners;
    SBox3 Box() const {
        const auto& [a, b, c] = Corners;
        return Widened({{std::min({a.x, b.x, c.x}), std::min({a.y, b.y, c.y}), std::min({a.z, b.z, c.z})},
                        {std::max({a.x, b.x, c.x}), std::max({a.y, b.y, c.y}), std::max({a.z, b.z, c.z})}});
    }
    double Size() const {
        const SBox3 box = Box();
        return Length(box.mMax - box.mMin);
    }
};

/// Ends of pieces that lie so near each other become one. Each piece stays once, though the faces on both sides of it
/// may have brought it.
void Join(std::vector<double3>& pieces, double near) {
    // Few lie beside each other in a direction that is no one's own.
    const auto place = [&](std::size_t end) { return Dot(pieces[end], double3(0.571, 0.618, 0.541)); };
    std::vector<std::pair<double, std::size_t>> order;
    for (std::size_t i = 0; i < pieces.size(); ++i)
        order.emplace_back(place(i), i);
    std::ranges::sort(order);
    for (std::size_t i = 0; i < order.size(); ++i)
        for (std::size_t j = i + 1; j < order.size() && order[j].first <= order[i].first + near; ++j)
            if (double3& other = pieces[order[j].second]; Length(other - pieces[order[i].second]) <= near)
                other = pieces[order[i].second];

    using Ends = std::array<std::tuple<double, double, double>, 2>;
    std::set<Ends> known;
    std::size_t kept = 0;
    for (std::size_t i = 0; i < pieces.size(); i += 2) {
        const double3 from = pieces[i], to = pieces[i + 1];
        Ends ends{{{from.x, from.y, from.z}, {to.x, to.y, to.z}}};
        std::ranges::sort(ends);
        if (ends[0] == ends[1] || !known.insert(ends).second)
            continue;
        pieces[kept++] = from;
        pieces[kept++] = to;
    }
    pieces.resize(kept);
}

struct PlacedMesh {
    AutoPtr<SimpleMesh> Mesh;
    Matrix4<double> Place;
    bool operator==(const PlacedMesh& other) const { return Mesh.Get() == other.Mesh.Get() && Place == other.Place; }
    std::size_t Hash() const {
        const std::string_view place(reinterpret_cast<const char*>(&Place), sizeof Place);
        return std::hash<const SimpleMesh*>()(Mesh.Get()) ^ std::hash<std::string_view>()(place);
    }
};

/// The faces of one node, and the lines where they cut those of later parts.
struct Part {
    AutoPtr<ARenderNode> Node;
    std::vector<PlacedMesh> Meshes;
    std::vector<double4> Planes; ///< that cut parts of it away
    SBox3 Box;
    std::uint64_t Search = 0; ///< that saw it last
    bool IsNew = true, HasOtherLines = false;
    std::vector<std::pair<Part*, std::vector<double3>>> Lines;
    std::vector<Part*> Earlier; ///< whose lines are cut by this one
    AutoPtr<IntersectionEdgeNode> Edge;

    /// Leaves what the planes leave of a line; false when that is nothing.
    bool Trim(double3& from, double3& to) const {
        for (const double4& plane : Planes) {
            const double a = Dot(plane, double4(from, 1)), b = Dot(plane, double4(to, 1));
            if (a <= 0 && b <= 0)
                return false;
            if ((a < 0) != (b < 0))
                (a < 0 ? from : to) = from + (to - from) * (a / (a - b));
        }
        return true;
    }
};

/// The triangles of a mesh, of which few lie near another part. All inserts share them.
class MeshTriangles {
public:
    explicit MeshTriangles(const SimpleMesh& mesh)
        : mReader(mesh.VertexBuffer(), mesh.IndexBuffer()), mType(mesh.PrimitiveType()) {
        if (!mReader)
            return;
        mReader.Triangles(mType, [&](std::uint32_t number, auto... corners) {
            mBoxes.resize(number / kRun + 1);
            (mBoxes.back().IncludePoint(double3(mReader.Position(corners))), ...);
            return true;
        });
    }
    /// Adds those that reach into the box when the mesh stands in that place.
    void AddWithin(const SBox3& box, const Matrix4<double>& place, std::vector<Triangle>& found) const {
        for (std::uint32_t run = 0; run < mBoxes.size(); ++run) {
            SBox3 placed = mBoxes[run];
            placed.TransformAndRebox(place);
            if (!Meet(Widened(placed), box))
                continue;
            const auto add = [&](std::uint32_t, auto... corners) {
                const Triangle triangle{{place.TransformPoint(double3(mReader.Position(corners)))...}};
                if (Meet(triangle.Box(), box))
                    found.push_back(triangle);
                return true;
            };
            mReader.Triangles(mType, add, run * kRun, (run + 1) * kRun);
        }
    }

private:
    static constexpr std::uint32_t kRun = 64;

    Devices::MeshReader mReader;
    int mType;
    std::vector<SBox3> mBoxes; ///< of so many triangles each: what follows one another mostly lies side by side
};
using ReadMeshes = std::unordered_map<const SimpleMesh*, MeshTriangles>;

/// From left to right; which of two parts has their lines depends on nothing but their places.
bool IsEarlier(const Part* a, const Part* b) {
    const double3 &p = a->Box.mMin, &q = b->Box.mMin, &r = a->Box.mMax, &s = b->Box.mMax;
    return std::tie(p.x, p.y, p.z, r.x, r.y, r.z) < std::tie(q.x, q.y, q.z, s.x, s.y, s.z);
}

/// Two parts that come near each other, and where they cut through each other.
struct Meeting {
    Part *First, *Second;
    std::vector<double3> Lines;
    void Cut(const ReadMeshes& meshes);
};

/// All parts of the scene with what is known about them from earlier searches.
class Parts {
public:
    Parts() = default;
    Parts(const Parts&) {} // a copy searches on its own
    void Begin() {
        ++mSearch;
        mSeen = 0;
    }
    /// Of a node that the scene has now.
    void Add(ARenderNode* node, const std::vector<PlacedMesh>& meshes, const std::vector<double4>& planes,
             const SBox3& box) {
        ++mSeen;
        const std::size_t hash = meshes.front().Hash();
        const auto [first, last] = mParts.equal_range(hash);
        for (auto known = first; known != last; ++known)
            if (Part& part = *known->second; part.Search != mSearch && part.Meshes == meshes && part.Planes == planes) {
                part.Search = mSearch;
                if (part.Node.Get() != node) { // another look makes other nodes of the same faces
                    part.Node = node;
                    part.HasOtherLines = true;
                }
                return;
            }
        auto part = std::make_unique<Part>();
        part->Node = node;
        part->Meshes = meshes;
        part->Planes = planes;
        part->Box = Widened(box);
        part->Search = mSearch;
        mNew.push_back(part.get());
        mParts.emplace(hash, std::move(part));
    }
    /// Cuts what is new with what lies near it, and puts the lines of all into the list.
    void Finish(AVirtualDevice* device, IWorld& edges) {
        if (mParts.size() != mSeen)
            RemoveLost();
        std::ranges::sort(mNew, IsEarlier);
        const auto known = static_cast<std::ptrdiff_t>(mOrder.size());
        mOrder.insert(mOrder.end(), mNew.begin(), mNew.end());
        std::inplace_merge(mOrder.begin(), mOrder.begin() + known, mOrder.end(), IsEarlier);
        std::vector<Meeting> meetings;
        std::size_t newOnes = 0;
        for (std::size_t i = 0; i < mOrder.size() && !mNew.empty(); ++i) {
            Part& part = *mOrder[i];
            newOnes += part.IsNew;
            // Two known parts have met before.
            const std::vector<Part*>& others = part.IsNew ? mOrder : mNew;
            for (std::size_t j = part.IsNew ? i + 1 : newOnes;
                 j < others.size() && others[j]->Box.mMin.x <= part.Box.mMax.x; ++j)
                if (Meet(part.Box, others[j]->Box))
                    meetings.push_back({&part, others[j], {}});
        }
        Cut(meetings);
        for (Part* part : std::exchange(mNew, {}))
            part->IsNew = false;
        for (Part* part : mOrder) {
            if (std::exchange(part->HasOtherLines, false))
                MakeEdge(*part, device);
            if (part->Edge)
                edges.Add(part->Edge.Get());
        }
    }

private:
    void RemoveLost() {
        const auto isLost = [this](const Part& part) { return part.Search != mSearch; };
        std::erase_if(mOrder, [&](Part* part) {
            if (!isLost(*part))
                return false;
            for (Part* earlier : part->Earlier) {
                std::erase_if(earlier->Lines, [part](const auto& lines) { return lines.first == part; });
                earlier->HasOtherLines = true;
            }
            for (const auto& lines : part->Lines)
                std::erase(lines.first->Earlier, part);
            return true;
        });
        std::erase_if(mParts, [&](const auto& entry) { return isLost(*entry.second); });
    }
    static void Cut(std::vector<Meeting>& meetings);
    static void MakeEdge(Part& part, AVirtualDevice* device) {
        MeshMaker lines;
        for (const auto& [other, points] : part.Lines)
            lines.Points.insert(lines.Points.end(), points.begin(), points.end());
        part.Edge = nullptr;
        if (lines.Points.empty())
            return;
        Join(lines.Points, 8 * kRounding * Length(part.Box.mMax - part.Box.mMin));
        const double3 origin = lines.ChooseOrigin();
        part.Edge = new IntersectionEdgeNode(part.Node.Get());
        const AutoPtr<SimpleMesh> mesh = lines.Make(device, kLineList | Devices::kBeforeEdges, origin);
        if (mesh)
            mesh->EdgeBox(mesh->ModelBox());
        part.Edge->RenderGeometry(mesh.Get(), origin);
    }

    std::unordered_multimap<std::size_t, std::unique_ptr<Part>> mParts; ///< by their first faces
    std::vector<Part*> mOrder, mNew;
    std::uint64_t mSearch = 0;
    std::size_t mSeen = 0;
};

const UString* CollectorKey() {
    static const UString* const key = Intern(L"IntersectionEdgesCollector");
    return key;
}

class GeometryAgent : public LibraryAgent<GeometryAgent> {
public:
    static constexpr const wchar_t* kName = L"IntersectionEdges.CreationFragment.GeometryAgent";
    bool BeginPass(ADrawContext& context, IWorld*, bool) override {
        mParts = context.PointerAttachment<Parts>(CollectorKey());
        return false;
    }
    int ProcessItems(ADrawContext&, TraversalState& state, void*) override {
        static const UString* const wanted = Intern(L"IntersectionEdgeProperties");
        ARenderNode* node = state.RenderNode();
        if (!mParts || !node || !node->HasAttachment(wanted))
            return Continue;
        Matrix4<double> matrix;
        if (!state.FullMatrix(matrix))
            matrix = Matrix4<double>();
        mMeshes.clear();
        SBox3 all;
        for (const AutoPtr<IRenderItem>& item : state.Items()) {
            auto* mesh = item ? InterfaceOf<SimpleMesh>(item->RenderGeometry()) : nullptr;
            if (!mesh || !mesh->ModelBox())
                continue;
            const Matrix4<double> place =
                item->WorldMatrix() ? Matrix4<double>(static_cast<const ADevMatrix&>(*item->WorldMatrix())) * matrix
                                    : matrix;
            SBox3 box(mesh->ModelBox());
            box.TransformAndRebox(place);
            all.IncludeBox(box);
            mMeshes.push_back({mesh, place});
        }
        if (mMeshes.empty())
            return Continue;
        mPlanes.clear();
        if (const auto* parents = state.ParentPlanes())
            for (const AutoPtr<APlaneSetBase>& planes : *parents)
                AddPlanes(planes.Get());
        AddPlanes(node->ClippingPlanes());
        mParts->Add(node, mMeshes, mPlanes, all);
        return Continue;
    }

private:
    void AddPlanes(const APlaneSetBase* planes) {
        double4 active[8];
        const int count = planes ? planes->ActivePlanes(active) : 0;
        mPlanes.insert(mPlanes.end(), active, active + count);
    }

    Parts* mParts = nullptr;
    std::vector<PlacedMesh> mMeshes; ///< of the present node
    std::vector<double4> mPlanes;    ///< that cut it
};

/// Where two triangles cut through each other; false when they only touch in a point, share a corner or lie in a plane.
bool CutTriangles(const Triangle& first, const Triangle& second, double3& from, double3& to) {
    const auto& a = first.Corners;
    const auto& b = second.Corners;
    const double near = kRounding * (first.Size() + second.Size());
    double3 normal = Cross(b[1] - b[0], b[2] - b[0]);
    const double area = Length(normal);
    // Corners in a line, as those of areas with a point on a straight side, have no plane.
    if (!(area > near * second.Size()))
        return false;
    normal = normal * (1 / area);
    std::array<double, 3> height;
    for (std::size_t i = 0; i < 3; ++i) {
        height[i] = Dot(normal, a[i] - b[0]);
        if (std::abs(height[i]) <= near)
            height[i] = 0;
    }
    if (std::ranges::min(height) > 0 || std::ranges::max(height) < 0)
        return false;
    for (const double3& p : a)
        for (const double3& q : b)
            if (Length(p - q) <= near)
                return false;
    // Both ends of the part of the second one's plane that lies in the first.
    std::array<double3, 4> ends;
    std::size_t count = 0;
    for (std::size_t i = 0; i < 3; ++i) {
        const std::size_t j = (i + 1) % 3;
        if (height[i] == 0)
            ends[count++] = a[i];
        else if (height[i] * height[j] < 0)
            ends[count++] = a[i] + (a[j] - a[i]) * (height[i] / (height[i] - height[j]));
    }
    if (count != 2)
        return false;
    double low = 0, high = 1;
    const double3 way = ends[1] - ends[0];
    for (std::size_t i = 0; i < 3; ++i) {
        const double3 inwards = Cross(normal, b[(i + 1) % 3] - b[i]);
        // A face that stands on the second one's border touches it, whatever rounding says.
        const double start = Dot(inwards, ends[0] - b[i]) + near * Length(inwards), change = Dot(inwards, way);
        if (change > 0)
            low = std::max(low, -start / change);
        else if (change < 0)
            high = std::min(high, -start / change);
        else if (start < 0)
            return false;
    }
    if ((high - low) * Length(way) <= near)
        return false;
    from = ends[0] + way * low;
    to = ends[0] + way * high;
    return true;
}

struct BoxedTriangle {
    SBox3 Box;
    const Triangle* Of;
};
using BoxedTriangles = std::vector<BoxedTriangle>;

/// Boxes along the longest sides of both: those of long, thin triangles are as thin, however the parts lie.
std::array<BoxedTriangles, 2> BoxesOf(const std::array<std::vector<Triangle>, 2>& parts) {
    std::array<double3, 2> sides;
    for (std::size_t part = 0; part < 2; ++part)
        for (const Triangle& triangle : parts[part])
            for (std::size_t i = 0; i < 3; ++i) {
                const double3 side = triangle.Corners[(i + 1) % 3] - triangle.Corners[i];
                if (Dot(side, side) > Dot(sides[part], sides[part]))
                    sides[part] = side;
            }
    // Only the first one has an axis of its own.
    if (Dot(sides[0], sides[0]) < Dot(sides[1], sides[1]))
        std::swap(sides[0], sides[1]);
    const double3 along = Normalize(sides[0]);
    double3 aside = Cross(along, Normalize(sides[1]));
    if (Length(aside) < kRounding)
        aside = Cross(along, std::abs(along.x) < 0.7 ? double3(1, 0, 0) : double3(0, 1, 0));
    aside = Normalize(aside);
    const double3 across = Cross(aside, along);

    std::array<BoxedTriangles, 2> boxed;
    for (std::size_t part = 0; part < 2; ++part) {
        boxed[part].reserve(parts[part].size());
        for (const Triangle& triangle : parts[part]) {
            const double margin = triangle.Size() * kRounding;
            const double3 wider(margin, margin, margin);
            SBox3 box;
            for (const double3& corner : triangle.Corners) {
                const double3 place(Dot(along, corner), Dot(across, corner), Dot(aside, corner));
                box.IncludePoint(place - wider);
                box.IncludePoint(place + wider);
            }
            boxed[part].push_back({box, &triangle});
        }
    }
    return boxed;
}

/// Calls back for each two triangles whose boxes meet. Halving what still meets spares comparing all with all.
template <class F>
void ForMeeting(std::span<BoxedTriangle> some, std::span<BoxedTriangle> others, const F& found) {
    const auto keepMeeting = [](std::span<BoxedTriangle>& triangles, const std::span<BoxedTriangle>& with) {
        SBox3 box;
        for (const BoxedTriangle& triangle : with)
            box.IncludeBox(triangle.Box);
        const auto rest = std::partition(triangles.begin(), triangles.end(),
                                         [&](const BoxedTriangle& triangle) { return Meet(triangle.Box, box); });
        triangles = triangles.first(static_cast<std::size_t>(rest - triangles.begin()));
    };
    keepMeeting(some, others);
    keepMeeting(others, some);
    if (some.size() * others.size() <= 64) {
        for (const BoxedTriangle& a : some)
            for (const BoxedTriangle& b : others)
                if (Meet(a.Box, b.Box))
                    found(*a.Of, *b.Of);
        return;
    }
    const bool splitsSome = some.size() > others.size();
    const std::span<BoxedTriangle> split = splitsSome ? some : others;
    const auto middle = [](const BoxedTriangle& triangle) { return triangle.Box.mMin + triangle.Box.mMax; };
    SBox3 middles;
    for (const BoxedTriangle& triangle : split)
        middles.IncludePoint(middle(triangle));
    const double3 size = middles.mMax - middles.mMin;
    const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
    const std::size_t half = split.size() / 2;
    std::nth_element(split.begin(), split.begin() + static_cast<std::ptrdiff_t>(half), split.end(),
                     [&](const BoxedTriangle& a, const BoxedTriangle& b) { return middle(a)[axis] < middle(b)[axis]; });
    for (const std::span<BoxedTriangle> part : {split.first(half), split.subspan(half)})
        splitsSome ? ForMeeting(part, others, found) : ForMeeting(some, part, found);
}

void Meeting::Cut(const ReadMeshes& meshes) {
    // Only what reaches into the other's box can cut it.
    const auto within = [&](const Part& part, const SBox3& box) {
        std::vector<Triangle> found;
        for (const auto& [mesh, place] : part.Meshes)
            meshes.at(mesh.Get()).AddWithin(box, place, found);
        return found;
    };
    const std::array near{within(*First, Second->Box), within(*Second, First->Box)};
    auto [ours, theirs] = BoxesOf(near);
    ForMeeting(ours, theirs, [&](const Triangle& a, const Triangle& b) {
        double3 from, to;
        if (CutTriangles(a, b, from, to) && First->Trim(from, to) && Second->Trim(from, to))
            Lines.insert(Lines.end(), {from, to});
    });
}

void Parts::Cut(std::vector<Meeting>& meetings) {
    ReadMeshes meshes;
    for (const Meeting& meeting : meetings)
        for (const Part* part : {meeting.First, meeting.Second})
            for (const PlacedMesh& placed : part->Meshes)
                meshes.try_emplace(placed.Mesh.Get(), *placed.Mesh);
    tbb::parallel_for_each(meetings, [&](Meeting& meeting) { meeting.Cut(meshes); });
    for (auto& [first, second, lines] : meetings)
        if (!lines.empty()) {
            first->Lines.emplace_back(second, std::move(lines));
            first->HasOtherLines = true;
            second->Earlier.push_back(first);
        }
}

class IntersectionEdges : public LibraryFragment<IntersectionEdges> {
public:
    static constexpr const wchar_t* kName = L"IntersectionEdgesFragmentGraph";
    bool Run(ScriptInterpreter* interpreter) override {
        IWorld *world = Input(mWorld)->AsWorld(), *edges = Input(mEdgesWorld)->AsWorld();
        if (!interpreter || !interpreter->DrawContext() || !world || !edges)
            return false;
        ADrawContext& context = *interpreter->DrawContext();
        const AutoPtr<ScriptPipeRenderer> collector = new ScriptPipeRenderer;
        collector->AgentChain(Input(mAgents)->AsString());
        mParts.Begin();
        context.AddVoidAttachment(CollectorKey(), &mParts);
        collector->Render(context, world, Input(mCamera)->AsCamera());
        context.RemoveAttachment(CollectorKey());
        mParts.Finish(context.VirtualDevice(), *edges);
        return true;
    }

private:
    const int mWorld = In(L"world", kWorld);
    const int mCamera = In(L"camera", kCamera);
    const int mMultiThreaded = In(L"multiThreaded", kBool);
    const int mEdgesWorld = In(L"intersectionEdgesWorld", kWorld);
    const int mBoundsAgents = In(L"intersectEdgesBoundsAgents", kString);
    const int mAgents = In(L"intersectEdgesAgents", kString);
    Parts mParts;
};

} // namespace

void AddIntersectionEdges(ClassFactory& factory) {
    GeometryAgent::Register(factory);
    IntersectionEdges::Register(factory);
}

} // namespace VYR::Graphics
