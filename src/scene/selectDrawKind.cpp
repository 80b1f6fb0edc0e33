#include "scene/selectDrawKind.h"

#include "model/GsModel.h"
#include "scene/GsInstanceProducer.h"
#include "scene/GsNodeFlags.h"
#include "scene/GsNodeInstance.h"
#include "view/GsDevice.h"
#include "view/GsView.h"
#include "worlds/GsWorldTypes.h"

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
        GsDevice* device = owner.view()->gsDevice();
        const bool rollover = device && device->highlightSettings().flag != 0;
        if (style >= 0 && style < 6)
            world = surface ? 6 : 11;
        else
            world = style == 6 ? (surface ? 6 : 8) + rollover : 6;
        break;
    }
    case GsModel::kTopDirect:
        world = worldTypeOfModel(type, model->orderValue());
        break;
    case GsModel::kContrast:
        world = 15;
        break;
    default:
        break;
    }
    // The entities of a database stay in the main world, whatever the model's order.
    return world != 0 || owner.node()->hasFlag(GsNodeFlag::kHeldById) ? world
                                                                      : worldTypeOfModel(type, model->orderValue());
}
