/*
 * Supplies the named steps that a session applies to a stage, as functions kept in one list. Small
 * helpers wrap a change to a layer, the entities, the inserts, a style or the views into such a
 * function; steps that need more are written out in full. Some steps change the database, others
 * the views, models or devices directly. Where a passing state matters, the step itself draws or
 * updates before it goes on.
 */
#include "sameness/Stage.h"

#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "imaging/Image.h"

namespace {

using Layer = ZxDbLayerTableRecord;
using Style = ZxGiVisualStyle;

// The returned function holds its own copy of the change, since it stays in the list long after
// this call has ended.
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
// The change gets no Surroundings, as with the other layer, so the step that needs a linetype from
// there is written out below.
auto insertLayer(std::function<void(Layer::Values&)> change) {
    return [=](Stage& stage) {
        stage.drawing.db.modify<Layer>(stage.drawing.with.insertLayer, [&](Layer& layer) { change(layer.values); });
    };
}
// Reaches the entities of model space and those of the block. The change sees a plain ZxDbEntity,
// so a step that replaces callbacks has to call changeEntities itself.
auto entities(std::function<void(ZxDbEntity&, const Surroundings&)> change) {
    return [=](Stage& stage) {
        stage.drawing.changeEntities([&](DrawnEntity& entity) { change(entity, stage.drawing.with); });
    };
}
// Reaches all four inserts, the one in the outer block included.
auto inserts(std::function<void(ZxDbEntity&, const Surroundings&)> change) {
    return [=](Stage& stage) {
        stage.drawing.changeInserts([&](DrawnInsert& insert) { change(insert, stage.drawing.with); });
    };
}
// Hands the change to the stage instead of applying it to stage.old, as the steps do that only
// pass through a state, such as zooming in and out.
auto views(std::function<void(Shown&)> change) {
    return [=](Stage& stage) { stage.onViews(change); };
}
/// Both views get a style that is changed a little.
auto viewStyle(
    int type, std::function<void(Style&)> change = [](Style&) {}) {
    // The style is made anew from its type at each run, so nothing remains of an earlier style
    // step: "views flat" after "views pale" is plainly flat.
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
            // Starts from a default style, so "style pale" after "style of one color" doesn't keep
            // the one color.
            style.style = Style();
            change(style.style);
        });
    };
}
// Changes add up here, unlike those of the style object: a material made blue and then half is
// both.
auto material(std::function<void(Surroundings::Material&)> change) {
    return [=](Stage& stage) { stage.drawing.db.modify<Surroundings::Material>(stage.drawing.with.material, change); };
}
// Eye and projection are stored before lookAgain(), so that later steps which end with that call
// come back to this look and not to the first one.
auto looksFrom(const ZxGeVector3d& eye, ZxGsView::Projection projection) {
    return views([=](Shown& shown) {
        shown.eye = eye;
        shown.projection = projection;
        shown.lookAgain();
    });
}
// The lowest byte tells how opaque it is: 0x80 is 128 of 255, about half, and 0xFF is all of it.
constexpr ZxCmTransparency kHalf(0x02000080), kOpaque(0x020000FF);

} // namespace

// Sessions refer to steps by index, so an edit put in the middle changes what the indices after it
// mean. Steps for the first layer set or clear single flags, so off, frozen and faded can add up.
// Those for the other two layers assign all flags: frozen after off leaves only kNotShown.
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
        {"layer fenced", layer([](auto& values, auto& with) { values.linetype = with.fence; })},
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
             // Appends to the pattern instead of replacing it: 3, -3 becomes 3, -3, 5, -3, and a
             // second run adds the last two again.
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
        {"entities fenced", entities([](auto& entity, auto& with) { entity.setLinetypeId(with.fence); })},
        {"dashes longer", entities([](auto& entity, auto&) { entity.setLinetypeScale(1.5); })},
        {"entities on other layer", entities([](auto& entity, auto& with) { entity.setLayerId(with.otherLayer); })},
        {"entities of a material", entities([](auto& entity, auto& with) { entity.setMaterialId(with.material); })},
        {"entities gone",
         [](Stage& stage) {
             // Every second id over both halves of the list. With 4 items these are items 0 and 2
             // in space and in the block; with 3 items they are 0 and 2 in space but 1 in the
             // block.
             for (size_t i = 0; i < stage.drawing.entities.size(); i += 2)
                 stage.drawing.db.erase(stage.drawing.entities[i]);
         }},
        {"entities back",
         [](Stage& stage) {
             // Has to take the same ids as the step that erases, or some would stay gone.
             for (size_t i = 0; i < stage.drawing.entities.size(); i += 2)
                 stage.drawing.db.erase(stage.drawing.entities[i], false);
         }},
        {"entities changed while gone",
         [](Stage& stage) {
             Drawing& drawing = stage.drawing;
             for (size_t i = 0; i < drawing.entities.size(); i += 2)
                 drawing.db.erase(drawing.entities[i]);
             // Gives the stage a state in which the entities are gone; without it, erasing, change
             // and return would come as one.
             stage.update();
             for (size_t i = 0; i < drawing.entities.size(); i += 2) {
                 DrawnEntity* entity = nullptr;
                 // The last argument lets erased entities be opened; without it the change would
                 // not reach them.
                 if (zxdbOpenObject(entity, drawing.entities[i], ZxDbOpenMode::kForWrite, true) ==
                     Quor::ErrorStatus::eOk) {
                     entity->setColor(ZxCmEntityColor(0xC3000006));
                     // Closed before the erasing is taken back, as an object open for writing
                     // can't be opened again.
                     entity->close();
                 }
                 drawing.db.erase(drawing.entities[i], false);
             }
         }},
        {"all undone",
         [](Stage& stage) {
             // Has to be taken before the restore, or redoing would only give the first state once
             // more.
             stage.undone = stage.drawing.state();
             stage.drawing.restore(stage.first);
         }},
        {"all redone", [](Stage& stage) { stage.drawing.restore(stage.undone); }},
        {"block gone and back",
         [](Stage& stage) {
             stage.update(); // inserts that first draw while it is gone don't name it
             stage.drawing.db.erase(stage.drawing.block);
             // Drawn while the inserts can't open the block and so show nothing. Without this
             // frame the old views would not meet that state.
             stage.old.frame();
             stage.drawing.db.erase(stage.drawing.block, false);
         }},
        {"inserts of several sizes",
         [](Stage& stage) {
             // Scaling by -1 alone would throw the block to the left of the drawing. The shift by
             // the width brings it back: at a width of 240, x = 20 goes to 220.
             const ZxGeMatrix3d mirrored =
                 ZxGeMatrix3d::translation({double(stage.drawing.width()), 0, 0}) * ZxGeMatrix3d::scaling(-1, 1, 1);
             // The index is the place, so the first shape is that of the insert within the outer
             // block. It combines with the last one: heights there shrink to 0.9 * 0.9 = 0.81,
             // widths to 0.9.
             stage.drawing.insertShapes = {ZxGeMatrix3d::scaling(1, 0.9, 1), ZxGeMatrix3d::scaling(0.5, 0.5, 0.5),
                                           mirrored, ZxGeMatrix3d::scaling(0.9, 0.9, 0.9)};
             // Changes nothing in the inserts themselves. The host can't see that insertShapes is
             // different, so they are opened for a change to make it draw them again.
             stage.drawing.changeInserts([](DrawnInsert&) {});
         }},
        {"inserts of one size",
         [](Stage& stage) {
             // Default matrices, as the drawing had at its start.
             stage.drawing.insertShapes = {};
             stage.drawing.changeInserts([](DrawnInsert&) {});
         }},
        {"inserts clipped",
         [](Stage& stage) {
             // Holds for all four inserts, so what stands in the nested block is clipped twice, by
             // its own insert and by the outer one.
             stage.drawing.clipsInserts = true;
             stage.drawing.changeInserts([](DrawnInsert&) {});
         }},
        {"inserts whole",
         [](Stage& stage) {
             stage.drawing.clipsInserts = false;
             stage.drawing.changeInserts([](DrawnInsert&) {});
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
                 // Wraps the present callback instead of replacing it, so the flags of the
                 // entity's dress survive. A second run wraps once more, with the same result. The
                 // callback holds the style's id by value because it outlives this step.
                 entity.onSetAttributes = [style, before = entity.onSetAttributes](ZxGiDrawableTraits& traits) {
                     const uint32_t flags = before(traits);
                     traits.setVisualStyle(style);
                     return flags;
                 };
             });
         }},
        {"style of one color", styleObject([](Style& style) {
             // The first trait chooses the way faces are colored, the second gives the color for
             // it; neither does the job alone.
             style.setTrait(Style::kFaceColors, Style::kOneColor);
             style.setTrait(Style::kFaceColor, ZxCmColor(0, 255, 255));
         })},
        {"style pale", styleObject([](Style& style) { style.setTrait(Style::kColorStrength, 0.5); })},
        {"views by that style", views([](Shown& shown) {
             // Names the style object by id, where viewStyle hands over a style, so later edits of
             // that object concern these views too.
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
             // Set on the model, so it meets whatever style the views have at that time.
             Style style;
             style.setTrait(Style::kColorStrength, 0.5);
             shown.model->setVisualStyle(style);
         })},
        {"models rendered", views([](Shown& shown) { shown.model->setVisualStyle(Style(Style::kRendered)); })},
        {"models moved", views([](Shown& shown) {
             // Sets the transform instead of adding to it, so repeated runs still move by 1 unit,
             // a twentieth of a cell.
             shown.model->setTransform(ZxGeMatrix3d::translation({1, 0, 0}));
         })},
        {"zoomed in and out",
         [](Stage& stage) {
             // The middle moves along with the size: at a width of 240 it is at x = 24, then 480,
             // then 120. The last round shows the whole drawing again, centered, and each round
             // draws a frame so that no size is skipped.
             for (const double size : {0.2, 4.0, 1.0}) {
                 stage.old.look(0, stage.drawing.width() * size / 2, stage.drawing.height() * size / 2, size);
                 stage.old.frame();
             }
         }},
        {"layer left out of a view",
         views([](Shown& shown) { shown.views[0]->excludeLayer(shown.drawing.with.layer); })},
        {"layers back in the view", views([](Shown& shown) { shown.views[0]->clearExcludedLayers(); })},
        {"views tilted", looksFrom({30, -60, 100}, ZxGsView::kParallel)},
        {"views in perspective", looksFrom({20, -40, 300}, ZxGsView::kPerspective)},
        {"views from above", looksFrom({0, 0, 100}, ZxGsView::kParallel)},
        {"turned in the hand and still",
         [](Stage& stage) {
             for (ZxGsView* view : stage.old.views) {
                 view->beginInteractivity(10);
                 view->orbitCamera(0.3, 0.2);
             }
             // Drawn between begin and end, so that there is a picture from the middle of the
             // turning.
             stage.old.frame();
             for (ZxGsView* view : stage.old.views) {
                 // Takes back only the first of the two angles, so the camera is not yet where it
                 // was; lookAgain() below puts it there.
                 view->orbitCamera(-0.3, 0);
                 view->endInteractivity();
             }
             stage.old.lookAgain();
         }},
        {"window smaller for a while",
         [](Stage& stage) {
             Shown& old = stage.old;
             // Window and device have to be given the same size each time. With views of 100 by 80
             // pixels, the window shrinks to 100 by 40 and then returns to 200 by 80, room for
             // both side by side.
             old.window.resize(old.width, old.height / 2);
             old.device->onSize(old.width, old.height / 2);
             old.frame();
             old.window.resize(2 * old.width, old.height);
             old.device->onSize(2 * old.width, old.height);
             // Bounds include their last pixel: with a width of 100 the views cover 0 to 99 and
             // 100 to 199.
             for (int i = 0; i < 2; ++i)
                 old.views[size_t(i)]->setViewport({i * old.width, 0, (i + 1) * old.width - 1, old.height - 1});
             old.lookAgain();
         }},
        {"views clipped", views([](Shown& shown) {
             for (int i = 0; i < 2; ++i) {
                 const int left = i * shown.width, right = left + shown.width - 1, top = shown.height - 1;
                 // A single outline of four corners with a slanted left side, so the region is no
                 // plain rectangle. For the second view of 100 by 80 it runs through (100, 0),
                 // (199, 0), (199, 79) and (150, 79).
                 const ZxGsDCPoint corners[] = {{left, 0}, {right, 0}, {right, top}, {left + 50, top}};
                 const uint32_t count = 4;
                 shown.views[size_t(i)]->setClipRegion(1, &count, corners);
             }
         })},
        {"views whole", views([](Shown& shown) {
             for (ZxGsView* view : shown.views)
                 view->removeClipRegion();
         })},
        {"another window",
         [](Stage& stage) {
             // There is at most one neighbour; a repeated step keeps the one that is open.
             if (!stage.neighbour)
                 stage.neighbour = stage.makeNeighbour(stage.old);
         }},
        {"other window closed", [](Stage& stage) { stage.neighbour.reset(); }},
        {"white window", views([](Shown& shown) { shown.device->setBackgroundColor(0xFFFFFFFF); })},
        {"thin lines",
         views([](Shown& shown) { GetQorInternalServicesInstance()->setLineWeightDisplay(shown.device, false); })},
        {"highlighted and not",
         [](Stage& stage) {
             stage.old.highlight(0);
             // Without this frame the highlight would be gone before it was ever drawn. The two
             // steps that follow leave theirs on.
             stage.old.frame();
             stage.old.stopHighlights();
         }},
        {"highlighted from now on", [](Stage& stage) { stage.old.highlight(0); }},
        {"parts highlighted from now on", [](Stage& stage) { stage.old.highlight(2); }},
        // One by one to the front, so that all ends where it began.
        {"moved in the drawing order",
         [](Stage& stage) {
             const Drawing& drawing = stage.drawing;
             // Only the first half of the list stands in model space. Of the inserts the first
             // three do; the fourth belongs to the outer block and is no child of this one.
             std::vector<ZxDbObjectId> ids(drawing.entities.begin(),
                                           drawing.entities.begin() + long(drawing.items.size()));
             ids.insert(ids.end(), drawing.inserts.begin(), drawing.inserts.begin() + 3);
             ZxDbBlockTableRecord* space = nullptr;
             if (zxdbOpenObject(space, drawing.db.modelSpace(), ZxDbOpenMode::kForRead) != Quor::ErrorStatus::eOk)
                 return;
             for (const ZxDbObjectId id : ids) {
                 ZxDbEntity* entity = nullptr;
                 // Erased entities are moved too. If b were skipped in a, b, c, the order would
                 // end as b, a, c and show once b came back.
                 if (zxdbOpenObject(entity, id, ZxDbOpenMode::kForRead, true) != Quor::ErrorStatus::eOk)
                     continue;
                 // Each goes to the front in turn: a, b, c becomes b, c, a, then c, a, b, then a,
                 // b, c again.
                 stage.old.model->reorderChild(entity, nullptr, space, 1);
                 entity->close();
             }
             // Stays open until the last move, since each one names it as the parent.
             space->close();
         }},
        {"drawn anew", [](Stage& stage) { stage.old.model->invalidate(ZxGsModel::kHintAll); }},
        {"frame asked for", [](Stage& stage) { stage.old.device->updateAsynchronously(nullptr); }, true},
        {"frame of the other window asked for",
         [](Stage& stage) {
             // A session may come here before the other window was opened or after it was closed;
             // the step then does nothing.
             if (stage.neighbour)
                 stage.neighbour->device->updateAsynchronously(nullptr);
         },
         true},
        {"frame awaited", [](Stage& stage) { stage.old.device->update(nullptr, false); }, true},
        {"frame of the other window awaited",
         [](Stage& stage) {
             if (stage.neighbour)
                 stage.neighbour->device->update(nullptr, false);
         },
         true},
        {"requests served", [](Stage&) { GetQorInternalServicesInstance()->runMainThreadRequests(1); }, true},
        {"clicked", [](Stage& stage) { stage.old.picks(0, 0, 0); }, true},
        {"picture taken",
         [](Stage& stage) {
             // Takes the whole of the first view, last pixels included, and uses no result: what
             // counts is that a picture is taken between the user's steps.
             stage.old.views[0]->captureImage({0, 0}, {0, 0, stage.old.width - 1, stage.old.height - 1}, false,
                                              GS::kAsIs, false);
         },
         true},
    };
    return all;
}
