#pragma once

#include "capture/shells/makeTristrip.h"

class GsLinestrip;
class GsLinestripFacetEdges;

/// The edges as lines, but for those that the edge data hide; a segment is an edge. Without any visible one there is no
/// connectivity.
KV_Segment_Set buildKvEdges(const KvShellSource& shell);
KV_Segment_Set buildKvEdges(const KvMeshSource& mesh);

/// Those edges, when they have selection markers of their own; null otherwise. The faces draw their
/// edges as the visual style wants them, so these are there for picks and highlights only, and the strip of the faces,
/// if there is one, is told. Any thread.
GsPtr<GsLinestrip> makeNamedEdges(const KvShellSource& shell, const GsFaceLook& look, GsTristrip* strip);
GsPtr<GsLinestrip> makeNamedEdges(const KvMeshSource& mesh, const GsFaceLook& look, GsTristrip* strip);

/// For styles with isolines, which draw no edges of faces: those edges when the entity colours or hides single ones,
/// null otherwise. Any thread.
GsPtr<GsLinestripFacetEdges> makeOwnEdges(const KvShellSource& shell, uint32_t drawFlags);
