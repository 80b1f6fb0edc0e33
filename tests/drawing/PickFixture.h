/*
 * Turns picks given in test coordinates into selection requests, hands them to the view and
 * gathers what the callback hears. The point, rectangle and polygon forms all end in select(),
 * which lends its local vector to the callback through the request's context. entities() then
 * reduces the hits to object ids.
 */
#pragma once

#include "drawing/DrawingFixture.h"
#include "host/GsSelectionHit.h"
#include "host/ZxGsDrawableLink.h"
#include "host/ZxQorSelectionData.h"
#include "host/ZxQorSelectionRequest.h"

#include <algorithm>
#include <vector>

/// Picks in a drawing as a host does.
struct PickFixture : DrawingFixture {
    struct Hit {
        ZxDbObjectId entity;
        int64_t marker;
        ZxGePoint3d place;
    };
    enum Mode : uint32_t { kWindow = 0, kCrossing = 1, kFence = 2, kWindowPolygon = 3, kCrossingPolygon = 4 };

    // A hit goes by the last link of its path, the innermost one told; hits with a flag or an
    // empty path are passed over.
    static bool take(void* context, ZxQorSelectionData* data, GsSelectionHit* hit) {
        ZxArray<ZxGsDrawableLink>& path = data->drawablePath();
        if (hit->flag == 0 && path.length() > 0)
            static_cast<std::vector<Hit>*>(context)->push_back(
                {path[path.length() - 1].id, data->marker(), hit->point});
        return false;
    }
    std::vector<Hit> select(ZxQorSelectionRequest& request, Mode mode) {
        std::vector<Hit> hits;
        request.hit = &take;
        request.context = &hits;
        request.mode = mode;
        EXPECT_TRUE(GetQorInternalServicesInstance()->select(view, request));
        return hits;
    }
    /// Requests count rows from the top, as a mouse does; the tests count them from below.
    std::vector<Hit> rectangle(Mode mode, int x0, int y0, int x1, int y1, bool nearestFirst = false) {
        ZxQorSelectionRequest request;
        // The two y change places, since the lower row from below is the greater one from above:
        // with kSize 100, rows 40 to 60 become 39 to 59.
        const int32_t rect[] = {x0, kSize - 1 - y1, x1, kSize - 1 - y0};
        std::copy(std::begin(rect), std::end(rect), request.rect);
        request.singleHit = nearestFirst;
        return select(request, mode);
    }
    std::vector<Hit> point(int x, int y, bool nearestFirst = false) {
        return rectangle(kCrossing, x - 1, y - 1, x + 1, y + 1, nearestFirst);
    }
    std::vector<Hit> polygon(Mode mode, std::vector<int32_t> corners) {
        ZxQorSelectionRequest request;
        corners.insert(corners.end(), {corners[0], corners[1]}); // closed
        // Corners are places, not rows, so y becomes kSize - y without the 1 that rectangle()
        // takes off.
        for (size_t i = 1; i < corners.size(); i += 2)
            corners[i] = kSize - corners[i];
        request.pointCount = int32_t(corners.size() / 2);
        request.devicePoints = corners.data();
        return select(request, mode);
    }
    // Keeps the order of first appearance, which the nearest-first tests compare.
    static std::vector<ZxDbObjectId> entities(const std::vector<Hit>& hits) {
        std::vector<ZxDbObjectId> found;
        for (const Hit& hit : hits)
            if (std::find(found.begin(), found.end(), hit.entity) == found.end())
                found.push_back(hit.entity);
        return found;
    }
};
