/*
 * Calls drawObjectNow and node regeneration directly, without a walk over the scene, and counts
 * which callbacks of a scripted drawable run for a given set of request bits. The fixture prepares
 * the view's walk once, so that a single call has the model and viewport data it needs. Each test
 * then adds objects to the database, wraps them in nodes and looks at what reached the stream or
 * the node. Entities, layers, linetypes, backgrounds and materials differ in how they treat
 * requests, content and failures.
 */
#include "model/ModelFixture.h"

#include "drawables/attributes/GsAttributes.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxGiBackgroundTraits.h"
#include "host/ZxGiMaterialTraits.h"
#include "model/attributes/GsLayerNode.h"
#include "model/attributes/GsMaterialNode.h"
#include "model/regeneration/drawDrawableGsPath.h"
#include "scene/GsLinetypeNode.h"
#include "shading/GsBackground.h"

namespace {

using Job = GsCaptureJob;

// No walk sets the model here, so the constructor does it by hand and publishes the viewport
// snapshot before the first draw.
struct DrawableRequests : ModelScene, testing::Test {
    DrawableRequests() : ModelScene(false) {
        view->walk().model = model;
        view->publishViewportSnapshot(true);
    }
    // Runs before the destructor of ModelScene, which deletes the view and the model; the walk
    // must have let go of the model by then.
    ~DrawableRequests() override { view->walk().model = nullptr; }
};

} // namespace

// Requests are a wish, not an order. Complete world content drops the viewport draw even when
// asked for (1, 0), while incomplete content gets it unasked (1, 1). An invisible entity draws
// nothing, unless it also uses nesting: then both draws happen.
TEST_F(DrawableRequests, entitiesDrawWhatIsAskedAndNeeded) {
    constexpr uint32_t all = Job::kSetAttributes | Job::kWorldDraw | Job::kViewportDraw;
    const struct {
        uint32_t requests, flags;
        bool complete;
        int worldDraws, viewportDraws;
    } cases[] = {
        {Job::kSetAttributes | Job::kWorldDraw, kEntity, true, 1, 0},
        {all, kEntity, true, 1, 0},
        {Job::kSetAttributes | Job::kWorldDraw, kEntity, false, 1, 1}, // incomplete content is never left so
        {Job::kViewportDraw, kEntity, false, 0, 1},
        {all, kInvisible, false, 0, 0},
        {all, kInvisible | kUsesNesting, false, 1, 1},
    };
    for (const auto& each : cases) {
        // The pointer difference is the index of the case, which names it in a failure message.
        SCOPED_TRACE(&each - cases);
        Entity* entity = add();
        entity->flags = each.flags;
        entity->worldComplete = each.complete;
        entity->world = {script::line({0, 0, 0}, {1, 0, 0})};
        entity->viewport = {script::line({0, 0, 0}, {0, 1, 0})};
        const GsPtr<GsNode> node(GsStdGenericNode::create(*entity).get());
        GsRegenStream stream;
        ASSERT_TRUE(drawObjectNow(*node, *view, each.requests, stream));
        EXPECT_EQ(entity->worldDraws, each.worldDraws);
        EXPECT_EQ(entity->viewportDraws, each.viewportDraws);
        // Each script makes one line, so a list holds as many items as there were draws: none for
        // a callback that was skipped.
        EXPECT_EQ(stream.lists[GsRegenStream::kWorld].items.size(), size_t(each.worldDraws));
        EXPECT_EQ(stream.lists[GsRegenStream::kViewport].items.size(), size_t(each.viewportDraws));
    }
}

// Unlike an entity, a layer with incomplete world content isn't given a viewport draw unasked: the
// third case stays at 1, 0. Complete content still suppresses one that was asked for, as the
// second case shows.
TEST_F(DrawableRequests, layersDrawForTheViewportWhenAskedOnly) {
    const struct {
        uint32_t requests;
        bool complete;
        int worldDraws, viewportDraws;
    } cases[] = {
        {Job::kWorldDraw | Job::kViewportDraw, false, 1, 1},
        {Job::kWorldDraw | Job::kViewportDraw, true, 1, 0},
        {Job::kSetAttributes | Job::kWorldDraw, false, 1, 0},
        {Job::kViewportDraw, false, 0, 1},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(&each - cases);
        auto* layer = db.add(std::make_unique<ScriptedEntity<ZxDbObject>>(), db.modelSpace());
        // This would stop an entity without nesting. A layer is drawn regardless, and its flags
        // aren't even queried, hence the count of 0 below.
        layer->flags = kInvisible;
        layer->worldComplete = each.complete;
        GsLayerNode node(layer->objectId());
        GsRegenStream stream;
        ASSERT_TRUE(drawObjectNow(node, *view, each.requests, stream));
        EXPECT_EQ(layer->worldDraws, each.worldDraws);
        EXPECT_EQ(layer->viewportDraws, each.viewportDraws);
        EXPECT_EQ(layer->logicalFlagCalls, 0);
    }
}

// The three built-in linetypes are recognised when the node regenerates; an ordinary one with
// dashes ends up without any of the flags.
TEST_F(DrawableRequests, linetypesTellWhatTheyStandFor) {
    auto* dashes = db.addLinetype(L"Dashes", {1.0, -0.5});
    const std::pair<ZxDbObjectId, uint32_t> cases[] = {{db.byLayerLinetype(), GsLinetypeNode::kByLayer},
                                                       {db.byBlockLinetype(), GsLinetypeNode::kByBlock},
                                                       {db.continuousLinetype(), GsLinetypeNode::kContinuous},
                                                       {dashes->objectId(), 0}};
    for (const auto& [id, flags] : cases) {
        GsLinetypeNode node(id);
        ASSERT_TRUE(node.regenerate(*view));
        EXPECT_EQ(node.linetypeFlags(), flags);
    }
}

// The type of the drawable decides whether a background comes about, not the class of the node: a
// linetype node carries all of them here. Types that are no background still draw successfully but
// describe nothing, which counts as -1.
TEST_F(DrawableRequests, onlyBackgroundsAreBackgrounds) {
    const std::pair<uint32_t, int> cases[] = {
        {kSolidBackground, GsBackground::kSolid}, {kSkyBackground, GsBackground::kSky}, {9, -1}, {kWebLight, -1}};
    for (const auto& [type, made] : cases) {
        auto* object = db.add(std::make_unique<ScriptedEntity<ZxDbObject>>(), db.modelSpace());
        object->type = type;
        GsLinetypeNode node(object->objectId());
        GsRegenStream stream;
        ASSERT_TRUE(drawObjectNow(node, *view, Job::kBackground, stream));
        const GsPtr<GsBackground> background = stream.described<GsBackground>();
        EXPECT_EQ(background ? int(background->backgroundType()) : -1, made) << type;
    }
}

// The exception must not leave regenerate, and the opacity set before it must reach the material's
// record.
TEST_F(DrawableRequests, aMaterialThatThrowsKeepsWhatItHasSaid) {
    auto* object = db.add(std::make_unique<ScriptedEntity<ZxDbObject>>(), db.modelSpace());
    object->attributes = {[](ZxGiDrawableTraits& traits) {
        // With traits of another kind the cast itself would throw, before the opacity is set, and
        // the last check would notice.
        dynamic_cast<ZxGiMaterialTraits&>(traits).setOpacity(0.25, ZxGiMaterialMap());
        throw std::runtime_error("half a material");
    }};
    GsMaterialNode node(object->objectId(), GsMaterialNode::kOrdinary);
    EXPECT_TRUE(node.regenerate(*view));
    const auto* material = static_cast<const GsMaterial*>(node.findChildByType(GsDrawableType::Material));
    EXPECT_FLOAT_EQ(material->record()->opacity, 0.25f);
}
