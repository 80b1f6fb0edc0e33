#pragma once

#include "drawables/attributes/GsAttributes.h"
#include "host/ZxGePoint3d.h"
#include "older/KV_Matrix.h"

struct ZxGeMatrix3d;

// Attribute drawables that change the model transform of what follows, until the matching GsPopTransform. Those that
// depend on the view work their matrix out anew for every view that draws them. Main thread.

/// Base of the pushes with a matrix.
class GsViewRelatedAttribute : public GsAttribute {
public:
    void addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::ViewRelatedAttribute; }
    void traverse(GsTraversalRequest& request, uint8_t flags) override;

    /// Works the matrix out for the view; false when it doesn't depend on it.
    virtual bool updateForView(GsViewState& view) { return false; }
    /// The transform in force once it is pushed.
    virtual KV_Matrix pushedOnto(GsViewState& view) const;

    const KV_Matrix& matrix() const noexcept { return m_matrix; }

protected:
    KV_Matrix m_matrix;
};

/// A given matrix.
class GsPushTransform final : public GsViewRelatedAttribute {
public:
    explicit GsPushTransform(const ZxGeMatrix3d& matrix);
    explicit GsPushTransform(const KV_Matrix& matrix) { m_matrix = matrix; }

    void draw(GsViewState& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::PushTransform; }
    void accept(GsVisitor& visitor) override { visitor.visitPushTransform(*this); }
    /// Follows its matrix with another one.
    void transformBy(const KV_Matrix& matrix);
};

/// Base of the pushes that stand in the world or on the screen, whatever is around them.
class GsPlacingTransform : public GsViewRelatedAttribute {
public:
    void draw(GsViewState& view) override;
    void traverse(GsTraversalRequest& request, uint8_t flags) override;
    KV_Matrix pushedOnto(GsViewState& view) const override;
};

/// Puts the origin to a place given in the world, the viewport or pixels.
class GsPushPositionTransform : public GsPlacingTransform {
public:
    enum Mode : uint32_t { kWorld = 0, kViewport = 1, kDevice = 2, kPixelsAtTarget = 3, kDeviceAtLastPosition = 4 };

    GsPushPositionTransform(uint32_t mode, const ZxGePoint3d& position) : m_mode(mode), m_position(position) {}

    void draw(GsViewState& view) override;
    void addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::PushPositionTransform; }
    bool updateForView(GsViewState& view) override;

private:
    uint32_t m_mode;
    ZxGePoint3d m_position;
};

/// Scales, also by the size of the viewport or of a pixel.
class GsPushScaleTransform final : public GsViewRelatedAttribute {
public:
    GsPushScaleTransform(uint32_t mode, const ZxGeVector3d& scale) : m_mode(mode), m_scale(scale) {}

    void draw(GsViewState& view) override;
    void addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::PushScaleTransform; }
    bool updateForView(GsViewState& view) override;

private:
    uint32_t m_mode;
    ZxGeVector3d m_scale;
};

/// Turns what follows to the screen.
class GsPushOrientationTransform final : public GsViewRelatedAttribute {
public:
    enum Mode : uint32_t { kFacingEye = 1, kScreenAxes = 2 };

    GsPushOrientationTransform(uint32_t mode, const ZxGeVector3d& vector) : m_mode(mode), m_vector(vector) {}

    void draw(GsViewState& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::PushOrientationTransform; }
    bool updateForView(GsViewState& view) override;
    const ZxGeVector3d& vector() const noexcept { return m_vector; }

private:
    uint32_t m_mode;
    ZxGeVector3d m_vector;
};

/// Coordinates of the eye.
class GsPushModifyEyeTransform final : public GsPlacingTransform {
public:
    void addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::PushModifyEyeTransform; }
    bool updateForView(GsViewState& view) override;
};

/// Coordinates of the world.
class GsPushModifyWorldTransform final : public GsPlacingTransform {
public:
    GsPushModifyWorldTransform() { m_matrix = KV_Matrix::allocate(1); }
    void addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::PushModifyWorldTransform; }
};

/// Coordinates of the device.
class GsPushModifyDcTransform final : public GsPushPositionTransform {
public:
    GsPushModifyDcTransform() : GsPushPositionTransform(kDevice, {0, 0, 0}) {}
    uint32_t drawableType() const noexcept override { return GsDrawableType::PushModifyDcTransform; }
};

/// Back to the transform before the latest push.
class GsPopTransform final : public GsAttribute {
public:
    void draw(GsViewState& view) override;
    void addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const override;
    void traverse(GsTraversalRequest& request, uint8_t flags) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::PopTransform; }
    void accept(GsVisitor& visitor) override { visitor.visitPopTransform(*this); }
};

/// Makes a matrix the attribute state's model transform.
void setBundleTransform(GsViewState& view, const KV_Matrix& matrix, bool viewDependent);
