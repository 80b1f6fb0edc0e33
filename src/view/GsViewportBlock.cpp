/*
 * Turns a view's fractional corners into device pixels, keeps its clip region in two matching
 * forms and draws the background and viewport node behind its contents. A change of corners takes
 * effect in updateViewDeviceRect, which computes the rectangle, derives the view's own clip from
 * the device clip and then has clipViewRectToDevice cut the rectangle and tell the renderer. The
 * device clip is the source and the draw view clip follows from it and the rectangle, so a change
 * of either needs updateDrawViewClip. The viewport node is made at the first draw that needs it
 * and is held by a counted reference until detachViewportNode.
 */
#include "view/GsViewportBlock.h"

#include "frame/GsDrawView.h"
#include "host/Spanlet.h"
#include "host/ZxGiDrawable.h"
#include "model/GsModel.h"
#include "model/attributes/GsViewportNode.h"
#include "scene/GsNodeRegistry.h"
#include "scene/state/GsViewLighting.h"
#include "shading/GsBackground.h"
#include "view/GsDevice.h"
#include "view/GsRenderer.h"
#include "view/GsView.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

namespace {

bool backgroundsShown(const GsView& view) { return view.currentStyleRecord().misc().prop25Bit1; }

// Drops the top byte and makes the colour opaque: 0x80102030 gives red 16, green 32, blue 48,
// alpha 255.
GsViewRectangle::Color fromWord(uint32_t argb) { return {uint8_t(argb >> 16), uint8_t(argb >> 8), uint8_t(argb), 255}; }

GsBackgroundNode* backgroundOf(GsModel* model) { return model ? model->backgroundNode() : nullptr; }

} // namespace

GsViewportBlock::GsViewportBlock(const ZxGsClientViewInfo* info) {
    if (info)
        clientInfo = *info;
}

// The node can live on in the model's cache, so this block has to leave its holder list before it
// goes.
GsViewportBlock::~GsViewportBlock() { detachViewportNode(); }

// The viewport node stays out because its holder list names the block that holds it, and a copied
// pointer would have neither an entry there nor a reference of its own.
void GsViewportBlock::assign(const GsViewportBlock& other) {
    rect = other.rect;
    lowerLeft = other.lowerLeft;
    upperRight = other.upperRight;
    clippedRect = other.clippedRect;
    isClipped = other.isClipped;
    clientInfo = other.clientInfo;
    appliedToDevice = other.appliedToDevice;
    m_deviceClip = other.m_deviceClip;
    m_drawViewClip = other.m_drawViewClip;
}

// Stores the corners only. The pixel rectangle keeps its old value until updateViewDeviceRect
// runs, and the result tells the caller whether that is needed.
bool GsViewportBlock::setCorners(const ZxGePoint2d& newLowerLeft, const ZxGePoint2d& newUpperRight) {
    if (lowerLeft.isEqualTo(newLowerLeft) && upperRight.isEqualTo(newUpperRight))
        return false;
    lowerLeft = newLowerLeft;
    upperRight = newUpperRight;
    return true;
}

bool GsViewportBlock::setClipRegion(int32_t loops, const uint32_t* counts, const ZxGsDCPoint* points) {
    // A missing array or a negative number counts as no loops, so neither pointer is read below.
    loops = counts && points ? std::max(loops, 0) : 0;
    // Each count is the number of points in one loop, and the loops lie one after another in the
    // points: counts 4 and 3 mean 7 points.
    const size_t total = std::accumulate(counts, counts + loops, size_t(0));
    const auto isPresent = [&] {
        if (!m_deviceClip || m_deviceClip->loop_count() != loops || size_t(m_deviceClip->point_count()) != total ||
            !std::equal(counts, counts + loops, m_deviceClip->counts()))
            return false;
        // Compared as floats because the region was stored from floats. Pixel 16777217 is kept as
        // 16777216 and would never match as an integer.
        const KV_Point_D* present = m_deviceClip->points();
        for (size_t i = 0; i < total; ++i)
            if (present[i].x != float(points[i].x) || present[i].y != float(points[i].y))
                return false;
        return true;
    };
    if (isPresent())
        return false;
    std::vector<KV_Point> region(total);
    for (size_t i = 0; i < total; ++i)
        region[i] = {float(points[i].x), float(points[i].y), 0};
    m_deviceClip = KV_Contour_Set(loops, counts, region.data(), true);
    updateDrawViewClip();
    return true;
}

bool GsViewportBlock::removeClipRegion() {
    if (!m_deviceClip && !m_drawViewClip)
        return false;
    m_deviceClip = KV_Contour_Set();
    m_drawViewClip = KV_Contour_Set();
    return true;
}

void GsViewportBlock::updateDrawViewClip() {
    // Without a device region the derived one is left as it stands; removeClipRegion clears both
    // itself.
    if (!m_deviceClip)
        return;
    const ZxGsDCRect& view = rect;
    // Both edges belong to the rectangle, hence the 1: left 100 and right 299 give 200. The
    // subtraction is done in double because two extreme int32_t values could overflow.
    const float width = isEmpty(view) ? 0 : float(double(view.right) - view.left + 1);
    const float height = isEmpty(view) ? 0 : float(double(view.top) - view.bottom + 1);
    // A region that reaches the last column or row takes all of it in, as the view's own rectangle does.
    const auto place = [](double pixel, int32_t first, float size) {
        // With first 100 and size 200, pixel 298 gives 198 and stays, 299 gives 199 and moves to
        // 200, and 350 gives 250, which the intersection cuts off later.
        const float at = float(pixel) - float(first);
        return at >= size - 1 ? std::max(at, size) : at;
    };
    std::vector<KV_Point> region(size_t(m_deviceClip->point_count()));
    for (size_t i = 0; i < region.size(); ++i)
        region[i] = {place(m_deviceClip->points()[i].x, view.left, width),
                     place(m_deviceClip->points()[i].y, view.bottom, height), 0};
    const KV_Contour_Set clip(m_deviceClip->loop_count(), m_deviceClip->counts(), region.data(), false);

    const KV_Point corners[5] = {{0, 0, 0}, {width, 0, 0}, {width, height, 0}, {0, height, 0}, {0, 0, 0}};
    const KV_Contour_Set whole(5, corners, false);

    const KV_Contour_Set shown = clip->process(KV_CONTOUR_INTERSECTION, *whole.get());
    std::vector<uint32_t> counts;
    std::vector<KV_Point> closed;
    if (shown) {
        // Runs on through all loops without a reset, since their points are stored in one array.
        const KV_Point_D* next = shown->points();
        for (int loop = 0; loop < shown->loop_count(); ++loop) {
            const uint32_t count = shown->counts()[loop];
            const size_t first = closed.size();
            for (uint32_t i = 0; i < count; ++i, ++next)
                closed.push_back({float(next->x), float(next->y), float(next->z)});
            const auto differ = [](const KV_Point& a, const KV_Point& b) {
                return a.x != b.x || a.y != b.y || a.z != b.z;
            };
            // Repeats the first point at the end of a loop that isn't closed yet, and the count
            // takes it in: a triangle of 3 points is stored as 4.
            if (count > 0 && differ(closed[first], closed.back()))
                closed.push_back(KV_Point(closed[first]));
            counts.push_back(uint32_t(closed.size() - first));
        }
    }
    m_drawViewClip = KV_Contour_Set(int(counts.size()), counts.data(), closed.data(), true);
}

// Scales about the device origin and doesn't round, so 101 times 0.5 stays 50.5. The view's
// rectangle isn't scaled here; the derived clip is cut to the one that is set at the time.
bool GsViewportBlock::scaleClipRegion(float sx, float sy) {
    if (!m_deviceClip)
        return false;
    std::vector<KV_Point> region(size_t(m_deviceClip->point_count()));
    for (size_t i = 0; i < region.size(); ++i)
        region[i] = {sx * float(m_deviceClip->points()[i].x), sy * float(m_deviceClip->points()[i].y), 0};
    m_deviceClip = KV_Contour_Set(m_deviceClip->loop_count(), m_deviceClip->counts(), region.data(), true);
    updateDrawViewClip();
    return true;
}

void GsViewportBlock::drawViewportNode(GsView& view) {
    GsModel* model = toGsModel(view.walk().model);
    const ZxDbObjectId id = clientInfo.viewportObjectId;
    if (!viewportNode && !id.isNull() && model) {
        if (ZxGiDrawable* entity = model->openObject(id, 0)) {
            // An earlier viewport node of this entity lets go of its blocks first, because the
            // entity's link is cleared and then given to the new node.
            if (auto* other = dynamic_cast<GsViewportNode*>(findNodeForDrawable(entity)))
                other->detachViewportBlocks();
            setNodeForDrawable(entity, nullptr);
            const GsPtr<GsViewportNode> node(new GsViewportNode(id, uint32_t(clientInfo.viewKind)));
            attachNodeToDrawable(node.get(), entity);
            node->addModel(model);
            model->addNodeToCache(*node);
            model->closeObject(entity);
            node->viewHolders.push_back(this);
            // The copy takes a reference of its own and detach hands it to the raw pointer.
            // detachViewportNode gives it back.
            viewportNode = GsPtr<GsViewportNode>(node).detach();
        }
    }
    // Reached when the id is null, the view walks no model or the entity couldn't be opened.
    if (!viewportNode)
        return GsViewportNode::showNone(view);
    const bool setting = Spanlet::global()->config()->viewportNodeSwitch;
    if (setting != m_bridgeSetting) {
        m_bridgeSetting = setting;
        // Has to come before the draw, so that the node isn't shown as it was built under the
        // other setting.
        viewportNode->invalidateSelf(0);
    }
    viewportNode->draw(view);
}

void GsViewportBlock::detachViewportNode() {
    if (!viewportNode)
        return;
    // Leaves the list before the reference is dropped, as that may destroy the node and the list
    // with it. The list gets shorter, so a loop over viewHolders can't call this while it
    // iterates.
    auto& holders = viewportNode->viewHolders;
    if (const auto found = std::find(holders.begin(), holders.end(), this); found != holders.end())
        holders.erase(found);
    GsPtr<GsViewportNode>::adopt(std::exchange(viewportNode, nullptr));
}

void GsViewportBlock::drawViewportBackground(GsView& view) {
    // Tries the viewport node's background, then the view's, then the model's, and returns whether
    // one was drawn. With backgrounds switched off, only a transient one counts.
    const auto drawBackground = [&] {
        if (!backgroundsShown(view))
            return view.hasTransientBackground() && view.applyBackgroundNode();
        if (viewportNode) {
            // A sky has no horizon in a parallel view.
            GsBackgroundNode* node = viewportNode->backgroundNode();
            if (node && (view.isPerspective() || !node->background() ||
                         node->background()->backgroundType() != GsBackground::kSky)) {
                node->draw(view);
                return true;
            }
        }
        if (view.applyBackgroundNode())
            return true;
        GsBackgroundNode* node = backgroundOf(toGsModel(view.walk().model));
        if (node)
            node->draw(view);
        return node != nullptr;
    };
    if (!drawBackground() && view.gsDevice())
        GsBackgroundSolid::drawColor(view, view.gsDevice()->backgroundColor());
    // Stands before the return below so that a view without a viewport node loses its daylight
    // too.
    if (!viewportNode || !viewportNode->sunNode())
        view.lightManager().setDaylight(false);
    if (!viewportNode)
        return;
    const auto draw = [&](GsNode* node) {
        if (node)
            node->draw(view);
    };
    draw(viewportNode->renderEnvironmentNode());
    if (view.isInteractiveRenderRunning())
        draw(viewportNode->renderSettingsNode());
    draw(viewportNode->sunNode());
    draw(viewportNode->sceneStyleNode());
}

GsViewRectangle::Color GsViewportBlock::backgroundColor(GsView& view) {
    // Leaves the colour untouched when it returns false, so the next source starts from the
    // default.
    const auto colorOf = [&](const GsBackgroundNode* node, Color& color) {
        if (!node || !node->background())
            return false;
        color = fromWord(node->background()->backgroundColor(view));
        return true;
    };
    Color color;
    const bool shown = backgroundsShown(view);
    if (shown && viewportNode && colorOf(viewportNode->backgroundNode(), color))
        return color;
    if ((shown || view.hasTransientBackground()) && view.backgroundValue(color)) {
        color.alpha = 255;
        return color;
    }
    if (shown && colorOf(backgroundOf(toGsModel(view.walk().model)), color))
        return color;
    // The last resort is the colour of the innermost rendition, or the default colour when there
    // is none.
    return view.walk().renditions.empty() ? color : fromWord(view.walk().renditions.back().misc().valuePairB[0]);
}

void updateViewDeviceRect(GsView& view, int32_t width, int32_t height) {
    GsViewportBlock& block = view.viewport();
    const auto pixel = [](int32_t size, double fraction) {
        // Rounds to the nearest pixel between 0 and size - 1: for 800 pixels, 0 gives 0, 0.5 gives
        // 400 and 1 gives 799. The clamp keeps the conversion to int32_t defined for corners far
        // outside the device.
        const double value = (double(size) - 1) * fraction + 0.5;
        return int32_t(std::clamp(std::trunc(value), -2147483648.0, 2147483647.0));
    };
    block.rect.set({pixel(width, block.lowerLeft.x), pixel(height, block.lowerLeft.y), pixel(width, block.upperRight.x),
                    pixel(height, block.upperRight.y)},
                   isSame);
    // The origin is that of the uncut rectangle, to which the draw view clip is relative as well.
    // That clip reads the new rectangle, so it can't be updated any earlier.
    view.transforms().setViewportOrigin(block.rect.value.left, block.rect.value.bottom);
    block.updateDrawViewClip();
    clipViewRectToDevice(view, width, height);
}

bool clipViewRectToDevice(GsView& view, int32_t width, int32_t height) {
    GsViewportBlock& block = view.viewport();
    // Edges are inclusive, so the last column is width - 1.
    const ZxGsDCRect device{0, 0, width - 1, height - 1};
    block.clippedRect = intersection(block.rect, device);
    block.isClipped = !isSame(block.clippedRect, block.rect);
    block.appliedToDevice = true;
    view.refreshViewport();
    // On false the rectangles above are already stored, but noteWaiting isn't called.
    if (GsRenderer* renderer = view.renderer())
        if (!renderer->device().setClippedRect(block.clippedRect, device))
            return false;
    if (!view.renderer() && view.gsDevice()) // the view has come into sight
        view.setRenderer(view.gsDevice()->createViewRenderer(view, block.rect));
    view.noteWaiting();
    return true;
}
