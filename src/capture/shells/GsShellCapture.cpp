// Shells and meshes of host entities.

#include "capture/GsGeometryCollector.h"
#include "capture/QorDrawState.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/jobs/GsFacesProxy.h"
#include "capture/shells/EdgesOnLayers.h"
#include "capture/shells/makeNamedEdges.h"
#include "capture/shells/makeTristrip.h"
#include "drawables/primitives/GsLinestripFacetEdges.h"
#include "drawables/primitives/GsTristrip.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiVertexData.h"
#include "scene/GsContainer.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

namespace {
/// What containers are told about the faces that they hold.
enum ContainerFlag : uint32_t { kHasFaces = 0x1, kHasFaceColors = 0x10 };
} // namespace

// Gathers what the faces need from the entity's traits and the view's current attributes at the
// moment of the call. The look therefore has to be taken after the traits are set for the faces in
// question; drawFaces() takes a new one on each call.
GsFaceLook GsGeometryCollector::faceLook(bool isMesh) const {
    const QorSubEntityTraitsBase& entity = traits();
    const GsAttributeBundle::CommonAttributes& common = view().traits().bundle().common();
    GsFaceLook look{.figure = *this, .drawFlags = entity.drawFlags()};
    look.primitiveFlags = entity.selectionGeom() ? uint32_t(GsGeometry::kSelectionOnly) : 0u;
    look.selectionMarker = entity.currentSelectionMarker();
    look.selectionFlags = common.selectionFlags.value;
    look.selectionWordB = common.selectionMarker.value;
    look.selectionWordC = common.selectionMarkerExtra.value;
    // A single marker serves all faces when there is no target container or when the entity's
    // marker is overridden.
    look.oneMarker = !target() || entity.isMarkerOverridden();
    // Applies to meshes only; for a shell it is false whatever the fill mode says.
    look.alwaysFilled = isMesh && widePlineFillMode();
    return look;
}

// Draws one source as a strip of triangles plus its edges, or leaves a proxy for a large one. The
// result is false on each path, so it tells nothing about success.
template <typename Source>
bool GsGeometryCollector::drawFaces(const Source& faces, bool autoNormals) {
    const GsFaceLook look = faceLook(std::is_same_v<Source, KvMeshSource>);
    // Without a target nothing counts as large, so the faces are then built at once.
    const bool isLarge = target() && GsFacesProxy<Source>::isWorthwhile(faces);
    if (isLarge && m_draw.expandsProxies) {
        const bool hasColors = faces.faceData && (faces.faceData->colors() || faces.faceData->trueColors());
        // No strip exists yet on this path, so whether there are colours is judged from the
        // source's face data. The flags are set even if the proxy is then left out because of an
        // undefined transform.
        target()->setFlags(kHasFaces | (hasColors ? uint32_t(kHasFaceColors) : 0u));
        if (m_undefinedTransforms == 0)
            m_batcher.addDrawableBatched(GsPtr<GsDrawable>(new GsFacesProxy<Source>(faces, autoNormals, look)));
        return false;
    }
    if (isLarge)
        view().walk().drawsAtOnce = false; // what follows may be as large
    const GsPtr<GsTristrip> strip = makeTristrip(faces, autoNormals, look, &view());
    if (!strip)
        return false;
    // Here the finished strip decides: the colour flag is set only if its segments hold colours.
    if (target())
        target()->setFlags(kHasFaces | (strip->segmentSet()->segment_colors().empty() ? 0u : uint32_t(kHasFaceColors)));
    // The edges are made from the strip as well as the source, so the strip must come first. They
    // are added after it, under the same marker.
    const GsPtr<GsLinestrip> edges = makeNamedEdges(faces, look, strip.get());
    add(strip, look.selectionMarker);
    if (edges)
        add(edges, look.selectionMarker);
    return false;
}

bool GsGeometryCollector::shell(uint32_t count, const ZxGePoint3d* points, uint32_t faceListSize,
                                const int32_t* faceList, const ZxGiEdgeData* edgeData, const ZxGiFaceData* faceData,
                                const ZxGiVertexData* vertexData, bool autoNormals) {
    KvShellSource shell{count, points, faceListSize, faceList, edgeData, faceData, vertexData};
    if (!checkShell(shell) || !beginPrimitive())
        return false;
    // Must be a named local: it may point shell.edgeData into itself, and both the runs and the
    // facet edges below read from there.
    const EdgesOnLayers edges(shell, traits());
    // The shell may be handed over in several runs, and each is drawn by its own drawFaces() call.
    // The test for being shown sits inside, so it is made anew for each run.
    drawInRuns(shell, traits(), traits().ownValues().material, [&](const KvShellSource& run) {
        if (target() || isShown())
            drawFaces(run, autoNormals);
    });
    // These edges are made once from the whole shell rather than per run, and come after its
    // faces.
    if (target() || isShown())
        if (const GsPtr<GsLinestripFacetEdges> own = makeOwnEdges(shell, traits().drawFlags()))
            add(GsPtr<GsGeometry>(own.get()));
    return false;
}

bool GsGeometryCollector::mesh(uint32_t rows, uint32_t columns, const ZxGePoint3d* points, const ZxGiEdgeData* edgeData,
                               const ZxGiFaceData* faceData, const ZxGiVertexData* vertexData, bool autoNormals) {
    KvMeshSource mesh{rows, columns, points, edgeData, faceData, vertexData};
    if (!checkMesh(mesh) || !beginPrimitive())
        return false;
    // Lives until drawFaces() has returned, for the same reason as in shell(). A mesh isn't split
    // into runs.
    const EdgesOnLayers edges(mesh, traits());
    return drawFaces(mesh, autoNormals);
}
