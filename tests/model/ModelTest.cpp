/*
 * Checks what the model answers by itself: its count of roots, its section plane, the size of its
 * coordinate cells and its bounds. Most of this needs no drawing; the bounds do, as they come from
 * regenerated nodes.
 */
#include "ModelFixture.h"
#include "host/ZxArray.h"
#include "model/GsVisitorBounds.h"
#include "render/geometry/ALocale.h"
#include "worlds/GsLocaleStrategy.h"

namespace {

using ModelTest = ModelFixture;

// Additions of the same root are counted: after two, the first removal leaves the node in the
// cache and the second takes it out. Null and a drawable that is no root are refused. The one
// reference left in the end is the local one.
TEST_P(ModelTest, CountsItsRoots) {
    Entity* entity = add();
    EXPECT_FALSE(model->addRoot(nullptr));
    EXPECT_FALSE(model->eraseRoot(entity));
    EXPECT_TRUE(model->addRoot(entity));
    EXPECT_TRUE(model->addRoot(entity));
    const GsPtr<GsNode> root = findNodeForDrawable(entity);
    EXPECT_TRUE(model->eraseRoot(entity));
    EXPECT_TRUE(model->cache().contains(*root));
    EXPECT_TRUE(model->eraseRoot(entity));
    EXPECT_FALSE(model->cache().contains(*root));
    EXPECT_EQ(root->refCount(), 1u);
    EXPECT_FALSE(model->eraseRoot(entity));
}

TEST_P(ModelTest, RefusesSectionsThatAreNone) {
    const ZxGeVector3d up = ZxGeVector3d::kZAxis;
    ZxArray<ZxGePoint3d> line, point;
    line.append({0, 0, 0});
    line.append({1, 0, 0});
    point.append({0, 0, 0});
    EXPECT_TRUE(model->setSection(line, up));
    model->setSectionEnabled(1);
    // One point is no line, a normal of length 2 is no unit vector, and a normal along x lies in
    // the direction of the line.
    for (const auto& [points, normal] :
         {std::pair(&point, up), std::pair(&line, up * 2.0), std::pair(&line, ZxGeVector3d(1, 0, 0))}) {
        // Switched on again each time, so that it is this refusal that turns it off.
        model->setSectionEnabled(1);
        EXPECT_FALSE(model->setSection(*points, normal));
        EXPECT_FALSE(model->isSectionEnabled());
    }
}

// An empty drawing gets cells of 0.001 / 1e-7 = 10000; one that extends over 1e6 gets 1e6. The
// strategy is kept when the extents grow, since nodes already made rely on it, and is chosen anew
// after an invalidation.
TEST_P(ModelTest, CoordinateCellsFollowTheDrawing) {
    GsLocaleStrategy* small = model->localeStrategy();
    EXPECT_EQ(small->strategy()->CellSize(), 0.001 / 1e-7);
    EXPECT_EQ(model->localeStrategy(), small);
    Entity* large = add();
    large->extents = ZxDbExtents({0, 0, 0}, {1e6, 10, 10});
    db.updateExtents();
    EXPECT_EQ(model->localeStrategy(), small) << "until all is regenerated";
    model->invalidate(ZxGsModel::kHintAll);
    EXPECT_EQ(model->localeStrategy()->strategy()->CellSize(), 1e6);
}

// A node not yet regenerated makes the bounds invalid and adds nothing to them. After drawing they
// span exactly the two ends of the line, and the cache agrees with the visitor.
TEST_P(ModelTest, BoundsNeedValidNodes) {
    Entity* entity = add();
    entity->world = {script::line({1, 2, 3}, {4, 5, 6})};
    GsVisitorBounds before;
    node->accept(before);
    EXPECT_FALSE(before.isValid());
    EXPECT_TRUE(before.bounds().isEmpty());
    draw();
    GsVisitorBounds after;
    node->accept(after);
    EXPECT_TRUE(after.isValid());
    EXPECT_EQ(after.bounds(), GsBounds({1, 2, 3}, {4, 5, 6}));
    EXPECT_EQ(model->cache().bounds(), after.bounds());
}

INSTANTIATE_TEST_SUITE_P(InlineAndThreaded, ModelTest, testing::Bool());

} // namespace
