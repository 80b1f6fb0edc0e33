// Lays patterns along lines: dashes bend with them, symbols keep their form. For the draw thread.
#pragma once

#include <span>

#include "render/lines/LineBuffer.h"
#include "render/lines/LineStyle.h"
#include "render/lines/PixelSpace.h"

namespace VYR::Graphics {

/// By the numbers of the lines' pens, or one for all.
using Patterns = std::span<const AutoPtr<LineStyle>>;

class LineDashes {
public:
    /// Symbols show as they are seen with that grain (LineStyle::Seen).
    LineDashes(Patterns patterns, const PixelSpace& space, int grain)
        : mPatterns(patterns), mSpace(space), mGrain(grain) {}

    /// Null when they leave the lines as they are. The distance is how far behind the pattern's start the lines begin.
    AutoPtr<LineBuffer> Lay(const LineBuffer& lines, double distance);

private:
    /// In units of the pattern: pixels, or those of the points.
    double Measure(const double3& way) const { return mStyle->IsScreen() ? mSpace.Length(way) : Length(way); }
    void LayAlong(std::span<const double3> points, double distance);
    void LayPattern(const LineStyle::Pattern&, double start);
    void Copy(std::span<const double3> points);
    /// The segment that holds the place.
    std::size_t Segment(double at) const;
    /// What comes next belongs to that segment, and looks like the point where it begins.
    void Follow(std::size_t segment, bool isSymbol = false);
    double3 Place(double along, double across) const;
    double3 Side(const double3& way) const;
    void Put(const LineStyle::Mark&, double start);
    void PutDot(double at, double across);
    void PutDash(double from, double to);
    void Put(const LineStyle::Symbol&, double start);

    const Patterns mPatterns;
    const PixelSpace& mSpace;
    const int mGrain;
    double mRoom;                      ///< points that may still be made
    const LineStyle* mStyle = nullptr; ///< of the contour
    std::span<const double3> mPoints;
    std::span<const std::uint32_t> mColours; ///< of the points; empty without any
    std::uint32_t mFirst = 0;                ///< number of the first segment
    std::vector<double> mLengths;
    double mLength = 0;
    double mRounding = 0; ///< how far places along the line may be off
    double mLast = 0;     ///< what would begin behind it, at the very end, is left out
    AutoPtr<LineBuffer> mOut;
};

} // namespace VYR::Graphics
