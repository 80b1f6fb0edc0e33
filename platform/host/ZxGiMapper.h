// How a texture lies on geometry; compared by value.
#pragma once
#include "host/ZxGeMatrix3d.h"

class ZxGiMapper {
public:
    bool operator==(const ZxGiMapper& other) const;
    static const ZxGiMapper kIdentity; // stands for "no mapper"

    // 0 inherited, 1 planar, 2 box, 3 cylinder, 4 sphere.
    int projection() const { return projection_; }
    void setProjection(int value) { projection_ = value; }
    // 0 inherited, 1 to 4.
    int uTiling() const { return uTiling_; }
    int vTiling() const { return vTiling_; }
    void setUTiling(int value) { uTiling_ = value; }
    void setVTiling(int value) { vTiling_ = value; }
    // Bits: 1 none, 2 follow the object, 4 use the model transform.
    int autoTransform() const { return autoTransform_; }
    void setAutoTransform(int value) { autoTransform_ = value; }
    const ZxGeMatrix3d& transform() const { return transform_; }
    void setTransform(const ZxGeMatrix3d& value) { transform_ = value; }

private:
    int projection_ = 1, uTiling_ = 1, vTiling_ = 1, autoTransform_ = 1;
    ZxGeMatrix3d transform_;
};
