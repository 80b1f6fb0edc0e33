/// The host's system variables. Main thread.
#pragma once
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

class ZxRxVariable {
public:
    void getString(std::wstring& value) const { value = m_value; }

private:
    friend class ZxRxVariablesDictionary;
    std::wstring m_value;
};

class ZxRxVariablesDictionary {
public:
    static ZxRxVariablesDictionary* instance();
    /// Null when unknown; a pointer stays good for the process.
    ZxRxVariable* getVariable(const wchar_t* name);
    void setBool(const wchar_t* name, bool value);
    void setString(const wchar_t* name, std::wstring value);

    std::vector<std::pair<std::wstring, bool>> boolLog; // every setBool, in order

private:
    std::map<std::wstring, std::unique_ptr<ZxRxVariable>> m_variables;
};
