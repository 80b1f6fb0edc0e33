/*
 * Takes a debug command as a list of words, looks its keyword up in kCommands and runs the
 * function found there, which leaves its answer in the command's reply. processGsDebugCommand() is
 * the way in: it copies the words, calls run() and fits the reply into the caller's buffer.
 * Settings that belong to drawing are passed on to the draw thread, while others change global
 * switches or the view directly. diagnosticCommands() separately hands out a sorted table that
 * describes some of the commands and their parameters.
 */
#include "diagnostics/GsDebugCommand.h"

#include "common/GsDiagnosticSwitches.h"
#include "common/GsDoor.h"
#include "common/GsGlobals.h"
#include "common/GsPerfCounters.h"
#include "diagnostics/GsCounterReports.h"
#include "diagnostics/GsDebugViews.h"
#include "diagnostics/GsGraphicsCommands.h"
#include "diagnostics/GsReflectionSettings.h"
#include "diagnostics/GsStolenTextures.h"
#include "diagnostics/readNumber.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsDrawView.h"
#include "frame/GsVirtualDevice.h"
#include "frame/panes/GsPaneSet.h"
#include "host/Spanlet.h"
#include "host/ZxGsHostCallbacks.h"
#include "images/GsImageFiles.h"
#include "imaging/Image.h"
#include "model/GsModel.h"
#include "render/device/ADeviceCaps.h"
#include "render/device/AVirtualDevice.h"
#include "render/text/TextGlobalSetting.h"
#include "rendernodes/meshes/GsMeshDump.h"
#include "view/GsDevice.h"
#include "view/GsView.h"
#include "view/switchVirtualDevice.h"
#include "windows/PlainText.h"
#include "windows/SystemServices.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <memory>

namespace {
/// A command at work. The view may be null: then a command that needs one does nothing.
struct Command {
    // Only borrowed, and the command itself ends with run(). Jobs for the draw thread therefore
    // capture plain values and pointers, not the command.
    const std::vector<std::wstring>& words;
    GsView* view;
    GsDrawThread* thread;
    std::wstring reply;

    /// Missing words are empty.
    const std::wstring& word(size_t index) const {
        // Static, because a reference to it is returned.
        static const std::wstring none;
        return index < words.size() ? words[index] : none;
    }
    /// What follows, for commands that take a whole text.
    std::wstring rest(size_t index) const {
        // Puts a path with blanks together again: from the words GrabImage, my, file.png, rest(1)
        // makes "my file.png".
        std::wstring text = word(index);
        while (++index < words.size())
            text += L" " + words[index];
        return text;
    }
    GsModel* mainModel() const { return view ? view->mainModel() : nullptr; }
    GsDrawDevice* drawDevice() const { return view && view->gsDevice() ? view->gsDevice()->drawDevice() : nullptr; }
};

/// The place of a word in a row of choices; -1 for none of them.
int choice(const std::wstring& word, std::initializer_list<const wchar_t*> choices) {
    // Capitals in the choices don't count here. Callers use the index itself as a level, a mode or
    // a case label, so the order of a list matters: with Off and oN, "on" gives 1.
    const auto found = std::ranges::find_if(choices, [&](const wchar_t* known) { return isSameWord(word, known); });
    return found == choices.end() ? -1 : int(found - choices.begin());
}

void writeCounterFile() {
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen("gscounters.txt", "w"), std::fclose);
    if (file)
        dumpPerformanceCounters(file.get());
}

void counters(Command& command) {
    GsPerfCounters& store = performanceCounters;
    // The case labels are places in this list. A missing or unknown word gives -1 and does
    // nothing.
    switch (choice(command.word(1), {L"Start", L"sTop", L"Reset", L"Dump", L"dumptoFile", L"saVe", L"Csv"})) {
    case 0:
        store.timing = true;
        accumulatePerfTimer(store.total());
        store.total().start = perfTicks();
        break;
    case 1:
        accumulatePerfTimer(store.total());
        store.timing = false;
        break;
    case 2:
        store.reset();
        break;
    case 3:
        dumpPerformanceCounters(stdout);
        // Shows the report at once, even where stdout is buffered.
        std::fflush(stdout);
        break;
    case 4:
        writeCounterFile();
        break;
    case 5:
        savePerformanceCounters();
        break;
    case 6:
        writePerformanceCountersCsv();
        break;
    }
}

void statistics(Command& command) {
    const int level = choice(command.word(1), {L"Off", L"oN"});
    GsDrawView* view = command.view ? command.view->drawView() : nullptr;
    if (level < 0 || !view || !command.thread)
        return;
    // The job looks for the panes itself, so what counts is whether they exist when it runs.
    command.thread->post("statistics", [=] {
        if (view->panes())
            view->panes()->setStatisticsLevel(uint32_t(level));
    });
}

void sceneGraph(Command& command) {
    // Flips the switch: the same command turns it off again.
    if (command.view && isSameWord(command.word(1), L"traverseAlways"))
        command.view->forceWalk = !command.view->forceWalk;
}

void trace(Command& command) {
    // Off, Calls and Buffers give 0, 1 and 2; with another word the level stays as it is.
    if (const int level = choice(command.word(1), {L"Off", L"Calls", L"Buffers"}); level >= 0)
        GsMeshDump::level = level;
}

void textHint(Command& command) {
    if (const int mode = choice(command.word(1), {L"Off", L"Byobject", L"On"}); mode >= 0 && command.thread)
        command.thread->post("text hint", [=] { VYR::Text::TextGlobalSetting::Misc[0] = mode; });
}

// Files

/// The view with all that its jobs still bring.
void bringUpToDate(GsView& view) {
    Spanlet::Config& bridge = *Spanlet::global()->config();
    if (!bridge.bridgeMode)
        return;
    // The order matters: first redraw until no job is in flight, then invalidate everything, so
    // that the update with syncRegen set covers the whole view with what the jobs brought.
    while (view.jobsInFlight() > 0)
        view.redrawThroughBridge();
    view.invalidateAll();
    bridge.syncRegen = true;
    view.update();
    bridge.syncRegen = false;
}

/// Answers what went wrong, or null.
const wchar_t* writeFrame(Command& command, const std::wstring& path) {
    if (command.view)
        bringUpToDate(*command.view);
    if (!command.view || !command.view->gsDevice())
        return L"Operation not supported by the application";
    // A missing draw thread or draw device leaves the image null, which gets the same answer as a
    // drawing that failed.
    const auto image =
        command.thread && command.drawDevice() ? command.thread->drawToImage(command.drawDevice()) : nullptr;
    return image ? saveImageFile(*image, path.c_str()) : L"Unable to acquire FrameBuffer Image";
}

void grabImage(Command& command) {
    const std::wstring path = command.rest(1);
    if (const wchar_t* problem = writeFrame(command, path))
        command.reply = L"Unable to write " + path + L": " + problem + L".";
    else
        command.reply = L"Successfully wrote " + path + L".";
}

void exportScene(Command& command) {
    GsDrawView* view = command.view ? command.view->drawView() : nullptr;
    const std::wstring path = command.rest(1);
    // An empty path is refused before the draw thread is asked. Success gives no reply.
    if (view && command.thread && (path.empty() || !command.thread->saveVYRX(view, path)))
        command.reply = L"Unable to write " + path + L".\n";
}

void memoryReport(Command& command) {
    const std::wstring path = command.rest(1);
    // Opening the file empties it, so that comes last: a command that fails at one of the earlier
    // checks leaves an existing file as it was.
    if (!command.view) {
        command.reply = L"No GsView to dump\n";
    } else if (!command.view->drawView() || !command.thread) {
        command.reply = L"No GsDrawView to dump\n";
    } else if (path.empty()) {
        command.reply = L"Filename is missing\n";
    } else if (std::ofstream file(windows::toPath(path), std::ios::binary); !file) {
        command.reply = L"Cannot open file: " + path + L"\n";
    } else {
        file << command.thread->dumpMemory(command.view->drawView());
        // Closing writes out what is still buffered, so that the test below also notices an error
        // at the very end, such as a full disk.
        file.close();
        if (!file)
            command.reply = L"Error writing: " + path + L"\n";
    }
}

// Drawing

void multisample(Command& command) {
    if (GsModel* model = command.mainModel())
        model->invalidate(ZxGsModel::kHintAll);
    VYR::Devices::AVirtualDevice* device = GsGlobals::get().virtualDevice;
    if (!command.drawDevice() || !command.thread || !device || !device->Caps())
        return;
    const int32_t level = readNumber(command.word(1));
    const std::vector<int>& levels = device->Caps()->MultisampleLevels();
    // Only a level that the device lists is set. If it lists 1, 2 and 4, a wish for 3 is answered
    // with "Pick one of 1 2 4."
    if (std::ranges::count(levels, level)) {
        command.thread->setMSAA(command.drawDevice(), level);
        if (ZxGsHostCallbacks* host = GsGlobals::get().hostCallbacks)
            GsDoor::callHost([=] { host->multisampleChanged(); });
        return;
    }
    command.reply = L"Hardware does not support level " + std::to_wstring(level) + L". Pick one of";
    for (const int known : levels)
        command.reply += L" " + std::to_wstring(known);
    command.reply += L".";
}

/// Bit i of the switch belongs to the i-th kind.
constexpr const wchar_t* kLineKinds[] = {L"Circle",   L"CircularArc", L"Ellipse",      L"EllipticalArc", L"Linestrip",
                                         L"Polyline", L"Ray",         L"RenderBuffer", L"Spline",        L"Xline"};

void smoothLines(Command& command) {
    const std::wstring &kind = command.word(1), &state = command.word(2);
    // Capitals count for the kind and the state, as they do for the keyword AA: "circle" chooses
    // nothing. All chooses every kind, and Ellipse, the third in the list, gives 1 << 2 = 4.
    uint32_t chosen = kind == L"All" ? uint32_t(GsDiagnosticSwitches::kAllLines) : 0;
    for (size_t i = 0; i < std::size(kLineKinds); ++i)
        if (kind == kLineKinds[i])
            chosen = 1u << i;
    const uint32_t before = diagnosticSwitches.smoothLines;
    const uint32_t now = state == L"Enable" ? before | chosen : state == L"Disable" ? before & ~chosen : before;
    // Without a state nothing is altered, but the chosen kinds are marked as if they had been, so
    // that the reply names them: "AA Circle" answers +Circle if it is on and -Circle if it is off.
    const uint32_t changed = state.empty() ? chosen : before ^ now;
    diagnosticSwitches.smoothLines = now;
    command.reply = L"AA flags:";
    for (size_t i = 0; i < std::size(kLineKinds); ++i) {
        const bool isOn = now >> i & 1, isChanged = changed >> i & 1;
        // Kinds that were on already stand without a sign, and those that were off and stay off
        // are left out. With Circle on, enabling Ray gives "AA flags: Circle +Ray".
        if (isOn || isChanged)
            command.reply += std::wstring(isOn ? isChanged ? L" +" : L" " : L" -") + kLineKinds[i];
    }
    command.reply += L"\n";
    if (GsModel* model = command.mainModel())
        model->invalidate(ZxGsModel::kHintAll);
}

void reflections(Command& command) {
    // An answer with text becomes the reply and ends the command; only an empty one leads to a
    // redraw.
    if (const std::wstring answer = changeReflections(command.word(1), command.rest(2)); !answer.empty())
        command.reply = answer + L"\n";
    else if (command.view)
        command.view->invalidateAll();
}

void steal(Command& command) { command.reply = stealDeviceMemory(readNumber(command.word(1))); }

void option(Command& command) {
    // As with the reflections, only an empty answer refreshes the view, here followed by update().
    if (const std::wstring answer = tokenizeGraphicsCommand(command.rest(1), command.view); !answer.empty()) {
        command.reply = answer + L"\n";
    } else if (command.view) {
        command.view->invalidateAll();
        command.view->update();
    }
}

void viewports(Command& command) {
    // Selecting comes first, so the list below shows the result.
    selectDebugView(command.view, command.word(1));
    if (const std::wstring list = listDebugViews(command.view); !list.empty())
        command.reply = L"Viewports:" + list + L"\n";
}

void drawOrder(Command& command) {
    // The index is handed on as the mode: Default is 0, Off is 1 and oN is 2.
    const int mode = choice(command.word(1), {L"Default", L"Off", L"oN"});
    if (mode < 0 || !command.view)
        return;
    command.view->setDrawOrderMode(mode);
    command.view->update();
}

void virtualDevice(Command& command) {
    const std::wstring& name = command.word(1);
    VYR::Devices::AVirtualDevice* device = GsGlobals::get().virtualDevice;
    // Known are the five fixed words and the display name of the device in use. Another name
    // doesn't reach switchVirtualDevice() and is answered like a switch that failed.
    const bool isKnown = choice(name, {L"SW", L"HW", L"DX10", L"DX11", L"GL"}) >= 0 ||
                         (device && isSameWord(name, virtualDeviceDisplayName(*device, 1)));
    const std::wstring result = isKnown ? switchVirtualDevice(name) : std::wstring();
    command.reply = result.empty() ? L"Virtual device change to " + name + L" failed.\n"
                                   : L"Virtual device change successful - " + result + L"\n";
}

// Keeps DOT, CmpScene and Normals known: they give an empty reply instead of "Unknown command".
void ignore(Command&) {}

// Searched from the top, and the first match wins. Whole keywords are compared, without regard to
// capitals unless the entry says exactly.
constexpr struct {
    const wchar_t* keyword;
    void (*run)(Command& command);
    bool exactly = false; ///< capitals count
} kCommands[] = {
    {L"Counters", counters},    {L"DOT", ignore},
    {L"CmpScene", ignore},      {L"Normals", ignore},
    {L"HUD", statistics},       {L"Scenegraph", sceneGraph},
    {L"Trace", trace},          {L"TextHint", textHint},
    {L"GrabImage", grabImage},  {L"MSAA", multisample},
    {L"AA", smoothLines, true}, {L"Reflections", reflections},
    {L"STeal", steal},          {L"eXportVYR", exportScene},
    {L"Vyr", option},           {L"VPort", viewports},
    {L"DRawOrder", drawOrder},  {L"Mem", memoryReport},
    {L"Device", virtualDevice},
};

std::wstring run(const std::vector<std::wstring>& words, GsView* current) {
    Command command{words, findDebugView(current), GsGlobals::get().drawThread, {}};
    // Must stand before the search, which reads words[0].
    if (words.empty())
        return L"Illegal GsDebug command.";
    for (const auto& known : kCommands)
        if (known.exactly ? words[0] == known.keyword : isSameWord(words[0], known.keyword)) {
            known.run(command);
            return command.reply;
        }
    // processGsDebugCommand() recognizes this answer by its first words, so the two texts must
    // change together.
    return L"Unknown command " + command.rest(0);
}

// diagnosticCommands() passes this on as a bare pointer without a length, so the empty entry has
// to stay the last.
constexpr GsDebugCommandInfo kSmoothing[] = {
    {nullptr, 0, 4,
     L"Primitive [All/Circle/CircularArc/Ellipse/EllipticalArc/Linestrip/Polyline/Ray/RenderBuffer/Spline/Xline]",
     nullptr},
    {nullptr, 0, 4, L"State [Enable/Disable]", nullptr},
    {},
};
} // namespace

// Only whole words match: "COUNTERS" is the same as "Counters", "count" isn't.
bool isSameWord(std::wstring_view a, std::wstring_view b) {
    return windows::lowerCase(std::wstring(a)) == windows::lowerCase(std::wstring(b));
}

// Returns the number of characters written, without the closing null. 0 can mean an empty reply,
// no buffer or a reply that was too long for it.
uint32_t processGsDebugCommand(GsDebugContext& context, uint32_t count, const wchar_t* const* words) {
    std::vector<std::wstring> texts;
    // A null list gives no words. A null word becomes an empty one, so that those after it keep
    // their places.
    for (uint32_t i = 0; words && i < count; ++i)
        texts.emplace_back(words[i] ? words[i] : L"");
    // The command runs even if the caller has no room for a reply.
    std::wstring reply = run(texts, static_cast<GsView*>(context.view));
    if (!context.reply || context.capacity == 0)
        return 0;
    // Equal is too long already, since the closing null needs a place: a capacity of 8 takes 7
    // characters. Of a longer reply nothing is left, except that an unknown command's is cut to
    // those 7.
    if (reply.size() >= context.capacity) {
        // Half an answer could mislead. That a command is unknown can be said of its beginning as well.
        const bool isError = reply.starts_with(L"Unknown command ");
        reply.resize(isError ? context.capacity - 1 : 0);
    }
    // copy() writes no closing null, so the next line adds it; the check above has left room.
    reply.copy(context.reply, reply.size());
    context.reply[reply.size()] = 0;
    return uint32_t(reply.size());
}

uint32_t diagnosticCommands(const GsDebugCommandInfo*& table) {
    // Built at the first call and kept until the process ends, so the pointer handed out stays
    // valid.
    static const auto commands = [] {
        // The number must match the entries: a larger one would add an entry without a keyword,
        // and the sort reads each keyword.
        std::array<GsDebugCommandInfo, 10> commands{{
            {L"AA", 0, 5, nullptr, kSmoothing},
            {L"Device", 0, 3, L"Virtual Device [DX9/DX10/DX11/GL/SW]", nullptr},
            {L"GrabImage", 0, 2, L"quor.png|png;bmp;jpg|Grab Image", nullptr},
            {L"MSAA", 1, 1, L"Level (1 to disable)", nullptr},
            {L"Vyr", 0, 3, L"VYR Command", nullptr},
            {L"TextHint", 0, 4, L"Hint [Off/Byobject/oN]", nullptr},
            {L"VPort", 0, 3, L"Viewport [First/Next/Prev/List/DO/X/#]", nullptr},
            {L"Reflections", 0, 13, nullptr, reflectionDebugParameters.data()},
            {L"HUD", 0, 4, L"Level [Off/oN]", nullptr},
            {L"Scenegraph", 1, 4, L"Scenegraph [Textfile/Objout/traverseAlways/Instances]", nullptr},
        }};
        const auto lower = [](const GsDebugCommandInfo& command) { return windows::lowerCase(command.keyword); };
        // Puts AA first and Vyr last, whatever the order above, so a new entry can stand anywhere.
        std::ranges::sort(commands, {}, lower);
        return commands;
    }();
    table = commands.data();
    return uint32_t(commands.size());
}
