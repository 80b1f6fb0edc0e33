/*
 * Declares the setters and getters through which a viewport describes itself. Plain values are
 * read back from the node's settings. Object ids are read back from members here, because the
 * settings refer to nodes and not to ids; a new object therefore knows no ids until they are set
 * on it, even if the node has settings from before.
 */
#pragma once

#include "host/ZxGiViewportTraits.h"

class GsAttributeContainer;
class GsViewState;
class GsViewportNode;

/// What a viewport says about itself: it goes into the viewport's node and the view. Lives for one regeneration of the
/// node. Main thread.
class QorViewportTraits final : public ZxGiViewportTraits {
public:
    // Only references are stored, so the view, the container and the node must outlive this
    // object.
    QorViewportTraits(GsViewState& view, GsAttributeContainer& container, GsViewportNode& node)
        : m_view(view), m_container(container), m_node(node) {}
    ZxRxClass* isA() const override;

    void setVisualStyle(ZxDbObjectId id) override;
    ZxDbObjectId visualStyle() const override { return m_visualStyle; }
    /// The viewport's sun.
    void addLight(ZxDbObjectId id) override;
    void setBackground(ZxDbObjectId id) override;
    // Answers the id that was asked for, even if no node could be made for it.
    ZxDbObjectId background() const override { return m_background; }
    bool isDefaultLightingOn() const override;
    void setDefaultLightingOn(bool on) override;
    uint32_t defaultLightingType() const override;
    void setDefaultLightingType(uint32_t type) override;
    void setAmbientLightColor(const ZxCmColor& color) override;
    ZxCmColor ambientLightColor() const override;
    void setBrightness(double brightness) override;
    double brightness() const override;
    void setContrast(double contrast) override;
    double contrast() const override;
    void setRenderEnvironment(ZxDbObjectId id) override;
    // Null when the last id gave no node, unlike the other id getters.
    ZxDbObjectId renderEnvironment() const override { return m_renderEnvironment; }
    void setRenderSettings(ZxDbObjectId id) override;
    ZxDbObjectId renderSettings() const override { return m_renderSettings; }
    /// Only photographic exposure is kept.
    void setToneOperatorParameters(const ZxGiToneOperatorParameters& parameters) override;
    void toneOperatorParameters(ZxGiToneOperatorParameters& parameters) const override;
    void setSceneStyle(ZxDbObjectId id) override;
    ZxDbObjectId sceneStyle() const override { return m_sceneStyle; }

private:
    GsViewState& m_view;
    GsAttributeContainer& m_container;
    GsViewportNode& m_node;
    ZxDbObjectId m_visualStyle, m_background, m_renderEnvironment, m_renderSettings, m_sceneStyle;
};
