/*
 * Checks how text is split between fonts and how a missing font is replaced. The first test asks
 * for the part of a text that can stay together, and for the font chosen for it. The other two put
 * services of their own in place of the process-wide host services, install the font alternate and
 * then change the host's alternate font between lookups.
 */
#include "capture/text/GsFontLinker.h"
#include "host/ZxDbHostApplicationServices.h"
#include "render/text/FontFace.h"
#include "render/text/TextGlobalSetting.h"
#include "render/text/TextUtilities.h"

#include <gtest/gtest.h>

using VYR::Text::FontFace;
using VYR::Text::TextStyle;
using VYR::Text::TextUtilities;

/// Hebrew is what this font lacks and another one of the same package has.
static TextStyle narrowStyle() {
    TextStyle style;
    style.FontName = L"DejaVu Sans Mono";
    return style;
}

TEST(FontLinker, findsFontsForWhatTheOwnOneLacks) {
    struct Case {
        const wchar_t* text;
        int together;
        bool isOwn = true;
    };
    // The number is how many leading characters share a font. In the third text the digits and the
    // space stay in the own font, 3 in all, and the Hebrew letter starts the next part.
    for (const Case& c : {Case{L"Latin 12", 8},
                          {L"\x05D7\x05D3 (1)", 2, false},
                          {L"12 \x05D7", 3},
                          {L"a\x05B8\x05D7", 2},             // accents stay with their letters
                          {L"\x05D7\x0301\x05D3", 3, false}, // be they in one font or the other
                          {L"\xE200\xE201\nab", 5}}) {
        SCOPED_TRACE(testing::PrintToString(std::wstring(c.text)));
        const TextStyle own = narrowStyle();
        TextStyle style = own;
        EXPECT_EQ(splitTextByFontLink(c.text, int(std::wcslen(c.text)), style), c.together);
        EXPECT_EQ(style.FontName == own.FontName, c.isOwn);
        // A font that replaces the own one must have the first character.
        EXPECT_EQ(c.isOwn || TextUtilities::HasGlyph(style, c.text[0]), true);
        // Fonts differ in how tall their capitals are at one height. The height may therefore
        // change with the font, but the height of the capitals may not.
        EXPECT_NEAR(style.Height / TextUtilities::CapHeightToHeight(style, 1),
                    own.Height / TextUtilities::CapHeightToHeight(own, 1), 1e-4);
    }
}

TEST(FontFace, isTheOneThatIsNamedThenTheHostsThenAnyOther) {
    // The services below are local, so the former ones must be back in place before this function
    // ends.
    ZxDbHostApplicationServices* const former = zxdbHostApplicationServices();
    ZxDbHostApplicationServices services;
    zxdbSetHostApplicationServices(&services);
    installFontAlternate();
    const auto find = [](const wchar_t* name) {
        TextStyle style;
        style.FontName = name;
        return FontFace::Find(style);
    };
    // Case makes no difference to a name.
    EXPECT_EQ(find(L"DEJAVU SANS MONO"), find(L"DejaVu Sans Mono"));
    EXPECT_NE(find(L"DejaVu Sans Mono"), find(L"DejaVu Serif"));
    // No alternate is set yet, and still some face has to be found.
    EXPECT_NE(find(L"Unheard Of"), nullptr);
    services.setAlternateFont(L"DejaVu Serif");
    EXPECT_EQ(find(L"Unheard Of"), find(L"DejaVu Serif"));
    // The alternate must not take the place of a font that exists.
    EXPECT_NE(find(L"DejaVu Sans Mono"), find(L"DejaVu Serif"));
    zxdbSetHostApplicationServices(former);
}

TEST(FontAlternate, isTheOneThatTheHostNames) {
    ZxDbHostApplicationServices* const former = zxdbHostApplicationServices();
    ZxDbHostApplicationServices services;
    zxdbSetHostApplicationServices(&services);
    installFontAlternate();
    VYR::Text::AFontAlternate* alternate = VYR::Text::TextGlobalSetting::GetFontDeviceSetting().FontAlternateFunction();
    ASSERT_NE(alternate, nullptr);
    // The name ends at its first dot, so a.b.shx gives a. The kind is 2 for simplex.SHX, capitals
    // or not, but 1 for a.b.shx.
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
