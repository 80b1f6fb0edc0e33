// Draws the worlds of a view one over the other, until the panes are there.
#include "drawthread/GsDrawDevice.h"
#include "drawthread/GsDrawView.h"
#include "frame/GsPaneSet.h"
#include "kernel/GsAgentChains.h"
#include "render/ADrawContext.h"
#include "render/AVirtualDevice.h"
#include "render/Pipeline.h"
#include "render/TraversalState.h"

using namespace VYR::Graphics;

class GsGraphicsPane : public ARefCounted {};

namespace VYR::Tessaro {
class PaneList {
public:
    explicit PaneList(AVirtualDevice* device) : context(new ADrawContext(device)) {
        pipeline.Agents() = ListOfAgents::FromText(agentChain(GsAgentChain(0), false));
    }
    AutoPtr<ADrawContext> context;
    Pipeline pipeline;
    AutoPtr<APlaneSetBase> planes;
};
} // namespace VYR::Tessaro

GsPaneSet::GsPaneSet(AVirtualDevice* device, GsDrawView& view, bool, bool)
    : m_view(view), m_list(std::make_unique<VYR::Tessaro::PaneList>(device)) {}
// Defaulted here and not in the class, because deleting m_list needs the complete PaneList, which
// only this file defines.
GsPaneSet::~GsPaneSet() = default;

void GsPaneSet::draw(GsDrawView& view, float) {
    AVirtualDevice& device = *m_list->context->VirtualDevice();
    // The last two values of m_region grow by one, as for a region that names its last pixel: 0,
    // 0, 799, 599 becomes 0, 0, 800, 600.
    device.Viewport({m_region[0], m_region[1], m_region[2] + 1, m_region[3] + 1});
    // Set before the loop, so that all worlds are drawn with the same camera. Only the box of
    // world 0 counts; the others don't widen it.
    view.camera().setSceneBox(view.objectManager(0)->world()->WorldBox(0, 0x10000000));
    m_list->context->ClippingPlanes(m_list->planes.Get());
    // The order is the picture: a later type is drawn over the earlier ones. Each world gets a
    // fresh traversal state, so nothing carries over from the one before.
    for (uint32_t type : {0, 1, 2, 3, 12, 13, 14, 15}) {
        const AutoPtr<TraversalState> state = new TraversalState;
        m_list->pipeline.Run(*m_list->context.Get(), view.objectManager(type)->world(), view.camera().renderCamera(),
                             *state.Get());
    }
}

// Nothing to mark as outdated: draw runs through all its worlds at each call.
void GsPaneSet::invalidatePane(uint32_t) {}
void GsPaneSet::invalidateMainPane() {}
VYR::Devices::ATarget* GsPaneSet::colorTarget() const { return m_view.device()->presentableTarget(); }
APlaneSetBase* GsPaneSet::clippingPlanes() const { return m_list->planes.Get(); }
void GsPaneSet::setClippingPlanes(const AutoPtr<APlaneSetBase>& planes) { m_list->planes = planes; }
void GsPaneSet::setStyleIdMap(uint32_t, const std::map<uint8_t, GsVisualStyleEx>&) {}
bool GsPaneSet::isRayTraceEnabled() const { return false; }
void GsPaneSet::setInteractiveRender(bool) {}
void GsPaneSet::spriteTransformChanged() {}
