/*
 * Turns the recorded geometry of drawables into meshes that can be drawn. Where a drawable has a
 * cache, a key is formed from the effect's vertex format and whatever else shapes the mesh, and
 * building happens just on a miss. It either fills a descriptor with pointers into the source
 * arrays and runs a GsMeshBuilder over it, or hands recorded shapes to the buffers. Descriptors
 * own nothing, so sources and restyled colours have to outlive the build. A shell's mesh may be
 * made ahead under a key of its own, which the first fitting request takes over.
 */
#include "rendernodes/meshes/GsMeshConstruction.h"

#include "common/GsGlobals.h"
#include "common/GsNames.h"
#include "drawables/buffers/GsRenderBufferReader.h"
#include "drawables/primitives/GsLinestrip.h"
#include "drawables/primitives/GsMergedShapes.h"
#include "drawables/primitives/GsPolyline.h"
#include "drawables/primitives/GsRenderBuffer.h"
#include "drawables/primitives/GsTristrip.h"
#include "drawables/primitives/KvPointSets.h"
#include "drawthread/GsDrawThread.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/IRenderEffect.h"
#include "render/device/VertexFormat.h"
#include "render/lines/WideLines.h"
#include "render/meshes/MeshEdges.h"
#include "render/meshes/SimpleMesh.h"
#include "render/objects/UString.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/GsFinerBands.h"
#include "rendernodes/GsFinerCurves.h"
#include "rendernodes/meshes/GsMeshDescriptor.h"
#include "rendernodes/meshes/GsMeshTexturing.h"
#include "rendernodes/meshes/GsRecordedShapes.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"
#include "worlds/GsRecordKey.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <list>
#include <optional>

using namespace VYR::Devices;

namespace {

const UString* const shellSeed = Intern(L"shellGeom");
const UString* const renderBufferSeed = Intern(L"renderBufferGeom");

/// Meshes of one drawable differ by what the effect wants to read, unless it is there anyway.
uint64_t renderGeomKey(const UString* seed, EffectInstance* effect, bool hasNormals = false) {
    const AVertexFormat* format = effect ? GsDrawThread::getRequiredVertexFormat(*effect) : nullptr;
    if (format) {
        // One word for the identity and two for each field, which makes room for 16 fields;
        // further ones are left out of the key.
        std::array<uint32_t, 33> words;
        size_t count = 0;
        // A mesh that has normals serves effects whose formats differ just in fields of usage 0 or
        // 1, so neither those nor the identity may tell the keys apart.
        words[count++] = hasNormals ? 0 : format->Identity();
        for (const VertexField& field : format->Fields()) {
            if (hasNormals && field.Usage <= 1)
                continue;
            if (count + 2 > words.size())
                break;
            words[count++] = field.Type;
            words[count++] = field.Usage;
        }
        seed = internBinaryKey(seed, words.data(), count * sizeof(uint32_t));
    }
    // The address of the interned string is the key, which relies on equal contents yielding the
    // same string.
    return reinterpret_cast<uintptr_t>(seed);
}

template <typename Build>
AutoPtr<IRenderGeom> findOrBuild(GsResourceCache<IRenderGeom>& cache, uint64_t key, Build build) {
    if (IRenderGeom* known = cache.findAndTouch(key))
        return known;
    AutoPtr<IRenderGeom> mesh = build();
    // A failed build leaves no entry, so the next call tries again.
    if (mesh)
        cache.insert(key, mesh.Get());
    return mesh;
}

DevCacheManager* caches() {
    AVirtualDevice* device = GsGlobals::get().virtualDevice;
    return device ? device->Caches() : nullptr;
}

/// An optional array as plain words or floats; null unless it has an entry for everything that may ask for one.
template <typename To, typename Entry>
const To* channel(std::span<const Entry> array, size_t count) {
    // The count is in entries of the source array. Callers that reach the array through a checked
    // map pass 0, which leaves just the test for emptiness.
    return array.empty() || array.size() < count ? nullptr : reinterpret_cast<const To*>(array.data());
}

void setPositions(GsMeshDescriptor& d, const KV_Vertex_Set_Data& set) {
    d.content = GsMeshDescriptor::kPositions;
    // Double precision wins: single points are used when there are no double ones. The pointers go
    // into the set, which must outlive the descriptor.
    d.singlePrecision = set.double_points().empty();
    d.doublePositions = reinterpret_cast<const double*>(set.double_points().data());
    d.singlePositions = reinterpret_cast<const float*>(set.float_points().data());
    d.vertexCount = set.point_count();
    d.list = set.connectivity().data();
}

size_t segmentIndexCount(const KV_Vertex_Set_Data& set, int startVertices) {
    // Starts at -1 so that connectivity without segments needs 0 entries. Otherwise it is the
    // highest number plus one: segments 0 to 5 need 6.
    int32_t largest = -1;
    forEachSegment(set.connectivity(), startVertices, [&](int32_t index) { largest = std::max(largest, index); });
    return size_t(largest + 1);
}

/// Colours as a visual style changes them; its own arrays live until the mesh is made.
class StyledColors {
public:
    explicit StyledColors(const GsAttributeContext::ColorChange& change) : m_change(change) {}

    /// The words themselves when the style leaves them as they are.
    const uint32_t* of(const uint32_t* colors, size_t count) {
        if (!colors || m_change == GsAttributeContext::ColorChange())
            return colors;
        // A list leaves its elements where they are when another is added, so the pointers handed
        // out for one array outlast the styling of the next.
        std::vector<uint32_t>& styled = m_styled.emplace_back(colors, colors + count);
        // The last result is kept, so a run of one colour is converted once. The pair starts out
        // with the result for no colour at all, which matches last = 0.
        uint32_t last = 0, changed = packColor(m_change.of({}), 0.0f);
        for (uint32_t& color : styled) {
            if ((color & 0xFFFFFF) != last) {
                last = color & 0xFFFFFF;
                changed = packColor(m_change.of(unpackRgb(last)), 0.0f);
            }
            // The style changes the colour alone: the word's own top byte, its opacity, stays, and
            // the new colour is packed with 0 there.
            color = (color & 0xFF000000) | changed;
        }
        return styled.data();
    }

private:
    const GsAttributeContext::ColorChange m_change;
    std::list<std::vector<uint32_t>> m_styled;
};

/// What the mesh of faces follows beside what was recorded.
struct FaceMeshForm {
    // Needs normals of both kinds; with one kind there is nothing to choose.
    bool isFaceted = false; ///< normals of faces win
    bool hasTexture = false;
    GsAttributeContext::ColorChange colorChange;

    // The plain look: no facets, no texture, colours as they are. makeShellMeshAhead builds with
    // it.
    FaceMeshForm() = default;
    FaceMeshForm(GsAttributeContext& context, EffectInstance* effect, const KV_Segment_Set& points)
        : isFaceted(context.isFaceted() && points && !points->vertex_normals().empty() &&
                    !points->segment_normals().empty()),
          hasTexture(context.needsTextureCoordinates(effect) && points && !points->vertex_parameters().empty()),
          colorChange(context.colorChange()) {}
};

/// What there is besides the positions, each null when it isn't complete.
struct Channels {
    const float* vertexNormals = nullptr;
    const float* faceNormals = nullptr;
    const uint32_t* vertexColors = nullptr;
    const uint32_t* faceColors = nullptr;
    GsTextureSet texture;
};

/// Puts what is wanted of it into the descriptor. Answers the vertex format.
uint32_t setVertexSetChannels(GsTriangleMeshDescriptor& d, const Channels& channels, const FaceMeshForm& form) {
    uint32_t format = kPosition;
    if (channels.vertexNormals || channels.faceNormals) {
        format |= kNormal;
        d.content |= GsMeshDescriptor::kNormals;
        d.faceNormals = channels.faceNormals; // the winding goes by them as well
        // Vertex normals allow vertices to be shared. Once face normals take their place,
        // perFaceArrays makes the builder write three corners per triangle, as one vertex can't
        // hold the normals of several faces.
        if (channels.vertexNormals && !(channels.faceNormals && form.isFaceted))
            d.vertexNormals = channels.vertexNormals;
        else
            ++d.perFaceArrays;
    }
    if (channels.vertexColors || channels.faceColors) {
        format |= kColorWord;
        d.content |= GsMeshDescriptor::kColors;
        d.vertexColors = channels.vertexColors;
        // Vertex colours win over those of faces, which would cost shared vertices.
        if (!channels.vertexColors) {
            d.faceColors = channels.faceColors;
            ++d.perFaceArrays;
        }
    }
    if (channels.texture.coordinates && form.hasTexture) {
        format |= kTexCoord1;
        d.textures[0] = channels.texture;
    }
    return format;
}

AutoPtr<AVertexFormat> bandFormat(uint32_t bits) {
    FormatCache& formats = *caches()->Formats();
    const AutoPtr<AVertexFormat> plain = formats.Acquire(bits);
    std::vector<VertexField> fields = plain->Fields();
    // The two fields go behind the plain vertex: one of 6 words gets them at 6 and 10.
    fields.emplace_back(3, VYR::Graphics::kStrokeUsage, plain->VertexSize(), 0);
    fields.emplace_back(3, VYR::Graphics::kStrokeAcrossUsage, plain->VertexSize() + 4, 0);
    return formats.Acquire(fields);
}

AutoPtr<SimpleMesh> buildVertexSetMesh(const FaceMeshForm& form, const KV_Segment_Set_Data& set, bool areBands) {
    if (set.connectivity().empty())
        return nullptr;
    const size_t vertices = size_t(set.point_count()), faces = segmentIndexCount(set, 2);
    // The last vertex needs just its own entry, hence (vertices - 1) * stride + 1 below: 4
    // vertices with stride 3 need 10 parameters, not 12.
    const size_t stride = size_t(std::max(set.parameter_stride, 1));
    GsFaceMeshDescriptor d;
    setPositions(d, set);
    StyledColors colors(form.colorChange);
    const uint32_t format = setVertexSetChannels(
        d,
        {channel<float>(set.vertex_normals(), vertices),
         channel<float>(set.segment_normals(), faces),
         colors.of(channel<uint32_t>(set.vertex_colors(), vertices), vertices),
         colors.of(channel<uint32_t>(set.segment_colors(), faces), faces),
         {channel<float>(set.vertex_parameters(), vertices ? (vertices - 1) * stride + 1 : 0), 2, int32_t(stride)}},
        form);
    d.areBands = areBands;
    const AutoPtr<AVertexFormat> fields = areBands ? bandFormat(format) : caches()->Formats()->Acquire(format);
    GsMeshBuilder builder(*caches(), *fields, kTriangleList);
    d.builder = &builder;
    builder.buildFaceTriangles(d);
    AutoPtr<SimpleMesh> mesh = builder.finish(true);
    if (mesh) {
        // buildFaceTriangles found these on the way, so they can't be read from the descriptor any
        // earlier.
        mesh->ClosedSkin(d.skin);
        mesh->Outside(d.outside, d.bulge);
        mesh->MayBeThin(d.mayBeThin);
    }
    return mesh;
}

/// Null unless every strip vertex has an entry that the array holds.
const int32_t* soundMap(const std::vector<int32_t>& map, size_t arraySize, size_t stripVertices, size_t stride = 1) {
    // With a stride the entry is scaled first: entry 2 with stride 3 needs the array to hold
    // number 6, so at least 7.
    const auto isHeld = [&](int32_t entry) { return entry >= 0 && size_t(entry) * stride < arraySize; };
    // Maps are checked here once, for the builder to follow them as they are. Every entry has to
    // fit, also those past the last strip; one bad entry discards the whole map.
    return !map.empty() && map.size() >= stripVertices && std::ranges::all_of(map, isHeld) ? map.data() : nullptr;
}

AutoPtr<SimpleMesh> buildSegmentSetMesh(const FaceMeshForm& form, const KV_Complex_Segment_Set_Data& set) {
    size_t vertices = 0;
    for (const int32_t length : set.strip_lengths)
        vertices += size_t(std::max(length, 0));
    GsStripMeshDescriptor d;
    setPositions(d, set);
    // setPositions put the connectivity here, but strips find their points through the position
    // map. Without a sound one there is no mesh, while the other maps cost just their channel.
    d.list = soundMap(set.position_map, size_t(set.point_count()), vertices);
    if (!d.list || vertices == 0)
        return nullptr;
    // Counts places along the strips, not points: since normals, colours and parameters have maps
    // of their own, one point may need different data at each place.
    d.vertexCount = int32_t(vertices);
    d.stripCount = int32_t(set.strip_lengths.size());
    d.stripLengths = set.strip_lengths.data();
    d.vertexNormalMap = soundMap(set.vertex_normal_map, set.vertex_normals().size(), vertices);
    d.faceNormalMap = soundMap(set.segment_normal_map, set.segment_normals().size(), vertices);
    d.vertexColorMap = soundMap(set.vertex_color_map, set.vertex_colors().size(), vertices);
    d.faceColorMap = soundMap(set.segment_color_map, set.segment_colors().size(), vertices);
    const int32_t stride = std::max(set.parameter_stride, 1);
    d.textureMaps[0] = soundMap(set.parameter_map, set.vertex_parameters().size(), vertices, size_t(stride));
    Channels channels;
    StyledColors colors(form.colorChange);
    // A sound map proves the array large enough, so a count of 0 is passed from here on.
    if (d.vertexNormalMap)
        channels.vertexNormals = channel<float>(set.vertex_normals(), 0);
    if (d.faceNormalMap)
        channels.faceNormals = channel<float>(set.segment_normals(), 0);
    // Styled by the size of the array, since map entries can point anywhere in it.
    if (d.vertexColorMap)
        channels.vertexColors = colors.of(channel<uint32_t>(set.vertex_colors(), 0), set.vertex_colors().size());
    if (d.faceColorMap)
        channels.faceColors = colors.of(channel<uint32_t>(set.segment_colors(), 0), set.segment_colors().size());
    channels.texture = {d.textureMaps[0] ? channel<float>(set.vertex_parameters(), 0) : nullptr, 2, stride};
    const uint32_t format = setVertexSetChannels(d, channels, form);
    GsMeshBuilder builder(*caches(), format, kTriangleList);
    d.builder = &builder;
    builder.buildStripTriangles(d);
    return builder.finish(true);
}

} // namespace

double3 meshOrigin(const KV_Segment_Set& points) {
    // The first point serves as origin, so that differences to it stay small enough for floats. A
    // set without double-precision points gets the default one.
    if (!points || points->double_points().empty())
        return {};
    const KV_Point_D& first = points->double_points().front();
    return {first.x, first.y, first.z};
}

namespace {

/// Minimum, maximum.
using MeshBox = std::array<float, 6>;
MeshBox boxOf(const GsBounds& bounds, const double3& origin) {
    MeshBox box;
    for (int axis = 0; axis < 3; ++axis) {
        // Subtracts before narrowing: around 5000000 floats have steps of 0.5, so a box narrowed
        // first would lose its finer edges.
        box[size_t(axis)] = float(bounds.min[size_t(axis)] - origin[axis]);
        box[size_t(axis) + 3] = float(bounds.max[size_t(axis)] - origin[axis]);
    }
    return box;
}

AutoPtr<SimpleMesh> newShapeMesh(DevCacheManager& caches, const std::shared_ptr<const GsRecordedShapes>& shapes,
                                 const MeshBox& box) {
    const uint32_t points = shapes->pointCount();
    const uint32_t format = kPosition | (shapes->kind() == GsRecordedShapes::kFaces ? +kNormal : 0u) |
                            (shapes->areColored() ? +kColorWord : 0u);
    AutoPtr<AVertexFormat> fields = caches.Formats()->Acquire(format);
    // Pens and planes are extra numbers per vertex, added just when the shapes have them. The
    // format has to be complete before the vertex buffer is acquired with it.
    if (shapes->havePens())
        fields = VYR::Graphics::WithNumber(*fields, VYR::Graphics::kPenUsage);
    if (shapes->planes())
        fields = VYR::Graphics::WithNumber(*fields, kPlaneUsage);
    const AutoPtr<AVertexBuffer> vertices = caches.Buffers()->Acquire(fields.Get(), points, shapes);
    const AutoPtr<AIndexBuffer> indices =
        caches.Buffers()->Acquire(shapes->segmentCount() * shapes->Corners(), points <= 0x10000, shapes);
    if (!vertices || !indices)
        return nullptr;
    const uint32_t type = shapes->kind() == GsRecordedShapes::kFaces    ? +kTriangleList
                          : shapes->kind() == GsRecordedShapes::kPoints ? +kPointList
                          : shapes->haveFigures()                       ? kLineList | VYR::Graphics::kCoversOnce
                                                                        : +kLineList;
    AutoPtr<SimpleMesh> mesh = new SimpleMesh(type, vertices.Get(), indices.Get(), box.data());
    mesh->PlanesOfParts(shapes->planes());
    return mesh;
}

} // namespace

/// Points that are kept anyway aren't copied.
static AutoPtr<IRenderGeom> buildLineMesh(const GsGeometry& lines, bool areKept) {
    const KV_Segment_Set& points = pointsOfShape(lines);
    DevCacheManager* const cacheManager = caches();
    if (!cacheManager || !points || points->connectivity().empty())
        return nullptr;
    // Shapes that stay and have nothing but points go into the buffers as recorded. The way below
    // copies the rest, which is also what points need that exist just for the moment.
    if (areKept && hasOnlyPoints(points)) {
        const auto recorded = std::make_shared<GsRecordedShapes>();
        recorded->add(lines, segmentCountOf(points));
        return newShapeMesh(*cacheManager, recorded, boxOf(lines.bounds(), meshOrigin(points))).Get();
    }
    const KV_Segment_Set_Data& set = *points.get();
    const size_t vertices = size_t(set.point_count());
    GsEdgeMeshDescriptor d;
    setPositions(d, set);
    uint32_t format = kPosition;
    // Vertex colours win, as they keep vertices shared; edge colours make buildEdgeLines write two
    // ends per edge. Their array must reach the highest segment number.
    d.edgeVertexColors = channel<uint32_t>(set.vertex_colors(), vertices);
    if (!d.edgeVertexColors && !set.segment_colors().empty())
        d.edgeColors = channel<uint32_t>(set.segment_colors(), segmentIndexCount(set, 1));
    if (d.edgeVertexColors || d.edgeColors) {
        format |= kColorWord;
        d.content |= GsMeshDescriptor::kColors;
    }
    d.edgeNormals = channel<float>(set.vertex_normals(), vertices);
    if (d.edgeNormals) {
        format |= kNormal;
        d.content |= GsMeshDescriptor::kNormals;
    }
    GsMeshBuilder builder(*cacheManager, format, kLineList);
    d.builder = &builder;
    builder.buildEdgeLines(d);
    return builder.finish(false);
}

AutoPtr<IRenderGeom> buildShapeMesh(std::shared_ptr<const GsRecordedShapes> shapes, const double3& origin,
                                    const GsBounds& bounds) {
    DevCacheManager* const cacheManager = caches();
    const AutoPtr<SimpleMesh> mesh =
        cacheManager ? newShapeMesh(*cacheManager, shapes, boxOf(bounds, origin)) : nullptr;
    // The callback holds the shapes for as long as the mesh has it. The move waits until
    // newShapeMesh is done with them.
    if (mesh)
        mesh->Items([shapes = std::move(shapes)] { return shapes->items(); });
    return mesh.Get();
}

AutoPtr<SimpleMesh> buildFinerMesh(const SimpleMesh& plain, std::shared_ptr<const GsRecordedShapes> shapes) {
    MeshBox box;
    // The finer mesh takes the six numbers of the plain one's box, so plain must have one.
    std::copy_n(plain.ModelBox(), box.size(), box.begin());
    const AutoPtr<SimpleMesh> mesh = newShapeMesh(*caches(), shapes, box);
    if (mesh)
        mesh->Items([shapes = std::move(shapes)] { return shapes->items(); });
    return mesh;
}

AutoPtr<IRenderGeom> getPolylineMesh(EffectInstance* effect, GsPolyline& polyline) {
    return findOrBuild(polyline.renderGeometryCache(), renderGeomKey(GsName::polylineGeom, effect), [&] {
        const AutoPtr<IRenderGeom> mesh = buildLineMesh(polyline, true);
        // Curves are recorded anew here, as buildLineMesh doesn't hand out its own record.
        if (auto* made = curveOf(polyline) ? InterfaceOf<SimpleMesh>(mesh.Get()) : nullptr) {
            const auto recorded = std::make_shared<GsRecordedShapes>();
            recorded->add(polyline, segmentCountOf(polyline));
            GsFinerCurves::attach(*made, recorded);
        }
        return mesh;
    });
}

AutoPtr<IRenderGeom> getMergedMesh(EffectInstance* effect, GsMergedShapes& merged) {
    // The effect's part and the shapes' part are joined by exclusive or, so a change in one of
    // them gives another key.
    const uint64_t key = renderGeomKey(GsName::linestripGeom, effect) ^ merged.meshKey();
    return findOrBuild(merged.renderGeometryCache(), key, [&] {
        // The first part settles the kind for all, so there must be at least one part.
        const auto recorded = std::make_shared<GsRecordedShapes>(
            GsRecordedShapes::kindOf(*merged.parts().front().shape), merged.areColored(), !merged.pens().empty());
        recorded->reserve(merged.parts().size());
        GsBounds bounds;
        for (const GsMergedShapes::Part& part : merged.parts()) {
            const GsMergedShapes::Look look = merged.lookOf(part);
            recorded->add(*part.shape, uint32_t(part.segmentCount), look, part.pen);
            // Hidden parts are recorded like the others but mustn't widen the bounds, which become
            // the mesh's box.
            if (!look.isShown)
                continue;
            part.entity ? part.entity->addBounds(bounds) : part.shape->addBounds(bounds);
        }
        // Comes after the loop, as it takes the final bounds, and before the mesh, whose vertex
        // format depends on whether there are planes.
        recorded->findPlanes(bounds);
        const AutoPtr<IRenderGeom> mesh =
            buildShapeMesh(recorded, meshOrigin(pointsOfShape(*merged.parts().front().shape)), bounds);
        auto* const made = InterfaceOf<SimpleMesh>(mesh.Get());
        // Bodies are declared closed by their kind, without the search that buildFaceTriangles
        // makes.
        if (made && merged.kind() == GsShapeKind::kBodies)
            made->ClosedSkin(SimpleMesh::Skin::CounterClockwise);
        if (made && recorded->hasCurves())
            GsFinerCurves::attach(*made, recorded);
        return mesh;
    });
}

AutoPtr<IRenderGeom> getLinestripMesh(EffectInstance* effect, GsLinestrip& linestrip) {
    return findOrBuild(linestrip.renderGeometryCache(), renderGeomKey(GsName::linestripGeom, effect), [&] {
        // Compressed ones have points only for the moment.
        return buildLineMesh(linestrip, linestrip.drawableType() == GsDrawableType::Linestrip);
    });
}

namespace {

/// What the mesh of faces follows beside the effect.
uint64_t faceMeshKey(const UString* seed, const FaceMeshForm& form, EffectInstance* effect, bool hasColors,
                     bool hasNormals, const std::optional<GsTextureMapping>& mapping) {
    struct Record {
        GsTextureMapping::Key mapping{};
        uint32_t textured = 0;
        uint32_t faceted = 0;
        std::array<uint32_t, 4> colors{};
    } record;
    // Without colours the style can't change the mesh, so these words stay 0 and all styles share
    // one mesh.
    if (hasColors) {
        const GsAttributeContext::ColorChange& change = form.colorChange;
        // The fade goes in bit by bit; converting it to an integer would turn 0.25 and 0.75 into
        // the same 0.
        record.colors = {change.mode, packColor(change.tint, 0.0f), packColor(change.background, 0.0f),
                         std::bit_cast<uint32_t>(change.fade)};
    }
    record.textured = form.hasTexture;
    record.faceted = form.isFaceted;
    if (mapping)
        record.mapping = mapping->key();
    return renderGeomKey(internRecordKey(seed, record), effect, hasNormals);
}

uint64_t renderBufferMeshKey(GsAttributeContext& context, EffectInstance* effect, const GsRenderBuffer& buffer,
                             const std::optional<GsTextureMapping>& mapping) {
    const UString* seed = renderBufferSeed;
    // The entity's colour enters colorWords just together with these colours, so other buffers
    // needn't be rebuilt when it changes.
    if (!buffer.vertexColors().empty())
        seed = internRecordKey(seed, packColor(context.entityColor(), context.opacity()));
    FaceMeshForm form;
    form.isFaceted = context.isFaceted();
    form.hasTexture = context.needsTextureCoordinates(effect);
    form.colorChange = context.colorChange();
    return faceMeshKey(seed, form, effect, buffer.hasOwnColors() || !buffer.vertexColors().empty(), false, mapping);
}

} // namespace

namespace {

/// Of a mesh that was made before an effect asked for one.
constexpr uint64_t kAheadKey = 0;

AutoPtr<SimpleMesh> makeShellMesh(const FaceMeshForm& form, GsTristrip& shell) {
    // Has to run first: the points' connectivity is read further down.
    shell.makeConnectivity();
    const KV_Segment_Set& points = shell.segmentSet();
    if (!caches() || !points)
        return nullptr;
    const auto* strips = dynamic_cast<const KV_Complex_Segment_Set_Data*>(points.get());
    AutoPtr<SimpleMesh> mesh = strips
                                   ? buildSegmentSetMesh(form, *strips)
                                   : buildVertexSetMesh(form, *points.get(), shell.tristripFlags & GsTristrip::kBands);
    if (mesh && !strips && !(shell.tristripFlags & GsTristrip::kWithoutEdges)) {
        // A cell is two triangles, so segments 4 and 5 both become face 2.
        const int32_t trianglesOfFace = shell.tristripFlags & GsTristrip::kCells ? 2 : 1;
        VYR::Graphics::MeshPolygons::Attach(*mesh, [points, trianglesOfFace] {
            std::vector<uint32_t> faces;
            forEachSegment(points->connectivity(), 2,
                           [&](int32_t segment) { faces.push_back(uint32_t(segment / trianglesOfFace)); });
            return faces;
        });
    }
    if (mesh && shell.bandArcs())
        GsFinerBands::attach(*mesh, shell.bandArcs(), points, meshOrigin(points));
    if (mesh && !shell.edgeLooks().empty()) {
        const double3 origin = meshOrigin(points);
        // Edge looks name points by number in the double-precision array. Subtracting the origin
        // before narrowing puts them in the mesh's own coordinates without losing fine
        // differences.
        const auto at = [&](int32_t point) {
            const KV_Point_D& p = points->double_points()[size_t(point)];
            return float3(float(p.x - origin.x), float(p.y - origin.y), float(p.z - origin.z));
        };
        std::vector<VYR::Graphics::EdgeLooks::Look> looks;
        for (const GsTristrip::EdgeLook& look : shell.edgeLooks())
            looks.push_back({at(look.from), at(look.to), look.resolved, look.isHidden});
        VYR::Graphics::EdgeLooks::Attach(*mesh, std::move(looks));
    }
    return mesh;
}

bool hasColors(const GsTristrip& shell) {
    const KV_Segment_Set& points = shell.segmentSet();
    return points && !(points->vertex_colors().empty() && points->segment_colors().empty());
}

} // namespace

void makeShellMeshAhead(GsTristrip& shell) {
    // The mesh made ahead has the plain form, so shells whose colours may be restyled, or that
    // have parameters or edge looks, wait for a real request.
    if (hasColors(shell) || (shell.tristripFlags & (GsTristrip::kHasParameters | GsTristrip::kEdgeLooks)))
        return;
    if (const AutoPtr<SimpleMesh> mesh = makeShellMesh({}, shell))
        shell.meshCache().insert(kAheadKey, mesh.Get());
}

AutoPtr<IRenderGeom> buildShellMesh(GsAttributeContext& context, EffectInstance* effect, GsTristrip& shell) {
    // Found before the key, since the same shell needs another mesh for each mapping.
    const std::optional<GsTextureMapping> mapping =
        GsTextureMapping::of(context, effect, shell, shell.tristripFlags & GsTristrip::kHasParameters);
    const KV_Segment_Set& points = shell.segmentSet();
    const FaceMeshForm form(context, effect, points);
    const bool hasNormals = points && !(points->vertex_normals().empty() && points->segment_normals().empty());
    const uint64_t key = faceMeshKey(shellSeed, form, effect, hasColors(shell), hasNormals, mapping);
    return findOrBuild(shell.meshCache(), key, [&]() -> AutoPtr<IRenderGeom> {
        // The mesh made ahead has neither facets nor a mapping, so it is dropped when either is
        // wanted. Otherwise it leaves key 0 and findOrBuild stores it under the full key; a
        // request with another key then builds anew.
        if (form.isFaceted || mapping)
            shell.meshCache().remove(kAheadKey);
        else if (AutoPtr<IRenderGeom> ahead = shell.meshCache().take(kAheadKey))
            return ahead;
        const AutoPtr<SimpleMesh> mesh = makeShellMesh(form, shell);
        // The mapping goes on the finished mesh, which is why it is part of the key and not of the
        // form.
        if (mesh && mapping)
            mapping->apply(*mesh, meshOrigin(shell.segmentSet()), !shell.segmentSet()->segment_normals().empty());
        return mesh.Get();
    });
}

namespace {

/// The colours of a render buffer's vertices as words, whichever way it has them; empty without any.
std::vector<uint32_t> colorWords(GsAttributeContext& context, const GsRenderBuffer& buffer,
                                 const GsRenderBufferReader& reader) {
    using QOR::ZxGi::VertexElement;
    std::vector<uint32_t> words;
    // Tried in this order: colours given beside the buffer, if there is one per vertex, then
    // packed words in it, then four floats. A list of the wrong length is passed over.
    if (buffer.vertexColors().size() == reader.vertexCount()) {
        const uint32_t entity = packColor(context.entityColor(), context.opacity());
        words = buffer.vertexColors();
        // Opacity comes from the entity, and a word of 0 takes its colour too: with 0xFF102030, 0
        // becomes 0xFF102030 and 0x00FF0000 becomes 0xFFFF0000.
        for (uint32_t& word : words)
            word = (word ? word & 0xFFFFFF : entity & 0xFFFFFF) | (entity & 0xFF000000);
    } else if (const auto packed = reader.channel(VertexElement::kColorWord, VertexElement::kBytes4)) {
        words.resize(reader.vertexCount());
        for (uint32_t i = 0; i < words.size(); ++i)
            words[i] = packed.at<uint32_t>(i);
    } else if (const auto floats = reader.channel(VertexElement::kColor, VertexElement::kFloat4)) {
        words.resize(reader.vertexCount());
        for (uint32_t i = 0; i < words.size(); ++i) {
            const auto c = floats.at<std::array<float, 4>>(i);
            words[i] = packColor({c[0], c[1], c[2]}, c[3]);
        }
    }
    return words;
}

AutoPtr<SimpleMesh> copyRenderBuffer(GsAttributeContext& context, EffectInstance* effect,
                                     const GsRenderBuffer& buffer) {
    using QOR::ZxGi::VertexElement;
    // Vertices are fetched by index further on, so indices that don't fit have to end it here.
    const GsRenderBufferReader reader(buffer.contents());
    // The host may have written since it was recorded.
    if (!caches() || !reader || !reader.indicesFit())
        return nullptr;
    StyledColors styled(context.colorChange());
    // Kept in a variable of its own, as an unchanged style answers with a pointer to these very
    // words.
    const std::vector<uint32_t> own = colorWords(context, buffer, reader);
    const uint32_t* const colors = own.empty() ? nullptr : styled.of(own.data(), own.size());
    const auto normals = reader.channel(VertexElement::kNormal, VertexElement::kFloat3);
    const auto texture = context.needsTextureCoordinates(effect)
                             ? reader.channel(VertexElement::kTexture, VertexElement::kFloat2)
                             : GsRenderBufferReader::Channel();
    const uint32_t type = buffer.contents().primitiveType;
    // Facets take their side from the stored normals, so without those the vertices stay as they
    // are. The result is a plain triangle list, whatever the source was.
    const bool isFaceted = normals && type >= kTriangleList && context.isFaceted();
    GsMeshBuilder builder(
        *caches(), kPosition | (normals ? kNormal : 0u) | (colors ? kColorWord : 0u) | (texture ? kTexCoord1 : 0u),
        isFaceted ? kTriangleList : type);
    const auto placeOf = [&](uint32_t i) { return reader.positions().at<std::array<float, 3>>(i); };
    // Writes in the order position, normal, colour, texture, which has to match the fields of the
    // format above. A given normal replaces the vertex's own.
    const auto append = [&](uint32_t i, const std::array<float, 3>* normal) {
        const auto position = placeOf(i);
        builder.appendPosition(position[0], position[1], position[2]);
        if (normals)
            for (const float value : normal ? *normal : normals.at<std::array<float, 3>>(i))
                builder.appendFloat(value);
        if (colors)
            builder.appendWord(colors[i]);
        if (texture)
            for (const float value : texture.at<std::array<float, 2>>(i))
                builder.appendFloat(value);
    };
    const auto elementAt = [&](uint32_t i) { return reader.isIndexed() ? reader.vertexAt(i) : i; };
    const uint32_t elements = reader.isIndexed() ? reader.indexCount() : reader.vertexCount();
    if (isFaceted) {
        // Each triangle has corners of its own, and one normal on the side of theirs.
        const uint32_t step = type == kTriangleStrip ? 1 : 3, triangles = elements < 3 ? 0 : (elements - 3) / step + 1;
        // A strip of 5 elements makes (5 - 3) / 1 + 1 = 3 triangles, a list of 7 makes (7 - 3) / 3
        // + 1 = 2 and drops the last element. No indices are allocated, as no corner is shared.
        builder.allocateVertices(triangles * 3);
        for (uint32_t i = 0; i < triangles; ++i) {
            uint32_t corners[] = {elementAt(i * step), elementAt(i * step + 1), elementAt(i * step + 2)};
            // Every second triangle of a strip turns the other way; swapping two corners evens it
            // out.
            if (step == 1 && i % 2)
                std::swap(corners[0], corners[1]);
            const auto vector = [](const std::array<float, 3>& v) { return float3(v[0], v[1], v[2]); };
            const float3 a = vector(placeOf(corners[0]));
            float3 facet = Normalize(Cross(vector(placeOf(corners[1])) - a, vector(placeOf(corners[2])) - a));
            // The stored normal of the first corner decides the side, so the source's winding
            // doesn't affect the facet's direction.
            if (Dot(facet, vector(normals.at<std::array<float, 3>>(corners[0]))) < 0)
                facet = facet * -1.0f;
            const std::array<float, 3> normal{facet.x, facet.y, facet.z};
            for (const uint32_t corner : corners)
                append(corner, &normal);
        }
        return builder.finish(false);
    }
    // Vertices keep their numbers, so the source's indices can be copied unchanged.
    builder.allocateVertices(reader.vertexCount());
    for (uint32_t i = 0; i < reader.vertexCount(); ++i)
        append(i, nullptr);
    if (reader.isIndexed()) {
        builder.allocateIndices(reader.indexCount(), reader.vertexCount() > 0x10000);
        for (uint32_t i = 0; i < reader.indexCount(); ++i)
            builder.appendIndex(reader.vertexAt(i));
    }
    return builder.finish(false);
}

} // namespace

AutoPtr<IRenderGeom> buildRenderBufferMesh(GsAttributeContext& context, EffectInstance* effect,
                                           GsRenderBuffer& buffer) {
    const bool areFaces = buffer.contents().primitiveType >= VYR::Objects::kTriangleList;
    const bool hasOwn = buffer.contents().findVertexBufferWithUsage(QOR::ZxGi::VertexElement::kTexture) >= 0;
    const std::optional<GsTextureMapping> mapping =
        areFaces ? GsTextureMapping::of(context, effect, buffer, hasOwn) : std::nullopt;
    return findOrBuild(buffer.meshCache(), renderBufferMeshKey(context, effect, buffer, mapping),
                       [&]() -> AutoPtr<IRenderGeom> {
                           const AutoPtr<SimpleMesh> mesh = copyRenderBuffer(context, effect, buffer);
                           // copyRenderBuffer takes the positions as they are, so the mapping gets
                           // no origin.
                           if (mesh && mapping)
                               mapping->apply(*mesh, {}, true);
                           return mesh.Get();
                       });
}
