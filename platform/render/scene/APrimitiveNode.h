// Bases of the nodes that sample a geometry model themselves.
#pragma once

#include <functional>

#include "render/geometry/Curve.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/ARenderNode.h"

namespace VYR::Graphics {

class APrimitiveNode : public ARenderNode {
    VYR_INTERFACE(APrimitiveNode, ARenderNode, L"APrimitiveNode")
    APrimitiveNode();
    ~APrimitiveNode() override;

    std::uint8_t StyleID() const { return mStyleId; }
    void StyleID(std::uint8_t);
    using ARenderNode::WorldBox;
    SBox3 WorldBox() override;
    IChangePacket* NewChangePacket() override;
    void RealizeNode(ADrawContext&, TraversalState&, IteratorPtr& children) override;
    /// Gives the faces their texture coordinates, whenever there are new ones. Positions count from the origin.
    using Texturing = std::function<void(IConsolidateableGeom&, const double3& origin)>;
    void TextureWith(Texturing texturing) { mTexturing = std::move(texturing); }
    /// For what size, in pixels, something round is to be made that is seen so large, when it was made for another one;
    /// 0: it wasn't yet. What is seen smaller than the plain size gets no coarser mesh.
    static double SmoothFor(double before, double pixels, double plain);

protected:
    /// The model as a mesh relative to the origin that the function chooses; null when there is nothing to draw.
    virtual AutoPtr<IRenderGeom> Sample(ADrawContext&, TraversalState&, double3& origin);
    /// Where the mesh lies about the origin, when it isn't there already.
    virtual AutoPtr<SharedMatrix> PlaceOf(const IRenderGeom&) const { return nullptr; }
    /// True while there is no mesh or the one there doesn't serve this view.
    virtual bool NeedsSample(ADrawContext&, TraversalState&);
    /// Box of the model in its own space.
    virtual SBox3 ModelBox() const;

    bool IsTextured() const { return mTexturing != nullptr; }

    std::uint8_t mStyleId = 0;

private:
    Texturing mTexturing;
};

/// Primitive that is drawn as a line, or as a face when its model is fillable.
template <class T>
class ALineNode : public APrimitiveNode {
public:
    static constexpr double kPlainSize = 64;
    /// The curve that painters tessellate; null for rays and construction lines.
    virtual Curve<T>* CurveModel() const { return nullptr; }
    /// Exchanges the model; a model of another kind is ignored.
    virtual void AnyModel(ARefCounted*) {}
    IChangePacket* NewChangePacket() override;

protected:
    AutoPtr<IRenderGeom> Sample(ADrawContext&, TraversalState&, double3& origin) override;
    bool NeedsSample(ADrawContext&, TraversalState&) override;
    /// What is round gets more corners the larger it is seen.
    virtual bool IsRound() const { return CurveModel() != nullptr; }
    SBox3 ModelBox() const override;

private:
    double mSmoothFor = 0; ///< pixels; larger, the mesh would show its corners
};

extern template class ALineNode<double>;

} // namespace VYR::Graphics
