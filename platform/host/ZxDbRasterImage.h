/// A picture placed on a plane.
#pragma once
#include "host/ZxDbEntity.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGeVector2d.h"
#include "host/ZxGeVector3d.h"
#include <vector>

class ZxDbRasterImage : public ZxDbEntity {
    ZXRX_CLASS(ZxDbRasterImage)
    ZxDbObjectId definitionId() const { return m_definition; }
    void setDefinitionId(ZxDbObjectId id) { m_definition = id; }
    /// 0 to 100 each.
    int8_t brightness() const { return m_brightness; }
    void setBrightness(int8_t value) { m_brightness = value; }
    int8_t contrast() const { return m_contrast; }
    void setContrast(int8_t value) { m_contrast = value; }
    int8_t fade() const { return m_fade; }
    void setFade(int8_t value) { m_fade = value; }
    /// Width and height in pixels.
    ZxGeVector2d imageSize() const { return m_imageSize; }
    void setImageSize(const ZxGeVector2d& size) { m_imageSize = size; }

    /// u and v span the whole picture.
    void getPlacement(ZxGePoint3d& origin, ZxGeVector3d& u, ZxGeVector3d& v) const;
    void setPlacement(const ZxGePoint3d& origin, const ZxGeVector3d& u, const ZxGeVector3d& v);

    /// kTransparent: clear pixels show what is behind them, as around trees that were cut out of photographs.
    enum DisplayOption { kShow = 1, kShowUnaligned = 2, kClip = 4, kTransparent = 8 };
    bool isSet(DisplayOption option) const { return (m_displayOptions & option) != 0; }
    void setDisplayOptions(int options) { m_displayOptions = options; }

    /// World coordinates, first point not repeated; empty: not clipped.
    const std::vector<ZxGePoint3d>& clipBoundary() const { return m_clipBoundary; }
    void setClipBoundary(std::vector<ZxGePoint3d> points) { m_clipBoundary = std::move(points); }
    bool isClipInverted() const { return m_clipInverted; }
    void setClipInverted(bool on) { m_clipInverted = on; }

private:
    ZxDbObjectId m_definition;
    int8_t m_brightness = 50, m_contrast = 50, m_fade = 0;
    ZxGeVector2d m_imageSize;
    ZxGePoint3d m_origin;
    ZxGeVector3d m_u{1, 0, 0}, m_v{0, 1, 0};
    int m_displayOptions = kShow | kShowUnaligned | kClip;
    std::vector<ZxGePoint3d> m_clipBoundary;
    bool m_clipInverted = false;
};
