#include "capture/Recording.h"

#include <gmock/gmock.h>

TEST(GeometryCapture, showsWhatItDoes) {
    Recording recording;
    std::puts(recording.record({script::line({0, 0, 0}, {1, 0, 0}), script::polyline({{5, 5, 0}, {6, 5, 0}, {6, 6, 0}}, 10), script::circle({0, 0, 0}, 5), script::polygon({{0,0,0},{4,0,0},{4,4,0}})}).c_str());
}
