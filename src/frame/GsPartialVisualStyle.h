#pragma once

#include "drawables/GsDrawable.h"
#include "model/GsVisitor.h"

#include <cstdint>
#include <optional>
#include <vector>

class GsVisualStyleProps;
class ZxGiVariant;

/// A few properties of a visual style that an object or a style overrides. Counted; main thread.
class GsPartialVisualStyle : public GsDrawable {
public:
    void setDoubleProperty(double value) { m_value = value; }

    void draw(GsView&) override {}
    void addTransformedBounds(GsBounds&, MatrixStack&) const override {}
    void addBounds(GsBounds&) const override {}
    uint32_t drawableType() const noexcept override { return GsDrawableType::PartialVisualStyle; }
    std::string className() const override { return "GsPartialVisualStyle"; }
    void accept(GsVisitor& visitor) override { visitor.visitPartialVisualStyle(*this); }
    bool isEqual(const GsDrawable* other) const override {
        return other && other->drawableType() == drawableType() &&
               static_cast<const GsPartialVisualStyle*>(other)->m_value == m_value;
    }

    /// Adds a change of one property of the host's visual style to a list of changes, as attribute drawables carry it.
    static bool setProperty(std::vector<uint8_t>& changes, uint32_t property, uint32_t operation,
                            const ZxGiVariant& value) {
        return false;
    }
    /// Applies such a list.
    static void build(const std::vector<uint8_t>& changes, GsVisualStyleProps& style) {}

private:
    std::optional<double> m_value;
};
