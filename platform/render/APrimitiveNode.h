// Bases of the nodes that sample a geometry model themselves.
#pragma once

#include "render/ARenderNode.h"
#include "render/Curve.h"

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

protected:
    /// Points of the model as a mesh relative to the origin that the function chooses; null when there is nothing.
    virtual IRenderGeom* Sample(ADrawContext&, double3& origin);
    /// Box of the model in its own space.
    virtual SBox3 ModelBox() const;
    /// True for models that are drawn as far as the view reaches and so are sampled for each view.
    virtual bool IsUnbounded() const { return false; }

    std::uint8_t mStyleId = 0;
};

/// Primitive that is drawn as a line, or as a face when its model is fillable.
template <class T>
class ALineNode : public APrimitiveNode {
public:
    /// The curve that painters tessellate; null for rays and construction lines.
    virtual Curve<T>* CurveModel() const { return nullptr; }
    /// Exchanges the model; a model of another kind is ignored.
    virtual void AnyModel(ARefCounted*) {}
    IChangePacket* NewChangePacket() override;

protected:
    IRenderGeom* Sample(ADrawContext&, double3& origin) override;
    SBox3 ModelBox() const override;
};

extern template class ALineNode<double>;

} // namespace VYR::Graphics
