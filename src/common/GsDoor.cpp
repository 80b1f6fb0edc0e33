/*
 * Counts, on the main thread, how deeply the host's calls and the system's callbacks are nested,
 * and runs postponed actions once few enough callbacks remain. Doors and Outside scopes each save
 * the former side and put it back, so they must end in reverse order. GsHostMade compares the
 * session and callback depth of an object's birth with the present ones to decide whether a call
 * waits. Handles to one address share a counted record, which end() empties.
 */
#include "common/GsDoor.h"

#include "common/GsGlobals.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Sys.h"
#include "windows/SystemServices.h"

#include <algorithm>
#include <deque>
#include <exception>
#include <string>
#include <unordered_map>

namespace {

struct Waiting {
    int32_t level; ///< of callbacks under way at which it may happen
    std::function<void()> action;
};

/// Main thread. Every entity passes here several times.
struct State {
    int32_t doors = 0;
    int32_t callbacks = 0;
    bool inside = false;                    ///< the system's code runs, not the host's
    uint64_t session = 0;                   ///< how many outermost calls there have been
    std::deque<Waiting>* waiting = nullptr; ///< made when something has to wait
};
constinit State now;

auto& handles() {
    static std::unordered_map<const void*, void*> records;
    return records;
}

/// The host may draw with OpenGL, too: what is current on its thread is its own whenever its code runs.
void leaveThread() {
    if (VYR::Devices::AVirtualDevice* device = GsGlobals::get().virtualDevice)
        device->LeaveThread();
}

} // namespace

GsDoor::GsDoor() : m_onMainThread(GsGlobals::get().onMainThread()) {
    if (!m_onMainThread)
        return;
    // Callback depths remembered by objects mean something within one session only, so a new one
    // starts when nothing is open.
    if (now.doors++ == 0 && now.callbacks == 0)
        ++now.session;
    m_former = std::exchange(now.inside, true);
    if (!m_former)
        catchUp();
}

GsDoor::~GsDoor() {
    if (!m_onMainThread)
        return;
    // Only the door that leads back to the host's code catches up. It still counts as open
    // meanwhile, so what an action passes to afterwards() is queued.
    if (!m_former) {
        catchUp();
        leaveThread();
    }
    --now.doors;
    now.inside = m_former;
}

/// What happens now may call the host, which asks for more.
void GsDoor::catchUp() {
    while (now.waiting) {
        // Searches from the front each time, as actions may change the queue. With one callback
        // left, level 1 may run, but level 0 stays until none is left.
        const auto next =
            std::ranges::find_if(*now.waiting, [](const Waiting& waiting) { return waiting.level >= now.callbacks; });
        if (next == now.waiting->end())
            return;
        const std::function<void()> action = std::move(next->action);
        // Taken out before it runs, or a door opened by the action would find it again.
        now.waiting->erase(next);
        action();
    }
}

GsDoor::Outside::Outside() : m_onMainThread(GsGlobals::get().onMainThread()) {
    if (!m_onMainThread)
        return;
    if (now.callbacks++ == 0 && now.doors == 0)
        ++now.session;
    m_former = std::exchange(now.inside, false);
    leaveThread();
}

GsDoor::Outside::~Outside() {
    if (!m_onMainThread)
        return;
    --now.callbacks;
    now.inside = m_former;
}

// False again once the callback has come back in through a door, so GsHostMade::waits has to be
// asked before the call opens its own.
bool GsDoor::isInCallback() { return GsGlobals::get().onMainThread() && now.callbacks > 0 && !now.inside; }

void GsDoor::afterwards(std::function<void()> action) {
    if (GsGlobals::get().onMainThread() && (now.doors > 0 || now.callbacks > 0))
        wait(0, std::move(action));
    else
        action();
}

void GsDoor::tellThrown() noexcept {
    try {
        std::wstring what = L"of a type of its own";
        try {
            // Needs the exception that the caller's catch is handling; without one, this ends the
            // process.
            throw;
        } catch (const std::exception& thrown) {
            windows::toWide(thrown.what(), what);
        } catch (...) {
        }
        VYR::Devices::Sys::Error((L"the host's code threw an exception: " + what).c_str());
    } catch (...) { // no memory to tell it
    }
}

void GsDoor::wait(int32_t level, std::function<void()> action) {
    if (!now.waiting)
        now.waiting = new std::deque<Waiting>;
    now.waiting->push_back({level, std::move(action)});
}

GsHandle::GsHandle(const void* object) {
    if (!object)
        return;
    void*& record = handles()[object];
    if (!record)
        record = new Record{object, 0};
    m_record = static_cast<Record*>(record);
    ++m_record->count;
}

GsHandle::GsHandle(const GsHandle& other) : m_record(other.m_record) {
    if (m_record)
        ++m_record->count;
}

GsHandle::~GsHandle() {
    if (!m_record || --m_record->count > 0)
        return;
    // An ended record has left the map already, and the address may by now belong to a new object
    // with its own record.
    if (m_record->object)
        handles().erase(m_record->object);
    delete m_record;
}

void GsHandle::end(const void* object) {
    if (const auto found = handles().find(object); found != handles().end()) {
        static_cast<Record*>(found->second)->object = nullptr;
        handles().erase(found);
    }
}

GsHostMade::GsHostMade(const void* object) : m_object(object), m_session(now.session), m_level(now.callbacks) {}

bool GsHostMade::isInUse() const {
    // Made at depth 2 of this session, an object is free at depth 2 and in use at 3. One from an
    // earlier session is in use in any callback.
    return GsDoor::isInCallback() && now.callbacks > (m_session == now.session ? m_level : 0);
}
