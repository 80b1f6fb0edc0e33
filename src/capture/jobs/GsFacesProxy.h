#pragma once

#include "capture/jobs/GsRegenProxy.h"
#include "capture/shells/makeTristrip.h"
#include "host/ZxCmEntityColor.h"
#include "host/ZxCmTransparency.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGiEdgeData.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiVertexData.h"

/// Owns copies of arrays of any type.
class GsHeldArrays {
public:
    template <typename T>
    const T* hold(const T* source, size_t count) {
        if (!source)
            return nullptr;
        auto copy = std::make_shared<const std::vector<T>>(source, source + count);
        m_arrays.push_back(copy);
        return copy->data();
    }

private:
    std::vector<std::shared_ptr<const void>> m_arrays;
};

/// A shell or a mesh with all that the entity said about it; the triangles are made later. Filled on the main thread,
/// expanded on any other.
template <typename Source>
class GsFacesProxy final : public GsRegenProxy {
public:
    GsFacesProxy(const Source& source, bool autoNormals, GsFaceLook look);
    void expand(GsDrawableList& drawables) override;
    /// Few faces are made sooner than copied, and merge with those around them.
    static bool isWorthwhile(const Source& source);

private:
    GsHeldArrays m_arrays;
    ZxGiFaceData m_faces;
    ZxGiVertexData m_vertices;
    ZxGiEdgeData m_edges;
    Source m_source;
    const bool m_autoNormals;
    const GsFaceLook m_look;
};

using GsShellProxy = GsFacesProxy<KvShellSource>;
using GsMeshProxy = GsFacesProxy<KvMeshSource>;
