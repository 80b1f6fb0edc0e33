// From the attribute state of a draw walk to what a render node carries.
#include "common/GsClipSet.h"
#include "common/GsNames.h"
#include "drawables/DrawableFixture.h"
#include "drawables/attributes/GsAttributes.h"
#include "drawables/primitives/GsTristrip.h"
#include "frame/GsVirtualDevice.h"
#include "host/ZxGePlane.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Sys.h"
#include "render/effects/StockEffects.h"
#include "render/fragments/VYRGlobals.h"
#include "render/lines/StyleGraph.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/CurveNodes.h"
#include "render/scene/GeometryNode.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/GsNodeBuilderContext.h"
#include "rendernodes/GsNodeConfiguration.h"
#include "rendernodes/meshes/GsMeshConstruction.h"
#include "rendernodes/styles/GsClippingStyleGraph.h"
#include "rendernodes/styles/GsLineNodeAttributes.h"
#include "rendernodes/styles/GsNodeStyleId.h"
#include "rendernodes/styles/GsStockEffects.h"
#include "scene/state/GsClipPolyLine.h"
#include "worlds/GsLayerColorContext.h"

namespace {

using Color = GsColorValue;
using Common = GsAttributeBundle::CommonAttributes;
using Style = GsVisualStyleProps;
using VYR::Devices::SimpleMesh;
using VYR::Devices::SolidEffectInstance;
using VYR::Graphics::GeometryNodeDouble;
using VYR::Objects::AutoPtr;

// The fixture's destructor removes just these two layers, so a test that brings in a third has to
// remove that one itself.
const ZxDbObjectId kWalls(11), kDoors(12);

/// A view with a device for effects.
class NodeAttributes : public ViewTest {
protected:
    // Gives each test the same start: faces shown, kWalls current with colour 10, 20, 30
    // (0x0A141E), drawn by layer and opaque. The toolkit is initialised before the device is
    // created.
    NodeAttributes() {
        VYR::Tessaro::VYRGlobals::Instance()->InitToolkit();
        makeDevice();
        style([](Style::MiscData& data) { data.flags = Style::kFacesShown; });
        setLayer(kWalls, Color::trueColor(10, 20, 30));
        give(Color::byLayer());
        GsTransparency({GsTransparencyValue::kOpaque}).draw(view);
    }
    ~NodeAttributes() override {
        // Layer colours are reached through static functions keyed by layer id, not through the
        // view, so one test's colours would reach the next if they stayed.
        GsLayerColorContext::removeLayer(kWalls);
        GsLayerColorContext::removeLayer(kDoors);
        storeVirtualDevice(nullptr);
    }

    static void makeDevice() {
        storeVirtualDevice(VYR::Devices::Sys::CreateVirtualDevice(VYR::Devices::ACreationParameters(nullptr)));
    }

    template <typename Change>
    void style(Change change) {
        // Edits the style in place and hands over no stamp. Fields that the change leaves alone
        // keep what an earlier call gave them, so a test that needs a clean style has to reset the
        // data itself.
        change(traits().bundle().uncommonAttributesForWrite().style().value.writableMiscData());
    }
    // Does what a walk does on entering a layer. The fresh stamp makes the colour newer than any
    // node built before. Colours already handed to nodes change through GsLayerColorContext
    // instead.
    void setLayer(ZxDbObjectId layer, const Color& color) {
        traits().setCurrentLayer(layer);
        traits().bundle().setCommon(&Common::byLayerColor, color, GsChangeCounter::next());
    }
    void give(const Color& color) { GsColorAttribute(color).draw(view); }

    // Builds a line's node from the present attribute state. The reads are taken last, so they
    // also cover what computeRenderFlags looked at; they tell which attribute groups can make this
    // node stale.
    AutoPtr<GeometryNodeDouble> line(uint32_t options = 0) {
        GsAttributeContext context(view);
        AutoPtr<GeometryNodeDouble> node = new GeometryNodeDouble;
        context.setAreas(GsAttributeContext::kLines);
        applyLineStyleAttributes(nodeBuilderContext(view), *node, context, options);
        node->mFlags |= computeRenderFlags(context, true);
        reads = context.reads();
        return node;
    }
    // Counterpart of line() for a filled face without vertex colours. It sets the effect and the
    // rasterizer state but no render flags, and it overwrites reads just as line() does.
    AutoPtr<GeometryNodeDouble> face() {
        GsAttributeContext context(view);
        GsNodeBuilderContext& builder = nodeBuilderContext(view);
        AutoPtr<GeometryNodeDouble> node = new GeometryNodeDouble;
        node->EffectInst(acquireStockEffect(builder, context, kNoVertexColors, false).Get());
        applyRasterizerStateOverride(builder, *node, context, false);
        reads = context.reads();
        return node;
    }
    uint32_t reads = 0; ///< for the last node
    // The attachment's value is itself the packed colour, not a pointer to one: 0x80FF7F00 is
    // alpha 0x80, red 255, green 127, blue 0.
    static uint32_t colorOf(const GeometryNodeDouble& node) {
        return uint32_t(node.VoidAttachment(GsName::kObjectColor));
    }
    // Null for a node whose colour does not come from its layer. The cast is unchecked, so nothing
    // but a GsLayerColorContext may be attached under this name.
    static GsLayerColorContext* layerColorOf(const GeometryNodeDouble& node) {
        return static_cast<GsLayerColorContext*>(node.RefCountedAttachment(GsName::kLayerColor));
    }
    // Works out the colour as late as drawing does: from the layer's context if the node has one,
    // else from the packed colour. Opacity is 1 in the first case, so alpha is then 0xFF whatever
    // the node's transparency.
    uint32_t shownColorOf(const GeometryNodeDouble& node, uint32_t foreground = 0) {
        const GsLayerColorContext* layer = layerColorOf(node);
        return layer ? packColor(layer->computeColor(&drawView, foreground, nullptr), 1.0f) : colorOf(node);
    }
};

} // namespace

TEST_F(NodeAttributes, linesCarryTheirColourAndShareTheirEffect) {
    // Gives the by-block case below something to resolve to: 1, 2, 3 becomes 0xFF010203.
    traits().bundle().setCommon(&Common::byBlockColor, Color::trueColor(1, 2, 3), 0);
    const struct {
        Color given;
        // The low byte ends up as the alpha of the packed colour: 0x02000080 turns 255, 127, 0
        // into 0x80FF7F00.
        uint32_t transparency;
        uint32_t expected;
    } cases[] = {
        {Color::trueColor(255, 127, 0), GsTransparencyValue::kOpaque, 0xFFFF7F00},
        {Color::trueColor(255, 127, 0), 0x02000080, 0x80FF7F00},
        {Color::byBlock(), GsTransparencyValue::kOpaque, 0xFF010203},
        {Color::indexed(1), GsTransparencyValue::kOpaque, 0xFFFFFFFF}, // no device, no palette
        {Color::byLayer(), GsTransparencyValue::kOpaque, 0xFF0A141E},
    };
    // Made with the fixture's own colour before the loop, so that every case compares its effect
    // with that of a differently coloured line.
    const AutoPtr<GeometryNodeDouble> first = line();
    for (const auto& [given, transparency, expected] : cases) {
        give(given);
        GsTransparency({transparency}).draw(view);
        const AutoPtr<GeometryNodeDouble> node = line();
        EXPECT_EQ(colorOf(*node), expected);
        EXPECT_EQ(layerColorOf(*node) != nullptr, given.kind == Color::kByLayer);
        EXPECT_EQ(uint64_t(node->VoidAttachment(GsName::kLayerId)), kWalls.value());
        // Colour and transparency travel on the node, which lets all these lines use one effect
        // instance.
        EXPECT_EQ(node->EffectInst(), first->EffectInst());
        EXPECT_FALSE(node->HasAttachment(GsName::kEdgePrimitive));
    }
    auto* effect = dynamic_cast<SolidEffectInstance*>(first->EffectInst());
    ASSERT_TRUE(effect);
    EXPECT_EQ(effect->ColorSource(), 1); // the node's
    // Antialiasing belongs to the effect, so this option has to lead to another instance.
    EXPECT_NE(line(kLineAntialiased)->EffectInst(), effect);
}

TEST_F(NodeAttributes, coloursByLayerFollowTheLayerWithoutNewNodes) {
    // Stamps grow, so whatever is set from here on counts as changed since this value.
    const uint64_t built = GsChangeCounter::next();
    const AutoPtr<GeometryNodeDouble> wall = line(), same = line(), lit = face();
    // The same colour as kWalls on purpose: if the contexts differ, it is because of the layer and
    // not the colour.
    setLayer(kDoors, Color::trueColor(10, 20, 30));
    give(Color::byLayer());
    const AutoPtr<GeometryNodeDouble> door = line();
    EXPECT_EQ(layerColorOf(*wall), layerColorOf(*same));
    EXPECT_NE(layerColorOf(*wall), layerColorOf(*door));

    // Changes the context that the nodes share, so wall and lit show 200, 100, 50 (0xC86432)
    // without being rebuilt, while the door keeps its 0x0A141E.
    GsLayerColorContext::updateLayerColor(kWalls, Color::trueColor(200, 100, 50));
    EXPECT_EQ(shownColorOf(*wall), 0xFFC86432u);
    EXPECT_EQ(shownColorOf(*lit), 0xFFC86432u);
    EXPECT_EQ(shownColorOf(*door), 0xFF0A141Eu);
    // Sets the colour for this one draw view. Index 7 has no fixed colour here: it shows as
    // whatever foreground is passed in.
    GsLayerColorContext::updateLayerColorIn(view.drawView(), kWalls, Color::indexed(7));
    EXPECT_EQ(shownColorOf(*wall, 0xFF00FF00), 0xFF00FF00u);

    // The walk sees the new colour, but neither lines nor faces are stale.
    setLayer(kWalls, Color::trueColor(200, 100, 50));
    give(Color::byLayer());
    // First proves that the walk's resolved colour did change. The checks after it would otherwise
    // pass for want of a change.
    EXPECT_EQ(traits().changedAttributeGroups(GsTraitsStack::kResolvedColor, built), GsTraitsStack::kResolvedColor);
    // Called for its reads alone; the node is dropped. A by-layer node does not count the resolved
    // colour among its reads, so the mask finds nothing newer than built.
    line();
    EXPECT_EQ(traits().changedAttributeGroups(reads, built), 0u);
    face();
    EXPECT_EQ(traits().changedAttributeGroups(reads, built), 0u);

    GsLayerColorContext::removeLayer(kWalls);
    // The old wall still holds its context, so that address cannot be used again and a different
    // pointer proves a new context.
    EXPECT_NE(layerColorOf(*line()), layerColorOf(*wall));
}

TEST_F(NodeAttributes, nodesAreStaleWhenWhatTheyWereMadeFromChanges) {
    style([](Style::MiscData& data) { data.flags = Style::kFacesShown, data.prop25Mode = 1; });
    // The table below points at stamps inside the live bundle, so these attributes have to stay
    // where they are until the loop ends.
    Common& common = traits().bundle().editCommon();
    const struct {
        const char* name;
        // Only the stamp is raised and the value stays as it is, because staleness is judged by
        // stamps.
        uint64_t* stamp;
        bool line, face;
    } cases[] = {
        {"colour", &common.colorByLayer.stamp, true, true},
        {"transparency", &common.transparency.stamp, true, true},
        {"fading", &common.layerFade.stamp, true, true},
        {"line weight", &common.lineWeight.stamp, true, false},
        {"material", &common.material.stamp, false, true},
        {"shadows", &common.shadowMode.stamp, true, true},
        {"linetype", &traits().top().linetypeNode.stamp, true, false},
        {"scale of a continuous linetype", &common.linetypeScale.stamp, false, false},
    };
    line();
    // Kept aside because face() overwrites reads.
    const uint32_t lineReads = reads;
    face();
    for (const auto& [name, stamp, lineIsStale, faceIsStale] : cases) {
        // Taken anew in each round, so the stamps raised in earlier rounds are older than built
        // and just the one under test counts.
        const uint64_t built = GsChangeCounter::next();
        *stamp = GsChangeCounter::next();
        EXPECT_EQ(traits().changedAttributeGroups(lineReads, built) != 0, lineIsStale) << name;
        EXPECT_EQ(traits().changedAttributeGroups(reads, built) != 0, faceIsStale) << name;
    }
}

TEST_F(NodeAttributes, stylesChangeColours) {
    const GsRgb red{1, 0, 0};
    // Compares the four bytes one by one, alpha included, and lets each be off by one, as rounding
    // between float and byte colours may go either way.
    const auto near = [](uint32_t a, uint32_t b) {
        for (int shift = 0; shift < 32; shift += 8)
            if (std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF)) > 1)
                return false;
        return true;
    };
    // Blue, so that a face painted in the style's own colour cannot be mistaken for the red it was
    // given.
    const Color mono = Color::trueColor(0, 0, 255);
    const struct {
        const char* name;
        // A plain function pointer takes lambdas without captures only, which is why mono is put
        // into the data by the loop and not by a case.
        void (*change)(Style::MiscData&);
        // Modes of prop2Mode and prop4Factor touch faces alone, whereas prop51 and prop52 reach
        // lines too. Half opacity gives alpha 0x7F. The desaturated face is red at HSL saturation
        // 0.7 and lightness 0.5: 0.85 and 0.15 of 255, or 0xD9 and 0x26.
        uint32_t line, face;
    } cases[] = {
        {"plain", [](auto&) {}, 0xFFFF0000, 0xFFFF0000},
        {"mono", [](auto& s) { s.prop2Mode = 3; }, 0xFFFF0000, 0xFF0000FF},
        {"tint", [](auto& s) { s.prop2Mode = 4; }, 0xFFFF0000, 0xFF0000FF},
        {"desaturated", [](auto& s) { s.prop2Mode = 5; }, 0xFFFF0000, 0xFFD92626},
        {"overridden", [](auto& s) { s.prop51Set = true, s.prop51Color = Color::trueColor(0, 255, 0); }, 0xFF00FF00,
         0xFF00FF00},
        {"half seen through", [](auto& s) { s.prop52Set = true, s.prop52Value = 0.5; }, 0x7FFF0000, 0x7FFF0000},
        {"see-through faces", [](auto& s) { s.prop4Factor = 0.5f; }, 0xFFFF0000, 0x7FFF0000},
    };
    // The same red once given outright and once by way of the layer: both have to come to the same
    // colours.
    for (const Color& given : {Color::trueColor(255, 0, 0), Color::byLayer()}) {
        setLayer(kWalls, Color::trueColor(255, 0, 0));
        give(given);
        for (const auto& one : cases) {
            const auto& [name, change, expectedLine, expectedFace] = one;
            // Starts from empty data each time, or the settings of one case would leak into the
            // next.
            style([&](Style::MiscData& data) {
                data = {};
                data.flags = Style::kFacesShown;
                data.prop6Color = mono;
                one.change(data);
            });
            const AutoPtr<GeometryNodeDouble> thin = line(), filled = face();
            EXPECT_TRUE(near(colorOf(*thin), expectedLine)) << name << std::hex << " " << colorOf(*thin);
            EXPECT_TRUE(near(colorOf(*filled), expectedFace)) << name << std::hex << " " << colorOf(*filled);
            // The draw thread comes to the same colour.
            EXPECT_TRUE(near(shownColorOf(*filled) | 0xFF000000, expectedFace | 0xFF000000)) << name;
        }
    }
    EXPECT_EQ(hslToRgb(rgbToHsl(red)), red);
    // A hue just short of a third, where rounding could carry a channel past 1. Despite the
    // variable's name the loop checks each channel.
    for (const float green : hslToRgb({1.0f / 3 - 1e-7f, 1, 0.5f}))
        EXPECT_LE(green, 1.0f);
}

TEST_F(NodeAttributes, facesAreLitWithoutAMaterial) {
    style([](Style::MiscData& data) { data.prop1Level = 2; });
    traits().bundle().setUncommon(&GsAttributeBundle::UncommonAttributes::lightSwitch, 1, 0);
    give(Color::trueColor(255, 0, 0));
    const AutoPtr<GeometryNodeDouble> red = face();
    give(Color::trueColor(0, 255, 0));
    const AutoPtr<GeometryNodeDouble> green = face();
    // Red and green faces share effect and rasterizer state, so the colour cannot be stored in
    // either of them.
    EXPECT_EQ(red->EffectInst(), green->EffectInst());
    EXPECT_EQ(red->RefCountedAttachment(GsName::kRasterizerStateOverride),
              green->RefCountedAttachment(GsName::kRasterizerStateOverride));
    auto* lit = dynamic_cast<VYR::Devices::BasicMaterialEffectInstance*>(red->EffectInst());
    ASSERT_TRUE(lit);
    EXPECT_EQ(lit->DiffuseColorSource(), 1);
    EXPECT_EQ(lit->AmbientColor(), VYR::Objects::float3(1, 1, 1));

    // Another level needs another rasterizer state. The node red is still alive, so its state's
    // address cannot have been reused.
    style([](Style::MiscData& data) { data.prop1Level = 1; });
    EXPECT_NE(face()->RefCountedAttachment(GsName::kRasterizerStateOverride),
              red->RefCountedAttachment(GsName::kRasterizerStateOverride));
    style([](Style::MiscData& data) { data.prop0Model = 2; });
    // The node returned by face() lives until the end of the statement, which keeps the raw effect
    // pointer valid during the cast.
    EXPECT_TRUE(dynamic_cast<VYR::Devices::GoochEffectInstance*>(face()->EffectInst()));
    style([](Style::MiscData& data) { data.prop0Model = 3; });
    EXPECT_TRUE(dynamic_cast<VYR::Devices::ZebraEffectInstance*>(face()->EffectInst()));
}

TEST_F(NodeAttributes, shellsKeepTheirMeshWhetherOfFacesOrOfStrips) {
    // Corners of a unit square in strip order: triangles 0, 1, 2 and 1, 2, 3.
    const KV_Point_D points[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}};
    const KV_RGB32 colors[] = {{1, 0, 0, 255}, {2, 0, 0, 255}};
    // The same shell in both representations of a segment set; the mesh has to come out alike.
    for (KV_Segment_Set_Data* set : std::initializer_list<KV_Segment_Set_Data*>{
             new KV_Segment_Set_Data(4, points), new KV_Complex_Segment_Set_Data(4, points)}) {
        set->set_segment_colors(2, colors);
        const GsPtr<GsTristrip> shell(new GsTristrip(KV_Segment_Set(set), 0));
        GsAttributeContext context(view);
        const auto mesh = buildShellMesh(context, nullptr, *shell);
        ASSERT_TRUE(mesh);
        // Two triangles of three corners. Four vertices would do for the shape, but the shared
        // corners would need two colours at once, so each triangle gets its own three.
        EXPECT_EQ(static_cast<SimpleMesh&>(*mesh).IndexBuffer()->IndexCount(), 6u);
        EXPECT_EQ(static_cast<SimpleMesh&>(*mesh).VertexBuffer()->VertexCount(), 6u); // each face has its colour
        // A second build returns the mesh kept from the first.
        EXPECT_EQ(buildShellMesh(context, nullptr, *shell), mesh);
    }
}

TEST_F(NodeAttributes, effectsEndWithTheirDevice) {
    GsAttributeContext context(view);
    // Held to the end of the test, so no later effect can be given its address and the last
    // comparison means something.
    const GsEffect former = acquireSolidColorEffect(context, 0, {1, 0.5f, 0}, 1);
    EXPECT_EQ(acquireSolidColorEffect(context, 0, {1, 0.5f, 0}, 1).Get(), former.Get());
    // Opacity is part of what identifies an effect, not just the colour.
    EXPECT_NE(acquireSolidColorEffect(context, 0, {1, 0.5f, 0}, 0.5f).Get(), former.Get());
    storeVirtualDevice(nullptr);
    // Without a device the result is null, which callers have to expect.
    EXPECT_FALSE(acquireSolidColorEffect(context, 0, {1, 0.5f, 0}, 1));
    makeDevice();
    EXPECT_NE(acquireSolidColorEffect(context, 0, {1, 0.5f, 0}, 1).Get(), former.Get());
}

TEST_F(NodeAttributes, flagsSayWhatIsShownSelectableAndShadowed) {
    const struct {
        const char* name;
        // A std::function, because most of these changes capture the fixture.
        std::function<void()> change;
        // Without kNodeTransient, which the loop adds for the second call. The limit for sheer
        // faces lies between 0.65 and 0.66, and 0xC0000 includes the 0x80000 that sheer faces set.
        uint32_t expected;
    } cases[] = {
        {"plain", [] {}, 0},
        {"unselectable", [&] { GsSelectionFlagsAttribute(1).draw(view); }, kNodeUnselectable},
        {"other layer state", [&] { traits().bundle().setCommon(&Common::layerState, GsAttributeBundle::kHidden, 0); },
         kNodeHidden | kNodeUnselectable},
        {"no shadows", [&] { GsShadowAttribute(3).draw(view); }, 0xC0000},
        {"sheer", [&] { style([](auto& s) { s.prop4Factor = 0.65f; }); }, 0x80000},
        {"hardly sheer", [&] { style([](auto& s) { s.prop4Factor = 0.66f; }); }, 0},
        {"wireframe", [&] { style([](auto& s) { s.flags = 0; }); }, 0xC0000},
    };
    for (const auto& [name, change, expected] : cases) {
        // Push and pop enclose each case, so a hidden layer or a wireframe style does not carry
        // over to the next. The context is made after the change, as it has to see it.
        pushTraitsState(view);
        change();
        GsAttributeContext context(view);
        EXPECT_EQ(computeRenderFlags(context, false), expected) << name;
        EXPECT_EQ(computeRenderFlags(context, true), expected | kNodeTransient) << name;
        popTraitsState(view);
    }
}

TEST_F(NodeAttributes, clipBoundariesCutNodes) {
    GsClipSet clip;
    for (int i = 0; i < 9; ++i) // one more than there is room for
        clip.entities.push_back(std::make_unique<ZxGePlane>(ZxGePoint3d(0, 0, i), ZxGeVector3d(0, 0, 1)));
    // A polyline cannot be written as one plane equation, so it takes another way than the planes
    // before it.
    std::vector<ZxGePoint3d> corners = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}};
    clip.entities.push_back(std::make_unique<ZxGeEntity3d>(std::make_unique<GsImpClipPolyLine>(corners, 0)));
    // Clips a fresh node. A style passed in is set first, so that clipping has to combine with it.
    const auto clipped = [&](VYR::Graphics::StyleGraph* own = nullptr) {
        GsAttributeContext context(view);
        AutoPtr<GeometryNodeDouble> node = new GeometryNodeDouble;
        node->Style(own);
        applyClippingStyleGraph(*node, context);
        return node;
    };
    // The walk gets a copy, so the set is switched on below through clipSets and not through clip.
    view.walk().clipSets.push_back(clip);
    EXPECT_FALSE(clipped()->ClippingPlanes()); // switched off
    view.walk().clipSets.back().enabled = true;
    const AutoPtr<GeometryNodeDouble> node = clipped();
    ASSERT_TRUE(node->ClippingPlanes());
    EXPECT_EQ(node->ClippingPlanes()->mCount, 8);
    // One bit for each of the eight planes.
    EXPECT_EQ(node->ClippingPlanes()->mMask, 0xFF);
    // The stored equation has the normal turned round: plane 5 lies at z = 5 and reads 5 - z,
    // which is 3 at z = 2 and -1 at z = 6.
    EXPECT_EQ(node->ClippingPlanes()->mPlane[5].c, -1);
    EXPECT_EQ(node->ClippingPlanes()->mPlane[5].d, 5);
    ASSERT_TRUE(node->Style());
    EXPECT_TRUE(node->mFlags & kNodeClipped);
    const AutoPtr<GeometryNodeDouble> styled = clipped(node->Style());
    EXPECT_NE(styled->Style(), node->Style());
    // The node's own part plus the clipping. The graph passed in still has one part, so it was not
    // altered under the node that shares it.
    EXPECT_EQ(styled->Style()->PartCount(), 2);
    EXPECT_EQ(node->Style()->PartCount(), 1);
}

TEST_F(NodeAttributes, aViewKnowsSevenStylesMore) {
    // Two looks more than there are ids. They differ in the upper half of effectFlags: looks[3]
    // gets 0x30802.
    GsVisualStyleEx looks[9];
    for (uint32_t i = 0; i < 9; ++i)
        looks[i].set(&GsVisualStyleEx::NetData::scene, &GsVisualStyleEx::SceneData::effectFlags, 0x802 + (i << 16));
    for (uint8_t i = 0; i < 7; ++i)
        EXPECT_EQ(assignStyleId(view, looks[i], 1), i + 1);
    // A look that is already known gets its old id back and takes no new place.
    EXPECT_EQ(assignStyleId(view, looks[3], 1), 4);
    // The plain style has id 0 and uses up no place, so it does not count as one too many.
    EXPECT_EQ(assignStyleId(view, GsVisualStyleEx(), 1), 0);
    EXPECT_FALSE(view.walk().tooManyStyles);
    // The eighth look falls back to id 0, and the walk remembers that it did.
    EXPECT_EQ(assignStyleId(view, looks[7], 1), 0);
    EXPECT_TRUE(view.walk().tooManyStyles);
    // Styles of objects make room when nothing is drawn with them any more.
    for (uint8_t i = 0; i < 7; ++i)
        EXPECT_EQ(assignStyleId(view, looks[i], 0), i + 1);
    // All seven places are taken, but nothing is drawn with the first look, so its id is handed
    // out again. Ids also serve as indices into styleIds.
    EXPECT_EQ(assignStyleId(view, looks[8], 0), 1);
    EXPECT_TRUE(view.styleIds(0)[1].isEqual(looks[8]));
}
