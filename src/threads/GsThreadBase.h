#pragma once

#include <atomic>
#include <string>
#include <thread>

/// One of the system's threads: an operating-system thread of its own when the host's drawing bridge allows it, else
/// bound to the thread that made it.
class GsThreadBase {
public:
    GsThreadBase(const GsThreadBase&) = delete;
    GsThreadBase& operator=(const GsThreadBase&) = delete;
    virtual ~GsThreadBase();
    virtual void run() = 0;

    const std::string& name() const { return m_name; }
    bool hasOwnThread() const { return m_ownThread; }
    /// Whether the caller is on this thread.
    bool isCurrent() const { return m_id.load() == std::this_thread::get_id(); }
    /// Lets the own thread begin; called once the derived object is complete.
    void release();

protected:
    GsThreadBase(const char* name, bool wantOwnThread);
    /// Called by the first constructor that has all that run() needs.
    void startThread();
    /// Called by the own thread after run(), as its last act on this object.
    virtual void ended() {}

    const std::string m_name;
    const bool m_ownThread;
    std::thread m_thread;
    std::atomic<std::thread::id> m_id{};
    std::atomic<bool> m_released{false};
};
