// What reaches the drawing reaches its previews: ghosts, rubber bands and grips.

#include "drawing/DrawingFixture.h"
#include "host/QorInternalServices.h"
#include "host/ZxGiViewport.h"
#include "host/ZxQorIntModel.h"
#include "support/Pictures.h"

#include <random>

namespace {

using Entity = ScriptedEntity<>;
// In plan the view is as many units wide as the window has pixels, so there one unit is one pixel.
constexpr int kSize = 100;

/// All that a user can change around a preview, and the preview itself.
struct State {
    int camera = 0; ///< plan, nearer, tilted, in perspective
    bool isLit = false, isWhite = false, isBold = false, isExcluded = false, isFrozen = false, isRecoloured = false;
    bool isDragged = false, isLabelMoved = false, hasLostPart = false, isSwapped = false, isBlockLarger = false;
};

// Goes in step with kNames: the test uses one index for both, so a new switch needs its name at
// the same place.
constexpr bool State::*kSwitches[]{&State::isLit,      &State::isWhite,      &State::isBold,
                                   &State::isExcluded, &State::isFrozen,     &State::isRecoloured,
                                   &State::isDragged,  &State::isLabelMoved, &State::hasLostPart,
                                   &State::isSwapped,  &State::isBlockLarger};
constexpr const char* kNames[]{"lit",     "white",       "line weights", "layer excluded", "layer frozen", "layer red",
                               "dragged", "label moved", "part erased",  "parts swapped",  "block edited"};

// Takes a corner and a size, not two corners: area(5, 5, 10, 10) reaches from 5 to 15 both ways.
auto area(double x, double y, double width, double height) {
    return script::polygon({{x, y, 0}, {x + width, y, 0}, {x + width, y + height, 0}, {x, y + height, 0}});
}

/// A grip that asks the view how large a pixel is.
struct Grip : Entity {
    Grip() {
        // The size depends on the zoom, so what was drawn for one camera cannot serve the next.
        flags = kEntity | kRegenEveryDraw;
        worldComplete = false;
    }
    void viewportDraw(ZxGiViewportDraw* draw) override {
        ZxGePoint2d pixels;
        // Asked at the grip's own corner, because in perspective the scale differs from place to
        // place. In plan a unit is one pixel and the square 6 units wide; nearer, with 60 units
        // across 100 pixels, it is 3.6.
        draw->viewport().pixelsPerUnitAt({75, 20, 0}, pixels);
        area(75, 20, 6 / pixels.x, 6 / pixels.x)(draw->subEntityTraits(), draw->geometry());
    }
};

/// A window on a small drawing, and previews over it: a label of two parts, a ghost of a block, two grips.
class Showing {
public:
    Showing(GsKernelFixture& kernel, ZxGsModel::RenderType type, const State& first)
        : m_kernel(kernel), m_previews(kernel->createModel(type, &m_db, &zxdbOpenDrawable, &zxdbCloseDrawable)) {
        kernel->setModelForKey(&m_db, m_model, 0);
        m_device->setBackgroundColor(0xFF000000);
        m_view->setViewport({0, 0, kSize - 1, kSize - 1});
        m_device->add(m_view);
        showModelSpace(m_db, m_view, m_model);
        look(first);

        // Entities for a null block get a null id as their owner; the others go into the block
        // that is given.
        const auto add = [&](ZxDbBlockTableRecord* to, auto... steps) {
            auto entity = std::make_unique<Entity>();
            entity->world = {steps...};
            m_db.addEntity(std::move(entity), m_layer->objectId(), to ? to->objectId() : ZxDbObjectId());
        };
        // The outer block draws the inner one besides a square of its own, so a change to the
        // inner block has to pass through two levels to reach both the drawing and the ghost.
        add(m_inner, area(0, 0, 10, 10));
        add(m_block, script::draw(m_inner));
        add(m_block, script::color(4), area(5, 5, 10, 10));
        add(nullptr, script::draw(m_block));

        // The parts belong to no database. They are seen only because the label's script draws
        // them, which become() writes.
        m_parts[0].world = {script::color(5), area(0, 0, 30, 20)};
        m_parts[1].world = {script::color(2), script::line({5, 5, 0}, {35, 15, 0}), script::color(6),
                            area(20, 10, 20, 15)};
        // Moves the block by 35 and 45, so its inner square covers 35 to 45 across and 45 to 55
        // up.
        m_ghost.world = {script::pushTransform(ZxGeMatrix3d::translation({35, 45, 0})), script::draw(m_block),
                         script::popTransform()};
        m_grip.world = {[](auto& traits, auto& geometry) {
            geometry.pushPositionTransform(0, {20, 75, 0});
            geometry.pushScaleTransform(2, {4, 4, 4});
            area(-1, -1, 2, 2)(traits, geometry);
            geometry.popModelTransform();
            geometry.popModelTransform();
        }};
        // All four previews lie on the one layer, which is how excluding, freezing or recolouring
        // it reaches them.
        for (Entity* preview : {&m_label, &m_ghost, &m_grip, static_cast<Entity*>(&m_asking)})
            preview->attributes = {[this](ZxGiDrawableTraits& traits) {
                traits.setLayer(m_layer->objectId());
                traits.setTrueColor(ZxCmEntityColor(0xC0000000)); // by layer
                traits.setLineWeight(50);
            }};
        // m_state still has its defaults here, so this applies everything in which the first state
        // differs from them. The label also gets its script here, before the view is given the
        // previews.
        become(first);
        for (ZxGiDrawable* preview : shown())
            m_view->add(preview, m_previews);
    }
    // Takes things apart from the inside out: the previews leave the view, the view leaves the
    // device, and the models go last. The window, the database and the entities are members, so
    // they outlive all of this.
    ~Showing() {
        for (ZxGiDrawable* preview : shown())
            m_view->erase(preview);
        m_device->erase(m_view);
        m_kernel->deleteView(m_view);
        m_kernel->deleteDevice(m_device);
        m_kernel->deleteModel(m_previews);
        m_kernel->deleteModel(m_model);
    }
    // The view holds the addresses of the members and the attributes capture this, so a copy would
    // refer to the wrong object and delete the same device twice.
    Showing(const Showing&) = delete;

    /// What a host does and says.
    void become(const State& next) {
        // Keeps the former state, because most of what follows is told only when it differs.
        const State last = std::exchange(m_state, next);
        look(next);
        if (next.isExcluded != last.isExcluded)
            next.isExcluded ? m_view->excludeLayer(m_layer->objectId()) : m_view->includeLayer(m_layer->objectId());
        if (next.isFrozen != last.isFrozen)
            m_layer->setFrozen(next.isFrozen);
        // Chooses between colour 1, red, and 3, the colour the layer is made with.
        if (next.isRecoloured != last.isRecoloured)
            m_layer->setColor(ZxCmEntityColor(0xC3000000 | (next.isRecoloured ? 1 : 3)));
        // Moves the whole model by 15 units, so the label, the ghost and both grips go together
        // without a change to their scripts.
        m_previews->setTransform(ZxGeMatrix3d::translation({next.isDragged ? 15. : 0, 0, 0}));
        // The added square is not taken out again when the flag goes back, so a caller has to
        // leave it set once it was.
        if (next.isBlockLarger && !last.isBlockLarger) {
            auto entity = std::make_unique<Entity>();
            entity->world = {area(20, 0, 10, 10)};
            m_db.addEntity(std::move(entity), m_layer->objectId(), m_inner->objectId());
        }
        m_label.world = {script::pushTransform(ZxGeMatrix3d::translation({next.isLabelMoved ? 25. : 15, 30, 0}))};
        // Goes through the parts as 0, 1 or, swapped, as 1, 0. Only part 1 can be lost; part 0 is
        // drawn in every state.
        for (const int part : {int(next.isSwapped), int(!next.isSwapped)})
            if (!part || !next.hasLostPart)
                m_label.world.push_back(script::draw(&m_parts[part]));
        m_label.world.push_back(script::popTransform());
        // Gives at most one notice, so the label should change in one way at a time; the
        // constructor may change more, as the view has no previews yet. Swapping while part 1 is
        // lost needs no notice, since the script then draws part 0 alone either way. A part that
        // returns is told as a modification.
        if (next.hasLostPart && !last.hasLostPart)
            m_previews->notifyErased(&m_parts[1], &m_label);
        else if (next.isSwapped != last.isSwapped && !next.hasLostPart)
            m_previews->reorderChild(&m_parts[0], &m_parts[1], &m_label, 2);
        else if (next.isLabelMoved != last.isLabelMoved || next.hasLostPart != last.hasLostPart)
            m_previews->notifyModified(&m_label, nullptr, 3);
    }

    Picture picture() {
        // The frame is read from the window, so the device has to draw the latest state first.
        m_device->update(nullptr, false);
        Picture picture;
        picture.pixels = m_window.frame(picture.width, picture.height);
        return picture;
    }

private:
    std::array<ZxGiDrawable*, 4> shown() { return {&m_label, &m_ghost, &m_grip, &m_asking}; }
    // Sets everything anew at each call, without comparing. Cameras 0 and 1 look straight down at
    // 100 and 60 units; 2 and 3 share a slanted place and 130 units and differ only in projection.
    void look(const State& state) {
        const bool isTilted = state.camera >= 2;
        const double width = state.camera == 1 ? 60 : isTilted ? 130 : kSize;
        m_view->setView(isTilted ? ZxGePoint3d(20, -50, 130) : ZxGePoint3d(50, 50, 100), {50, 50, 0},
                        isTilted ? ZxGeVector3d(0, 0, 1) : ZxGeVector3d(0, 1, 0), width, width,
                        state.camera == 3 ? ZxGsView::kPerspective : ZxGsView::kParallel);
        m_view->setVisualStyle(ZxGiVisualStyle(state.isLit ? ZxGiVisualStyle::kRendered : ZxGiVisualStyle::kFlat));
        m_device->setBackgroundColor(state.isWhite ? 0xFFFFFFFF : 0xFF000000);
        GetQorInternalServicesInstance()->setLineWeightDisplay(m_device, state.isBold);
    }

    GsKernelFixture& m_kernel;
    State m_state;
    windows::Window m_window{kSize, kSize};
    // The order of the members matters from here on: the layer and the blocks come from the
    // database, and the device and models are made with pointers to the window and the database,
    // so those must be declared earlier.
    ZxDbDatabase m_db;
    ZxDbLayerTableRecord* const m_layer = m_db.addLayer(L"Layer", ZxCmEntityColor(0xC3000003));
    ZxDbBlockTableRecord *const m_block = m_db.addBlock(L"Block"), *const m_inner = m_db.addBlock(L"Block within");
    Entity m_parts[2], m_label, m_ghost, m_grip;
    Grip m_asking;
    ZxGsDevice* const m_device = m_kernel->createDevice(&m_window, 0);
    ZxGsModel* const m_model = m_kernel->createModel(ZxGsModel::kMain, &m_db, &zxdbOpenDrawable, &zxdbCloseDrawable);
    ZxGsModel* const m_previews;
    ZxGsView* const m_view = m_kernel->createView();
};

class Previews : public testing::TestWithParam<bool> {};

} // namespace

INSTANTIATE_TEST_SUITE_P(Threading, Previews, testing::Bool());

// Compares one long-lived window, which is told of each change, with a new one that starts in the
// same state. A change that is not passed on leaves the old picture in the first and shows as a
// difference.
TEST_P(Previews, lookAfterEveryChangeAsThoseThatAreShownThen) {
    GsKernelFixture kernel(GetParam());
    for (const auto type :
         {ZxGsModel::kSprite, ZxGsModel::kDirect, ZxGsModel::kType3, ZxGsModel::kTopDirect, ZxGsModel::kContrast}) {
        // Each pair of render type and threading has its own fixed seed, so a run that fails can
        // be repeated with the same steps.
        std::mt19937 generator(uint32_t(type) * 2 + GetParam());
        State state;
        Showing showing(kernel, type, state);
        // Draws once before the first change, so that there is an earlier picture to be brought up
        // to date.
        showing.picture();
        std::string steps;
        for (int step = 0; step < 20; ++step) {
            // Gives 14 outcomes for 11 switches: 0 to 10 flip one of them, 11 to 13 move on to the
            // next camera.
            const size_t what = generator() % (std::size(kSwitches) + 3);
            if (what < std::size(kSwitches)) {
                state.*kSwitches[what] ^= true;
                steps += std::string(", ") + kNames[what];
            } else {
                state.camera = (state.camera + 1) % 4;
                steps += ", camera " + std::to_string(state.camera);
            }
            // Sets the flag again if the flip has just cleared it, because become() cannot take
            // the added square away. The check of the range comes first, as a camera step has no
            // switch to look up.
            state.isBlockLarger |= what < std::size(kSwitches) && kSwitches[what] == &State::isBlockLarger;
            showing.become(state);
            const Picture seen = showing.picture(), expected = Showing(kernel, type, state).picture();
            if (differ(seen, expected, 0, 0, kSize)) {
                // Every step begins with a comma and a blank, and substr drops the first pair.
                ADD_FAILURE() << "render type " << type << ": " << steps.substr(2);
                if (const char* out = std::getenv("OUT")) {
                    seen.save(std::string(out) + "/preview.png");
                    expected.save(std::string(out) + "/preview-expected.png");
                }
                // The later steps would start from a picture that is already wrong, so the next
                // render type takes over.
                break;
            }
        }
    }
}

TEST_P(Previews, ofModelsWithAGreaterOrderLieOnTheOthers) {
    GsKernelFixture kernel(GetParam());
    for (const auto type : {ZxGsModel::kSprite, ZxGsModel::kDirect, ZxGsModel::kTopDirect, ZxGsModel::kContrast})
        for (const int top : {0, 1}) {
            ZxDbDatabase db;
            windows::Window window(kSize, kSize);
            ZxGsDevice* const device = kernel->createDevice(&window, 0);
            ZxGsView* const view = kernel->createView();
            view->setViewport({0, 0, kSize - 1, kSize - 1});
            view->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
            device->add(view);
            Entity areas[2];
            ZxQorIntModel* models[2];
            for (int i : {0, 1}) {
                areas[i].world = {script::color(i ? 3 : 1), area(10, 10, 80, 80)};
                models[i] =
                    static_cast<ZxQorIntModel*>(kernel->createModel(type, &db, &zxdbOpenDrawable, &zxdbCloseDrawable));
                // The order value goes to the first model in one round and to the second in the
                // other, so the order in which they were added cannot decide both results.
                models[i]->setOrderValue(i == top ? 9 : 2);
                view->add(&areas[i], models[i]);
            }
            device->update(nullptr, false);
            Picture seen;
            seen.pixels = window.frame(seen.width, seen.height);
            const uint32_t pixel = seen.at(50, 50);
            // Area 0 is red and area 1 green; green is in bits 8 to 15 of the pixel and red in
            // bits 16 to 23, so more green than red means that model 1 lies on top.
            EXPECT_EQ((pixel >> 8 & 255) > (pixel >> 16 & 255), top == 1) << type;
            device->erase(view);
            kernel->deleteView(view);
            kernel->deleteDevice(device);
            for (ZxGsModel* model : models)
                kernel->deleteModel(model);
        }
}
