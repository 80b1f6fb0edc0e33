// Lines with a pen. They stay the lines that they are for picks, cuts and metafiles: only the device makes them wide,
// with ends and corners as fine as can be seen in the view that it draws.
#pragma once

#include "render/lines/LineBuffer.h"
#include "render/meshes/SimpleMesh.h"

namespace VYR::Graphics {

/// In the type word of a mesh: each of its items is one thing, whose lines cover no pixel twice when they are
/// see-through. So it is with wide lines anyway.
inline constexpr std::uint32_t kCoversOnce = 0x1000;

/// Vertex fields of bands that have a width of their own: twice the way along the band and half the least width in
/// pixels, and the way to the band's other side and -1 at its start, 1 at its end (four floats each). The device widens
/// them where they would be narrower, and lengthens them where they would be shorter than a pixel.
inline constexpr std::uint32_t kStrokeUsage = 12, kStrokeAcrossUsage = 14;

/// Vertex field of lines that have different pens: the number of their own (a float).
inline constexpr std::uint32_t kPenUsage = 13;
/// The format with such a number behind its other fields.
AutoPtr<AVertexFormat> WithNumber(const AVertexFormat& format, std::uint32_t usage);

class WideLines : public SimpleMesh {
    VYR_INTERFACE(WideLines, SimpleMesh, L"WideLines")
    /// Shares the buffers of those lines, or of points, which become dots.
    WideLines(const SimpleMesh& lines, LineStroke& pen);
    /// With neighbours of its own.
    WideLines(const SimpleMesh& lines, LineStroke& pen, AIndexBuffer* neighbours);

    AutoPtr<SimpleMesh> WithBuffers(AVertexBuffer* vertices, AIndexBuffer* indices, std::vector<Item> items) override;

    LineStroke& Pen() const { return *mPen; }
    /// Four vertices for each line: its two ends, between the other ends of the lines that it meets there. A free end
    /// stands twice; lines that aren't shown have none. Null when the lines can't be read. Draw thread.
    AIndexBuffer* Neighbours();
    /// All copies of those lines that get a pen find their neighbours once. Draw thread.
    static void ShareNeighbours(SimpleMesh& lines);

    /// In pixels, that of the widest; 0 for other geometry.
    static float WidthOf(IRenderGeom* geometry);

private:
    AutoPtr<AIndexBuffer> FindNeighbours() const;

    AutoPtr<LineStroke> mPen;
    AutoPtr<AIndexBuffer> mNeighbours;
};

/// With the same pen, if they have one.
AutoPtr<SimpleMesh> CopyOfLines(const SimpleMesh& lines);

} // namespace VYR::Graphics
