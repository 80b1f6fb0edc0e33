/*
 * Builds the meshes of polylines, linestrips and shells and keeps each in its drawable's own
 * cache. A key is made from a seed, the vertex format that the effect wants and, for shells, the
 * context; findOrBuild then returns the known mesh or has it built. Building fills a descriptor
 * with pointers into the point set, adds a format bit for each kind of data it uses, and lets
 * GsMeshBuilder write the mesh. Without a device or connectivity, building gives null.
 */
#include "rendernodes/GsMeshConstruction.h"

#include "capture/GsTraitsStack.h"
#include "drawables/GsLinestrip.h"
#include "drawables/GsPolyline.h"
#include "drawables/GsTristrip.h"
#include "drawables/KvPointSets.h"
#include "frame/GsRecordKey.h"
#include "kernel/GsGlobals.h"
#include "render/AVirtualDevice.h"
#include "render/Caches.h"
#include "render/IRenderEffect.h"
#include "render/SimpleMesh.h"
#include "render/UString.h"
#include "render/VertexFormat.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/GsMeshDescriptor.h"
#include "view/GsView.h"

#include <algorithm>

using namespace VYR::Devices;

namespace {

const UString* const polylineSeed = Intern(L"polylineGeom");
const UString* const linestripSeed = Intern(L"linestripGeom");
const UString* const shellSeed = Intern(L"shellGeom");

/// Meshes of one drawable differ by what the effect wants to read.
uint64_t renderGeomKey(const UString* seed, EffectInstance* effect) {
    // The key is the address of an interned string, so equal formats lead to the same key. Without
    // a format the seed alone is the key.
    const AVertexFormat* format = effect ? effect->RequiredVertexFormat() : nullptr;
    if (format) {
        // One word for the identity and two for each of up to 16 fields.
        std::array<uint32_t, 33> words;
        size_t count = 0;
        words[count++] = format->Identity();
        for (const VertexField& field : format->Fields()) {
            if (count + 2 > words.size())
                break;
            words[count++] = field.Type;
            words[count++] = field.Usage;
        }
        // Only the filled words count, 28 bytes for three fields; the rest of the array is
        // uninitialised.
        seed = internBinaryKey(seed, words.data(), count * sizeof(uint32_t));
    }
    return reinterpret_cast<uintptr_t>(seed);
}

// A null result isn't stored, so a failed build is tried again at the next call.
template <typename Build>
AutoPtr<IRenderGeom> findOrBuild(GsResourceCache<IRenderGeom>& cache, uint64_t key, Build build) {
    if (IRenderGeom* known = cache.findAndTouch(key))
        return known;
    AutoPtr<IRenderGeom> mesh = build();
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
    // Extra entries do no harm. An empty array gives null even for a count of 0.
    return array.empty() || array.size() < count ? nullptr : reinterpret_cast<const To*>(array.data());
}

void setPositions(GsMeshDescriptor& d, const KV_Vertex_Set_Data& set) {
    // Sets the content outright, so it has to run before the bits of normals and colours are
    // added. The pointers lead into the set, which must outlive the build.
    d.content = GsMeshDescriptor::kPositions;
    d.singlePrecision = set.double_points().empty();
    d.doublePositions = reinterpret_cast<const double*>(set.double_points().data());
    d.singlePositions = reinterpret_cast<const float*>(set.float_points().data());
    d.vertexCount = set.point_count();
    d.list = set.connectivity().data();
}

size_t segmentIndexCount(const KV_Vertex_Set_Data& set, int startVertices) {
    // Starts at -1 so that no segments give 0; indices 0, 4 and 2 give 5.
    int32_t largest = -1;
    forEachSegment(set.connectivity(), startVertices, [&](int32_t index) { largest = std::max(largest, index); });
    return size_t(largest + 1);
}

AutoPtr<IRenderGeom> buildFaceMesh(GsAttributeContext& context, EffectInstance* effect, GsTristrip& shell) {
    DevCacheManager* const cacheManager = caches();
    // Has to come before the segment set is taken, whose connectivity is tested below.
    shell.makeConnectivity();
    const KV_Segment_Set points = shell.segmentSet();
    if (!cacheManager || !points || points->connectivity().empty())
        return nullptr;
    const KV_Segment_Set_Data& set = *points.get();
    const size_t vertices = size_t(set.point_count()), faces = segmentIndexCount(set, 2);

    GsFaceMeshDescriptor d;
    setPositions(d, set);
    uint32_t format = kPosition;
    const float* vertexNormals = channel<float>(set.vertex_normals(), vertices);
    const float* faceNormals = channel<float>(set.segment_normals(), faces);
    if (vertexNormals || faceNormals) {
        format |= kNormal;
        d.content |= GsMeshDescriptor::kNormals;
        d.faceNormals = faceNormals; // the winding goes by them as well
        // Vertex normals win unless the shell is to look faceted and has face normals; then those
        // count as an array read per face. With vertex normals alone, even a faceted shell uses
        // them.
        if (vertexNormals && !(faceNormals && context.isFaceted()))
            d.vertexNormals = vertexNormals;
        else
            ++d.perFaceArrays;
    }
    const uint32_t* vertexColors = channel<uint32_t>(set.vertex_colors(), vertices);
    const uint32_t* faceColors = channel<uint32_t>(set.segment_colors(), faces);
    // Interactive rendering leaves the colours out. Otherwise colours per vertex win over those
    // per face.
    if ((vertexColors || faceColors) && !context.isInteractiveRender()) {
        format |= kColorWord;
        d.content |= GsMeshDescriptor::kColors;
        d.vertexColors = vertexColors;
        if (!vertexColors) {
            d.faceColors = faceColors;
            ++d.perFaceArrays;
        }
    }
    if (context.needsTextureCoordinates(effect)) {
        format |= kTexCoord1;
        const size_t stride = size_t(std::max(set.parameter_stride, 1));
        d.textures[0] = {channel<float>(set.vertex_parameters(), vertices ? (vertices - 1) * stride + 1 : 0), 2,
                         int32_t(stride)};
    }
    // The format bits have to be complete before the builder is made with them.
    GsMeshBuilder builder(*cacheManager, format, kTriangleList);
    d.builder = &builder;
    builder.buildFaceTriangles(d);
    return builder.finish(true);
}

} // namespace

// The first point in double precision; without any, as for single-precision sets, the default
// value.
double3 meshOrigin(const KV_Segment_Set& points) {
    if (!points || points->double_points().empty())
        return {};
    const KV_Point_D& first = points->double_points().front();
    return {first.x, first.y, first.z};
}

AutoPtr<IRenderGeom> buildLineMesh(const KV_Segment_Set& points) {
    DevCacheManager* const cacheManager = caches();
    if (!cacheManager || !points || points->connectivity().empty())
        return nullptr;
    const KV_Segment_Set_Data& set = *points.get();
    const size_t vertices = size_t(set.point_count());
    GsEdgeMeshDescriptor d;
    setPositions(d, set);
    uint32_t format = kPosition;
    d.edgeVertexColors = channel<uint32_t>(set.vertex_colors(), vertices);
    // Counting the edges walks the connectivity, so it is done only when their colours may be
    // used.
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

AutoPtr<IRenderGeom> getPolylineMesh(EffectInstance* effect, GsPolyline& polyline) {
    return findOrBuild(polyline.renderGeometryCache(), renderGeomKey(polylineSeed, effect),
                       [&] { return buildLineMesh(polyline.points()); });
}

AutoPtr<IRenderGeom> getLinestripMesh(EffectInstance* effect, GsLinestrip& linestrip) {
    return findOrBuild(linestrip.renderGeometryCache(), renderGeomKey(linestripSeed, effect),
                       [&] { return buildLineMesh(linestrip.points()); });
}

uint64_t shellMeshKey(GsAttributeContext& context, EffectInstance* effect) {
    // The fields fill 8 + 4 + 4 = 16 bytes without padding, so equal records have equal bytes.
    struct Record {
        uint64_t mapping = 0; ///< texture coordinates belong to a place in the scene
        uint32_t textured = 0;
        uint32_t faceted = 0;
    } record;
    record.textured = context.needsTextureCoordinates(effect);
    record.faceted = context.isFaceted();
    // Left at 0 without texture, so that instances of the shell can share one mesh.
    if (record.textured)
        record.mapping = reinterpret_cast<uintptr_t>(context.drawContext().traits().currentInstance());
    // The record makes a seed of its own, to which the effect's format is then added.
    return renderGeomKey(internRecordKey(shellSeed, record), effect);
}

AutoPtr<IRenderGeom> buildShellMesh(GsAttributeContext& context, EffectInstance* effect, GsTristrip& shell) {
    return findOrBuild(shell.meshCache(), shellMeshKey(context, effect),
                       [&] { return buildFaceMesh(context, effect, shell); });
}
