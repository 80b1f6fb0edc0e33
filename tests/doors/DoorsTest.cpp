// Every call of a host from within every callback: the system goes on, and the next picture is that of a fresh start.

#include "doors/Table.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

class Doors : public testing::TestWithParam<std::tuple<bool, size_t>> {};

/// Each a test of its own, for they take long.
class RandomSessions : public testing::TestWithParam<std::tuple<bool, unsigned>> {};

} // namespace

TEST_P(Doors, everyCallFromWithinACallback) {
    const auto [threaded, index] = GetParam();
    const Place& place = places()[index];
    Host h(threaded);
    h.update();
    // With threads a quarter of the deeds has to do, another one in each place; DOORS_ALL=1 has them all.
    const size_t step = threaded && !std::getenv("DOORS_ALL") ? 4 : 1;
    for (size_t i = index % step; i < deeds().size(); i += step) {
        const Deed& deed = deeds()[i];
        EXPECT_TRUE(agrees(h, place, deed)) << deed.name << " from within " << place.name;
        EXPECT_TRUE(h.hasActed) << deed.name << " from within " << place.name;
        if (threaded && place.isElsewhere)
            break; // whatever it is, the host only throws
    }
}

TEST_P(RandomSessions, endAsAFreshStart) {
    const auto [threaded, seed] = GetParam();
    EXPECT_EQ(playSession(threaded, seed), "");
}

INSTANTIATE_TEST_SUITE_P(Threads, RandomSessions, testing::Combine(testing::Bool(), testing::Range(1u, 9u)));

INSTANTIATE_TEST_SUITE_P(Threads, Doors, testing::Combine(testing::Bool(), testing::Range(size_t(0), places().size())),
                         [](const auto& info) {
                             std::string name = places()[std::get<1>(info.param)].name;
                             std::ranges::replace_if(
                                 name, [](char c) { return !std::isalnum(c); }, '_');
                             return name + (std::get<0>(info.param) ? "_threaded" : "");
                         });
