// How far a ray-traced picture is refined. Setters store, Apply makes the values hold. Draw thread.
#pragma once

#include "render/objects/ARefCounted.h"

namespace VYR::Lumex {

class RenderSettings : public Objects::ARefCounted {
public:
    struct FilterInfo {
        std::uint32_t type = 0;
        float width = 1, height = 1;
        bool operator==(const FilterInfo&) const = default;
    };

    /// 0 is light-weight: light that comes straight from the lights and the surroundings, none from other faces.
    std::uint32_t LightAndMaterialAccuracy() const { return m_set.accuracy; }
    void LightAndMaterialAccuracy(std::uint32_t value) { m_set.accuracy = value; }
    float Precision() const { return m_set.precision; } // stored
    void Precision(float value) { m_set.precision = value; }
    FilterInfo Filter() const { return m_set.filter; } // stored
    void Filter(const FilterInfo& value) { m_set.filter = value; }

    void convergeByLevels(int levels) {
        m_set.levels = levels;
        m_set.seconds = 0;
    }
    void convergeByTime(int seconds) {
        m_set.seconds = seconds;
        m_set.levels = 0;
    }
    /// Bounds the time of a step.
    void desiredFrameRate(float rate) { m_set.frameRate = rate; }
    void Apply() { m_applied = m_set; }

    /// Each level takes more rays than the last one; the fraction is the progress within the level.
    float CurrentRenderLevel() const { return m_level; }
    void CurrentRenderLevel(float level) { m_level = level; }

    struct Values {
        std::uint32_t accuracy = 1;
        float precision = 1;
        FilterInfo filter;
        int levels = 0, seconds = 0;
        float frameRate = 20;
    };
    const Values& applied() const { return m_applied; }

private:
    Values m_set, m_applied;
    float m_level = 0;
};

} // namespace VYR::Lumex
