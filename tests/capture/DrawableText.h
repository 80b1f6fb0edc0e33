#pragma once

#include <string>

class GsContainer;
class GsDrawable;

/// Drawables as lines of text, so that a test can compare whole trees: what each is, its points and its markers.
std::string describe(const GsDrawable& drawable);
std::string describeChildren(const GsContainer& container);
