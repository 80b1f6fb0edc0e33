/// One drawing: owns its objects and raises the events of their changes. Owned by the host; main thread.
///
///     ZxDbDatabase db;
///     auto* walls = db.addLayer(L"Walls", ZxCmEntityColor(0xC3000001));
///     auto* line = db.addEntity([](ZxGiWorldDraw& draw) { ...; return true; }, walls->objectId());
///     walls->setOff(true);
///     db.erase(line->objectId());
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

    /// Special objects: distinct and lasting.
    ZxDbObjectId byLayerLinetype() const { return m_byLayerLinetype; }
    ZxDbObjectId byBlockLinetype() const { return m_byBlockLinetype; }
    ZxDbObjectId continuousLinetype() const { return m_continuousLinetype; }
    ZxDbObjectId byLayerMaterial() const { return m_byLayerMaterial; }
    ZxDbObjectId byBlockMaterial() const { return m_byBlockMaterial; }
    ZxDbObjectId globalMaterial() const { return m_globalMaterial; }
    ZxDbObjectId modelSpace() const { return m_modelSpace; }
    ZxDbObjectId paperSpace() const { return m_paperSpace; }
    ZxDbObjectId baseLayer() const { return m_baseLayer; }
    ZxDbObjectId linetypeTableId() const { return m_linetypes; }
    ZxDbObjectId textStyleTableId() const { return m_textStyles; }
    ZxDbObjectId layerTableId() const { return m_layers; }
    ZxDbObjectId blockTableId() const { return m_blocks; }
    ZxDbObjectId plotStyleNameDictionaryId() const { return m_plotStyles; }

    /// Each opens the object; the caller closes it.
    Quor::ErrorStatus getSymbolTable(ZxDbLinetypeTable*& table, ZxDbOpenMode mode) const;
    Quor::ErrorStatus getSymbolTable(ZxDbTextStyleTable*& table, ZxDbOpenMode mode) const;
    Quor::ErrorStatus getPlotStyleNameDictionary(ZxDbDictionary*& dictionary, ZxDbOpenMode mode) const;

    /// Box of the model space's entities that know their bounds, which those drawn by functions don't unless told.
    void updateExtents();
    ZxGePoint3d extMin() const { return m_extMin; }
    ZxGePoint3d extMax() const { return m_extMax; }

    double facetres() const { return m_facetres; }
    void setFacetres(double value) { m_facetres = value; }
    short isolines() const { return m_isolines; }
    void setIsolines(short value) { m_isolines = value; }
    bool fillmode() const { return m_fillmode; }
    void setFillmode(bool on) { m_fillmode = on; }
    bool psltscale() const { return m_psltscale; }
    void setPsltscale(bool on) { m_psltscale = on; }
    bool msltscale() const { return m_msltscale; }
    void setMsltscale(bool on) { m_msltscale = on; }
    bool plotStyleMode() const { return m_plotStyleMode; }
    void setPlotStyleMode(bool on) { m_plotStyleMode = on; }
    bool effective() const { return m_effective; }
    void setEffective(bool on) { m_effective = on; }
    std::unique_ptr<ZxDbAnnotationScale> cannoscale() const {
        return std::make_unique<ZxDbAnnotationScale>(m_cannoscale);
    }
    void setCannoscale(double scale) { m_cannoscale.scale = scale; }

    /// Gives the object its id, enters it with its table, dictionary or block, and raises "added". The name counts in
    /// tables and dictionaries.
    template <class T>
    T* add(std::unique_ptr<T> object, ZxDbObjectId owner, const wchar_t* name = L"") {
        T* added = object.get();
        addObject(std::move(object), owner, name);
        return added;
    }
    /// Marks the object and raises "erased"; it stays, also for opening. False brings it back as an added one.
    void erase(ZxDbObjectId id, bool erased = true);
    /// Changes an object and tells the reactors: opens it for write, hands it to the function, closes it. False when it
    /// can't be opened as what the function takes.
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
    /// Positive dash, 0 dot, negative gap.
    ZxDbLinetypeTableRecord* addLinetype(const wchar_t* name, std::initializer_list<double> dashes);
    ZxDbBlockTableRecord* addBlock(const wchar_t* name);

    /// Into model space, unless another block is given.
    template <class T>
    requires std::is_base_of_v<ZxDbEntity, T> T* addEntity(std::unique_ptr<T> entity, ZxDbObjectId layer = {},
                                                           ZxDbObjectId block = {}) {
        entity->setLayerId(layer.isNull() ? m_baseLayer : layer);
        return add(std::move(entity), block.isNull() ? m_modelSpace : block);
    }
    /// An entity that a function draws: bool(ZxGiWorldDraw&), true when it is complete.
    template <class F>
    requires std::is_invocable_r_v<bool, F&, ZxGiWorldDraw&> ZxDbDrawn<ZxDbEntity>
    *addEntity(F&& draw, ZxDbObjectId layer = {}, ZxDbObjectId block = {}) {
        auto entity = std::make_unique<ZxDbDrawn<ZxDbEntity>>();
        entity->onWorldDraw = std::forward<F>(draw);
        return addEntity(std::move(entity), layer, block);
    }

private:
    void addObject(std::unique_ptr<ZxDbObject> object, ZxDbObjectId owner, const wchar_t* name);

    std::vector<std::unique_ptr<ZxDbObject>> m_objects;
    ZxDbObjectId m_byLayerLinetype, m_byBlockLinetype, m_continuousLinetype;
    ZxDbObjectId m_byLayerMaterial, m_byBlockMaterial, m_globalMaterial;
    ZxDbObjectId m_linetypes, m_textStyles, m_layers, m_blocks, m_plotStyles, m_materials;
    ZxDbObjectId m_modelSpace, m_paperSpace, m_baseLayer;
    ZxGePoint3d m_extMin, m_extMax;
    double m_facetres = 0.5;
    short m_isolines = 4;
    bool m_fillmode = true, m_psltscale = true, m_msltscale = true, m_plotStyleMode = true, m_effective = true;
    ZxDbAnnotationScale m_cannoscale;
};
