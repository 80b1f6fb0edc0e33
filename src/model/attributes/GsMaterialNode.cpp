/*
 * Puts a material into force in the view's attribute bundle. A by-layer or by-block material
 * passes the drawing on to the one that the layer or block has left in the bundle, while the other
 * kinds enter themselves. Afterwards the stamp is raised to that of whatever named the material,
 * so that dependents notice either change.
 */
#include "model/attributes/GsMaterialNode.h"

#include "host/ZxDbDatabase.h"
#include "model/regeneration/drawDrawableGsPath.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsTraitsStack.h"
#include "shading/GsDimmingMaterial.h"

#include <algorithm>

GsMaterialNode::GsMaterialNode(ZxDbObjectId id, MaterialKind kind)
    : GsAttributeNode(id), m_material(new GsMaterial(kind == kGlobal)), m_kind(kind) {}

const GsPtr<GsNode>& GsMaterialNode::nullNode() {
    static const GsPtr<GsNode> node(new GsNullMaterialNode);
    return node;
}

GsMaterialNode::MaterialKind GsMaterialNode::kindOf(ZxDbObjectId id) {
    const ZxDbDatabase* database = id.database();
    // An id without a database counts as ordinary.
    if (!database)
        return kOrdinary;
    return id == database->byLayerMaterial()   ? kByLayer
           : id == database->byBlockMaterial() ? kByBlock
           : id == database->globalMaterial()  ? kGlobal
                                               : kOrdinary;
}

void GsMaterialNode::accept(GsVisitor& visitor) { visitor.visitMaterialNode(*this); }

void GsMaterialNode::invalidateSelf(uint32_t) {
    // An empty material takes the place of the former one, so findChildByType still has one to
    // return until the next recording.
    m_material = new GsMaterial(m_kind == kGlobal);
    markInvalid();
}

bool GsMaterialNode::regenerate(GsViewState& view) {
    GsRegenStream stream;
    if (!drawObjectNow(*this, view, GsCaptureJob::kMaterial, stream))
        return false;
    m_material = stream.described<GsMaterial>();
    setValid();
    return true;
}

void GsMaterialNode::draw(GsViewState& view) {
    // Holds the node for the whole call, in case the nested draw drops the last other reference to
    // it.
    const GsPtr<GsNode> alive(this);
    if (view.currentStyleRecord().misc().prop25Mode < 1)
        return;
    GsAttributeBundle& bundle = view.traits().bundle();
    if (bundle.common().dimming == GsAttributeBundle::kDimmed && applyDimmingMaterial(bundle))
        return;
    // Taken as a copy, since drawing changes the bundle. Kinds other than by layer and by block
    // get a null value and draw themselves.
    const GsStamped<GsDrawable*> instead = m_kind == kByLayer   ? bundle.byLayer().byLayerMaterial
                                           : m_kind == kByBlock ? bundle.byBlock().byBlockMaterial
                                                                : GsStamped<GsDrawable*>();
    // What names the material may have changed later than the material itself.
    const uint64_t stamp = std::max(instead.stamp, view.traits().nodeStamp());
    // Materials can refer to each other in a circle; the one that was asked first then stands for itself.
    if (instead.value && instead.value != this && !hasFlag2(GsNodeFlag2::kDrawing)) {
        // If A leads to B and B back to A, A finds its flag set the second time and applies
        // itself, which ends the circle.
        setFlag2(GsNodeFlag2::kDrawing);
        // The null material draws nothing, so it has to be entered here; otherwise the former
        // material would stay in force.
        if (instead.value->isKindOf(GsDrawableType::NullMaterialNode))
            bundle.setCommon(&GsAttributeBundle::CommonAttributes::material, instead.value, stamp);
        else
            instead.value->draw(view);
        setFlag2(GsNodeFlag2::kDrawing, false);
    } else {
        GsAttributeNode::draw(view);
    }
    const GsStamped<GsDrawable*>& material = bundle.common().material;
    // A material changed at stamp 5 that its layer named at stamp 9 ends up with 9; the value
    // stays the one set above.
    bundle.setCommon(&GsAttributeBundle::CommonAttributes::material, material.value, std::max(material.stamp, stamp));
}

void GsMaterialNode::applyToView(GsViewState& view) {
    view.traits().bundle().setCommon(&GsAttributeBundle::CommonAttributes::material, this, changeStamp());
}
