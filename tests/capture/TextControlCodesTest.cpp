/*
 * Runs each text through parseTextControlCodes in a buffer of its own, which is rewritten in
 * place, and checks the text, length, switches and place to resume.
 */
#include "capture/text/parseTextControlCodes.h"

#include <gtest/gtest.h>

#include <string>

TEST(TextControlCodes, becomeCharactersAndSwitches) {
    struct Case {
        std::wstring text, result;
        bool vertical = false;
        bool underlined = false; ///< after the call, which began without
        uint32_t resume = 0;     ///< where the text goes on; 0: it doesn't
    };
    // A number takes at most three digits, so %%0650 is character 65 and a plain 0. In ab%%uxy the
    // text stops before the switch and resumes at 5, behind it; two switches in a row cancel out
    // and resume at 8. Vertical text drops the switch.
    for (const Case& c : std::initializer_list<Case>{
             {L"100%%d", L"100\u00B0"},
             {L"50%", L"50%"},
             {L"%%%", L"%"},
             {L"%%%%", L"%%"},
             {L"%%065", L"A"},
             {L"%%0650", L"A0"},
             {L"%%123x%%5", L"{x\x05"},
             {L"a%%C%%p", L"a\u2205\u00B1"},
             {L"%%x", L"x"},
             {L"ab%%uxy", L"ab", false, true, 5},
             {L"ab%%uxy", L"abxy", true},
             {L"ab%%u%%ux", L"ab", false, false, 8},
             {L"ab%%u", L"ab", false, true},
             {L"", L""},
         }) {
        std::wstring text = c.text;
        int32_t length = int32_t(text.size());
        uint32_t resume = 0;
        bool underline = false, overline = false;
        const bool goesOn = parseTextControlCodes(text.data(), length, resume, c.vertical, underline, overline);
        EXPECT_EQ(goesOn, c.resume != 0) << testing::PrintToString(c.text);
        // Reading up to the terminator shows where the call ended the text, as the string keeps
        // its old size.
        EXPECT_EQ(std::wstring(text.c_str()), c.result);
        if (!goesOn)
            EXPECT_EQ(size_t(length), c.result.size()) << testing::PrintToString(c.text);
        else
            EXPECT_EQ(resume, c.resume);
        EXPECT_EQ(underline, c.underlined);
        EXPECT_FALSE(overline);
    }
}
