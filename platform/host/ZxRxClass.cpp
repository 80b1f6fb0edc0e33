/*
 * Keeps the run-time classes in one process-wide table from name to slot, where a slot holds the
 * registered class or null. A class points to its parent's slot and not to the parent itself, so a
 * parent may be registered after its child, or be removed and come back, without touching the
 * child. Registration, removal and lookup by name take one mutex, while the walk over ancestors
 * reads the slots atomically without it. The hook and the abort at the end share nothing with the
 * table.
 */
#include "host/ZxRxClass.h"

#include <cstdio>
#include <cstdlib>
#include <map>
#include <memory>
#include <mutex>

namespace {

struct ClassRow {
    const wchar_t* name;
    const wchar_t* parent;
};

/// The host's own classes. The last ones of the traits, fills and drawables belong to objects made elsewhere.
constexpr ClassRow hostClasses[] = {
    {L"ZxRxObject", L""},
    {L"ZxGiCommonDraw", L"ZxRxObject"},
    {L"ZxGiViewportDraw", L"ZxGiCommonDraw"},
    {L"ZxGiWorldDraw", L"ZxGiCommonDraw"},
    {L"ZxGiContext", L"ZxRxObject"},
    {L"ZxGiDrawable", L"ZxRxObject"},
    {L"GsHighlightDrawable", L"ZxGiDrawable"},
    {L"ZxDbObject", L"ZxGiDrawable"},
    {L"ZxDbDictionary", L"ZxDbObject"},
    {L"ZxDbEntity", L"ZxDbObject"},
    {L"ZxDb3dSolid", L"ZxDbEntity"},
    {L"ZxDbBlockReference", L"ZxDbEntity"},
    {L"ZxDbHatch", L"ZxDbEntity"},
    {L"ZxDbLeader", L"ZxDbEntity"},
    {L"ZxDbLight", L"ZxDbEntity"},
    {L"ZxDbLine", L"ZxDbEntity"},
    {L"ZxDbMLeader", L"ZxDbEntity"},
    {L"ZxDbOle2Frame", L"ZxDbEntity"},
    {L"ZxDbPolyline", L"ZxDbEntity"},
    {L"ZxDbRasterImage", L"ZxDbEntity"},
    {L"ZxDbImage", L"ZxDbRasterImage"},
    {L"ZxDbSolid", L"ZxDbEntity"},
    {L"ZxDbSubDMesh", L"ZxDbEntity"},
    {L"ZxDbUnderlayReference", L"ZxDbEntity"},
    {L"ZxDbViewport", L"ZxDbEntity"},
    {L"ZxDbImageDefinition", L"ZxDbObject"},
    {L"ZxDbLumexRenderSettings", L"ZxDbObject"},
    {L"ZxDbMaterial", L"ZxDbObject"},
    {L"ZxDbRasterVariables", L"ZxDbObject"},
    {L"ZxDbSymbolTable", L"ZxDbObject"},
    {L"ZxDbLinetypeTable", L"ZxDbSymbolTable"},
    {L"ZxDbTextStyleTable", L"ZxDbSymbolTable"},
    {L"ZxDbSymbolTableRecord", L"ZxDbObject"},
    {L"ZxDbBlockTableRecord", L"ZxDbSymbolTableRecord"},
    {L"ZxDbLayerTableRecord", L"ZxDbSymbolTableRecord"},
    {L"ZxDbLinetypeTableRecord", L"ZxDbSymbolTableRecord"},
    {L"ZxDbTextStyleTableRecord", L"ZxDbSymbolTableRecord"},
    {L"ZxDbViewportTableRecord", L"ZxDbSymbolTableRecord"},
    {L"ZxGiDrawableReactor", L"ZxRxObject"},
    {L"ZxGiExtendedGeometry", L"ZxRxObject"},
    {L"ZxGiFill", L"ZxRxObject"},
    {L"ZxGiGradientFill", L"ZxGiFill"},
    {L"ZxGiHatchPattern", L"ZxGiFill"},
    {L"ZxGiImageFill", L"ZxGiFill"},
    {L"ZxGiGeometry", L"ZxRxObject"},
    {L"ZxGiViewportGeometry", L"ZxGiGeometry"},
    {L"ZxGiWorldGeometry", L"ZxGiGeometry"},
    {L"ZxGiMaterialTexture", L"ZxRxObject"},
    {L"ZxGiImageFileTexture", L"ZxGiMaterialTexture"},
    {L"ZxGiProceduralTexture", L"ZxGiMaterialTexture"},
    {L"ZxGiGenericTexture", L"ZxGiProceduralTexture"},
    {L"ZxGiMarbleTexture", L"ZxGiProceduralTexture"},
    {L"ZxGiWoodTexture", L"ZxGiProceduralTexture"},
    {L"ZxGiSubEntityTraits", L"ZxRxObject"},
    {L"ZxGiDrawableTraits", L"ZxGiSubEntityTraits"},
    {L"ZxGiNonEntityTraits", L"ZxGiDrawableTraits"},
    {L"ZxGiGradientBackgroundTraits", L"ZxGiNonEntityTraits"},
    {L"ZxGiGroundPlaneBackgroundTraits", L"ZxGiNonEntityTraits"},
    {L"ZxGiIBLBackgroundTraits", L"ZxGiNonEntityTraits"},
    {L"GsIBLBackgroundTraits", L"ZxGiIBLBackgroundTraits"},
    {L"ZxGiImageBackgroundTraits", L"ZxGiNonEntityTraits"},
    {L"ZxGiLightTraits", L"ZxGiNonEntityTraits"},
    {L"ZxGiStandardLightTraits", L"ZxGiLightTraits"},
    {L"ZxGiDistantLightTraits", L"ZxGiStandardLightTraits"},
    {L"ZxGiPointLightTraits", L"ZxGiStandardLightTraits"},
    {L"ZxGiWebLightTraits", L"ZxGiPointLightTraits"},
    {L"ZxGiSpotLightTraits", L"ZxGiStandardLightTraits"},
    {L"ZxGiLumexRenderSettingsTraits", L"ZxGiNonEntityTraits"},
    {L"ZxGiMaterialTraits", L"ZxGiNonEntityTraits"},
    {L"ZxGiIntMaterialTraits", L"ZxGiMaterialTraits"},
    {L"ZxGiRenderEnvironmentTraits", L"ZxGiNonEntityTraits"},
    {L"ZxGiSceneStyleTraits", L"ZxGiNonEntityTraits"},
    {L"ZxGiSkyBackgroundTraits", L"ZxGiNonEntityTraits"},
    {L"ZxGiSolidBackgroundTraits", L"ZxGiNonEntityTraits"},
    {L"ZxGiViewportTraits", L"ZxGiNonEntityTraits"},
    {L"ZxGiVisualStyleTraits", L"ZxGiNonEntityTraits"},
    {L"ZxGiTextStyle", L"ZxRxObject"},
    {L"ZxGiToneOperatorParameters", L"ZxRxObject"},
    {L"ZxGiPhotographicExposureParameters", L"ZxGiToneOperatorParameters"},
    {L"ZxGiVariant", L"ZxRxObject"},
    {L"ZxGiViewport", L"ZxRxObject"},
    {L"ZxGiVisualStyle", L"ZxRxObject"},
    {L"ZxRxCopyOnWriteObject", L"ZxRxObject"},
    {L"ZxGiParameter", L"ZxRxCopyOnWriteObject"},
    {L"ZxGiPointCloud", L"ZxGiParameter"},
    {L"ZxGiRenderBuffer", L"ZxGiParameter"},
};

// Entries are never erased, and nodes of a std::map stay where they are when others are added.
// Both are needed, since classes and the statics in desc() keep pointers to slots for good.
class Registry {
public:
    // Runs while registry() is still building its static, so it must call its own add() and not
    // the free functions. The order of the rows does not matter, as add() makes a missing parent
    // slot.
    Registry() {
        for (const ClassRow& row : hostClasses)
            add(row.name, row.parent);
    }
    // The lock guards only the map; the slot that is returned is atomic and may be used after the
    // lock is gone.
    ZxRxClassSlot& slot(const wchar_t* name) {
        std::lock_guard lock(m_mutex);
        return find(name);
    }
    // For ZxDbLine this fills the slot of that name and hands the class the slot of ZxDbEntity,
    // whether or not that one is filled yet. A name that is taken is left as it is.
    ZxRxClass* add(const wchar_t* name, const wchar_t* parent) {
        std::lock_guard lock(m_mutex);
        ZxRxClassSlot& own = find(name);
        if (own.load())
            return nullptr;
        auto* made = new ZxRxClass(name, &find(parent ? parent : L""));
        // Release pairs with the acquire loads of readers without the lock: who sees the pointer
        // also sees the finished class.
        own.store(made, std::memory_order_release);
        return made;
    }
    // The class must still be alive, as its name is read to find the slot. It is freed only if the
    // slot holds this very object, not another of the same name.
    void remove(ZxRxClass* rxClass) {
        std::lock_guard lock(m_mutex);
        ZxRxClassSlot& own = find(rxClass->name().c_str());
        if (own.load() == rxClass) {
            // Emptied before the delete, so that later lookups get null and walks from derived
            // classes end here.
            own.store(nullptr);
            delete rxClass;
        }
    }

private:
    // Call it with the mutex held. An unknown name gets a new slot holding null.
    ZxRxClassSlot& find(const wchar_t* name) { return m_slots[name]; }

    std::mutex m_mutex;
    std::map<std::wstring, ZxRxClassSlot> m_slots;
};

// Built at the first call, so static initialisers elsewhere may use it in any order.
Registry& registry() {
    static Registry theRegistry;
    return theRegistry;
}

std::function<void(const wchar_t*)>& abortHook() {
    static std::function<void(const wchar_t*)> hook;
    return hook;
}

} // namespace

// Compares the class itself first, then each ancestor. ZxDbImage asked for ZxDbEntity passes
// ZxDbRasterImage and matches at the third class. The longest chain of the host's own, from
// ZxGiWebLightTraits up to ZxRxObject, has eight classes, well within the limit.
bool ZxRxClass::isDerivedFrom(const ZxRxClass* other) const {
    // Classes registered from outside could name each other as parents, so the walk has an end.
    int steps = 0;
    for (const ZxRxClass* c = this; c && other && steps < 100;
         c = c->m_parent->load(std::memory_order_acquire), ++steps)
        if (c == other)
            return true;
    return false;
}

ZxRxClassSlot& zxrxClassSlot(const wchar_t* name) { return registry().slot(name); }

ZxRxClass* newZxRxClass(const wchar_t* name, const wchar_t* parentName, int, void*, const wchar_t*, const wchar_t*) {
    return name && *name ? registry().add(name, parentName) : nullptr;
}

// Asking for a name that is not registered gives null but leaves an empty slot in the table, which
// a later registration fills.
ZxRxClass* zxrxFindZxRxClass(const wchar_t* name) {
    return name && *name ? registry().slot(name).load(std::memory_order_acquire) : nullptr;
}

// There is nothing to build, because each walk finds the parents through their slots.
void zxrxBuildClassHierarchy() {}

void deleteZxRxClass(ZxRxClass* rxClass) {
    if (rxClass)
        registry().remove(rxClass);
}

// A hook that throws leaves from here and the process lives on; one that returns does not prevent
// the abort.
void zxrx_abort(const wchar_t* message) {
    if (abortHook())
        abortHook()(message);
    std::fprintf(stderr, "%ls\n", message ? message : L"");
    std::abort();
}

// An empty function takes the hook away again. No lock guards it.
void zxrxSetAbortHook(std::function<void(const wchar_t*)> hook) { abortHook() = std::move(hook); }
