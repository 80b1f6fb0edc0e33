/*
 * Builds a small database in which one list of things stands at four places: directly in model
 * space, through two inserts of one block, and through that block nested in an outer one. The
 * entities and inserts draw by callbacks that read the drawing's fields when they run, so a
 * changed field shows only once they draw again. A State lists entities and layers by position,
 * which lets a later restore() pair them with the present ones. path() turns an item and a place
 * into the chain of ids that leads there.
 */
#include "sameness/Drawing.h"

#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxGiClipBoundary.h"
#include "host/ZxGiViewportDraw.h"
#include "host/ZxGiViewportGeometry.h"
#include "host/ZxGiWorldDraw.h"

constexpr uint32_t kByBlock = 0xC1000000;

// Reads color and opacity at each call, so a modified object gives its new values the next time
// the host asks.
uint32_t Surroundings::Material::setAttributes(ZxGiDrawableTraits* traits) {
    ZxGiMaterialColor diffuse;
    diffuse.setMethod(1);
    diffuse.setColor(color);
    // A cast to a reference throws std::bad_cast if the host hands in other traits.
    auto& target = dynamic_cast<ZxGiMaterialTraits&>(*traits);
    target.setDiffuse(diffuse, ZxGiMaterialMap());
    target.setOpacity(opacity, ZxGiMaterialMap());
    return 0;
}

uint32_t Surroundings::Style::setAttributes(ZxGiDrawableTraits* traits) {
    dynamic_cast<ZxGiVisualStyleTraits&>(*traits).setStyle(style);
    return 0;
}

/// Only the host can cut it.
static ZxDbObjectId addFence(ZxDbDatabase& db) {
    ZxDbLinetypeTableRecord* fence = db.addLinetype(L"Fence", {4});
    // The symbol refers to the id of the linetype itself, so the record has to be in the database
    // first.
    fence->addSymbol(-2, fence->objectId(), {L"", 1, {{{-2, -1}, {0, 1}}}});
    return fence->objectId();
}

// Keeps ids only; whoever edits one of these objects opens it again through the database. Drawing
// declares its database before its Surroundings, so the database exists by the time this runs.
Surroundings::Surroundings(ZxDbDatabase& db)
    : layer(db.addLayer(L"Layer", ZxCmEntityColor(0xC2FF8000))->objectId()),
      otherLayer(db.addLayer(L"Other", ZxCmEntityColor(0xC3000005))->objectId()),
      insertLayer(db.addLayer(L"Inserts", ZxCmEntityColor(0xC3000003))->objectId()),
      dashes(db.addLinetype(L"Dashes", {3, -3})->objectId()), fence(addFence(db)), byBlock(db.byBlockLinetype()),
      material(db.add(std::make_unique<Material>(), {})->objectId()),
      style(db.add(std::make_unique<Style>(), {})->objectId()) {}

// Built once, at the first call. An Item holds an index into this list, so a dress put in the
// middle shifts the meaning of those after it. The entities' callbacks keep references to its
// elements, which is why it must not change afterwards.
const std::vector<Dress>& dresses() {
    const auto plain = [](ZxDbEntity&, const Surroundings&) {};
    // Leaves the whole look to the insert, so one entity of the block can differ between places:
    // red at place 1, whose insert is red, and of the inserts' layer at place 2, whose insert is
    // colored by layer.
    const auto byBlock = [](ZxDbEntity& entity, const Surroundings& with) {
        entity.setColor(ZxCmEntityColor(kByBlock));
        entity.setLineWeight(-2);
        entity.setTransparency(ZxCmTransparency(0x01000000));
        entity.setLinetypeId(entity.database()->byBlockLinetype());
        entity.setLayerId(entity.database()->baseLayer());
    };
    static const std::vector<Dress> all{
        {"by layer", plain},
        {"by block", byBlock},
        {"of its own color",
         [](ZxDbEntity& entity, const Surroundings&) { entity.setColor(ZxCmEntityColor(0xC3000002)); }},
        {"bold", [](ZxDbEntity& entity, const Surroundings&) { entity.setLineWeight(60); }},
        {"fine", [](ZxDbEntity& entity, const Surroundings&) { entity.setLineWeight(5); }},
        {"dashed", [](ZxDbEntity& entity, const Surroundings& with) { entity.setLinetypeId(with.dashes); }},
        {"fenced", [](ZxDbEntity& entity, const Surroundings& with) { entity.setLinetypeId(with.fence); }},
        {"of short dashes, bold",
         [](ZxDbEntity& entity, const Surroundings& with) {
             // At a scale of 0.5 the dashes and gaps of 3 units become 1.5 units long.
             entity.setLinetypeId(with.dashes);
             entity.setLinetypeScale(0.5);
             entity.setLineWeight(40);
         }},
        {"nesting", plain, kUsesNesting},
        {"nesting by block", byBlock, kUsesNesting},
        {"hidden", plain, kInvisible},
        {"hidden, nesting", plain, kInvisible | kUsesNesting},
        {"drawn for views", plain, 0, true},
        {"drawn for views by block", byBlock, 0, true},
        {"drawn for each view", plain, kViewportDrawPerView, true},
        {"drawn for each block", byBlock, kViewportDrawPerBlock, true},
        {"drawn for views alike", plain, kViewIndependentViewportDraw, true},
        {"drawn by regen type", plain, kRegenTypeDependent},
    };
    return all;
}

// The callbacks made here keep this, so the drawing has to stay at its address for as long as the
// database may draw.
Drawing::Drawing(const std::vector<Item>& items)
    : items(items), block(db.addBlock(L"Block")->objectId()), outerBlock(db.addBlock(L"Outer")->objectId()) {
    names[db.modelSpace()] = "space";
    names[block] = "block";
    names[outerBlock] = "outer block";
    // Model space comes first, as path() counts on it: with 3 items, entities 0 to 2 stand in
    // space and 3 to 5 in the block.
    for (const ZxDbObjectId to : {db.modelSpace(), block})
        for (size_t i = 0; i < items.size(); ++i)
            entities.push_back(add(items[i], int(i), to));
    const ZxCmEntityColor red(0xC3000001), green(0xC3000004);
    // The last insert stands in the outer block at place 0, so it adds no shift of its own to that
    // of the insert at place 3.
    inserts = {insert(block, 1, red, {}), insert(block, 2, ZxCmEntityColor(0xC0000000), {}),
               insert(outerBlock, 3, green, {}), insert(block, 0, ZxCmEntityColor(kByBlock), outerBlock)};
}

// Every entity draws at its corner of place 0, also in the block; the inserts' transforms carry it
// to the other places. Item 13, for example, is in column 1 of row 1 and starts at (20, 20).
ZxDbObjectId Drawing::add(const Item& item, int index, ZxDbObjectId to) {
    const Thing& thing = things()[size_t(item.thing)];
    const Dress& dress = dresses()[size_t(item.dress)];
    const auto play = [this, &thing, index](ZxGiCommonDraw& draw, ZxGiGeometry& geometry, ZxGiWorldGeometry* world) {
        const ZxGePoint3d at = corner(index, 0);
        geometry.pushModelTransform(ZxGeMatrix3d::translation({at.x, at.y, 0}));
        draw.subEntityTraits().setSelectionMarker(2);
        draw.subEntityTraits().setFillType(kFillNever);
        thing.draw({draw.subEntityTraits(), geometry, world, with});
        geometry.popModelTransform();
    };
    auto entity = std::make_unique<DrawnEntity>();
    DrawnEntity* raw = entity.get();
    // The qualified call goes straight to the base class, past any override in the drawn class.
    // The dress's flags are added to what it returns.
    entity->onSetAttributes = [raw, &dress](ZxGiDrawableTraits& traits) {
        return raw->ZxDbEntity::setAttributes(&traits) | dress.flags;
    };
    if (dress.drawsForViews) {
        // False tells the host that the world draw isn't enough, so it asks for viewport draws.
        entity->onWorldDraw = [](ZxGiWorldDraw&) { return false; };
        entity->onViewportDraw = [play](ZxGiViewportDraw& draw) { play(draw, draw.geometry(), nullptr); };
    } else {
        entity->onWorldDraw = [play](ZxGiWorldDraw& draw) {
            play(draw, draw.geometry(), &draw.geometry());
            return true;
        };
    }
    db.addEntity(std::move(entity), with.layer, to);
    // Comes after addEntity, since a dress may ask the entity for its database and may replace the
    // layer given there.
    dress.dress(*raw, with);
    names[raw->objectId()] = "entity " + std::to_string(index);
    return raw->objectId();
}

ZxDbObjectId Drawing::insert(ZxDbObjectId what, int place, ZxCmEntityColor color, ZxDbObjectId to) {
    auto entity = std::make_unique<DrawnInsert>();
    entity->setColor(color);
    entity->onWorldDraw = [this, what, place](ZxGiWorldDraw& draw) {
        ZxDbBlockTableRecord* record = nullptr;
        // Fails while the block is erased; the insert then draws nothing, yet still counts as
        // drawn.
        if (zxdbOpenObject(record, what, ZxDbOpenMode::kForRead) != Quor::ErrorStatus::eOk)
            return true;
        // The shape applies first and the shift last, so a smaller insert still starts at its own
        // place.
        draw.geometry().pushModelTransform(ZxGeMatrix3d::translation({0, double(place * rows() * Pen::kCell), 0}) *
                                           insertShapes[size_t(place)]);
        // Two points are opposite corners of a rectangle, here 230 by 10 units: half a cell short
        // of the full width and half a cell high. clipsInserts must not change during a draw, or
        // push and pop would not match.
        ZxGiClipBoundary clip;
        clip.points.append({0, 0});
        clip.points.append({width() - Pen::kCell / 2.0, Pen::kCell / 2.0});
        if (clipsInserts)
            draw.geometry().pushClipBoundary(&clip);
        draw.geometry().draw(record);
        if (clipsInserts)
            draw.geometry().popClipBoundary();
        draw.geometry().popModelTransform();
        record->close();
        return true;
    };
    const ZxDbObjectId id = db.addEntity(std::move(entity), with.insertLayer, to)->objectId();
    names[id] = "insert " + std::to_string(place);
    return id;
}

Drawing::State Drawing::state() const {
    State state;
    for (const std::vector<ZxDbObjectId>* ids : {&entities, &inserts})
        for (const ZxDbObjectId id : *ids) {
            ZxDbEntity* e = nullptr;
            // Erased entities are opened too, so that positions in the list stay the same whatever
            // is erased.
            if (zxdbOpenObject(e, id, ZxDbOpenMode::kForRead, true) != Quor::ErrorStatus::eOk)
                continue;
            state.entities.push_back({id, e->layerId(), e->linetypeId(), e->materialId(), e->color(), e->transparency(),
                                      e->lineWeight(), e->linetypeScale(), e->isErased()});
            e->close();
        }
    for (const ZxDbObjectId id : layers()) {
        ZxDbLayerTableRecord* layer = nullptr;
        if (zxdbOpenObject(layer, id, ZxDbOpenMode::kForRead) != Quor::ErrorStatus::eOk)
            continue;
        state.layers.push_back(layer->values);
        layer->close();
    }
    return state;
}

// Expects an entry for each present entity, in the same order. Only entities and layers come back;
// linetypes, materials, insert shapes and callbacks stay as the edits left them.
void Drawing::restore(const State& wanted) {
    const State now = state();
    for (size_t i = 0; i < now.entities.size(); ++i) {
        const State::Entity &before = now.entities[i], &after = wanted.entities[i];
        if (before == after)
            continue;
        // An entity is brought back before it is changed and erased again last, also when it is
        // erased in both states but differs in color.
        if (before.isErased)
            db.erase(after.id, false);
        db.modify<ZxDbEntity>(after.id, [&](ZxDbEntity& entity) {
            entity.setLayerId(after.layer);
            entity.setLinetypeId(after.linetype);
            entity.setMaterialId(after.material);
            entity.setColor(after.color);
            entity.setTransparency(after.transparency);
            entity.setLineWeight(after.lineWeight);
            entity.setLinetypeScale(after.linetypeScale);
        });
        if (after.isErased)
            db.erase(after.id);
    }
    // Unlike entities, layers are written even if they are the same.
    for (size_t i = 0; i < wanted.layers.size(); ++i)
        db.modify<ZxDbLayerTableRecord>(layers()[i], [&](auto& layer) { layer.values = wanted.layers[i]; });
}

// With 5 items, item 2 at place 0 gives space and entity 2. At place 3 it gives space, insert 2,
// the outer block, insert 3, the block and entity 7.
std::vector<ZxDbObjectId> Drawing::path(int item, int place) const {
    if (place == 0)
        return {db.modelSpace(), entities[size_t(item)]};
    std::vector<ZxDbObjectId> ids{db.modelSpace(), inserts[size_t(place) - 1]};
    if (place == 3)
        ids.insert(ids.end(), {outerBlock, inserts[3]});
    ids.insert(ids.end(), {block, entities[items.size() + size_t(item)]});
    return ids;
}
