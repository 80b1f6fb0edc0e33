// Names of style-graph inputs and of the style graphs that the library offers.
#pragma once

#include "render/objects/UString.h"

namespace VYR::Graphics {

struct StyleParameters {
    inline static const UString* const LineStyle = Intern(L"LineStyle");
    inline static const UString* const LinePattern = Intern(L"LinePattern");
    inline static const UString* const LineStroke = Intern(L"LineStroke");
    /// Empty = the process's style engine.
    inline static const UString* const SymbolEngine = Intern(L"SymbolEngine");
    inline static const UString* const SymbolRenderer = Intern(L"SymbolRenderer");
    /// Bool: colour from the stroke, not from the item's effect.
    inline static const UString* const GetEffectInstFromStroke = Intern(L"GetEffectInstFromStroke");
};

struct StyleGraphs {
    /// Keyword of every style graph.
    inline static const UString* const SuperClassID = Intern(L"StyleGraphSuperClass");
    inline static const UString* const EdgeSymbolGraph = Intern(L"EdgeSymbolGraph");
    inline static const UString* const ScreenSymbolizationGraph = Intern(L"ScreenSymbolizationGraph");
    inline static const UString* const ClippingGeometryGraph = Intern(L"ClippingGeometryGraph");
};

} // namespace VYR::Graphics
