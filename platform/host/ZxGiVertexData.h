// Attributes of vertices, one entry a vertex. Only borrows its arrays.
#pragma once
#include "host/Forward.h"

class ZxGiVertexData {
public:
    // Null: the array is absent.
    const ZxGeVector3d* normals() const { return normals_; }
    void setNormals(const ZxGeVector3d* normals) { normals_ = normals; }
    const ZxCmEntityColor* trueColors() const { return trueColors_; }
    void setTrueColors(const ZxCmEntityColor* trueColors) { trueColors_ = trueColors; }
    // Only channel 0 is used.
    const ZxGePoint3d* mappingCoords(int channel) const { return channel == 0 ? mappingCoords_ : nullptr; }
    void setMappingCoords(int channel, const ZxGePoint3d* coords) {
        if (channel == 0)
            mappingCoords_ = coords;
    }
    int32_t orientationFlag() const { return orientationFlag_; }
    void setOrientationFlag(int32_t flag) { orientationFlag_ = flag; }

private:
    const ZxGeVector3d* normals_ = nullptr;
    const ZxCmEntityColor* trueColors_ = nullptr;
    const ZxGePoint3d* mappingCoords_ = nullptr;
    int32_t orientationFlag_ = 0;
};
