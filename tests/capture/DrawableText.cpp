/*
 * Turns captured drawables into text that tests compare with literals. describe() puts the class
 * name before what details() finds for the drawable's type, and describeChildren() makes one line
 * of each child. Line geometry goes through lines() and strips through triangles(), which both
 * read the connectivity of a segment set. Types without a case give their class name alone.
 */
#include "capture/DrawableText.h"

#include "drawables/attributes/GsAttributes.h"
#include "drawables/attributes/GsTransforms.h"
#include "drawables/primitives/GsCircle.h"
#include "drawables/primitives/GsCircularArc.h"
#include "drawables/primitives/GsLinestrip.h"
#include "drawables/primitives/GsPoint.h"
#include "drawables/primitives/GsPolyline.h"
#include "drawables/primitives/GsPolypoint.h"
#include "drawables/primitives/GsTristrip.h"
#include "drawables/primitives/KvPointSets.h"
#include "scene/GsContainer.h"

#include <algorithm>
#include <cmath>
#include <sstream>

namespace {

// Values below 1e-9 are written as 0, so that rounding noise and negative zero don't change the
// text. A z of zero is left out: 1,2,0 becomes 1,2.
template <typename Point>
std::string text(const Point& p) {
    const auto number = [](double value) { return std::abs(value) < 1e-9 ? 0.0 : value; };
    std::ostringstream out;
    out << number(p.x) << ',' << number(p.y);
    if (number(p.z) != 0)
        out << ',' << number(p.z);
    return out.str();
}

/// Each run of points; a marker stands behind the segment that it belongs to where it changes.
std::string lines(const KV_Segment_Set& set, const GsGeometry& marks) {
    std::ostringstream out;
    const auto points = set->double_points();
    const auto list = set->connectivity();
    // Starts at 0 and is kept from run to run, so leading segments with marker 0 show nothing.
    // Markers 0, 0, 7 give one #7, and a later return to 0 gives #0.
    int64_t marker = 0;
    for (size_t at = 0; at < list.size();) {
        out << (at ? " | " : " ") << text(points[size_t(list[at++])]);
        // After its first vertex a run has pairs of vertex and segment. A negative vertex is the
        // complement of the last one, so 0, ~1, 0 is a single segment from point 0 to point 1. A
        // run needs at least one pair, as the end is looked for only there.
        for (bool ends = false; !ends; at += 2) {
            ends = list[at] < 0;
            out << ' ' << text(points[size_t(kvIndex(list[at]))]);
            // The marker is looked up by the segment number in the list, not by the position; that
            // number may be complemented as well.
            const int64_t own = marks.gsMarker(kvIndex(list[at + 1]));
            if (own != marker)
                out << '#' << own;
            marker = own;
        }
    }
    return out.str();
}

/// Triangles in a fixed order, whatever the strips are.
std::string triangles(const GsTristrip& strip) {
    const auto points = strip.segmentSet()->double_points();
    const auto list = strip.segmentSet()->connectivity();
    std::vector<std::string> all;
    for (size_t at = 0; at < list.size();) {
        // A strip begins with two bare vertices; from then on each pair adds a vertex that makes a
        // triangle with the two before it. The second entry of a pair is not read.
        int32_t oldest = list[at], middle = list[at + 1];
        at += 2;
        for (bool ends = false; !ends; at += 2) {
            ends = list[at] < 0;
            const int32_t vertex = kvIndex(list[at]);
            std::vector<std::string> names;
            for (const int32_t corner : {oldest, middle, vertex})
                names.push_back(text(points[size_t(corner)]));
            // Sorted as text, so neither the first corner nor the winding shows.
            std::ranges::sort(names);
            std::string triangle = " (" + names[0] + ' ' + names[1] + ' ' + names[2] + ')';
            // Triangles are numbered through all strips in list order, so the count so far is this
            // one's index. It must be read before the push and before the final sort. Marker 0 is
            // not written.
            if (const int64_t marker = strip.gsMarker(int32_t(all.size())))
                triangle += '#' + std::to_string(marker);
            all.push_back(std::move(triangle));
            oldest = middle;
            middle = vertex;
        }
    }
    std::ranges::sort(all);
    std::string result;
    for (const std::string& triangle : all)
        result += triangle;
    return result;
}

std::string details(const GsDrawable& drawable) {
    std::ostringstream out;
    switch (drawable.drawableType()) {
    case GsDrawableType::Polyline:
    case GsDrawableType::PolylineWithMarkers: {
        const auto& line = static_cast<const GsPolyline&>(drawable);
        // With or without markers, both are read as a GsPolyline; markers come from gsMarker() in
        // either case.
        return lines(line.points(), line);
    }
    case GsDrawableType::Linestrip: {
        const auto& strip = static_cast<const GsLinestrip&>(drawable);
        return lines(strip.points(), strip);
    }
    case GsDrawableType::Tristrip:
        return triangles(static_cast<const GsTristrip&>(drawable));
    case GsDrawableType::Point: {
        const auto& point = static_cast<const GsPoint&>(drawable);
        // Single points show their marker even when it is 0, unlike segments and triangles.
        out << ' ' << text(point.point().Position()) << '#' << point.selectionMarker;
        break;
    }
    case GsDrawableType::Polypoint: {
        const auto& points = static_cast<const GsPolypoint&>(drawable);
        for (int i = 0; i < points.points().Count(); ++i)
            out << ' ' << text(points.points()[i]) << '#' << points.gsMarker(i);
        break;
    }
    case GsDrawableType::Circle: {
        const auto& circle = static_cast<const GsCircle&>(drawable);
        out << ' ' << text(circle.curve().Centre()) << " r" << circle.curve().Radius()
            << (circle.curve().Fillable() ? " filled" : "") << '#' << circle.selectionMarker;
        break;
    }
    case GsDrawableType::CircularArc: {
        const auto& arc = static_cast<const GsCircularArc&>(drawable).curve();
        // The sweep is given in whole degrees: a difference of pi reads 180. Rounding keeps noise
        // in the angles out of the text.
        out << ' ' << text(arc.Centre()) << " from " << text(arc.StartPoint()) << " by "
            << std::lround((arc.EndAngle() - arc.StartAngle()) * 180 / 3.14159265358979) << " type " << arc.ArcType()
            << (arc.Fillable() ? " filled" : "");
        break;
    }
    case GsDrawableType::PushTransform: {
        const KV_Matrix& matrix = static_cast<const GsPushTransform&>(drawable).matrix();
        // The translation stands in the last row of the matrix. Its z and any rotation are not
        // shown.
        out << ' ' << matrix->element(3, 0) << ',' << matrix->element(3, 1);
        break;
    }
    case GsDrawableType::ColorAttribute: {
        const GsColorValue& color = static_cast<const GsColorAttribute&>(drawable).value();
        // The value is in hexadecimal, so colour 16 would read 10; the kind before it is still
        // decimal.
        out << ' ' << color.kind << ':' << std::hex << color.value;
        break;
    }
    case GsDrawableType::LineWeight:
        out << ' ' << static_cast<const GsLineWeight&>(drawable).value();
        break;
    default:
        break;
    }
    return out.str();
}

} // namespace

std::string describe(const GsDrawable& drawable) { return drawable.className() + details(drawable); }

std::string describeChildren(const GsContainer& container) {
    std::string result;
    // The line break stands behind each child, so an empty container gives an empty string and
    // line breaks count the children.
    for (size_t i = 0; i < container.childCount(); ++i)
        result += describe(*container.childAt(i)) + '\n';
    return result;
}
