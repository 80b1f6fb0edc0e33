/*
 * Prepares the process once, then starts and stops the graphics kernel. Starting sets up the
 * render library, registers agents and creates the threads before it runs the start commands.
 * Shutdown releases the devices and registrations while the draw thread still exists and deletes
 * the threads last. The running flag pairs start with shutdown, and one map of known classes
 * serves both runtimeClass and registerRuntimeClasses.
 */
#include "kernel/GsStartup.h"

#include "common/GsGlobals.h"
#include "common/GsHostQueries.h"
#include "common/GsSlot.h"
#include "diagnostics/GsGraphicsCommands.h"
#include "diagnostics/GsScriptFragmentPlugIns.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsFrameThread.h"
#include "frame/GsVirtualDevice.h"
#include "frame/agents/DrawOrderAgents.h"
#include "frame/agents/GsAgents.h"
#include "frame/agents/ImposterSwapAgent.h"
#include "frame/fragments/GsFragmentsLibrary.h"
#include "host/PAL.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxRxClass.h"
#include "images/RasterImageEffect.h"
#include "model/regeneration/GsMainThread.h"
#include "model/regeneration/GsRegenThread.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Sys.h"
#include "render/fragments/VYRGlobals.h"
#include "render/objects/ObjModel.h"
#include "rendernodes/styles/GsHostStyleFragments.h"
#include "rendernodes/styles/GsStyleGraphCache.h"
#include "threads/GsHighlightThread.h"
#include "windows/SystemServices.h"

#include <map>
#include <memory>

using VYR::Devices::Sys;
using VYR::Objects::ObjModel;
using VYR::Tessaro::VYRGlobals;

namespace {

struct RuntimeClass {
    const wchar_t* name;
    const wchar_t* parent;
};

/// The host tells the system's objects by these. Parents come first.
constexpr RuntimeClass kRuntimeClasses[] = {
    {L"QorWorldDraw", L"ZxGiWorldDraw"},
    {L"QorViewportDraw", L"ZxGiViewportDraw"},
    {L"QorPointLightTraits", L"ZxGiPointLightTraits"},
    {L"QorSpotLightTraits", L"ZxGiSpotLightTraits"},
    {L"QorDistantLightTraits", L"ZxGiDistantLightTraits"},
    {L"QorWebLightTraits", L"ZxGiWebLightTraits"},
    {L"QorViewportTraits", L"ZxGiViewportTraits"},
    {L"QorSubEntityTraitsBase", L"ZxGiDrawableTraits"},
    {L"QorSubEntityTraits", L"QorSubEntityTraitsBase"},
    {L"QorMaterialTraits", L"ZxGiIntMaterialTraits"},
    {L"GsDrawableTraits", L"ZxGiDrawableTraits"},
    {L"GsContext", L"ZxGiContext"},
    {L"GsWorldContext", L"GsContext"},
    {L"GsViewportContext", L"GsContext"},
    {L"GsViewportImp", L"ZxGiViewport"},
    {L"GsViewportDraw", L"ZxGiViewportDraw"},
    {L"GsWorldDraw", L"ZxGiWorldDraw"},
    {L"GsWorldGeometry", L"ZxGiWorldGeometry"},
    {L"GsViewportGeometry", L"ZxGiViewportGeometry"},
    {L"GsPointLightTraits", L"ZxGiPointLightTraits"},
    {L"GsSpotLightTraits", L"ZxGiSpotLightTraits"},
    {L"GsDistantLightTraits", L"ZxGiDistantLightTraits"},
    {L"GsWebLightTraits", L"ZxGiWebLightTraits"},
    {L"GsMaterialTraits", L"ZxGiIntMaterialTraits"},
    {L"GsSolidBackgroundTraits", L"ZxGiSolidBackgroundTraits"},
    {L"GsGradientBackgroundTraits", L"ZxGiGradientBackgroundTraits"},
    {L"GsImageBackgroundTraits", L"ZxGiImageBackgroundTraits"},
    {L"GsGroundPlaneBackgroundTraits", L"ZxGiGroundPlaneBackgroundTraits"},
    {L"GsSkyBackgroundTraits", L"ZxGiSkyBackgroundTraits"},
    {L"GsVisualStyleTraits", L"ZxGiVisualStyleTraits"},
    {L"GsViewportTraits", L"ZxGiViewportTraits"},
    {L"LumexRenderSettingsTraits", L"ZxGiLumexRenderSettingsTraits"},
};

/// Lets the render library use most of a large machine's memory.
void raiseMemoryLimit() {
    constexpr uint64_t kGiB = uint64_t(1) << 30;
    const auto* machine = Sys::mMemoryQueryHandler;
    const uint64_t memory = machine ? machine->TotalSystemMemory() : 0;
    // The division drops the fraction: a machine with 2.9 GiB gives 2 and is left alone, one with
    // 3 GiB goes on.
    if (memory / kGiB <= 2)
        return;
    // With 16 GiB this gives about 15.2 GiB.
    const auto limit = uint64_t(float(memory) * 0.95f);
    // The limit is only raised here; a higher one already in place stays.
    if (limit > ObjModel::MemoryMonitor().SystemMemoryLimit())
        ObjModel::CPUMemoryLimit(limit);
}

void addImageSearchPaths() {
    Sys::Files().AddImageSearchPath((Sys::Files().Folder() + L"Textures").c_str());
    if (zxdbHostApplicationServices())
        Sys::Files().AddImageSearchPath(supportFolder(L"Edge Textures").c_str());
}

/// Runs once a process and is kept: each start runs the same commands.
const std::vector<std::wstring>& startCommands() {
    static const std::vector<std::wstring> commands =
        splitStartCommands(Veltrane::Tessaro::PAL::Settings::envVars().getString(L"QOR_INIT"));
    return commands;
}

template <typename Thread>
void startWorker(std::atomic<Thread*>& slot) {
    // The slot is filled before release() is called, so code that release() sets going can already
    // find the thread there.
    auto* thread = new Thread;
    slot = thread;
    thread->release();
}

// The slot is emptied before the thread is destroyed, so a later read gives null rather than a
// dying object. An empty slot is fine, as deleting null does nothing.
template <typename Thread>
void deleteThread(std::atomic<Thread*>& slot) {
    delete slot.exchange(nullptr);
}

// True between startGraphicsKernel and shutdownGraphicsKernel, so a second call of either returns
// at once.
bool running = false;

/// The class that the system goes by under a name, from its first use on.
ZxRxClass*& knownClass(const std::wstring& name) {
    // Returned by reference for callers to fill in: an unknown name gets a null entry, and a
    // std::map keeps references valid as it grows.
    static std::map<std::wstring, ZxRxClass*> classes;
    return classes[name];
}
} // namespace

const ZxRxClass* runtimeClass(const wchar_t* name) {
    // Only a class that was found is remembered; after a miss the entry is still null, and the
    // next call asks the host again.
    ZxRxClass*& known = knownClass(name);
    if (!known)
        known = zxrxFindZxRxClass(name);
    return known;
}

void registerRuntimeClasses() {
    for (const auto& [name, parent] : kRuntimeClasses) {
        ZxRxClass*& known = knownClass(name);
        // The host is asked only about a class already known here. That catches another object
        // registered under the name since, and also a class the host no longer has, which is then
        // registered again.
        ZxRxClass* present = known ? zxrxFindZxRxClass(name) : nullptr;
        if (present && present != known)
            zxrx_abort(L"Class mismatch"); // another library's objects would pass for ours
        if (present)
            continue;
        known = newZxRxClass(name, parent, 0, nullptr, nullptr, nullptr);
        // When no new class comes back, the one the host holds under that name is taken instead.
        if (!known)
            known = zxrxFindZxRxClass(name);
    }
    zxrxBuildClassHierarchy();
}

// Cuts at semicolons and trims blanks from both ends. For "a; b ;;c" the result is a, b and c,
// since a run of semicolons is skipped as one; for "a; ;c" it is just a, since a token of blanks
// alone ends the loop.
std::vector<std::wstring> splitStartCommands(const std::wstring& text) {
    constexpr const wchar_t* kBlanks = L" \t\r\n";
    std::vector<std::wstring> commands;
    for (size_t begin = 0; (begin = text.find_first_not_of(L';', begin)) != text.npos;) {
        const size_t end = std::min(text.find(L';', begin), text.size());
        const std::wstring token = text.substr(begin, end - begin);
        const size_t first = token.find_first_not_of(kBlanks);
        if (first == token.npos)
            break;
        commands.push_back(token.substr(first, token.find_last_not_of(kBlanks) - first + 1));
        begin = end;
    }
    return commands;
}

void initializeGraphicsSystem() {
    static bool done = false;
    if (std::exchange(done, true))
        return;
    GsGlobals::get().servicesFlag = 1;
    GsThreadRequest::performanceLog = Veltrane::Tessaro::PAL::Settings::envVars().exists(L"ZXPERFLOG");
    if (ZxDbHostApplicationServices* host = zxdbHostApplicationServices())
        ObjModel::TemporaryDirectory(host->temporaryFolder().c_str());
    registerRuntimeClasses();
    scriptFragmentPlugIns.reset(std::make_unique<GsScriptFragmentPlugInManager>());
    // Static, because the library gets its address and may use it after this function returns.
    static VYR::Objects::AOutOfMemoryHandler outOfMemoryHandler; // nothing can be given back
    ObjModel::SetOutOfMemoryHandler(&outOfMemoryHandler);
    raiseMemoryLimit();
}

void startGraphicsKernel() {
    if (std::exchange(running, true))
        return;
    GsGlobals& globals = GsGlobals::get();
    // Joining an empty path adds a trailing separator, which the file name appended to folder
    // below depends on.
    const std::wstring folder = windows::toText(windows::executableFolder() / "");
    globals.systemFolders[GsGlobals::kFragmentFolder] = folder;
    globals.systemFolders[GsGlobals::kPlugInFolder] = folder;

    VYRGlobals* library = VYRGlobals::Instance();
    // This reference is held until shutdownGraphicsKernel releases it.
    library->AddRef();
    library->InitToolkit();
    // The result is kept, so shutdown stops the ray tracer only when it really started.
    if (!globals.rayTracerRunning)
        globals.rayTracerRunning = VYRGlobals::initializeLumex();
    addImageSearchPaths();
    library->InitStyleEngine();
    library->InitText();
    Sys::Files().LoadFragmentLibrary((folder + L"VYRFragmentsLibrary.vyrf").c_str());
    Sys::Files().PlugInDirectory(folder.c_str());
    VYR::Tessaro::registerBackgroundShaderParameters();
    GsFragmentsLibrary::registerScriptEvents();
    registerGsAgents(ObjModel::Factory());
    registerHostStyleFragments();
    registerDrawOrderAgents(ObjModel::Factory());
    createImposterSwapAgent();

    globals.mainThread = new GsMainThread;
    startWorker(globals.regenThread);
    startWorker(globals.drawThread);
    // A second pointer to the draw thread, not an owner: shutdown clears it and deletes the thread
    // through globals.drawThread.
    frameThread = globals.drawThread.load();
    startWorker(globals.highlightThread);

    // Comes last, so that commands find the library, the agents and the threads in place.
    for (const std::wstring& command : startCommands())
        tokenizeGraphicsCommand(command, nullptr);
}

void shutdownGraphicsKernel() {
    if (!std::exchange(running, false))
        return;
    GsGlobals& globals = GsGlobals::get();
    GsDrawThread* thread = globals.drawThread;
    if (globals.virtualDevice) {
        // The thread is first switched to no device; only then is the stored one cleared, by a
        // task sent to that thread.
        thread->resetVirtualDevice(nullptr, true);
        thread->send("release the virtual device", [] { storeVirtualDevice(nullptr); });
    }
    GsSlotBase::clearAll();
    if (thread && globals.openGl)
        thread->vyrDeviceShutdown();
    unregisterStyleGraphPrototypes();
    GsFragmentsLibrary::unregisterFragments();
    // These three undo their registrations in the reverse order of startGraphicsKernel.
    removeImposterSwapAgent();
    unregisterDrawOrderAgents(ObjModel::Factory());
    unregisterGsAgents(ObjModel::Factory());
    VYRGlobals* library = VYRGlobals::Instance();
    if (globals.rayTracerRunning.exchange(false)) {
        if (thread) // its threads may be waiting for an answer from this one
            thread->send("stop the ray tracer", [=] { library->ShutDownRayTracer(); });
        else
            library->ShutDownRayTracer();
    }
    library->ReleaseRef();
    globals.kernel = nullptr;
    frameThread = nullptr;
    // The draw thread is deleted only now, because the steps above still send it work.
    deleteThread(globals.drawThread);
    deleteThread(globals.regenThread);
    deleteThread(globals.mainThread);
    deleteThread(globals.highlightThread);
}
