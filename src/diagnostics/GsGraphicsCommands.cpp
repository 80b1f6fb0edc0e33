/*
 * Splits a line into upper-case words, finds the first in kCommands and runs its function on a
 * Command, which carries the words, the view, its device and a working copy of the view's style.
 * ENABLE and DISABLE look up their second word in kOptions; CPU and GPU share limitMemory. Global
 * switches change at once, but a changed style reaches the view only at the end, in
 * executeGraphicsCommand, and only if there is no reply. An empty reply means that there is
 * nothing to report.
 */
#include "diagnostics/GsGraphicsCommands.h"

#include "capture/geometry/PendingLinetypePolyline.h"
#include "common/GsDiagnosticSwitches.h"
#include "common/GsGlobals.h"
#include "diagnostics/readNumber.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsFadeSettings.h"
#include "frame/GsFrameOptions.h"
#include "host/Spanlet.h"
#include "model/GsModel.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Sys.h"
#include "render/objects/ObjModel.h"
#include "scene/state/GsTraitsStack.h"
#include "view/GsDevice.h"
#include "view/GsView.h"
#include "windows/PlainText.h"

#include <array>
#include <cwchar>
#include <string_view>

namespace {
using Words = std::array<std::wstring, 16>;
using Ex = GsVisualStyleEx;

/// A command at work. The view and its device may be null.
struct Command {
    // Refers to the array in tokenizeGraphicsCommand, which outlives the command. Words that
    // weren't given are empty, so a function may read its arguments without a count.
    const Words& words;
    GsView* view;
    GsDevice* device;
    Ex style; ///< the view's screen effects; what is changed here comes into force at the end
    // A text here also keeps a changed style from being applied.
    std::wstring reply;
};

// Effects

void setEffectMode(Command& command, uint32_t mode) {
    // Touches only the working copy, so without a view the change is simply dropped.
    command.style.set(&Ex::NetData::scene, &Ex::SceneData::effectFlags, mode);
}

/// The view shows the changed effects until its style is allowed to decide again.
void applyStyle(GsView& view, const Ex& style) {
    GsAttributeBundle& bundle = view.traits().bundle();
    // An equal style leaves early, so that neither the switch is set nor the attributes are opened
    // for writing.
    if (bundle.uncommon().extendedStyles[0].value.isEqual(style))
        return;
    // Stays on for the whole system until the command RESET turns it off.
    diagnosticSwitches.keepsScreenEffects = true;
    bundle.uncommonAttributesForWrite().extendedStyles[0] = {style, style.stamp()};
}

// Options

using Option = void (*)(Command& command, bool on);

// Without a view or a main model nothing is invalidated, though the caller has already changed its
// switch.
void redrawModel(const Command& command) {
    if (command.view && command.view->mainModel())
        command.view->mainModel()->invalidate(ZxGsModel::kHintAll);
}

/// A switch of the whole system that new content follows; what is drawn already follows when it is drawn anew.
template <auto& kSwitch>
void setSwitch(Command&, bool on) {
    // The switch is a template argument, so each one gets a function of its own that fits Option
    // and needs no further data in the table.
    kSwitch = on;
}
template <auto& kOwner, auto kMember>
void setMember(Command&, bool on) {
    kOwner.*kMember = on;
}
template <auto& kOwner, auto kMember>
void setMemberAndRedraw(Command& command, bool on) {
    // The value is set before the model is invalidated, so that a redraw which follows at once
    // already finds it.
    kOwner.*kMember = on;
    redrawModel(command);
}
template <auto& kSwitch>
void setSwitchAndRedraw(Command& command, bool on) {
    kSwitch = on;
    redrawModel(command);
}
template <auto kMember>
void setBridgeSwitch(Command&, bool on) {
    // The configuration is reached through a call at run time, so only the member can be a
    // template argument, not its owner.
    Spanlet::global()->config()->*kMember = on;
}
// Keeps a word acceptable without any effect; if its row were removed, the user would get the
// "Unrecognized" reply.
void ignore(Command&, bool) {}

// "ENABLE FADE 2 0.5" sets the exponent to 2 and the duration to 0.5. DISABLE returns early and
// leaves both numbers as they were.
void setFade(Command& command, bool on) {
    gsFadeSettings.enabled = on;
    if (!on)
        return;
    const auto read = [](std::wstring_view word) {
        double number = 0;
        windows::takeNumber(word, number);
        return float(number);
    };
    gsFadeSettings.exponent = read(command.words[2]);
    gsFadeSettings.duration = read(command.words[3]);
}

// The caches are invalidated before rendering begins and also before it ends, so both directions
// start from fresh content. Without a device the command does nothing and gives no reply.
void rayTraceDevice(Command& command, bool on) {
    if (!command.device)
        return;
    command.device->invalidateCaches(ZxGsModel::kHintAll, ZxGsModel::kMain);
    if (on)
        command.device->beginInteractiveRender(nullptr);
    else
        command.device->endInteractiveRender();
}

// The same sequence as rayTraceDevice, but for the one view.
void rayTraceView(Command& command, bool on) {
    if (!command.view)
        return;
    command.view->invalidateCachesWithReason(ZxGsModel::kHintAll, command.view);
    if (on)
        command.view->beginInteractiveRender(nullptr);
    else
        command.view->endInteractiveRender();
}

// The words must be in capitals, because the input has been raised to capitals and is compared
// exactly. Lambdas fit in as long as they capture nothing.
constexpr struct {
    std::wstring_view word;
    Option run;
} kOptions[] = {
    {L"DOF", setMemberAndRedraw<frameOptions, &GsFrameOptions::depthOfField>},
    {L"FXAA", setMemberAndRedraw<frameOptions, &GsFrameOptions::fxaa>},
    {L"VYRLT", setSwitchAndRedraw<LinetypeSwitches::renderLibrary>},
    {L"HYBRIDLT", setSwitchAndRedraw<LinetypeSwitches::hybrid>},
    {L"OIT", setMemberAndRedraw<frameOptions, &GsFrameOptions::orderIndependentTransparency>},
    {L"HIGHLIGHTEDIT", setMember<frameOptions, &GsFrameOptions::highlightEdit>},
    {L"PREMULTIPLYUV", setMember<diagnosticSwitches, &GsDiagnosticSwitches::premultipliedTextures>},
    {L"REGEN", [](Command&, bool on) { GsGlobals::get().traversalSwitch = on; }},
    {L"WARPSIMPLEHIGHLIGHT", setMember<frameOptions, &GsFrameOptions::simpleHighlight>},
    {L"DPR", ignore},
    {L"FILTERMAIN", ignore},
    {L"LOG", ignore},
    {L"PERFLOG", ignore},
    {L"TOTALENVDIFFUSE", ignore},
    {L"GRADIENTBG",
     [](Command& command, bool on) { command.style.set(&Ex::NetData::scene, &Ex::SceneData::option, on); }},
    {L"WIGGLE",
     [](Command& command, bool on) { command.style.set(&Ex::NetData::object, &Ex::ObjectData::option, on); }},
    {L"REGENQUEUE", setBridgeSwitch<&Spanlet::Config::queueRegeneration>},
    {L"SYNCREDRAW", setBridgeSwitch<&Spanlet::Config::syncRedraw>},
    {L"SYNCREGEN", setBridgeSwitch<&Spanlet::Config::syncRegen>},
    {L"SCRIPTEVENT",
     [](Command&, bool on) {
         // Only enabling has an effect: DISABLE SCRIPTEVENT leaves a hook that is already set in
         // place.
         if (GsDrawThread* thread = GsGlobals::get().drawThread; thread && on)
             thread->hookEventFragmentPlugIn();
     }},
    {L"DEVICEPLMX", rayTraceDevice},
    {L"FADE", setFade},
    {L"PLMX", rayTraceView},
    {L"SCRIPTDEBUGGER",
     [](Command& command, bool) { command.reply = L"The script debugger isn't available in a prod build."; }},
};

// Only the ENABLE and DISABLE rows lead here, so whatever isn't ENABLE means off: "disable fxaa"
// runs the FXAA row with false.
void setOption(Command& command) {
    const std::wstring& word = command.words[1];
    if (word.empty()) {
        command.reply = L"Missing enable/disable option";
        return;
    }
    for (const auto& option : kOptions)
        if (option.word == word) {
            option.run(command, command.words[0] == L"ENABLE");
            return;
        }
    command.reply = L"Unrecognized enable/disable option " + word;
}

// Memory

/// Sets the limit, when the command names one, and tells what holds.
void limitMemory(Command& command) {
    using namespace VYR::Objects;
    // The library's handler knows how much memory there is; without it neither a limit nor a share
    // can be worked out.
    const AMemoryQueryHandler* machine = VYR::Devices::Sys::mMemoryQueryHandler;
    if (!machine) {
        command.reply = L"Memory statistics unavailable.";
        return;
    }
    const std::wstring& what = command.words[0];
    // One function serves both commands, and the first word decides between system memory and that
    // of device 0.
    const bool system = what == L"CPU";
    const uint64_t total = system ? machine->TotalSystemMemory() : machine->TotalDeviceMemory(0);
    if (!command.words[1].empty()) {
        // A word that is no number reads as 0 and is refused as out of range. A leading 0 means
        // octal: "050" is 40 percent.
        const int32_t percent = readNumber(command.words[1]);
        if (percent < 5 || percent > 99) {
            command.reply = what + L" memory percentage out of range.";
            return;
        }
        // 50 percent of 8 GB gives about 4 GB. The sum is done in float, so the limit isn't exact
        // to the byte.
        const auto limit = uint64_t(float(percent) * 0.01f * float(total));
        system ? ObjModel::CPUMemoryLimit(limit) : ObjModel::GPUMemoryLimit(limit);
    }
    // Asked after the limit has been set, so the reply tells the new state. With no percentage
    // given, the command only reports.
    const AMemoryMonitor& monitor = ObjModel::MemoryMonitor();
    // A total of 0 gives a share of 0 instead of a division by zero.
    const auto share = [&](uint64_t bytes) { return total ? 100.0f * float(bytes) / float(total) : 0.0f; };
    // Four percent signs in the format leave two in the text: a limit of 50 percent of 16 GB with
    // a quarter in use gives "CPU limit is 50%% of 16.00GB (25.00%% in use)". A GB is 2 to the
    // power of 30 bytes here.
    wchar_t text[160];
    // The host formats the reply once more.
    std::swprintf(text, std::size(text), L"%ls limit is %.2g%%%% of %.2fGB (%.2f%%%% in use)", what.c_str(),
                  share(system ? monitor.SystemMemoryLimit() : monitor.DeviceMemoryLimit()),
                  float(total) / float(1 << 30),
                  share(system ? monitor.GetUsedSystemMemory() : monitor.GetUsedDeviceMemory()));
    command.reply = text;
}

// Commands

/// A mark in what a graphics debugger records.
void sendDiagnosticMarker(const wchar_t* text) {
    if (VYR::Devices::AVirtualDevice* device = GsGlobals::get().virtualDevice)
        device->Marker(text);
}

// Needs the draw thread, a device and its draw device; if one is missing, nothing is captured and
// the reply stays empty.
void captureFrame(Command& command) {
    GsDrawThread* thread = GsGlobals::get().drawThread;
    if (thread && command.device && command.device->drawDevice())
        thread->debuggerCapture(command.device->drawDevice());
}

// Found by the first word, in capitals as in kOptions. A function reports trouble through the
// reply; one that leaves it empty has its style change applied.
constexpr struct {
    std::wstring_view word;
    void (*run)(Command& command);
} kCommands[] = {
    {L"RESET", [](Command&) { diagnosticSwitches.keepsScreenEffects = false; }},
    {L"HALOGAP", [](Command& command) { setEffectMode(command, Ex::kHaloGap); }},
    {L"NPR", [](Command& command) { setEffectMode(command, 1); }},
    {L"STD", [](Command& command) { setEffectMode(command, 0); }},
    {L"PAUSELMX",
     [](Command& command) {
         if (command.device)
             command.device->pauseInteractiveRender();
     }},
    {L"RESUMELMX",
     [](Command& command) {
         if (command.device)
             command.device->resumeInteractiveRender();
     }},
    {L"CPU", limitMemory},
    {L"GPU", limitMemory},
    {L"ENABLE", setOption},
    {L"DISABLE", setOption},
    {L"PIXCAPTURE", captureFrame},
    {L"PIXRECORDBEGIN", [](Command&) { sendDiagnosticMarker(L"CommandStart"); }},
    {L"PIXRECORDEND", [](Command&) { sendDiagnosticMarker(L"CommandEnd"); }},
};

std::wstring executeGraphicsCommand(const Words& words, GsView* view) {
    Command command{words, view, view ? view->gsDevice() : nullptr, {}, {}};
    Ex before;
    // Both copies start out equal, so the comparison after the run shows whether the command
    // touched the style.
    if (view)
        command.style = before = view->traits().bundle().uncommon().extendedStyles[0].value;
    for (const auto& known : kCommands)
        if (known.word == words[0]) {
            known.run(command);
            // ENABLE GRADIENTBG, for instance, changes the copy and sets no reply, so its style
            // goes to the view. For commands that change only switches the styles are still equal
            // and the view is left alone.
            if (command.reply.empty() && view && !command.style.isEqual(before))
                applyStyle(*view, command.style);
            return command.reply;
        }
    // An empty line ends here too, since no row has an empty word.
    return L"Unrecognized command " + words[0];
}
} // namespace

std::wstring tokenizeGraphicsCommand(const std::wstring& line, GsView* view) {
    // Room for 16 words; what follows them on the line is ignored.
    Words words;
    size_t end = 0;
    for (std::wstring& word : words) {
        // Skips any run of spaces; other white space counts as part of a word. "enable  fxaa"
        // gives 0 to 6, then 8 to 12, and the next search finds nothing and ends the loop.
        const size_t begin = line.find_first_not_of(L' ', end);
        if (begin == line.npos)
            break;
        // The last word has no space after it, so its end is the length of the line.
        end = std::min(line.find(L' ', begin), line.size());
        word = windows::upperCase(line.substr(begin, end - begin));
    }
    return executeGraphicsCommand(words, view);
}
