// Attributes of faces, one entry a loop (a hole is a loop) or mesh cell in row order. Only borrows its arrays.
#pragma once
#include "host/Forward.h"

class ZxGiFaceData {
public:
    // Null: the array is absent.
    const int16_t* colors() const { return colors_; }
    void setColors(const int16_t* colors) { colors_ = colors; }
    const ZxCmEntityColor* trueColors() const { return trueColors_; }
    void setTrueColors(const ZxCmEntityColor* trueColors) { trueColors_ = trueColors; }
    const ZxDbObjectId* layerIds() const { return layerIds_; }
    void setLayerIds(const ZxDbObjectId* layerIds) { layerIds_ = layerIds; }
    const int64_t* selectionMarkers() const { return selectionMarkers_; }
    void setSelectionMarkers(const int64_t* selectionMarkers) { selectionMarkers_ = selectionMarkers; }
    const ZxGeVector3d* normals() const { return normals_; }
    void setNormals(const ZxGeVector3d* normals) { normals_ = normals; }
    const uint8_t* visibility() const { return visibility_; }
    void setVisibility(const uint8_t* visibility) { visibility_ = visibility; }
    const ZxDbObjectId* materials() const { return materials_; }
    void setMaterials(const ZxDbObjectId* materials) { materials_ = materials; }
    const ZxGiMapper* mappers() const { return mappers_; }
    void setMappers(const ZxGiMapper* mappers) { mappers_ = mappers; }
    const ZxCmTransparency* transparencies() const { return transparencies_; }
    void setTransparencies(const ZxCmTransparency* transparencies) { transparencies_ = transparencies; }

private:
    const int16_t* colors_ = nullptr;
    const ZxCmEntityColor* trueColors_ = nullptr;
    const ZxDbObjectId* layerIds_ = nullptr;
    const int64_t* selectionMarkers_ = nullptr;
    const ZxGeVector3d* normals_ = nullptr;
    const uint8_t* visibility_ = nullptr;
    const ZxDbObjectId* materials_ = nullptr;
    const ZxGiMapper* mappers_ = nullptr;
    const ZxCmTransparency* transparencies_ = nullptr;
};
