/*
 * Builds the helper objects that a view owns, and answers which clip signature and which viewport
 * object are in force.
 */
#include "scene/GsViewState.h"

#include "common/GsClipSet.h"
#include "scene/GsChangePacketCollector.h"
#include "scene/GsHighlightInstancePool.h"
#include "scene/GsInstancePool.h"
#include "scene/state/GsTraitsStack.h"
#include "scene/state/GsViewLighting.h"

uint64_t GsViewWalk::clipSignature() const { return clipSets.empty() ? 0 : clipSets.back().signature; }

// The first three parts receive the view while it is still under construction, when virtual calls
// can't reach the derived class yet.
GsViewState::GsViewState()
    : m_traits(std::make_unique<GsTraitsStack>(*this)), m_lighting(std::make_unique<GsViewLighting>(*this)),
      m_packets(std::make_unique<GsChangePacketCollector>(*this)), m_geometryPools(std::make_unique<GsGeometryPools>()),
      m_highlightPools(std::make_unique<GsHighlightInstancePools>()) {}
// Defaulted here, where the types of the owned parts are complete; the header only declares them.
GsViewState::~GsViewState() = default;

ZxDbObjectId GsViewState::viewportObjectId() const {
    const ZxDbObjectId id = viewport().clientInfo.viewportObjectId;
    return id.isNull() ? ZxDbObjectId(m_contextValue) : id;
}
