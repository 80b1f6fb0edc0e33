/// Base of what is drawn: its layer, colour, linetype and so on. Samples derive from it or take ZxDbDrawn.
#pragma once
#include "host/ZxCmEntityColor.h"
#include "host/ZxCmTransparency.h"
#include "host/ZxDbObject.h"

class ZxDbEntity : public ZxDbObject {
    ZXRX_CLASS(ZxDbEntity)
    /// Hands the entity's own attributes to the traits.
    uint32_t setAttributes(ZxGiDrawableTraits* traits) override;

    /// A null id leaves the attribute as the drawing has it.
    ZxDbObjectId layerId() const { return m_layer; }
    void setLayerId(ZxDbObjectId id) { m_layer = id; }
    ZxDbObjectId linetypeId() const { return m_linetype; }
    void setLinetypeId(ZxDbObjectId id) { m_linetype = id; }
    ZxDbObjectId materialId() const { return m_material; }
    void setMaterialId(ZxDbObjectId id) { m_material = id; }
    ZxCmEntityColor color() const { return m_color; }
    void setColor(ZxCmEntityColor color) { m_color = color; }
    ZxCmTransparency transparency() const { return m_transparency; }
    void setTransparency(ZxCmTransparency transparency) { m_transparency = transparency; }
    /// Hundredths of a millimetre; -1 by layer, -2 by block, -3 default.
    int lineWeight() const { return m_lineWeight; }
    void setLineWeight(int weight) { m_lineWeight = weight; }
    double linetypeScale() const { return m_linetypeScale; }
    void setLinetypeScale(double scale) { m_linetypeScale = scale; } // dashes also grow with inserts

private:
    void wasAdded(const wchar_t* name) override;

    ZxDbObjectId m_layer, m_linetype, m_material;
    ZxCmEntityColor m_color{0xC0000000}; // by layer
    ZxCmTransparency m_transparency;
    int m_lineWeight = -1;
    double m_linetypeScale = 1.0;
};
