#pragma once

#include "frame/panes/Pane.h"

#include <memory>

namespace VYR::Tessaro {

/// The panes of a view in drawing order with the targets that they share. Composes their pictures and copies the result
/// into the device's target; what didn't change since the last frame is copied instead of drawn. Owned by the pane set;
/// draw thread.
class PaneList {
public:
    PaneList(AVirtualDevice* device, AutoPtr<AFragment> copyFragment);
    PaneList(const PaneList&) = delete;
    ~PaneList();

    /// Panes aren't owned. A pane that is in the list isn't added again.
    void Add(Pane* pane);
    void Remove(Pane* pane);
    const std::vector<Pane*>& Panes() const { return m_panes; }

    /// One frame, as the context describes it.
    void Draw(float fade);

    std::unique_ptr<PaneContext> context;
    ATarget* ColorTarget() const { return m_color.Get(); }
    APlaneSetBase* ClippingPlanes() const { return m_planes.Get(); }
    void ClippingPlanes(APlaneSetBase* planes);

private:
    bool prepareInterpreter();
    bool prepareTargets();
    /// Panes that have to be looked at in this frame go into m_working.
    void collectPanes();
    void drawPanes();
    /// Frames that draw only upper panes hide with the background of an earlier one.
    void keepBackground();
    void copyToFinal(float fade);

    AVirtualDevice* const m_device;
    std::vector<Pane*> m_panes, m_working;
    AutoPtr<ATarget> m_color, m_depth, m_background;
    AutoPtr<APlaneSetBase> m_planes;
    AutoPtr<AFragment> m_copy;
    std::unique_ptr<ScriptInterpreter> m_interpreter;
    VYR::Devices::EFormat m_depthFormat{};
    bool m_composed = false; ///< the colour target holds the picture of all panes
};

} // namespace VYR::Tessaro
