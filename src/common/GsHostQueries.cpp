/*
 * Asks the host's database about objects, linetypes and folders, and switches its working database
 * for the length of a scope. The linetype questions by id share answerOf(), which opens the
 * record, hands it to the overload that takes a record, and closes it again. ScopedWorkingDatabase
 * works on what hostGlobals() answers and notes the former database in its constructor, so that
 * its destructor can put it back.
 */
#include "common/GsHostQueries.h"

#include "common/GsDoor.h"
#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbDictionary.h"
#include "host/ZxDbEntityClasses.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxDbGlobals.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxDbSymbolUtilities.h"
#include "host/ZxDbViewport.h"
#include "host/ZxRxVariablesDictionary.h"

#include <filesystem>
#include <utility>

namespace {

bool isOfClass(const ZxGiDrawable* object, const ZxRxClass* type) { return object && object->isKindOf(type); }

} // namespace

uint32_t callSetAttributes(ZxGiDrawable& object, ZxGiDrawableTraits& traits) {
    return GsDoor::callHost([&] { return object.setAttributes(&traits); }, 0);
}

bool isBlockReference(const ZxGiDrawable* object) { return isOfClass(object, ZxDbBlockReference::desc()); }
bool isBlockTableRecord(const ZxGiDrawable* object) { return isOfClass(object, ZxDbBlockTableRecord::desc()); }
bool isViewportEntity(const ZxGiDrawable* object) { return isOfClass(object, ZxDbViewport::desc()); }
bool isLayerRecord(const ZxGiDrawable* object) { return isOfClass(object, ZxDbLayerTableRecord::desc()); }
bool isContent(const ZxGiDrawable* object) {
    return isBlockTableRecord(object) || isOfClass(object, ZxDbEntity::desc());
}

static bool hasShapes(const ZxDbLinetypeTableRecord& linetype) {
    bool found = false;
    for (int dash = 0; dash < linetype.numDashes() && !found; ++dash)
        found = !linetype.shapeStyleAt(dash).isNull();
    return found;
}

bool hasExtLineStyleDef(const ZxDbLinetypeTableRecord& linetype) {
    bool found = false;
    ZxDbDictionary* entries = nullptr;
    // Any failure to open the extension dictionary counts as no outside definition, and only an
    // opened one is closed.
    if (zxdbOpenObject(entries, linetype.extensionDictionary(), ZxDbOpenMode::kForRead) == Quor::ErrorStatus::eOk) {
        found = entries->has(L"EXTLSDEF");
        entries->close();
    }
    return found || (linetype.isScaledToFit() && hasShapes(linetype));
}

// A null id or a record that can't be opened answers false, the same as a plain no.
static bool answerOf(ZxDbObjectId linetype, bool (*question)(const ZxDbLinetypeTableRecord&)) {
    ZxDbLinetypeTableRecord* record = nullptr;
    if (linetype.isNull() || zxdbOpenObject(record, linetype, ZxDbOpenMode::kForRead, true) != Quor::ErrorStatus::eOk)
        return false;
    const bool answer = question(*record);
    record->close();
    return answer;
}

// The parameter type of answerOf() selects the overload that takes a record, so this doesn't call
// itself.
bool hasExtLineStyleDef(ZxDbObjectId linetype) { return answerOf(linetype, hasExtLineStyleDef); }
bool hasShapes(ZxDbObjectId linetype) { return answerOf(linetype, hasShapes); }

std::wstring readDrawingPrefix() {
    static const ZxRxVariable* variable = nullptr; // stays good for the whole process once it is known
    // A failed look-up isn't remembered: the next call tries again.
    if (!variable)
        variable = ZxRxVariablesDictionary::instance()->getVariable(L"DRAWINGPREFIX");
    std::wstring prefix;
    if (variable)
        variable->getString(prefix);
    return prefix;
}

std::wstring supportFolder(const wchar_t* kind) {
    const ZxDbHostApplicationServices* services = zxdbHostApplicationServices();
    const auto separator = wchar_t(std::filesystem::path::preferred_separator);
    // No separator is put after the root folder, so that has to end with one; without services the
    // path is relative.
    return (services ? services->rootFolder() : std::wstring()) + L"Support" + separator + kind + separator;
}

ZxDbGlobals& hostGlobals() {
    const ZxDbHostApplicationServices* services = zxdbHostApplicationServices();
    ZxDbGlobals* globals = services ? services->globals() : nullptr;
    return globals ? *globals : ZxDbGlobals::defaults();
}

ScopedWorkingDatabase::ScopedWorkingDatabase(const ZxGiDrawable& drawable, bool skip)
    : ScopedWorkingDatabase(skip ? nullptr : drawable.id().database()) {}

ScopedWorkingDatabase::ScopedWorkingDatabase(ZxDbDatabase* database) {
    ZxDbGlobals& globals = hostGlobals();
    // With m_globals still null the destructor does nothing, so a scope for the database already
    // in force switches nothing.
    if (!database || database == globals.workingDatabase() || !zxdbIsAnEffectiveDatabase(database))
        return;
    m_globals = &globals;
    m_former = globals.workingDatabase();
    globals.setWorkingDatabase(database);
}

// Scopes that overlap have to end in reverse order, since each puts back what it found.
ScopedWorkingDatabase::~ScopedWorkingDatabase() {
    if (m_globals)
        m_globals->setWorkingDatabase(m_former);
}
