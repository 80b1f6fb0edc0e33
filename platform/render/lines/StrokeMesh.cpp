/*
 * Builds triangle meshes in which the corners of a wide line sit on the line itself and carry
 * their distance from it in pixels, and reads such meshes back. MakeStrokeMesh walks the contours
 * and has Strokes add segments, caps and joins, while MakeTexturedStrokes makes plain bands with
 * picture coordinates. WidthOfStrokes and LinesOfStrokes find width and course again from the same
 * vertex layout, so format, writers and readers must change together. The widest stroke so far is
 * one atomic value that the whole process shares.
 */
#include "render/lines/StrokeMesh.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <numbers>

#include "render/device/BufferBuilders.h"
#include "render/device/VertexFormat.h"
#include "render/meshes/MeshMaker.h"
#include "render/meshes/MeshReader.h"

namespace VYR::Graphics {

namespace {

/// A vertex: place on the line, direction of the line there, and how far to go across and along it in pixels.
std::atomic<float> widest = 0;

// Eight floats in a row: the place at 0 to 2, direction and pixels across as one field at 3 to 6,
// pixels along at 7. The order must match the words in Corner, and the readers below take the
// pixels across at that field's offset plus 3.
AVertexFormat* StrokeFormat() {
    static const AutoPtr<Devices::VertexFormat> format = [] {
        AutoPtr<Devices::VertexFormat> made = new Devices::VertexFormat;
        made->AddField({2, 0, 0, 0});
        made->AddField({3, kStrokeUsage, 3, 0});
        made->AddField({0, kStrokeAlongUsage, 7, 0});
        return made;
    }();
    return format.Get();
}

class Strokes {
public:
    static constexpr std::uint32_t kWords = 8; ///< of a vertex

    // A stroke reaches from mRight to mHalf across its line. Astride the line that is -half to
    // half; with a value for `beside` it starts there instead and doesn't count as whole, which
    // changes its discs and caps.
    Strokes(float half, std::optional<float> beside, std::uint32_t vertices)
        : mHalf(half), mRight(beside.value_or(-half)), mIsWhole(!beside), mVertices(vertices * kWords, StrokeFormat()) {
    }

    void Corner(const float3& place, const float3& direction, float across, float along) {
        const float words[kWords] = {place.x, place.y, place.z, direction.x, direction.y, direction.z, across, along};
        mVertices.AddFloats(words, kWords);
    }
    // Two triangles, a-b-b and a-b-a, that have no area until they are spread. atA and atB
    // lengthen the ends outwards, hence the minus at a. LinesOfStrokes needs the first corner at
    // one end and one of the next two at the other.
    void Segment(const float3& a, const float3& b, const float3& direction, float atA, float atB) {
        Corner(a, direction, mRight, -atA);
        Corner(b, direction, mRight, atB);
        Corner(b, direction, mHalf, atB);
        Corner(a, direction, mRight, -atA);
        Corner(b, direction, mHalf, atB);
        Corner(a, direction, mHalf, -atA);
    }
    /// A regular figure about a point; four sides make a diamond. Of a stroke beside its line it is half of one, a
    /// pixel away from where another line may go on.
    void Disc(const float3& place, const float3& direction, int sides) {
        // Beside a line only the first half turn is made, where the sine isn't negative, and
        // nothing comes closer than 1 pixel. With half 3 and 10 sides the first rim corner moves
        // from 0 to 1 across, while the second stays at 1.76.
        const float least = mIsWhole ? 0 : 1;
        for (int i = 0; i < (mIsWhole ? sides : sides / 2); ++i) {
            Corner(place, direction, least, 0);
            for (int k : {i, i + 1}) {
                const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(k) / static_cast<float>(sides);
                const float across = mHalf * std::sin(angle);
                Corner(place, direction, mIsWhole ? across : std::max(across, least), mHalf * std::cos(angle));
            }
        }
    }
    /// The half of such a figure that lies beyond the line's end.
    void Cap(const float3& place, const float3& direction, int sides, bool isStart) {
        if (!mIsWhole)
            return Disc(place, direction, sides);
        // Corner 0 lies at -half across and corner sides / 2 at half, both level with the line's
        // end; those between bulge outwards. The fan from corner 0 thus has sides / 2 - 1
        // triangles: 2 for 6 sides, 1 for a diamond.
        const auto corner = [&](int k) {
            const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(k) / static_cast<float>(sides);
            Corner(place, direction, -mHalf * std::cos(angle), (isStart ? -mHalf : mHalf) * std::sin(angle));
        };
        for (int i = 1; i < sides / 2; ++i) {
            corner(0);
            corner(i);
            corner(i + 1);
        }
    }
    /// Fills the gap outside a corner; with a miter the outlines go on until they meet.
    void Corner(const float3& place, const float3& before, const float3& after, bool miter) {
        // The outlines meet at half times the tangent of half the turn: for a right angle and half
        // 4 that is 4 pixels further on. The clamp keeps rounding errors out of acos. Without a
        // miter the tip is 0, so the first triangle collapses and the second alone makes the
        // bevel.
        const float tip = miter ? mHalf * std::tan(std::acos(std::clamp(Dot(before, after), 0.0f, 1.0f)) / 2) : 0;
        // Both sides are filled, as nothing here finds out which of them is the outer one.
        for (const float side : {mRight, mHalf}) {
            Corner(place, before, 0, 0);
            Corner(place, before, side, tip);
            Corner(place, before, side, 0);
            Corner(place, before, 0, 0);
            Corner(place, before, side, tip);
            Corner(place, after, side, 0);
        }
    }
    VertexBufferBuilder& Vertices() { return mVertices; }

private:
    float mHalf, mRight;
    bool mIsWhole;
    VertexBufferBuilder mVertices;
};

} // namespace

float WidthOfStrokes(const SimpleMesh& mesh) {
    AVertexBuffer* vertices = mesh.VertexBuffer();
    const AVertexFormat* format = vertices ? vertices->VertexFormat() : nullptr;
    const auto* across = format ? format->Field(kStrokeUsage) : nullptr;
    const auto* words = across ? static_cast<const float*>(vertices->MapRead()) : nullptr;
    if (!words || format->Field(kStrokeAcrossUsage))
        return 0;
    float half = 0; // the first triangle is that of a segment, or of a dot
    for (std::uint32_t i = 0; i < std::min(vertices->VertexCount(), 3u); ++i)
        half = std::max(half, std::abs(words[i * vertices->VertexSize() + across->Offset + 3]));
    return 2 * half;
}

float WidestStroke() { return widest; }

AutoPtr<SimpleMesh> MakeStrokeMesh(AVirtualDevice* device, const LineBuffer& lines, const LineStroke& stroke) {
    const auto half = static_cast<float>(stroke.LineWeight() / 2);
    // Raises the shared maximum without a lock. A failed exchange loads the current value into
    // `before`, so the loop ends as soon as another thread has stored something at least as wide,
    // and a smaller width can't replace a larger one.
    for (float before = widest; before < 2 * half && !widest.compare_exchange_weak(before, 2 * half);) {
    }
    const int round = half < 2 ? 6 : half < 6 ? 10 : 18;
    std::uint32_t segments = 0;
    for (int c = 0; c <= lines.CurrentContour(); ++c)
        segments += static_cast<std::uint32_t>(lines.Contour(c).size());
    // Dashes come in great numbers, and each has two caps.
    Strokes strokes(half, stroke.Beside(), segments * 6 + segments * 3 * static_cast<std::uint32_t>(round / 2 - 1));
    float box[6] = {};
    bool first = true;
    std::vector<float3> points;
    for (int c = 0; c <= lines.CurrentContour(); ++c) {
        points.clear();
        // Points are compared after rounding to float, since different doubles may become the same
        // float, and a segment between equal points would have no direction to normalize.
        for (const double3& point : lines.Contour(c))
            if (const float3 p(point); points.empty() || !(p == points.back()))
                points.push_back(p);
        if (points.empty())
            continue;
        for (const float3& p : points)
            for (int axis = 0; axis < 3; ++axis) {
                box[axis] = first ? p[axis] : std::min(box[axis], p[axis]);
                box[axis + 3] = first ? p[axis] : std::max(box[axis + 3], p[axis]);
                // Stays true for the x and y of the very first point and turns false at its z, so
                // that this point sets all six numbers of the box and later ones only widen it.
                first = first && axis < 2;
            }
        if (points.size() == 1) {
            strokes.Disc(points[0], {1, 0, 0}, round);
            continue;
        }
        // Closed lines get a join where they began instead of two caps. With two points the same
        // segment would have to return to itself, so at least three are needed.
        const bool closed = points.size() > 2 && points.front() == points.back();
        for (std::size_t i = 0; i + 1 < points.size(); ++i) {
            const float3 direction = Normalize(points[i + 1] - points[i]);
            const bool opens = i == 0 && !closed, ends = i + 2 == points.size() && !closed;
            // Cap 3 has no triangles of its own: the segment itself goes on by half the width.
            // Caps 1 and 2 are a round half figure and half a diamond, and other values end the
            // line flat.
            const float square = stroke.Cap() == 3 ? half : 0;
            strokes.Segment(points[i], points[i + 1], direction, opens ? square : 0, ends ? square : 0);
            const int capSides = stroke.Cap() == 1 ? round : stroke.Cap() == 2 ? 4 : 0;
            if (opens && capSides)
                strokes.Cap(points[i], direction, capSides, true);
            if (ends) {
                if (capSides)
                    strokes.Cap(points[i + 1], direction, capSides, false);
                continue;
            }
            if (half <= 0.75f)
                continue;
            // Past the last segment of a closed line comes point 1, because point 0 is the same as
            // the last one.
            const std::size_t next = i + 2 < points.size() ? i + 2 : 1;
            // Miters are made for turns up to a right angle, with a little room for rounding. A
            // sharper corner with join 3 falls through to the round disc below.
            const float3 after = Normalize(points[next] - points[i + 1]);
            // On sharp corners the inner side would stick out.
            const bool miter = stroke.Join() == 3 && Dot(direction, after) > -1e-4f;
            if (miter || stroke.Join() == 1)
                strokes.Corner(points[i + 1], direction, after, miter);
            else
                strokes.Disc(points[i + 1], direction, stroke.Join() == 4 ? 4 : round);
        }
    }
    if (strokes.Vertices().VertexCount() == 0)
        return nullptr;
    AutoPtr<AVertexBuffer> vertices = strokes.Vertices().ToVertexBuffer(device);
    return vertices ? new SimpleMesh(kTriangleList, vertices.Get(), nullptr, box) : nullptr;
}

AutoPtr<SimpleMesh> MakeTexturedStrokes(AVirtualDevice* device, const LineBuffer& lines, double width,
                                        double pictureLength, const std::function<double(const double3&)>& pixels) {
    static const AutoPtr<Devices::VertexFormat> format = [] {
        AutoPtr<Devices::VertexFormat> made = new Devices::VertexFormat;
        for (const Devices::VertexField& field : StrokeFormat()->Fields())
            made->AddField(field);
        made->AddField({1, 2, Strokes::kWords, 0});
        return made;
    }();
    VertexBufferBuilder vertices(0, format.Get());
    const auto half = static_cast<float>(width / 2);
    float box[6] = {};
    for (int c = 0; c <= lines.CurrentContour(); ++c) {
        double along = 0; // in pictures
        for (std::size_t i = 1; i < lines.Contour(c).size(); ++i) {
            const double3 &from = lines.Contour(c)[i - 1], &to = lines.Contour(c)[i];
            // Place along the band counted in pictures, not pixels. With width 8 and a picture 4
            // widths long a picture takes 32 pixels, so a segment of 48 moves on by 1.5. It starts
            // at 0 for each contour and runs on over corners.
            const double next = along + pixels(to - from) / (width * pictureLength);
            const float3 a(from), b(to), way = Normalize(b - a);
            const auto corner = [&](const float3& p, double place, float side) {
                for (int axis = 0; axis < 3; ++axis) {
                    // The vertex count grows only after the loop over the axes, so the first
                    // corner sets the box on all three of them.
                    const bool first = vertices.VertexCount() == 0;
                    box[axis] = first ? p[axis] : std::min(box[axis], p[axis]);
                    box[axis + 3] = first ? p[axis] : std::max(box[axis + 3], p[axis]);
                }
                // The eight words of a stroke, then the picture coordinates: the place along the
                // line, and 0 at side 1 to 1 at side -1.
                const float words[] = {
                    p.x, p.y, p.z, way.x, way.y, way.z, half * side, 0, static_cast<float>(place), (1 - side) / 2};
                vertices.AddFloats(words, Strokes::kWords + 2);
            };
            corner(a, along, -1);
            corner(b, next, -1);
            corner(b, next, 1);
            corner(a, along, -1);
            corner(b, next, 1);
            corner(a, along, 1);
            along = next;
        }
    }
    const AutoPtr<AVertexBuffer> made = vertices.VertexCount() ? vertices.ToVertexBuffer(device) : nullptr;
    return made ? new SimpleMesh(kTriangleList, made.Get(), nullptr, box) : nullptr;
}

AutoPtr<SimpleMesh> LinesOfStrokes(const SimpleMesh& mesh, double& width) {
    AVertexBuffer* vertices = mesh.VertexBuffer();
    const AVertexFormat* format = vertices ? vertices->VertexFormat() : nullptr;
    const auto* across = format ? format->Field(kStrokeUsage) : nullptr;
    const auto* words = across ? static_cast<const float*>(vertices->MapRead()) : nullptr;
    if (!words || format->Field(kStrokeAcrossUsage))
        return nullptr;
    const MeshReader reader(vertices, mesh.IndexBuffer());
    const std::uint32_t stride = vertices->VertexSize();
    MeshMaker lines;
    float half = 0;
    reader.Triangles(mesh.PrimitiveType(), [&](std::uint32_t, std::uint32_t a, std::uint32_t b, std::uint32_t c) {
        for (const std::uint32_t vertex : {a, b, c})
            half = std::max(half, std::abs(words[vertex * stride + across->Offset + 3]));
        // Every segment is a pair of triangles without area, also where a polygon has cut them. Caps and joins lie in
        // one place.
        const float3 from = reader.Position(a), second = reader.Position(b);
        const double3 start(from), end(second == from ? reader.Position(c) : second);
        const std::size_t count = lines.Points.size();
        // Both triangles of a segment yield the same line, so one that equals the pair added last,
        // either way round, is left out. Points come in pairs, which makes `count - 2` valid once
        // there is anything.
        const auto isLast = [&](const double3& p, const double3& q) {
            return count > 0 && lines.Points[count - 2] == p && lines.Points[count - 1] == q;
        };
        if (!(start == end) && !isLast(start, end) && !isLast(end, start))
            lines.Points.insert(lines.Points.end(), {start, end});
        return true;
    });
    width = 2.0 * static_cast<double>(half);
    return lines.Make(nullptr, kLineList, double3());
}

} // namespace VYR::Graphics
