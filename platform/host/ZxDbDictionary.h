/// Named objects.
#pragma once
#include "host/ZxDbObject.h"
#include <string>
#include <utility>
#include <vector>

class ZxDbDictionary : public ZxDbObject {
    ZXRX_CLASS(ZxDbDictionary)
    bool has(const wchar_t* name) const;
    std::vector<std::pair<std::wstring, ZxDbObjectId>> entries() const { return m_entries; }

private:
    friend class ZxDbDatabase;
    std::vector<std::pair<std::wstring, ZxDbObjectId>> m_entries;
};
