/*
 * Answers each highlight request with a fixed result, false or null, without reading an argument
 * or changing any state, so a caller must take these as the ordinary answer.
 */
#include "host/ZxArray.h"
#include "host/ZxGsDrawableLink.h"
#include "model/GsModel.h"

// Highlight models have no highlight drawables yet: nothing can be highlighted, and nothing is.

ZxGiDrawable* GsModel::createHighlightDrawable(ZxGsNode*, int64_t, uint32_t, ZxGsView*) { return nullptr; }
// Nothing is freed here: createHighlightDrawable hands out only null, so there is no drawable of
// this model's making that could come back.
void GsModel::destroyHighlightDrawable(ZxGiDrawable*) {}
bool GsModel::highlight(ZxGsNode*, int64_t, GS::HighlightStyle, ZxGsView*, uint8_t, uint8_t) { return false; }
bool GsModel::unhighlight(int64_t, ZxGsView*) { return false; }
void GsModel::unhighlightAll(ZxGsView*) {}
bool GsModel::highlightPath(const ZxArray<ZxGsDrawableLink>&, int64_t, GS::HighlightStyle, ZxGsView*, uint8_t,
                            uint8_t) {
    return false;
}
bool GsModel::unhighlightPath(const ZxArray<ZxGsDrawableLink>&, int64_t, ZxGsView*) { return false; }
bool GsModel::isPathHighlighted(const ZxArray<ZxGsDrawableLink>&, const int64_t*, ZxGsView*) { return false; }
bool GsModel::isPathHighlightedInView(const ZxArray<ZxGsDrawableLink>&, const int64_t*, ZxGsView*) { return false; }
bool GsModel::setPathHighlightTarget(int64_t, ZxGiDrawable*, ZxGsView*) { return false; }
GsHighlightDrawable* GsModel::highlightDrawableForView(GsModelObserver*) { return nullptr; }
