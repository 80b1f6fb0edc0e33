// Nodes with one render item: in single precision, and relative to a double-precision origin (nearly all meshes).
#pragma once

#include "render/effects/RenderItem.h"
#include "render/scene/ARenderNode.h"

namespace VYR::Graphics {

class GeometryNode : public ARenderNode {
    VYR_INTERFACE(GeometryNode, ARenderNode, L"GeometryNode")
    GeometryNode();
    ~GeometryNode() override;

    Devices::IRenderItem* RenderItem() const { return mItem.Get(); }
    void RenderItem(Devices::RenderItem*);
    IRenderGeom* RenderGeometry() const;
    void RenderGeometry(IRenderGeom*);
    /// Kept by the node and handed on to its item; 0 to 7.
    std::uint8_t StyleID() const { return mStyleId; }
    void StyleID(std::uint8_t);

    using ARenderNode::EffectInst;
    void EffectInst(EffectInstance*) override;
    using ARenderNode::WorldBox;
    SBox3 WorldBox() override;
    IChangePacket* NewChangePacket() override;
    void RealizeNode(ADrawContext&, TraversalState&, IteratorPtr& children) override;

protected:
    /// The node's own item, made when it is first needed.
    Devices::RenderItem* MakeItem();

    AutoPtr<Devices::RenderItem> mItem;
    std::uint8_t mStyleId = 0;
};

class GeometryNodeDouble : public GeometryNode {
    VYR_INTERFACE(GeometryNodeDouble, GeometryNode, L"GeometryNodeDouble")
    GeometryNodeDouble();
    ~GeometryNodeDouble() override;

    using GeometryNode::RenderGeometry;
    /// Vertices are floats relative to the origin.
    void RenderGeometry(IRenderGeom*, const double3& origin);
    void GeometryOffset(const double3& origin);
};

/// Passes edge filters untouched.
class FilterNode : public ARenderNode {
    VYR_INTERFACE(FilterNode, ARenderNode, L"FilterNode")
};

/// Made by consolidated worlds only.
class ConsolidatedNode : public GeometryNodeDouble {
public:
    inline static const UString* const InterfaceID = Intern(L"ConsolidatedNode");
    /// Also answers what its bucket key answers.
    void* GetInterface(const UString* id) override;
    const UString* ClassName() const override;
    ConsolidatedNode();
    ~ConsolidatedNode() override;
    bool IsOriginal() const override;
    void BucketKey(BaseBucketKey*);

private:
    AutoPtr<BaseBucketKey> mKey;
};

/// Lines where faces of two nodes meet.
class IntersectionEdgeNode : public GeometryNodeDouble {
public:
    inline static const UString* const InterfaceID = Intern(L"IntersectionEdgeNode");
    /// Also answers what its bucket key answers.
    void* GetInterface(const UString* id) override;
    const UString* ClassName() const override;
    explicit IntersectionEdgeNode(ARenderNode* source = nullptr);
    ~IntersectionEdgeNode() override;
    ARenderNode* SourceNode() const { return mSource.Get(); }
    void BucketKey(BaseBucketKey*);

private:
    AutoPtr<ARenderNode> mSource;
    AutoPtr<BaseBucketKey> mKey;
};

} // namespace VYR::Graphics
