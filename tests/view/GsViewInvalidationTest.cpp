/*
 * Checks how a new redraw request combines with the state a render type already has.
 */
#include "scene/GsViewInvalidation.h"

#include <gtest/gtest.h>

TEST(GsViewInvalidation, RequestsChangeTheStateOnlyWhereLessMustBeDrawn) {
    struct Case {
        bool invalid;
        uint32_t state, request, expected;
    };
    // A valid type takes the request as it is. In an invalid one 0 beats everything, the unknown 7
    // ends as 0, and otherwise the higher number stays: 1 and 2 give 2.
    const Case cases[] = {
        {false, 0, 1, 1}, {true, 0, 1, 0}, {true, 2, 1, 2},  {false, 0, 2, 2}, {true, 0, 2, 0},
        {true, 1, 2, 2},  {true, 1, 0, 0}, {false, 2, 0, 0}, {true, 2, 7, 0},  {true, 1, 1, 1},
    };
    for (const Case& c : cases) {
        GsViewInvalidation::RenderType type;
        type.invalid = c.invalid;
        type.state = c.state;
        type.request(c.request);
        EXPECT_EQ(type.state, c.expected) << c.invalid << " " << c.state << " " << c.request;
        EXPECT_TRUE(type.invalid);
    }
}
