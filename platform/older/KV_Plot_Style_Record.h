#pragma once

#include "older/KV_Values.h"

#include <memory>
#include <string>

class ZxGiLineAttributes;

/// One plot style of a view's table; only read once it is shared.
struct KV_Plot_Style_Record {
    std::wstring name;
    KV_RGB32 color;
    int color_policy = -1; ///< 1 keeps the object's colour, 2 and 3 are grey
    int screening = 100;   ///< percent
    bool own_line_weight = false;
    std::shared_ptr<const ZxGiLineAttributes> line_attributes;

    /// Without regard to case.
    static bool same_name(const wchar_t* first, const wchar_t* second);
};
