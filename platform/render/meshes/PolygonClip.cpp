#include "render/meshes/PolygonClip.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "render/device/AVirtualDevice.h"
#include "render/device/BufferBuilders.h"
#include "render/device/Image.h"
#include "render/geometry/Matrix4.h"
#include "render/lines/StrokeMesh.h"
#include "render/meshes/MeshEdges.h"

namespace VYR::Graphics {

namespace {

double Turn(const double2& a, const double2& b, const double2& c) {
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

} // namespace

PolygonClip::PolygonClip(const std::vector<double3>& polygon, const SBox3& bound, bool invert) : mInvert(invert) {
    for (const double3& point : polygon)
        if (const double2 p(point.x, point.y); mPolygon.empty() || !(p == mPolygon.back()))
            mPolygon.push_back(p);
    if (mPolygon.size() > 1 && mPolygon.front() == mPolygon.back())
        mPolygon.pop_back();
    if (mPolygon.size() < 3)
        return;
    double area = 0, low[2] = {1e300, 1e300}, high[2] = {-1e300, -1e300};
    for (std::size_t i = 0; i < mPolygon.size(); ++i) {
        const double2 &a = mPolygon[i], &b = mPolygon[(i + 1) % mPolygon.size()];
        area += a.x * b.y - b.x * a.y;
        for (int axis = 0; axis < 2; ++axis) {
            low[axis] = std::min(low[axis], a[axis]);
            high[axis] = std::max(high[axis], a[axis]);
        }
    }
    if (area < 0)
        std::reverse(mPolygon.begin(), mPolygon.end());

    std::vector<double2> ring = mPolygon;
    if (invert) {
        // The area around: a wide rectangle that a cut joins with the polygon.
        if (bound.IsBounded()) {
            low[0] = std::min(low[0], bound.mMin.x), low[1] = std::min(low[1], bound.mMin.y);
            high[0] = std::max(high[0], bound.mMax.x), high[1] = std::max(high[1], bound.mMax.y);
        }
        const double more = 10 * std::max(high[0] - low[0], high[1] - low[1]) + 1;
        const auto right =
            static_cast<std::size_t>(std::max_element(mPolygon.begin(), mPolygon.end(),
                                                      [](const double2& a, const double2& b) { return a.x < b.x; }) -
                                     mPolygon.begin());
        const double2 join = mPolygon[right];
        ring = {{high[0] + more, join.y},       {high[0] + more, high[1] + more}, {low[0] - more, high[1] + more},
                {low[0] - more, low[1] - more}, {high[0] + more, low[1] - more},  {high[0] + more, join.y}};
        for (std::size_t i = 0; i <= mPolygon.size(); ++i)
            ring.push_back(mPolygon[(right + mPolygon.size() - i) % mPolygon.size()]);
    }
    std::vector<double3> flat;
    for (const double2& p : ring)
        flat.emplace_back(p.x - low[0], p.y - low[1], 0);
    std::vector<std::uint32_t> indices((flat.size() - 2) * 3);
    if (!MeshSupplement::TriangulatePolygon(flat.data(), static_cast<int>(flat.size()), indices.data()))
        return;
    for (std::size_t i = 0; i + 2 < indices.size(); i += 3) {
        double2 a = ring[indices[i]], b = ring[indices[i + 1]], c = ring[indices[i + 2]];
        const double turn = Turn(a, b, c);
        if (turn == 0)
            continue;
        if (turn < 0)
            std::swap(b, c);
        mTriangles.insert(mTriangles.end(), {a, b, c});
    }
}

bool PolygonClip::Inside(double x, double y) const {
    bool inside = false;
    for (std::size_t i = 0, j = mPolygon.size() - 1; i < mPolygon.size(); j = i++) {
        const double2 &a = mPolygon[i], &b = mPolygon[j];
        if ((a.y > y) != (b.y > y) && x < (b.x - a.x) * (y - a.y) / (b.y - a.y) + a.x)
            inside = !inside;
    }
    return inside != mInvert;
}

/// 1: the whole box is kept, -1: nothing of it, 0: the border runs through it.
int PolygonClip::Compare(const SBox3& box) const {
    if (!box.IsBounded())
        return 0;
    for (std::size_t i = 0, j = mPolygon.size() - 1; i < mPolygon.size(); j = i++) {
        // Does this side of the polygon touch the box?
        double from = 0, to = 1;
        const double2 &a = mPolygon[j], d = mPolygon[i] - a;
        const double low[2] = {box.mMin.x, box.mMin.y}, high[2] = {box.mMax.x, box.mMax.y};
        for (int axis = 0; axis < 2 && from <= to; ++axis) {
            if (d[axis] == 0) {
                if (a[axis] < low[axis] || a[axis] > high[axis])
                    from = 2;
                continue;
            }
            double t0 = (low[axis] - a[axis]) / d[axis], t1 = (high[axis] - a[axis]) / d[axis];
            if (t0 > t1)
                std::swap(t0, t1);
            from = std::max(from, t0);
            to = std::min(to, t1);
        }
        if (from <= to)
            return 0;
    }
    return Inside(box.mMin.x, box.mMin.y) ? 1 : -1;
}

/// Builds the vertices of the cut mesh: those at cuts lie between old ones.
struct PolygonClip::Cutter {
    struct Vertex {
        double2 Place;
        std::vector<std::uint32_t> Words;
    };
    const AVertexFormat& Format;
    const std::uint32_t* Data;
    const Matrix4<double>& World;
    std::vector<float> Out;

    Vertex Read(std::uint32_t index) const {
        const std::uint32_t size = Format.VertexSize();
        Vertex vertex{
            {}, std::vector<std::uint32_t>(Data + std::size_t(index) * size, Data + std::size_t(index + 1) * size)};
        float xyz[3];
        std::memcpy(xyz, &vertex.Words[Format.Field(0)->Offset], sizeof xyz);
        const double3 place = World.TransformPoint({xyz[0], xyz[1], xyz[2]});
        vertex.Place = {place.x, place.y};
        return vertex;
    }
    Vertex Between(const Vertex& a, const Vertex& b, double t) const {
        Vertex vertex = t < 0.5 ? a : b;
        vertex.Place = a.Place + (b.Place - a.Place) * t;
        for (const VertexField& field : Format.Fields())
            for (std::uint32_t w = 0; field.Type <= 3 && field.Usage != 0x202 && w <= field.Type; ++w) {
                float from, to;
                std::memcpy(&from, &a.Words[field.Offset + w], 4);
                std::memcpy(&to, &b.Words[field.Offset + w], 4);
                const auto value = static_cast<float>(from + (to - from) * t);
                std::memcpy(&vertex.Words[field.Offset + w], &value, 4);
            }
        return vertex;
    }
    /// Some OpenGL draws nothing of a mesh that has faces without area.
    bool HasArea(const Vertex& a, const Vertex& b, const Vertex& c) const {
        if (Format.Field(kStrokeUsage))
            return true; // the device spreads wide lines
        const auto place = [&](const Vertex& vertex) {
            float xyz[3];
            std::memcpy(xyz, &vertex.Words[Format.Field(0)->Offset], sizeof xyz);
            return double3(xyz[0], xyz[1], xyz[2]);
        };
        const double3 u = place(b) - place(a), v = place(c) - place(a), w = v - u;
        return Length(Cross(u, v)) > 1e-7 * std::max({Dot(u, u), Dot(v, v), Dot(w, w)});
    }
    void Write(const Vertex& vertex) {
        const std::size_t at = Out.size();
        Out.resize(at + vertex.Words.size());
        std::memcpy(&Out[at], vertex.Words.data(), vertex.Words.size() * 4);
    }
};

const UString* CutFrom::Key() {
    static const UString* const key = Intern(L"CutFrom");
    return key;
}
CutFrom* CutFrom::Of(IRenderGeom* geometry) {
    auto* mesh = dynamic_cast<SimpleMesh*>(geometry);
    return mesh ? static_cast<CutFrom*>(mesh->RefCountedAttachment(Key())) : nullptr;
}

AutoPtr<IRenderGeom> PolygonClip::Cut(IRenderGeom* geometry, const Matrix4<double>& world, AVirtualDevice* device) {
    auto* mesh = dynamic_cast<SimpleMesh*>(geometry);
    if (!mesh || mPolygon.size() < 3)
        return geometry;
    if (mesh->ModelBox()) {
        SBox3 box(mesh->ModelBox());
        box.TransformAndRebox(world);
        if (const int whole = Compare(box))
            return whole > 0 ? geometry : nullptr;
    }
    AVertexBuffer* vertices = mesh->VertexBuffer();
    AIndexBuffer* indices = mesh->IndexBuffer();
    const AVertexFormat* format = vertices ? vertices->VertexFormat() : nullptr;
    const VertexField* position = format ? format->Field(0) : nullptr;
    const void* data = vertices && vertices->SubBufferCount() == 1 ? vertices->MapRead() : nullptr;
    if (!data || !position || position->Type != 2)
        return geometry;
    Cutter cutter{*format, static_cast<const std::uint32_t*>(data), world, {}};
    using Vertex = Cutter::Vertex;
    const std::uint32_t count = indices ? indices->IndexCount() : vertices->VertexCount();
    const auto vertex = [&](std::uint32_t element) {
        const std::uint32_t index = indices ? indices->At(element) : element;
        return cutter.Read(std::min(index, vertices->VertexCount() - 1));
    };

    std::vector<std::uint32_t> originals; // of each piece
    std::uint32_t type = kPointList;
    const int source = mesh->PrimitiveType();
    if (vertices->VertexCount() == 0)
        return geometry;
    if (source == int(kPointList)) {
        for (std::uint32_t i = 0; i < count; ++i)
            if (const Vertex point = vertex(i); Inside(point.Place.x, point.Place.y)) {
                cutter.Write(point);
                originals.push_back(mesh->Original(indices ? indices->At(i) : i));
            }
    } else if (source <= int(kLineStrip)) {
        type = kLineList;
        const std::uint32_t step = source == int(kLineList) ? 2 : 1;
        for (std::uint32_t i = 0; i + 1 < count; i += step) {
            const Vertex a = vertex(i), b = vertex(i + 1);
            std::vector<double> cuts{0, 1};
            for (std::size_t k = 0, j = mPolygon.size() - 1; k < mPolygon.size(); j = k++) {
                const double ta = Turn(mPolygon[j], mPolygon[k], a.Place), tb = Turn(mPolygon[j], mPolygon[k], b.Place);
                if ((ta > 0) != (tb > 0))
                    cuts.push_back(ta / (ta - tb));
            }
            std::sort(cuts.begin(), cuts.end());
            for (std::size_t k = 1; k < cuts.size(); ++k) {
                const double2 middle = a.Place + (b.Place - a.Place) * ((cuts[k - 1] + cuts[k]) / 2);
                if (cuts[k] <= cuts[k - 1] || !Inside(middle.x, middle.y))
                    continue;
                cutter.Write(cutter.Between(a, b, cuts[k - 1]));
                cutter.Write(cutter.Between(a, b, cuts[k]));
                originals.push_back(mesh->Original(i / step));
            }
        }
    } else {
        type = kTriangleList;
        const bool strip = source == int(kTriangleStrip);
        for (std::uint32_t i = 0; i + 2 < count; i += strip ? 1 : 3) {
            const bool odd = strip && i % 2;
            const Vertex corners[3] = {vertex(i), vertex(i + (odd ? 2 : 1)), vertex(i + (odd ? 1 : 2))};
            for (std::size_t t = 0; t + 2 < mTriangles.size(); t += 3) {
                std::vector<Vertex> left(corners, corners + 3);
                for (int side = 0; side < 3 && !left.empty(); ++side) {
                    const double2 &from = mTriangles[t + side], &to = mTriangles[t + (side + 1) % 3];
                    std::vector<Vertex> kept;
                    for (std::size_t k = 0; k < left.size(); ++k) {
                        const Vertex &a = left[k], &b = left[(k + 1) % left.size()];
                        const double ta = Turn(from, to, a.Place), tb = Turn(from, to, b.Place);
                        if (ta >= 0)
                            kept.push_back(a);
                        if ((ta > 0 && tb < 0) || (ta < 0 && tb > 0))
                            kept.push_back(cutter.Between(a, b, ta / (ta - tb)));
                    }
                    left = std::move(kept);
                }
                for (std::size_t k = 2; k < left.size(); ++k) {
                    if (!cutter.HasArea(left[0], left[k - 1], left[k]))
                        continue;
                    for (const Vertex* corner : {&left[0], &left[k - 1], &left[k]})
                        cutter.Write(*corner);
                    originals.push_back(mesh->Original(strip ? i : i / 3));
                }
            }
        }
    }
    if (cutter.Out.empty())
        return nullptr;
    VertexBufferBuilder builder(0, vertices->VertexFormat());
    builder.AddFloats(cutter.Out.data(), static_cast<std::uint32_t>(cutter.Out.size()));
    AutoPtr<AVertexBuffer> buffer = builder.ToVertexBuffer(device);
    if (!buffer)
        return nullptr;
    AutoPtr<SimpleMesh> left = new SimpleMesh(type, buffer.Get(), nullptr, mesh->ModelBox());
    left->PiecesOf(std::move(originals));
    left->IsOneShape(mesh->IsOneShape());
    EdgeTriangles::Share(*mesh, *left);
    if (mesh->PickedAs())
        left->PickedAs(Cut(mesh->PickedAs(), world, device).Get());
    if (type == kTriangleList)
        left->SetRefCountedAttachment(CutFrom::Key(), AutoPtr<CutFrom>(new CutFrom{mesh, this, world}).Get());
    return left.Get();
}

} // namespace VYR::Graphics
