// Runs the tests; by hand, compares more than they do:
//
//     build/release/bin/sameness_tests --random COUNT [SEED [ROAD]]   random sessions, each difference shrunk
//     build/release/bin/sameness_tests --each ROAD DRESS              all things under each single edit
//     build/release/bin/sameness_tests --try ROAD THING DRESS ... EDIT ...   one session; pictures go to $OUT
//
// ROAD, THING, DRESS and EDIT are names from the tables, as the differences print them; the thing "*" is all of them.
// Build it optimised: cmake -S . --preset release -DGS_TESTS=ON && cmake --build build/release --target sameness_tests
#include "sameness/Comparison.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <set>

namespace {

Session sessionOf(const std::vector<std::string>& names) {
    std::string unknown;
    const Session session = Session::parse(names, unknown);
    if (!unknown.empty()) {
        std::printf("Nothing is named \"%s\"\n", unknown.c_str());
        std::exit(2);
    }
    return session;
}

int tryOne(int argc, char** argv) {
    const Session session = sessionOf({argv + 2, argv + argc});
    const char* out = std::getenv("OUT");
    const std::vector<Difference> found = compare(session, out ? out : "");
    for (const Difference& difference : found)
        std::printf("%s\n", describe(session, difference).c_str());
    std::printf("%zu differences\n", found.size());
    return !found.empty();
}

int tryEach(const char* road, const char* dress) {
    Session session = sessionOf({road, "*", dress});
    bool any = false;
    for (int edit = -1; edit < int(edits().size()); ++edit) {
        session.edits.clear();
        if (edit >= 0)
            session.edits = {edit};
        std::set<std::string> lines;
        for (const Difference& difference : compare(session))
            lines.insert(std::string(things()[size_t(session.items[size_t(difference.item)].thing)].name) + ": " +
                         difference.what.substr(0, difference.what.find('[')) + (difference.view ? ", rendered" : ""));
        std::printf("%s%s\n", edit < 0 ? "no edit" : edits()[size_t(edit)].name, lines.empty() ? " same" : "");
        for (const std::string& line : lines)
            std::printf("    %s\n", line.c_str());
        std::fflush(stdout);
        any |= !lines.empty();
    }
    return any;
}

int tryRandom(int count, unsigned seed, const char* road) {
    std::set<std::string> known; // one session shows a difference, the others only repeat it
    const std::optional<int> only = road ? std::optional(sessionOf({road}).road) : std::nullopt;
    int sessions = 0;
    for (; sessions < count; ++sessions) {
        const Session session = Session::random(seed + unsigned(sessions), only);
        for (const Difference& difference : compare(session)) {
            const Drawing::Item& item = session.items[size_t(difference.item)];
            if (!known.insert(difference.what.substr(0, difference.what.find('[')) + std::to_string(item.thing)).second)
                continue;
            const Session smaller = shrink(session, difference);
            const std::vector<Difference> left = compare(smaller);
            std::printf("%u: %s\n", seed + unsigned(sessions),
                        left.empty() ? ("now and then: " + describe(session, difference)).c_str()
                                     : describe(smaller, left.front()).c_str());
            std::fflush(stdout);
        }
    }
    std::printf("%d sessions, %zu kinds of differences\n", sessions, known.size());
    return !known.empty();
}

} // namespace

int main(int argc, char** argv) {
    const std::string command = argc > 1 ? argv[1] : "";
    if (command == "--random" && argc > 2)
        return tryRandom(std::atoi(argv[2]), argc > 3 ? unsigned(std::atoi(argv[3])) : 1, argc > 4 ? argv[4] : nullptr);
    if (command == "--each" && argc > 3)
        return tryEach(argv[2], argv[3]);
    if (command == "--try" && argc > 2)
        return tryOne(argc, argv);
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
