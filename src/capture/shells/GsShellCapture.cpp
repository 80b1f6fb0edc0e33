// Shells and meshes of host entities.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/shells/GsShellInfoProvider.h"
#include "capture/shells/ShellPacker.h"
#include "capture/shells/buildKvShellData.h"
#include "common/GsHostQueries.h"
#include "drawables/primitives/GsTristrip.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbGlobals.h"
#include "host/ZxGiEdgeData.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiMapper.h"
#include "host/ZxGiVertexData.h"
#include "scene/GsContainer.h"
#include "scene/GsViewState.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

/// What containers are told about the faces that they hold.
enum ContainerFlag : uint32_t { kHasFaces = 0x1, kHasFaceColors = 0x10 };
enum DrawFlag : uint32_t { kNoFaceNormals = 0x1, kKeepNormals = 0x4, kNotMerged = 0x40 };

bool areFinite(const ZxGePoint3d* points, size_t count) {
    // What lies beyond can't be drawn either: the renderer counts in single precision.
    return std::all_of(points, points + count, [](const ZxGePoint3d& p) {
        return std::abs(p.x) < 1e30 && std::abs(p.y) < 1e30 && std::abs(p.z) < 1e30;
    });
}

/// Where the face list goes on behind the face at this place and its holes.
uint32_t nextFace(const KvShellSource& shell, uint32_t at) {
    do
        at += uint32_t(std::abs(shell.faceList[at])) + 1;
    while (at < shell.faceListSize && shell.faceList[at] < 0);
    return at;
}

/// Material and mapper of single faces.
struct FaceLook {
    const ZxDbObjectId* materials;
    const ZxGiMapper* mappers;

    explicit FaceLook(const ZxGiFaceData* data)
        : materials(data ? data->materials() : nullptr), mappers(data ? data->mappers() : nullptr) {}
    bool isGiven() const { return materials || mappers; }
    bool areEqual(size_t a, size_t b) const {
        return (!materials || materials[a] == materials[b]) && (!mappers || mappers[a] == mappers[b]);
    }
};

/// A run of packed faces as a shell.
struct PackedShell {
    ZxGiFaceData faces;
    ZxGiVertexData vertices;
    KvShellSource shell;

    PackedShell(const ShellPacker& packer, const ZxGiVertexData* source) {
        packer.fillFaceData(faces);
        packer.fillVertexData(vertices);
        if (source)
            vertices.setOrientationFlag(source->orientationFlag());
        shell = {uint32_t(packer.points.size()),
                 packer.points.data(),
                 uint32_t(packer.faceList.size()),
                 packer.faceList.data(),
                 &faces,
                 &vertices};
    }
};

/// The marker of each triangle, in the order of the strips.
std::vector<int64_t> markersOfTriangles(const KvShellResult& result) {
    std::vector<int64_t> markers;
    const auto strips = result.set->connectivity();
    for (size_t at = 0; at + 3 < strips.size();) {
        at += 2;
        for (bool ends = false; !ends && at + 1 < strips.size(); at += 2) {
            ends = strips[at] < 0;
            const size_t segment = size_t(strips[at + 1] < 0 ? ~strips[at + 1] : strips[at + 1]);
            markers.push_back(segment < result.markers.size() ? result.markers[segment] : 0);
        }
    }
    return markers;
}

} // namespace

ZxDbObjectId GsShellInfoProviderLegacy::layer() const { return m_traits.layerId(); }
void GsShellInfoProviderLegacy::setLayer(ZxDbObjectId layer) { m_traits.setLayer(layer); }
bool GsShellInfoProviderLegacy::layerFlag() const { return m_traits.layerState(); }
bool GsShellInfoProviderLegacy::isRecording() const { return m_traits.recording; }
void GsShellInfoProviderLegacy::setRecording(bool on) { m_traits.recording = on; }

bool GsGeometryCollector::shell(uint32_t count, const ZxGePoint3d* points, uint32_t faceListSize,
                                const int32_t* faceList, const ZxGiEdgeData* edgeData, const ZxGiFaceData* faceData,
                                const ZxGiVertexData* vertexData, bool autoNormals) {
    if (!points || !faceList || count < 3 || faceListSize == 0 || !isValidFaceList(count, faceListSize, faceList) ||
        !areFinite(points, count) || !beginPrimitive())
        return false;
    // Holes without a face have no data: those of the faces would be read one too far.
    while (faceListSize > 0 && faceList[0] < 0) {
        const uint32_t length = uint32_t(-faceList[0]) + 1;
        faceList += length;
        faceListSize -= length;
        edgeData = nullptr;
    }
    if (faceListSize == 0)
        return false;
    const KvShellSource shell{count, points, faceListSize, faceList, faceData, vertexData};
    const FaceLook look(faceData);
    if (look.isGiven()) {
        size_t faces = 0;
        bool areAlike = true;
        for (uint32_t at = 0; at < faceListSize && areAlike; at = nextFace(shell, at), ++faces)
            areAlike = look.areEqual(0, faces);
        if (faces < 2 || !areAlike)
            return drawShellSplit(shell, edgeData, autoNormals);
    }
    return drawShellTristrip(shell, autoNormals);
}

bool GsGeometryCollector::drawShellSplit(const KvShellSource& shell, const ZxGiEdgeData* edgeData, bool autoNormals) {
    QorSubEntityTraitsBase& entity = traits();
    const FaceLook look(shell.faceData);
    const ZxDbObjectId formerMaterial = entity.materialId();
    const ZxGiMapper* current = entity.mapper();
    const ZxGiMapper formerMapper = current ? *current : ZxGiMapper::kIdentity;
    ZxDbObjectId material = formerMaterial;
    ZxGiMapper mapper = formerMapper;
    bool mapperChanged = false;

    ShellPacker packer(int32_t(shell.pointCount), int32_t(shell.faceListSize));
    size_t face = 0;
    bool stop = false;
    for (uint32_t at = 0; at < shell.faceListSize;) {
        const size_t first = face;
        do {
            packShellFace(packer, shell.points, shell.faceList, edgeData, shell.faceData, shell.vertexData);
            at = nextFace(shell, at);
            ++face;
        } while (at < shell.faceListSize && look.areEqual(first, face));

        // A face without a material has that of the shell.
        const ZxDbObjectId wanted =
            look.materials && !look.materials[first].isNull() ? look.materials[first] : formerMaterial;
        if (wanted != material)
            entity.setMaterial(material = wanted);
        if (look.mappers && (!current || !(look.mappers[first] == mapper))) {
            mapper = look.mappers[first];
            entity.setMapper(&mapper);
            current = &mapper;
            mapperChanged = true;
        }
        stop |= drawShellTristrip(PackedShell(packer, shell.vertexData).shell, autoNormals);
        packer.reset();
    }
    if (material != formerMaterial)
        entity.setMaterial(formerMaterial);
    if (mapperChanged && !(mapper == formerMapper))
        entity.setMapper(&formerMapper);
    return stop;
}

void GsGeometryCollector::addTristrip(KvShellResult& result, std::vector<int64_t> triangleMarkers, bool hasNormals,
                                      bool isMesh) {
    const QorSubEntityTraitsBase& entity = traits();
    uint32_t drawFlags = entity.drawFlags();
    if (!hasNormals && !(drawFlags & kKeepNormals))
        drawFlags |= kNoFaceNormals;
    if (target())
        target()->setFlags(kHasFaces | (result.set->segment_colors().empty() ? 0u : uint32_t(kHasFaceColors)));
    const GsPtr<GsTristrip> strip(new GsTristrip(result.set, drawFlags));
    if (drawFlags & kNotMerged)
        strip->primitiveFlags |= GsGeometry::kNeverMerged;
    if (isFilledArea || (isMesh && widePlineFillMode()))
        strip->tristripFlags |= GsTristrip::kAlwaysFilled;
    if ((polylineInProgress && !hasThickness) || curvePieceKind == kGlyph)
        strip->tristripFlags |= GsTristrip::kWithoutEdges;
    if (polylineInProgress)
        strip->tristripFlags |= GsTristrip::kWidePolyline;
    // Areas that cross themselves have further points.
    if (curvePieceKind == kBand && result.set->point_count() == result.loopCount * 4)
        strip->tristripFlags |= GsTristrip::kBands;
    if (curvePieceKind == kGlyph)
        strip->tristripFlags |= GsTristrip::kLetters;
    strip->setColorSpecs(std::move(result.vertexColors), std::move(result.faceColors));
    const int64_t marker = entity.currentSelectionMarker();
    const auto differs = [marker](int64_t own) { return own != marker; };
    if (target() && !entity.isMarkerOverridden() && std::ranges::any_of(triangleMarkers, differs))
        strip->setFaceMarkers(std::move(triangleMarkers));
    add(strip, marker);
}

bool GsGeometryCollector::drawShellTristrip(const KvShellSource& shell, bool autoNormals) {
    if (!target() && !isShown())
        return false;
    GsShellInfoProviderLegacy provider(traits());
    KvShellResult result = buildKvShellData(shell, &view(), &provider, autoNormals);
    // Without triangles (all faces are hidden, or holes) the points in their order would count as a strip.
    if (result.set->connectivity().empty())
        return false;
    const bool hasNormals =
        (shell.faceData && shell.faceData->normals()) || (shell.vertexData && shell.vertexData->normals());
    addTristrip(result, result.markers.empty() ? std::vector<int64_t>() : markersOfTriangles(result), hasNormals,
                false);
    return false;
}

bool GsGeometryCollector::mesh(uint32_t rows, uint32_t columns, const ZxGePoint3d* points, const ZxGiEdgeData* edgeData,
                               const ZxGiFaceData* faceData, const ZxGiVertexData* vertexData, bool autoNormals) {
    // Two triangles for each cell and their vertices must be countable.
    constexpr uint64_t most = 1u << 28;
    if (rows < 2 || columns < 2 || uint64_t(rows) * columns > most || !points ||
        !areFinite(points, size_t(rows) * columns) || !beginPrimitive())
        return false;
    const size_t cells = size_t(rows - 1) * (columns - 1);
    const uint8_t* visibility = faceData ? faceData->visibility() : nullptr;
    if (visibility && std::none_of(visibility, visibility + cells, [](uint8_t visible) { return visible; }))
        return false;
    KvShellResult result =
        buildKvMeshData({rows, columns, points, edgeData, faceData, vertexData}, &view(), autoNormals);
    std::vector<int64_t> markers;
    if (const int64_t* cellMarkers = faceData ? faceData->selectionMarkers() : nullptr)
        for (size_t cell = 0; cell < cells; ++cell)
            if (!visibility || visibility[cell])
                markers.insert(markers.end(), 2, cellMarkers[cell]);
    const bool hasNormals = (faceData && faceData->normals()) || (vertexData && vertexData->normals());
    addTristrip(result, std::move(markers), hasNormals, true);
    return false;
}

bool GsGeometryCollector::widePlineFillMode() const {
    const ZxDbDatabase* database = hostGlobals().workingDatabase();
    return polylineInProgress && !hasThickness && database && database->fillmode();
}
