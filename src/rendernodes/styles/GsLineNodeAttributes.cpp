/*
 * Dresses a new line node from the attribute context. An effect is supplied if the node has none,
 * then come matrix and style graph, and last the attachments for edges, weight, colours and layer.
 */
#include "rendernodes/styles/GsLineNodeAttributes.h"

#include "common/GsNames.h"
#include "render/device/IRenderEffect.h"
#include "render/lines/StyleGraph.h"
#include "render/scene/APrimitiveNode.h"
#include "render/scene/GeometryNode.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/GsNodeConfiguration.h"
#include "rendernodes/styles/GsLineStrokes.h"
#include "rendernodes/styles/GsStockEffects.h"

void applyLineStyleAttributes(GsNodeBuilderContext& builder, VYR::Graphics::ARenderNode& node,
                              GsAttributeContext& context, uint32_t lineOptions) {
    if (!node.EffectInst()) // lines with vertex colours have theirs
        node.EffectInst(
            acquireLineEffect(builder, context, lineOptions, kNoVertexColors, context.colorIsUnset()).Get());
    node.WorldMatrix(context.worldMatrix(), localeStrategyOf(context));
    node.Style(selectNodeLineStyleGraph(builder, context, lineOptions).Get());
    // The kind is stored as the pointer value itself; nothing is allocated for it.
    if (context.isEdgePrimitive())
        node.AddVoidAttachment(GsName::kEdgePrimitive, intptr_t(context.edgePrimitiveKind()));
    // Acts only where the context shows no line weight, since otherwise applyLineStroke puts the
    // weight into the style graph.
    applyThinLineWeight(node, context);
    applyLineColorAttachments(node, context);
    applyOccludedEdgeColor(node, context);
    setLayerIdAttachment(node, context.layerId());
}
