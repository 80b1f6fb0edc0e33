/*
 * Turns the lines of a render item into polylines on the processor, and polylines into a mesh to
 * be drawn. WrapLine pairs an item with a pen; the wrapper reads the lines when they are first
 * asked for, from the item or from a coarser mesh, where they may be joined and are kept for all
 * who use that mesh. MakeLineMesh writes colours, pens and planes as vertex fields, in the form
 * that GenerateLineBuffer reads. Apart from that, the widths of living pens are counted under a
 * lock, while the widest is read without it.
 */
#include "render/lines/LineBuffer.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <map>
#include <mutex>
#include <numeric>
#include <tuple>

#include "render/device/AVirtualDevice.h"
#include "render/device/BufferBuilders.h"
#include "render/device/Caches.h"
#include "render/device/IRenderEffect.h"
#include "render/geometry/Matrix4.h"
#include "render/lines/WideLines.h"
#include "render/meshes/MeshEdges.h"
#include "render/meshes/MeshMaker.h"
#include "render/meshes/MeshReader.h"
#include "render/meshes/SimpleMesh.h"

namespace VYR::Graphics {

namespace {

/// All pens wider than a pixel, by their widths.
struct WidePens {
    std::mutex lock;
    // Living pens of each width. The map is sorted, so its last key is the widest.
    std::map<float, int> counts;
    std::atomic<float> widest = 1;
};
WidePens& widePens() {
    static auto& pens = *new WidePens; // some pens live until the end
    return pens;
}

constexpr std::uint32_t kColourUsage = 7, kColourWord = 4; // of vertex fields

/// Points are dots of lines: as wide as these are.
bool IsOfLines(int type) { return type == int(kPointList) || type == int(kLineList) || type == int(kLineStrip); }

void CopyTo(float sides[6], const SBox3& box) {
    for (int axis = 0; axis < 3; ++axis) {
        sides[axis] = static_cast<float>(box.mMin[axis]);
        sides[axis + 3] = static_cast<float>(box.mMax[axis]);
    }
}

} // namespace

PenWidth& PenWidth::operator=(const PenWidth& other) {
    // Count works on mPixels, so the old width has to be signed off before the new one is stored.
    // Equal widths need no lock.
    if (mPixels != other.mPixels) {
        Count(-1);
        mPixels = other.mPixels;
        Count(1);
    }
    return *this;
}

void PenWidth::Count(int step) const {
    // Written so that NaN leaves here too. Thin pens are counted neither on birth nor on death,
    // which keeps the sums even.
    if (!(mPixels > 1))
        return;
    WidePens& pens = widePens();
    const std::scoped_lock lock(pens.lock);
    const auto width = pens.counts.try_emplace(static_cast<float>(mPixels)).first;
    if ((width->second += step) == 0)
        pens.counts.erase(width);
    // With pens of 3, 3 and 5 pixels this is 5; when the 5 goes it is 3, and 1 after both others.
    pens.widest = pens.counts.empty() ? 1 : pens.counts.rbegin()->first;
}

float PenWidth::Widest() { return widePens().widest; }

LineBufferWrapper::LineBufferWrapper(StylizedLineItem<float>* item, LineStroke* stroke)
    : mStroke(stroke), mEffect(item->EffectInst()), mItem(item) {}
LineBufferWrapper::LineBufferWrapper(const LineBufferWrapper&) = default;
LineBufferWrapper::~LineBufferWrapper() = default;

void LineBufferWrapper::EffectInst(EffectInstance* effect) { mEffect = effect; }
SharedMatrix* LineBufferWrapper::WorldMatrix() const { return mItem->WorldMatrix(); }
Devices::IRenderItem* LineBufferWrapper::RenderItem() const { return mItem.Get(); }

template <class T>
StylizedLineItem<T>::StylizedLineItem(Devices::RenderItem* item, LineConnectivity*) {
    if (item)
        Copy(*item);
}

template <class T>
AutoPtr<LineBuffer> StylizedLineItem<T>::GenerateLineBuffer() {
    auto* mesh = dynamic_cast<IConsolidateableGeom*>(RenderGeometry());
    const int type = mesh ? mesh->PrimitiveType() : 0;
    if (!IsOfLines(type))
        return nullptr;
    const MeshReader reader(mesh->VertexBuffer(), mesh->IndexBuffer());
    if (!reader)
        return nullptr;
    AutoPtr<LineBuffer> lines = new LineBuffer;
    const AVertexFormat* format = mesh->VertexBuffer()->SubBuffer(0)->VertexFormat();
    const VertexField* colour = format && format->Field(0) ? format->Field(kColourUsage) : nullptr;
    const VertexField* pen = format ? format->Field(kPenUsage) : nullptr;
    auto* simple = dynamic_cast<SimpleMesh*>(mesh);
    // Plane numbers mean something only beside the mesh's list of planes; without it each vertex
    // answers 0, no plane.
    const VertexField* plane = format && simple && simple->PlanesOfParts() ? format->Field(kPlaneUsage) : nullptr;
    // Pens and planes are stored as floats in the vertex: the word 0x40400000 is 3.0f and gives
    // number 3. Colours are taken as raw bits instead.
    const auto numberOf = [&](const VertexField* field, std::uint32_t vertex) {
        return field ? static_cast<std::uint32_t>(std::bit_cast<float>(reader.Words(vertex)[field->Offset])) : 0;
    };
    if (simple)
        lines->Planes(simple->PlanesOfParts());
    // Pen, plane and colour come before the point, because MoveTo copies pen and plane into the
    // contour it opens. At a LineTo a new pen or plane reaches only later contours, a colour the
    // point itself.
    const auto add = [&](std::uint32_t vertex, bool isFirst) {
        if (pen)
            lines->Pen(numberOf(pen, vertex));
        lines->Plane(numberOf(plane, vertex));
        if (colour && colour->Type == kColourWord)
            lines->Colour(reader.Words(vertex)[colour->Offset]);
        const double3 place(reader.Position(vertex));
        isFirst ? lines->MoveTo(place) : lines->LineTo(place);
    };
    if (type == int(kPointList)) {
        for (std::uint32_t i = 0; i < reader.ElementCount(); ++i)
            if (const std::uint32_t vertex = reader.Vertex(i); vertex < reader.VertexCount())
                add(vertex, true);
        return lines->CurrentContour() < 0 ? nullptr : lines;
    }
    // Lines of several things may meet and don't go on from one to the next.
    const std::vector<SimpleMesh::Item> none, &items = simple ? simple->Items() : none;
    std::uint32_t last = ~0u, thing = 0;
    const bool mayCoverOnce = simple && (simple->TypeWord() & kCoversOnce);
    const auto begin = [&](std::uint32_t number) {
        lines->Thing(number, mayCoverOnce && (items.empty() || items[number].coversOnce));
    };
    begin(0);
    reader.Segments(type, [&](std::uint32_t number, std::uint32_t a, std::uint32_t b) {
        // Goes past things without segments: with firsts 0, 5 and 5, segment 5 lands in thing 2.
        // Resetting last makes the new thing open its own contour.
        for (; thing + 1 < items.size() && number >= items[thing + 1].first; last = ~0u)
            begin(++thing);
        const auto differs = [&](const VertexField* field) { return numberOf(field, a) != numberOf(field, last); };
        // A contour goes on when the segment starts at the last vertex, or at another one in the
        // same place with the same pen and plane. A change of colour doesn't end it; the joint
        // keeps the colour it had.
        if (last == ~0u ||
            (a != last && (!(reader.Position(a) == reader.Position(last)) || differs(pen) || differs(plane)))) {
            // Before the point is added, since MoveTo stores it; later lines of the contour count
            // on from this number.
            lines->Segment(number);
            add(a, true);
        }
        add(b, false);
        last = b;
        return true;
    });
    return lines->CurrentContour() < 0 ? nullptr : lines;
}

template class StylizedLineItem<float>;

/// The same lines, those that go on smoothly from one to the next in one contour. Outlines keep their directions, which
/// tell where the body is.
static AutoPtr<LineBuffer> JoinSmoothly(const LineBuffer& lines, bool areOutlines) {
    constexpr std::uint32_t none = ~0u;
    // Straight on is -1 and a right angle 0, so lines that turn by up to about 45 degrees are
    // joined.
    constexpr double smooth = -0.7; // cosine between the ways from the joint
    // Two ends for each segment, the other one of an end is its number with the last bit turned.
    std::vector<double3> ends;
    for (int c = 0; c <= lines.CurrentContour(); ++c)
        for (std::size_t i = 1; i < lines.Contour(c).size(); ++i)
            if (!(lines.Contour(c)[i - 1] == lines.Contour(c)[i]))
                ends.insert(ends.end(), {lines.Contour(c)[i - 1], lines.Contour(c)[i]});

    const auto place = [&](std::uint32_t end) { return std::tie(ends[end].x, ends[end].y, ends[end].z); };
    std::vector<std::uint32_t> order(ends.size()), partner(ends.size(), none);
    std::iota(order.begin(), order.end(), 0u);
    std::sort(order.begin(), order.end(), [&](std::uint32_t a, std::uint32_t b) { return place(a) < place(b); });
    for (std::size_t i = 0, next; i < order.size(); i = next) {
        for (next = i + 1; next < order.size() && place(order[i]) == place(order[next]); ++next) {
        }
        // Where three or more ends meet, all of them stop; no pair is picked to go on.
        if (next - i != 2)
            continue;
        const std::uint32_t a = order[i], b = order[i + 1];
        if (Dot(Normalize(ends[a ^ 1] - ends[a]), Normalize(ends[b ^ 1] - ends[b])) < smooth) {
            partner[a] = b;
            partner[b] = a;
        }
    }

    AutoPtr<LineBuffer> joined = new LineBuffer;
    std::vector<bool> taken(ends.size() / 2);
    const auto follow = [&](std::uint32_t end) {
        if (taken[end / 2])
            return;
        joined->MoveTo(ends[end]);
        // Here end is where a segment is entered, end ^ 1 where it is left, and the partner enters
        // the next. A ring stops at its first segment, having come back to the first point.
        for (; end != none && !taken[end / 2]; end = partner[end ^ 1]) {
            taken[end / 2] = true;
            joined->LineTo(ends[end ^ 1]);
        }
    };
    // Lines beside each other begin on the same side, so that their dashes don't fill each other's gaps.
    for (const std::uint32_t end : order)
        if (partner[end] == none && !(areOutlines && end % 2))
            follow(end);
    for (const std::uint32_t end : order) // rings are left
        follow(areOutlines ? end & ~1u : end);
    return joined;
}

// Has to come before the first call of Lines, which keeps what it has once read.
void LineBufferWrapper::LinesOf(SimpleMesh& mesh, bool joined) {
    mSource = &mesh;
    mJoins = joined;
}

LineBuffer* LineBufferWrapper::Lines() const {
    // Changed lines are answered even when they are null; the mesh isn't read again in their
    // place.
    if (mLines || !mPlain)
        return mLines.Get();
    if (!mSource) {
        mLines = mItem->GenerateLineBuffer();
        return mLines.Get();
    }
    // Every view and insert has the same.
    static const UString* const key = Intern(L"LineBuffer");
    // Kept on the mesh and shared by its wrappers, so changing this buffer in place would change
    // it for all of them.
    mLines = static_cast<LineBuffer*>(mSource->RefCountedAttachment(key));
    if (!mLines) {
        const AutoPtr<StylizedLineItem<float>> item = new StylizedLineItem<float>(nullptr, nullptr);
        item->RenderGeometry(mSource.Get());
        mLines = item->GenerateLineBuffer();
        const EdgeTriangles* edges = EdgeTriangles::Of(*mSource);
        if (mLines && mJoins)
            mLines = JoinSmoothly(*mLines, edges && edges->What() != EdgeTriangles::kEdges);
        mSource->SetRefCountedAttachment(key, mLines.Get());
    }
    return mLines.Get();
}

AutoPtr<LineBufferWrapper> WrapLine(Devices::IRenderItem* item) {
    Devices::RenderItem* ordinary = item ? item->Ordinary() : nullptr;
    if (!ordinary || !ordinary->RenderGeometry())
        return nullptr;
    IRenderGeom* const geometry = ordinary->RenderGeometry();
    if (!IsOfLines(geometry->PrimitiveType()) || InterfaceOf<WideLines>(geometry))
        return nullptr;
    const AutoPtr<StylizedLineItem<float>> source = new StylizedLineItem<float>(ordinary, nullptr);
    source->EffectInst(item->EffectInst());
    source->WorldMatrix(item->WorldMatrix());
    return new LineBufferWrapper(source.Get(), new LineStroke);
}

AutoPtr<SimpleMesh> MakeLineMesh(AVirtualDevice* device, const LineBuffer& lines, bool havePens,
                                 const std::function<double(const double3&)>& pictures) {
    const bool areColoured = lines.AreColoured();
    havePens = havePens && lines.HavePens();
    // The loop below writes floats in just this order: place, colour, texture pair, pen, plane.
    // With all of them a vertex takes 3 + 1 + 2 + 1 + 1 = 8.
    AutoPtr<AVertexFormat> format =
        FormatOf(device, kPosition | (areColoured ? kColorWord : 0u) | (pictures ? kTexCoord1 : 0u));
    if (havePens)
        format = WithNumber(*format, kPenUsage);
    if (lines.Planes())
        format = WithNumber(*format, kPlaneUsage);
    const auto all = static_cast<std::uint32_t>(lines.PointCount());
    Devices::BufferCache own;
    Devices::BufferCache& cache = device ? *device->Caches()->Buffers() : own;
    const AutoPtr<AVertexBuffer> vertices =
        all > 0 ? cache.Acquire(format.Get(), all, all * format->VertexSize(), nullptr) : nullptr;
    auto* next = vertices ? static_cast<float*>(vertices->MapWrite()) : nullptr;
    if (!next)
        return nullptr;
    IndexBufferBuilder segments(2 * all);
    std::vector<SimpleMesh::Item> items;
    std::vector<std::uint32_t> sources;
    SBox3 box, its;
    std::uint32_t count = 0;
    // All that belongs to a thing lies in one plane, or in none: what a hand has drawn may have left it.
    const auto planeOf = [&](int contour) {
        const std::uint32_t number = lines.PlaneOf(contour), thing = lines.ThingOf(contour);
        const auto isInPlane = [&](const double3& p) { return (*lines.Planes())[number - 1].Holds(p); };
        for (int c = contour; number > 0 && c <= lines.CurrentContour() && lines.ThingOf(c) == thing; ++c)
            if (!std::ranges::all_of(lines.Contour(c), isInPlane))
                return 0u;
        return number;
    };
    // A thing's box is known only when the next begins or the loop is over. The first call finds
    // no item and an empty box, which adds nothing.
    const auto closeItem = [&] {
        if (!items.empty())
            CopyTo(items.back().box, its);
        box.IncludeBox(its);
        its = SBox3();
    };
    for (int c = 0; c <= lines.CurrentContour(); ++c) {
        if (c == 0 || lines.ThingOf(c) != lines.ThingOf(c - 1)) {
            closeItem();
            items.push_back({segments.Count() / 2, {}, false, lines.CoversOnce(c), planeOf(c)});
        }
        const std::span<const double3> points = lines.Contour(c);
        const auto plane = static_cast<float>(items.back().plane);
        double along = 0;
        for (std::size_t i = 0; i < points.size(); ++i, ++count) {
            // The box takes the place as rounded to float, which is what the vertex holds.
            const float3 p(points[i]);
            its.IncludePoint(double3(p));
            next = std::copy(&p.x, &p.x + 3, next);
            if (areColoured)
                *next++ = std::bit_cast<float>(lines.Colours(c)[i]);
            // Starts at 0 in each contour and sums in double: ways of 5 and 15 at a tenth each
            // give 0, 0.5 and 2.
            if (pictures) {
                along += i > 0 ? pictures(points[i] - points[i - 1]) : 0;
                *next++ = static_cast<float>(along);
                *next++ = 0;
            }
            if (havePens)
                *next++ = static_cast<float>(lines.PenOf(c));
            if (lines.Planes())
                *next++ = plane;
            if (i == 0 && points.size() > 1)
                continue;
            segments.AddLine(i > 0 ? count - 1 : count, count); // one alone is a dot
            // One entry for each segment written, in the same order, so that its index is the
            // segment's number.
            if (lines.HaveSymbols())
                sources.push_back(lines.SegmentOf(c, i > 0 ? i - 1 : 0));
        }
    }
    const AutoPtr<AIndexBuffer> indices = segments.ToIndexBuffer(device, count <= 0xFFFF);
    if (!indices)
        return nullptr;
    closeItem();
    float sides[6];
    CopyTo(sides, box);
    // Taken before the items are moved away. The flag says that some thing covers once, the items
    // say which.
    const bool coversOnce = std::ranges::any_of(items, &SimpleMesh::Item::coversOnce);
    AutoPtr<SimpleMesh> mesh = new SimpleMesh(kLineList | kNeverCoarser | (coversOnce ? kCoversOnce : 0),
                                              vertices.Get(), indices.Get(), sides);
    mesh->PlanesOfParts(lines.Planes());
    if (lines.HaveSymbols())
        mesh->PiecesOf(std::move(sources));
    // A single thing without planes needs no list, as its flag is already in the type word.
    if (items.size() > 1 || lines.Planes())
        mesh->Items([items = std::move(items)] { return items; });
    return mesh;
}

} // namespace VYR::Graphics
