// Process-wide text settings: kerning switch, folders of shape fonts and what to do when a font is missing.
#pragma once

#include <atomic>
#include <string>
#include <vector>

#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"
#include "render/text/TextStyle.h"

namespace VYR::Text {

class AFontAlternate : public ARefCounted {
    VYR_INTERFACE(AFontAlternate, ARefCounted, L"AFontAlternate")
    struct Result {
        std::wstring Name;
    };
    /// Asked when a font can't be found. Kind 1 ordinary, 2 shape font; false: the engine's own fallback.
    virtual bool Query(int& kind, Result* result, void*, void*) = 0;
};

class FontDeviceSetting {
public:
    /// Takes the resolver over and releases the previous one.
    void FontAlternateFunction(AFontAlternate*);
    AFontAlternate* FontAlternateFunction() const { return mAlternate.Get(); }

private:
    AutoPtr<AFontAlternate> mAlternate;
};

class TextGlobalSetting {
public:
    /// Word 0: kerning and hinting, 0 off, 1 by object, 2 on.
    static std::atomic<int> Misc[4]; // any thread
    static std::vector<std::wstring>& SHFontDirectories();
    static FontDeviceSetting& GetFontDeviceSetting();
    static void InitializeDevice(AVirtualDevice*);
    static void ReleaseDevice();
    /// Face for a font that can't be used.
    static const TextStyle& DefaultStyle();
};

} // namespace VYR::Text
