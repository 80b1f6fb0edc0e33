// One drawing: owns its objects and raises the events of their changes. Owned by the host; main thread.
//
//     ZxDbDatabase db;
//     auto* walls = db.addLayer(L"Walls", ZxCmEntityColor(0xC3000001));
//     auto* line = db.addEntity([](ZxGiWorldDraw& draw) { ...; return true; }, walls->objectId());
//     walls->setOff(true);
//     db.erase(line->objectId());
#pragma once
#include "host/ZxCmEntityColor.h"
#include "host/ZxDbDrawn.h"
#include "host/ZxDbEntity.h"
#include "host/ZxGePoint3d.h"
#include <initializer_list>
#include <memory>
#include <type_traits>
#include <vector>

struct ZxDbAnnotationScale {
    double scale = 1.0;
};

class ZxDbDatabase {
public:
    ZxDbDatabase();
    ~ZxDbDatabase();
    ZxDbDatabase(const ZxDbDatabase&) = delete;
    ZxDbDatabase& operator=(const ZxDbDatabase&) = delete;

    // Special objects: distinct and lasting.
    ZxDbObjectId byLayerLinetype() const { return byLayerLinetype_; }
    ZxDbObjectId byBlockLinetype() const { return byBlockLinetype_; }
    ZxDbObjectId continuousLinetype() const { return continuousLinetype_; }
    ZxDbObjectId byLayerMaterial() const { return byLayerMaterial_; }
    ZxDbObjectId byBlockMaterial() const { return byBlockMaterial_; }
    ZxDbObjectId globalMaterial() const { return globalMaterial_; }
    ZxDbObjectId modelSpace() const { return modelSpace_; }
    ZxDbObjectId paperSpace() const { return paperSpace_; }
    ZxDbObjectId baseLayer() const { return baseLayer_; }
    ZxDbObjectId linetypeTableId() const { return linetypes_; }
    ZxDbObjectId textStyleTableId() const { return textStyles_; }
    ZxDbObjectId layerTableId() const { return layers_; }
    ZxDbObjectId blockTableId() const { return blocks_; }
    ZxDbObjectId plotStyleNameDictionaryId() const { return plotStyles_; }

    // Each opens the object; the caller closes it.
    Quor::ErrorStatus getSymbolTable(ZxDbLinetypeTable*& table, ZxDbOpenMode mode) const;
    Quor::ErrorStatus getSymbolTable(ZxDbTextStyleTable*& table, ZxDbOpenMode mode) const;
    Quor::ErrorStatus getPlotStyleNameDictionary(ZxDbDictionary*& dictionary, ZxDbOpenMode mode) const;

    // Box of the bounds of the model-space entities as of the last update; both the origin when there is none.
    void updateExtents();
    ZxGePoint3d extMin() const { return extMin_; }
    ZxGePoint3d extMax() const { return extMax_; }

    double facetres() const { return facetres_; }
    void setFacetres(double value) { facetres_ = value; }
    short isolines() const { return isolines_; }
    void setIsolines(short value) { isolines_ = value; }
    bool fillmode() const { return fillmode_; }
    void setFillmode(bool on) { fillmode_ = on; }
    bool psltscale() const { return psltscale_; }
    void setPsltscale(bool on) { psltscale_ = on; }
    bool msltscale() const { return msltscale_; }
    void setMsltscale(bool on) { msltscale_ = on; }
    bool plotStyleMode() const { return plotStyleMode_; }
    void setPlotStyleMode(bool on) { plotStyleMode_ = on; }
    bool effective() const { return effective_; }
    void setEffective(bool on) { effective_ = on; }
    std::unique_ptr<ZxDbAnnotationScale> cannoscale() const {
        return std::make_unique<ZxDbAnnotationScale>(cannoscale_);
    }
    void setCannoscale(double scale) { cannoscale_.scale = scale; }

    // Gives the object its id, enters it with its table, dictionary or block, and raises "added". The name counts in
    // tables and dictionaries.
    template <class T>
    T* add(std::unique_ptr<T> object, ZxDbObjectId owner, const wchar_t* name = L"") {
        T* added = object.get();
        addObject(std::move(object), owner, name);
        return added;
    }
    // Marks the object and raises "erased"; it stays, also for opening. False brings it back as an added one.
    void erase(ZxDbObjectId id, bool erased = true);
    // Changes an object and tells the reactors: opens it for write, hands it to the function, closes it. False when it
    // can't be opened as what the function takes.
    template <class T, class F>
    bool modify(ZxDbObjectId id, F&& change) {
        T* object = nullptr;
        if (zxdbOpenObject(object, id, ZxDbOpenMode::kForWrite) != Quor::ErrorStatus::eOk)
            return false;
        change(*object);
        object->changed();
        object->close();
        return true;
    }

    ZxDbLayerTableRecord* addLayer(const wchar_t* name, ZxCmEntityColor color = ZxCmEntityColor(0xC3000007));
    // Positive dash, 0 dot, negative gap.
    ZxDbLinetypeTableRecord* addLinetype(const wchar_t* name, std::initializer_list<double> dashes);
    ZxDbBlockTableRecord* addBlock(const wchar_t* name);

    // Into model space, unless another block is given.
    template <class T>
    requires std::is_base_of_v<ZxDbEntity, T> T* addEntity(std::unique_ptr<T> entity, ZxDbObjectId layer = {},
                                                           ZxDbObjectId block = {}) {
        entity->setLayerId(layer.isNull() ? baseLayer_ : layer);
        return add(std::move(entity), block.isNull() ? modelSpace_ : block);
    }
    // An entity that a function draws: bool(ZxGiWorldDraw&), true when it is complete.
    template <class F>
    requires std::is_invocable_r_v<bool, F&, ZxGiWorldDraw&> ZxDbDrawn<ZxDbEntity>
    *addEntity(F&& draw, ZxDbObjectId layer = {}, ZxDbObjectId block = {}) {
        auto entity = std::make_unique<ZxDbDrawn<ZxDbEntity>>();
        entity->onWorldDraw = std::forward<F>(draw);
        return addEntity(std::move(entity), layer, block);
    }

private:
    void addObject(std::unique_ptr<ZxDbObject> object, ZxDbObjectId owner, const wchar_t* name);

    std::vector<std::unique_ptr<ZxDbObject>> objects_;
    ZxDbObjectId byLayerLinetype_, byBlockLinetype_, continuousLinetype_;
    ZxDbObjectId byLayerMaterial_, byBlockMaterial_, globalMaterial_;
    ZxDbObjectId linetypes_, textStyles_, layers_, blocks_, plotStyles_;
    ZxDbObjectId modelSpace_, paperSpace_, baseLayer_;
    ZxGePoint3d extMin_, extMax_;
    double facetres_ = 0.5;
    short isolines_ = 4;
    bool fillmode_ = true, psltscale_ = true, msltscale_ = true, plotStyleMode_ = true, effective_ = true;
    ZxDbAnnotationScale cannoscale_;
};
