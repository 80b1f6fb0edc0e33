#include "sameness/Comparison.h"

#include <gtest/gtest.h>

namespace {

/// Sessions that once showed a difference, as --try takes them. Any road, any edit: an entity looks and answers like
/// one that is drawn for the first time, in place.
const std::vector<std::vector<std::string>> kSessions{
    {"in place", "colored faces", "by block", "line by block", "by layer", "inserts blue"},
    {"threaded", "colored faces", "by block", "marked faces", "by layer", "layer green", "inserts blue"},
    {"by jobs", "colored faces", "by block", "hatch", "by layer", "entities by block"},
};

TEST(Sameness, ofOldAndNewViewsAndAllRoads) {
    for (const std::vector<std::string>& names : kSessions) {
        std::string unknown;
        const Session session = Session::parse(names, unknown);
        EXPECT_EQ(unknown, "");
        for (const Difference& difference : compare(session))
            ADD_FAILURE() << describe(session, difference);
    }
}

} // namespace
