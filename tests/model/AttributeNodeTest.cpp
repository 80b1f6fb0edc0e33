/*
 * Checks how layers, linetypes, visual styles and render objects of a database reach the traits
 * that are in force while entities draw. Most tests fill the database, give an entity a script
 * that notes the view's traits, call draw and compare the notes afterwards. Others fetch a node
 * for an object and draw it by hand, for which the walk must know the model. What has been drawn
 * before is marked as changed or invalid so that it is read again.
 */
#include "model/ModelFixture.h"

#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxDbLumexRenderSettings.h"
#include "host/ZxDbSymbolUtilities.h"
#include "host/ZxGiMaterialTexture.h"
#include "host/ZxGiRenderEnvironmentTraits.h"
#include "host/ZxGiVisualStyleTraits.h"
#include "images/GsImageFiles.h"
#include "imaging/Image.h"
#include "model/attributes/GsLayerNode.h"
#include "model/attributes/GsRenderNodes.h"
#include "model/attributes/GsViewportNode.h"
#include "scene/GsLinetypeNode.h"
#include "scene/state/GsColorResolution.h"

#include <filesystem>

namespace {

struct AttributeNodes : ModelFixture {
    /// What is in force when the entity draws.
    struct Seen {
        uint32_t color = 0, layerState = 0;
        int32_t lineWeight = 0;
        const GsNode* linetype = nullptr;
    };
    // The script runs during draw and writes through the reference, so seen must outlive the
    // drawing. An entity that never draws leaves the defaults, among them the colour 0, which a
    // resolved opaque colour cannot equal.
    Entity* addTo(ZxDbObjectId layer, Seen& seen, ZxDbObjectId block = {}) {
        Entity* entity = add(block);
        entity->setLayerId(layer);
        entity->world = {[this, &seen](ZxGiSubEntityTraits&, ZxGiWorldGeometry&) {
            const GsTraitsStack& traits = view->traits();
            seen = {resolveColor(*view, GsColorValue::byLayer()), traits.bundle().common().layerState.value,
                    traits.bundle().common().byLayerLineWeight.value.weight, traits.top().linetypeNode.value};
        }};
        return entity;
    }
    constexpr static uint32_t kShown = GsAttributeBundle::kShown | GsAttributeBundle::kShown2;
};

} // namespace

TEST_P(AttributeNodes, entitiesTakeWhatTheirLayerSays) {
    auto* walls = db.addLayer(L"Walls", ZxCmEntityColor(0xC2102030));
    walls->values.lineWeight = 50;
    auto* hidden = db.addLayer(L"Hidden", ZxCmEntityColor(0xC2405060));
    hidden->setFrozen(true);
    Seen onWalls, onHidden;
    addTo(walls->objectId(), onWalls);
    addTo(hidden->objectId(), onHidden);
    draw();
    EXPECT_EQ(onWalls.color, 0xFF102030u);
    EXPECT_EQ(onWalls.lineWeight, 50);
    EXPECT_EQ(onWalls.layerState & kShown, kShown);
    // Freezing the layer does not keep the script from running: the colour still arrives, and only
    // the bit in layerState tells that nothing is to be shown.
    EXPECT_EQ(onHidden.color, 0xFF405060u);
    EXPECT_EQ(onHidden.layerState & GsAttributeBundle::kShown, 0u);
}

TEST_P(AttributeNodes, linetypesByLayerFollowTheLayer) {
    auto* dashes = db.addLinetype(L"Dashes", {1.0, -0.5});
    auto* layer = db.addLayer(L"Centre");
    layer->values.linetype = dashes->objectId();
    Seen seen;
    Entity* entity = addTo(layer->objectId(), seen);
    entity->setLinetypeId(db.byLayerLinetype());
    draw();
    ASSERT_TRUE(seen.linetype);
    EXPECT_EQ(static_cast<const GsLinetypeNode*>(seen.linetype)->name(), L"Dashes");
}

TEST_P(AttributeNodes, whatAnEntitySetBeforeItsLayerStays) {
    auto* dashes = db.addLinetype(L"Dashes", {1.0, -0.5});
    auto* dots = db.addLinetype(L"Dots", {0.0, -0.5});
    auto* layer = db.addLayer(L"Centre");
    layer->values.linetype = dashes->objectId();
    std::vector<std::wstring> seen;
    Entity* entity = add();
    entity->world = {[&](ZxGiSubEntityTraits& traits, ZxGiWorldGeometry&) {
        // The order matters: the linetype is set first, and the layer that follows brings its own,
        // Dashes, which must not replace it.
        traits.setLineType(dots->objectId());
        traits.setLayer(layer->objectId());
        const GsNode* linetype = view->traits().top().linetypeNode.value;
        seen.push_back(linetype ? static_cast<const GsLinetypeNode*>(linetype)->name() : L"");
    }};
    draw(); // reads the layer
    // Has the script run a second time, now with the layer already known; the comparison expects
    // one entry from each draw.
    entity->changed();
    draw(); // knows it
    EXPECT_EQ(seen, std::vector<std::wstring>(2, L"Dots"));
}

TEST_P(AttributeNodes, partialVisualStylesKeepTheRest) {
    auto* object = db.add(std::make_unique<ScriptedEntity<ZxDbObject>>(), db.modelSpace());
    ZxGiVisualStyle style(8);
    // Holds style by reference, so each draw of the node reads the values set most recently.
    object->attributes = {
        [&](ZxGiDrawableTraits& traits) { dynamic_cast<ZxGiVisualStyleTraits&>(traits).setStyle(style); }};
    const GsPtr<GsVisualStyleNode> styleNode = getOrCreateVisualStyleNode(*model, object->objectId());
    ASSERT_TRUE(styleNode);
    const auto drawStyle = [&] {
        // Without this the node could keep what it read before, and later changes to style would
        // go unnoticed. The model is set on the walk just for the draw, and the result is a copy
        // that later draws leave alone.
        styleNode->invalidateSelf(0);
        view->walk().model = model;
        styleNode->draw(*view);
        view->walk().model = nullptr;
        return view->traits().bundle().uncommon().style().value.misc();
    };
    style.setTrait(ZxGiVisualStyle::kEdgeOverhang, 9);
    style.setTrait(ZxGiVisualStyle::kSilhouetteWidth, 4);
    EXPECT_EQ(drawStyle().prop21Value, 4);
    EXPECT_FALSE(styleNode->isPartial());

    // Sets the operation of every property to 0 before one trait is given again. The overhang must
    // then change from 9 to 7, while the silhouette width keeps the 4 of the draw before.
    for (int property = 0; property < ZxGiVisualStyle::kPropertyCount; ++property)
        style.setOperation(property, 0);
    style.setTrait(ZxGiVisualStyle::kEdgeOverhang, 7);
    EXPECT_EQ(drawStyle().prop18Value, 7);
    EXPECT_EQ(drawStyle().prop21Value, 4) << "left as it was";
    EXPECT_TRUE(styleNode->isPartial());
}

TEST_P(AttributeNodes, renderObjectsAreRead) {
    auto* settings = db.add(std::make_unique<ZxDbLumexRenderSettings>(), db.modelSpace());
    settings->values.renderTime = 3;
    auto* fog = db.add(std::make_unique<ScriptedEntity<ZxDbObject>>(), db.modelSpace());
    const std::filesystem::path file = std::filesystem::path(testing::TempDir()) / "sky.png";
    uint32_t pixels[6] = {};
    // Three pixels of 4 bytes make the row length of 12, and two such rows use up the 6 values.
    const Imvo::Image image(pixels, sizeof pixels, 12, {3, 2}, std::make_shared<Imvo::RgbModel>(1, 2));
    ASSERT_EQ(saveImageFile(image, file.wstring().c_str()), nullptr);
    fog->attributes = {[&](ZxGiDrawableTraits& traits) {
        auto& environment = dynamic_cast<ZxGiRenderEnvironmentTraits&>(traits);
        EXPECT_EQ(environment.fogValue1(), 0.0);
        environment.setFogColor(ZxCmEntityColor(0xC20A141E));
        EXPECT_EQ(environment.fogColor().word, 0xC20A141Eu);
        // The texture dies with this script while the picture is checked later, so the environment
        // has to take what it needs during the call.
        ZxGiImageFileTexture sky;
        sky.setSourceFileName(file.wstring());
        environment.setEnvironmentMap(&sky);
    }};
    view->walk().model = model;
    const GsPtr<GsNode> settingsNode = getOrCreateRenderSettingsNode(*model, settings->objectId());
    const GsPtr<GsNode> fogNode = getOrCreateRenderEnvironmentNode(*model, fog->objectId());
    settingsNode->draw(*view);
    EXPECT_FALSE(settingsNode->isValid()) << "no picture is being traced";
    EXPECT_TRUE(settingsNode->regenerate(*view));
    fogNode->draw(*view);
    view->walk().model = nullptr;
    // The render time of 3 arrives as 3 * 60 = 180.
    EXPECT_EQ(static_cast<GsRenderSettingsNode&>(*settingsNode).settings().data.goal, 180u);
    // The colour 0A141E has 0x14 = 20 as its green part, on a scale that is not reduced to 0 to 1.
    EXPECT_EQ(static_cast<GsRenderEnvironmentNode&>(*fogNode).environment().fog->color.green, 20.0f);
    const KV_Shared_Image& sky = static_cast<GsRenderEnvironmentNode&>(*fogNode).environment().texture->image;
    ASSERT_TRUE(sky);
    EXPECT_EQ(sky->width(), 3);
}

TEST_P(AttributeNodes, theLayerOfABlockStandsForItsContent) {
    // Content on the base layer keeps the layer that its block lies on, also when that is the base layer itself.
    auto* block = db.addBlock(L"Chair");
    auto* layer = db.addLayer(L"Furniture", ZxCmEntityColor(0xC2112233));
    Seen inside;
    Entity* content = addTo(ZxDbSymbolUtilities::baseLayer(&db), inside, block->objectId());
    for (ZxDbObjectId id : {layer->objectId(), ZxDbSymbolUtilities::baseLayer(&db)}) {
        Entity* insert = add();
        insert->setLayerId(id);
        insert->world = {script::draw(block)};
        insert->flags = kEntity | kUsesNesting;
        inside = {};
        // The content was drawn in the pass before, so it must be marked as changed to run its
        // script again and fill the emptied notes.
        content->changed();
        draw();
        // On the base layer no particular colour is demanded, only that the content was drawn at
        // all.
        EXPECT_NE(inside.color, 0u);
        if (id == layer->objectId())
            EXPECT_EQ(inside.color, 0xFF112233u);
        // Leaves just one insert for the next pass; otherwise the content would also be drawn
        // through the old one and could overwrite the notes.
        db.erase(insert->objectId());
    }
}

// Entities only see the state of the view while they draw in its walk.
INSTANTIATE_TEST_SUITE_P(Inline, AttributeNodes, testing::Values(false));

TEST(ViewportNode, contrastBecomesALightFactor) {
    // From -10 to 0 the expected factors fit 1 - 0.3 * contrast, so -5 gives 2.5; from 0 to 10
    // they fit 1 - 0.1 * contrast, so 5 gives 0.5. The ends differ: -11 is held at 4, but 10.5
    // goes back to 1 instead of staying at 0.
    const double cases[][2] = {{-11, 4}, {-10, 4}, {-5, 2.5}, {0, 1}, {5, 0.5}, {10, 0}, {10.5, 1}};
    for (const auto& [contrast, factor] : cases)
        EXPECT_DOUBLE_EQ(GsViewportNode::contrastFactor(contrast), factor) << contrast;
}
