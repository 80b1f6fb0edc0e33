/*
 * Chooses a world type from the render type of the owner's model; for highlights, the walk's
 * style, the device's settings and the kind of producer count too. A choice that is still Main at
 * the end is looked up again by the model's order value, unless the node is held by id.
 */
#include "scene/selectDrawKind.h"

#include "scene/GsDeviceState.h"
#include "scene/GsInstanceProducer.h"
#include "scene/GsNodeFlags.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"
#include "worlds/GsWorldTypes.h"

uint32_t selectDrawKind(const GsNodeInstance& owner, const GsInstanceProducer& producer) {
    const GsSceneModel* model = owner.model();
    // Without a model there is no render type or order value, so the producer's own type decides
    // alone.
    if (!model)
        return producer.drawableType() == GsDrawableType::InstanceProducer ? GsWorldType::Common : GsWorldType::Main;
    const bool surface = GsInstanceProducer::isFaceOrTextKind(producer);
    const uint32_t type = model->renderType();
    // Main also stands for "undecided": render types without a case keep it and reach the lookup
    // in the return.
    uint32_t world = GsWorldType::Main;
    switch (type) {
    case GsSceneModel::kSprite:
        world = GsWorldType::Sprite;
        break;
    case GsSceneModel::kDirect:
        world = GsWorldType::Direct;
        break;
    case GsSceneModel::kType3:
        world = GsWorldType::HighlightFace; // also lines, which areas of later previews cover
        break;
    case GsSceneModel::kHighlight: {
        const int32_t style = owner.view()->walk().highlightStyle;
        const GsDeviceState* device = owner.view()->deviceState();
        // A view without a device counts as having no rollover.
        const bool rollover = device && device->highlightSettings().flag != 0;
        // Styles 0 to 5 ignore rollover, and style 6 heeds it: a producer that isn't face or text
        // gets HighlightLegacy with style 3, but RolloverHighlightEdge with style 6 and a nonzero
        // flag. Negative styles and those above 6 take SelectionHighlightFace for every producer.
        if (style >= 0 && style < 6)
            world = surface ? GsWorldType::SelectionHighlightFace : GsWorldType::HighlightLegacy;
        else if (style != 6)
            world = GsWorldType::SelectionHighlightFace;
        else if (rollover)
            world = surface ? GsWorldType::RolloverHighlightFace : GsWorldType::RolloverHighlightEdge;
        else
            world = surface ? GsWorldType::SelectionHighlightFace : GsWorldType::SelectionHighlightEdge;
        break;
    }
    // The order value counts here even for nodes held by id, which the return would otherwise
    // leave in Main.
    case GsSceneModel::kTopDirect:
        world = worldTypeOfModel(type, model->orderValue());
        break;
    case GsSceneModel::kContrast:
        world = GsWorldType::Contrast;
        break;
    default:
        break;
    }
    // The entities of a database stay in the main world, whatever the model's order.
    return world != GsWorldType::Main || owner.node()->hasFlag(GsNodeFlag::kHeldById)
               ? world
               : worldTypeOfModel(type, model->orderValue());
}
