/*
 * Keeps the stack of attribute records for a view's walk and, beside it, the path of node
 * instances. pushTraitsState opens a record that copies the attributes and notes the rendition's
 * values; popTraitsState writes these back, or drops the rendition if the record owns one. Within
 * a record, startEntity resets some values per entity, and applyTraitsState turns the current
 * attributes into those that by-block content follows. Most values carry a stamp, and
 * changedAttributeGroups compares these with an older one to tell what has changed since.
 */
#include "scene/state/GsTraitsStack.h"

#include "fills/GsFillEdgeLoops.h"
#include "host/ZxArray.h"
#include "host/ZxGiFill.h"
#include "host/ZxGsDrawableLink.h"
#include "scene/GsDeviceState.h"
#include "scene/GsLinetypeNode.h"
#include "scene/GsNode.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"
#include "scene/state/GsMarkerOverrideStack.h"
#include "scene/state/GsViewLighting.h"

using Common = GsAttributeBundle::CommonAttributes;
using Uncommon = GsAttributeBundle::UncommonAttributes;
using ByBlock = GsAttributeBundle::ByBlockAttributes;

GsOpenFill::GsOpenFill() = default;
GsOpenFill::~GsOpenFill() = default;

// Stamps have to match as well as values, so a value renewed in place counts as a change. If
// either state is covered the answer is false, even for a state compared with itself.
bool GsAttributeState::isUnchangedFrom(const GsAttributeState& other) const {
    const auto isKept = [&](auto GsAttributeState::*field) {
        return (this->*field).value == (other.*field).value && (this->*field).stamp == (other.*field).stamp;
    };
    return bundle.sharesAll(other.bundle) && isKept(&GsAttributeState::linetypeNode) &&
           isKept(&GsAttributeState::byBlockLinetypeNode) && isKept(&GsAttributeState::byLayerLinetypeNode) &&
           entityMaterial == other.entityMaterial && !covered && !other.covered && objectId == other.objectId &&
           isKept(&GsAttributeState::linetypeGeneration) && isKept(&GsAttributeState::closedLoop) &&
           byBlockNodeSource == other.byBlockNodeSource;
}

GsTraitsStack::GsTraitsStack(GsViewState& view) : m_view(view) {
    // This bottom record belongs to the walk itself. pop() refuses to remove it, so top() has a
    // record to return.
    m_records.push().bundle = GsAttributeBundle::forWalk();
}
GsTraitsStack::~GsTraitsStack() = default;

void GsTraitsStack::push(const GsRendition& rendition, const GsAttributeState* attributes) {
    // The reference is used after the push below, so m_records must not move its records when it
    // grows.
    const TraitsStateRecord& below = top();
    TraitsStateRecord& record = m_records.push();
    // Only the attribute part can come from the caller. The drawable, its mode, attachAtOnce and
    // the instance map carry on from the record below in either case.
    static_cast<GsAttributeState&>(record) = attributes ? *attributes : below;
    record.currentDrawable = below.currentDrawable;
    record.currentDrawableMode = below.currentDrawableMode;
    record.attachAtOnce = below.attachAtOnce;
    record.instanceMap = below.instanceMap;
    const GsRendition::MiscData& misc = rendition.misc();
    record.rendition.pairA = misc.valuePairA;
    record.rendition.pairB = misc.valuePairB;
    record.rendition.shader = rendition.shader();
    record.rendition.version = misc.version;
    record.rendition.ownsRendition = false;
}

// Returns whether the caller has to drop the current rendition. A record that owns its rendition
// is not flushed, because all of that rendition goes; otherwise the saved values are written back
// while the record still exists.
bool GsTraitsStack::pop(GsRendition& rendition) {
    if (m_records.size() < 2)
        return false;
    const bool ownsRendition = top().rendition.ownsRendition;
    if (!ownsRendition)
        flush(top(), rendition);
    m_records.pop();
    return ownsRendition;
}

void GsTraitsStack::flush(const TraitsStateRecord& record, GsRendition& rendition) {
    const TraitsStateRecord::Saved& saved = record.rendition;
    // An equal version means that nothing was written since the push. Restoring does not bring the
    // old version back: saved at 5, changed to 6, a restored pair makes it 7 or more. An outer
    // record saved at 5 then runs the setters too, and these skip values that are equal.
    if (rendition.misc().version == saved.version)
        return;
    rendition.setValuePairA(saved.pairA);
    rendition.setValuePairB(saved.pairB);
    rendition.setShader(saved.shader);
}

uint64_t GsTraitsStack::nodeStamp() const {
    const GsDrawable* drawable = top().currentDrawable;
    // The 0 for anything but a node never wins in a std::max with another stamp.
    return drawable && drawable->isKindOf(GsDrawableType::Node) ? static_cast<const GsNode*>(drawable)->changeStamp()
                                                                : 0;
}

void GsTraitsStack::startEntity(uint64_t stamp) {
    bundle().setUncommon(&Uncommon::fillType, 1, stamp);
    bundle().setCommon(&Common::thickness, 0.0, stamp);
    bundle().setCommon(&Common::elaborateLinetype, GsAttributeBundle::kByLibrary, stamp);
    // Only a flag that is set gets the new stamp. Stamping an unset one would report kLinetype as
    // changed for each entity.
    for (GsStamped<bool>* isSet : {&top().linetypeGeneration, &top().closedLoop})
        if (isSet->value)
            *isSet = {false, stamp};
}

// Makes the attributes in force now the by-block values for the content inside. A part of the
// bundle is opened for writing only where something differs, so that parts can stay shared, which
// isUnchangedFrom tests.
void GsTraitsStack::applyTraitsState() {
    GsAttributeBundle& bundle = this->bundle();
    const uint64_t stamp = nodeStamp();
    const auto setByBlock = [&](auto ByBlock::*field, auto* value) {
        if (bundle.byBlock().*field != value)
            bundle.writableByBlock().*field = value;
    };
    /// Copies a value unless it is there already and new enough; its stamp never goes back.
    const auto follow = [&](const auto& source, const auto& target, auto write) {
        // Source stamp 5 and node stamp 8 make 8 the newest. A target at 3 is then written with 8,
        // while a target at 9 with a different value gets the new value and keeps 9.
        const uint64_t newest = std::max(source.stamp, stamp);
        if (!(target == source) || target.stamp < newest)
            write(std::max(newest, target.stamp));
    };
    const auto followCommon = [&](auto Common::*source, auto Common::*target) {
        follow(bundle.common().*source, bundle.common().*target, [&](uint64_t newest) {
            // Copied out before editCommon() opens the part for writing, so the value does not
            // depend on what that does to the part it was read from.
            const auto value = (bundle.common().*source).value;
            bundle.editCommon().*target = {value, newest};
        });
    };

    // Without a current material, the by-block material from further out stays in force.
    if (bundle.common().material.value)
        follow(bundle.common().material, bundle.byBlock().byBlockMaterial, [&](uint64_t newest) {
            bundle.writableByBlock().byBlockMaterial = {bundle.common().material.value, newest};
        });
    setByBlock(&ByBlock::mapper, bundle.uncommon().mapper);
    uint32_t dimming = bundle.common().dimming;
    if (dimming & GsAttributeBundle::kNotDimmed)
        dimming |= GsAttributeBundle::kInsideNotDimmed;
    // A state of exactly kDimmed is cleared for the content inside; the same bit together with
    // others is kept.
    bundle.setCommon(&Common::dimming, dimming == GsAttributeBundle::kDimmed ? 0 : dimming);
    setByBlock(&ByBlock::byBlockNode, top().byBlockNodeSource);
    copyVisualStyleToByBlock();

    followCommon(&Common::color, &Common::byBlockColor);
    // Rebuilt from the weight alone, so nothing else in the line weight value is handed on by
    // block.
    const GsStamped<GsLineWeightValue> weight{{bundle.common().lineWeight.value.weight},
                                              bundle.common().lineWeight.stamp};
    follow(weight, bundle.common().byBlockLineWeight, [&](uint64_t newest) {
        bundle.editCommon().byBlockLineWeight = {weight.value, newest};
    });
    follow(top().linetypeNode, top().byBlockLinetypeNode, [&](uint64_t newest) {
        top().byBlockLinetypeNode = {top().linetypeNode.value, newest};
    });
    const auto& uncommon = bundle.uncommon();
    // The same rule as in follow, but compared with isEqual and copied with assign; here too the
    // stamp never goes back.
    const uint64_t styleStamp = std::max(uncommon.attributeStyle.stamp, stamp);
    if (!uncommon.appliedStyle.value.isEqual(uncommon.attributeStyle.value) ||
        uncommon.appliedStyle.stamp < styleStamp) {
        Uncommon& writable = bundle.uncommonAttributesForWrite();
        writable.appliedStyle.value.assign(writable.attributeStyle.value);
        writable.appliedStyle.stamp = std::max(writable.appliedStyle.stamp, styleStamp);
    }
    followCommon(&Common::transparency, &Common::byBlockTransparency);
    followCommon(&Common::plotStyle, &Common::byBlockPlotStyle);
}

// Starts the instance path anew and forgets a waiting child. With a given last child, the root's
// entry begins as if one child, at index 0, had been visited, so the next is placed behind it.
// Without a root the path stays empty, and pushing or popping children does nothing.
void GsTraitsStack::beginInstanceStack(GsNodeInstance* root, GsDrawable* key, GsNodeInstance* after) {
    m_newChild = nullptr;
    m_instances.clear();
    if (root && after)
        m_instances.push_back({root, key, 1, 0, after});
    else if (root)
        m_instances.push_back({root, key});
}

void GsTraitsStack::pushNode(GsNode& node) {
    const GsNodeInstance* above = currentInstance();
    // The node is placed at once if it has instances already, if an instance map is in use, or if
    // the current instance is missing or has no parent. Otherwise it only waits in m_newChild and
    // gets no entry yet.
    if (!above || !above->parent() || node.hasInstances() || top().instanceMap) {
        pushChildInstance(&node);
        return;
    }
    m_newChild = &node;
    m_isNewChildLeftOut = false;
}

// The waiting node is cleared before the push runs, so it can't be placed twice.
void GsTraitsStack::placeNewChild() { pushChildInstance(std::exchange(m_newChild, nullptr)); }

GsNodeInstance* GsTraitsStack::pushChildInstance(GsDrawable* key) {
    if (instances().empty())
        return nullptr;
    GsInstanceStackEntry& entry = m_instances.back();
    entry.checkHint();
    // An entry that popChildInstance saved under this key is taken up again with its visited count
    // and last child. The parent's own count does not advance in that case.
    if (const GsInstanceMap* map = top().instanceMap)
        if (const auto saved = map->entries.find(key); saved != map->entries.end()) {
            m_instances.push_back(GsInstanceStackEntry(saved->second));
            return m_instances.back().instance;
        }
    GsNode* node = key && key->isKindOf(GsDrawableType::Node) ? static_cast<GsNode*>(key) : nullptr;
    // A key that is no node still takes a place among the children, with a null node.
    GsNodeInstance* child = entry.instance->childAt(node, entry.visited, entry.lastChild);
    // The first child leaves lastIndex 0 and visited 1, the second lastIndex 1 and visited 2. This
    // has to precede the push_back, which may move the entry referred to.
    entry.lastIndex = entry.visited++;
    entry.lastChild = child;
    m_instances.push_back({child, key});
    return child;
}

void GsTraitsStack::popChildInstance() {
    // A new child that was left out never got an entry. Only the waiting pointer is cleared, as
    // popping would remove the parent's entry.
    if (m_isNewChildLeftOut && std::exchange(m_newChild, nullptr))
        return;
    if (instances().empty())
        return;
    GsInstanceStackEntry entry = m_instances.back();
    entry.checkHint();
    // Passes on how many children this walk visited and the last of them, so that those left from
    // an earlier walk can go. The entry is saved in the map only after that.
    entry.instance->truncateChildren(entry.visited, entry.lastChild);
    if (GsInstanceMap* map = top().instanceMap)
        map->entries.insert_or_assign(entry.key, entry);
    m_instances.pop_back();
}

// Gives the child its place and advances the parent's count without walking into it. The entry
// comes off without popChildInstance, which would cut the child's own children down to none
// visited.
void GsTraitsStack::keepChildInstance(GsDrawable* key) {
    if (pushChildInstance(key))
        m_instances.pop_back();
}

void GsTraitsStack::saveTransform() {
    const auto& part = bundle().lessCommon();
    m_savedTransforms.push_back({part.transform, part.transformStamp, part.transformMode});
}

void GsTraitsStack::restoreTransform() {
    if (m_savedTransforms.empty())
        return;
    // Copied because pop_back destroys the element. A call without a saved transform does nothing.
    const SavedTransform saved = m_savedTransforms.back();
    m_savedTransforms.pop_back();
    bundle().restoreSavedTransform(saved.matrix, saved.stamp);
    bundle().setLessCommon(&GsAttributeBundle::LessCommonAttributes::transformMode, saved.mode);
}

void GsTraitsStack::setOpenFill(const ZxGiFill* fill) {
    // The former fill goes first, so passing null simply closes it.
    m_fill.reset();
    if (!fill)
        return;
    m_fill = std::make_unique<GsOpenFill>();
    // The fill is a clone and does not depend on the caller's object; release() hands its
    // ownership over to reset().
    m_fill->fill.reset(static_cast<ZxGiFill*>(fill->clone().release()));
    m_fill->loops = new GsFillEdgeLoops();
}

GsMarkerOverrideStack& GsTraitsStack::ensureMarkerOverrides() {
    if (!m_markers)
        m_markers = new GsMarkerOverrideStack();
    return *m_markers;
}

GsPtr<GsMarkerOverrideStack> GsTraitsStack::saveMarkerOverrides() const {
    // A size of 1 means only the bottom entry, which needs no saving. Otherwise a copy is
    // returned, so later pushes and pops don't reach the saved entries.
    return m_markers && m_markers->size() > 1 ? GsPtr<GsMarkerOverrideStack>(new GsMarkerOverrideStack(*m_markers))
                                              : nullptr;
}

void GsTraitsStack::restoreMarkerOverrides(GsPtr<GsMarkerOverrideStack> saved) {
    // A null argument drops the present stack; ensureMarkerOverrides makes a new one when it is
    // needed.
    if (saved || m_markers)
        m_markers = std::move(saved);
}

void GsTraitsStack::copyVisualStyleToByBlock() {
    GsDrawable* style = bundle().common().visualStyleNode.value;
    // Without a current style, the by-block style from further out remains.
    if (style && style != bundle().byBlock().byBlockVisualStyle)
        bundle().writableByBlock().byBlockVisualStyle = style;
}

void GsTraitsStack::applyVisualStyle(const GsVisualStyleProps& style, uint64_t stamp) {
    Uncommon& uncommon = bundle().uncommonAttributesForWrite();
    // A style in force that has viewSwitch5 set is not replaced by one applied inside it.
    if (uncommon.attributeStyle.value.misc().viewSwitch5)
        return;
    // Where the style around it has changed, content was drawn without this one, or in that of its model.
    updateVisualStyleSlot(uncommon.attributeStyle, style,
                          std::max({stamp, nodeStamp(), uncommon.attributeStyle.stamp}));
}

void GsTraitsStack::setCurrentLayer(ZxDbObjectId layer) {
    bundle().setCommon(&Common::layerId, layer.value());
    // Builds on the state in force: an excluded layer swaps the shown bits for kHidden, but one
    // that is not excluded does not clear a kHidden that is there already.
    uint32_t state = bundle().common().layerState.value | GsAttributeBundle::kHeld;
    if (m_view.isLayerExcluded(layer))
        state =
            (state & ~uint32_t(GsAttributeBundle::kShown | GsAttributeBundle::kShown2)) | GsAttributeBundle::kHidden;
    // The larger stamp is taken so that going back to a layer with an older exclusion stamp
    // doesn't make the state look older.
    bundle().setCommon(&Common::layerState, state,
                       std::max(bundle().common().layerState.stamp, m_view.layerExclusionStamp(layer)));
}

// Returns those groups of the mask in which at least one stamp is newer than the given one; an
// equal stamp counts as unchanged. With stamp 10, a line weight at 12 reports kLineWeight, while a
// view at 10 does not report kView.
uint32_t GsTraitsStack::changedAttributeGroups(uint32_t mask, uint64_t stamp) const {
    const Common& common = bundle().common();
    const Uncommon& uncommon = bundle().uncommon();
    const GsSceneModel* model = m_view.walk().model;
    uint32_t changed = 0;
    const auto test = [&](uint32_t group, auto... stamps) {
        if ((mask & group) && ((stamps > stamp) || ...))
            changed |= group;
    };
    // For a colour by layer on a set layer, the stamp of the layer's colour is tested in place of
    // the entity's own.
    const bool isByLayer = common.colorByLayer.value && common.layerId != 0;
    test(kColor, isByLayer ? common.colorByLayer.stamp : common.color.stamp, common.transparency.stamp);
    test(kResolvedColor, common.color.stamp, common.byLayerColor.stamp, common.byBlockColor.stamp);
    test(kViewColors, m_view.frameColors().backgroundStamp);
    test(kFading, common.layerFade.stamp, common.referenceFade.stamp);
    test(kLayerState, common.layerState.stamp, common.selectionFlags.stamp);
    test(kVisualStyle, uncommon.style().stamp, uncommon.extendedStyle().stamp, m_view.visualStyleStamp());
    test(kView, m_view.parameters().stamp());
    // A material node can change without the attribute being set again, so its change stamp
    // counts, and so does that of the textures. The 0 for another kind is never newer.
    if ((mask & kMaterial) && common.material.value) {
        const bool isNode = common.material.value->isKindOf(GsDrawableType::Node);
        test(kMaterial, isNode ? static_cast<const GsNode*>(common.material.value)->changeStamp() : 0,
             common.material.stamp, m_view.walk().texturesStamp);
    } else {
        test(kMaterial, common.material.stamp);
    }
    test(kLights, uncommon.lightSwitch.stamp);
    test(kBrightness, m_view.lightManager().brightnessStamp());
    test(kLineWeight, common.lineWeight.stamp, m_view.deviceSettings().lineWeightDisplay.stamp,
         m_view.deviceSettings().pixelLineWeightScale.stamp);
    test(kLinetype, top().linetypeNode.stamp, top().linetypeGeneration.stamp, top().closedLoop.stamp,
         common.elaborateLinetype.stamp, uncommon.linePattern.stamp);
    test(kLinetypeScale, common.linetypeScale.stamp, m_view.deviceSettings().sheetScale.stamp);
    test(kSurface, common.shadowMode.stamp, uncommon.rasterizerMode.stamp);
    test(kTransform, bundle().lessCommon().transformStamp);
    // These add to groups that may have been tested above; without a model they are skipped.
    if (model) {
        test(kLinetype, model->invalidationStamp());
        test(kLinetypeScale, model->refreshScaleStamp());
        test(kModel, model->viewSwitchStamp());
    }
    if (const GsDeviceState* device = m_view.deviceState())
        test(kDeviceSettings, device->fontKerning().stamp);
    return changed;
}

namespace {

/// The nodes that the walk has gone through; a highlight node stands for what it highlights.
std::vector<GsNode*> nodesOf(const GsLastingStack<TraitsStateRecord>& records) {
    std::vector<GsNode*> nodes;
    for (const TraitsStateRecord& record : records)
        if (record.currentDrawable && record.currentDrawable->isKindOf(GsDrawableType::Node)) {
            GsNode* node = static_cast<GsNode*>(record.currentDrawable)->pathNode();
            // push() carries the drawable over, so neighbouring records often name the same node.
            // Only such repeats in a row are dropped; a node that returns after another is listed
            // again.
            if (nodes.empty() || nodes.back() != node)
                nodes.push_back(node);
        }
    return nodes;
}

void append(ZxArray<ZxGsDrawableLink>& path, GsNode& node) {
    path.append(ZxGsDrawableLink{node.objectId(), node.drawable(), &node});
}

} // namespace

void GsTraitsStack::collectDrawablePath(ZxArray<ZxGsDrawableLink>& path) const {
    path.setLogicalLength(0);
    for (GsNode* node : nodesOf(m_records))
        if (node->canHaveChildren() || node->isRoot())
            append(path, *node);
}

// Null and a material come back as they are, a material node gives its child of material type, and
// any other drawable gives null.
GsDrawable* materialOf(GsDrawable* drawable) {
    if (!drawable || drawable->drawableType() == GsDrawableType::Material)
        return drawable;
    return drawable->isKindOf(GsDrawableType::MaterialNode)
               ? static_cast<GsNode*>(drawable)->findChildByType(GsDrawableType::Material)
               : nullptr;
}

namespace {
/// Outside a draw pass a view has no rendition yet.
GsRendition& renditionOf(GsViewState& view) {
    auto& renditions = view.walk().renditions;
    return renditions.empty() ? renditions.emplace_back() : renditions.back();
}
} // namespace

void pushTraitsState(GsViewState& view, const GsAttributeState* attributes) {
    view.traits().push(renditionOf(view), attributes);
}

void popTraitsState(GsViewState& view) {
    GsViewWalk& walk = view.walk();
    // True means that the record owned the current rendition, which is removed only now because
    // pop() still takes it as an argument. The depth follows the removal unless it is 0xFFFFFFFF,
    // which is left alone.
    if (!view.traits().pop(renditionOf(view)))
        return;
    walk.renditions.pop_back();
    if (walk.renditionDepth != 0xFFFFFFFF)
        --walk.renditionDepth;
}

// A former record is put back whole and moved from, so it serves for one restore. Known attributes
// replace the attribute part only and leave the drawable, the instance map and the saved rendition
// values of the top record as they are.
void TraitsRecordScope::restore() {
    if (m_former)
        m_stack.top() = std::move(*m_former);
    else if (m_known)
        static_cast<GsAttributeState&>(m_stack.top()) = *m_known;
}

void applyTraitsState(GsViewState& view) { view.traits().applyTraitsState(); }
