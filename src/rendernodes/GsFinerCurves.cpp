/*
 * Gives each circle or arc in a mesh of merged shapes corners for the size it is seen at. On
 * drawing, meshFor compares the sizes wanted now with those that the shown mesh was built for, and
 * returns that mesh, the plain one or a new one. A new mesh gets a GsFinerCurves of its own, from
 * which the next draw reads what it was built for.
 */
#include "rendernodes/GsFinerCurves.h"

#include "render/device/ADrawContext.h"
#include "render/lines/LineBuffer.h"
#include "render/scene/APrimitiveNode.h"
#include "render/scene/TraversalState.h"
#include "render/scene/ViewFrustum.h"
#include "rendernodes/meshes/GsMeshConstruction.h"

#include <algorithm>

using namespace VYR::Graphics;
using VYR::Devices::SimpleMesh;
using VYR::Objects::AutoPtr;

GsFinerCurves::GsFinerCurves(std::shared_ptr<const GsRecordedShapes> shapes) : m_shapes(std::move(shapes)) {
    for (const GsRecordedShapes::Part& part : m_shapes->parts())
        if (part.curve) {
            const SBox3 box = part.curve->ModelBox();
            m_largest = std::max(m_largest, Length(box.mMax - box.mMin));
        }
}

void GsFinerCurves::attach(SimpleMesh& mesh, std::shared_ptr<const GsRecordedShapes> shapes) {
    GsFinerMeshes::attach(mesh, *AutoPtr<GsFinerCurves>(new GsFinerCurves(std::move(shapes))));
}

AutoPtr<SimpleMesh> GsFinerCurves::meshFor(SimpleMesh& mesh, SimpleMesh* last, const ADrawContext& context,
                                           const TraversalState& state) {
    constexpr double kPlain = ALineNode<double>::kPlainSize;
    const AutoPtr<SimpleMesh> shown = last ? last : &mesh;
    Matrix4<double> own;
    const bool hasOwn = state.RenderNode()->WorldMatrixWithoutOrigin(own);
    const Matrix4<double>* const parent = state.ParentMatrix();
    const double largest = m_largest * (hasOwn ? ScaleOf(own) : 1) * (parent ? ScaleOf(*parent) : 1);
    const SBox3 all = state.PlacedBox();
    // Spares the walk over the parts while even the largest curve would be small. A finer mesh has
    // to go on, as it may have to give way to the plain one.
    if (state.OnScreen() ||
        (shown.Get() == &mesh && ViewFrustum::OfPicture(context, all).MostPixels(all, largest) <= kPlain))
        return shown;

    // Wider by half the widest pen, so a curve outside whose stroke reaches in still counts.
    const ViewFrustum view(context, PenWidth::Widest() / 2);
    const std::vector<GsRecordedShapes::Part>& parts = m_shapes->parts();
    // Read by the same index as the parts, so withCorners must keep their number and order.
    const std::vector<GsRecordedShapes::Part>& before =
        static_cast<const GsFinerCurves*>(of(*shown))->m_shapes->parts();
    std::vector<double> sizes(parts.size());
    bool isSame = true, isPlain = true;
    for (size_t i = 0; i < parts.size(); ++i) {
        if (!parts[i].curve)
            continue;
        // A curve out of view keeps its former size and causes no rebuilding.
        sizes[i] = before[i].smoothFor;
        SBox3 box = parts[i].curve->ModelBox();
        if (hasOwn)
            box.TransformAndRebox(own);
        if (parent)
            box.TransformAndRebox(*parent);
        if (view.Meets(box))
            sizes[i] = APrimitiveNode::SmoothFor(sizes[i], ViewFrustum::OfPicture(context, box).PixelSize(box), kPlain);
        isSame = isSame && sizes[i] == before[i].smoothFor;
        isPlain = isPlain && sizes[i] == kPlain;
    }
    if (isSame || isPlain)
        return isSame ? shown : AutoPtr<SimpleMesh>(&mesh);
    std::vector<uint32_t> originals;
    const std::shared_ptr<const GsRecordedShapes> finer = m_shapes->withCorners(sizes, originals);
    const AutoPtr<SimpleMesh> made = buildFinerMesh(mesh, finer);
    if (!made)
        return shown;
    made->PiecesOf(std::move(originals));
    // Without this the cast above would find nothing on the new mesh at the next draw.
    attach(*made, finer);
    return made;
}
