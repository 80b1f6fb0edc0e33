/*
 * Looks up records and dictionary entries by name, and reads the dashes of a linetype. Both name
 * searches run through their entries in order, compare without regard to case and ask the object
 * table whether the object still exists and is erased.
 */
#include "host/ZxDbSymbolTable.h"

#include "host/ZxDbDictionary.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxDbObjectTable.h"
#include "windows/PlainText.h"

#include <algorithm>

namespace {

bool sameName(const std::wstring& a, const std::wstring& b) {
    // With both ends given, names of different length are unequal and neither is read past its
    // end.
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](wchar_t x, wchar_t y) { return windows::lowerCase(x) == windows::lowerCase(y); });
}

} // namespace

Quor::ErrorStatus ZxDbSymbolTable::getIdAt(const wchar_t* name, ZxDbObjectId& id, bool getErased) const {
    // A name may be taken again after its record was erased: the living one counts first.
    for (bool erased : {false, true}) {
        if (erased && !getErased)
            break;
        // If an erased "Dashed" stands before a living "DASHED", the first pass skips it and
        // returns the later one.
        for (const auto& [recordName, recordId] : m_records) {
            const ZxDbObject* record = zxdbFindObject(recordId);
            if (record && record->isErased() == erased && sameName(recordName, name)) {
                id = recordId;
                return Quor::ErrorStatus::eOk;
            }
        }
    }
    return Quor::ErrorStatus::eFailed;
}

bool ZxDbDictionary::has(const wchar_t* name) const {
    return std::any_of(m_entries.begin(), m_entries.end(), [&](const auto& entry) {
        const ZxDbObject* object = zxdbFindObject(entry.second);
        return object && !object->isErased() && sameName(entry.first, name);
    });
}

double ZxDbLinetypeTableRecord::dashLengthAt(int dash) const {
    // Outside the range the result is 0, the same as for a dot, so numDashes has to tell them
    // apart.
    return dash >= 0 && dash < numDashes() ? m_dashes[dash].length : 0;
}

ZxDbObjectId ZxDbLinetypeTableRecord::shapeStyleAt(int dash) const {
    return dash >= 0 && dash < numDashes() ? m_dashes[dash].shapeStyle : ZxDbObjectId();
}
