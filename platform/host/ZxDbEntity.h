// Base of what is drawn: its layer, colour, linetype and so on. Samples derive from it or take ZxDbDrawn.
#pragma once
#include "host/ZxCmEntityColor.h"
#include "host/ZxCmTransparency.h"
#include "host/ZxDbObject.h"

class ZxDbEntity : public ZxDbObject {
    ZXRX_CLASS(ZxDbEntity)
    // Hands the entity's own attributes to the traits.
    uint32_t setAttributes(ZxGiDrawableTraits* traits) override;

    // A null id leaves the attribute as the drawing has it.
    ZxDbObjectId layerId() const { return layer_; }
    void setLayerId(ZxDbObjectId id) { layer_ = id; }
    ZxDbObjectId linetypeId() const { return linetype_; }
    void setLinetypeId(ZxDbObjectId id) { linetype_ = id; }
    ZxDbObjectId materialId() const { return material_; }
    void setMaterialId(ZxDbObjectId id) { material_ = id; }
    ZxCmEntityColor color() const { return color_; }
    void setColor(ZxCmEntityColor color) { color_ = color; }
    ZxCmTransparency transparency() const { return transparency_; }
    void setTransparency(ZxCmTransparency transparency) { transparency_ = transparency; }
    // Hundredths of a millimetre; -1 by layer, -2 by block, -3 default.
    int lineWeight() const { return lineWeight_; }
    void setLineWeight(int weight) { lineWeight_ = weight; }
    double linetypeScale() const { return linetypeScale_; }
    void setLinetypeScale(double scale) { linetypeScale_ = scale; }

private:
    ZxDbObjectId layer_, linetype_, material_;
    ZxCmEntityColor color_{0xC0000000}; // by layer
    ZxCmTransparency transparency_;
    int lineWeight_ = -1;
    double linetypeScale_ = 1.0;
};
