/*
 * Chooses the number of the draw kind for a producer's drawable from its owner's model: fixed
 * numbers for some render types, otherwise what the model's type and order value give.
 */
#include "rendernodes/selectDrawKind.h"

#include "drawables/GsInstanceProducer.h"
#include "drawables/GsNodeInstance.h"
#include "model/GsModel.h"
#include "view/GsView.h"
#include "view/GsWorldTypes.h"

uint32_t selectDrawKind(const GsNodeInstance& owner, const GsInstanceProducer& producer) {
    const GsModel* model = owner.model();
    if (!model)
        return producer.drawableType() == GsDrawableType::InstanceProducer ? 19 : 0;
    const bool surface = GsInstanceProducer::isFaceOrTextKind(producer);
    const uint32_t type = model->renderType();
    uint32_t world = 0;
    switch (type) {
    case GsModel::kSprite:
        world = 2;
        break;
    case GsModel::kDirect:
        world = 3;
        break;
    case GsModel::kType3:
        world = surface ? 4 : 5;
        break;
    case GsModel::kHighlight: {
        const int32_t style = owner.view()->walk().highlightStyle;
        // Styles 0 to 5 give 6 for faces and text and 11 for the rest. Style 6 gives 8 for the
        // rest; whatever remains gives 6.
        world = style >= 0 && style < 6 ? (surface ? 6 : 11) : style == 6 && !surface ? 8 : 6;
        break;
    }
    case GsModel::kContrast:
        world = 15;
        break;
    default:
        break;
    }
    // 0 means that the switch made no choice.
    return world != 0 ? world : worldTypeOfModel(type, model->orderValue());
}
