#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <vector>

/// Pixels of one step, handed from the ray tracer to the host's side: 0xAARRGGBB, top row first.
struct GsLumexMemoryBlock {
    std::vector<uint32_t> pixels;
    bool busy = false;
};

/// One rendered step. Plain value.
struct LumexRenderedResult {
    enum Phase : int32_t { kTime = 3, kLevel = 4, kSetup = 5 };
    int32_t phase = kSetup;
    GsLumexMemoryBlock* block = nullptr; ///< null: no pixels
    int32_t width = 0, height = 0;
    float progress = 0; ///< to 1
    int32_t levelPercent = 0;
    int32_t elapsed = 0; ///< seconds
    int32_t level = 0, pass = 0;
    bool isFinal = false, failed = false, outOfMemory = false;
    int32_t statistics[2] = {0, 0}; ///< faces and pixels
};

/// First in, first out, between two threads.
template <typename T>
class GsTsQueue2 {
public:
    virtual ~GsTsQueue2() = default;
    virtual void push(const T& value) {
        const std::lock_guard lock(m_mutex);
        m_values.push_back(value);
        m_filled.notify_one();
    }
    /// Waits until there is one.
    virtual std::shared_ptr<T> waitAndPop() {
        std::unique_lock lock(m_mutex);
        m_filled.wait(lock, [this] { return !m_values.empty(); });
        return popLocked();
    }
    virtual std::shared_ptr<T> front() const {
        const std::lock_guard lock(m_mutex);
        return m_values.empty() ? nullptr : std::make_shared<T>(m_values.front());
    }
    virtual bool empty() const {
        const std::lock_guard lock(m_mutex);
        return m_values.empty();
    }
    virtual void clear() {
        const std::lock_guard lock(m_mutex);
        m_values.clear();
    }
    virtual size_t size() const {
        const std::lock_guard lock(m_mutex);
        return m_values.size();
    }

protected:
    std::shared_ptr<T> popLocked() {
        if (m_values.empty())
            return nullptr;
        auto value = std::make_shared<T>(std::move(m_values.front()));
        m_values.pop_front();
        return value;
    }
    mutable std::mutex m_mutex;
    std::condition_variable m_filled;
    std::deque<T> m_values;
};

/// Steps of one ray-traced picture. The draw thread fills it and never waits for the reader: of several steps with
/// pixels the older ones go.
class GsTsLumexQueue final : public GsTsQueue2<LumexRenderedResult> {
public:
    void push(const LumexRenderedResult& result) override;
    /// Null once the render has finished and nothing is left.
    std::shared_ptr<LumexRenderedResult> waitAndPop() override;

    /// Null when there is no memory, or none free. `several`: one can be read while another is written.
    GsLumexMemoryBlock* acquireBlock(size_t pixels, bool several);
    void releaseBlock(GsLumexMemoryBlock* block);

    void requestStop();
    bool isStopRequested() const;
    /// The render writes nothing any more; wakes all who wait.
    void finish();
    void waitFinished();

private:
    static constexpr size_t kLimit = 1;
    bool m_stop = false, m_finished = false; ///< under the queue's lock
    std::condition_variable m_end;
    std::mutex m_blocksMutex;
    std::deque<GsLumexMemoryBlock> m_blocks;
};
