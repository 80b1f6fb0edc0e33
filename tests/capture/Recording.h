#pragma once

#include "capture/DrawableText.h"
#include "capture/QorViewportDraw.h"
#include "capture/QorWorldDraw.h"
#include "drawables/GsStdContainer.h"
#include "model/GsModel.h"
#include "support/ScriptedEntity.h"
#include "view/GsView.h"

/// Records a scripted entity through the real adapters, without drawing anything.
struct Recording {
    ZxDbDatabase database;
    GsPtr<GsModel> model{new GsModel(ZxGsModel::kMain, &database, zxdbOpenDrawable, zxdbCloseDrawable)};
    GsView view;
    QorWorldDraw worldDraw{*model, view};
    QorViewportDraw viewportDraw{*model, view};
    GsPtr<GsContainer> container = GsStdContainer::acquire();

    using Step = std::function<void(ZxGiSubEntityTraits&, ZxGiWorldGeometry&)>;

    Recording() { view.walk().model = model.get(); }

    std::string record(std::vector<Step> steps) {
        ScriptedEntity<> entity;
        entity.world = std::move(steps);
        container = GsStdContainer::acquire();
        GsContainer* former = worldDraw.setTraitsDrawable(container.get(), false);
        entity.worldDraw(&worldDraw);
        worldDraw.restoreTraitsDrawable(former);
        return describeChildren(*container);
    }
};
