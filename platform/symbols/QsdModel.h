#pragma once

#include <memory>
#include <string>
#include <vector>

/// Symbol definitions of linetypes. Every element belongs to the one that holds it; all values are text, empty when not
/// set. The converter fills them on the main thread, the render library reads them.
namespace QsdModel {
/// What a definition draws.
struct Graphic {
    virtual ~Graphic() = default;
};

/// Path text of the commands M (move), L (line), l (relative line) and A (arc), each followed by a blank.
struct Path : Graphic {
    std::wstring geometry, lineColor, lineWeight, lineWeightScalable;
};

struct Text : Graphic {
    std::wstring content, bold, italic, fontName, overlined, underlined, horizontalAlignment, verticalAlignment, height,
        textColor, positionX, positionY, angle;
};

struct Parameter {
    std::wstring identifier, displayName, description, defaultValue;
    int dataType = 0;
};

/// How the graphics repeat along a line.
struct LineUsage {
    std::wstring repeat, angle, angleControl, startOffset;
};

struct SymbolDefinition {
    virtual ~SymbolDefinition() = default;
    std::wstring name, description;
};

struct SimpleSymbolDefinition : SymbolDefinition {
    std::vector<std::unique_ptr<Graphic>> graphics;
    std::vector<std::unique_ptr<Parameter>> parameters;
    std::unique_ptr<LineUsage> lineUsage; ///< may be missing
};

struct SimpleSymbol {
    std::unique_ptr<SimpleSymbolDefinition> definition;
};

/// Shapes and texts of a linetype; the main pattern stands last.
struct CompoundSymbolDefinition : SymbolDefinition {
    std::vector<std::unique_ptr<SimpleSymbol>> symbols;
};
} // namespace QsdModel
