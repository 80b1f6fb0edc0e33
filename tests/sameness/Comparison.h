#pragma once

#include "sameness/Drawing.h"

#include <optional>
#include <string>
#include <vector>

/// How entities hand over what they draw.
struct Road {
    const char* name;
    bool threaded, byJobs;
    bool hurries = false; ///< the host doesn't wait for a frame after each step: some steps are there for that
};
constexpr Road kRoads[] = {{"in place", false, false},        {"threaded", true, false},
                           {"by jobs", false, true},          {"by threaded jobs", true, true},
                           {"in a hurry", true, false, true}, {"by jobs in a hurry", true, true, true}};

class Stage;

/// What a user changes after the first picture.
struct Edit {
    const char* name;
    std::function<void(Stage&)> make;
    bool isHosts = false; ///< what goes on between the user's steps
};
const std::vector<Edit>& edits();

/// A drawing that is shown by two views and then edited, step by step.
struct Session {
    std::vector<Drawing::Item> items;
    std::vector<int> edits;
    int road = 0;

    /// From names in the order road, things with their dresses ("*": all things), edits; also answers one that nothing
    /// has.
    static Session parse(const std::vector<std::string>& names, std::string& unknown);
    /// The same for each seed; by any road unless one is given.
    static Session random(unsigned seed, std::optional<int> road = {});
};

/// What the views that saw all edits show or answer otherwise than new ones, or those otherwise than new ones of
/// entities that draw in place.
struct Difference {
    int item, place, view;
    std::string what;
};
std::vector<Difference> compare(const Session& session, const std::string& picturesTo = {});

/// The same difference with the fewest steps and entities.
Session shrink(Session session, const Difference& difference);
std::string describe(const Session& session, const Difference& difference);
