#pragma once

#include "host/ZxGePoint2d.h"
#include "rendernodes/styles/LinetypeShapes.h"
#include "symbols/QsdModel.h"

#include <memory>
#include <string>
#include <vector>

class ZxDbObjectId;

namespace LineConverter {

/// Where a shape or text of a linetype stands.
struct ShapePlacement {
    double absoluteAngle; ///< in degrees whatever the line's direction; NaN: it turns with the line
    double relativeAngle = 0;
    double scale = 1;
    double offsetX = 0, offsetY = 0; ///< in linetype units
};

struct TextStyleRecord {
    std::wstring shapeFont;    ///< key of its table in the font map
    std::wstring trueTypeFont; ///< empty for a shape font
    bool bold = false, italic = false, vertical = false;
    double height = 0; ///< 0: not set
};

/// Hears the elements of a linetype one by one.
class LinStyleVisitor {
public:
    virtual int reset() = 0;
    virtual void skipEntry() {}
    virtual void beginLinetype(const std::wstring& name, const std::wstring& description) = 0;
    /// The texts are in the thread's code page.
    virtual void beginLinetypeNarrow(const std::string& name, const std::string& description) = 0;
    virtual void endLinetype() = 0;
    virtual void visitDot() = 0;
    virtual void visitDash(double length) = 0;
    virtual void visitGap(double length) = 0;
    virtual void visitShape(const std::string& name, const ShapePlacement& placement, const ShapeTable& shapes) = 0;
    virtual void visitText(const std::string& text, const ShapePlacement& placement, const TextStyleRecord& style,
                           const ShapeFonts& fonts) = 0;
    virtual ~LinStyleVisitor() = default;
};

/// Turns linetypes into symbol definitions, from which the render library makes line styles. On the stack of whoever
/// needs one.
class CLinVisitor final : public LinStyleVisitor {
public:
    using Definition = std::unique_ptr<QsdModel::SymbolDefinition>;

    /// How many units of a symbol's path make one of the linetype.
    static constexpr double kPathUnits = 10.0;

    explicit CLinVisitor(double scale = kPathUnits) : m_scale(scale) {}

    /// The linetype of that name in the working database. Null when there is none or it has no dashes.
    static Definition convertLinetype(const std::wstring& name);

    int reset() override;
    void beginLinetype(const std::wstring& name, const std::wstring& description) override;
    void beginLinetypeNarrow(const std::string& name, const std::string& description) override;
    void endLinetype() override;
    void visitDot() override;
    void visitDash(double length) override;
    void visitGap(double length) override { m_position += length; }
    void visitShape(const std::string& name, const ShapePlacement& placement, const ShapeTable& shapes) override;
    void visitText(const std::string& text, const ShapePlacement& placement, const TextStyleRecord& style,
                   const ShapeFonts& fonts) override;

    /// A shape that turns with the line, as strokes around its place in linetype units.
    void visitStrokes(const std::vector<std::vector<ZxGePoint2d>>& strokes);

    /// A shape or text couldn't be converted: the definition isn't worth having.
    bool failed() const { return m_failed; }
    /// Finished ones; whoever takes one owns it.
    std::vector<Definition>& definitions() { return m_definitions; }

private:
    /// A symbol of the compound definition, with a line usage; the caller adds what it draws.
    QsdModel::SimpleSymbolDefinition& addSymbol(const ShapePlacement& placement);
    void addPathSymbol(const std::wstring& path, const ShapePlacement& placement);
    void addTrueTypeText(const std::wstring& text, const ShapePlacement& placement, const TextStyleRecord& style);
    bool buildShapeText(std::wstring& path, const std::wstring& text, const ShapePlacement& placement,
                        const TextStyleRecord& style, const ShapeFonts& fonts) const;

    std::vector<Definition> m_definitions;
    std::unique_ptr<QsdModel::CompoundSymbolDefinition> m_compound;
    std::unique_ptr<QsdModel::SimpleSymbolDefinition> m_simple;
    std::wstring m_path; ///< of the dashes and dots
    double m_position = 0;
    const double m_scale;
    std::wstring m_name, m_description;
    bool m_failed = false;
    bool m_hasText = false; ///< among the dashes
};

} // namespace LineConverter

/// Appends the name under which data of a database's linetype is kept: the id of its linetype table, ":", its name.
void formatIdKey(std::wstring& key, const ZxDbObjectId& id, const std::wstring& name);
