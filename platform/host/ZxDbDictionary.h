/// Named objects.
#pragma once
#include "host/ZxDbObject.h"
#include <string>
#include <utility>
#include <vector>

// Keeps names and ids in the order they were added; addMember appends without looking for the
// name, so adding one twice gives two entries.
class ZxDbDictionary : public ZxDbObject {
    ZXRX_CLASS(ZxDbDictionary)
    bool has(const wchar_t* name) const;
    std::vector<std::pair<std::wstring, ZxDbObjectId>> entries() const { return m_entries; }

private:
    void addMember(ZxDbObjectId id, const wchar_t* name) override { m_entries.emplace_back(name, id); }

    std::vector<std::pair<std::wstring, ZxDbObjectId>> m_entries;
};
