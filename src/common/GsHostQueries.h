#pragma once

#include "host/ZxDbObjectId.h"

#include <string>

class ZxDbDatabase;
class ZxDbGlobals;
class ZxDbLinetypeTableRecord;
class ZxGiDrawable;
class ZxGiDrawableTraits;
class ZxGsHostViewport;

// Questions that nodes, models and views ask the host's database, and scopes that change the host's working state for a
// while. Null objects are fine everywhere. Main thread.

bool isBlockReference(const ZxGiDrawable* object);
bool isBlockTableRecord(const ZxGiDrawable* object);
bool isViewportEntity(const ZxGiDrawable* object);
bool isLayerRecord(const ZxGiDrawable* object);
/// A block or an entity: damaged files name them where a layer, a style or the like belongs.
bool isContent(const ZxGiDrawable* object);
/// Lets an object say what it is; answers its flags, none when it throws.
uint32_t callSetAttributes(ZxGiDrawable& object, ZxGiDrawableTraits& traits);
/// Whether only the host's engine can draw the linetype: it has an outside definition, or shapes and distances that are
/// fitted to each line.
bool hasExtLineStyleDef(ZxDbObjectId linetype);
bool hasExtLineStyleDef(const ZxDbLinetypeTableRecord& linetype);
bool hasShapes(ZxDbObjectId linetype);
/// The folder of the drawing; empty while the host has none.
std::wstring readDrawingPrefix();
/// Where the host keeps files of that kind, with a separator at the end.
std::wstring supportFolder(const wchar_t* kind);

/// The globals in force: those of the application services, or the defaults.
ZxDbGlobals& hostGlobals();

/// Makes the drawable's database the working one.
class ScopedWorkingDatabase {
public:
    explicit ScopedWorkingDatabase(const ZxGiDrawable& drawable, bool skip = false);
    /// Null: nothing is changed.
    explicit ScopedWorkingDatabase(ZxDbDatabase* database);
    ~ScopedWorkingDatabase();
    ScopedWorkingDatabase(const ScopedWorkingDatabase&) = delete;

private:
    ZxDbGlobals* m_globals = nullptr; // null when nothing was changed
    ZxDbDatabase* m_former = nullptr;
};
