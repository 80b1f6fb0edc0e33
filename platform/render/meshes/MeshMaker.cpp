/*
 * Turns lists of double-precision points into the float buffers of a mesh. A caller fills the
 * lists, may give flat faces to indexed triangles, picks an origin and then has the mesh made.
 * Points are stored relative to that origin, so whoever places the mesh has to add it again. The
 * lists are only read while a mesh is made, so they can serve for another one.
 */
#include "render/meshes/MeshMaker.h"

#include "render/device/AVirtualDevice.h"
#include "render/device/BufferBuilders.h"
#include "render/device/Caches.h"

namespace VYR::Graphics {

AutoPtr<AVertexFormat> FormatOf(AVirtualDevice* device, std::uint32_t bits) {
    static FormatCache deviceless;
    return (device ? device->Caches()->Formats() : &deviceless)->Acquire(bits);
}

double3 MeshMaker::ChooseOrigin() const {
    SBox3 box;
    for (const double3& point : Points)
        box.IncludePoint(point);
    return box.IsEmpty() ? double3() : (box.mMin + box.mMax) * 0.5;
}

// Needs a normal for each indexed point: that of a triangle's first corner tells to which side the
// new plane normal points. Only normals are turned, the winding stays. The new lists have no
// texture pairs and share no points, so two triangles with four points between them get six.
void MeshMaker::Facet() {
    MeshMaker facets;
    for (std::size_t i = 0; i + 2 < Indices.size(); i += 3) {
        const double3 &a = Points[Indices[i]], &b = Points[Indices[i + 1]], &c = Points[Indices[i + 2]];
        const double3 normal = Cross(b - a, c - a);
        const double side = Dot(normal, double3(Normals[Indices[i]]));
        for (std::size_t corner = i; corner < i + 3; ++corner) {
            facets.Indices.push_back(static_cast<std::uint32_t>(corner));
            facets.Points.push_back(Points[Indices[corner]]);
            facets.Normals.emplace_back(Normalize(side < 0 ? normal * -1.0 : normal));
        }
    }
    *this = std::move(facets);
}

// Sums signed pyramids from the origin to each triangle. With the origin at 0, the face (1,0,0),
// (0,1,0), (0,0,1) adds 1 and three faces through the origin add 0, which gives 1/6.
double MeshMaker::Volume(const double3& origin) const {
    double sum = 0;
    for (std::size_t i = 0; i + 2 < Indices.size(); i += 3) {
        const double3 a = Points[Indices[i]] - origin, b = Points[Indices[i + 1]] - origin;
        sum += Dot(Cross(a, b), Points[Indices[i + 2]] - origin);
    }
    return sum / 6;
}

AutoPtr<SimpleMesh> MeshMaker::Make(AVirtualDevice* device, std::uint32_t primitiveType, const double3& origin) const {
    if (Points.empty())
        return nullptr;
    // A list whose length differs from that of the points is left out of the format as a whole, so
    // no vertex lacks a field.
    const bool normals = Normals.size() == Points.size(), pairs = TexturePairs.size() == Points.size();
    std::vector<float> words;
    words.reserve(Points.size() * (3 + (normals ? 3 : 0) + (pairs ? 2 : 0)));
    float box[6] = {};
    for (std::size_t i = 0; i < Points.size(); ++i) {
        const float3 p(Points[i] - origin);
        for (int axis = 0; axis < 3; ++axis) {
            box[axis] = i ? std::min(box[axis], p[axis]) : p[axis];
            box[axis + 3] = i ? std::max(box[axis + 3], p[axis]) : p[axis];
        }
        words.insert(words.end(), {p.x, p.y, p.z});
        if (normals)
            words.insert(words.end(), {Normals[i].x, Normals[i].y, Normals[i].z});
        if (pairs)
            words.insert(words.end(), {TexturePairs[i].x, TexturePairs[i].y});
    }
    VertexBufferBuilder vertices(
        0, FormatOf(device, kPosition | (normals ? kNormal : 0u) | (pairs ? kTexCoord1 : 0u)).Get());
    vertices.AddFloats(words.data(), static_cast<std::uint32_t>(words.size()));
    AutoPtr<AVertexBuffer> vertexBuffer = vertices.ToVertexBuffer(device);
    if (!vertexBuffer)
        return nullptr;
    AutoPtr<AIndexBuffer> indexBuffer;
    if (!Indices.empty()) {
        IndexBufferBuilder indices(static_cast<std::uint32_t>(Indices.size()));
        for (std::uint32_t index : Indices)
            indices.Add(index);
        indexBuffer = indices.ToIndexBuffer(device, false);
        if (!indexBuffer)
            return nullptr;
    }
    return new SimpleMesh(primitiveType, vertexBuffer.Get(), indexBuffer.Get(), box);
}

} // namespace VYR::Graphics
