#pragma once

#include "capture/shells/buildKvShellData.h"
#include "host/ZxCmEntityColor.h"
#include "host/ZxGiEdgeData.h"

#include <vector>

class QorSubEntityTraitsBase;

/// The edge data of a shell or a mesh, in which "by layer" means the layers that single edges lie on. Lives while the
/// entity draws.
class EdgesOnLayers {
public:
    /// Whether any edge takes its colour from a layer of its own.
    template <typename Source>
    static bool isNeeded(const Source& faces) {
        const ZxGiEdgeData* data = faces.edgeData;
        return data && data->layerIds() && (data->colors() || data->trueColors());
    }
    /// Points the source to this data where it is needed.
    template <typename Source>
    EdgesOnLayers(Source& faces, QorSubEntityTraitsBase& traits);
    EdgesOnLayers(const EdgesOnLayers&) = delete;

private:
    ZxGiEdgeData m_data;
    std::vector<ZxCmEntityColor> m_colors;
};
