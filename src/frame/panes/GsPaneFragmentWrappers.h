#pragma once

#include "frame/panes/GsFragmentWrapper.h"

/// Around the wrapper of a graph: adds the values that depend on the pane, not on the graph. Draw thread.
class GsPaneFragmentWrapper : public IGsFragmentWrapper {
public:
    explicit GsPaneFragmentWrapper(std::unique_ptr<IGsFragmentWrapper> inner) : m_inner(std::move(inner)) {}
    bool setupParameters(GsPaneContext& context) override;
    bool afterRender(GsPaneContext& context) override;
    VYR::Devices::AFragment* fragment() const override { return active().fragment(); }

protected:
    virtual bool applyToPane(GsPaneContext& context) = 0;
    virtual IGsFragmentWrapper& active() const { return *m_inner; }
    void setAgents(const wchar_t* chain);

    const std::unique_ptr<IGsFragmentWrapper> m_inner;

private:
    const wchar_t* m_agents = nullptr; ///< what the fragment was given last
};

/// The main world is drawn by the primary graph, with the view's background; what comes over it by the secondary one.
class GsMainPaneFragmentWrapper : public GsPaneFragmentWrapper {
public:
    /// The secondary may be null.
    GsMainPaneFragmentWrapper(std::unique_ptr<IGsFragmentWrapper> primary,
                              std::unique_ptr<IGsFragmentWrapper> secondary)
        : GsPaneFragmentWrapper(std::move(primary)), m_secondary(std::move(secondary)) {}
    void usePrimaryGraph(bool primary) override { m_usePrimary = primary; }

private:
    bool applyToPane(GsPaneContext& context) override;
    IGsFragmentWrapper& active() const override { return !m_usePrimary && m_secondary ? *m_secondary : *m_inner; }

    const std::unique_ptr<IGsFragmentWrapper> m_secondary;
    bool m_usePrimary = true;
};

class GsSpritePaneFragmentWrapper : public GsPaneFragmentWrapper {
    using GsPaneFragmentWrapper::GsPaneFragmentWrapper;
    bool applyToPane(GsPaneContext& context) override;
};
class GsHighlightPaneFragmentWrapper : public GsPaneFragmentWrapper {
    using GsPaneFragmentWrapper::GsPaneFragmentWrapper;
    bool applyToPane(GsPaneContext& context) override;
};
class GsRolloverPaneFragmentWrapper : public GsPaneFragmentWrapper {
    using GsPaneFragmentWrapper::GsPaneFragmentWrapper;
    bool applyToPane(GsPaneContext& context) override;
};
class GsLegacyHighlightPaneFragmentWrapper : public GsPaneFragmentWrapper {
    using GsPaneFragmentWrapper::GsPaneFragmentWrapper;
    bool applyToPane(GsPaneContext& context) override;
};
class GsDirectPaneFragmentWrapper : public GsPaneFragmentWrapper {
    using GsPaneFragmentWrapper::GsPaneFragmentWrapper;
    bool applyToPane(GsPaneContext& context) override;
};
class GsSymbolsPaneFragmentWrapper : public GsPaneFragmentWrapper {
    using GsPaneFragmentWrapper::GsPaneFragmentWrapper;
    bool applyToPane(GsPaneContext& context) override;
    bool m_hides = false; ///< what lies behind the scene
};
class GsContrastPaneFragmentWrapper : public GsPaneFragmentWrapper {
    using GsPaneFragmentWrapper::GsPaneFragmentWrapper;
    bool applyToPane(GsPaneContext& context) override;
};
