#pragma once

#include <cstdint>

namespace VYR::Objects {
class UString;
}

/// A view's content lies in worlds of the render library, one or more of each of these types.
namespace GsWorldType {
enum Type : uint32_t {
    Main = 0,
    MainOnTop = 1,
    Sprite = 2,
    Direct = 3,
    HighlightFace = 4,
    HighlightEdge = 5,
    SelectionHighlightFace = 6,
    RolloverHighlightFace = 7,
    SelectionHighlightEdge = 8,
    RolloverHighlightEdge = 9,
    RolloverHighlightVertex = 10,
    HighlightLegacy = 11,
    DirectTopMostBelowSymbols = 12,
    DirectTopMostSymbols = 13,
    DirectTopMostAboveSymbols = 14,
    Contrast = 15,
    Hud = 16,
    Dynamic = 18,
    Common = 19, ///< belongs to no model
    Selection = 20,
    TransientSelection = 21,
    Count = 22
};
}

/// Where a model's content goes, by its render type and order value.
uint32_t worldTypeOfModel(uint32_t renderType, uint32_t orderValue);
/// Previews lie on each other in the order in which they stand in the view, whichever of them changed last.
bool isOrderedWorld(uint32_t worldType);
/// Null for types that have none.
const VYR::Objects::UString* worldName(uint32_t worldType);
