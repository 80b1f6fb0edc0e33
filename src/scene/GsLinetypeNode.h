#pragma once

#include "scene/GsAttributeNode.h"

#include <string>

/// The node of a linetype record: drawn, it becomes the linetype in force, or what "by layer" and "by block" stand for.
/// Main thread.
class GsLinetypeNode final : public GsAttributeNode {
public:
    enum Flag : uint16_t { kByLayer = 0x1, kByBlock = 0x2, kContinuous = 0x4, kScaledToFit = 0x8, kComplex = 0x20 };

    using GsAttributeNode::GsAttributeNode;

    uint32_t drawableType() const noexcept override { return GsDrawableType::LinetypeNode; }
    std::string className() const override { return "GsLinetypeNode"; }
    void accept(GsVisitor& visitor) override;
    uint32_t attributeKind() const override { return kLinetypeNode; }
    /// The body stands with the regeneration.
    bool regenerate(GsViewState& view) override;
    void invalidateSelf(uint32_t mode) override;

    const std::wstring& name() const { return m_name; }
    uint16_t linetypeFlags() const { return m_linetypeFlags; }
    /// Differs for linetypes whose dashes differ.
    uint64_t dashesKey() const { return m_dashesKey; }
    /// How many points its shapes have for each unit of a line.
    double shapePoints() const { return m_shapePoints; }
    /// How often linetypes have changed. What the host's engine cut along a line holds until then: it may have used
    /// any.
    static uint64_t changes() { return s_changes; }
    /// Of all dashes in the place that is being drawn: what the entity, the drawing and the sheet make of them.
    static float scaleInForce(GsViewState& view);
    bool isComplex() const { return (m_linetypeFlags & kComplex) != 0; }

protected:
    void applyToView(GsViewState& view) override;

private:
    static inline uint64_t s_changes = 0;

    std::wstring m_name;
    uint64_t m_dashesKey = 0;
    double m_shapePoints = 0;
    uint16_t m_linetypeFlags = 0;
};
