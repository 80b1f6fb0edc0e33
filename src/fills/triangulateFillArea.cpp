/*
 * Takes the loops apart into segments, fill and cut-outs separately, and lets triangulateSegments
 * call addFillTriangle for the triangles between them. The callback reaches the caller's two
 * vectors through TesselateCallbackData and appends to them, so earlier contents stay and new
 * indices count on from there. Without any fill segment nothing is appended and the answer is
 * false.
 */
#include "fills/triangulateFillArea.h"

#include "fills/triangulateSegments.h"

#include <algorithm>
#include <cmath>

namespace {

struct TesselateCallbackData {
    std::vector<ZxGePoint3d>& vertices;
    std::vector<int32_t>& triangles;
};

void addFillTriangle(void* data, double x0, double y0, double x1, double y1, double x2, double y2) {
    constexpr double flat = 1e-6;
    if (std::abs(y0 - y1) < flat && std::abs(y1 - y2) < flat)
        return;
    auto& out = *static_cast<TesselateCallbackData*>(data);
    const auto first = int32_t(out.vertices.size());
    out.vertices.emplace_back(x0, y0, 0);
    out.vertices.emplace_back(x1, y1, 0);
    out.vertices.emplace_back(x2, y2, 0);
    // Triangles arrive in both directions. (0,0), (0,1), (1,0) gives 1 and keeps its order;
    // otherwise the last two indices change places.
    const bool clockwise = (x2 - x0) * (y1 - y0) - (y2 - y0) * (x1 - x0) > 0;
    out.triangles.insert(out.triangles.end(), {3, first, first + (clockwise ? 1 : 2), first + (clockwise ? 2 : 1)});
}

} // namespace

bool triangulateFillArea(const FillBoundary& boundary, std::vector<ZxGePoint3d>& vertices,
                         std::vector<int32_t>& triangles) {
    std::vector<FillSegment> fill, cutOuts;
    std::vector<uint32_t> cutOutLoops;
    fill.reserve(size_t(boundary.faceList.length()));
    uint32_t loop = 0;
    for (int at = 0; at < boundary.faceList.length(); ++loop) {
        const int count = boundary.faceList[at++];
        const bool isCutOut = std::binary_search(boundary.cutOuts.begin(), boundary.cutOuts.end(), int32_t(loop));
        for (int i = 0; i < count; ++i) {
            const ZxGePoint2d& from = boundary.points[boundary.faceList[at + i]];
            // The remainder leads from the last point back to the first.
            const ZxGePoint2d& to = boundary.points[boundary.faceList[at + (i + 1) % count]];
            (isCutOut ? cutOuts : fill).push_back({from.x, from.y, to.x, to.y});
            // One number for each segment, since triangulateSegments pairs both lists by position.
            if (isCutOut)
                cutOutLoops.push_back(loop);
        }
        at += count;
    }
    // About two triangles end at each segment.
    vertices.reserve(vertices.size() + fill.size() * 6);
    triangles.reserve(triangles.size() + fill.size() * 8);
    TesselateCallbackData data{vertices, triangles};
    return triangulateSegments(fill, cutOuts, cutOutLoops, addFillTriangle, &data) != 0;
}
