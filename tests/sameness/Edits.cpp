#include "sameness/Stage.h"

#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxDbLinetypeTableRecord.h"

namespace {

using Layer = ZxDbLayerTableRecord;
using Style = ZxGiVisualStyle;

auto layer(std::function<void(Layer::Values&, const Surroundings&)> change) {
    return [=](Stage& stage) {
        stage.drawing.db.modify<Layer>(stage.drawing.with.layer,
                                       [&](Layer& layer) { change(layer.values, stage.drawing.with); });
    };
}
auto otherLayer(std::function<void(Layer::Values&)> change) {
    return [=](Stage& stage) {
        stage.drawing.db.modify<Layer>(stage.drawing.with.otherLayer, [&](Layer& layer) { change(layer.values); });
    };
}
auto insertLayer(std::function<void(Layer::Values&)> change) {
    return [=](Stage& stage) {
        stage.drawing.db.modify<Layer>(stage.drawing.with.insertLayer, [&](Layer& layer) { change(layer.values); });
    };
}
auto entities(std::function<void(ZxDbEntity&, const Surroundings&)> change) {
    return [=](Stage& stage) {
        stage.drawing.changeEntities([&](DrawnEntity& entity) { change(entity, stage.drawing.with); });
    };
}
auto inserts(std::function<void(ZxDbEntity&, const Surroundings&)> change) {
    return [=](Stage& stage) {
        stage.drawing.changeInserts([&](DrawnInsert& insert) { change(insert, stage.drawing.with); });
    };
}
auto views(std::function<void(Shown&)> change) {
    return [=](Stage& stage) { stage.onViews(change); };
}
/// Both views get a style that is changed a little.
auto viewStyle(
    int type, std::function<void(Style&)> change = [](Style&) {}) {
    return views([=](Shown& shown) {
        Style style(type);
        change(style);
        for (ZxGsView* view : shown.views)
            view->setVisualStyle(style);
    });
}
auto styleObject(std::function<void(Style&)> change) {
    return [=](Stage& stage) {
        stage.drawing.db.modify<Surroundings::Style>(stage.drawing.with.style, [&](auto& style) {
            style.style = Style();
            change(style.style);
        });
    };
}
auto material(std::function<void(Surroundings::Material&)> change) {
    return [=](Stage& stage) { stage.drawing.db.modify<Surroundings::Material>(stage.drawing.with.material, change); };
}
constexpr ZxCmTransparency kHalf(0x02000080), kOpaque(0x020000FF);

} // namespace

const std::vector<Edit>& edits() {
    static const std::vector<Edit> all{
        {"layer green", layer([](auto& values, auto&) { values.color = ZxCmEntityColor(0xC200FF00); })},
        {"layer half", layer([](auto& values, auto&) { values.transparency = kHalf; })},
        {"layer opaque", layer([](auto& values, auto&) { values.transparency = kOpaque; })},
        {"layer off", layer([](auto& values, auto&) { values.flags |= Layer::kFiltered; })},
        {"layer on", layer([](auto& values, auto&) { values.flags &= uint8_t(~Layer::kFiltered); })},
        {"layer frozen", layer([](auto& values, auto&) { values.flags |= Layer::kNotShown; })},
        {"layer thawed", layer([](auto& values, auto&) { values.flags &= uint8_t(~Layer::kNotShown); })},
        {"layer bold", layer([](auto& values, auto&) { values.lineWeight = 100; })},
        {"layer dashed", layer([](auto& values, auto& with) { values.linetype = with.dashes; })},
        {"layer of a material", layer([](auto& values, auto& with) { values.material = with.material; })},
        {"layer faded", layer([](auto& values, auto&) { values.flags |= Layer::kFaded; })},
        {"other layer magenta", otherLayer([](auto& values) { values.color = ZxCmEntityColor(0xC3000006); })},
        {"other layer off", otherLayer([](auto& values) { values.flags = Layer::kFiltered; })},
        {"other layer frozen", otherLayer([](auto& values) { values.flags = Layer::kNotShown; })},
        {"other layer on", otherLayer([](auto& values) { values.flags = 0; })},
        {"insert layer white", insertLayer([](auto& values) { values.color = ZxCmEntityColor(0xC3000007); })},
        {"insert layer half", insertLayer([](auto& values) { values.transparency = kHalf; })},
        {"insert layer off", insertLayer([](auto& values) { values.flags = Layer::kFiltered; })},
        {"insert layer frozen", insertLayer([](auto& values) { values.flags = Layer::kNotShown; })},
        {"insert layer dashed",
         [](Stage& stage) {
             stage.drawing.db.modify<Layer>(stage.drawing.with.insertLayer,
                                            [&](Layer& layer) { layer.values.linetype = stage.drawing.with.dashes; });
         }},
        {"insert layer on", insertLayer([](auto& values) { values.flags = 0; })},
        {"linetype edited",
         [](Stage& stage) {
             stage.drawing.db.modify<ZxDbLinetypeTableRecord>(stage.drawing.with.dashes, [](auto& type) {
                 type.addDash(5);
                 type.addDash(-3);
             });
         }},
        {"material blue", material([](auto& material) { material.color = ZxCmEntityColor(0xC20000C8); })},
        {"material half", material([](auto& material) { material.opacity = 0.5; })},
        {"entities cyan", entities([](auto& entity, auto&) { entity.setColor(ZxCmEntityColor(0xC3000004)); })},
        {"entities by block", entities([](auto& entity, auto&) { entity.setColor(ZxCmEntityColor(0xC1000000)); })},
        {"entities by layer", entities([](auto& entity, auto&) { entity.setColor(ZxCmEntityColor(0xC0000000)); })},
        {"entities half", entities([](auto& entity, auto&) { entity.setTransparency(kHalf); })},
        {"entities bold", entities([](auto& entity, auto&) { entity.setLineWeight(80); })},
        {"entities dashed", entities([](auto& entity, auto& with) { entity.setLinetypeId(with.dashes); })},
        {"dashes longer", entities([](auto& entity, auto&) { entity.setLinetypeScale(1.5); })},
        {"entities on other layer", entities([](auto& entity, auto& with) { entity.setLayerId(with.otherLayer); })},
        {"entities of a material", entities([](auto& entity, auto& with) { entity.setMaterialId(with.material); })},
        {"entities gone",
         [](Stage& stage) {
             for (size_t i = 0; i < stage.drawing.entities.size(); i += 2)
                 stage.drawing.db.erase(stage.drawing.entities[i]);
         }},
        {"entities back",
         [](Stage& stage) {
             for (size_t i = 0; i < stage.drawing.entities.size(); i += 2)
                 stage.drawing.db.erase(stage.drawing.entities[i], false);
         }},
        {"block gone and back",
         [](Stage& stage) {
             stage.drawing.db.erase(stage.drawing.block);
             stage.old.frame();
             stage.drawing.db.erase(stage.drawing.block, false);
         }},
        {"inserts blue", inserts([](auto& entity, auto&) { entity.setColor(ZxCmEntityColor(0xC3000005)); })},
        {"inserts half", inserts([](auto& entity, auto&) { entity.setTransparency(kHalf); })},
        {"inserts bold", inserts([](auto& entity, auto&) { entity.setLineWeight(80); })},
        {"inserts dashed", inserts([](auto& entity, auto& with) { entity.setLinetypeId(with.dashes); })},
        {"inserts on other layer", inserts([](auto& entity, auto& with) { entity.setLayerId(with.otherLayer); })},
        {"inserts of a material", inserts([](auto& entity, auto& with) { entity.setMaterialId(with.material); })},
        {"entities of a style",
         [](Stage& stage) {
             stage.drawing.changeEntities([&](DrawnEntity& entity) {
                 const ZxDbObjectId style = stage.drawing.with.style;
                 entity.onSetAttributes = [style, before = entity.onSetAttributes](ZxGiDrawableTraits& traits) {
                     const uint32_t flags = before(traits);
                     traits.setVisualStyle(style);
                     return flags;
                 };
             });
         }},
        {"style of one color", styleObject([](Style& style) {
             style.setTrait(Style::kFaceColors, Style::kOneColor);
             style.setTrait(Style::kFaceColor, ZxCmColor(0, 255, 255));
         })},
        {"style pale", styleObject([](Style& style) { style.setTrait(Style::kColorStrength, 0.5); })},
        {"views by that style", views([](Shown& shown) {
             for (ZxGsView* view : shown.views)
                 view->setVisualStyleId(shown.drawing.with.style);
         })},
        {"views flat", viewStyle(Style::kFlat)},
        {"views rendered", viewStyle(Style::kRendered)},
        {"views pale", viewStyle(Style::kFlat, [](Style& style) { style.setTrait(Style::kColorStrength, 0.5); })},
        {"views with isolines",
         viewStyle(Style::kFlat, [](Style& style) { style.setTrait(Style::kEdges, Style::kIsolines); })},
        {"views with edges", viewStyle(Style::kRendered,
                                       [](Style& style) {
                                           style.setTrait(Style::kEdges, Style::kFacetEdges);
                                           style.setTrait(Style::kEdgeModifiers, Style::kOwnEdgeColor);
                                           style.setTrait(Style::kEdgeColor, ZxCmColor(0, 0, 255));
                                       })},
        {"views of one color", viewStyle(Style::kFlat,
                                         [](Style& style) {
                                             style.setTrait(Style::kFaceColors, Style::kOneColor);
                                             style.setTrait(Style::kFaceColor, ZxCmColor(0, 255, 255));
                                         })},
        {"models pale", views([](Shown& shown) {
             Style style;
             style.setTrait(Style::kColorStrength, 0.5);
             shown.model->setVisualStyle(style);
         })},
        {"models rendered", views([](Shown& shown) { shown.model->setVisualStyle(Style(Style::kRendered)); })},
        {"models moved", views([](Shown& shown) {
             shown.model->setTransform(ZxGeMatrix3d::translation({1, 0, 0}));
         })},
        // In new views as well: what is round stays as smooth as it had to be from near.
        {"zoomed in and out", views([](Shown& shown) {
             shown.look(0, 30, 10, 0.2);
             shown.frame();
             shown.look(0, shown.drawing.width() / 2.0, shown.drawing.height() / 2.0, 1);
         })},
        {"layer left out of a view",
         views([](Shown& shown) { shown.views[0]->excludeLayer(shown.drawing.with.layer); })},
        {"layers back in the view", views([](Shown& shown) { shown.views[0]->clearExcludedLayers(); })},
        {"white window", views([](Shown& shown) { shown.device->setBackgroundColor(0xFFFFFFFF); })},
        {"thin lines",
         views([](Shown& shown) { GetQorInternalServicesInstance()->setLineWeightDisplay(shown.device, false); })},
        {"highlighted and not",
         [](Stage& stage) {
             stage.old.highlight(0);
             stage.old.frame();
             stage.old.stopHighlights();
         }},
        {"drawn anew", [](Stage& stage) { stage.old.model->invalidate(ZxGsModel::kHintAll); }},
    };
    return all;
}
