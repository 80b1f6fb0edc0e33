/// Attributes of vertices, one entry a vertex. Only borrows its arrays.
#pragma once
#include "host/Forward.h"

class ZxGiVertexData {
public:
    /// Null: the array is absent.
    const ZxGeVector3d* normals() const { return m_normals; }
    void setNormals(const ZxGeVector3d* normals) { m_normals = normals; }
    const ZxCmEntityColor* trueColors() const { return m_trueColors; }
    void setTrueColors(const ZxCmEntityColor* trueColors) { m_trueColors = trueColors; }
    /// Where a material's pictures lie: 0, 0 is their lower left corner, 1, 1 the upper right one. Transforms of
    /// mappers don't move them. Only channel 0 is used.
    const ZxGePoint3d* mappingCoords(int channel) const { return channel == 0 ? m_mappingCoords : nullptr; }
    void setMappingCoords(int channel, const ZxGePoint3d* coords) {
        if (channel == 0)
            m_mappingCoords = coords;
    }
    int32_t orientationFlag() const { return m_orientationFlag; }
    void setOrientationFlag(int32_t flag) { m_orientationFlag = flag; }

private:
    const ZxGeVector3d* m_normals = nullptr;
    const ZxCmEntityColor* m_trueColors = nullptr;
    const ZxGePoint3d* m_mappingCoords = nullptr;
    int32_t m_orientationFlag = 0;
};
