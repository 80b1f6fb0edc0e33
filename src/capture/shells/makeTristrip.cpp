/*
 * Makes triangle strips from host shells and meshes and draws shells whose faces differ in
 * material, mapper or layer. The checks come first, because the later steps walk the face list and
 * count cells without testing them again. drawInRuns then cuts a shell into runs, sets the traits
 * for each and hands it to a callback. makeTristrip builds the triangles, brings the markers into
 * their order and lets finish translate the look into flags of the strip.
 */
#include "capture/shells/makeTristrip.h"
#include "capture/areFinite.h"

#include "capture/shells/ColorSourceResolver.h"
#include "capture/shells/ShellPacker.h"
#include "capture/shells/forEachEdge.h"
#include "common/GsHostQueries.h"
#include "drawables/primitives/GsBandArcs.h"
#include "drawables/primitives/GsTristrip.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbGlobals.h"
#include "host/ZxGiEdgeData.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiMapper.h"
#include "host/ZxGiSubEntityTraits.h"
#include "host/ZxGiVertexData.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

enum DrawFlag : uint32_t { kNoFaceNormals = 0x1, kKeepNormals = 0x4, kNotMerged = 0x40 };

/// Where the face list goes on behind the face at this place and its holes.
uint32_t nextFace(const KvShellSource& shell, uint32_t at) {
    // The loop at the given place is passed in any case, then the holes behind it. In
    // 4,0,1,2,3,-3,4,5,6,3,... a start at 0 goes to 5, finds the hole and stops at 9. Behind the
    // last face the result is the size of the list.
    do
        at += uint32_t(std::abs(shell.faceList[at])) + 1;
    while (at < shell.faceListSize && shell.faceList[at] < 0);
    return at;
}

/// What tells the runs of a shell apart.
struct RunKey {
    // Each array is null when the host gives none, and has one entry for each face; holes don't
    // count.
    const ZxDbObjectId* materials;
    const ZxGiMapper* mappers;
    const ZxDbObjectId* layers;

    explicit RunKey(const ZxGiFaceData* data)
        : materials(data ? data->materials() : nullptr), mappers(data ? data->mappers() : nullptr),
          layers(data ? data->layerIds() : nullptr) {}
    bool isGiven() const { return materials || mappers || layers; }
    bool areEqual(size_t a, size_t b) const {
        // A property that isn't given can't differ, and its null array isn't read.
        return (!materials || materials[a] == materials[b]) && (!mappers || mappers[a] == mappers[b]) &&
               (!layers || layers[a] == layers[b]);
    }
};

/// A run of packed faces as a shell.
struct PackedShell {
    ZxGiEdgeData edges;
    ZxGiFaceData faces;
    ZxGiVertexData vertices;
    // Points into the packer's arrays and at the members above. It is good only while this object
    // stays where it is and the packer is neither reset nor filled further.
    KvShellSource shell;

    PackedShell(const ShellPacker& packer, const ZxGiVertexData* source) {
        packer.fillEdgeData(edges);
        packer.fillFaceData(faces);
        packer.fillVertexData(vertices);
        // The orientation holds for the shell as a whole, so it is taken from the source and not
        // from the packed vertices.
        if (source)
            vertices.setOrientationFlag(source->orientationFlag());
        shell = {uint32_t(packer.points.size()),
                 packer.points.data(),
                 uint32_t(packer.faceList.size()),
                 packer.faceList.data(),
                 &edges,
                 &faces,
                 &vertices};
    }
};

/// The marker of each triangle, in the order of the strips.
std::vector<int64_t> markersOfTriangles(const KvShellResult& result) {
    std::vector<int64_t> markers;
    const auto strips = result.set->connectivity();
    // The shortest strip has four entries: two points, then a point with its segment. From there
    // each pair adds a triangle, so 0,1,2,5,~3,~5 yields the marker of segment 5 twice.
    for (size_t at = 0; at + 3 < strips.size();) {
        at += 2;
        for (bool ends = false; !ends && at + 1 < strips.size(); at += 2) {
            // A complemented point closes its strip; what follows starts with two points again.
            ends = strips[at] < 0;
            // The last segment number of the whole list is complemented as well and must be turned
            // back before it serves as index.
            const size_t segment = size_t(strips[at + 1] < 0 ? ~strips[at + 1] : strips[at + 1]);
            markers.push_back(segment < result.markers.size() ? result.markers[segment] : 0);
        }
    }
    return markers;
}

// Moves the colours out of the result, so the caller can't use those afterwards.
GsPtr<GsTristrip> finish(KvShellResult& result, std::vector<int64_t> triangleMarkers, const ZxGiFaceData* faces,
                         const ZxGiVertexData* vertices, const GsFaceLook& look) {
    uint32_t drawFlags = look.drawFlags;
    const bool hasNormals = (faces && faces->normals()) || (vertices && vertices->normals());
    // When neither faces nor vertices bring normals, the strip is flagged accordingly, unless the
    // entity's flags ask to keep them.
    if (!hasNormals && !(drawFlags & kKeepNormals))
        drawFlags |= kNoFaceNormals;
    const GsPtr<GsTristrip> strip(new GsTristrip(result.set, drawFlags));
    strip->primitiveFlags = look.primitiveFlags;
    strip->selectionMarker = look.selectionMarker;
    strip->selectionFlags = look.selectionFlags;
    strip->selectionWordB = look.selectionWordB;
    strip->selectionWordC = look.selectionWordC;
    if (drawFlags & kNotMerged)
        strip->primitiveFlags |= GsGeometry::kNeverMerged;
    const GsFigureState& figure = look.figure;
    const GsFigureState::CurvePieceKind kind = figure.curvePieceKind;
    if (figure.isFilledArea || look.alwaysFilled)
        strip->tristripFlags |= GsTristrip::kAlwaysFilled;
    if ((figure.polylineInProgress && !figure.hasThickness) || kind == GsFigureState::kGlyph)
        strip->tristripFlags |= GsTristrip::kWithoutEdges;
    if (figure.polylineInProgress || figure.isExtrusion)
        strip->tristripFlags |= GsTristrip::kCutByHost;
    // Areas that cross themselves have further points.
    if (kind == GsFigureState::kBand && result.set->point_count() == result.loopCount * 4) {
        strip->tristripFlags |= GsTristrip::kBands;
        // Arcs are matched to bands by their place, so they are used only if there is one piece
        // for each loop.
        if (figure.bandArcs && figure.bandArcs->pieces.size() == size_t(result.loopCount))
            strip->setBandArcs(figure.bandArcs);
    }
    if (kind == GsFigureState::kGlyph)
        strip->tristripFlags |= GsTristrip::kLetters;
    strip->setColorSpecs(std::move(result.vertexColors), std::move(result.faceColors));
    const auto differs = [&look](int64_t own) { return own != look.selectionMarker; };
    // One differing triangle is enough to store the whole list. Otherwise the strip's single
    // marker says the same with less memory.
    if (!look.oneMarker && std::ranges::any_of(triangleMarkers, differs))
        strip->setFaceMarkers(std::move(triangleMarkers));
    return strip;
}

/// Edges that are hidden or have colours; all others look alike.
template <typename Source>
std::vector<GsTristrip::EdgeLook> edgeLooksOf(const Source& faces) {
    // An empty list means that no edge differs from the common look.
    std::vector<GsTristrip::EdgeLook> looks;
    const ZxGiEdgeData* data = faces.edgeData;
    if (!data || !(data->colors() || data->trueColors() || data->visibility()))
        return looks;
    const ColorSourceResolver colors(nullptr, data->colors(), data->trueColors());
    forEachEdge(faces, [&](int32_t from, int32_t to, int32_t edge) {
        const bool isHidden = data->visibility() && data->visibility()[edge] == 0;
        // If there are colours, every edge gets an entry; otherwise only the hidden ones do. Those
        // are listed and not left out, since a missing entry would count as an ordinary edge.
        if (isHidden || colors.hasColors())
            looks.push_back(
                {from, to, colors.hasColors() ? colors.colorKind(size_t(edge)) : GsColorValue::none(), isHidden});
    });
    return looks;
}

} // namespace

bool GsFigureState::widePlineFillMode() const {
    const ZxDbDatabase* database = hostGlobals().workingDatabase();
    // Without a working database there is no fill mode to ask for, and the answer is false.
    return polylineInProgress && !hasThickness && database && database->fillmode();
}

GsPtr<GsTristrip> makeTristrip(const KvShellSource& shell, bool autoNormals, const GsFaceLook& look,
                               GsViewState* view) {
    KvShellResult result = buildKvShellData(shell, view, autoNormals);
    // Without triangles (all faces are hidden, or holes) the points in their order would count as a strip.
    if (result.set->connectivity().empty())
        return nullptr;
    std::vector<int64_t> markers;
    // The builder's markers go by segment, while the strip wants one for each triangle.
    if (!result.markers.empty())
        markers = markersOfTriangles(result);
    const GsPtr<GsTristrip> strip = finish(result, std::move(markers), shell.faceData, shell.vertexData, look);
    strip->setEdgeLooks(edgeLooksOf(shell));
    return strip;
}

GsPtr<GsTristrip> makeTristrip(const KvMeshSource& mesh, bool autoNormals, const GsFaceLook& look, GsViewState* view) {
    // Three rows of four points have 2 * 3 = 6 cells. Fewer than two rows or columns would make
    // this zero or wrap around; checkMesh rules that out.
    const size_t cells = size_t(mesh.rows - 1) * (mesh.columns - 1);
    const uint8_t* visibility = mesh.faceData ? mesh.faceData->visibility() : nullptr;
    // Tested before the build, so a wholly hidden mesh costs no triangles.
    if (visibility && std::none_of(visibility, visibility + cells, [](uint8_t visible) { return visible; }))
        return nullptr;
    KvShellResult result = buildKvMeshData(mesh, view, autoNormals);
    std::vector<int64_t> markers;
    if (const int64_t* cellMarkers = mesh.faceData ? mesh.faceData->selectionMarkers() : nullptr)
        for (size_t cell = 0; cell < cells; ++cell)
            if (!visibility || visibility[cell])
                markers.insert(markers.end(), 2, cellMarkers[cell]);
    const GsPtr<GsTristrip> strip = finish(result, std::move(markers), mesh.faceData, mesh.vertexData, look);
    strip->tristripFlags |= GsTristrip::kCells;
    strip->setEdgeLooks(edgeLooksOf(mesh));
    return strip;
}

bool checkShell(KvShellSource& shell) {
    // The order matters: null pointers are ruled out before the list and the points are read. The
    // loop below steps by the counts in the list and relies on isValidFaceList for them.
    if (!shell.points || !shell.faceList || shell.pointCount < 3 ||
        !isValidFaceList(shell.pointCount, shell.faceListSize, shell.faceList) ||
        !areFinite(shell.points, shell.pointCount))
        return false;
    // Holes without a face have no data: those of the faces would be read one too far.
    while (shell.faceListSize > 0 && shell.faceList[0] < 0) {
        const uint32_t length = uint32_t(-shell.faceList[0]) + 1;
        shell.faceList += length;
        shell.faceListSize -= length;
        // Edge numbers count from the start of the list, holes included. Cutting off a hole of
        // three edges would shift them all by three, so the edge data go. Face data are
        // unaffected, as a hole has no face number.
        shell.edgeData = nullptr;
    }
    return shell.faceListSize > 0;
}

bool checkMesh(const KvMeshSource& mesh) {
    // Two triangles for each cell and their vertices must be countable.
    constexpr uint64_t most = 1u << 28;
    // The product is formed in 64 bits: 65536 by 65536 gives 4294967296 and fails, where 32 bits
    // would wrap to 0. The points are read only after the size is accepted.
    return mesh.rows >= 2 && mesh.columns >= 2 && uint64_t(mesh.rows) * mesh.columns <= most && mesh.points &&
           areFinite(mesh.points, size_t(mesh.rows) * mesh.columns);
}

void drawInRuns(const KvShellSource& shell, ZxGiSubEntityTraits& traits, ZxDbObjectId ownMaterial,
                const std::function<void(const KvShellSource&)>& draw) {
    const RunKey key(shell.faceData);
    if (!key.isGiven()) {
        draw(shell);
        return;
    }
    bool areAlike = true;
    size_t face = 0;
    // Comparing with face 0 suffices, and the search ends at the first face that differs.
    for (uint32_t at = 0; at < shell.faceListSize && areAlike; at = nextFace(shell, at), ++face)
        areAlike = key.areEqual(0, face);

    const ZxDbObjectId formerLayer = traits.layerId();
    const ZxGiMapper* current = traits.mapper();
    // Copied, since the traits get another mapper while the runs are drawn. No mapper counts as
    // identity.
    const ZxGiMapper formerMapper = current ? *current : ZxGiMapper::kIdentity;
    // These follow what the traits hold, so that a setter is called only on a change. The material
    // starts from the entity's own and isn't read from the traits.
    ZxDbObjectId material = ownMaterial, layer = formerLayer;
    ZxGiMapper mapper = formerMapper;
    bool mapperChanged = false;
    // A face without a layer or a material has that of the shell.
    const auto drawLike = [&](size_t face, const KvShellSource& run) {
        const ZxDbObjectId newLayer = key.layers && !key.layers[face].isNull() ? key.layers[face] : formerLayer;
        if (newLayer != layer)
            traits.setLayer(layer = newLayer);
        const ZxDbObjectId newMaterial =
            key.materials && !key.materials[face].isNull() ? key.materials[face] : ownMaterial;
        if (newMaterial != material)
            traits.setMaterial(material = newMaterial);
        // If the traits had no mapper, the first one is set even when it is the identity.
        if (key.mappers && (!current || !(key.mappers[face] == mapper))) {
            mapper = key.mappers[face];
            // The traits get the address of a local that lives through all draws, not that of the
            // host's array.
            traits.setMapper(&mapper);
            current = &mapper;
            mapperChanged = true;
        }
        draw(run);
    };
    if (areAlike) {
        // A single run needs no packing; the caller's shell is drawn as it is, with its edge and
        // face numbers.
        drawLike(0, shell);
    } else {
        ShellPacker packer(int32_t(shell.pointCount), int32_t(shell.faceListSize));
        face = 0;
        // The reset comes after the draw, since the packed shell points into the packer.
        for (uint32_t at = 0; at < shell.faceListSize; packer.reset()) {
            const size_t first = face;
            // Only neighbours are joined: faces with materials A, A, B, A make three runs, which
            // keeps the order of drawing.
            do {
                // No position is passed, so this must be called once for each face, in step with
                // the two counters below.
                packShellFace(packer, shell.points, shell.faceList, shell.edgeData, shell.faceData, shell.vertexData);
                at = nextFace(shell, at);
                ++face;
            } while (at < shell.faceListSize && key.areEqual(first, face));
            // The first face is numbered in the whole shell, as the key's arrays are, and not in
            // the run. The temporary lives until drawLike returns.
            drawLike(first, PackedShell(packer, shell.vertexData).shell);
        }
    }
    // The last run may have left other values behind; each is put back only if it differs from the
    // former one.
    if (layer != formerLayer)
        traits.setLayer(formerLayer);
    if (material != ownMaterial)
        traits.setMaterial(ownMaterial);
    if (mapperChanged && !(mapper == formerMapper))
        traits.setMapper(&formerMapper);
}
