// A wide line as triangles that are spread across the line by the device, so that they fit every view. Picks test the
// line itself.
#pragma once

#include "render/LineBuffer.h"
#include "render/SimpleMesh.h"

namespace VYR::Graphics {

/// Vertex fields of strokes: direction of the line and pixels across it (four floats), and pixels along it (one).
inline constexpr std::uint32_t kStrokeUsage = 12, kStrokeAlongUsage = 13;

class StrokeMesh : public SimpleMesh {
public:
    StrokeMesh(AVertexBuffer* vertices, const float box[6], IRenderGeom* line);
    ~StrokeMesh() override;
    bool SelectTest(ADrawContext&, SelectionContext&, TraversalState&, ARegion*, IRegionBuilder*,
                    const ADevMatrix* world, IIntersectionList&) override;

    /// Triangles of all contours with that width in pixels, caps and joins; null when there is nothing.
    static AutoPtr<StrokeMesh> Make(AVirtualDevice*, const LineBuffer&, const LineStroke&, IRenderGeom* line);

private:
    AutoPtr<IRenderGeom> mLine;
};

} // namespace VYR::Graphics
