// A picture placed on a plane.
#pragma once
#include "host/ZxDbEntity.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGeVector2d.h"
#include "host/ZxGeVector3d.h"
#include <vector>

class ZxDbRasterImage : public ZxDbEntity {
    ZXRX_CLASS(ZxDbRasterImage)
    ZxDbObjectId definitionId() const { return definition_; }
    void setDefinitionId(ZxDbObjectId id) { definition_ = id; }
    // 0 to 100 each.
    int8_t brightness() const { return brightness_; }
    void setBrightness(int8_t value) { brightness_ = value; }
    int8_t contrast() const { return contrast_; }
    void setContrast(int8_t value) { contrast_ = value; }
    int8_t fade() const { return fade_; }
    void setFade(int8_t value) { fade_ = value; }
    // Width and height in pixels.
    ZxGeVector2d imageSize() const { return imageSize_; }
    void setImageSize(const ZxGeVector2d& size) { imageSize_ = size; }

    // u and v span the whole picture.
    void getPlacement(ZxGePoint3d& origin, ZxGeVector3d& u, ZxGeVector3d& v) const;
    void setPlacement(const ZxGePoint3d& origin, const ZxGeVector3d& u, const ZxGeVector3d& v);

    enum DisplayOption { kShow = 1, kShowUnaligned = 2, kClip = 4, kTransparent = 8 };
    bool isSet(DisplayOption option) const { return (displayOptions_ & option) != 0; }
    void setDisplayOptions(int options) { displayOptions_ = options; }

    // World coordinates, first point not repeated; empty: not clipped.
    const std::vector<ZxGePoint3d>& clipBoundary() const { return clipBoundary_; }
    void setClipBoundary(std::vector<ZxGePoint3d> points) { clipBoundary_ = std::move(points); }
    bool isClipInverted() const { return clipInverted_; }
    void setClipInverted(bool on) { clipInverted_ = on; }

private:
    ZxDbObjectId definition_;
    int8_t brightness_ = 50, contrast_ = 50, fade_ = 0;
    ZxGeVector2d imageSize_;
    ZxGePoint3d origin_;
    ZxGeVector3d u_{1, 0, 0}, v_{0, 1, 0};
    int displayOptions_ = kShow | kShowUnaligned | kClip;
    std::vector<ZxGePoint3d> clipBoundary_;
    bool clipInverted_ = false;
};
