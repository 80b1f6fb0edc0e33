/// Base of the traits of lights, materials, backgrounds and other drawables without geometry: entity attributes are
/// ignored.
#pragma once
#include "host/ZxGiDrawableTraits.h"

// Gives the entity attributes empty bodies, so a derived interface or class has to deal only with
// its own values. Nothing is stored: after setColor(5), color() still answers 0. Code that saves
// an attribute, changes it and restores it runs through here without effect.
class ZxGiNonEntityTraits : public ZxGiDrawableTraits {
    ZXRX_CLASS(ZxGiNonEntityTraits)
    void setColor(uint16_t index) override {}
    void setTrueColor(const ZxCmEntityColor&) override {}
    void setLayer(ZxDbObjectId) override {}
    void setLineType(ZxDbObjectId) override {}
    void setSelectionMarker(int64_t) override {}
    void setFillType(uint32_t) override {}
    void setLineWeight2(int32_t) override {}
    void setLineWeight(int32_t) override {}
    void setLineTypeScale(double) override {}
    void setThickness(double) override {}
    void setVisualStyle(ZxDbObjectId) override {}
    void setPlotStyleName(uint32_t type, ZxDbObjectId) override {}
    void setMaterial(ZxDbObjectId) override {}
    // The pointer isn't kept, so this call puts no demand on how long the mapper lives; mapper()
    // goes on answering null.
    void setMapper(const ZxGiMapper*) override {}
    void setSectionable(bool) override {}
    // Reports success although nothing is kept, so drawing code that checks the status carries on
    // as with an entity's traits.
    Quor::ErrorStatus setDrawFlags(uint32_t) override { return Quor::ErrorStatus::eOk; }
    Quor::ErrorStatus setShadowFlags(uint32_t) override { return Quor::ErrorStatus::eOk; }
    void setSelectionGeom(bool) override {}
    void setTransparency(const ZxCmTransparency&) override {}
    void setFill(const ZxGiFill*) override {}
    // The getters from here on answer fixed neutral values, not what was set before.
    uint16_t color() const override { return 0; }
    ZxCmEntityColor trueColor() const override { return {}; }
    ZxDbObjectId layerId() const override { return {}; }
    ZxDbObjectId lineTypeId() const override { return {}; }
    uint32_t fillType() const override { return 0; }
    int32_t lineWeight() const override { return 0; }
    // Answers 0 and not 1, so a caller must not take it as a factor to scale or divide by.
    double lineTypeScale() const override { return 0; }
    double thickness() const override { return 0; }
    ZxDbObjectId visualStyle() const override { return {}; }
    // Overwrites the caller's id with a default one and still answers success; the status alone
    // doesn't tell that there is no plot style.
    Quor::ErrorStatus plotStyleNameId(ZxDbObjectId& out) const override {
        out = {};
        return Quor::ErrorStatus::eOk;
    }
    ZxDbObjectId materialId() const override { return {}; }
    const ZxGiMapper* mapper() const override { return nullptr; }
    bool sectionable() const override { return false; }
    uint32_t drawFlags() const override { return 0; }
    uint32_t shadowFlags() const override { return 0; }
    bool selectionGeom() const override { return false; }
    ZxCmTransparency transparency() const override { return {}; }
    const ZxGiFill* fill() const override { return nullptr; }
    // False for all three marker calls: no override is pushed, so there is none to pop or clear
    // either.
    bool pushMarkerOverride(bool active, int64_t marker) override { return false; }
    bool popMarkerOverride() override { return false; }
    bool clearMarkerOverride() override { return false; }
    void setupForEntity(ZxDbEntity*) override {}
    void addLight(ZxDbObjectId) override {}
    void setLinePattern(uint32_t) override {}
    uint32_t linePattern() const override { return 0; }
    Quor::ErrorStatus setSelectionFlags(uint32_t) override { return Quor::ErrorStatus::eOk; }
    uint32_t selectionFlags() const override { return 0; }
    // Drops the value but answers success; variantValue() gives a default-constructed variant
    // whatever was passed here.
    Quor::ErrorStatus setVariantValue(const ZxGiVariant&) override { return Quor::ErrorStatus::eOk; }
    ZxGiVariant variantValue() const override { return ZxGiVariant(); }
    void setLayerFlags(uint8_t) override {}
};
