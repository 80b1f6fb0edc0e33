/*
 * Builds the same scene twice, with threading off and on, and turns the resulting nodes into lines
 * of text that must be equal. The text has class names, nesting and flags, so a difference in any
 * of these shows up as a differing line.
 */
#include "ModelFixture.h"
#include "drawables/containers/GsAttributeContainer.h"
#include "host/ZxDbEntityClasses.h"
#include "host/ZxDbLayerTableRecord.h"
#include "model/regeneration/GsViewportDrawContainer.h"

#include <sstream>

namespace {

using Lines = std::vector<std::string>;

/// The nodes of a scene as text, one line a drawable, nested ones indented.
void describe(const GsDrawable* drawable, int depth, Lines& lines) {
    // Null results add no line, and the depth limit ends the descent should nodes lead back to
    // themselves.
    if (!drawable || depth > 12)
        return;
    // How results come about: these needn't agree.
    constexpr uint32_t kRoad = GsNodeFlag::kOpen | GsNodeFlag::kRegenerating;
    std::ostringstream line;
    line << std::string(size_t(depth) * 2, ' ') << drawable->className();
    const auto* node = drawable->isKindOf(GsDrawableType::StdGenericNode)
                           ? static_cast<const GsStdGenericNode*>(static_cast<const GsNode*>(drawable))
                           : nullptr;
    // The flags in kRoad tell of work under way and are masked out; the rest must match bit by
    // bit.
    if (node)
        line << std::hex << " " << (node->flags() & ~kRoad) << " " << node->flags2();
    lines.push_back(line.str());
    if (node) {
        // Always in this order, so that equal trees give equal text.
        describe(node->worldResults(), depth + 1, lines);
        describe(node->children(), depth + 1, lines);
        describe(node->viewportResults(), depth + 1, lines);
    } else if (drawable->isKindOf(GsDrawableType::Container)) {
        const auto* container = static_cast<const GsContainer*>(drawable);
        for (size_t i = 0; i < container->childCount(); ++i)
            describe(container->childAt(i), depth + 1, lines);
    }
}

// Each entity leads to another shape of nodes: one colour, a change of colour between two
// primitives, invisible ones with and without nesting, a hatch, content per view, and a block with
// its insert.
Lines nodesOf(bool threaded) {
    ModelScene scene(threaded);
    using Entity = ModelScene::Entity;
    const auto line = script::line({0, 0, 0}, {1, 0, 0});
    scene.add()->world = {script::color(1), line};
    scene.add()->world = {script::color(1), line, script::color(2), script::circle({0, 0, 0}, 2)};
    scene.add()->flags = kEntity | kInvisible;
    scene.add()->flags = kEntity | kUsesNesting | kInvisible;
    scene.db.addEntity(std::make_unique<ScriptedEntity<ZxDbHatch>>())->world = {line};

    Entity* perView = scene.add();
    perView->flags = kEntity | kViewportDrawPerView;
    perView->worldComplete = false;
    perView->viewport = {line};

    // Says that its world content is incomplete but has no viewport script, so there is a request
    // for viewport results and nothing to put there.
    Entity* emptyPerView = scene.add();
    emptyPerView->worldComplete = false;

    ZxDbBlockTableRecord* block = scene.db.addBlock(L"Door");
    scene.add(block->objectId())->world = {line};
    auto insert = std::make_unique<ScriptedEntity<ZxDbBlockReference>>();
    insert->flags = kEntity | kUsesNesting;
    insert->world = {script::draw(block)};
    scene.db.addEntity(std::move(insert));

    scene.draw();
    scene.draw();
    Lines lines;
    describe(scene.node.get(), 0, lines);
    return lines;
}

} // namespace

TEST(SameNodes, WithThreadingOffAndOn) {
    const Lines inlineNodes = nodesOf(false);
    // Two empty lists would be equal as well; this makes sure that there is something to compare.
    EXPECT_GT(inlineNodes.size(), 20u);
    EXPECT_EQ(nodesOf(true), inlineNodes);
}
