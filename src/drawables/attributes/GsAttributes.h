#pragma once

#include "common/GsColorValue.h"
#include "host/ZxDbObjectId.h"
#include "scene/GsDrawable.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsAttributeBundle.h"

#include <memory>
#include <vector>

class ZxGiVariant;

// Attribute drawables: each carries one value, and its draw sets that value in the attribute state of the view's walk
// for all that is drawn after it. The state goes back when the walk leaves the scene node; pushes and pops of markers
// and the like last beyond that. They never change after construction, so one may sit in many containers;
// GsAttributeCache has the common ones. Drawn on the thread that walks the view.

/// Base of all attribute drawables: no bounds, no render node.
class GsAttribute : public GsDrawable {
public:
    void draw(GsViewState&) override {}
    void addTransformedBounds(GsBounds&, MatrixStack&) const override {}
    void addBounds(GsBounds&) const override {}
    uint32_t drawableType() const noexcept override { return GsDrawableType::Attribute; }
    /// After the type; those without a type of their own are "GsAttribute".
    std::string className() const override;
    void accept(GsVisitor& visitor) override { visitor.visitAttribute(*this); }
};

/// An attribute drawable with a value, a type and the visitor's operation for it.
template <typename T, uint32_t Type, void (GsVisitor::*Visit)(GsDrawable&) = &GsVisitor::visitAttribute>
class GsValueAttribute : public GsAttribute {
public:
    explicit GsValueAttribute(const T& value) : m_value(value) {}

    const T& value() const noexcept { return m_value; }
    uint32_t drawableType() const noexcept override { return Type; }
    void accept(GsVisitor& visitor) override { (visitor.*Visit)(*this); }

protected:
    /// The other's value when it is of the same type, else null.
    const T* valueOf(const GsDrawable* other) const {
        return other && other->drawableType() == Type ? &static_cast<const GsValueAttribute*>(other)->m_value : nullptr;
    }

    T m_value;
};

/// By block and by layer are followed when it is drawn; index 7 becomes the view's foreground colour.
class GsColorAttribute final
    : public GsValueAttribute<GsColorValue, GsDrawableType::ColorAttribute, &GsVisitor::visitColorAttribute> {
public:
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
};

class GsTransparency final
    : public GsValueAttribute<GsTransparencyValue, GsDrawableType::Transparency, &GsVisitor::visitTransparency> {
public:
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
    bool isEqual(const GsDrawable* other) const override;
};

class GsLineWeight final : public GsValueAttribute<int32_t, GsDrawableType::LineWeight, &GsVisitor::visitLineWeight> {
public:
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
    bool isEqual(const GsDrawable* other) const override;
};

class GsLinetypeScale final
    : public GsValueAttribute<float, GsDrawableType::LinetypeScale, &GsVisitor::visitLinetypeScale> {
public:
    explicit GsLinetypeScale(double scale) : GsValueAttribute(float(scale)) {}
    void draw(GsViewState& view) override;
    bool isEqual(const GsDrawable* other) const override;
};

class GsThickness final : public GsValueAttribute<double, GsDrawableType::Thickness, &GsVisitor::visitThickness> {
public:
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
    bool isEqual(const GsDrawable* other) const override;
};

class GsLinePattern final
    : public GsValueAttribute<uint32_t, GsDrawableType::LinePattern, &GsVisitor::visitLinePattern> {
public:
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
    bool isEqual(const GsDrawable* other) const override;
};

/// Whether polygons and the like are filled.
class GsFillType final : public GsValueAttribute<uint32_t, GsDrawableType::Attribute> {
public:
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
};

/// Also switches the collection of an open fill's boundaries on and off.
class GsDrawFlagsAttribute final : public GsValueAttribute<uint32_t, GsDrawableType::DrawFlagsAttribute> {
public:
    enum Flag : uint32_t {
        kFacesAsEdge = 0x8,  ///< faces that stand for a line
        kFacesAsFill = 0x10, ///< faces that fill an area
        kNoLineWeight = 0x20,
        kFillBoundaryOn = 0x100,
        kFillBoundaryOff = 0x200,
    };
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
};

class GsSelectionFlagsAttribute final : public GsValueAttribute<uint32_t, GsDrawableType::SelectionFlagsAttribute> {
public:
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
};

/// Whether the layer of what follows is shown.
class GsLayerFlagsAttribute final : public GsValueAttribute<uint8_t, GsDrawableType::LayerFlagsAttribute> {
public:
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
};

class GsSectionableAttribute final
    : public GsValueAttribute<bool, GsDrawableType::SectionableAttribute, &GsVisitor::visitSectionableAttribute> {
public:
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
};

class GsShadowAttribute final
    : public GsValueAttribute<uint32_t, GsDrawableType::ShadowAttribute, &GsVisitor::visitShadowAttribute> {
public:
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
};

/// Whether the render library cuts lines into dashes. What the host's engine has cut is finished, but only where the
/// same linetype and scale are in force: anywhere else the entity draws once more.
struct GsDashCut {
    GsDashCut(bool byLibrary = true)
        : dashes(byLibrary ? GsAttributeBundle::kByLibrary : GsAttributeBundle::kCutByHost) {}
    explicit GsDashCut(GsAttributeBundle::Dashes dashes) : dashes(dashes) {}
    /// By the host, for what is in force in the view.
    explicit GsDashCut(GsViewState& view);
    bool operator==(const GsDashCut&) const = default;

    GsAttributeBundle::Dashes dashes;
    ZxDbObjectId linetype; ///< null: the cut holds wherever it is shown
    float scale = 1;
    uint64_t changes = 0; ///< of linetypes, so far: the engine may have used any
};
class GsElaborateLinetypeWithVYR final : public GsValueAttribute<GsDashCut, GsDrawableType::ElaborateLinetypeWithVYR> {
public:
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
    bool isEqual(const GsDrawable* other) const override;
};

class GsViewportScale final : public GsValueAttribute<double, GsDrawableType::ViewportScale> {
public:
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
};

class GsLinetypeGeneration final : public GsValueAttribute<bool, GsDrawableType::LinetypeGeneration> {
public:
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
};

class GsClosedLoop final : public GsValueAttribute<bool, GsDrawableType::ClosedLoop> {
public:
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
};

/// Back to the mapper that things drawn by block have.
class GsNullMapper final : public GsAttribute {
public:
    void draw(GsViewState& view) override;
};

/// Back to the material that the entity itself has, after parts of it had others.
class GsEntityMaterial final : public GsAttribute {
public:
    void draw(GsViewState& view) override;
};

/// What follows has a material that the host made for it; null: its own again.
class GsMaterialOverride final : public GsAttribute {
public:
    explicit GsMaterialOverride(GsPtr<GsDrawable> material) : m_material(std::move(material)) {}
    void draw(GsViewState& view) override;

private:
    const GsPtr<GsDrawable> m_material;
};

/// A list of changes to the visual style in force.
class GsVisualStyleAttribute final : public GsAttribute {
public:
    GsVisualStyleAttribute();
    ~GsVisualStyleAttribute() override;

    void draw(GsViewState& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::VisualStyleAttribute; }
    void accept(GsVisitor& visitor) override { visitor.visitVisualStyleAttribute(*this); }
    void reset() override;

    /// Appends a change; false when the value isn't of the property's type. Later changes of a property win.
    bool setProperty(uint32_t property, uint32_t operation, const ZxGiVariant& value);
    void applyTo(GsVisualStyleProps& style, GsVisualStyleEx& effects) const;

private:
    struct Change;
    std::vector<Change> m_changes;
};

/// Where the plot style of what follows comes from.
struct GsPlotStyleSource {
    enum Kind : uint32_t { kByLayer = 0, kByBlock = 1, kByKey = 2, kByColorIndex = 3 };

    uint32_t kind = kByLayer;
    uint64_t key = 0;

    bool operator==(const GsPlotStyleSource&) const = default;
};

/// Draws with a plot style, where the output is plotted with them.
class GsPlotAttribute final : public GsValueAttribute<GsPlotStyleSource, GsDrawableType::PlotAttribute> {
public:
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
    bool isEqual(const GsDrawable* other) const override;
};

/// Turns the lights off, or back to the group that was in force.
class GsLightSwitch final : public GsValueAttribute<bool, GsDrawableType::Attribute> {
public:
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
};

/// Off and on again for the highlighting of what lies under the cursor; may be nested.
class GsRolloverHighlightSwitch final : public GsValueAttribute<bool, GsDrawableType::Attribute> {
public:
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
};

struct GsMarkerOverride {
    uint8_t kind = 0;
    int64_t marker = 0;
};

/// Gives one marker to all that is drawn until the matching pop.
class GsPushOverrideGsMarker final : public GsValueAttribute<GsMarkerOverride, GsDrawableType::PushOverrideGsMarker> {
public:
    using GsValueAttribute::GsValueAttribute;
    void draw(GsViewState& view) override;
};

class GsPopOverrideGsMarker final : public GsAttribute {
public:
    void draw(GsViewState& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::PopOverrideGsMarker; }
};

class GsClearOverrideGsMarker final : public GsAttribute {
public:
    void draw(GsViewState& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::ClearOverrideGsMarker; }
};

/// Fades external references; the view or the drawing bridge says how much.
class GsXRefAttribute final : public GsAttribute {
public:
    void draw(GsViewState& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::XRefAttribute; }
};

// These only carry their value: others look for them by type.

/// What a node needs to know of the linetype that it stands for.
struct GsLinetypeRecord {
    std::wstring name;
    uint16_t flags = 0;     ///< GsLinetypeNode::Flag
    uint64_t dashesKey = 0; ///< differs for linetypes whose dashes differ
    double shapePoints = 0; ///< that its shapes have, for each unit of a line
};
using GsLinetype = GsValueAttribute<GsLinetypeRecord, GsDrawableType::Linetype>;
