/// How a text looks: its font, size and slant. A style without a typeface takes a shape font from its file. The size is
/// the height of capitals in the drawing's units; width and tracking are factors, of which 1 changes nothing; the third
/// line strikes the text out.
#pragma once
#include "host/Forward.h"
#include "host/ZxRxObject.h"
#include <string>

// The values stay within the low two bits, which no family uses.
enum ZxGiFontPitch { kPitchDefault = 0, kPitchFixed = 1, kPitchVariable = 2 };
// Multiples of 16 keep the low four bits free for the pitch, and the largest, 80, still fits a
// byte together with it.
enum ZxGiFontFamily {
    kFamilyDoNotCare = 0,
    kFamilyRoman = 16,
    kFamilySwiss = 32,
    kFamilyModern = 48,
    kFamilyScript = 64,
    kFamilyDecorative = 80,
};
// A variable pitch with kFamilySwiss gives 2 | 32 = 34.
inline uint8_t getPitchAndFamilyValueFromEnum(ZxGiFontPitch pitch, ZxGiFontFamily family) {
    return uint8_t(int(pitch) | int(family));
}

// The setters store what they get without a check. They write only the members below, so a derived
// style that overrides a getter no longer shows what was set here.
class ZxGiTextStyle : public ZxRxObject {
    ZXRX_CLASS(ZxGiTextStyle)
    explicit ZxGiTextStyle(ZxDbDatabase* = nullptr) {}

    /// Bit 0: the typeface can be used, else such a text isn't drawn.
    virtual int loadStyleRec(ZxDbDatabase*) const { return m_loadStatus; }
    virtual double textSize() const { return m_size; }
    virtual double xScale() const { return m_xScale; }
    virtual double obliquingAngle() const { return m_oblique; } // radians
    virtual double trackingPercent() const { return m_tracking; }
    virtual bool isBackward() const { return m_backward; }
    virtual bool isUpsideDown() const { return m_upsideDown; }
    virtual bool isVertical() const { return m_vertical; }
    virtual bool isUnderlined() const { return m_underlined; }
    virtual bool isOverlined() const { return m_overlined; }
    virtual bool isThirdLineOn() const { return m_thirdLine; }
    // The pointer leads into the style's own string and must not be kept past the next setFileName
    // or the end of the style.
    virtual const wchar_t* fileName() const { return m_fileName.c_str(); }
    // Null stands for no big font, so callers have to test the answer; fileName, in contrast, is
    // never null.
    virtual const wchar_t* bigFontFileName() const {
        return m_bigFontFileName.empty() ? nullptr : m_bigFontFileName.c_str();
    }
    virtual void font(std::wstring& typeface, uint8_t& bold, uint8_t& italic, int32_t& charset, ZxGiFontPitch& pitch,
                      ZxGiFontFamily& family) const;

    void setTextSize(double size) { m_size = size; }
    void setXScale(double scale) { m_xScale = scale; }
    // Radians here as well: a slant of 15 degrees is about 0.262.
    void setObliquingAngle(double angle) { m_oblique = angle; }
    // Despite the name this takes a factor: half as much again is 1.5, not 150.
    void setTrackingPercent(double percent) { m_tracking = percent; }
    void setBackward(bool on) { m_backward = on; }
    void setUpsideDown(bool on) { m_upsideDown = on; }
    void setVertical(bool on) { m_vertical = on; }
    void setUnderlined(bool on) { m_underlined = on; }
    void setOverlined(bool on) { m_overlined = on; }
    void setThirdLineOn(bool on) { m_thirdLine = on; }
    // Leaves the typeface alone, so a style that has one needs setFont with an empty name, too,
    // before the shape font counts.
    void setFileName(const std::wstring& name) { m_fileName = name; }
    void setBigFontFileName(const std::wstring& name) { m_bigFontFileName = name; }
    void setFont(const std::wstring& typeface, bool bold, bool italic, int32_t charset, ZxGiFontPitch pitch,
                 ZxGiFontFamily family);
    // loadStyleRec hands this out as it is and looks for no font itself, so the caller has to find
    // out whether bit 0 belongs in it.
    void setLoadStatus(int status) { m_loadStatus = status; }

    // Copies by the copy constructor, so new members need no change here; a derived class must
    // override this, or its clones shrink to this type.
    std::unique_ptr<ZxRxObject> clone() const override { return std::make_unique<ZxGiTextStyle>(*this); }

private:
    double m_size = 1, m_xScale = 1, m_oblique = 0, m_tracking = 1;
    bool m_backward = false, m_upsideDown = false, m_vertical = false;
    bool m_underlined = false, m_overlined = false, m_thirdLine = false;
    bool m_bold = false, m_italic = false;
    // A new style counts as usable until setLoadStatus says otherwise.
    int m_loadStatus = 1;
    int32_t m_charset = 0;
    ZxGiFontPitch m_pitch = kPitchDefault;
    ZxGiFontFamily m_family = kFamilyDoNotCare;
    std::wstring m_fileName = L"txt.shx", m_bigFontFileName, m_typeface;
};
