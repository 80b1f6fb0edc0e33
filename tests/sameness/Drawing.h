#pragma once

#include "host/ZxDbDatabase.h"
#include "host/ZxDbEntityClasses.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxDbMaterial.h"
#include "host/ZxGiMaterialColor.h"
#include "host/ZxGiMaterialMap.h"
#include "host/ZxGiMaterialTraits.h"
#include "host/ZxGiSubEntityTraits.h"
#include "host/ZxGiVisualStyle.h"
#include "host/ZxGiVisualStyleTraits.h"
#include "host/ZxGiWorldGeometry.h"

#include <array>
#include <functional>
#include <map>
#include <string>
#include <vector>

/// The objects that the compared entities name, and that edits change.
struct Surroundings {
    struct Material : ZxDbMaterial {
        ZxCmEntityColor color{0xC200C800};
        double opacity = 1;
        uint32_t setAttributes(ZxGiDrawableTraits* traits) override;
    };
    struct Style : ZxDbObject {
        ZxGiVisualStyle style;
        uint32_t setAttributes(ZxGiDrawableTraits* traits) override;
    };

    explicit Surroundings(ZxDbDatabase& db);

    ZxDbObjectId layer, otherLayer, insertLayer, dashes, fence, byBlock, material, style;
};

/// While a thing draws itself in a cell of kCell units.
struct Pen {
    static constexpr int kCell = 20;

    ZxGiSubEntityTraits& traits;
    ZxGiGeometry& geometry;
    ZxGiWorldGeometry* world; ///< null in viewport draws
    const Surroundings& with;

    void line(std::initializer_list<ZxGePoint3d> points, int64_t marker = -1) const {
        geometry.polylineWithNormal(uint32_t(points.size()), points.begin(), nullptr, marker);
    }
};

/// What an entity can draw.
struct Thing {
    const char* name;
    std::function<void(const Pen&)> draw;
};
const std::vector<Thing>& things();

/// How the entity that draws it stands in the drawing.
struct Dress {
    const char* name;
    std::function<void(ZxDbEntity&, const Surroundings&)> dress;
    uint32_t flags = 0; ///< besides those of every entity
    bool drawsForViews = false;
};
const std::vector<Dress>& dresses();

using DrawnEntity = ZxDbDrawn<ZxDbEntity>;
using DrawnInsert = ZxDbDrawn<ZxDbBlockReference>;

/// Every thing stands in model space, in two inserts of one block, and in a block within a block.
struct Drawing {
    struct Item {
        int thing, dress;
    };
    static constexpr int kColumns = 12, kPlaces = 4;

    explicit Drawing(const std::vector<Item>& items);

    int width() const { return kColumns * Pen::kCell; }
    int rows() const { return (int(items.size()) + kColumns - 1) / kColumns; }
    int height() const { return kPlaces * rows() * Pen::kCell; }
    ZxGePoint3d corner(int item, int place) const {
        return {double(item % kColumns * Pen::kCell), double((place * rows() + item / kColumns) * Pen::kCell), 0};
    }
    std::vector<ZxDbObjectId> path(int item, int place) const;

    /// What an undo gives back.
    struct State {
        struct Entity {
            ZxDbObjectId id, layer, linetype, material;
            ZxCmEntityColor color;
            ZxCmTransparency transparency;
            int lineWeight;
            double linetypeScale;
            bool isErased;
            bool operator==(const Entity&) const = default;
        };
        std::vector<Entity> entities;
        std::vector<ZxDbLayerTableRecord::Values> layers;
    };
    State state() const;
    void restore(const State& state);

    template <typename F>
    void changeEntities(F&& change) {
        for (const ZxDbObjectId& id : entities)
            db.modify<DrawnEntity>(id, change);
    }
    template <typename F>
    void changeInserts(F&& change) {
        for (const ZxDbObjectId& id : inserts)
            db.modify<DrawnInsert>(id, change);
    }

    const std::vector<Item> items;
    ZxDbDatabase db;
    Surroundings with{db};
    ZxDbObjectId block, outerBlock;
    /// How each insert stands at its place, and how much of the block it shows.
    std::array<ZxGeMatrix3d, kPlaces> insertShapes;
    bool clipsInserts = false;
    std::vector<ZxDbObjectId> entities; ///< those of model space, then those of the block
    std::vector<ZxDbObjectId> inserts;  ///< the first two, that of the outer block, and the one within it
    std::map<ZxDbObjectId, std::string> names;

private:
    ZxDbObjectId add(const Item& item, int index, ZxDbObjectId to);
    ZxDbObjectId insert(ZxDbObjectId block, int place, ZxCmEntityColor color, ZxDbObjectId to);
    std::array<ZxDbObjectId, 3> layers() const { return {with.layer, with.otherLayer, with.insertLayer}; }
};
