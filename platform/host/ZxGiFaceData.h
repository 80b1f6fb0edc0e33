/// Attributes of faces, one entry a face (holes have none of their own) or mesh cell in row order. Only borrows its
/// arrays. Transparencies are kept, no picture shows them; materials and mappers count in shells, not in meshes.
#pragma once
#include "host/Forward.h"

class ZxGiFaceData {
public:
    /// Null: the array is absent.
    const int16_t* colors() const { return m_colors; }
    void setColors(const int16_t* colors) { m_colors = colors; }
    const ZxCmEntityColor* trueColors() const { return m_trueColors; }
    void setTrueColors(const ZxCmEntityColor* trueColors) { m_trueColors = trueColors; }
    const ZxDbObjectId* layerIds() const { return m_layerIds; }
    void setLayerIds(const ZxDbObjectId* layerIds) { m_layerIds = layerIds; }
    const int64_t* selectionMarkers() const { return m_selectionMarkers; }
    void setSelectionMarkers(const int64_t* selectionMarkers) { m_selectionMarkers = selectionMarkers; }
    const ZxGeVector3d* normals() const { return m_normals; }
    void setNormals(const ZxGeVector3d* normals) { m_normals = normals; }
    const uint8_t* visibility() const { return m_visibility; }
    void setVisibility(const uint8_t* visibility) { m_visibility = visibility; }
    const ZxDbObjectId* materials() const { return m_materials; }
    void setMaterials(const ZxDbObjectId* materials) { m_materials = materials; }
    const ZxGiMapper* mappers() const { return m_mappers; }
    void setMappers(const ZxGiMapper* mappers) { m_mappers = mappers; }
    const ZxCmTransparency* transparencies() const { return m_transparencies; }
    void setTransparencies(const ZxCmTransparency* transparencies) { m_transparencies = transparencies; }

private:
    const int16_t* m_colors = nullptr;
    const ZxCmEntityColor* m_trueColors = nullptr;
    const ZxDbObjectId* m_layerIds = nullptr;
    const int64_t* m_selectionMarkers = nullptr;
    const ZxGeVector3d* m_normals = nullptr;
    const uint8_t* m_visibility = nullptr;
    const ZxDbObjectId* m_materials = nullptr;
    const ZxGiMapper* m_mappers = nullptr;
    const ZxCmTransparency* m_transparencies = nullptr;
};
