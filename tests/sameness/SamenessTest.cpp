/*
 * Runs sessions and turns each difference that compare() returns into a test failure with its own
 * description. One test makes random sessions from fixed seeds for the roads that hurry, the other
 * parses the written ones, whose words Session::parse has to know. Both hand their sessions to
 * expectSame(), and nothing is carried from one session to the next here.
 */
#include "sameness/Comparison.h"

#include <gtest/gtest.h>

namespace {

/// Sessions that once showed a difference, as --try takes them. Any road, any edit: an entity looks and answers like
/// one that is drawn for the first time, in place.
const std::vector<std::vector<std::string>> kSessions{
    {"in place", "colored faces on layers", "by block", "colored edges", "nesting by block", "inserts blue",
     "views with isolines", "other layer magenta"},
    {"threaded", "colored faces on one layer", "by block", "line on another layer", "hidden, nesting",
     "other layer off"},
    {"by jobs", "indexed faces on layers", "by block", "faces on layers", "hidden, nesting", "layer green"},
    {"by jobs", "arc", "by layer", "text for picks only", "by layer", "faces of materials", "by layer", "thick line",
     "by layer", "bold strokes", "by layer", "layer of a material", "entities half", "entities dashed"},
    {"in place", "disc", "by layer", "circle", "drawn for views", "layer bold"},
    {"in place", "thick line", "by layer", "thick line", "drawn for views", "layer dashed"},
    {"by threaded jobs", "marked symbols", "drawn for views", "a hidden face", "by layer", "highlighted and not"},
    {"in place", "wide polyline", "by block", "insert layer dashed"},
    {"in place", "faces on layers", "by layer", "half a bold line", "by layer", "insert layer dashed", "layer dashed"},
    {"in place", "circle", "by layer", "entities of a style", "views pale", "style pale"},
    {"threaded", "polygon", "by layer", "polygon", "of its own color", "polygon", "hidden", "polygon", "by block",
     "polygon", "by layer", "layer half", "other layer off", "layer opaque", "entities on other layer",
     "other layer on", "views rendered", "highlighted and not"},
    {"in place", "disc", "by layer", "bold line", "by layer", "bold line", "by layer", "image", "by layer",
     "views tilted"},
    {"in place", "mark of one size", "by layer", "mark facing the eye", "by layer", "entities gone", "views tilted"},
};

// ADD_FAILURE does not stop the test, so one run names all differences of a session and still goes
// on to the next session.
void expectSame(const Session& session) {
    for (const Difference& difference : compare(session))
        ADD_FAILURE() << describe(session, difference);
}

/// Whatever the host does between the user's steps, without waiting for frames.
TEST(Sameness, ofHostsInAHurry) {
    // The seeds are the same in each run: three sessions for a road that hurries, none for the
    // others.
    for (int road = 0; road < int(std::size(kRoads)); ++road)
        if (kRoads[road].hurries)
            for (const unsigned seed : {1u, 2u, 3u})
                expectSame(Session::random(seed, road));
}

TEST(Sameness, ofOldAndNewViewsAndAllRoads) {
    for (const std::vector<std::string>& names : kSessions) {
        std::string unknown;
        const Session session = Session::parse(names, unknown);
        // A misspelt name fails here without ending the test. What was parsed is still compared,
        // so a difference reported after it may belong to another session than the one written
        // down.
        EXPECT_EQ(unknown, "");
        expectSame(session);
    }
}

} // namespace
