/*
 * Turns the properties an entity sets into attributes that are drawn for the view and, while a
 * container is being filled, recorded in it. A setter may first finish a pending fill or line,
 * then remembers the value in own() and passes an attribute to set. Layers, linetypes, materials
 * and visual styles go through setNode, which finds or creates the node for an object's id.
 * Getters answer from own(), from the view's traits state, or from the first that has a value.
 * QorDrawTraits connects all this to the collector of a draw adapter.
 */
#include "capture/QorSubEntityTraits.h"

#include "capture/GsGeometryCollector.h"
#include "capture/QorDrawState.h"
#include "capture/objects/GsLightTraits.h"
#include "common/GsHostColors.h"
#include "common/GsHostQueries.h"
#include "drawables/attributes/GsAttributeCache.h"
#include "drawables/attributes/GsFlags.h"
#include "drawables/attributes/GsLinePatternMap.h"
#include "fills/GsFillEdgeLoops.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbGlobals.h"
#include "host/ZxGiDrawable.h"
#include "host/ZxGiFill.h"
#include "host/ZxGiMapper.h"
#include "scene/GsContainer.h"
#include "scene/GsLinetypeNode.h"
#include "scene/GsNodeRegistry.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"
#include "scene/state/GsMarkerOverrideStack.h"
#include "scene/state/GsTraitsStack.h"
#include "shading/GsLight.h"
#include "shading/GsMapper.h"

#include <algorithm>

using Common = GsAttributeBundle::CommonAttributes;
using Uncommon = GsAttributeBundle::UncommonAttributes;

namespace {

ZxRxClass* classNamed(const wchar_t* name) { return zxrxClassSlot(name).load(std::memory_order_acquire); }

/// The host's code for a pattern number of the system.
uint32_t hostLinePattern(uint32_t pattern) {
    // Numbers below 17 are the same on both sides, 17 becomes 32 and 19 becomes 33. Anything else,
    // 18 included, falls back to 0.
    if (pattern < 17)
        return pattern;
    return pattern == 17 ? 32 : pattern == 19 ? 33 : 0;
}

template <typename T, typename Value>
GsPtr<GsDrawable> makeAttribute(const Value& value) {
    // In set(*makeAttribute(...)) this pointer is a temporary that lasts until set returns, so
    // whoever keeps the attribute longer must hold a reference of its own.
    return GsPtr<GsDrawable>(new T(value));
}

} // namespace

QorSubEntityTraitsBase::QorSubEntityTraitsBase(GsViewState& view) : m_view(view) {}
QorSubEntityTraitsBase::~QorSubEntityTraitsBase() = default;

ZxRxClass* QorSubEntityTraitsBase::isA() const { return classNamed(L"QorSubEntityTraitsBase"); }
ZxRxClass* QorSubEntityTraits::isA() const { return classNamed(L"QorSubEntityTraits"); }

// Recording

void QorSubEntityTraitsBase::closePendingFill() {
    // Traits may have no geometry behind them, in which case there is no fill to finish.
    if (GsGeometryCollector* geometry = collector())
        geometry->flushOpenFill();
}

void QorSubEntityTraitsBase::emitAttribute(GsDrawable& attribute, GsContainer& target) {
    // With a batcher the attribute goes to it and not directly into the target, so that it keeps
    // its place among the batched primitives.
    if (batcher) {
        batcher->addDrawableBatched(&attribute);
        // What follows is captured with it, also when nothing is drawn yet.
        if (!batcher->drawImmediately)
            attribute.draw(view());
        return;
    }
    target.addChild(&attribute);
    attribute.draw(view());
}

void QorSubEntityTraitsBase::set(GsDrawable& attribute) {
    // Without a container to record into, the attribute acts on the view and leaves no trace
    // elsewhere.
    if (GsContainer* target = recordingTarget())
        emitAttribute(attribute, *target);
    else
        attribute.draw(view());
}

void QorSubEntityTraitsBase::applyAttributeNode(GsDrawable& node) {
    if (GsContainer* target = recordingTarget()) {
        // The line still pending was drawn under the old node, so it has to reach the container
        // before the new one.
        flushLinetype();
        if (batcher) {
            // The node bypasses the batcher. Primitives collected so far must be written out
            // first, or they would follow the node in the container, and what the batcher
            // remembers of the attributes may no longer hold.
            batcher->flushPrimitiveBatch();
            batcher->forgetAttributes();
        }
        target->addChild(&node);
    }
    node.draw(view());
}

// Colours

void QorSubEntityTraitsBase::setColor(uint16_t index) {
    closePendingFill();
    // A pending line is finished while the old colour still holds. Setting the same index again
    // doesn't interrupt it.
    if (index != own().colorIndex)
        flushLinetype();
    own().colorIndex = index;
    // 0 is by block, 256 by layer, and 7, for example, an indexed colour. A number above 256 is
    // only remembered in colorIndex and sets no attribute.
    if (index <= 256)
        setColorValue(index == 0     ? GsColorValue::byBlock()
                      : index == 256 ? GsColorValue::byLayer()
                                     : GsColorValue::indexed(index));
}

void QorSubEntityTraitsBase::setTrueColor(const ZxCmEntityColor& color) {
    closePendingFill();
    if (!(color == own().trueColor))
        flushLinetype();
    GsColorValue value;
    convertEntityColor(value, color);
    // Index 0 means by block, as in setColor. Both setters thus arrive at the same value for it.
    const bool isByBlock = value.kind == GsColorValue::kIndexed && value.index() == 0;
    setColorValue(isByBlock ? GsColorValue::byBlock() : value);
}

// A colour that is neither by layer nor indexed gives 0, the same number as by block, so the index
// alone doesn't tell these apart.
uint16_t indexOf(const GsColorValue& color) {
    return color.kind == GsColorValue::kByLayer ? 256 : color.kind == GsColorValue::kIndexed ? color.index() : 0;
}

void QorSubEntityTraitsBase::setColorValue(const GsColorValue& color) {
    // All three forms are derived from the one value, so they agree whichever setter was used.
    // After setColor(7) the index is 7 and trueColor is the same colour in the host's form.
    own().color = color;
    own().colorIndex = indexOf(color);
    own().trueColor = entityColor(color);
    set(*GsAttributeCache::get().colorAttribute(color));
}

QorSubEntityTraitsBase::OwnValues QorSubEntityTraitsBase::valuesOf(const GsContainer& attributes) {
    // Collects the values from recorded attributes in their order, so the last of a type wins.
    // What has no attribute among the children keeps its default.
    OwnValues values;
    for (size_t i = 0; i < attributes.childCount(); ++i) {
        const GsDrawable* attribute = attributes.childAt(i);
        // A null child gets type 0 instead of being asked for its type.
        switch (attribute ? attribute->drawableType() : 0) {
        case GsDrawableType::ColorAttribute: {
            values.color = static_cast<const GsColorAttribute*>(attribute)->value();
            values.colorIndex = indexOf(values.color);
            values.trueColor = entityColor(values.color);
            break;
        }
        case GsDrawableType::LineWeight:
            values.lineWeight = static_cast<const GsLineWeight*>(attribute)->value();
            break;
        case GsDrawableType::Transparency:
            values.transparency.word = static_cast<const GsTransparency*>(attribute)->value().word;
            break;
        case GsDrawableType::DrawFlagsAttribute:
            values.drawFlags = static_cast<const GsDrawFlagsAttribute*>(attribute)->value();
            break;
        // For the four kinds of nodes the id of the host's object is kept, not the node.
        case GsDrawableType::LayerNode:
            values.layer = static_cast<const GsNode*>(attribute)->objectId();
            break;
        case GsDrawableType::LinetypeNode:
            values.linetype = static_cast<const GsNode*>(attribute)->objectId();
            break;
        case GsDrawableType::MaterialNode:
            values.material = static_cast<const GsNode*>(attribute)->objectId();
            break;
        case GsDrawableType::VisualStyleNode:
            values.visualStyle = static_cast<const GsNode*>(attribute)->objectId();
            break;
        }
    }
    return values;
}

void QorSubEntityTraitsBase::setTransparency(const ZxCmTransparency& transparency) {
    own().transparency = transparency;
    // A fill that is still open has to be finished before the view gets the new transparency.
    closePendingFill();
    if (recordingTarget())
        flushLinetype();
    set(*GsAttributeCache::get().transparencyAttribute(GsTransparencyValue{transparency.word}));
}

// Nodes of layers, linetypes, materials and visual styles

GsPtr<GsNode> findOrCreateAttributeNode(GsSceneModel& model, GsAttributeNodeKind kind, ZxDbObjectId id) {
    // Visual styles are checked for an invalid or erased id before anything is opened. The other
    // kinds rely on openObject to return null.
    if (!model.canOpenDrawables() || (kind == kVisualStyleNode && (!id.isValid() || id.isEffectivelyErased())))
        return nullptr;
    ZxGiDrawable* object = model.openObject(id, 0);
    if (!object)
        return nullptr;
    // The id may lead to content instead of a property object. That gets no node, but it has been
    // opened and must still be closed below.
    const bool isMisplaced = isContent(object);
    GsPtr<GsNode> node(isMisplaced ? nullptr : findNodeForDrawable(object));
    if (!node && !isMisplaced && (node = createAttributeNode(kind, id))) {
        // Ties the new node to the object, so that the next search by drawable finds it and no
        // second one is made.
        attachNodeToDrawable(node.get(), object);
        node->addModel(&model);
        model.addNodeToCache(*node);
    }
    // Every path after a successful open comes through here, also when no node was found or
    // created and null is returned.
    model.closeObject(object);
    return node;
}

void QorSubEntityTraitsBase::setNode(GsAttributeNodeKind kind, ZxDbObjectId id) {
    // A change of visual style leaves a pending fill open; the other three kinds finish it.
    if (kind != kVisualStyleNode)
        closePendingFill();
    // A null id changes nothing here. setMaterial and setVisualStyle, for which null has a
    // meaning, deal with it themselves.
    if (id.isNull())
        return;
    GsAttributeNodeCache& cache = lastAttributeNodeCache.ensure();
    GsPtr<GsNode> node = cache.find(kind, id);
    const bool wasCached = bool(node);
    // Only a miss in the cache opens the object, and that needs a model. Without one the method
    // ends below with the view unchanged.
    if (GsSceneModel* model = view().walk().model; !wasCached && model)
        node = findOrCreateAttributeNode(*model, kind, id);
    if (!node)
        return;
    // A material can go through the batcher like a simple attribute, while the other nodes first
    // make it write out its primitives.
    if (kind == kMaterialNode)
        set(*node);
    else
        applyAttributeNode(*node);
    if (kind == kLayerNode) {
        if (!recording)
            node->setFlag2(GsNodeFlag2::kColorsParts);
        // The sign and state of the layer are copied from the node once it has been applied, so
        // own() describes the layer now in force.
        own().layerSign = node->hasFlag(0x80);
        own().layerState = node->hasFlag(0x20);
    }
    // A node that came from the cache is there already; only a newly found one is stored.
    if (!wasCached)
        cache.store(kind, id, node.get());
}

void QorSubEntityTraitsBase::setLayer(ZxDbObjectId id) {
    if (!id.isNull()) {
        // A null id keeps both the layer and the material that were set before.
        own().layer = id;
        own().material = {}; // that of the layer holds
    }
    setNode(kLayerNode, id);
}

void QorSubEntityTraitsBase::setLineType(ZxDbObjectId id) {
    // Remembered even if no node can be found for it, so lineTypeId returns what the entity asked
    // for.
    if (!id.isNull())
        own().linetype = id;
    setNode(kLinetypeNode, id);
}

void QorSubEntityTraitsBase::setMaterial(ZxDbObjectId id) {
    own().material = id;
    setNode(kMaterialNode, id);
    // setNode ignores a null id, so the return to the entity's default material is made here.
    // Traits that describe the entity itself skip this step.
    if (!id.isNull() || describesEntity)
        return;
    set(*GsAttributeCache::get().entityMaterial);
    // The material in force has changed, so the batcher must not go on from the attributes it
    // remembers.
    if (batcher)
        batcher->forgetAttributes();
}

void QorSubEntityTraitsBase::setVisualStyle(ZxDbObjectId id) {
    own().visualStyle = id;
    // Null is a setting of its own: a node is made for it directly, without the cache or the
    // model, because setNode would return without doing anything.
    if (id.isNull())
        applyAttributeNode(*createAttributeNode(kVisualStyleNode, id));
    else
        setNode(kVisualStyleNode, id);
}

void QorSubEntityTraitsBase::setVisualStyleProperty(uint32_t property, uint32_t operation, const ZxGiVariant& value) {
    const GsPtr<GsVisualStyleAttribute> change(new GsVisualStyleAttribute);
    // A property, operation or value that the attribute refuses is dropped, and the view stays as
    // it was.
    if (change->setProperty(property, operation, value))
        set(*change);
}

// Entities put back what they have read here. In a block that must stay by block, not become what the block is drawn
// with just now: it serves for all inserts.

ZxDbObjectId QorSubEntityTraitsBase::layerId() const {
    // The layer set here comes first, then the node in the view's state, and last the bare id kept
    // beside it.
    if (!own().layer.isNull())
        return own().layer;
    const GsNode* layer = view().traits().bundle().common().layer.value;
    return layer ? layer->objectId() : ZxDbObjectId(view().traits().bundle().common().layerId);
}

ZxDbObjectId QorSubEntityTraitsBase::lineTypeId() const {
    if (!own().linetype.isNull())
        return own().linetype;
    const TraitsStateRecord& state = view().traits().top();
    if (const GsNode* linetype = state.linetypeNode.value)
        return linetype->objectId();
    // Continuous lines need no node.
    const ZxDbDatabase* database = view().walk().model ? view().walk().model->database() : nullptr;
    // A null id in the state becomes the database's continuous linetype. If there is no model or
    // database to ask, the null id itself is returned.
    return state.objectId.isNull() && database ? database->continuousLinetype() : state.objectId;
}

ZxDbObjectId QorSubEntityTraitsBase::materialId() const {
    // Styles that don't show materials keep none in the state.
    if (!own().material.isNull())
        return own().material;
    const GsDrawable* material = view().traits().bundle().common().material.value;
    // The state can hold a material that is not a node. The kind is tested before the cast, and
    // such a material gives a null id.
    return material && material->isKindOf(GsDrawableType::MaterialNode)
               ? static_cast<const GsNode*>(material)->objectId()
               : ZxDbObjectId();
}

// Lines and faces

void QorSubEntityTraitsBase::setLineWeight(int32_t weight) {
    own().lineWeight = weight;
    set(*GsAttributeCache::get().lineWeightAttribute(weight));
}

void QorSubEntityTraitsBase::setLineTypeScale(double scale) {
    set(*GsAttributeCache::get().linetypeScaleAttribute(scale));
}
double QorSubEntityTraitsBase::lineTypeScale() const { return view().traits().bundle().common().linetypeScale.value; }

void QorSubEntityTraitsBase::setThickness(double thickness) {
    // A fill that is still open belongs to the old thickness and is finished first.
    closePendingFill();
    set(*GsAttributeCache::get().thicknessAttribute(thickness));
}
double QorSubEntityTraitsBase::thickness() const { return view().traits().bundle().common().thickness.value; }

void QorSubEntityTraitsBase::setLinePattern(uint32_t code) {
    closePendingFill();
    set(*GsAttributeCache::get().linePatternAttribute(code));
}
uint32_t QorSubEntityTraitsBase::linePattern() const {
    // The state keeps the system's number; entities get the host's code, so 17 in the state is
    // answered as 32.
    return hostLinePattern(view().traits().bundle().uncommon().linePattern.value);
}

void QorSubEntityTraitsBase::setFillType(uint32_t type) {
    if (describesEntity) // what it draws anew for each view must find it, too
        return set(*makeAttribute<GsFillType>(type));
    // Outside a description the type goes straight into the view's state with a new change number.
    // No attribute is made and the container receives nothing.
    view().traits().bundle().setUncommon(&Uncommon::fillType, type, GsChangeCounter::next());
}
uint32_t QorSubEntityTraitsBase::fillType() const { return view().traits().bundle().uncommon().fillType.value; }

void QorSubEntityTraitsBase::setMapper(const ZxGiMapper* mapper) {
    GsContainer* target = recordingTarget();
    // A mapper exists only as a recorded attribute, so without a container the call has no effect.
    if (!target)
        return;
    if (mapper)
        emitAttribute(*makeAttribute<GsMapper>(*mapper), *target);
    else
        emitAttribute(*GsAttributeCache::get().nullMapper, *target);
}

const ZxGiMapper* QorSubEntityTraitsBase::mapper() const {
    const GsDrawable* mapper = view().traits().bundle().uncommon().mapper;
    if (!mapper)
        return nullptr;
    // The result belongs to these traits and is replaced by the next call. A caller that needs it
    // longer has to copy it.
    m_mapper = std::make_unique<ZxGiMapper>(static_cast<const GsMapper*>(mapper)->toHostMapper());
    return m_mapper.get();
}

// The flag selects one of two shared attributes, false the first and true the second. The other
// switches in this file work the same way.
void QorSubEntityTraitsBase::setSectionable(bool on) { set(*GsAttributeCache::get().sectionable[on]); }
bool QorSubEntityTraitsBase::sectionable() const { return view().traits().bundle().lessCommon().sectionable.value; }

Quor::ErrorStatus QorSubEntityTraitsBase::setDrawFlags(uint32_t flags) {
    own().drawFlags = flags;
    set(*makeAttribute<GsDrawFlagsAttribute>(flags));
    return Quor::ErrorStatus::eOk;
}

Quor::ErrorStatus QorSubEntityTraitsBase::setShadowFlags(uint32_t flags) {
    set(*GsAttributeCache::get().shadowAttribute(flags));
    return Quor::ErrorStatus::eOk;
}
uint32_t QorSubEntityTraitsBase::shadowFlags() const { return view().traits().bundle().common().shadowMode.value; }

void QorSubEntityTraitsBase::setFill(const ZxGiFill* fill) {
    // Must come before the new fill is stored, so that the loops gathered so far are filled with
    // the old one.
    closePendingFill();
    view().traits().setOpenFill(fill);
}
const ZxGiFill* QorSubEntityTraitsBase::fill() const {
    const GsOpenFill* open = view().traits().openFill();
    // Null can mean that no fill is open or that the open one holds no host fill.
    return open ? open->fill.get() : nullptr;
}

static bool plotsByColor() {
    // Asks the working database, which need not be that of the model being drawn. Without one,
    // plot styles go by name.
    const ZxDbDatabase* database = hostGlobals().workingDatabase();
    return database && database->plotStyleMode();
}

// Types 0 and 1 stand for by layer and by block and need no id. Type 2 with a valid id names a
// style, unless the database plots by colour.
bool namesPlotStyle(uint32_t type, ZxDbObjectId id) { return type > 1 && !id.isNull() && !plotsByColor(); }

GsPtr<GsDrawable> plotStyleAttribute(uint32_t type, ZxDbObjectId id) {
    const GsAttributeCache& cache = GsAttributeCache::get();
    // Comes first because a database that plots by colour gets the same attribute whatever type
    // and id are given.
    if (plotsByColor())
        return cache.plotByColorIndex.get();
    if (type == 0 || type == 1)
        return type == 0 ? cache.plotByLayer.get() : cache.plotByBlock.get();
    return makeAttribute<GsPlotAttribute>(GsPlotStyleSource{GsPlotStyleSource::kByKey, id.value()}).get();
}

void QorSubEntityTraitsBase::setPlotStyleName(uint32_t type, ZxDbObjectId id) {
    // The id is remembered only if it names a style; plotStyleNameId answers with that id, not
    // with the attribute in force.
    if (namesPlotStyle(type, id))
        own().plotStyle = id;
    set(*plotStyleAttribute(type, id));
}
Quor::ErrorStatus QorSubEntityTraitsBase::plotStyleNameId(ZxDbObjectId& out) const {
    out = own().plotStyle;
    return Quor::ErrorStatus::eOk;
}

void QorSubEntityTraitsBase::setLayerFlags(uint8_t flags) {
    constexpr uint32_t shown = GsAttributeBundle::kShown | GsAttributeBundle::kShown2;
    // Bit 2 hides the layer, otherwise both shown bits are set. Bit 4 goes separately into
    // own().layerState.
    const uint32_t state = (flags & 2) ? uint32_t(GsAttributeBundle::kHidden) : shown;
    own().layerState = (flags & 4) != 0;
    GsAttributeBundle& bundle = view().traits().bundle();
    GsContainer* target = recordingTarget();
    // The exclusive or leaves the bits in which the old and new state differ, and the mask keeps
    // those that matter here. A second call with the same flags therefore records nothing.
    if (target && ((bundle.common().layerState.value ^ state) & (shown | GsAttributeBundle::kHeld)) != 0) {
        if (batcher) {
            // Primitives collected under the old state must come before the flags in the
            // container.
            batcher->flushPrimitiveBatch();
            batcher->forgetAttributes();
        }
        target->addChild(makeAttribute<GsFlags>(state).get());
    }
    // The view's state is updated in any case, also when nothing was recorded.
    bundle.setCommon(&Common::layerState, state, view().traits().nodeStamp());
}

// Markers and selection

void QorSubEntityTraitsBase::setSelectionMarker(int64_t marker) {
    own().selectionMarker = marker;
    // Two marker values also act as switches for the rollover display. They are stored like any
    // other and set an attribute in addition.
    if (marker == kRolloverOnMarker || marker == kRolloverOffMarker)
        set(*GsAttributeCache::get().rolloverSwitch[marker == kRolloverOnMarker]);
}

bool QorSubEntityTraitsBase::isMarkerOverridden() const {
    const GsMarkerOverrideStack* markers = view().traits().markerOverrides();
    return markers && markers->isActive();
}

int64_t QorSubEntityTraitsBase::currentSelectionMarker() const {
    // An active override wins over the marker the entity set. That one stays in own() and counts
    // again once the override ends.
    return isMarkerOverridden() ? view().traits().markerOverrides()->currentMarker() : own().selectionMarker;
}

// The three override calls go out as attributes instead of changing the stack directly, so they
// are recorded along with the geometry they apply to.
bool QorSubEntityTraitsBase::pushMarkerOverride(bool active, int64_t marker) {
    set(*makeAttribute<GsPushOverrideGsMarker>(GsMarkerOverride{active, marker}));
    return true;
}
bool QorSubEntityTraitsBase::popMarkerOverride() {
    set(*GsAttributeCache::get().popMarker);
    return true;
}
bool QorSubEntityTraitsBase::clearMarkerOverride() {
    set(*GsAttributeCache::get().clearMarker);
    return true;
}

Quor::ErrorStatus QorSubEntityTraitsBase::setSelectionFlags(uint32_t flags) {
    // The values 0 and 1 have shared attributes and serve as the index; larger ones get an
    // attribute of their own.
    if (flags < 2)
        set(*GsAttributeCache::get().selectionFlags[flags]);
    else
        set(*makeAttribute<GsSelectionFlagsAttribute>(flags));
    return Quor::ErrorStatus::eOk;
}
uint32_t QorSubEntityTraitsBase::selectionFlags() const {
    return view().traits().bundle().common().selectionFlags.value;
}

Quor::ErrorStatus QorSubEntityTraitsBase::setVariantValue(const ZxGiVariant& value) {
    // Only the integer form is kept, and no attribute is made from it.
    own().variantValue = value.asInt();
    return Quor::ErrorStatus::eOk;
}

// Linetypes

void QorSubEntityTraitsBase::setElaborateLinetype(bool on) { set(*GsAttributeCache::get().elaborateLinetype[on]); }
// The caller's object itself is recorded, not a copy, so it should not be changed afterwards.
void QorSubEntityTraitsBase::setDashCut(GsElaborateLinetypeWithVYR& cut) { set(cut); }
bool QorSubEntityTraitsBase::elaborateLinetype() const {
    return view().traits().bundle().common().elaborateLinetype.value;
}
void QorSubEntityTraitsBase::setLinetypeGeneration(bool on) { set(*GsAttributeCache::get().linetypeGeneration[on]); }
// This and closedLoop are read from the top record of the traits stack, not from the attribute
// bundle.
bool QorSubEntityTraitsBase::linetypeGeneration() const { return view().traits().top().linetypeGeneration.value; }
void QorSubEntityTraitsBase::setClosedLoop(bool on) { set(*GsAttributeCache::get().closedLoop[on]); }
bool QorSubEntityTraitsBase::closedLoop() const { return view().traits().top().closedLoop.value; }

// Lights

bool QorSubEntityTraitsBase::setLightsOn(bool on) {
    // Read before the attribute is set, so that the caller gets the former state and can put it
    // back later.
    const bool were = view().traits().bundle().uncommon().lightSwitchByte;
    set(*GsAttributeCache::get().lightSwitch[on]);
    return were;
}

void QorSubEntityTraitsBase::overrideMaterial(GsDrawable* material) {
    // Both the open fill and the pending line were begun under the former material and are
    // finished with it.
    closePendingFill();
    flushLinetype();
    set(*makeAttribute<GsMaterialOverride>(GsPtr<GsDrawable>(material)));
    if (batcher)
        batcher->forgetAttributes();
}

// Once raised, the flag is not lowered by a null id. It stays until buildLightsOfCurrentNode takes
// it.
void QorSubEntityTraitsBase::addLight(ZxDbObjectId id) { own().hasLight = own().hasLight || !id.isNull(); }

void QorSubEntityTraitsBase::buildLightsOfCurrentNode(ZxGiDrawable& drawable) {
    // The flag is cleared as it is read, even if no light can be recorded below, so it never
    // carries over to the next node.
    if (!std::exchange(own().hasLight, false))
        return;
    if (GsContainer* target = recordingTarget())
        if (const GsPtr<GsLight> light = makeLight(drawable, drawable.drawableType()))
            target->addChild(light.get());
}

// Traits of a draw adapter

QorDrawTraits::QorDrawTraits(QorDrawState& draw) : QorSubEntityTraitsBase(draw.view), m_draw(draw) {}
// Never null, so with these traits closePendingFill always reaches the collector.
GsGeometryCollector* QorDrawTraits::collector() const { return &m_draw.collector(); }
GsContainer* QorDrawTraits::targetContainer() const { return m_draw.collector().target(); }
// Finishes the line the collector is still holding, so that it doesn't take on the attribute that
// follows.
void QorDrawTraits::flushLinetype() { m_draw.collector().pendingPolyline().tessellateWithLinetype(); }
