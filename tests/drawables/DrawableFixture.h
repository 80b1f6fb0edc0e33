/*
 * Supplies a geometry that records how it is built, a node that draws nothing, and a view already
 * joined to a model and a draw view. A test pushes nodes on the view's traits stack and draws a
 * BoxGeometry there; its build count and last mask then tell what the walk caused.
 */
#pragma once

#include "frame/GsDrawView.h"
#include "model/GsModel.h"
#include "older/KV_Matrix.h"
#include "render/scene/GroupNode.h"
#include "scene/GsGeometry.h"
#include "scene/GsInstance.h"
#include "scene/GsNode.h"
#include "scene/state/GsTraitsStack.h"
#include "view/GsView.h"

#include <gtest/gtest.h>

/// A primitive that is just a box, and whose render node is an empty group.
class BoxGeometry final : public GsGeometry {
public:
    explicit BoxGeometry(const GsBounds& box = {}, int64_t marker = 0) : box(box) { selectionMarker = marker; }

    uint32_t drawableType() const noexcept override { return GsDrawableType::Polyline; }
    void computeBounds(GsBounds& out) const override { out = box; }
    bool canTransformBy(const KV_Matrix&) const override { return movable; }
    void transformBy(const KV_Matrix& matrix) override {
        box.transformBy(&matrix);
        GsGeometry::transformBy(matrix);
    }
    void buildRenderNode(GsViewState&, GsInstance& instance, uint32_t staleMask) override {
        ++builds;
        lastMask = staleMask;
        // A rebuild keeps the render node it finds, so builds can reach 2 while the instance still
        // holds its first group.
        if (!instance.renderNode)
            instance.setRenderNode(new VYR::Graphics::GroupNode(), GsTraitsStack::kColor);
    }

    GsBounds box;
    bool movable = true;
    int builds = 0;
    uint32_t lastMask = 0;
};

inline GsBounds box(double x0, double x1) { return GsBounds({x0, 0, 0}, {x1, 1, 1}); }

/// A scene node without a host drawable.
class PlainNode : public GsNode {
public:
    explicit PlainNode(uint64_t id) : GsNode(ZxDbObjectId(id)) {}
    void draw(GsViewState&) override {}
};

/// A view that draws one main model, without a device.
class ViewTest : public testing::Test {
protected:
    ViewTest() : model(new GsModel(GsModel::kMain, nullptr, nullptr, nullptr)), drawView(&view) {
        view.walk().model = model.get();
        view.setDrawView(&drawView);
    }
    // Members die in reverse order, drawView and model before view, so the view must let go of
    // both pointers first.
    ~ViewTest() override {
        view.walk().model = nullptr;
        view.setDrawView(nullptr);
    }

    GsTraitsStack& traits() { return view.traits(); }
    const GsAttributeBundle::CommonAttributes& common() { return traits().bundle().common(); }

    // Stays ahead of drawView, whose initialiser takes its address.
    GsView view;
    GsPtr<GsModel> model;
    GsDrawView drawView;
};
