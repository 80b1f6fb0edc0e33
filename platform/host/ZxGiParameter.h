// Copy-on-write handle: copies share one implementation until one of them writes.
#pragma once
#include "host/ZxRxCopyOnWriteObject.h"
#include <memory>
#include <mutex>

class ZxGiParameterImpBase {
public:
    virtual ~ZxGiParameterImpBase() = default;
    virtual ZxRxClass* isA() const { return nullptr; }
    virtual std::unique_ptr<ZxGiParameterImpBase> clone() const { return nullptr; }
    virtual void copyFrom(const ZxGiParameterImpBase*) {}
};

class ZxCriticalSection {
public:
    void enter() { mutex_.lock(); }
    void leave() { mutex_.unlock(); }

private:
    std::recursive_mutex mutex_;
};

template <class Base, class Lock>
class ZxLockable : public Base {
public:
    void lock() const { lock_.enter(); }
    void unlock() const { lock_.leave(); }

private:
    mutable Lock lock_;
};

class ZxGiParameter : public ZxRxCopyOnWriteObject {
    ZXRX_CLASS(ZxGiParameter)
    explicit ZxGiParameter(std::shared_ptr<ZxGiParameterImpBase> imp) : imp_(std::move(imp)) {}

protected:
    const ZxGiParameterImpBase* imp() const { return imp_.get(); }
    // A write while shared takes a clone first.
    ZxGiParameterImpBase* impForWrite();

private:
    std::shared_ptr<ZxGiParameterImpBase> imp_;
};
