#pragma once

#include "capture/geometry/GsFigureState.h"
#include "capture/shells/buildKvShellData.h"
#include "common/GsPtr.h"
#include "host/ZxDbObjectId.h"

#include <functional>
#include <vector>

class GsTristrip;
class ZxGiSubEntityTraits;

// Shells and meshes as triangle strips, for both ways of capture.

/// What holds for a shell or a mesh as a whole when an entity draws it: enough to work it out later and elsewhere.
struct GsFaceLook {
    GsFigureState figure;
    uint32_t drawFlags = 0;
    uint32_t primitiveFlags = 0;
    int64_t selectionMarker = 0;
    uint32_t selectionFlags = 0, selectionWordB = 0, selectionWordC = 0;
    bool oneMarker = false;    ///< for all faces, whatever their own are
    bool alwaysFilled = false; ///< also in styles that hide faces
};

/// Null when there are no triangles. Without a view colours wait for the one that draws; then any
/// thread may call this.
GsPtr<GsTristrip> makeTristrip(const KvShellSource& shell, bool autoNormals, const GsFaceLook& look, GsViewState* view);
GsPtr<GsTristrip> makeTristrip(const KvMeshSource& mesh, bool autoNormals, const GsFaceLook& look, GsViewState* view);

/// Whether the faces can be drawn: all points and the whole list are sound. Holes in front of the first face are left
/// out, and the data of edges with them.
bool checkShell(KvShellSource& shell);
bool checkMesh(const KvMeshSource& mesh);

/// Draws a shell in runs of faces that share material, mapper and layer, each with the entity's traits set to them; the
/// former ones come back. The entity's own material is null unless it has set one: what it has from its layer or its
/// block isn't for good.
void drawInRuns(const KvShellSource& shell, ZxGiSubEntityTraits& traits, ZxDbObjectId ownMaterial,
                const std::function<void(const KvShellSource&)>& draw);
