// Attributes of edges, one entry an edge in walking order, the closing edge last in each loop. Only borrows its arrays.
#pragma once
#include "host/Forward.h"

class ZxGiEdgeData {
public:
    // Null: the array is absent.
    const int16_t* colors() const { return colors_; }
    void setColors(const int16_t* colors) { colors_ = colors; }
    const ZxCmEntityColor* trueColors() const { return trueColors_; }
    void setTrueColors(const ZxCmEntityColor* trueColors) { trueColors_ = trueColors; }
    const ZxDbObjectId* layerIds() const { return layerIds_; }
    void setLayerIds(const ZxDbObjectId* layerIds) { layerIds_ = layerIds; }
    const ZxDbObjectId* linetypeIds() const { return linetypeIds_; }
    void setLinetypeIds(const ZxDbObjectId* linetypeIds) { linetypeIds_ = linetypeIds; }
    const int64_t* selectionMarkers() const { return selectionMarkers_; }
    void setSelectionMarkers(const int64_t* selectionMarkers) { selectionMarkers_ = selectionMarkers; }
    const uint8_t* visibility() const { return visibility_; }
    void setVisibility(const uint8_t* visibility) { visibility_ = visibility; }

private:
    const int16_t* colors_ = nullptr;
    const ZxCmEntityColor* trueColors_ = nullptr;
    const ZxDbObjectId* layerIds_ = nullptr;
    const ZxDbObjectId* linetypeIds_ = nullptr;
    const int64_t* selectionMarkers_ = nullptr;
    const uint8_t* visibility_ = nullptr;
};
