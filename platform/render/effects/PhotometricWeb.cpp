/*
 * Reads a lamp's measured light from an IES file into a grid and answers how bright a direction
 * is. Read takes the numbers in the file's fixed order, checks them and scales the grid so that
 * its brightest value is 1. Share folds a direction into the angles the file has and blends the
 * four values around it, with Place finding the spot on both axes.
 */
#include "render/effects/PhotometricWeb.h"
#include "windows/SystemServices.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>

namespace VYR::Devices {

namespace {

/// The last angle up to that one, and how far it is to the next.
std::pair<std::size_t, float> Place(const std::vector<float>& angles, float angle) {
    // Needs sorted angles, which Read makes sure of. With 0, 45, 90 an angle of 60 gives {1, 1/3}.
    // Of equal angles the last is taken, so the division below has a difference above zero.
    const auto above = std::upper_bound(angles.begin(), angles.end(), angle);
    if (above == angles.begin())
        return {0, 0.0f};
    const auto at = std::size_t(above - angles.begin()) - 1;
    if (above == angles.end())
        return {at, 0.0f};
    return {at, (angle - angles[at]) / (angles[at + 1] - angles[at])};
}

} // namespace

std::shared_ptr<const PhotometricWeb> PhotometricWeb::Read(const std::wstring& file) {
    std::ifstream in(windows::toPath(file));
    in.imbue(std::locale::classic()); // its numbers have a point, whatever the user's have
    std::string line;
    // Without a TILT line, or when the file didn't open, the stream ends up failed and Read gives
    // null.
    while (std::getline(in, line) && line.rfind("TILT=", 0) != 0) {
    }
    if (!in)
        return nullptr;
    float number = 0;
    if (line.rfind("TILT=INCLUDE", 0) == 0) { // how it dims when the lamp is tilted
        int pairs = 0;
        in >> number >> pairs;
        // Pairs of angle and factor, skipped. Asking the stream too ends the loop early when the
        // count is larger than what the file holds.
        for (int i = 0; i < 2 * pairs && in; ++i)
            in >> number;
    }
    int lamps = 0, verticals = 0, horizontals = 0, type = 0;
    in >> lamps >> number >> number >> verticals >> horizontals >> type;
    for (int i = 0; i < 7; ++i) // units, sizes, ballast and power
        in >> number;
    constexpr int kMost = 1000;
    // The upper limit bounds the memory a damaged file can ask for to a million values; the lower
    // one gives max_element, front and back something to work on.
    if (!in || verticals < 1 || horizontals < 1 || verticals > kMost || horizontals > kMost)
        return nullptr;
    auto web = std::make_shared<PhotometricWeb>();
    web->mVerticals.resize(std::size_t(verticals));
    web->mHorizontals.resize(std::size_t(horizontals));
    web->mShares.resize(std::size_t(verticals) * std::size_t(horizontals));
    // The order in the file: both lists of angles, then the values, all verticals of the first
    // horizontal before those of the next.
    for (std::vector<float>* values : {&web->mVerticals, &web->mHorizontals, &web->mShares})
        for (float& value : *values)
            in >> value;
    const float most = *std::ranges::max_element(web->mShares);
    // Written as a negation so that a NaN is turned down as well as a zero, by which the shares
    // couldn't be divided.
    if (!in || !(most > 0) || !std::ranges::is_sorted(web->mVerticals) || !std::ranges::is_sorted(web->mHorizontals))
        return nullptr;
    for (float& share : web->mShares)
        share = std::max(share / most, 0.0f);
    return web;
}

float PhotometricWeb::Share(float vertical, float horizontal) const {
    if (vertical < mVerticals.front() || vertical > mVerticals.back())
        return 0;
    // Files leave out what symmetry gives.
    const float last = mHorizontals.back();
    // Brings any angle into one turn: -90 becomes 270.
    horizontal -= 360 * std::floor(horizontal / 360);
    if (last <= 180 && horizontal > 180)
        horizontal = 360 - horizontal;
    // Comes after the fold at 180 and builds on it: in a file up to 90 degrees, 200 becomes 160
    // and then 20.
    if (last <= 90 && horizontal > 90)
        horizontal = 180 - horizontal;
    const auto [row, down] = Place(mVerticals, vertical);
    const auto [column, across] = Place(mHorizontals, horizontal);
    const std::size_t rows = mVerticals.size();
    // On the last row or column the neighbour is the same one again, with a weight of 0.
    const std::size_t below = std::min(row + 1, rows - 1), beside = std::min(column + 1, mHorizontals.size() - 1);
    const auto at = [&, row = row, down = down](std::size_t c) {
        return mShares[c * rows + row] * (1 - down) + mShares[c * rows + below] * down;
    };
    return at(column) * (1 - across) + at(beside) * across;
}

} // namespace VYR::Devices
