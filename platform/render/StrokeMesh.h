// What is drawn in place of a line with a style: dashes, and wide lines as triangles that are spread across the line by
// the device, so that they fit every view.
#pragma once

#include "render/LineBuffer.h"
#include "render/SimpleMesh.h"

namespace VYR::Graphics {

/// Vertex fields of strokes: direction of the line and pixels across it (four floats), and pixels along it (one).
inline constexpr std::uint32_t kStrokeUsage = 12, kStrokeAlongUsage = 13;

/// Picks test the line itself: its segments have numbers that dashes and triangles don't share.
class StyledLineMesh : public SimpleMesh {
public:
    /// Without a line the mesh is picked as it is.
    StyledLineMesh(const SimpleMesh& mesh, IRenderGeom* line);
    ~StyledLineMesh() override;
    bool SelectTest(ADrawContext&, SelectionContext&, TraversalState&, ARegion*, IRegionBuilder*,
                    const ADevMatrix* world, IIntersectionList&) override;

private:
    AutoPtr<IRenderGeom> mLine;
};

class StrokeMesh : public StyledLineMesh {
public:
    using StyledLineMesh::StyledLineMesh;

    /// Triangles of all contours with that width in pixels, caps and joins; null when there is nothing.
    static AutoPtr<StrokeMesh> Make(AVirtualDevice*, const LineBuffer&, const LineStroke&, IRenderGeom* line);
};

} // namespace VYR::Graphics
