/*
 * Keeps one view's worlds, panes, camera and cut-out shapes in step. reset() remakes the object
 * managers first and the panes after them, and teardown drops the panes first. Changes of camera,
 * viewport, visible region or device size end in placeCamera(), which narrows the camera to the
 * visible region and rebuilds the outlines if their offset has changed. The outlines join the clip
 * region and the left-out area, while copied pictures are cut by the clip region alone, row by
 * row. Clipping planes and draw order are kept here, so that reset() can give them to new panes.
 */
#include "frame/GsDrawView.h"

#include "common/GsClipSet.h"
#include "common/GsGlobals.h"
#include "frame/GsDrawDevice.h"
#include "frame/GsDrawSelector.h"
#include "frame/GsImageBuffers.h"
#include "frame/panes/GsPaneSet.h"
#include "frame/raytracing/GsProgressiveRender.h"
#include "host/ZxGePlanarEnt.h"
#include "imaging/Image.h"
#include "older/KV_Contour_Set.h"
#include "raytracer/LumexObjectManager.h"
#include "render/device/AVirtualDevice.h"
#include "render/geometry/XPlaneSet.h"
#include "worlds/GsWorldTypes.h"

#include <algorithm>
#include <cmath>

using namespace VYR::Objects;

// Worlds and panes don't exist until the first reset(). The view numbered 1 starts out
// transparent.
GsDrawView::GsDrawView(GsView* hostView, GsDrawDevice* device, int32_t number, bool visible, bool interactive)
    : m_hostView(hostView), m_device(device), m_number(number), m_drawOrder(false), m_visible(visible),
      m_transparent(number == 1), m_interactive(interactive) {}

GsDrawView::~GsDrawView() {
    if (m_device)
        m_device->removeView(this);
    // Members are destroyed in reverse order of declaration, so without this the clipping planes
    // would be let go before the panes.
    m_panes.reset(); // it knows the object managers
}

GsProgressiveRender& GsDrawView::progressiveRender() {
    if (!m_progressiveRender)
        m_progressiveRender = std::make_unique<GsProgressiveRender>();
    return *m_progressiveRender;
}

// Worlds

void GsDrawView::reset(bool newWorlds) {
    VYR::Devices::AVirtualDevice* device = GsGlobals::get().virtualDevice;
    // Without a virtual device the old worlds and panes stay; a draw order set meanwhile is taken
    // up by the next reset().
    if (!device)
        return;
    // Has to be read before the old panes go. With new worlds the ray trace isn't carried over.
    const bool keepRayTrace = !newWorlds && m_panes && m_panes->isRayTraceEnabled();
    m_panes.reset();
    resetObjectManagers(newWorlds);
    m_panes = std::make_unique<GsPaneSet>(device, *this, m_drawOrder, keepRayTrace);
    if (m_clippingPlanes)
        m_panes->setClippingPlanes(m_clippingPlanes);
}

void GsDrawView::resetObjectManagers(bool newWorlds) {
    const GsObjectManagerParams params{newWorlds, GsGlobals::get().rayTracerRunning, m_drawOrder};
    for (uint32_t type = 0; type < kWorldTypes; ++type) {
        // A manager is made once for its type and then recreated in place, so a reset doesn't
        // change the pointers that objectManager() returns.
        if (!m_objectManagers[type])
            m_objectManagers[type] = GsObjectManager::create(type);
        m_objectManagers[type]->recreate(params);
    }
}

// The managers themselves stay and only release their worlds; a later reset() recreates them.
void GsDrawView::releaseDeviceResources() {
    m_panes.reset();
    m_selector.reset();
    m_clippingPlanes = nullptr; // the view tells them again
    for (const std::unique_ptr<GsObjectManager>& manager : m_objectManagers)
        if (manager)
            manager->releaseWorld();
}

std::vector<GsSpriteOM*> GsDrawView::spriteManagers() const {
    std::vector<GsSpriteOM*> managers;
    // The cast below relies on hasSubWorlds() being true for sprite managers only.
    for (const std::unique_ptr<GsObjectManager>& manager : m_objectManagers)
        if (manager && manager->hasSubWorlds())
            managers.push_back(static_cast<GsSpriteOM*>(manager.get()));
    return managers;
}

void GsDrawView::syncChanges(bool forFrame) {
    for (const std::unique_ptr<GsObjectManager>& manager : m_objectManagers)
        if (manager)
            manager->syncChanges();
    // The style is synced with or without a frame; only the lights, which follow the camera, wait
    // for one.
    m_sceneStyle.sync();
    if (forFrame)
        m_lighting.updateCamera(m_camera);
}

// Camera and rectangles

void GsDrawView::setCamera(const GsDrawCameraGeometry& geometry, const GsDrawCameraViewport& viewport) {
    // Both are kept as given for the whole viewport, because placeCamera() starts from them again
    // whenever the region changes.
    m_geometry = geometry;
    m_field = viewport;
    placeCamera();
}

/// The camera shows the visible region only.
void GsDrawView::placeCamera() {
    // Zeroed first, so that an axis that isn't narrowed keeps no offset from before.
    const std::array<float, 2> oldOffset = std::exchange(m_outlineOffset, {});
    GsDrawCameraViewport field = m_field;
    std::array<float, 2> offsets{};
    // A part of the viewport is shown: a smaller field, moved to where the part lies.
    const auto narrow = [&](int low, int high, double& size, float sign) {
        const float whole = m_viewport[high] - m_viewport[low] + 1; // both ends are pixels of it
        const float part = m_visibleRegion[high] - m_visibleRegion[low] + 1;
        if (part <= 0 || part == whole)
            return 0.0f;
        m_outlineOffset[low] = m_viewport[low] - m_visibleRegion[low];
        size *= double(part) / whole;
        // The distance from the region's centre to the viewport's, in halves of the region's size.
        // With a viewport of 0 to 999 and a region of 200 to 699 the outline offset is -200, the
        // field is halved and the result is (1000 - 500 - 400) / 500 = 0.2: 50 pixels of 250. The
        // sign turns y, which runs down in pixels.
        return sign * (whole - part + 2 * m_outlineOffset[low]) / part;
    };
    if (m_viewport != m_visibleRegion) {
        field.fitToPixels(); // those of the whole viewport
        offsets = {narrow(0, 2, field.fieldWidth, 1), narrow(1, 3, field.fieldHeight, -1)};
    }
    m_camera.update(m_geometry, field, offsets);
    if (m_outlineOffset != oldOffset)
        updateOutlines();
}

// Updates a copy with the field as it was set and no offsets, which undoes the narrowing of
// placeCamera().
GsDrawCamera GsDrawView::wholeCamera() const {
    GsDrawCamera camera(m_camera);
    camera.update(m_geometry, m_field);
    return camera;
}

void GsDrawView::setViewport(const Rectangle& rectangle) {
    if (rectangle == m_viewport)
        return;
    m_viewport = m_wantedRegion = rectangle;
    clampVisibleRegion();
    // Needed even if placeCamera() found the offset unchanged, since the outlines also depend on
    // the viewport's height.
    updateOutlines();
    m_hasViewport = true;
}

void GsDrawView::setVisibleRegion(const Rectangle& rectangle) {
    // Compared with the wanted region, as the visible one may have been cut since.
    if (rectangle == m_wantedRegion)
        return;
    m_wantedRegion = rectangle;
    clampVisibleRegion();
}

/// A region larger than the window is cut to the window's size.
void GsDrawView::clampVisibleRegion() {
    m_visibleRegion = m_wantedRegion;
    if (m_device && m_device->kind() == 0) {
        // An end that lies within the window is kept and the other one follows. In a window of 0
        // to 999, 100 to 1500 becomes 100 to 1099, -500 to 800 becomes -199 to 800, and -100 to
        // 1200, which covers it all, becomes 0 to 999.
        const auto clamp = [](float& low, float& high, float first, float last) {
            if (high - low <= last - first)
                return;
            if (low > first) {
                high = low + last - first;
            } else if (last >= high) {
                low = high - last + first;
            } else {
                low = first;
                high = last;
            }
        };
        // A region's rows count from 1.
        clamp(m_visibleRegion[0], m_visibleRegion[2], 0, float(m_device->width() - 1));
        clamp(m_visibleRegion[1], m_visibleRegion[3], 1, float(m_device->height()));
    }
    placeCamera();
}

void GsDrawView::setClipRegion(const KV_Contour_Set& region) {
    if (region == m_clipRegion)
        return;
    m_clipRegion = region;
    updateOutlines();
}

/// Where a row crosses the loops, from left to right: inside begins at the first, ends at the second and so on.
static void findCrossings(const KV_Contour_Set_Data& region, double y, std::vector<double>& found) {
    found.clear();
    const KV_Point_D* loop = region.points();
    // The loops' points lie one after another, and each loop's last point is joined to its first.
    // Only one end of an edge may lie above y, so a corner on the row isn't counted twice and a
    // level edge never leads to a division by zero.
    for (int i = 0; i < region.loop_count(); loop += region.counts()[i++])
        for (uint32_t k = 0, before = region.counts()[i] - 1; k < region.counts()[i]; before = k++)
            if (const KV_Point_D& a = loop[before], &b = loop[k]; (a.y > y) != (b.y > y))
                found.push_back(std::lerp(a.x, b.x, (y - a.y) / (b.y - a.y)));
    std::ranges::sort(found);
}

void GsDrawView::cutToClipRegion(uint32_t* pixels, int width, int height, ptrdiff_t pitch, int x, int y) const {
    const KV_Contour_Set_Data* region = m_clipRegion.object();
    if (!region)
        return;
    std::vector<double> ends;
    for (int row = 0; row < height; ++row, pixels += pitch) {
        // The region counts y upwards from the viewport's lower edge, and a row is tested at its
        // pixels' centres: in a viewport 100 pixels high the top row lies at 99.5.
        findCrossings(*region, m_viewport[3] - m_viewport[1] + 0.5 - y - row, ends);
        int done = 0;
        // The first pixel whose centre isn't left of the crossing: 10.3 gives 10, 10.6 gives 11.
        // The clamp keeps it in the row and not before what is already done.
        const auto column = [&](double end) {
            return int(std::clamp(std::ceil(end - 0.5) - x, double(done), double(width)));
        };
        for (size_t i = 0; i + 1 < ends.size(); i += 2) {
            std::fill(pixels + done, pixels + column(ends[i]), 0);
            done = column(ends[i + 1]);
        }
        // A row without crossings is emptied as a whole here.
        std::fill(pixels + done, pixels + width, 0);
    }
}

void GsDrawView::copyPicture(VYR::Devices::ATarget& picture, Imvo::Image& image, const std::array<int32_t, 4>& part,
                             bool upsideDown) const {
    // The picture begins at the visible region's corner, so the part is moved by that much for
    // pasting. The cut below takes it unmoved, since it counts from the viewport's corner.
    const auto [x, y] = startOfRegion();
    const auto& [left, top, right, bottom] = part;
    pasteIntoImage(picture, image, {left - x, bottom - y}, {right - x, top - y}, {0, 0},
                   upsideDown ? GsPasteOrientation::UpsideDown : GsPasteOrientation::AsItIs);
    if (!image.pixelData())
        return;
    auto* rows = reinterpret_cast<uint32_t*>(image.pixelData());
    const ptrdiff_t pitch = image.bytesPerRow() / 4;
    // Upside down, the top row is the last in memory, so the rows are walked backwards with a
    // negative pitch.
    cutToClipRegion(upsideDown ? rows + (image.height() - 1) * pitch : rows, image.width(), image.height(),
                    upsideDown ? -pitch : pitch, left, top);
}

void GsDrawView::leaveOut(const std::optional<Rectangle>& area) {
    // Only the outlines heed this; cutToClipRegion() doesn't look at it.
    m_leftOut = area;
    updateOutlines();
}

void GsDrawView::updateOutlines() {
    m_curves.Clear();
    KV_Contour_Set region = m_clipRegion;
    if (m_leftOut) {
        // As a clip region counts: from the viewport's lower edge, y up.
        const float width = m_viewport[2] - m_viewport[0] + 1, height = m_viewport[3] - m_viewport[1] + 1;
        const auto box = [](float x0, float y0, float x1, float y1) {
            const KV_Point corners[] = {{x0, y0, 0}, {x1, y0, 0}, {x1, y1, 0}, {x0, y1, 0}, {x0, y0, 0}};
            return KV_Contour_Set(5, corners, true);
        };
        const auto& [left, top, right, bottom] = *m_leftOut;
        // Both ends are pixels of the area, hence the + 1. With a viewport of rows 1 to 100, rows
        // 11 to 20 become y from 80 to 90.
        const KV_Contour_Set hole =
            box(left - m_viewport[0], m_viewport[3] - bottom, right + 1 - m_viewport[0], m_viewport[3] - top + 1);
        // Without a clip region the hole is cut out of the whole viewport.
        if (!region.object())
            region = box(0, 0, width, height);
        region = region.object()->process(KV_CONTOUR_DIFFERENCE, *hole.object());
    }
    if (const KV_Contour_Set_Data* data = region.object())
        data->polygonize([](int count, const KV_Point_D* points,
                            void* view) { static_cast<GsDrawView*>(view)->addOutline(count, points); },
                         this);
    // No curves at all would mean that the whole region is shown, so an empty one stands for
    // nothing.
    if (m_curves.Count() == 0 && (m_leftOut || m_clipRegion.object()))
        m_curves.Append(new Polyline<float>(ListOfPoints3D<float>(), true)); // nothing is left to show
}

void GsDrawView::addOutline(int count, const KV_Point_D* points) {
    // A last point that repeats the first is dropped.
    if (count > 1 && points[0].x == points[count - 1].x && points[0].y == points[count - 1].y &&
        points[0].z == points[count - 1].z)
        --count;
    if (count < 1)
        return;
    const float height = m_viewport[3] - m_viewport[1] + 1;
    ListOfPoints3D<float> outline;
    // Turns y downwards and counts from the visible region's corner instead of the viewport's, so
    // m_outlineOffset has to be up to date.
    for (int i = 0; i < count; ++i)
        outline.push_back({float(points[i].x) + m_outlineOffset[0], height - float(points[i].y) + m_outlineOffset[1],
                           float(points[i].z)});
    m_curves.Append(new Polyline<float>(outline, true));
}

void GsDrawView::setGlobalClippingPlanes(const GsClipSet& planes) {
    AutoPtr<XPlaneSet<double>> set;
    if (planes.enabled && !planes.entities.empty()) {
        set = new XPlaneSet<double>;
        int count = 0;
        for (const auto& entity : planes.entities) {
            // Other kinds of entities are passed over without using up one of the eight places.
            if (count == 8 || !entity->isKindOf(kPlanarEnt))
                continue;
            double a, b, c, d;
            static_cast<const ZxGePlanarEnt&>(*entity).getCoefficients(a, b, c, d);
            // The same plane facing the other way. Each plane also sets its bit in the mask: three
            // planes give 7.
            set->mPlane[count].Set(-a, -b, -c, -d);
            set->mMask |= uint16_t(1 << count++);
        }
    }
    // Null if clipping is off or there are no entities; the panes are told that, too. Before the
    // first reset() the planes just wait here.
    m_clippingPlanes = set.Get();
    if (!m_panes)
        return;
    m_panes->setClippingPlanes(m_clippingPlanes);
    m_panes->invalidateMainPane();
}

// Appearance

void GsDrawView::setVisualStyle(const GsVisualStyleProps& style, const GsVisualStyleEx& extension) {
    if (m_visualStyle.differs(style))
        m_visualStyle.assign(style);
    if (!m_extendedStyle.isEqual(extension))
        m_extendedStyle.assign(extension);
}

void GsDrawView::setForegroundColor(uint32_t argb) { m_foregroundColor = argb; }

void GsDrawView::setTransparency(bool on) {
    // The main pane is only invalidated by a real change.
    if (on != m_transparent && m_panes)
        m_panes->invalidateMainPane();
    m_transparent = on;
}

void GsDrawView::setDrawOrder(bool on) {
    if (on == m_drawOrder)
        return;
    m_drawOrder = on;
    // Managers and panes take the draw order when they are made, so they are remade, without
    // asking for empty worlds.
    reset(false);
}

void GsDrawView::setInteractiveRender(bool on) {
    m_interactiveRender = on;
    // The manager, its render manager and the ray tracer may each be missing; the panes are told
    // in any case.
    const GsObjectManager* main = objectManager(GsWorldType::Main);
    if (main && main->renderManager())
        if (VYR::Lumex::ILumexObjectManager* tracer = main->renderManager()->ILumexObjectManager())
            tracer->Forwarding(on);
    if (m_panes)
        m_panes->setInteractiveRender(on);
}
