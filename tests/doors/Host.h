/*
 * Joins a test drawing, its screens and the callback interfaces of the graphics system in one
 * object. To run an action inside a callback, set `place` and `deed`, then call a method such as
 * update() or pick() that sets the system going; `hasActed` tells whether the callback was
 * reached. complete() then repairs the host, and frames() gives the pictures to compare. The
 * current screen sits in the Screen base and further ones in `others`, so the methods work on
 * `window`, `device` and `view` whichever screen is swapped in.
 */
#pragma once

#include "host/GsWmfPainterBuilder.h"
#include "host/OwnerDraw.h"
#include "host/ZxArray.h"
#include "host/ZxDbBlockTableRecord.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbDocumentAccess.h"
#include "host/ZxDbDrawn.h"
#include "host/ZxDbEntity.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxDbLayerTableRecord.h"
#include "host/ZxDbMaterial.h"
#include "host/ZxGiDrawableReactor.h"
#include "host/ZxGiGdiDrawable.h"
#include "host/ZxGsClientViewInfo.h"
#include "host/ZxGsDrawableLink.h"
#include "host/ZxGsHostCallbacks.h"
#include "host/ZxGsKernelReactor.h"
#include "host/ZxGsModelReactor.h"
#include "host/ZxGsRenderProgressMonitor.h"
#include "host/ZxQorIntDevice.h"
#include "host/ZxQorIntModel.h"
#include "host/ZxQorIntView.h"
#include "kernel/GsKernelFixture.h"
#include "windows/Window.h"

#include <atomic>
#include <functional>
#include <random>
#include <thread>

// These casts are unchecked: the objects must really be of the classes named here, and null has to
// be ruled out before the call.
inline ZxQorIntView& own(ZxGsView* view) { return static_cast<ZxQorIntView&>(*view); }
inline ZxQorIntModel& own(ZxGsModel* model) { return static_cast<ZxQorIntModel&>(*model); }
inline ZxQorIntDevice& own(ZxGsDevice* device) { return static_cast<ZxQorIntDevice&>(*device); }

/// Where a view of the drawing is shown.
struct Screen {
    std::unique_ptr<windows::Window> window; ///< none: off-screen
    // Null until complete() makes one. A deed that deletes the device or the view has to null its
    // pointer too, as complete() goes by that alone.
    ZxGsDevice* device = nullptr;
    ZxGsView* view = nullptr;
};

/// A host with a callback of every kind. Each tells its name to `reach`, which runs the deed that waits for it. Deeds
/// act on the host's own screen; with further ones, each in turn is its own.
class Host : public Screen,
             ZxGsKernelReactor,
             ZxGsModelReactor,
             ZxGsHostCallbacks,
             ZxGsHostViewport,
             ZxGsContrastRegionSource,
             ZxDbDocumentAccess {
public:
    static constexpr int kSize = 60;
    struct Entity : ZxDbDrawn<ZxDbEntity> {
        uint32_t viewportDrawLogicalFlags(ZxGiViewportDraw* draw) override;
        bool bounds(ZxDbExtents& box) const override;
    };

    explicit Host(bool threaded, size_t windows = 1, bool offscreen = false);
    ~Host() override;

    /// Makes each screen in turn the host's own.
    template <class Act>
    void forEachScreen(Act&& act) {
        // The current screen first, then each other one, swapped in for the call and out again.
        // act() must not add to or remove from `others`, since the loop holds a reference into it.
        act();
        for (Screen& other : others) {
            std::swap<Screen>(*this, other);
            act();
            std::swap<Screen>(*this, other);
        }
    }
    /// Whatever a deed took away is there again.
    void complete();

    /// At callbacks on other threads, which may not ask for anything, the host throws instead.
    void reach(const char* name);

    void update();
    void redraw();
    void pick();
    void traverse();
    void render();
    /// On a thread of its own.
    void renderElsewhere();
    void renderInWindow();
    void metafile();
    ZxArray<ZxGsDrawableLink> path();
    ZxGsView* newView();
    Entity* addSquare(int i);
    std::vector<std::vector<uint32_t>> frames();
    /// A model of its own over the drawing.
    void showPreview();
    void endPreview();
    static void square(ZxGiWorldDraw& draw, uint32_t rgb, double x, double y);

    // The first member and so the last one destroyed, but the destructor ends the kernel by hand
    // before the members go.
    GsKernelFixture kernel;
    ZxDbHostApplicationServices services;
    ZxDbDatabase db;
    // The screens that are not current. reach() may exchange one of them with the current screen,
    // so a position here does not stand for a fixed window.
    std::vector<Screen> others;
    // The fixed seed makes the choice of screens repeat from run to run.
    std::mt19937 random{1};
    // A deed that deletes the model has to null this, or complete() will not make a new one.
    ZxGsModel* model = nullptr;
    ZxGsModel* preview = nullptr;
    // clearUp() uses this and highlightRoot without a check, so both have to stay in place until
    // then.
    ZxQorIntModel* highlights = nullptr;
    ZxGiDrawable* highlightRoot = nullptr;
    std::unique_ptr<Entity> ghost;
    // Open for reading from makeDrawing() until the destructor closes it.
    ZxDbBlockTableRecord* space = nullptr;
    ZxDbBlockTableRecord* block = nullptr;
    ZxDbLayerTableRecord* layer = nullptr;
    ZxDbObject* material = nullptr;
    ZxDbObject* background = nullptr;
    ZxDbObject* light = nullptr;
    ZxDbObject* style = nullptr;
    // Does not own: the entity was moved into the database, like the nested one. complete() takes
    // back its erasure, so the pointer is used even after a deed erased it.
    Entity* actor = nullptr;
    Entity* nested = nullptr;
    std::unique_ptr<Entity> transient;
    ZxGiCommonDraw* drawing = nullptr; ///< null while no entity draws

    // Atomic because reach() reads it on whatever thread a callback arrives. Only the pointer is
    // kept, so the text must outlive its use.
    std::atomic<const char*> place = "";
    // Belongs to the host's thread; reach() leaves before looking at it on another one. It is used
    // up by one run and has to be set anew for the next.
    std::function<void()> deed;
    // Set by reach() and set back nowhere in this class, so the caller has to clear it before the
    // next deed.
    std::atomic<bool> hasActed = false;

private:
    class Painted final : public ZxGiGdiDrawable {
        bool paint(HDC context, int x, int y, int width, int height) override;
        int width() const override;
        int height() const override { return 6; }
        // Nothing is counted, as the object is a member and lives exactly as long as its Host.
        void addRef() override {}
        void release() override {}
    } m_painted;
    // Taken at construction, so the Host has to be made on the thread that is to run the deeds.
    const std::thread::id m_thread = std::this_thread::get_id();
    struct Drawables : ZxGiDrawableReactor {
        void modified(const ZxGiDrawable*, ZxDbObjectId) override { tell("drawable event"); }
        void added(const ZxGiDrawable*, ZxDbObjectId, ZxDbDatabase*) override { tell("drawable added"); }
        void erased(const ZxGiDrawable*, ZxDbObjectId) override { tell("drawable erased"); }
        void destroyed(const ZxGiDrawable*) override { tell("drawable destroyed"); }
        void replaced(const ZxGiDrawable*, const ZxGiDrawable*) override { tell("drawable replaced"); }
        static void tell(const char* name);
    } m_drawables;
    struct Monitor : ZxGsRenderProgressMonitor {
        bool progress(int32_t, float, int32_t, int32_t, float, int32_t) override;
        void status(int32_t) override;
        void statistics(const Statistics&) override;
        void pixelsReady(int32_t, int32_t, int32_t, int32_t, const void*) override;
        bool shouldContinue() override;
        bool isAsynchronous() const override;
        GS::ImageOrientation pixelOrientation() const override;
        // Tell the ways of rendering apart: the first is set by renderElsewhere(), the second
        // during renderInWindow(), where it gives status() a name of its own.
        bool isElsewhere = false, isInWindow = false;
        // Atomic because status() may set it on the render's thread while renderElsewhere() polls
        // it.
        std::atomic<bool> hasFinished = false;
    } m_monitor;
    struct Document : ZxDbDocument {
        int state(int) override;
    } m_document;

    void makeDrawing();
    void completeScreen();
    void clearUp();
    static void look(ZxGsView& view);
    // For callbacks that have to answer: the result is true whether or not a deed ran, unless
    // reach() throws.
    bool tell(const char* name) {
        reach(name);
        return true;
    }

    void viewWasCreated(ZxGsView*) override { reach("viewWasCreated"); }
    void viewToBeDestroyed(ZxGsView*) override { reach("viewToBeDestroyed"); }
    void viewToBeUpdated(ZxGsView*, bool) override { reach("viewToBeUpdated"); }
    void viewWasUpdated(ZxGsView*, bool) override { reach("viewWasUpdated"); }
    void interactivityChanging(ZxGsView*, bool) override { reach("interactivityChanging"); }
    void interactivityChanged(ZxGsView*, bool) override { reach("interactivityChanged"); }
    void kernelToBeDestroyed(ZxGsGraphicsKernel*) override;
    bool added(ZxGsModel*, ZxGiDrawable*, ZxDbObjectId) override { return tell("added"); }
    bool erased(ZxGsModel*, ZxGiDrawable*, ZxDbObjectId) override { return tell("erased"); }
    bool modified(ZxGsModel*, ZxGiDrawable*, ZxDbObjectId) override { return tell("modified"); }
    void displayState(uint32_t& plot, uint32_t& turns, uint8_t& preview, uint8_t& a, uint8_t& b) override {
        // Filled in before reach(), so the caller's variables have values even if an error is
        // thrown there.
        plot = turns = preview = a = b = 0;
        reach("displayState");
    }
    int32_t environmentLookup(const wchar_t*, wchar_t* buffer, int32_t size) override;
    int32_t findFile(const wchar_t*, wchar_t*, int32_t) override {
        reach("findFile");
        return 0;
    }
    void multisampleChanged() override { reach("multisampleChanged"); }
    bool wantsDirtyPrimary() override { return tell("wantsDirtyPrimary"); }
    void passBegin(int32_t) override { reach("passBegin"); }
    int16_t setting() const override;
    ZxDbDocument* document() override {
        reach("document");
        // The same object at each call, owned by the Host, so the caller must not delete it.
        return &m_document;
    }
    int lock(ZxDbDocument*, int) override {
        reach("lock");
        return 0;
    }
    bool wantsExtraLock() override { return tell("wantsExtraLock"); }
    void takeExtraLock() override { reach("takeExtraLock"); }
    void releaseExtraLock() override { reach("releaseExtraLock"); }
    void unlock(ZxDbDocument*) override { reach("unlock"); }
    void region(ZxGsDCRect& rect, uint8_t rgb[3]) override {
        // An empty rectangle and three zeros, written before reach() for the same reason as in
        // displayState().
        rect = {};
        rgb[0] = rgb[1] = rgb[2] = 0;
        reach("region");
    }
};
