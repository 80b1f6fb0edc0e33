/*
 * Chooses the world type for a model, tells which types keep an order and looks up their names.
 * The functions share nothing but the numbering of the types, so a change to it must be carried
 * through to the range and the table here.
 */
#include "worlds/GsWorldTypes.h"

#include "render/objects/UString.h"

#include <array>

// The order value counts for render types 0 and 5 alone. For 5, 0x7FFFFFFC goes below the symbols,
// 0x7FFFFFFD to them and 0x7FFFFFFE above.
uint32_t worldTypeOfModel(uint32_t renderType, uint32_t orderValue) {
    constexpr uint32_t kOnTop = 0x7FFFFF7F;
    constexpr uint32_t kSymbols = 0x7FFFFFFD;
    switch (renderType) {
    case 0:
        return orderValue == kOnTop ? GsWorldType::MainOnTop : GsWorldType::Main;
    case 1:
        return GsWorldType::Sprite;
    case 2:
        return GsWorldType::Direct;
    case 5:
        return orderValue == kSymbols  ? GsWorldType::DirectTopMostSymbols
               : orderValue > kSymbols ? GsWorldType::DirectTopMostAboveSymbols
                                       : GsWorldType::DirectTopMostBelowSymbols;
    case 6:
        return GsWorldType::Contrast;
    default:
        return GsWorldType::Main;
    }
}

// The range takes in types 12 to 15 and relies on their being consecutive.
bool isOrderedWorld(uint32_t worldType) {
    return worldType == GsWorldType::Sprite || worldType == GsWorldType::Direct ||
           (worldType >= GsWorldType::DirectTopMostBelowSymbols && worldType <= GsWorldType::Contrast);
}

const VYR::Objects::UString* worldName(uint32_t worldType) {
    using VYR::Objects::Intern;
    // The type is the index, so the nulls at 1, 10 and 17 must keep their places. The entries end
    // at 18; 19 to 21 are null by initialization.
    static const std::array<const VYR::Objects::UString*, GsWorldType::Count> names = {
        Intern(L"MainWorld"),
        nullptr,
        Intern(L"SpriteWorld"),
        Intern(L"DirectWorld"),
        Intern(L"HighlightFaceWorld"),
        Intern(L"HighlightEdgeWorld"),
        Intern(L"SelectionHighlightFaceWorld"),
        Intern(L"RolloverHighlightFaceWorld"),
        Intern(L"SelectionHighlightEdgeWorld"),
        Intern(L"RolloverHighlightEdgeWorld"),
        nullptr,
        Intern(L"HighlightLegacyWorld"),
        Intern(L"DirectTopMostWorldBelowSymbols"),
        Intern(L"DirectTopMostWorldSymbols"),
        Intern(L"DirectTopMostWorldAboveSymbols"),
        Intern(L"ContrastWorld"),
        Intern(L"HUDWorld"),
        nullptr,
        Intern(L"DynamicWorld"),
    };
    return worldType < names.size() ? names[worldType] : nullptr;
}
