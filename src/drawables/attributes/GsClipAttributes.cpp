#include "drawables/attributes/GsClipAttributes.h"

#include "common/GsClipSet.h"
#include "scene/GsViewState.h"
#include "scene/state/GsClipPolyLine.h"
#include "scene/state/GsSectioning.h"

#include <utility>

GsPushClip::GsPushClip(std::unique_ptr<GsSectioning> sectioning) : m_sectioning(std::move(sectioning)) {}
GsPushClip::~GsPushClip() = default;

void GsPushClip::draw(GsViewState& view) {
    auto& sets = view.walk().clipSets;
    sets.push_back(sets.empty() ? GsClipSet() : GsClipSet(sets.back()));
    if (m_sectioning)
        appendBoundaryEntities(*m_sectioning, view, sets.back());
}

void GsPopClip::draw(GsViewState& view) {
    if (auto& sets = view.walk().clipSets; !sets.empty())
        sets.pop_back();
}
