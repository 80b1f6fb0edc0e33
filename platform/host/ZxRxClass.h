/// Run-time classes of the host: one stable object a name, owned by the registry and compared by pointer. Any thread.
#pragma once
#include <atomic>
#include <functional>
#include <string>

/// Where the class of a name stands while it is registered; the slot itself never moves or ends.
using ZxRxClassSlot = std::atomic<class ZxRxClass*>;
ZxRxClassSlot& zxrxClassSlot(const wchar_t* name);

class ZxRxClass {
public:
    ZxRxClass(std::wstring name, const ZxRxClassSlot* parent) : m_name(std::move(name)), m_parent(parent) {}
    /// True for itself and every ancestor, false for null.
    bool isDerivedFrom(const ZxRxClass* other) const;
    const std::wstring& name() const { return m_name; }

private:
    std::wstring m_name;
    const ZxRxClassSlot* m_parent;
};

/// Registers a class; null when the name exists. The last four arguments are 0 and null.
ZxRxClass* newZxRxClass(const wchar_t* name, const wchar_t* parentName, int zero, void* constructor,
                        const wchar_t* name2, const wchar_t* name3);
ZxRxClass* zxrxFindZxRxClass(const wchar_t* name);
void zxrxBuildClassHierarchy();
/// Unregisters and frees a class. Tests take an object enabler away with it.
void deleteZxRxClass(ZxRxClass* rxClass);

/// Ends the process with a message. The hook, for tests, is called first and may throw to leave.
[[noreturn]] void zxrx_abort(const wchar_t* message);
void zxrxSetAbortHook(std::function<void(const wchar_t*)> hook);

/// Gives a host class its run-time class, registered under the same name.
#define ZXRX_CLASS(Name)                                                                                               \
public:                                                                                                                \
    static ZxRxClass* desc() {                                                                                         \
        static const ZxRxClassSlot& slot = zxrxClassSlot(L"" #Name);                                                   \
        return slot.load(std::memory_order_acquire);                                                                   \
    }                                                                                                                  \
    ZxRxClass* isA() const override { return desc(); }
