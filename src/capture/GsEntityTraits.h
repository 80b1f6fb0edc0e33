#pragma once

#include "capture/QorSubEntityTraits.h"
#include "drawables/containers/GsAttributeContainer.h"

#include <algorithm>
#include <array>

/// The calls by which most entities say what they are.
class GsEntityCalls {
public:
    enum Kind : uint32_t { kLayer, kTrueColor, kLinetype, kLinetypeScale, kLineWeight, kTransparency, kMaterial };
    struct Call {
        Kind kind;
        uint64_t value;
        bool operator==(const Call&) const = default;
    };

    void add(Call call) noexcept { m_calls[m_count++] = call; }
    bool isFull() const noexcept { return m_count == m_calls.size(); }
    const Call* begin() const noexcept { return m_calls.data(); }
    const Call* end() const noexcept { return begin() + m_count; }

    bool operator==(const GsEntityCalls& other) const { return std::ranges::equal(*this, other); }
    size_t hash() const noexcept {
        uint64_t hash = m_count;
        for (const Call& call : *this)
            hash = (hash ^ call.value ^ uint64_t(call.kind) << 56) * 0x9E3779B97F4A7C15u;
        return size_t(hash >> 16);
    }

    bool areAll = true; ///< the entity has asked and set nothing else

private:
    std::array<Call, 8> m_calls;
    size_t m_count = 0;
};

/// Traits for a whole entity, which says what it is. Nothing is carried out until it has said all: what came of the
/// same calls of another entity may serve again. For one entity, main thread.
class GsEntityTraits final : public QorSubEntityTraitsBase {
public:
    /// The neighbour's calls may be null. If not, what came of them is in force already.
    GsEntityTraits(GsViewState& view, const GsEntityCalls* neighbour);
    ZxRxClass* isA() const override;

    void setLayer(ZxDbObjectId id) override { take({GsEntityCalls::kLayer, id.value()}); }
    void setTrueColor(const ZxCmEntityColor& color) override { take({GsEntityCalls::kTrueColor, color.word}); }
    void setLineType(ZxDbObjectId id) override { take({GsEntityCalls::kLinetype, id.value()}); }
    void setLineTypeScale(double scale) override;
    void setLineWeight(int32_t weight) override { take({GsEntityCalls::kLineWeight, uint32_t(weight)}); }
    void setTransparency(const ZxCmTransparency& transparency) override {
        take({GsEntityCalls::kTransparency, transparency.word});
    }
    void setMaterial(ZxDbObjectId id) override { take({GsEntityCalls::kMaterial, id.value()}); }
    GsContainer* targetContainer() const override { return m_attributes.get(); }

    /// The entity has said just what its neighbour said, and none of it was carried out.
    bool repeatsNeighbour() const noexcept { return m_neighbour && m_next == m_end; }
    /// The entity has said all: what still waits is carried out.
    void finish();
    /// All calls, once they aren't those of the neighbour.
    const GsEntityCalls& calls() noexcept {
        stopRepeating();
        return m_calls;
    }
    /// What the calls were recorded into.
    const GsPtr<GsAttributeContainer>& attributes() const noexcept { return m_attributes; }

private:
    void take(GsEntityCalls::Call call) {
        if (m_next != m_end && *m_next == call)
            ++m_next;
        else
            takeOther(call);
    }
    /// Out of the way of the many calls that repeat.
    [[gnu::noinline]] void takeOther(GsEntityCalls::Call call);
    void carryOut(GsEntityCalls::Call call);
    /// Writes down what was only counted so far.
    void stopRepeating() noexcept;
    void carryOutAll();
    void endPuttingOff() override;

    const GsEntityCalls* m_neighbour; ///< null once the entity differs
    const bool m_beganLikeNeighbour;
    /// Those of the neighbour's calls that the entity may still repeat.
    const GsEntityCalls::Call* m_next = nullptr;
    const GsEntityCalls::Call* m_end = nullptr;
    GsEntityCalls m_calls;
    GsPtr<GsAttributeContainer> m_attributes; ///< none until calls are carried out
};
