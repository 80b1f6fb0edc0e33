#pragma once

#include <atomic>
#include <memory>
#include <utility>

/// How long a slot's object lives: until the last kernel goes, or as long as the process.
enum class GsSlotLife { Kernel, Process };

/// The untyped part of GsSlot.
class GsSlotBase {
public:
    /// Empties all slots that live as long as the kernel, the last filled first. Main thread, while no worker runs.
    static void clearAll();

protected:
    using Delete = void (*)(void*);

    constexpr explicit GsSlotBase(GsSlotLife life) : m_life(life) {}
    void* exchange(void* object);

    std::atomic<void*> m_object{nullptr};
    std::atomic<Delete> m_delete{nullptr};

private:
    const GsSlotLife m_life;
    bool m_listed = false;
    GsSlotBase* m_next = nullptr;
};

/// Owner of one system-wide object that its room declares beside the class, so that nobody else needs to know it:
/// `inline constinit GsSlot<GsThing> theThing{GsSlotLife::Kernel};`. Any thread reads; a replaced object is deleted.
template <typename T>
class GsSlot : private GsSlotBase {
public:
    constexpr explicit GsSlot(GsSlotLife life = GsSlotLife::Kernel) : GsSlotBase(life) {}

    T* get() const { return static_cast<T*>(m_object.load()); }
    T* operator->() const { return get(); }
    explicit operator bool() const { return get() != nullptr; }

    void reset(std::unique_ptr<T> object = nullptr) {
        m_delete = [](void* old) { delete static_cast<T*>(old); };
        delete static_cast<T*>(exchange(object.release()));
    }
    std::unique_ptr<T> take() { return std::unique_ptr<T>(static_cast<T*>(exchange(nullptr))); }
    /// Makes the object on first use. Several threads may make one; all get the first.
    template <typename... Arguments>
    T& ensure(Arguments&&... arguments) {
        if (T* object = get())
            return *object;
        auto made = std::make_unique<T>(std::forward<Arguments>(arguments)...);
        m_delete = [](void* old) { delete static_cast<T*>(old); };
        void* present = nullptr;
        if (!m_object.compare_exchange_strong(present, made.get()))
            return *static_cast<T*>(present);
        exchange(made.get());
        return *made.release();
    }
};
