#pragma once

#include "common/GsColorValue.h"
#include "scene/GsDrawable.h"
#include "scene/GsVisitor.h"

#include <cstdint>
#include <variant>
#include <vector>

class GsVisualStyleProps;

/// A few properties of a visual style that an object overrides, each with a value of its own or with one worked out
/// from the style in force. Drawn, they change the style of what follows. Filled before it is shared; main thread.
class GsPartialVisualStyle : public GsDrawable {
public:
    enum Kind : uint32_t {
        kFacetEdgeStyle = 0,
        kJitterAmount = 1,
        kProp14Bit1 = 2,
        kProp18Value = 3,
        kProp14Bit8 = 4,
        kProp15SecondColor = 5,
        kProp26Value = 6,
        kWiggleAmount = 7,
    };
    /// Of the property's own type.
    using Value = std::variant<uint32_t, bool, uint16_t, GsColorValue, double>;
    using Combine = Value (*)(const Value& own, const Value& current);

    /// Sets a property, with a function: to what it makes of the value and the style's present one.
    void setProperty(Kind kind, const Value& value, Combine combine = nullptr);
    void setDoubleProperty(double value) { setProperty(kProp26Value, value); }
    void applyTo(GsVisualStyleProps& style) const;

    void draw(GsViewState& view) override;
    void addTransformedBounds(GsBounds&, MatrixStack&) const override {}
    void addBounds(GsBounds&) const override {}
    uint32_t drawableType() const noexcept override { return GsDrawableType::PartialVisualStyle; }
    std::string className() const override { return "GsPartialVisualStyle"; }
    void accept(GsVisitor& visitor) override { visitor.visitPartialVisualStyle(*this); }
    /// Two without any property are different all the same.
    bool isEqual(const GsDrawable* other) const override;

private:
    struct Node {
        Kind kind;
        Value value;
        Combine combine;
        bool operator==(const Node& other) const;
    };
    std::vector<Node> m_nodes; ///< by kind, the highest first
};
