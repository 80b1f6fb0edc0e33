/*
 * Keeps the look of mirroring grounds as text, one string for each parameter, and builds a
 * complete GsReflectionLook from them whenever one is set. changeReflections finds the parameter
 * by its keyword, answers or stores its text, and posts the new look to the draw thread, which
 * writes reflectionLook. The enumeration, the stored values and the table of keywords must keep
 * the same order, because one index serves them all.
 */
#include "diagnostics/GsReflectionSettings.h"

#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsFrameOptions.h"
#include "windows/PlainText.h"

#include <algorithm>
#include <cwchar>

namespace {
// kShowAll has no value of its own. It stands last, so that it is also the number of values.
enum Parameter { kColor, kSaturation, kIntensity, kIntensityType, kBlurAmount, kBlurType, kRange, kShowAll };

std::array<std::wstring, kShowAll> values{L"1 1 1", L"0.8", L"0 0.25", L"Angle", L"2 4", L"Angle", L"0 1"};

std::wstring show(size_t parameter) {
    return std::wstring(reflectionDebugParameters[parameter].keyword) + L"=" + values[parameter];
}

/// A type by its number or its name; 0 for what is neither.
int readDebugEffectType(Parameter parameter) {
    // One table serves intensity and blur, so the names of both are accepted for either. They
    // count with their capitals.
    constexpr struct {
        const wchar_t* name;
        int type;
    } types[] = {{L"None", 0}, {L"Full", 0}, {L"Constant", 1}, {L"Angle", 2}, {L"Distance", 3}};
    const std::wstring& value = values[parameter];
    int number = 0;
    // A leading number wins and is taken as it stands; the names are tried only when there is
    // none.
    if (std::swscanf(value.c_str(), L"%d", &number) == 1)
        return number;
    const auto found = std::ranges::find_if(types, [&](const auto& type) { return value == type.name; });
    return found == std::end(types) ? 0 : found->type;
}

/// What a value doesn't give keeps its default.
GsReflectionLook readLook() {
    GsReflectionLook look;
    // Stops at the first number that is missing: "0.5 1" for the colour sets x and y, while z
    // keeps its default. The loop relies on takeNumber moving the text on past what it has read.
    const auto read = [](Parameter parameter, std::initializer_list<float*> numbers) {
        std::wstring_view text = values[parameter];
        double number = 0;
        for (float* one : numbers)
            if (!windows::takeNumber(text, number))
                return;
            else
                *one = float(number);
    };
    read(kColor, {&look.color.x, &look.color.y, &look.color.z});
    read(kSaturation, {&look.saturation});
    read(kIntensity, {&look.intensity.x, &look.intensity.y});
    // Whole numbers, unlike the others. A single "6" changes x and leaves y at its default.
    std::swscanf(values[kBlurAmount].c_str(), L"%d %d", &look.blurAmount.x, &look.blurAmount.y);
    read(kRange, {&look.range.x, &look.range.y});
    look.intensityMode = readDebugEffectType(kIntensityType);
    look.blurMode = readDebugEffectType(kBlurType);
    return look;
}
} // namespace

const std::array<GsDebugCommandInfo, 8> reflectionDebugParameters{{
    {L"Color", 0, 3, L"RGB", nullptr},
    {L"Saturation", 0, 3, L"Saturation", nullptr},
    {L"Intensity", 0, 3, L"Min Max", nullptr},
    {L"IntensityType", 0, 4, L"Type [Full/Constant/Angle/Distance/Show]", nullptr},
    {L"BlurAmount", 0, 3, L"Min Max", nullptr},
    {L"BlurType", 0, 4, L"Type [None/Constant/Angle/Distance/Show]", nullptr},
    {L"Range", 0, 3, L"Min Max", nullptr},
    {L"SHow", 0, 0, L"", nullptr},
}};

std::wstring changeReflections(const std::wstring& name, const std::wstring& value) {
    const auto found =
        std::ranges::find_if(reflectionDebugParameters, [&](const auto& known) { return name == known.keyword; });
    if (found == reflectionDebugParameters.end())
        return {};
    const size_t parameter = size_t(found - reflectionDebugParameters.begin());
    if (parameter == kShowAll) {
        std::wstring all;
        // Gives one line for each of the seven values, such as "Saturation=0.8".
        for (size_t i = 0; i < kShowAll; ++i)
            all += show(i) + L"\n";
        return all;
    }
    if (value.empty() || value == L"Show")
        return show(parameter);
    // Stored as typed; readLook makes sense of it. Without a draw thread the text is still kept
    // and goes into the next look that is posted.
    values[parameter] = value;
    if (GsDrawThread* thread = GsGlobals::get().drawThread)
        thread->post("reflection look", [look = readLook()] { reflectionLook = look; });
    // The look was built while the lambda was being made, on the calling thread, so the draw
    // thread gets a copy and doesn't touch the strings.
    return {};
}
