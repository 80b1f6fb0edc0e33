/// How a texture lies on geometry; compared by value.
#pragma once
#include "host/ZxGeMatrix3d.h"

class ZxGiMapper {
public:
    bool operator==(const ZxGiMapper& other) const;
    static const ZxGiMapper kIdentity; // stands for "no mapper"

    /// 0 inherited, 1 planar, 2 box, 3 cylinder, 4 sphere.
    int projection() const { return m_projection; }
    void setProjection(int value) { m_projection = value; }
    /// 0 inherited, 1 repeated, 2 once, 3 once with its rims going on, 4 repeated in turns mirrored.
    int uTiling() const { return m_uTiling; }
    int vTiling() const { return m_vTiling; }
    void setUTiling(int value) { m_uTiling = value; }
    void setVTiling(int value) { m_vTiling = value; }
    /// Bits: 1 none, 2 follow the object, 4 use the model transform.
    int autoTransform() const { return m_autoTransform; }
    void setAutoTransform(int value) { m_autoTransform = value; }
    /// Places the picture on the thing: scaling(40, 40, 40) makes it 40 units large.
    const ZxGeMatrix3d& transform() const { return m_transform; }
    void setTransform(const ZxGeMatrix3d& value) { m_transform = value; }

private:
    int m_projection = 1, m_uTiling = 1, m_vTiling = 1, m_autoTransform = 1;
    ZxGeMatrix3d m_transform;
};
