/// Attributes of what is drawn next; implemented by the display system and called by entities while they draw.
#pragma once
#include "host/Forward.h"
#include "host/ZxCmEntityColor.h"
#include "host/ZxCmTransparency.h"
#include "host/ZxDbObjectId.h"
#include "host/ZxGiEnums.h"
#include "host/ZxRxObject.h"

class ZxGiSubEntityTraits : public ZxRxObject {
    ZXRX_CLASS(ZxGiSubEntityTraits)
    virtual void setColor(uint16_t index) = 0;
    virtual void setTrueColor(const ZxCmEntityColor&) = 0;
    /// Null id changes nothing. Colours by layer come from it, and nothing shows while it is off or frozen; linetype,
    /// line weight and transparency by layer stay those of the entity's own.
    virtual void setLayer(ZxDbObjectId) = 0;
    virtual void setLineType(ZxDbObjectId) = 0;
    virtual void setSelectionMarker(int64_t) = 0;
    virtual void setFillType(uint32_t) = 0;
    virtual void setLineWeight2(int32_t) = 0;
    /// Hundredths of a millimetre; -1 by layer, -2 by block, -3 default.
    virtual void setLineWeight(int32_t) = 0;
    virtual void setLineTypeScale(double) = 0;
    virtual void setThickness(double) = 0;
    virtual void setVisualStyle(ZxDbObjectId) = 0;
    /// Type 0 layer, 1 block, else the id.
    virtual void setPlotStyleName(uint32_t type, ZxDbObjectId) = 0;
    virtual void setMaterial(ZxDbObjectId) = 0;
    /// Not owned; null = none.
    virtual void setMapper(const ZxGiMapper*) = 0;
    virtual void setSectionable(bool) = 0;
    /// Answer success. Draw flags 0x100 / 0x200 switch cut-out numbering of fill loops on / off; 0x20 no line weight.
    virtual Quor::ErrorStatus setDrawFlags(uint32_t) = 0;
    /// Bits: 1 throws no shadow, 2 catches none. In windows what is at most 65 % opaque throws none, either.
    virtual Quor::ErrorStatus setShadowFlags(uint32_t) = 0;
    /// True = selection-only geometry.
    virtual void setSelectionGeom(bool) = 0;
    /// Not for what a block holds: that takes a visual style with kOverrideTransparency (copyVisualStyle).
    virtual void setTransparency(const ZxCmTransparency&) = 0;
    /// For the areas that `edge` describes; polygons and other filled figures stay plain. Copied; null = none.
    virtual void setFill(const ZxGiFill*) = 0;
    virtual uint16_t color() const = 0;
    virtual ZxCmEntityColor trueColor() const = 0;
    virtual ZxDbObjectId layerId() const = 0;
    virtual ZxDbObjectId lineTypeId() const = 0;
    virtual uint32_t fillType() const = 0;
    virtual int32_t lineWeight() const = 0;
    virtual double lineTypeScale() const = 0;
    virtual double thickness() const = 0;
    virtual ZxDbObjectId visualStyle() const = 0;
    virtual Quor::ErrorStatus plotStyleNameId(ZxDbObjectId& out) const = 0;
    virtual ZxDbObjectId materialId() const = 0;
    virtual const ZxGiMapper* mapper() const = 0;
    virtual bool sectionable() const = 0;
    virtual uint32_t drawFlags() const = 0;
    virtual uint32_t shadowFlags() const = 0;
    virtual bool selectionGeom() const = 0;
    virtual ZxCmTransparency transparency() const = 0;
    virtual const ZxGiFill* fill() const = 0;
    /// Called through the internal services.
    virtual bool pushMarkerOverride(bool active, int64_t marker) = 0;
    virtual bool popMarkerOverride() = 0;
    virtual bool clearMarkerOverride() = 0;
};
