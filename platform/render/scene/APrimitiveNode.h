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
    /// True while there is no mesh or the one there doesn't serve this view.
    virtual bool NeedsSample(ADrawContext&, TraversalState&);
    /// What is round gets more corners the larger it is seen.
    virtual bool IsRound() const { return false; }
    /// See SmoothFor.
    virtual double PlainSize() const { return 576; }
    /// Box of the model in its own space.
    virtual SBox3 ModelBox() const;

    std::uint8_t mStyleId = 0;
    double mSmoothFor = 0; ///< pixels; larger, a mesh of something round would show its corners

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
    bool IsRound() const override { return CurveModel() != nullptr; }
    double PlainSize() const override { return kPlainSize; }
    SBox3 ModelBox() const override;
};

extern template class ALineNode<double>;

} // namespace VYR::Graphics
