// Runs the tests; by hand, plays more sessions than they do:
//
//     build/release/bin/doors_tests --random COUNT [SEED [STEPS]]   seeds one after another, in place and threaded in
//     turn
//
// DOORS=1 prints each step. Build it optimised: cmake -S . --preset release -DGS_TESTS=ON
#include "doors/Table.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>

int main(int argc, char** argv) {
    if (argc > 2 && argv[1] == std::string("--random")) {
        const unsigned count = unsigned(std::atoi(argv[2])), first = argc > 3 ? unsigned(std::atoi(argv[3])) : 1;
        const size_t steps = argc > 4 ? size_t(std::atoi(argv[4])) : 60;
        unsigned bad = 0;
        for (unsigned seed = first; seed < first + count; ++seed)
            if (const std::string difference = playSession(seed % 2, seed, steps); !difference.empty()) {
                std::printf("%u%s: %s\n", seed, seed % 2 ? ", threaded" : "", difference.c_str());
                std::fflush(stdout);
                ++bad;
            }
        std::printf("%u sessions, %u differ\n", count, bad);
        return bad != 0;
    }
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
