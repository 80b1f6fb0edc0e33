/*
 * Turns pictures and polygons into triangles. Image::Triangulate evaluates the corners of its
 * BoundedPlane and writes two triangles into the builders; the pixels stay in ImageAttribute,
 * which holds its own copy. MeshSupplement::TriangulatePolygon works apart from these: it flattens
 * a polygon into its plane and cuts off one corner after another until three are left.
 */
#include "render/device/Image.h"

#include "render/device/BufferBuilders.h"
#include "render/device/Caches.h"
#include "render/objects/ObjModel.h"

#include <cstring>

namespace VYR::Objects {

template <class T>
SBox3 BoundedPlane<T>::ModelBox() const {
    // Points depend linearly on u and v, so the four corners bound the whole plane.
    SBox3 box;
    for (T u : {mULow, mUHigh})
        for (T v : {mVLow, mVHigh})
            box.IncludePoint(double3(Evaluate(u, v)));
    return box;
}

ImageAttribute::ImageAttribute(const UString* name, int, int width, int height, int, Devices::EFormat format,
                               const void* pixels, bool, bool, bool, int rowBytes)
    : mName(name), mWidth(width), mHeight(height), mRowBytes(rowBytes), mFormat(format) {
    if (!pixels || height <= 0 || rowBytes <= 0)
        return;
    // Widened before multiplying: 50000 rows of 50000 bytes are 2.5 billion, too many for a 32-bit
    // int.
    mPixels.resize(static_cast<std::size_t>(height) * static_cast<std::size_t>(rowBytes));
    std::memcpy(mPixels.data(), pixels, mPixels.size());
    if (format == Devices::kNoFormat)
        mFormat = Devices::kRgba8;
}

template <class T>
bool Image<T>::Triangulate(Devices::VertexBufferBuilder& vertices, Devices::IndexBufferBuilder& indices,
                           std::uint32_t format, const PrimitiveContext& context) {
    if (!mSurface)
        return false;
    const BoundedPlane<T>& plane = *mSurface;
    // The normal is written only on request, and other bits of the format are ignored. The
    // AddFloats calls below have to keep this order.
    const std::uint32_t bits = kPosition | (format & kNormal) | kTexCoord1;
    vertices.SetVertexFormat(Devices::FormatCache().Acquire(bits).Get()); // the cache keeps it
    // t runs against v: the top row of pixels comes first, but v grows upward.
    const struct {
        T u, v;
        float s, t;
    } corners[] = {{plane.mULow, plane.mVLow, 0, 1},
                   {plane.mUHigh, plane.mVLow, 1, 1},
                   {plane.mUHigh, plane.mVHigh, 1, 0},
                   {plane.mULow, plane.mVHigh, 0, 0}};
    const float3 normal(plane.Normal());
    for (const auto& corner : corners) {
        // The base point is subtracted before narrowing to float, since near 10,000,000
        // neighbouring floats are 1 apart.
        const float3 p(double3(plane.Evaluate(corner.u, corner.v)) - context.basePoint);
        const float place[3] = {p.x, p.y, p.z}, up[3] = {normal.x, normal.y, normal.z}, pair[2] = {corner.s, corner.t};
        vertices.AddFloats(place, 3);
        if (bits & kNormal)
            vertices.AddFloats(up, 3);
        vertices.AddFloats(pair, 2);
    }
    // The corners run counter-clockwise seen from where uAxis x vAxis points. Equal flags reverse
    // both triangles.
    if (context.frontIsCCW == ObjModel::mFrontIsCCW) {
        indices.AddTriangle(0, 2, 1);
        indices.AddTriangle(0, 3, 2);
    } else {
        indices.AddTriangle(0, 1, 2);
        indices.AddTriangle(0, 2, 3);
    }
    return true;
}

// The member templates are defined in this source file, so other files can link only these two
// types.
template class BoundedPlane<float>;
template class BoundedPlane<double>;
template class Image<float>;
template class Image<double>;

bool MeshSupplement::TriangulatePolygon(const double3* points, int count, std::uint32_t* indices) {
    if (!points || !indices || count < 3)
        return false;
    // The sum has twice the polygon's area as its length, 2 for a unit square, and points to the
    // side from which the outline runs counter-clockwise. Points on one line give 0.
    double3 normal;
    for (int i = 0; i < count; ++i)
        normal = normal + Cross(points[i] - points[0], points[(i + 1) % count] - points[0]);
    if (Length(normal) == 0)
        return false;
    // Flat coordinates, counter-clockwise.
    normal = Normalize(normal);
    // The helper axis is never close to the normal, which keeps the cross product well away from
    // zero.
    const double3 x = Normalize(Cross(std::abs(normal.x) < 0.7 ? double3(1, 0, 0) : double3(0, 1, 0), normal));
    const double3 y = Cross(normal, x);
    std::vector<double2> flat;
    std::vector<std::uint32_t> left;
    for (int i = 0; i < count; ++i) {
        const double3 from = points[i] - points[0];
        flat.emplace_back(Dot(from, x), Dot(from, y));
        left.push_back(static_cast<std::uint32_t>(i));
    }
    const auto side = [&](std::uint32_t a, std::uint32_t b, std::uint32_t c) {
        // Twice the signed area of the triangle, positive for a left turn.
        const double2 u = flat[b] - flat[a], v = flat[c] - flat[a];
        return u.x * v.y - u.y * v.x;
    };
    // Only corners that point inwards can lie in an ear.
    std::vector<std::uint32_t> inward;
    // Built once, because cutting ears can turn an inward corner outward but not the reverse.
    for (std::uint32_t i = 0, n = static_cast<std::uint32_t>(count); i < n; ++i)
        if (side((i + n - 1) % n, i, (i + 1) % n) < 0)
            inward.push_back(i);
    std::size_t at = 0;
    for (std::size_t misses = 0; left.size() > 3;) {
        const std::size_t n = left.size();
        const std::uint32_t a = left[(at + n - 1) % n], b = left[at % n], c = left[(at + 1) % n];
        const double size = side(a, b, c);
        // A corner on a straight line has size 0 and is cut untested, so the number of triangles
        // stays count - 2.
        bool ear = size >= 0;
        for (std::size_t i = 0; ear && size > 0 && i < inward.size(); ++i) {
            const std::uint32_t p = inward[i];
            if (flat[p] == flat[a] || flat[p] == flat[b] || flat[p] == flat[c])
                continue;
            ear = !(side(a, b, p) >= 0 && side(b, c, p) >= 0 && side(c, a, p) >= 0);
        }
        if (!ear) {
            // More than n misses in a row mean that every corner left was tried. Earlier ears are
            // already written, so the output is incomplete after false.
            if (++misses > n)
                return false;
            at = (at + 1) % n;
            continue;
        }
        misses = 0;
        *indices++ = a;
        *indices++ = b;
        *indices++ = c;
        left.erase(left.begin() + static_cast<std::ptrdiff_t>(at % n));
        std::erase(inward, b);
        at = (at + 1) % left.size(); // every other corner: the triangles become no thinner than they must
    }
    // For a square the loop writes 3, 0, 1 and this adds 1, 2, 3.
    std::copy(left.begin(), left.end(), indices);
    return true;
}

} // namespace VYR::Objects
