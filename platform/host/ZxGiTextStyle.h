// How a text looks: its font, size and slant. A style without a typeface takes a shape font from its file.
#pragma once
#include "host/Forward.h"
#include "host/ZxRxObject.h"
#include <string>

enum ZxGiFontPitch { kPitchDefault = 0, kPitchFixed = 1, kPitchVariable = 2 };
enum ZxGiFontFamily {
    kFamilyDoNotCare = 0,
    kFamilyRoman = 16,
    kFamilySwiss = 32,
    kFamilyModern = 48,
    kFamilyScript = 64,
    kFamilyDecorative = 80,
};
inline uint8_t getPitchAndFamilyValueFromEnum(ZxGiFontPitch pitch, ZxGiFontFamily family) {
    return uint8_t(int(pitch) | int(family));
}

class ZxGiTextStyle : public ZxRxObject {
    ZXRX_CLASS(ZxGiTextStyle)
    explicit ZxGiTextStyle(ZxDbDatabase* = nullptr) {}

    // Bit 0: the typeface can be used, else such a text isn't drawn.
    virtual int loadStyleRec(ZxDbDatabase*) const { return loadStatus_; }
    virtual double textSize() const { return size_; }
    virtual double xScale() const { return xScale_; }
    virtual double obliquingAngle() const { return oblique_; } // radians
    virtual double trackingPercent() const { return tracking_; }
    virtual bool isBackward() const { return backward_; }
    virtual bool isUpsideDown() const { return upsideDown_; }
    virtual bool isVertical() const { return vertical_; }
    virtual bool isUnderlined() const { return underlined_; }
    virtual bool isOverlined() const { return overlined_; }
    virtual bool isThirdLineOn() const { return thirdLine_; }
    virtual const wchar_t* fileName() const { return fileName_.c_str(); }
    virtual const wchar_t* bigFontFileName() const {
        return bigFontFileName_.empty() ? nullptr : bigFontFileName_.c_str();
    }
    virtual void font(std::wstring& typeface, uint8_t& bold, uint8_t& italic, int32_t& charset, ZxGiFontPitch& pitch,
                      ZxGiFontFamily& family) const;

    void setTextSize(double size) { size_ = size; }
    void setXScale(double scale) { xScale_ = scale; }
    void setObliquingAngle(double angle) { oblique_ = angle; }
    void setTrackingPercent(double percent) { tracking_ = percent; }
    void setBackward(bool on) { backward_ = on; }
    void setUpsideDown(bool on) { upsideDown_ = on; }
    void setVertical(bool on) { vertical_ = on; }
    void setUnderlined(bool on) { underlined_ = on; }
    void setOverlined(bool on) { overlined_ = on; }
    void setThirdLineOn(bool on) { thirdLine_ = on; }
    void setFileName(const std::wstring& name) { fileName_ = name; }
    void setBigFontFileName(const std::wstring& name) { bigFontFileName_ = name; }
    void setFont(const std::wstring& typeface, bool bold, bool italic, int32_t charset, ZxGiFontPitch pitch,
                 ZxGiFontFamily family);
    void setLoadStatus(int status) { loadStatus_ = status; }

    std::unique_ptr<ZxRxObject> clone() const override { return std::make_unique<ZxGiTextStyle>(*this); }

private:
    double size_ = 1, xScale_ = 1, oblique_ = 0, tracking_ = 1;
    bool backward_ = false, upsideDown_ = false, vertical_ = false;
    bool underlined_ = false, overlined_ = false, thirdLine_ = false;
    bool bold_ = false, italic_ = false;
    int loadStatus_ = 1;
    int32_t charset_ = 0;
    ZxGiFontPitch pitch_ = kPitchDefault;
    ZxGiFontFamily family_ = kFamilyDoNotCare;
    std::wstring fileName_ = L"txt.shx", bigFontFileName_, typeface_;
};
