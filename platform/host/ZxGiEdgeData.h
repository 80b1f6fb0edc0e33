/// Attributes of edges, one entry an edge. In a shell in walking order, the closing edge last in each loop. In a mesh
/// those along the rows first, row by row, then those from each row to the next. Only borrows its arrays.
/// Linetypes are kept, no picture shows them.
#pragma once
#include "host/Forward.h"

class ZxGiEdgeData {
public:
    /// Null: the array is absent.
    const int16_t* colors() const { return m_colors; }
    void setColors(const int16_t* colors) { m_colors = colors; }
    const ZxCmEntityColor* trueColors() const { return m_trueColors; }
    void setTrueColors(const ZxCmEntityColor* trueColors) { m_trueColors = trueColors; }
    const ZxDbObjectId* layerIds() const { return m_layerIds; }
    void setLayerIds(const ZxDbObjectId* layerIds) { m_layerIds = layerIds; }
    const ZxDbObjectId* linetypeIds() const { return m_linetypeIds; }
    void setLinetypeIds(const ZxDbObjectId* linetypeIds) { m_linetypeIds = linetypeIds; }
    const int64_t* selectionMarkers() const { return m_selectionMarkers; }
    void setSelectionMarkers(const int64_t* selectionMarkers) { m_selectionMarkers = selectionMarkers; }
    const uint8_t* visibility() const { return m_visibility; }
    void setVisibility(const uint8_t* visibility) { m_visibility = visibility; }

private:
    const int16_t* m_colors = nullptr;
    const ZxCmEntityColor* m_trueColors = nullptr;
    const ZxDbObjectId* m_layerIds = nullptr;
    const ZxDbObjectId* m_linetypeIds = nullptr;
    const int64_t* m_selectionMarkers = nullptr;
    const uint8_t* m_visibility = nullptr;
};
