// A linetype: dashes, dots and gaps.
#pragma once
#include "host/ZxDbSymbolTableRecord.h"
#include <vector>

class ZxDbLinetypeTableRecord : public ZxDbSymbolTableRecord {
    ZXRX_CLASS(ZxDbLinetypeTableRecord)
    bool isScaledToFit() const { return scaledToFit_; }
    void setScaledToFit(bool on) { scaledToFit_ = on; }
    int numDashes() const { return int(dashes_.size()); }
    // Positive dash, 0 dot, negative gap.
    double dashLengthAt(int dash) const;
    // Not null: the dash carries a shape or text.
    ZxDbObjectId shapeStyleAt(int dash) const;
    void addDash(double length, ZxDbObjectId shapeStyle = {}) { dashes_.push_back({length, shapeStyle}); }
    Quor::ErrorStatus comments(std::wstring& text) const {
        text = comments_;
        return Quor::ErrorStatus::eOk;
    }
    void setComments(std::wstring text) { comments_ = std::move(text); }

private:
    struct Dash {
        double length;
        ZxDbObjectId shapeStyle;
    };
    std::vector<Dash> dashes_;
    bool scaledToFit_ = false;
    std::wstring comments_;
};
