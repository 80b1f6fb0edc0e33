#pragma once

#include "older/KV_Values.h"

#include <string>
#include <utility>
#include <variant>
#include <vector>

/// Recursive value of a generic texture; tables keep names and order.
class KV_Variant {
public:
    void set(bool value) { m_value = value; }
    void set(int value) { m_value = value; }
    void set(float value) { m_value = value; }
    void set(const KV_Color& value) { m_value = value; }
    void set(const std::wstring& value) { m_value = value; }
    /// Adds an element and makes the value a table.
    void set(const std::wstring& name, const KV_Variant& value) {
        const KV_Variant kept = value;
        if (!std::holds_alternative<Table>(m_value))
            m_value = Table();
        std::get<Table>(m_value).emplace_back(name, kept);
    }
    bool operator==(const KV_Variant& other) const { return m_value == other.m_value; }

private:
    using Table = std::vector<std::pair<std::wstring, KV_Variant>>;
    std::variant<std::monostate, bool, int, float, KV_Color, std::wstring, Table> m_value;
};
