/// A linetype: dashes, dots and gaps.
#pragma once
#include "host/ZxDbSymbolTableRecord.h"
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
    void addDash(double length, ZxDbObjectId shapeStyle = {}) { m_dashes.push_back({length, shapeStyle}); }
    Quor::ErrorStatus comments(std::wstring& text) const {
        text = m_comments;
        return Quor::ErrorStatus::eOk;
    }
    void setComments(std::wstring text) { m_comments = std::move(text); }

private:
    struct Dash {
        double length;
        ZxDbObjectId shapeStyle;
    };
    std::vector<Dash> m_dashes;
    bool m_scaledToFit = false;
    std::wstring m_comments;
};
