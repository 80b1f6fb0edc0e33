/// A table of named records; names are found whatever their case.
#pragma once
#include "host/ZxDbObject.h"
#include <string>
#include <utility>
#include <vector>

class ZxDbSymbolTable : public ZxDbObject {
    ZXRX_CLASS(ZxDbSymbolTable)
    Quor::ErrorStatus getIdAt(const wchar_t* name, ZxDbObjectId& id, bool getErased = false) const;

private:
    // Nothing checks for a name that is already there, so one name can stand for several records.
    void addMember(ZxDbObjectId id, const wchar_t* name) override { m_records.emplace_back(name, id); }

    // In order of entry. Erased records keep their place, which is how getIdAt can still find
    // them.
    std::vector<std::pair<std::wstring, ZxDbObjectId>> m_records;
};

class ZxDbLinetypeTable : public ZxDbSymbolTable {
    ZXRX_CLASS(ZxDbLinetypeTable)
};

class ZxDbTextStyleTable : public ZxDbSymbolTable {
    ZXRX_CLASS(ZxDbTextStyleTable)
};
