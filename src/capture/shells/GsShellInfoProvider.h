#pragma once

#include "host/ZxDbObjectId.h"

class QorSubEntityTraitsBase;

/// What the conversion of a shell asks the traits of the entity that draws it: faces may lie on layers of their own,
/// and "by layer" then means those. Lives on the stack for one conversion.
class GsShellInfoProviderBase {
public:
    virtual ~GsShellInfoProviderBase() = default;
    virtual ZxDbObjectId layer() const = 0;
    /// The by-layer attributes follow at once.
    virtual void setLayer(ZxDbObjectId layer) = 0;
    /// Whether the layer gives its attributes to what lies on it.
    virtual bool layerFlag() const = 0;
    /// Whether changes are recorded; off during a conversion.
    virtual bool isRecording() const = 0;
    virtual void setRecording(bool on) = 0;
};

/// The one for entities that draw through a view's draw adapters.
class GsShellInfoProviderLegacy final : public GsShellInfoProviderBase {
public:
    explicit GsShellInfoProviderLegacy(QorSubEntityTraitsBase& traits) : m_traits(traits) {}
    ZxDbObjectId layer() const override;
    void setLayer(ZxDbObjectId layer) override;
    bool layerFlag() const override;
    bool isRecording() const override;
    void setRecording(bool on) override;

private:
    QorSubEntityTraitsBase& m_traits;
};
