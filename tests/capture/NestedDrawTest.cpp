/*
 * Checks what happens when an entity draws others from its own script. The whole draws the part
 * twice and then itself; the test then looks up their nodes and compares the children. The part
 * must get one node, used in both places, and leave no trace in the traits of the whole.
 */
#include "capture/DrawableText.h"
#include "model/ModelFixture.h"
#include "scene/GsContainer.h"

using NestedDrawTest = ModelFixture;

namespace {

// Needs an entity that has been drawn, as its node is used without a check.
const GsContainer& childrenOf(const ZxGiDrawable& drawable) {
    return *static_cast<const GsStdGenericNode*>(findNodeForDrawable(&drawable))->childContainer();
}

} // namespace

// What a part says about itself and where it goes ends with it; the part is one node wherever it is drawn.
TEST_P(NestedDrawTest, PartsAreNodesOfTheirOwn) {
    Entity part;
    part.world = {script::marker(9), script::color(3), script::line({0, 0, 0}, {1, 0, 0}),
                  script::pushTransform(ZxGeMatrix3d::translation({1, 0, 0}))};
    Entity* whole = add();
    whole->world = {script::fill(kFillNever), script::marker(5),   script::line({0, 5, 0}, {1, 5, 0}),
                    script::draw(&part),      script::draw(&part), script::line({7, 7, 0}, {8, 7, 0}),
                    script::draw(whole)};
    draw();

    // Marker 5 is back after the parts, and drawing itself has added nothing.
    EXPECT_EQ(describeChildren(childrenOf(*whole)), "GsPolyline 0,5 1,5#5\nGsStdGenericNode\nGsStdGenericNode\n"
                                                    "GsPolyline 7,7 8,7#5\n");
    const GsNode* partNode = findNodeForDrawable(&part);
    EXPECT_EQ(childrenOf(*whole).childAt(1), partNode);
    EXPECT_EQ(childrenOf(*whole).childAt(2), partNode);
    // The transform that the part left open is closed within its own node.
    EXPECT_EQ(describeChildren(childrenOf(part)),
              "GsColorAttribute 3:3\nGsPolyline 0,0 1,0#9\nGsPushTransform 1,0\nGsPopTransform\n");
    EXPECT_EQ(part.worldDraws, 1);
}

INSTANTIATE_TEST_SUITE_P(Inline, NestedDrawTest, testing::Values(false));
