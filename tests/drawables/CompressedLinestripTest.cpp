/*
 * Checks that packing long line strips keeps their points, markers and selection data. A helper
 * builds a strip as one run or as separate segments, compressLinestrips() replaces entries of the
 * list in place, and the result is compared with the source kept outside it.
 */
#include "drawables/primitives/GsCompressedLinestrip.h"

#include "common/GsMatrixHelpers.h"
#include "drawables/primitives/KvPointSets.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

/// Segments with two points each, or one run.
GsPtr<GsLinestrip> makeStrip(int segments, bool split) {
    std::vector<ZxGePoint3d> points;
    for (int i = 0; i <= segments; ++i) {
        points.emplace_back(i / 3.0, std::sin(i), 1e6 + i * 0.1);
        // Inner points are doubled so that segments share none: 500 segments give 1000 points, and
        // segment k uses 2k and 2k + 1.
        if (split && i > 0 && i < segments)
            points.push_back(points.back());
    }
    KV_Segment_Set set = makePolylinePointSet(uint32_t(points.size()), points.data());
    if (split) {
        std::vector<int32_t> list;
        // A complemented index closes a segment: k = 1 adds 2, ~3 and 1. The last entry is
        // complemented too, which closes the list.
        for (int32_t k = 0; k < segments; ++k)
            list.insert(list.end(), {2 * k, ~(2 * k + 1), k});
        list.back() = ~list.back();
        set.object()->set_connectivity(int(list.size()), list.data());
    }
    GsPtr<GsLinestrip> strip(new GsLinestrip(set, 0));
    strip->primitiveFlags = GsGeometry::kCompressible;
    strip->selectionWordB = 5;
    return strip;
}

TEST(CompressedLinestrip, keepsEveryPointAndMarker) {
    for (const bool split : {false, true}) {
        const GsPtr<GsLinestrip> source = makeStrip(500, split);
        std::vector<int64_t> markers(500, 7);
        if (!split)
            markers[20] = 8;
        source->setSegmentMarkers(markers);
        GsDrawableList list = {source, makeStrip(40, split)};
        compressLinestrips(list);
        ASSERT_EQ(list[0]->drawableType(), GsDrawableType::CompressedLinestrip);
        auto& compressed = static_cast<GsCompressedLinestrip&>(*list[0]);
        EXPECT_EQ(compressed.hasPlainConnectivity(), split);
        EXPECT_FALSE(compressed.points()) << "nothing stays unpacked";
        EXPECT_EQ(compressed.selectionWordB, 5u);
        EXPECT_EQ(compressed.gsMarker(20), split ? 7 : 8);
        EXPECT_EQ(static_cast<GsLinestrip&>(*list[1]).segmentCount(), 40u); // the other's points are at hand now
        EXPECT_EQ(compressed.segmentCount(), 500u);
        EXPECT_TRUE(compressed.bounds() == source->bounds());

        const KV_Matrix larger = toKvMatrix(ZxGeMatrix3d::scaling(3, 3, 3));
        compressed.transformBy(larger);
        // The source gets the same matrix, so the boxes must agree again, now three times as
        // large.
        source->transformBy(larger);
        EXPECT_TRUE(compressed.bounds() == source->bounds());
    }
}

TEST(CompressedLinestrip, takesLongOnesOnly) {
    // 32 segments stay as they are and 33 are packed, so the limit lies between.
    GsDrawableList list = {makeStrip(32, true), makeStrip(33, true)};
    compressLinestrips(list);
    EXPECT_EQ(list[0]->drawableType(), GsDrawableType::Linestrip);
    EXPECT_EQ(list[1]->drawableType(), GsDrawableType::CompressedLinestrip);
}

} // namespace
