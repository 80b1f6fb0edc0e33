#include "capture/text/GsFontLinker.h"
#include "host/ZxDbHostApplicationServices.h"
#include "render/text/TextGlobalSetting.h"
#include "windows/MemoryDeviceContext.h"

#include <gtest/gtest.h>

namespace {

/// Every font has Latin letters only; all others come from one font.
struct Fonts : IMLangFontLink2, IMLangCodePages {
    int mapped = 0;

    bool GetStrCodePages(const wchar_t* text, int length, uint32_t, uint32_t& mask, int& runLength) override {
        const auto maskOf = [](wchar_t c) { return c < 0x250 ? 1u : 2u; };
        mask = maskOf(text[0]);
        for (runLength = 1; runLength < length && maskOf(text[runLength]) == mask; ++runLength) {
        }
        return true;
    }
    bool GetFontCodePages(HDC, const LOGFONTW&, uint32_t& mask) override {
        mask = 1;
        return true;
    }
    bool MapFont(HDC, const LOGFONTW&, uint32_t, LOGFONTW& font) override {
        ++mapped;
        font.faceName = L"Other";
        font.weight = 700;
        return true;
    }
};

} // namespace

TEST(GsFontLinker, findsFontsForWhatTheOwnOneLacks) {
    Fonts fonts;
    const windows::MultiLanguage former = windows::multiLanguage();
    windows::setMultiLanguage({&fonts, &fonts});
    GsFontLinker linker;
    windows::MemoryDeviceContext context(1, 1);
    struct Case {
        const wchar_t* text;
        int runLength;
        const wchar_t* font;
    };
    for (const Case& c : std::initializer_list<Case>{{L"Latin", 5, L"Own"},
                                                     {L"\u4E2D\u4E2Dab", 2, L"Other"},
                                                     {L"\u4E2Da", 1, L"Other"},
                                                     {L"\uE200\uE201ab", 2, L"Own"},
                                                     {L"ab\uE200", 2, L"Own"}}) {
        LOGFONTW font;
        font.faceName = L"Own";
        int run = 0;
        EXPECT_EQ(linker.nextRun(&context, c.text, int(std::wcslen(c.text)), run, font), font.faceName != L"Own");
        EXPECT_EQ(run, c.runLength);
        EXPECT_EQ(font.faceName, c.font);
    }
    EXPECT_EQ(fonts.mapped, 1) << "known from then on";
    windows::setMultiLanguage(former);
}

TEST(FontAlternate, isTheOneThatTheHostNames) {
    ZxDbHostApplicationServices* const former = zxdbHostApplicationServices();
    ZxDbHostApplicationServices services;
    zxdbSetHostApplicationServices(&services);
    installFontAlternate();
    VYR::Text::AFontAlternate* alternate = VYR::Text::TextGlobalSetting::GetFontDeviceSetting().FontAlternateFunction();
    ASSERT_NE(alternate, nullptr);
    for (const auto& [font, name, wantedKind] :
         {std::tuple(L"simplex.SHX", L"simplex", 2), {L"Arial", L"Arial", 1}, {L"a.b.shx", L"a", 1}}) {
        services.setAlternateFont(font);
        VYR::Text::AFontAlternate::Result result;
        int kind = 0;
        EXPECT_TRUE(alternate->Query(kind, &result, nullptr, nullptr));
        EXPECT_EQ(result.Name, name);
        EXPECT_EQ(kind, wantedKind);
    }
    zxdbSetHostApplicationServices(former);
}
