#pragma once

#include "capture/QorSubEntityTraits.h"
#include "drawables/containers/GsAttributeContainer.h"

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

    bool areAll = true; ///< the entity has asked and set nothing else

private:
    std::array<Call, 8> m_calls;
    size_t m_count = 0;
};

/// Traits for a whole entity, which says what it is. As long as it repeats what its neighbour has said, nothing is
/// carried out: what came of the neighbour's calls may serve again. For one entity, main thread.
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
    /// What was carried out.
    const GsEntityCalls& calls() const noexcept { return m_calls; }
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
    /// Carries out what was only counted so far.
    void stopRepeating();
    void endPuttingOff() override;

    const GsEntityCalls* m_neighbour; ///< null once the entity differs
    /// Those of the neighbour's calls that the entity may still repeat.
    const GsEntityCalls::Call* m_next = nullptr;
    const GsEntityCalls::Call* m_end = nullptr;
    GsEntityCalls m_calls; ///< carried out
    GsPtr<GsAttributeContainer> m_attributes;
};
