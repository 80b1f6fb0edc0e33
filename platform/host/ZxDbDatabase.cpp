/*
 * Owns the objects of a drawing and ties them together by ids. The constructor makes the tables
 * first, since their ids are the owners of the records that follow. addObject gives an object its
 * identity, then tells its container and the drawable event; erase only flips a mark and reports
 * it, and memory is freed with the database. A set of live databases lets a pointer be checked
 * before it is followed.
 */
#include "host/ZxDbDatabase.h"

#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxDbDictionary.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxDbGlobals.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxDbMaterial.h"
#include "host/ZxDbObjectTable.h"
#include "host/ZxDbSymbolTable.h"
#include "host/ZxDbSymbolUtilities.h"
#include "host/ZxDbTextStyleTableRecord.h"
#include "host/ZxGiDrawableEvent.h"

#include <set>

namespace {

// Made at first use, so it is ready even for a database constructed during static initialisation.
std::set<const ZxDbDatabase*>& liveDatabases() {
    static std::set<const ZxDbDatabase*> databases;
    return databases;
}

} // namespace

ZxDbDatabase::ZxDbDatabase() {
    // Comes first, so that the database is already listed as live while its objects are added.
    liveDatabases().insert(this);
    // Tables get an empty owner id, for they belong to no container.
    const auto table = [this]<class T>(std::unique_ptr<T> object) { return add(std::move(object), {})->objectId(); };
    m_linetypes = table(std::make_unique<ZxDbLinetypeTable>());
    m_textStyles = table(std::make_unique<ZxDbTextStyleTable>());
    m_layers = table(std::make_unique<ZxDbSymbolTable>());
    m_blocks = table(std::make_unique<ZxDbSymbolTable>());
    m_plotStyles = table(std::make_unique<ZxDbDictionary>());
    m_materials = table(std::make_unique<ZxDbDictionary>());

    // An empty dash list makes a linetype without dashes.
    m_byLayerLinetype = addLinetype(L"ByLayer", {})->objectId();
    m_byBlockLinetype = addLinetype(L"ByBlock", {})->objectId();
    m_continuousLinetype = addLinetype(L"Continuous", {})->objectId();
    const auto material = [this](const wchar_t* name) {
        return add(std::make_unique<ZxDbMaterial>(), m_materials, name)->objectId();
    };
    m_byLayerMaterial = material(L"ByLayer");
    m_byBlockMaterial = material(L"ByBlock");
    m_globalMaterial = material(L"Global");
    add(std::make_unique<ZxDbTextStyleTableRecord>(), m_textStyles, L"STANDARD");
    // addLayer copies the ids of the continuous linetype and the global material, so both must be
    // set by now.
    m_baseLayer = addLayer(L"0")->objectId();
    const auto space = [this](const wchar_t* name) {
        ZxDbBlockTableRecord* block = addBlock(name);
        // addBlock makes a plain block; the mark is what sets the two spaces apart from it.
        block->setLayout(true);
        return block->objectId();
    };
    m_modelSpace = space(L"*Model_Space");
    m_paperSpace = space(L"*Paper_Space");
}

ZxDbDatabase::~ZxDbDatabase() {
    // From here on zxdbIsAnEffectiveDatabase answers false, even while the objects are still being
    // destroyed.
    liveDatabases().erase(this);
    ZxDbHostApplicationServices* services = zxdbHostApplicationServices();
    // The default globals and those of the host's services may both name this database as the
    // working one, and neither may keep the pointer. If they are the same object, the second pass
    // finds nothing to do.
    for (ZxDbGlobals* globals : {&ZxDbGlobals::defaults(), services ? services->globals() : nullptr})
        if (globals && globals->workingDatabase() == this)
            globals->setWorkingDatabase(nullptr);
    // Last come, first gone: owners outlive what they own.
    while (!m_objects.empty())
        m_objects.pop_back();
}

void ZxDbDatabase::addObject(std::unique_ptr<ZxDbObject> object, ZxDbObjectId owner, const wchar_t* name) {
    // The plain pointer serves the rest of the method, because ownership moves into m_objects
    // below.
    ZxDbObject* added = object.get();
    // Id, database and owner are set before anyone is told, since wasAdded, the container and the
    // event may look at them.
    added->m_id = zxdbObjectTable().add(added);
    added->m_database = this;
    added->m_owner = owner;
    m_objects.push_back(std::move(object));

    // The object hears of it first, then its container, and the event last, so that listeners find
    // the object already listed with its owner.
    added->wasAdded(name);
    if (ZxDbObject* container = zxdbFindObject(owner))
        container->addMember(added->m_id, name);
    ZxGiDrawableEvent::instance()->added(added, owner, this);
}

void ZxDbDatabase::erase(ZxDbObjectId id, bool erased) {
    ZxDbObject* object = zxdbFindObject(id);
    // Unknown ids, objects of other databases and repeated calls end here, so one change of state
    // sends one event.
    if (!object || object->m_database != this || object->m_erased == erased)
        return;
    // The container keeps the id: a block passes over an erased entity when measuring, and one
    // brought back has its old place in the order. That is why its return is reported as an
    // addition without calling addMember again.
    object->m_erased = erased;
    if (erased)
        ZxGiDrawableEvent::instance()->erased(object, object->m_owner);
    else
        ZxGiDrawableEvent::instance()->added(object, object->m_owner, this);
}

// The type of the caller's pointer picks the table, and the status of the opening is passed on.
Quor::ErrorStatus ZxDbDatabase::getSymbolTable(ZxDbLinetypeTable*& table, ZxDbOpenMode mode) const {
    return zxdbOpenObject(table, m_linetypes, mode);
}

Quor::ErrorStatus ZxDbDatabase::getSymbolTable(ZxDbTextStyleTable*& table, ZxDbOpenMode mode) const {
    return zxdbOpenObject(table, m_textStyles, mode);
}

Quor::ErrorStatus ZxDbDatabase::getPlotStyleNameDictionary(ZxDbDictionary*& dictionary, ZxDbOpenMode mode) const {
    return zxdbOpenObject(dictionary, m_plotStyles, mode);
}

void ZxDbDatabase::updateExtents() {
    ZxDbExtents box;
    const ZxDbObject* model = zxdbFindObject(m_modelSpace);
    const bool any = model && model->bounds(box);
    // A model without measurable entities resets both corners instead of keeping the former box.
    // Neither addObject nor erase calls this, so the corners age until the next call.
    m_extMin = any ? box.minPoint() : ZxGePoint3d();
    m_extMax = any ? box.maxPoint() : ZxGePoint3d();
}

ZxDbLayerTableRecord* ZxDbDatabase::addLayer(const wchar_t* name, ZxCmEntityColor color) {
    auto layer = std::make_unique<ZxDbLayerTableRecord>();
    // Values are filled in before the layer is added, so whoever is told of it sees them complete.
    layer->values.color = color;
    layer->values.linetype = m_continuousLinetype;
    layer->values.material = m_globalMaterial;
    return add(std::move(layer), m_layers, name);
}

ZxDbLinetypeTableRecord* ZxDbDatabase::addLinetype(const wchar_t* name, std::initializer_list<double> dashes) {
    auto linetype = std::make_unique<ZxDbLinetypeTableRecord>();
    for (double length : dashes)
        linetype->addDash(length);
    return add(std::move(linetype), m_linetypes, name);
}

ZxDbBlockTableRecord* ZxDbDatabase::addBlock(const wchar_t* name) {
    return add(std::make_unique<ZxDbBlockTableRecord>(), m_blocks, name);
}

bool zxdbIsAnEffectiveDatabase(const ZxDbDatabase* database) {
    // The set compares addresses only, and effective() is called just for a pointer found there.
    // Null or the address of a destroyed database is therefore never followed.
    return liveDatabases().count(database) != 0 && database->effective();
}

// Without a database the answer is a default id, as in the two functions below.
ZxDbObjectId ZxDbSymbolUtilities::modelSpaceBlock(const ZxDbDatabase* database) {
    return database ? database->modelSpace() : ZxDbObjectId();
}

ZxDbObjectId ZxDbSymbolUtilities::paperSpaceBlock(const ZxDbDatabase* database) {
    return database ? database->paperSpace() : ZxDbObjectId();
}

ZxDbObjectId ZxDbSymbolUtilities::baseLayer(const ZxDbDatabase* database) {
    return database ? database->baseLayer() : ZxDbObjectId();
}
