/*
 * Moves a counted object between holders, with a counter of living records showing when it is
 * deleted.
 */
#include "common/GsPtr.h"
#include "common/GsRefCounted.h"

#include <gtest/gtest.h>

namespace {
struct Record : GsRefCounted {
    explicit Record(int& alive) : m_alive(alive) { ++m_alive; }
    ~Record() override { --m_alive; }
    int& m_alive;
};
} // namespace

TEST(GsPtr, lastHolderDeletes) {
    int alive = 0;
    {
        GsPtr<Record> first = new Record(alive);
        GsPtr<Record> second = first;
        GsPtr<GsRefCounted> base = second;
        EXPECT_EQ(first->refCount(), 3u);
        first = nullptr;
        // Moving a holder onto itself must not let go of the object.
        second = std::move(second);
        // Detaching and adopting pass the reference on without counting, so second and adopted
        // make 2.
        GsPtr<GsRefCounted> adopted = GsPtr<GsRefCounted>::adopt(base.detach());
        EXPECT_FALSE(base);
        EXPECT_EQ(adopted->refCount(), 2u);
        EXPECT_EQ(alive, 1);
    }
    EXPECT_EQ(alive, 0);
}
