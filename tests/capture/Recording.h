/*
 * Lets a test record drawing steps and read them back as text. record() hands the steps to a
 * ScriptedEntity, whose worldDraw() fills a new container through the adapter, and then describes
 * its children. The container stays available for further checks until the next recording.
 */
#pragma once

#include "capture/DrawableText.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/QorViewportDraw.h"
#include "capture/QorWorldDraw.h"
#include "drawables/containers/GsStdContainer.h"
#include "model/GsModel.h"
#include "scene/GsNode.h"
#include "scene/state/GsRendition.h"
#include "scene/state/GsTraitsStack.h"
#include "support/ScriptedEntity.h"
#include "view/GsView.h"

/// Records a scripted entity through the real adapters, without drawing anything.
struct Recording {
    // The order of these members matters: the model takes the address of the database, and both
    // adapters take the model and the view.
    ZxDbDatabase database;
    GsPtr<GsModel> model{new GsModel(ZxGsModel::kMain, &database, zxdbOpenDrawable, zxdbCloseDrawable)};
    GsView view;
    QorWorldDraw worldDraw{*model, view};
    QorViewportDraw viewportDraw{*model, view};
    GsPtr<GsContainer> container = GsStdContainer::acquire();

    using Step = std::function<void(ZxGiSubEntityTraits&, ZxGiWorldGeometry&)>;

    Recording() {
        view.walk().model = model.get();
        view.walk().renditions.emplace_back();
    }

    /// Puts a linetype in force for the entities that follow.
    void linetype(ZxDbObjectId id) {
        // Serves only to carry the linetype's id, so it draws nothing.
        struct Node : GsNode {
            using GsNode::GsNode;
            void draw(GsViewState&) override {}
        };
        linetypeNode = new Node(id);
        view.traits().top().linetypeNode.value = linetypeNode.get();
    }
    // Keeps the node alive while the traits refer to it.
    GsPtr<GsNode> linetypeNode;

    std::string record(std::vector<Step> steps) {
        ScriptedEntity<> entity;
        entity.world = std::move(steps);
        container = GsStdContainer::acquire();
        // Colours or markers of the last script must not reach this one.
        worldDraw.captureTraits().setOwnValues({});
        // The linetype is set on the level below, so it outlasts the pop.
        pushTraitsState(view);
        GsContainer* former = worldDraw.setTraitsDrawable(container.get(), false);
        entity.worldDraw(&worldDraw);
        worldDraw.restoreTraitsDrawable(former);
        popTraitsState(view);
        return describeChildren(*container);
    }
};
