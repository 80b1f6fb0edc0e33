/// A record of a symbol table, with its name.
#pragma once
#include "host/ZxDbObject.h"
#include <string>

class ZxDbSymbolTableRecord : public ZxDbObject {
    ZXRX_CLASS(ZxDbSymbolTableRecord)
    Quor::ErrorStatus getName(std::wstring& name) const {
        name = m_name;
        return Quor::ErrorStatus::eOk;
    }

private:
    void wasAdded(const wchar_t* name) override { m_name = name; }

    std::wstring m_name;
};
