/// A linetype: dashes, dots and gaps, in the drawing's units.
#pragma once
#include "host/ZxDbSymbolTableRecord.h"
#include "host/ZxGePoint2d.h"
#include <vector>

class ZxDbLinetypeTableRecord : public ZxDbSymbolTableRecord {
    ZXRX_CLASS(ZxDbLinetypeTableRecord)
    bool isScaledToFit() const { return m_scaledToFit; }
    void setScaledToFit(bool on) { m_scaledToFit = on; }
    int numDashes() const { return int(m_dashes.size()); }
    /// Positive dash, 0 dot, negative gap.
    double dashLengthAt(int dash) const;
    /// Not null: the dash carries a shape or text.
    ZxDbObjectId shapeStyleAt(int dash) const;
    void addDash(double length, ZxDbObjectId shapeStyle = {}) { m_dashes.push_back({length, shapeStyle, {}}); }
    /// A shape or text that stands where a dash or gap ends, turned with the line.
    struct Symbol {
        std::wstring text;                             ///< in the drawing's standard font
        double height = 1;                             ///< of the text
        std::vector<std::vector<ZxGePoint2d>> strokes; ///< of a shape
        double x = 0, y = 0;                           ///< along and beside the line
        double angle = 0;                              ///< in radians
        bool empty() const { return text.empty() && strokes.empty(); }
    };
    /// The shape style only says that there is a symbol. Words in a gap, as in "--- GAS ---", stand between its parts:
    /// addDash(1); addSymbol(-0.1, style, {L"GAS", 0.2, {}, 0, -0.1}); addDash(-0.6);
    void addSymbol(double length, ZxDbObjectId shapeStyle, Symbol symbol) {
        m_dashes.push_back({length, shapeStyle, std::move(symbol)});
    }
    const Symbol& symbolAt(int dash) const { return m_dashes[size_t(dash)].symbol; }
    Quor::ErrorStatus comments(std::wstring& text) const {
        text = m_comments;
        return Quor::ErrorStatus::eOk;
    }
    void setComments(std::wstring text) { m_comments = std::move(text); }

private:
    struct Dash {
        double length;
        ZxDbObjectId shapeStyle;
        Symbol symbol;
    };
    std::vector<Dash> m_dashes;
    bool m_scaledToFit = false;
    std::wstring m_comments;
};
