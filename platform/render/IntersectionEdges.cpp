// Lines where faces cut through each other: an agent collects the triangles of the nodes that want them, a fragment
// cuts them and puts the lines into a list.
#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "render/ADrawContext.h"
#include "render/GeometryNode.h"
#include "render/IWorld.h"
#include "render/LibraryAgent.h"
#include "render/LibraryClasses.h"
#include "render/LibraryFragment.h"
#include "render/MeshMaker.h"
#include "render/MeshReader.h"
#include "render/ScriptInterpreter.h"
#include "render/ScriptPipeRenderer.h"
#include "render/TraversalState.h"

namespace VYR::Graphics {

namespace {

struct Triangle {
    // Already placed by the matrices of item and node, so triangles of different nodes can be
    // compared directly.
    std::array<double3, 3> Corners;
    SBox3 Box;
};

/// The faces of one node; its triangles are read when it comes near another.
struct Part {
    AutoPtr<ARenderNode> Node;
    // Meshes still to be read, each with the matrix that places it; Read() empties the list.
    std::vector<std::pair<AutoPtr<SimpleMesh>, Matrix4<double>>> Meshes;
    SBox3 Box;
    std::vector<Triangle> Triangles;

    // The exchange leaves Meshes empty, so a part that meets several others is read at the first
    // call and later calls cost nothing. A mesh whose buffers can't be read adds no triangles.
    void Read() {
        for (const auto& entry : std::exchange(Meshes, {})) {
            const SimpleMesh* mesh = entry.first.Get();
            const Matrix4<double>& place = entry.second;
            const Devices::MeshReader reader(mesh->VertexBuffer(), mesh->IndexBuffer());
            if (reader)
                reader.Triangles(mesh->PrimitiveType(), [&](std::uint32_t, auto a, auto b, auto c) {
                    Triangle triangle;
                    std::size_t corner = 0;
                    for (const std::uint32_t vertex : {a, b, c}) {
                        // Widened before the transform, so that the placement is computed in
                        // double.
                        triangle.Corners[corner] = place.TransformPoint(double3(reader.Position(vertex)));
                        triangle.Box.IncludePoint(triangle.Corners[corner++]);
                    }
                    Triangles.push_back(triangle);
                    return true;
                });
        }
    }
};
using Parts = std::vector<Part>;

// Run() leaves its list on the context under this key and the agent picks it up there; both have
// to use the same one.
const UString* CollectorKey() {
    static const UString* const key = Intern(L"IntersectionEdgesCollector");
    return key;
}

class GeometryAgent : public LibraryAgent<GeometryAgent> {
public:
    static constexpr const wchar_t* kName = L"IntersectionEdges.CreationFragment.GeometryAgent";
    bool BeginPass(ADrawContext& context, IWorld*, bool) override {
        // The list is a local of Run(), so the pointer is fetched anew for each pass.
        // ProcessItems() does nothing while it is null.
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
        Part part{node, {}, {}, {}};
        for (const AutoPtr<IRenderItem>& item : state.Items()) {
            auto* mesh = item ? InterfaceOf<SimpleMesh>(item->RenderGeometry()) : nullptr;
            if (!mesh || !mesh->ModelBox())
                continue;
            // Vectors are rows, so the left matrix acts first: the item's own, then the node's.
            // Swapping them would misplace items that have both.
            const Matrix4<double> place =
                item->WorldMatrix() ? Matrix4<double>(static_cast<const ADevMatrix&>(*item->WorldMatrix())) * matrix
                                    : matrix;
            // The box of a turned box can be larger than the mesh. That only costs extra tests, as
            // the boxes just choose which parts and triangles are compared.
            SBox3 box(mesh->ModelBox());
            box.TransformAndRebox(place);
            part.Box.IncludeBox(box);
            part.Meshes.emplace_back(mesh, place);
        }
        if (!part.Meshes.empty())
            mParts->push_back(std::move(part));
        return Continue;
    }

private:
    Parts* mParts = nullptr;
};

// Equality counts as meeting. A face flat in z = 0 has a box of no thickness, and with a strict
// comparison it would miss a box that starts at z = 0.
bool Meet(const SBox3& a, const SBox3& b) {
    return a.mMin.x <= b.mMax.x && b.mMin.x <= a.mMax.x && a.mMin.y <= b.mMax.y && b.mMin.y <= a.mMax.y &&
           a.mMin.z <= b.mMax.z && b.mMin.z <= a.mMax.z;
}

/// Where two triangles cut through each other; false when they only touch in a point, share a corner or lie in a plane.
bool Cut(const Triangle& first, const Triangle& second, double3& from, double3& to) {
    const auto& a = first.Corners;
    const auto& b = second.Corners;
    // The tolerance grows with the triangles: box diagonals of 3 and 2 give a size of 5 and a
    // tolerance of 0.000005.
    const double size = Length(first.Box.mMax - first.Box.mMin) + Length(second.Box.mMax - second.Box.mMin);
    const double near = 1e-6 * size;
    for (const double3& p : a)
        for (const double3& q : b)
            if (Length(p - q) <= near)
                return false;
    double3 normal = Cross(b[1] - b[0], b[2] - b[0]);
    const double area = Length(normal);
    // A second triangle without area has no plane. Written this way, the test also turns away NaN.
    if (!(area > 0))
        return false;
    normal = normal * (1 / area);
    std::array<double, 3> height;
    for (std::size_t i = 0; i < 3; ++i) {
        // Signed distance of each corner from the second one's plane, true to scale because the
        // normal has length 1. Values within the tolerance become exactly 0, which the tests below
        // rely on.
        height[i] = Dot(normal, a[i] - b[0]);
        if (std::abs(height[i]) <= near)
            height[i] = 0;
    }
    // Both ends of the part of the second one's plane that lies in the first.
    std::array<double3, 4> ends;
    std::size_t count = 0;
    // Each corner in the plane and each edge that changes sides gives one end. Heights 2, -2, -2
    // cross on the first and last edge, both halfway: 2 / (2 + 2) = 0.5. One end means a touch,
    // three mean that the triangle lies in the plane; neither is a cut.
    for (std::size_t i = 0; i < 3; ++i) {
        const std::size_t j = (i + 1) % 3;
        if (height[i] == 0)
            ends[count++] = a[i];
        else if (height[i] * height[j] < 0)
            ends[count++] = a[i] + (a[j] - a[i]) * (height[i] / (height[i] - height[j]));
    }
    if (count != 2)
        return false;
    // Range of the line from ends[0] to ends[1] that is still inside the second triangle, narrowed
    // by each of its edges. A start of -1 with a change of 4 enters at 0.25; a start of 3 with a
    // change of -4 leaves at 0.75.
    double low = 0, high = 1;
    const double3 way = ends[1] - ends[0];
    for (std::size_t i = 0; i < 3; ++i) {
        const double3 inwards = Cross(normal, b[(i + 1) % 3] - b[i]);
        const double start = Dot(inwards, ends[0] - b[i]), change = Dot(inwards, way);
        if (change > 0)
            low = std::max(low, -start / change);
        else if (change < 0)
            high = std::min(high, -start / change);
        else if (start < 0)
            return false;
    }
    // Also catches a range that has become empty, as high - low is then negative.
    if ((high - low) * Length(way) <= near)
        return false;
    from = ends[0] + way * low;
    to = ends[0] + way * high;
    return true;
}

void CutParts(Part& first, Part& second, MeshMaker& lines) {
    // Only what reaches into the other's box can cut it.
    const auto within = [](Part& part, const SBox3& box) {
        part.Read();
        std::vector<const Triangle*> found;
        for (const Triangle& triangle : part.Triangles)
            if (Meet(triangle.Box, box))
                found.push_back(&triangle);
        return found;
    };
    const std::vector<const Triangle*> ours = within(first, second.Box);
    std::vector<const Triangle*> theirs = within(second, first.Box);
    std::ranges::sort(theirs, {}, [](const Triangle* triangle) { return triangle->Box.mMin.x; });
    for (const Triangle* a : ours)
        for (const Triangle* b : theirs) {
            // The list is sorted by the low x of the boxes, so all further triangles start beyond
            // this one too.
            if (b->Box.mMin.x > a->Box.mMax.x)
                break;
            double3 from, to;
            if (!Meet(a->Box, b->Box) || !Cut(*a, *b, from, to))
                continue;
            lines.Points.push_back(from);
            lines.Points.push_back(to);
        }
}

class IntersectionEdges : public LibraryFragment<IntersectionEdges> {
public:
    static constexpr const wchar_t* kName = L"IntersectionEdgesFragmentGraph";
    IntersectionEdges() {
        // Run() reads the inputs by position, so a new one belongs at the end.
        In(L"world", kWorld);
        In(L"camera", kCamera);
        In(L"multiThreaded", kBool);
        In(L"intersectionEdgesWorld", kWorld);
        In(L"intersectEdgesBoundsAgents", kString);
        In(L"intersectEdgesAgents", kString);
    }
    bool Run(ScriptInterpreter* interpreter) override {
        IWorld *world = Input(0)->AsWorld(), *edges = Input(3)->AsWorld();
        if (!interpreter || !interpreter->DrawContext() || !world || !edges)
            return false;
        ADrawContext& context = *interpreter->DrawContext();
        Parts parts;
        const AutoPtr<ScriptPipeRenderer> collector = new ScriptPipeRenderer;
        collector->AgentChain(Input(5)->AsString());
        // The context gets a bare pointer to the local list, so it must be taken off again before
        // this method returns.
        context.AddVoidAttachment(CollectorKey(), &parts);
        collector->Render(context, world, Input(1)->AsCamera());
        context.RemoveAttachment(CollectorKey());

        // Sorted by low x, the inner loop can stop at the first part that starts beyond this one:
        // with a part from 0 to 10, one that starts at 12 ends the search. Each pair is cut once,
        // and its lines go to the part that comes first in this order.
        std::ranges::sort(parts, {}, [](const Part& part) { return part.Box.mMin.x; });
        for (std::size_t i = 0; i < parts.size(); ++i) {
            MeshMaker lines;
            for (std::size_t j = i + 1; j < parts.size() && parts[j].Box.mMin.x <= parts[i].Box.mMax.x; ++j)
                if (Meet(parts[i].Box, parts[j].Box))
                    CutParts(parts[i], parts[j], lines);
            if (lines.Points.empty())
                continue;
            // The mesh and the node have to get the same origin, or the lines would be drawn
            // displaced.
            const double3 origin = lines.ChooseOrigin();
            AutoPtr<IntersectionEdgeNode> edge = new IntersectionEdgeNode(parts[i].Node.Get());
            edge->RenderGeometry(lines.Make(context.VirtualDevice(), kLineList, origin).Get(), origin);
            edges->Add(edge.Get());
        }
        return true;
    }
};

} // namespace

// Both classes are local to this file, so other code reaches them through the factory.
void AddIntersectionEdges(ClassFactory& factory) {
    GeometryAgent::Register(factory);
    IntersectionEdges::Register(factory);
}

} // namespace VYR::Graphics
