/// Copy-on-write handle: copies share one implementation until one of them writes.
#pragma once
#include "host/ZxRxCopyOnWriteObject.h"
#include <memory>
#include <mutex>

// What a handle shares. Here clone answers null and copyFrom copies nothing, so an implementation
// with data overrides both: impForWrite calls clone for a new object, then copyFrom to fill it.
class ZxGiParameterImpBase {
public:
    virtual ~ZxGiParameterImpBase() = default;
    virtual ZxRxClass* isA() const { return nullptr; }
    virtual std::unique_ptr<ZxGiParameterImpBase> clone() const { return nullptr; }
    virtual void copyFrom(const ZxGiParameterImpBase*) {}
};

// Recursive: a thread that is already inside may enter again, but has to leave as often as it
// entered.
class ZxCriticalSection {
public:
    void enter() { m_mutex.lock(); }
    void leave() { m_mutex.unlock(); }

private:
    std::recursive_mutex m_mutex;
};

// Adds a lock to any base. With ZxCriticalSection the result can't be copied, since a mutex can't.
template <class Base, class Lock>
class ZxLockable : public Base {
public:
    void lock() const { m_lock.enter(); }
    void unlock() const { m_lock.leave(); }

private:
    // Mutable, so that readers with only const access can lock too.
    mutable Lock m_lock;
};

class ZxGiParameter : public ZxRxCopyOnWriteObject {
    ZXRX_CLASS(ZxGiParameter)
    explicit ZxGiParameter(std::shared_ptr<ZxGiParameterImpBase> imp) : m_imp(std::move(imp)) {}

protected:
    // For reading only: it never clones, so it may point to what other handles share.
    const ZxGiParameterImpBase* imp() const { return m_imp.get(); }
    /// A write while shared takes a clone first.
    ZxGiParameterImpBase* impForWrite();

private:
    std::shared_ptr<ZxGiParameterImpBase> m_imp;
};
