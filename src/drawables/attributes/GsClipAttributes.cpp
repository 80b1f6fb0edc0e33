#include "drawables/attributes/GsClipAttributes.h"

#include "host/ZxGeEntity3d.h"
#include "scene/state/GsClipPolyLine.h"
#include "scene/state/GsSectioning.h"
#include "view/GsView.h"

#include <utility>

GsClipSet::GsClipSet() = default;
GsClipSet::GsClipSet(GsClipSet&&) noexcept = default;
GsClipSet::~GsClipSet() = default;

GsClipSet::GsClipSet(const GsClipSet& other) : enabled(other.enabled), signature(other.signature) {
    for (const auto& entity : other.entities)
        if (entity)
            entities.emplace_back(entity->copy());
}

GsClipSet& GsClipSet::operator=(GsClipSet other) noexcept {
    enabled = other.enabled;
    signature = other.signature;
    std::swap(entities, other.entities);
    return *this;
}

void GsClipSet::clear() {
    entities.clear();
    enabled = true;
    signature = 0;
}

GsPushClip::GsPushClip(std::unique_ptr<GsSectioning> sectioning) : m_sectioning(std::move(sectioning)) {}
GsPushClip::~GsPushClip() = default;

void GsPushClip::draw(GsView& view) {
    auto& sets = view.walk().clipSets;
    sets.push_back(sets.empty() ? GsClipSet() : GsClipSet(sets.back()));
    if (m_sectioning)
        appendBoundaryEntities(*m_sectioning, view, sets.back());
}

void GsPopClip::draw(GsView& view) {
    if (auto& sets = view.walk().clipSets; !sets.empty())
        sets.pop_back();
}
