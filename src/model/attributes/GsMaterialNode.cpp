#include "model/attributes/GsMaterialNode.h"

#include "shading/GsDimmingMaterial.h"

#include "host/ZxDbDatabase.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsTraitsStack.h"

GsMaterialNode::GsMaterialNode(ZxDbObjectId id, MaterialKind kind)
    : GsAttributeNode(id), m_material(new GsMaterial(kind == kGlobal)), m_kind(kind) {}

const GsPtr<GsNode>& GsMaterialNode::nullNode() {
    // Never destroyed: nodes in other static objects refer to it.
    static const GsPtr<GsNode>& node = *new GsPtr<GsNode>(new GsNullMaterialNode);
    return node;
}

GsMaterialNode::MaterialKind GsMaterialNode::kindOf(ZxDbObjectId id) {
    const ZxDbDatabase* database = id.database();
    if (!database)
        return kOrdinary;
    return id == database->byLayerMaterial()   ? kByLayer
           : id == database->byBlockMaterial() ? kByBlock
           : id == database->globalMaterial()  ? kGlobal
                                               : kOrdinary;
}

void GsMaterialNode::accept(GsVisitor& visitor) { visitor.visitMaterialNode(*this); }

void GsMaterialNode::invalidateSelf(uint32_t) {
    m_material = new GsMaterial(m_kind == kGlobal);
    markInvalid();
}

bool GsMaterialNode::regenerate(GsViewState& view) {
    const GsOpenObjectScope object(*this, view);
    if (!object)
        return false;
    setValid();
    return true;
}

void GsMaterialNode::draw(GsViewState& view) {
    const GsPtr<GsNode> alive(this);
    if (view.currentStyleRecord().misc().prop25Mode < 1)
        return;
    const GsAttributeBundle& bundle = view.traits().bundle();
    if (bundle.common().dimming == GsAttributeBundle::kDimmed)
        if (const GsPtr<GsMaterial> dimming = dimmingMaterial()) {
            dimming->draw(view);
            return;
        }
    GsDrawable* instead = m_kind == kByLayer   ? bundle.byLayer().byLayerMaterial
                          : m_kind == kByBlock ? bundle.byBlock().byBlockMaterial
                                               : nullptr;
    // Materials can refer to each other in a circle; the one that was asked first then stands for itself.
    const bool isDrawing = hasFlag2(GsNodeFlag2::kDrawing);
    if (instead && instead->isKindOf(GsDrawableType::NullMaterialNode)) {
        view.traits().bundle().setCommon(&GsAttributeBundle::CommonAttributes::material, instead, changeStamp());
        return;
    }
    if (instead && instead != this && !isDrawing) {
        setFlag2(GsNodeFlag2::kDrawing);
        instead->draw(view);
        setFlag2(GsNodeFlag2::kDrawing, false);
        return;
    }
    GsAttributeNode::draw(view);
}

void GsMaterialNode::applyToView(GsViewState& view) {
    view.traits().bundle().setCommon(&GsAttributeBundle::CommonAttributes::material, this, changeStamp());
    m_material->draw(view);
}
