// What hosts change while a picture is traced.

#include "RayTraceFixture.h"
#include "drawing/OtherWindow.h"
#include "support/MaterialTools.h"

namespace {

// Adds materials that can change and a plate that hides the table, and tells colours apart by hue
// alone, so that shading and unfinished refinement do not matter.
class RayTraceChanges : public RayTraced {
protected:
    RayTraceChanges() {
        // Straight from above, so that the box is a square.
        view->setView({50, 50, 200}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
    }
    using Say = std::function<void(ZxGiMaterialTraits&)>;
    // The cast is to a reference, so traits of another kind end in an exception instead of being
    // passed over.
    static std::function<void(ZxGiDrawableTraits&)> attributes(Say say) {
        return [say](ZxGiDrawableTraits& traits) { say(dynamic_cast<ZxGiMaterialTraits&>(traits)); };
    }
    static Say plain(uint32_t rgb) {
        return [=](auto& m) { m.setDiffuse(own(rgb), ZxGiMaterialMap()); };
    }
    Material* material(Say say) {
        auto made = std::make_unique<Material>();
        made->attributes = {attributes(say)};
        return db.add(std::move(made), ZxDbObjectId());
    }
    // Takes only the id from the pointer; the change itself is made through the database.
    void become(const Material* material, Say say) {
        db.modify<Material>(material->objectId(), [&](Material& m) { m.attributes = {attributes(say)}; });
    }
    // Lies at height 40, above the box that ends at 30, so from above it covers both the box and
    // the floor.
    Entity* plate(const Material* material) {
        return add(
            {}, [id = material->objectId()](auto& traits, auto&) { traits.setMaterial(id); }, face(0, 0, 100, 100, 40));
    }
    // A colour has to lead both others by more than 60: 0xE01010 gives r, while the grey floor
    // 0xC0C0C0 leads nowhere and gives a dash.
    static char hue(uint32_t word) {
        const uint32_t red = word >> 16 & 255, green = word >> 8 & 255, blue = word & 255;
        return red > green + 60 && red > blue + 60     ? 'r'
               : green > red + 60 && green > blue + 60 ? 'g'
               : blue > red + 60 && blue > green + 60  ? 'b'
                                                       : '-';
    }
    // Read away from the middle, where the floor and not the box appears once the plate is gone.
    char shown() const { return hue(pixel(20, 20)); }
    static char middle(const Imvo::Image& image) { return hue(words(image)[size_t(kSize) * kSize / 2 + kSize / 2]); }
    static Imvo::Image empty() { return {{kSize, kSize}, std::make_shared<Imvo::RgbModel>(1, 2)}; }
    // Both corners are included, hence the 1 less than the size.
    static constexpr ZxGsDCRect kAll{0, 0, kSize - 1, kSize - 1};
};

TEST_P(RayTraceChanges, ShowInTheWindowThatRefines) {
    Material* const paint = material(plain(0xE01010));
    Entity* const cover = plate(paint);
    Monitor monitor;
    EXPECT_EQ(view->beginInteractiveRender(&monitor), 0);
    // Draws at every try, since what has been refined meanwhile reaches the window only with a
    // draw.
    const auto becomesHue = [&](char expected) {
        return becomes([&] {
            draw();
            return shown() == expected;
        });
    };
    EXPECT_TRUE(becomesHue('r'));
    become(paint, plain(0x10E010));
    EXPECT_TRUE(becomesHue('g'));
    // A picture that comes late shows once the host has told of it.
    const std::wstring there = picture("late", 8, [](int, int) { return 0x1010E0u; });
    // Names a file that does not exist yet, so the material first has to do with its own red.
    const std::wstring late = there + L"-not-yet.png";
    become(paint, [&](auto& m) { m.setDiffuse(own(0xE01010), mapOf(late)); });
    EXPECT_TRUE(becomesHue('r'));
    std::filesystem::copy_file(there, late);
    // Changes nothing in the material; it only tells that there was a change, after which the blue
    // picture must be found.
    db.modify<Material>(paint->objectId(), [](Material&) {});
    EXPECT_TRUE(becomesHue('b'));
    // The picture goes on to be that of the material, even if its file goes.
    std::filesystem::remove(late);
    db.erase(cover->objectId());
    EXPECT_TRUE(becomesHue('-'));
    Entity* const next = plate(material(plain(0x10E010)));
    EXPECT_TRUE(becomesHue('g'));
    db.erase(next->objectId());
    // Must come before the monitor goes out of scope. The plate was erased just before, and a
    // single ordinary draw has to show that.
    view->endInteractiveRender();
    draw();
    EXPECT_EQ(shown(), '-');
}

/// Does something at its first step, on the host's thread.
struct Meddler final : ZxGsRenderProgressMonitor {
    explicit Meddler(std::function<void()> what) : what(std::move(what)) {}
    bool progress(int32_t, float, int32_t, int32_t, float, int32_t) override {
        // Empties the function before calling it, so it runs once even if the change leads to
        // another step of progress.
        if (auto once = std::exchange(what, nullptr))
            once();
        // Lets the first step pass and stops at the second, so the trace goes on for a while after
        // the change.
        return ++steps > 1;
    }
    void status(int32_t value) override { last = value; }
    std::function<void()> what;
    int steps = 0, last = -1;
};

// Each case starts from what the one before left: red becomes green, then blue, stays blue when
// the worlds are made anew, and ends as bare floor.
TEST_P(RayTraceChanges, ComeFromTheMonitor) {
    Material* const paint = material(plain(0xE01010));
    Entity* const cover = plate(paint);
    draw();
    settings.values.renderTarget = 2;
    const struct {
        const char* name;
        std::function<void()> change;
        char after;
    } cases[] = {
        {"material", [&] { become(paint, plain(0x10E010)); }, 'g'},
        {"drawn meanwhile",
         [&] {
             become(paint, plain(0x1010E0));
             draw();
         },
         'b'},
        {"worlds made anew by a command",
         [&] {
             wchar_t reply[100];
             GsDebugContext context{view, reply, std::size(reply)};
             const wchar_t* words[]{L"DRawOrder", L"oN"};
             GetQorInternalServicesInstance()->runDiagnosticCommand(context, 2, words);
         },
         'b'},
        {"entity erased", [&] { db.erase(cover->objectId()); }, '-'},
    };
    for (const auto& [name, change, after] : cases) {
        const char before = shown();
        Meddler monitor(change);
        Imvo::Image image = empty();
        EXPECT_TRUE(view->renderToImage(&image, &settings, &monitor, kAll)) << name;
        EXPECT_EQ(monitor.last, ZxGsRenderProgressMonitor::kFinished);
        const char traced = middle(image);
        // The change comes when the trace has already begun, so the image may show either state
        // but no third; the window, drawn afterwards, must show the new one.
        EXPECT_TRUE(traced == before || traced == after) << name << ": " << traced;
        draw();
        EXPECT_EQ(shown(), after) << name;
    }
}

// Closes the model, the view or the device from within the trace that uses it. The monitor must
// still hear of the end, and the image must show the red plate.
TEST_P(RayTraceChanges, MayTakeAwayWhatIsTraced) {
    plate(material(plain(0xE01010)));
    for (const char* what : {"model", "view", "device"}) {
        // Made anew for each round, as the round closes a part of it; the fixture's own window is
        // left alone.
        OtherWindow other(kernel, db);
        other.view->setView({50, 50, 200}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
        other.draw();
        settings.values.renderTarget = 2;
        const std::string_view which = what;
        const auto take = [&] {
            if (which == "model")
                other.closeModel();
            else if (which == "view")
                other.closeView();
            else
                other.closeDevice();
        };
        // On the host's thread, within a step.
        Imvo::Image image = empty();
        Meddler meddler(take);
        other.view->renderToImage(&image, &settings, &meddler, kAll);
        EXPECT_EQ(meddler.last, ZxGsRenderProgressMonitor::kFinished) << what;
        EXPECT_EQ(middle(image), 'r') << what;
        // With the model or the view gone, the device must still be able to draw; there is nothing
        // to draw with once it is closed itself.
        if (other.device)
            other.draw();
    }
}

TEST_P(RayTraceChanges, GoOnWhileAnImageIsTracedBesides) {
    if (!GetParam())
        return; // without threads nothing happens meanwhile
    Material* const paint = material(plain(0xE01010));
    plate(paint);
    draw();
    settings.values.renderTarget = 2; // without an end of its own
    Monitor monitor(true);
    Imvo::Image image = empty();
    ASSERT_TRUE(view->renderToImage(&image, &settings, &monitor, kAll));
    // Waits for the first step, so that the changes below fall within the trace and not before it.
    ASSERT_TRUE(becomes([&] { return monitor.steps > 0; }));
    become(paint, plain(0x10E010));
    // Clears the fixture's pointer along with the model, so that nothing refers to the deleted one
    // until a new one is made.
    kernel->deleteModel(std::exchange(model, nullptr));
    view->eraseAll();
    model = kernel->createModel(ZxGsModel::kMain, &db, &zxdbOpenDrawable, &zxdbCloseDrawable);
    kernel->setModelForKey(&db, model, 0);
    showModelSpace(db, view, model);
    // Any count of steps reaches 0, so the next step ends the render.
    monitor.stopAfter = 0;
    // The image and the monitor are local and in use by the trace, so its end has to be awaited
    // before the image is read or the test returns.
    EXPECT_TRUE(becomes([&] { return monitor.heard(Monitor::kFinished); }));
    // The image keeps the red that was there at the start, while the window shows the green set
    // meanwhile.
    EXPECT_EQ(middle(image), 'r');
    draw();
    EXPECT_EQ(shown(), 'g');
}

INSTANTIATE_TEST_SUITE_P(Threading, RayTraceChanges, testing::Bool());

} // namespace
