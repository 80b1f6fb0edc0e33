#pragma once

#include "capture/QorSubEntityTraits.h"
#include "host/ZxDbObjectId.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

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
    /// In between, layers are looked at without being recorded. Then all is as it was.
    virtual void beginLayers() = 0;
    virtual void endLayers() = 0;
};

/// The one for entities that draw through a view's draw adapters.
class GsShellInfoProviderLegacy final : public GsShellInfoProviderBase {
public:
    explicit GsShellInfoProviderLegacy(QorSubEntityTraitsBase& traits) : m_traits(traits) {}
    ZxDbObjectId layer() const override;
    void setLayer(ZxDbObjectId layer) override;
    bool layerFlag() const override;
    void beginLayers() override;
    void endLayers() override;

private:
    /// Of the traits before any layer was looked at.
    struct Former {
        explicit Former(QorSubEntityTraitsBase& traits)
            : values(traits.ownValues()), wasRecording(traits.recording), state(traits.view().traits()) {}
        const QorSubEntityTraitsBase::OwnValues values;
        const bool wasRecording;
        const TraitsRecordScope state;
    };

    QorSubEntityTraitsBase& m_traits;
    std::optional<Former> m_former;
};

/// Layers of single faces or edges are looked at without being recorded, and the entity's own layer comes back at the
/// end.
class LayerScope {
public:
    LayerScope(GsShellInfoProviderBase* provider, const ZxDbObjectId* layers)
        : m_provider(provider && layers ? provider : nullptr), m_layers(layers) {
        if (!m_provider)
            return;
        m_current = m_provider->layer();
        m_provider->beginLayers();
    }
    ~LayerScope() {
        if (m_provider)
            m_provider->endLayers();
    }
    LayerScope(const LayerScope&) = delete;

    /// Answers whether the layer changed.
    bool enter(size_t entry) {
        if (!m_provider || m_layers[entry] == m_current)
            return false;
        m_current = m_layers[entry];
        m_provider->setLayer(m_current);
        return true;
    }
    bool layerFlag() const { return m_provider && m_provider->layerFlag(); }

private:
    GsShellInfoProviderBase* m_provider;
    const ZxDbObjectId* m_layers;
    ZxDbObjectId m_current;
};
