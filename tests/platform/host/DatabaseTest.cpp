/*
 * Exercises a ZxDbDatabase from outside: the events it raises, the opening and closing of objects
 * by id, the extents and drawing of a block, the traits of layers and entities, the working
 * database and the symbol tables. Each test builds its own database on the stack. The pointers
 * that its add functions return belong to that database and last only as long as it does, while
 * ids may be kept longer. EventLog and ScriptedEntity let a test see calls that the database makes
 * on its own.
 */
#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxDbEntityClasses.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxDbGlobals.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxDbSymbolTable.h"
#include "host/ZxGiDrawableEvent.h"
#include "host/ZxGiDrawableReactor.h"
#include "host/ZxGiTextStyle.h"
#include "support/RecordingDraw.h"
#include "support/ScriptedEntity.h"

#include <gmock/gmock.h>

using Quor::ErrorStatus;
using testing::ElementsAre;

namespace {

/// Writes down the events of drawables.
class EventLog : public ZxGiDrawableReactor {
public:
    // Reactors hang on one shared instance, so a log hears every database that changes while it
    // lives. It must be created before the database and outlive it to record the destroyed events.
    EventLog() { ZxGiDrawableEvent::instance()->addReactor(this); }
    ~EventLog() override { ZxGiDrawableEvent::instance()->removeReactor(this); }
    using Event = std::tuple<std::string, const ZxGiDrawable*, ZxDbObjectId>;
    std::vector<Event> events;

    void modified(const ZxGiDrawable* d, ZxDbObjectId parent) override { events.emplace_back("modified", d, parent); }
    void erased(const ZxGiDrawable* d, ZxDbObjectId parent) override { events.emplace_back("erased", d, parent); }
    // This event carries no parent, so a null id fills the third place and expectations must
    // compare with the same.
    void destroyed(const ZxGiDrawable* d) override { events.emplace_back("destroyed", d, ZxDbObjectId()); }
    void added(const ZxGiDrawable* d, ZxDbObjectId parent, ZxDbDatabase*) override {
        events.emplace_back("added", d, parent);
    }
    // Hands out the events and leaves an empty list, so that each expectation sees only what
    // happened since the previous call.
    std::vector<Event> take() { return std::exchange(events, {}); }
};

using Event = EventLog::Event;

} // namespace

TEST(Database, raisesTheEventsOfItsChanges) {
    EventLog log;
    // Kept only to compare addresses after the database is gone; it must not be dereferenced then.
    const ZxGiDrawable* goneWithIt = nullptr;
    {
        ZxDbDatabase db;
        // Drops whatever was raised while the database set itself up.
        log.take();
        auto* layer = db.addLayer(L"Walls");
        auto* entity = db.addEntity([](ZxGiWorldDraw&) { return true; }, layer->objectId());
        const ZxDbObjectId id = entity->objectId(), model = db.modelSpace(), layers = db.layerTableId();
        EXPECT_THAT(log.take(), ElementsAre(Event("added", layer, layers), Event("added", entity, model)));

        layer->setOff(true);
        // Setting the value it already has raises nothing: the list below holds a single modified
        // event for the layer.
        layer->setOff(true);
        EXPECT_TRUE(db.modify<ZxDbEntity>(id, [](ZxDbEntity& e) { e.setLineWeight(50); }));
        // The entity is no hatch, so modify returns false, raises no event and leaves the object
        // closed.
        EXPECT_FALSE(db.modify<ZxDbHatch>(id, [](ZxDbHatch&) {}));
        EXPECT_EQ(entity->openCount(), 0);
        db.erase(id);
        // Erasing twice is reported once. Passing false brings the object back, which listeners
        // hear as added.
        db.erase(id);
        db.erase(id, false);
        EXPECT_THAT(log.take(), ElementsAre(Event("modified", layer, layers), Event("modified", entity, model),
                                            Event("erased", entity, model), Event("added", entity, model)));
        goneWithIt = entity;
    }
    // Asks only for the entity's event, since other objects go with the database as well.
    EXPECT_THAT(log.take(), testing::Contains(Event("destroyed", goneWithIt, ZxDbObjectId())));
}

TEST(Database, objectsOpenAndCloseById) {
    ZxDbObjectId id, blockId;
    {
        ZxDbDatabase db;
        blockId = db.addBlock(L"Door")->objectId();
        auto* entity = db.addEntity(std::make_unique<ScriptedEntity<>>(), {}, blockId);
        id = entity->objectId();
        EXPECT_TRUE(entity->isPersistent());
        EXPECT_EQ(id.database(), &db);
        // An entity that comes in through add, with no properties given, still ends up with the
        // ByLayer linetype.
        EXPECT_EQ(db.add(std::make_unique<ZxDbEntity>(), blockId)->linetypeId(), db.byLayerLinetype());

        // Opens nest, whatever their mode.
        EXPECT_EQ(zxdbOpenDrawable(id, 0), entity);
        ZxDbObject* object = nullptr;
        EXPECT_EQ(zxdbOpenObject(object, id, ZxDbOpenMode::kForWrite), ErrorStatus::eOk);
        EXPECT_EQ(accessZxDbObjectForRead(id, object), ErrorStatus::eOk);
        // Three opens are pending now: one as drawable, one for write and one for read. The three
        // calls that follow each give one back, whichever way it was opened, so the fourth close
        // fails.
        EXPECT_EQ(entity->openCount(), 3);
        revertZxDbObjectFromWrite(object);
        zxdbCloseDrawable(object);
        EXPECT_EQ(object->close(), ErrorStatus::eOk);
        EXPECT_EQ(object->close(), ErrorStatus::eFailed);
        EXPECT_FALSE(entity->isReadEnabled());

        // The wrong class, a refusal and an erased object leave nothing open.
        ZxDbHatch* hatch = nullptr;
        EXPECT_NE(zxdbOpenObject(hatch, id, ZxDbOpenMode::kForRead), ErrorStatus::eOk);
        entity->refuseOpen = true;
        EXPECT_EQ(zxdbOpenDrawable(id, 0), nullptr);
        entity->refuseOpen = false;
        db.erase(blockId);
        // The entity itself has not been erased yet; its id answers true because the block that
        // owns it is.
        EXPECT_TRUE(id.isEffectivelyErased());
        db.erase(id);
        EXPECT_EQ(zxdbOpenDrawable(id, 0), nullptr);
        EXPECT_EQ(entity->openCount(), 0);
        // The second argument decides about erased objects: 0 refuses them, as above, and 1 opens
        // them.
        EXPECT_EQ(zxdbOpenDrawable(id, 1), entity);

        // A host may notify while it closes, and the listener may open the object again.
        int closes = 0;
        entity->onClose = [&](ZxDbObject&) {
            ++closes;
            // Opens with 1 because the entity is erased by now. This inner close must not call the
            // listener again, or the two would call each other without end; hence the single count
            // below.
            zxdbCloseDrawable(zxdbOpenDrawable(id, 1));
        };
        zxdbCloseDrawable(entity);
        EXPECT_EQ(closes, 1);
        EXPECT_EQ(entity->openCount(), 0);
    }
    // Ids notice the end of their database: they turn invalid, name no database and open nothing.
    EXPECT_FALSE(id.isValid());
    EXPECT_EQ(id.database(), nullptr);
    EXPECT_EQ(zxdbOpenDrawable(id, 1), nullptr);
}

TEST(Database, blocksDrawTheirEntitiesAndKnowTheirExtents) {
    ZxDbDatabase db;
    EXPECT_EQ(db.extMax().x, 0);
    auto* first = db.addEntity([](ZxGiWorldDraw&) { return true; });
    auto* second = db.addEntity([](ZxGiWorldDraw&) { return true; });
    first->extents = ZxDbExtents({0, 0, 0}, {2, 1, 0});
    second->extents = ZxDbExtents({-1, 0, 0}, {1, 5, 0});
    // The box is the union over the model space: the smaller x is -1 from the second entity, the
    // larger y is 5, also from the second.
    db.updateExtents();
    EXPECT_EQ(db.extMin().x, -1);
    EXPECT_EQ(db.extMax().y, 5);

    db.erase(first->objectId());
    db.updateExtents();
    // Without the erased entity, which reached to 2, the box shrinks to the second one's x of 1.
    EXPECT_EQ(db.extMax().x, 1);
    RecordingDraw draw;
    ZxGiDrawable* model = zxdbOpenDrawable(db.modelSpace(), 0);
    EXPECT_TRUE(model->worldDraw(&draw));
    zxdbCloseDrawable(model);
    EXPECT_THAT(draw.recorded.drawn, ElementsAre(second));
    // Drawing the block opens its entities in turn and must leave them closed.
    EXPECT_EQ(second->openCount(), 0);
}

TEST(Database, layersAndEntitiesDescribeThemselves) {
    ZxDbDatabase db;
    auto* layer = db.addLayer(L"Pipes", ZxCmEntityColor(0xC3000005));
    layer->setFrozen(true);
    RecordingTraits traits;
    EXPECT_EQ(layer->setAttributes(&traits), 0u);
    EXPECT_EQ(traits.trueColor(), ZxCmEntityColor(0xC3000005));
    EXPECT_EQ(traits.lineTypeId(), db.continuousLinetype());
    EXPECT_EQ(traits.layerFlags, ZxDbLayerTableRecord::kNotShown);
    EXPECT_TRUE(layer->worldDraw(nullptr));
    // The bare subscript is there for its effect: it makes an entry with default values. That
    // alone turns the result of setAttributes from 0 to 8 and that of worldDraw from true to
    // false.
    layer->viewportValues[layer->objectId()];
    EXPECT_EQ(layer->setAttributes(&traits), 8u);
    EXPECT_FALSE(layer->worldDraw(nullptr));

    auto* entity = db.addEntity([](ZxGiWorldDraw&) { return true; }, layer->objectId());
    EXPECT_EQ(entity->setAttributes(&traits), uint32_t(kEntity));
    EXPECT_EQ(traits.layerId(), layer->objectId());
    // The entity has no colour of its own, so the traits say byLayer and don't hold the layer's
    // colour. The same traits object was filled by the layer before, so this also shows that the
    // entity overwrites it.
    EXPECT_EQ(traits.trueColor().colorMethod(), ZxCmEntityColor::Method::byLayer);
}

TEST(Database, workingDatabaseIsOneValueAndNeverDangles) {
    ZxDbHostApplicationServices services;
    zxdbSetHostApplicationServices(&services);
    {
        ZxDbDatabase db;
        services.setWorkingDatabase(&db);
        // Set through the services, read through the globals: both look at the same value.
        EXPECT_EQ(ZxDbGlobals::defaults().workingDatabase(), &db);
        EXPECT_TRUE(zxdbIsAnEffectiveDatabase(&db));
        db.setEffective(false);
        EXPECT_FALSE(zxdbIsAnEffectiveDatabase(&db));
    }
    // The database withdraws itself as it is destroyed.
    EXPECT_EQ(services.workingDatabase(), nullptr);
    // The services live on this stack, so the global pointer has to be cleared before they go.
    zxdbSetHostApplicationServices(nullptr);
}

TEST(Database, findsTheStandardTextStyle) {
    ZxDbDatabase db;
    ZxDbTextStyleTable* table = nullptr;
    ASSERT_EQ(db.getSymbolTable(table, ZxDbOpenMode::kForRead), ErrorStatus::eOk);
    ZxDbObjectId id;
    EXPECT_EQ(table->getIdAt(L"Standard", id), ErrorStatus::eOk);
    // A failed search leaves the id as it was; the style is loaded through it below.
    EXPECT_EQ(table->getIdAt(L"Other", id), ErrorStatus::eFailed);
    table->close();
    ZxGiTextStyle style;
    EXPECT_EQ(fromZxDbTextStyle(style, id), ErrorStatus::eOk);
    EXPECT_NE(fromZxDbTextStyle(style, db.modelSpace()), ErrorStatus::eOk);
}
