#include "scene/GsLinetypeNode.h"

#include "common/GsHostQueries.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbDictionary.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "render/objects/UString.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsTraitsStack.h"
#include "worlds/GsRecordKey.h"

#include <algorithm>
#include <vector>

void GsLinetypeNode::accept(GsVisitor& visitor) { visitor.visitLinetypeNode(*this); }

void GsLinetypeNode::invalidateSelf(uint32_t) {
    markInvalid();
    ++s_changes;
    m_name.clear();
}

namespace {
uint64_t dashesKeyOf(const ZxDbLinetypeTableRecord& record) {
    static const VYR::Objects::UString* const kind = VYR::Objects::Intern(L"linetype dashes");
    std::vector<double> dashes;
    for (int dash = 0; dash < record.numDashes(); ++dash)
        dashes.push_back(record.dashLengthAt(dash));
    return reinterpret_cast<uint64_t>(internBinaryKey(kind, dashes.data(), dashes.size() * sizeof(double)));
}
} // namespace

bool GsLinetypeNode::regenerate(GsViewState& view) {
    const GsOpenObjectScope object(*this, view);
    if (!object)
        return false;
    m_linetypeFlags = 0;
    if (const auto* named = dynamic_cast<const ZxDbSymbolTableRecord*>(object.get()))
        named->getName(m_name);
    const auto* record = dynamic_cast<const ZxDbLinetypeTableRecord*>(object.get());
    if (record && record->isScaledToFit())
        m_linetypeFlags |= kScaledToFit;
    m_dashesKey = record ? dashesKeyOf(*record) : 0;
    setValid();

    const ZxDbObjectId id = objectId();
    const ZxDbDatabase* database = id.database();
    if (!database) {
        m_linetypeFlags |= kContinuous;
        return true;
    }
    if (record && hasExtLineStyleDef(*record))
        m_linetypeFlags |= kComplex;
    m_linetypeFlags |= id == database->byLayerLinetype()      ? kByLayer
                       : id == database->byBlockLinetype()    ? kByBlock
                       : id == database->continuousLinetype() ? kContinuous
                                                              : 0;
    return true;
}

void GsLinetypeNode::applyToView(GsViewState& view) {
    GsTraitsStack& traits = view.traits();
    TraitsStateRecord& state = traits.top();
    uint64_t stamp = traits.nodeStamp();
    GsNode* linetype = this;
    // By block and by layer stand for another node, which may itself be by layer.
    const auto isMarked = [&linetype](Flag flag) {
        return linetype && linetype->drawableType() == GsDrawableType::LinetypeNode &&
               (static_cast<GsLinetypeNode*>(linetype)->m_linetypeFlags & flag);
    };
    const auto follow = [&](const GsStamped<GsNode*>& other) {
        linetype = other.value;
        stamp = std::max(stamp, other.stamp);
    };
    if (isMarked(kByBlock))
        follow(state.byBlockLinetypeNode);
    if (isMarked(kByLayer))
        follow(state.byLayerLinetypeNode);
    if (isMarked(kContinuous)) {
        state.objectId = linetype->objectId();
        linetype = nullptr;
    }
    if (state.linetypeNode.value == linetype && (!linetype || linetype->changeStamp() <= state.linetypeNode.stamp))
        return;
    state.linetypeNode = {linetype, std::max(stamp, linetype ? linetype->changeStamp() : 0)};
}
