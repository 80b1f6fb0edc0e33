/*
 * Checks the containers that group drawables: their boxes, the owning of children, the merging of
 * attributes, the moving of nodes and the clones made for highlighting. Most tests fill a plain
 * container, some turn it into an indexed or optimized form, and then read the children back by
 * pointer. Order within a container matters, since a transform or colour acts on the children that
 * follow it. Reference counts show whether a container has let go of a child.
 */
#include "DrawableFixture.h"

#include "common/GsMatrixHelpers.h"
#include "drawables/attributes/GsAttributeCache.h"
#include "drawables/containers/GsAttributeContainer.h"
#include "drawables/containers/GsIndexedGeomContainer.h"
#include "drawables/containers/GsOptimizedGeomContainer.h"
#include "drawables/containers/GsStdContainer.h"
#include "host/ZxGeMatrix3d.h"
#include "model/regeneration/GsRegenTypesContainer.h"
#include "model/regeneration/GsTessellation.h"

#include <string>

namespace {

GsAttributeCache& cache() { return GsAttributeCache::get(); }

GsPtr<GsStdContainer> containerOf(const GsDrawableList& children) {
    GsPtr<GsStdContainer> container = GsStdContainer::acquire();
    for (const auto& child : children)
        container->addChild(child.get());
    return container;
}

// Slots without a child are skipped, so the result lists the children in order but not their
// positions.
std::vector<GsDrawable*> childrenOf(const GsContainer& container) {
    std::vector<GsDrawable*> children;
    for (size_t i = 0; i < container.childCount(); ++i)
        if (GsDrawable* child = container.childAt(i))
            children.push_back(child);
    return children;
}

TEST(Container, keepsTheBoxAroundItsChildren) {
    const GsPtr<GsDrawable> left = new BoxGeometry(box(0, 1)), middle = new BoxGeometry(box(1, 2)),
                            right = new BoxGeometry(box(5, 9));
    // The colour has no extent, so 0 to 9 comes from the three boxes alone. Removing the right one
    // must shrink the box to 0 to 2 and give up the reference: a count of 1 is the test's own
    // pointer.
    const GsPtr<GsStdContainer> container = containerOf({left, middle, right, cache().colorByLayer});
    EXPECT_EQ(container->bounds(), box(0, 9));
    container->removeChild(right.get());
    EXPECT_EQ(container->bounds(), box(0, 2));
    EXPECT_EQ(right->refCount(), 1u);
    container->removeAllChildren();
    EXPECT_TRUE(container->bounds().isEmpty());
}

TEST(Container, measuresChildrenThroughTransformsAmongThem) {
    const GsPtr<GsDrawable> push = new GsPushTransform(ZxGeMatrix3d::translation({10, 0, 0}));
    const GsPtr<GsDrawable> moved = new BoxGeometry(box(0, 1)), plain = new BoxGeometry(box(3, 4));
    // The push shifts moved from 0..1 to 10..11, and the pop ends that before plain at 3..4, so
    // the whole is 3..11. Without plain the box must be worked out again and gives 10..11.
    const GsPtr<GsStdContainer> container = containerOf({push, moved, cache().popTransform, plain});
    EXPECT_EQ(container->bounds(), box(3, 11));
    container->removeChild(plain.get());
    EXPECT_EQ(container->bounds(), box(10, 11));
}

TEST(Container, recyclesPlainOnes) {
    GsPtr<GsStdContainer> container = containerOf({cache().white});
    container->setFlags(1);
    container->setInheritedFlag(true);
    const GsStdContainer* place = container.get();
    // Dropping the last reference hands the container back, and the next acquire() returns the
    // same address with flags and children cleared. The old pointer serves for comparison alone.
    container = nullptr;
    container = GsStdContainer::acquire();
    EXPECT_EQ(container.get(), place);
    EXPECT_EQ(container->refCount(), 1u);
    EXPECT_TRUE(container->isEmpty());
    EXPECT_FALSE(container->testFlags(~0u) || container->inheritedFlag());
}

TEST(Container, dropsColorsThatChangeNothing) {
    const GsPtr<GsDrawable> line = new BoxGeometry(box(0, 1));
    const std::map<char, GsPtr<GsDrawable>> kinds = {{'r', cache().indexColorAttribute(1)},
                                                     {'b', cache().indexColorAttribute(5)},
                                                     {'w', cache().lineWeightAttribute(30)},
                                                     {'-', line}};
    // In the strings r and b are colours, w is a line weight and - is geometry. A repeated colour
    // goes, as in r-r-r- to r---, and so does the last colour of r--b, with nothing behind it. But
    // r-r and -r-r- stay as they are, so not every repeat is removed.
    const std::pair<std::string, std::string> cases[] = {
        {"r-r-r-", "r---"},      {"r-b-", "r-b-"},   {"r-r", "r-r"},     {"r--b", "r--"},
        {"r-b-b-r-", "r-b--r-"}, {"r-wr-", "r-wr-"}, {"-r-r-", "-r-r-"},
    };
    for (const auto& [before, after] : cases) {
        GsDrawableList children;
        for (const char kind : before)
            children.push_back(kinds.at(kind));
        const GsPtr<GsStdContainer> container = containerOf(children);
        container->compactAttributes();
        std::string result;
        for (const GsDrawable* child : childrenOf(*container))
            for (const auto& [kind, drawable] : kinds)
                if (drawable == child)
                    result += kind;
        EXPECT_EQ(result, after) << before;
    }
}

TEST(Container, optimizedFormsKeepEveryChild) {
    struct Case {
        uint32_t flags;
        uint32_t type;
    };
    for (const Case& form : {Case{0, GsDrawableType::OptimizedGeomContainer},
                             Case{GsContainer::kAsTessellation, GsDrawableType::Tessellation},
                             Case{GsContainer::kAsModifierSet, GsDrawableType::GeometryModifierSet}}) {
        const GsPtr<GsDrawable> line = new BoxGeometry(box(0, 1));
        GsPtr<GsContainer> container = containerOf({line});
        container->setFlags(form.flags);
        // Assigning the result drops the plain container, so the line's count is 2: the test's
        // pointer and the new form. Letting that go must bring it to 1.
        container = container->optimized(nullptr, 0, nullptr);
        EXPECT_EQ(container->drawableType(), form.type);
        EXPECT_EQ(container->bounds(), box(0, 1));
        EXPECT_EQ(line->refCount(), 2u);
        container = nullptr;
        EXPECT_EQ(line->refCount(), 1u);
    }
}

TEST(Container, movesNodesInOrder) {
    struct Case {
        int node, anchor;
        uint32_t mode;
        const char* after;
    };
    // Mode 0 puts the node before the anchor, 1 behind it and 2 swaps the two; with no anchor, 0
    // means the front and 1 the end. So {0, 2, 1} takes a behind c and gives bcad. A node as its
    // own anchor and mode 7 are refused, shown by a null order, and must leave abcd.
    const Case cases[] = {{0, 2, 1, "bcad"},  {3, 1, 0, "adbc"}, {0, -1, 1, "bcda"}, {3, -1, 0, "dabc"},
                          {3, -1, 1, "abcd"}, {0, 2, 2, "cbad"}, {1, 1, 0, nullptr}, {1, -1, 7, nullptr}};
    for (const bool indexed : {false, true}) {
        for (const Case& move : cases) {
            std::vector<GsPtr<PlainNode>> nodes;
            GsDrawableList children;
            for (uint64_t i = 0; i < 4; ++i)
                children.push_back(nodes.emplace_back(new PlainNode(0)));
            const GsPtr<GsStdContainer> source = containerOf(children);
            GsPtr<GsContainer> container = source;
            if (indexed)
                container = new GsIndexedGeomContainer(*source);
            const bool moved = container->moveChild(*nodes[move.node],
                                                    move.anchor < 0 ? nullptr : nodes[move.anchor].get(), move.mode);
            EXPECT_EQ(moved, move.after != nullptr);
            std::string order;
            for (const GsDrawable* child : childrenOf(*container))
                for (size_t i = 0; i < nodes.size(); ++i)
                    if (nodes[i].get() == child)
                        order += char('a' + i);
            EXPECT_EQ(order, move.after ? move.after : "abcd") << indexed;
        }
    }
}

TEST(Container, movesContentInPlaceOnlyAsAWhole) {
    const ZxGeMatrix3d matrix = ZxGeMatrix3d::translation({10, 0, 0});
    const GsPtr<BoxGeometry> line = new BoxGeometry(box(0, 1)), inside = new BoxGeometry(box(0, 1)),
                             last = new BoxGeometry(box(0, 1));
    inside->movable = false; // its transform is moved instead
    const GsPtr<GsPushTransform> push = new GsPushTransform(ZxGeMatrix3d::translation({1, 0, 0}));
    const GsPtr<GsStdContainer> source = containerOf({cache().white, line, push, inside, cache().popTransform, last});
    const GsPtr<GsContainer> container = new GsIndexedGeomContainer(*source);

    // last comes after line in the container, yet its refusal must leave line at 0..1: the move is
    // all or nothing.
    last->movable = false;
    EXPECT_FALSE(container->transformChildren(matrix));
    EXPECT_EQ(line->box, box(0, 1));
    last->movable = true;
    EXPECT_TRUE(container->transformChildren(matrix));
    EXPECT_EQ(line->box, box(10, 11));
    EXPECT_EQ(last->box, box(10, 11));
    // inside sits under the push, so its own box stays and the push takes up the shift: 1 + 10 =
    // 11.
    EXPECT_EQ(inside->box, box(0, 1));
    EXPECT_EQ(copyKvMatrixToGeMatrix(push->matrix())(0, 3), 11.0);
}

TEST(Container, clonesWhatCarriesAMarker) {
    const GsPtr<GsDrawable> marked = new BoxGeometry(box(0, 1), 7), other = new BoxGeometry(box(0, 1), 8);
    const GsPtr<GsStdContainer> source = containerOf({cache().white, marked, other});
    const GsPtr<GsContainer> container = new GsOptimizedGeomContainer(*source);
    // Marker 1 belongs to no child, so there is no clone. With 7 added, the clone holds marked and
    // the colour before it, but not other.
    EXPECT_FALSE(container->cloneForSubHighlight({1}));
    const GsPtr<GsContainer> clone = container->cloneForSubHighlight({1, 7});
    ASSERT_TRUE(clone);
    EXPECT_EQ(childrenOf(*clone), (std::vector<GsDrawable*>{cache().white.get(), marked.get()}));

    const GsPtr<GsContainer> types = new GsRegenTypesContainer(container, nullptr);
    const GsPtr<GsContainer> typesClone = types->cloneForSubHighlight({7});
    ASSERT_TRUE(typesClone);
    EXPECT_EQ(typesClone->childCount(), 2u);
    // Type 1 has nothing to drop here and answers false; type 5 answers true and leaves the
    // container empty.
    EXPECT_FALSE(types->invalidateRegenType(1, nullptr));
    EXPECT_TRUE(types->invalidateRegenType(5, nullptr));
    EXPECT_TRUE(types->isEmpty());
}

TEST(AttributeContainer, keepsTheLastLineWeightAndSharesEqualOnes) {
    const GsPtr<GsDrawable> first = cache().lineWeightAttribute(10), second = cache().lineWeightAttribute(20);
    const auto make = [&](const GsDrawableList& children) {
        GsPtr<GsAttributeContainer> container = GsAttributeContainer::acquire();
        for (const auto& child : children)
            container->addChild(child.get());
        return container;
    };
    const GsPtr<GsAttributeContainer> container = make({first, cache().white, second});
    // The container itself is changed, so the result is not needed: the weight 10 goes, as 20
    // comes later.
    container->optimized(nullptr, 0, nullptr);
    EXPECT_EQ(childrenOf(*container), (std::vector<GsDrawable*>{cache().white.get(), second.get()}));

    EXPECT_EQ(shareAttributeContainer(container), container);
    // Sharing answers with the earlier container of equal contents, here the white and 20 left by
    // optimized(), instead of the new one.
    EXPECT_EQ(shareAttributeContainer(make({cache().white, cache().lineWeightAttribute(20)})), container);
    EXPECT_FALSE(shareAttributeContainer(make({cache().white})) == container);
    EXPECT_EQ(shareAttributeContainer(make({cache().white, second})), container) << "others came between";
    shareAttributeContainer(nullptr);
}

TEST(TessellationSet, ordersByDeviation) {
    const GsPtr<GsTessellationSet> set = new GsTessellationSet();
    std::vector<double> order;
    for (const double deviation : {0.5, 2.0, 1.0}) {
        GsPtr<GsTessellation> tessellation = new GsTessellation();
        tessellation->setParameter(1, deviation);
        // The boxes differ so that the bounds tell their source: a union would reach 2.0, whereas
        // the set must report the box of the smallest deviation, 0..0.5. Children come out from
        // the largest deviation to the smallest, and index 3 lies past the end and gives null.
        set->addTessellation(tessellation, box(0, deviation));
    }
    for (size_t i = 0; i < set->childCount(); ++i)
        order.push_back(static_cast<GsTessellation*>(set->childAt(i))->parameterValue());
    EXPECT_EQ(order, (std::vector<double>{2.0, 1.0, 0.5}));
    EXPECT_EQ(set->bounds(), box(0, 0.5));
    EXPECT_EQ(set->childAt(3), nullptr);
}

} // namespace
