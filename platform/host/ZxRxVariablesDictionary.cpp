/*
 * Holds the variables by name in one process-wide dictionary; setting an unknown name creates it,
 * while looking it up does not.
 */
#include "host/ZxRxVariablesDictionary.h"

ZxRxVariablesDictionary* ZxRxVariablesDictionary::instance() {
    static ZxRxVariablesDictionary dictionary;
    return &dictionary;
}

ZxRxVariable* ZxRxVariablesDictionary::getVariable(const wchar_t* name) {
    const auto found = m_variables.find(name);
    return found == m_variables.end() ? nullptr : found->second.get();
}

// Logged even when the value stays the same.
void ZxRxVariablesDictionary::setBool(const wchar_t* name, bool value) {
    boolLog.emplace_back(name, value);
    setString(name, value ? L"1" : L"0");
}

// An existing variable is changed in place, which keeps pointers from getVariable() good.
void ZxRxVariablesDictionary::setString(const wchar_t* name, std::wstring value) {
    auto& variable = m_variables[name];
    if (!variable)
        variable = std::make_unique<ZxRxVariable>();
    variable->m_value = std::move(value);
}
