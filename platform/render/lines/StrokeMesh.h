// A wide line as triangles that are spread across the line by the device, so that they fit every view.
#pragma once

#include <functional>

#include "render/lines/LineBuffer.h"
#include "render/meshes/SimpleMesh.h"

namespace VYR::Graphics {

/// Vertex fields of strokes: direction of the line and pixels across it (four floats), and pixels along it (one). With
/// the way to its other side (three floats) a band never gets narrower than twice the pixels across.
inline constexpr std::uint32_t kStrokeUsage = 12, kStrokeAlongUsage = 13, kStrokeAcrossUsage = 14;

/// Triangles of all contours with that width in pixels, caps and joins; null when there is nothing.
AutoPtr<SimpleMesh> MakeStrokeMesh(AVirtualDevice*, const LineBuffer&, const LineStroke&);

/// Bands as wide as that in pixels that a picture lies along again and again; it is so many widths long. The function
/// measures ways in pixels.
AutoPtr<SimpleMesh> MakeTexturedStrokes(AVirtualDevice*, const LineBuffer&, double width, double pictureLength,
                                        const std::function<double(const double3&)>& pixels);

/// Of such a mesh, in pixels; 0 for other ones.
float WidthOfStrokes(const SimpleMesh&);
/// How far lines made so far reach beyond their places on the screen, in pixels.
float WidestStroke();

/// The lines that such a mesh was made of, with their width in pixels; null for other meshes.
AutoPtr<SimpleMesh> LinesOfStrokes(const SimpleMesh&, double& width);

} // namespace VYR::Graphics
