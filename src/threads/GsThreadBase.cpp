/*
 * Gives an object a thread of its own, which stays parked until release(), or binds it to the
 * constructing thread, where startThread() does nothing.
 */
#include "threads/GsThreadBase.h"

#include "host/Spanlet.h"

#include <pthread.h>

GsThreadBase::GsThreadBase(const char* name, bool wantOwnThread)
    : m_name(name), m_ownThread(wantOwnThread && Spanlet::global()->config()->threading) {
    if (!m_ownThread)
        m_id = std::this_thread::get_id();
}

GsThreadBase::~GsThreadBase() = default;

void GsThreadBase::startThread() {
    if (!m_ownThread)
        return;
    m_thread = std::thread([this] {
        // Keeps the virtual run() from being called before the derived constructors are done.
        m_released.wait(false);
        m_id = std::this_thread::get_id();
        pthread_setname_np(pthread_self(), m_name.substr(0, 15).c_str()); // for debuggers; the system's limit
        run();
        ended();
    });
}

void GsThreadBase::release() {
    m_released = true;
    m_released.notify_all();
}
