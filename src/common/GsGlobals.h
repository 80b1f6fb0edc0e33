#pragma once

#include "common/GsPointerSet.h"

#include <atomic>
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <thread>
#include <vector>

class GsDevice;
class GsDrawThread;
class GsHighlightThread;
class GsMainThread;
class GsModel;
class GsRegenThread;
class ZxGsHostCallbacks;
class ZxGsKernelReactor;
class ZxGsModelReactor;
class ZxGsView;
class ZxQorIntGraphicsKernel;
namespace VYR::Devices {
class AVirtualDevice;
}

/// Called for every frame of a view; the flag is the caller's.
using GsFrameCallback = void (*)(ZxGsView* view, uint8_t flag);
/// Writes a temporary texture file for an object of the host and answers its path; id 0 with flag 0 only polls.
using GsTextureCallback = bool (*)(uint64_t objectId, int32_t flag, std::wstring& path, uint8_t& unused);

/// The system-wide state that several rooms share, from load to the end of the process. Main thread, except what says
/// otherwise. What belongs to one room stays there, in a GsSlot beside its class.
class GsGlobals {
public:
    static GsGlobals& get() {
        GsGlobals* globals = s_globals.load(std::memory_order_acquire);
        return globals ? *globals : make();
    }
    GsGlobals(const GsGlobals&) = delete;

    /// The thread that loaded the system: the host's user-interface thread.
    bool onMainThread() const { return std::this_thread::get_id() == mainThreadId; }
    const std::thread::id mainThreadId = std::this_thread::get_id();

    ZxQorIntGraphicsKernel* kernel = nullptr;
    std::vector<GsDevice*> devices;
    GsPointerSetOf<GsModel> models; ///< every live model
    std::vector<ZxGsKernelReactor*> kernelReactors;
    /// Tells them all about a view; one that throws keeps nobody else from hearing of it.
    void tellKernelReactors(void (ZxGsKernelReactor::*tell)(ZxGsView*, bool), ZxGsView* view, bool flag);
    std::vector<ZxGsModelReactor*> modelReactors; ///< those that were added without a model
    ZxGsHostCallbacks* hostCallbacks = nullptr;   ///< the host's display-state object, may be absent

    /// Null while no kernel runs. Any thread.
    std::atomic<GsMainThread*> mainThread{nullptr};
    std::atomic<GsRegenThread*> regenThread{nullptr};
    std::atomic<GsDrawThread*> drawThread{nullptr};
    std::atomic<GsHighlightThread*> highlightThread{nullptr};

    /// The one device of the render library. Written on the draw thread, or while it waits.
    std::atomic<VYR::Devices::AVirtualDevice*> virtualDevice{nullptr};
    std::atomic<bool> openGl{false};
    std::atomic<int32_t> compatibleTextureFormat{0};
    std::atomic<int32_t> failedFrames{0}; ///< consecutive frame starts that failed
    std::atomic<bool> rayTracerRunning{false};

    uint64_t frameCounter = 0;               ///< view updates so far
    uint32_t stageMask = 15;                 ///< the four drawing stages that are on
    uint8_t clipSwitch = 0;                  ///< given to every new clip boundary
    std::atomic<bool> traversalSwitch{true}; ///< the diagnostics can stop all scene walks

    /// Values that the host keeps here through the internal services.
    GsTextureCallback servicesValue = nullptr;
    uint8_t servicesFlag = 0;
    uint8_t servicesValue2 = 0;

    std::map<int32_t, std::wstring> systemFolders; ///< 0 plug-ins, 1 fragment library
    enum SystemFolder : int32_t { kPlugInFolder = 0, kFragmentFolder = 1 };

    std::set<GsFrameCallback> frameCallbacks;
    void notifyFrameCallbacks(ZxGsView* view, uint8_t flag);

    /// Whether the user asked to break; the host is asked on every 64th call only. A break
    /// holds for the rest of a view that is being drawn.
    bool pollUserBreak(bool drawing) {
        if (++m_breakPolls % 64 == 0 && !(drawing && m_userBreak))
            askForUserBreak();
        m_breaks += m_userBreak;
        return m_userBreak;
    }
    /// The last answer.
    bool userBreak() const { return m_userBreak; }
    /// How often the answer was yes: what was drawn while this grew is incomplete.
    uint64_t breaks() const { return m_breaks; }
    /// Asks the host once more, before a view is updated.
    bool recheckUserBreak();

private:
    GsGlobals();
    static GsGlobals& make();
    void askForUserBreak();

    static std::atomic<GsGlobals*> s_globals;

    uint32_t m_breakPolls = 0;
    uint64_t m_breaks = 0;
    bool m_userBreak = false;
};
