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
    if (!model)
        return producer.drawableType() == GsDrawableType::InstanceProducer ? 19 : 0;
    const bool surface = GsInstanceProducer::isFaceOrTextKind(producer);
    const uint32_t type = model->renderType();
    uint32_t world = 0;
    switch (type) {
    case GsSceneModel::kSprite:
        world = 2;
        break;
    case GsSceneModel::kDirect:
        world = 3;
        break;
    case GsSceneModel::kType3:
        world = surface ? 4 : 5;
        break;
    case GsSceneModel::kHighlight: {
        const int32_t style = owner.view()->walk().highlightStyle;
        const GsDeviceState* device = owner.view()->deviceState();
        const bool rollover = device && device->highlightSettings().flag != 0;
        if (style >= 0 && style < 6)
            world = surface ? 6 : 11;
        else
            world = style == 6 ? (surface ? 6 : 8) + rollover : 6;
        break;
    }
    case GsSceneModel::kTopDirect:
        world = worldTypeOfModel(type, model->orderValue());
        break;
    case GsSceneModel::kContrast:
        world = 15;
        break;
    default:
        break;
    }
    // The entities of a database stay in the main world, whatever the model's order.
    return world != 0 || owner.node()->hasFlag(GsNodeFlag::kHeldById) ? world
                                                                      : worldTypeOfModel(type, model->orderValue());
}
