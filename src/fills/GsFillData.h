#pragma once

#include "common/GsPtr.h"
#include "fills/GsFillEdgeLoops.h"
#include "render/Forward.h"
#include "render/geometry/SBox.h"
#include "render/objects/AutoPtr.h"

class ZxGiFill;

/// A filled area: its boundary, and the meshes that show it, each made when it is first asked for and kept. Made on the
/// main thread by the capture, shared by the drawable and its render nodes; the meshes are made on the draw thread.
class GsFillData : public GsRefCounted {
public:
    using Mesh = VYR::Objects::AutoPtr<VYR::Devices::SimpleMesh>;

    /// By the class of the fill: hatch lines, a gradient, or one colour.
    static GsPtr<GsFillData> create(const ZxGiFill& fill, GsPtr<GsFillEdgeLoops> loops);
    ~GsFillData() override;

    /// True for areas: a mesh of triangles and one of their outline, which keeps areas visible that are narrower than a
    /// pixel. Hatches have lines instead, and may have triangles for when they are seen from afar.
    virtual bool isSingleMesh() const = 0;

    double deviation = 1; ///< how far the area may end from its curves

    /// The meshes lie relative to this point.
    const VYR::Objects::double3& referencePoint() const noexcept { return m_referencePoint; }
    /// Empty without any curve.
    const VYR::Objects::SBox3& bounds() const noexcept { return m_bounds; }
    const GsFillEdgeLoops& loops() const noexcept { return *m_loops; }

protected:
    GsFillData(GsPtr<GsFillEdgeLoops> loops);

    const GsPtr<GsFillEdgeLoops> m_loops;

private:
    VYR::Objects::double3 m_referencePoint;
    VYR::Objects::SBox3 m_bounds;
};
