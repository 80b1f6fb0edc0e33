#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

/// Where the host's code and the system's meet. A GsDoor stands at the begin of whatever the host calls and the system
/// does by more than setting a value; callHost is the way out, to all code of the host. Between them the rule holds
/// that nothing goes away on which a call under way still stands: what the host asks for from within a callback waits
/// until the calls that may use the object have ended, and then happens in the order of asking (GsHostMade::waits).
/// Main thread; on others a door does nothing, and callHost only ends exceptions.
class GsDoor {
public:
    GsDoor();
    ~GsDoor();
    GsDoor(const GsDoor&) = delete;

    /// Calls the host's code. What it throws ends here, and the other answer stands for its own.
    template <class Call, class Answer = std::invoke_result_t<Call>>
    static Answer callHost(Call&& call, std::type_identity_t<Answer> otherwise) {
        const Outside outside;
        try {
            return call();
        } catch (...) {
            tellThrown();
            return otherwise;
        }
    }
    template <class Call>
    static void callHost(Call&& call) {
        const Outside outside;
        try {
            call();
        } catch (...) {
            tellThrown();
        }
    }

    /// Tells the host's listeners in turn. They may take out each other, or themselves.
    template <class Listener, class Tell>
    static void tellAll(const std::vector<Listener*>& listeners, Tell&& tell) {
        if (listeners.empty())
            return;
        for (Listener* listener : std::vector(listeners))
            if (std::find(listeners.begin(), listeners.end(), listener) != listeners.end())
                callHost([&] { tell(*listener); });
    }

    /// Whether the host's code is running that the system has called.
    static bool isInCallback();
    /// Runs when the outermost call of the host ends; at once when there is none.
    static void afterwards(std::function<void()> action);

private:
    friend class GsHostMade;

    class Outside {
    public:
        Outside();
        ~Outside();
        Outside(const Outside&) = delete;

    private:
        bool m_onMainThread;
        bool m_former = false;
    };

    static void wait(int32_t level, std::function<void()> action);
    static void catchUp();
    /// Within a catch: those who wrote what was called read of it on stderr.
    static void tellThrown() noexcept;

    bool m_onMainThread;
    bool m_former = false;
};

/// Names an object that the host makes or deletes when it likes, and can tell that it has gone. Main thread.
class GsHandle {
public:
    GsHandle() = default;
    explicit GsHandle(const void* object);
    GsHandle(const GsHandle& other);
    GsHandle& operator=(GsHandle other) noexcept {
        std::swap(m_record, other.m_record);
        return *this;
    }
    ~GsHandle();

    /// Null when it is gone.
    const void* get() const { return m_record ? m_record->object : nullptr; }
    bool isGone() const { return m_record && !m_record->object; }
    /// To be told by whoever learns of an object's end.
    static void end(const void* object);

private:
    struct Record {
        const void* object;
        int32_t count;
    };
    Record* m_record = nullptr; ///< none for null
};

template <class Object>
class GsHandleTo : public GsHandle {
public:
    GsHandleTo() = default;
    GsHandleTo(Object* object) : GsHandle(object) {}
    Object* get() const { return static_cast<Object*>(const_cast<void*>(GsHandle::get())); }
};

/// Base of what the host makes and deletes: devices, views and models. Its handles end as the last thing it does, for
/// the host may be called, and ask something of it, while it goes.
class GsHostMade {
public:
    /// Names itself as handles do.
    explicit GsHostMade(const void* object);
    GsHostMade(const GsHostMade&) = delete;

    /// Whether the host asks from within a callback while something under way may stand on the object. What the same
    /// callback has made can change and go at once.
    bool isInUse() const;

    /// To be asked at the begin of a call that takes away or moves what walks stand on: true when it has to wait until
    /// nothing uses the object any more. Then the call comes again by itself, unless something that it names has gone.
    template <class Object, class Answer, class... Parameters, class... Arguments>
    bool waits(Object& object, Answer (Object::*call)(Parameters...), const Arguments&... arguments) const {
        if (!isInUse())
            return false;
        GsDoor::wait(m_level, [object = GsHandleTo<Object>(&object), call,
                               held = std::tuple<Held<std::decay_t<Parameters>>...>(arguments...)] {
            std::apply(
                [&](const auto&... argument) {
                    if (!object.isGone() && !(argument.isGone() || ...))
                        (object.get()->*call)(argument.get()...);
                },
                held);
        });
        return true;
    }

protected:
    ~GsHostMade() { GsHandle::end(m_object); }

private:
    template <class Value>
    struct Held {
        Held(const Value& value) : value(value) {}
        bool isGone() const { return false; }
        const Value& get() const { return value; }
        Value value;
    };
    template <class Object>
    struct Held<Object*> : GsHandleTo<Object> {
        using GsHandleTo<Object>::GsHandleTo;
    };

    const void* m_object;
    uint64_t m_session;
    int32_t m_level; ///< how many callbacks were under way when it was made
};
