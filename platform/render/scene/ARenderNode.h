// Base of all render nodes and cells: what stands in a world. Built on any thread, owned by the draw thread once there.
#pragma once

#include <memory>

#include "render/geometry/Matrix4.h"
#include "render/geometry/SBox.h"
#include "render/geometry/XPlaneSet.h"
#include "render/objects/AAttachable.h"
#include "render/objects/AFlags.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"
#include "render/objects/SceneFlags.h"
#include "render/scene/IWorldIterator.h"

namespace VYR::Graphics {

class ARenderNode : public ARefCounted, public AAttachable, public AFlags, public NetObjectCountImpl<ARenderNode> {
    VYR_INTERFACE(ARenderNode, ARefCounted, L"ARenderNode")
    ARenderNode();
    ARenderNode(const ARenderNode&) = delete;
    ARenderNode& operator=(const ARenderNode&) = delete;

    ~ARenderNode() override;
    int CurObjectCount() const override;

    virtual bool IsCell() const;
    /// In the space of the node's world; empty when nothing is known.
    virtual SBox3 WorldBox();
    /// Children, or null.
    virtual IteratorPtr GetIterator(int sceneFilter);
    virtual IteratorPtr GetIterator();
    virtual bool HasChildren() const;
    /// False for generated nodes: cells, draw-order segments, consolidated nodes.
    virtual bool IsOriginal() const;
    virtual ARenderNode* SpatialCell();
    virtual int RealizeWorldBox(ADrawContext&, TraversalState&);
    virtual void RealizeAttributes(ADrawContext&, TraversalState&);
    virtual void ApplyAttributes(ADrawContext&, TraversalState&);
    /// World-space planes that cut the node's items and, for a group, its children.
    virtual void ClippingPlanes(XPlaneSet<double>*);
    virtual XPlaneSet<double>* ClippingPlanes() const;
    virtual ENodeSelectionResult SelectTest(ADrawContext&, SelectionContext&, TraversalState&, IIntersectionList&);
    virtual IChangePacket* NewChangePacket();
    virtual void WorldMatrix(const Matrix4<double>&, ALocaleStrategy*);
    virtual void WorldMatrix(SharedMatrix*, bool = true);
    /// Geometry origin first, then the set matrix; null or false = no transform. The first is a single-precision copy.
    virtual SharedMatrix* WorldMatrix() const;
    virtual bool WorldMatrix(Matrix4<double>& out) const;
    virtual void WorldBox(const SBox3&);
    virtual SBox3 WorldBox(ADrawContext&);
    virtual bool HasWorldBox() const;
    /// Box that measures the size on screen.
    virtual SBox3 LODBox() const;
    virtual int LODMapSchema() const;
    virtual bool WorldMatrixWithoutOrigin(Matrix4<double>& out) const;
    virtual double3 GeometryOrigin() const;
    /// Makes the node's raw items for the state's level and puts them into Attributes(). Sets `children` only when
    /// there are nodes to walk below it.
    virtual void RealizeNode(ADrawContext&, TraversalState&, IteratorPtr& children);
    virtual bool HasLODs() const;
    virtual std::uint32_t VertexCountOfLOD(int level) const;

    StyleGraph* Style() const { return mStyle.Get(); }
    void Style(StyleGraph*);
    /// How far symbols of its linetype show beside the node's lines.
    double Reach() const;
    virtual EffectInstance* EffectInst() const;
    virtual void EffectInst(EffectInstance*);
    AttributeLODList* Attributes() const { return mAttributes.Get(); }
    void Attributes(AttributeLODList*);
    ALocale* Locale() const { return mLocale.Get(); }
    void Locale(ALocale*);

    /// Called every frame for every non-spatial node, before its box is used. May be null.
    inline static int (*mRealizeBoxCB)(ADrawContext&, TraversalState&, ARenderNode*) = nullptr;

    /// True when nothing moves the node: neither an origin nor a matrix.
    bool HasNoTransform() const { return !mPlace; }

protected:
    /// Null for those that have no items of their own.
    explicit ARenderNode(AttributeLODList* attributes);

    struct Turn : VYR::Objects::SmallObject {
        Matrix4<double> Matrix;
    };
    /// Where the geometry lies; made only when it isn't at home.
    struct Place : VYR::Objects::SmallObject {
        double3 Origin;
        std::unique_ptr<Turn> Turned; ///< null for most, which have an origin only
        AutoPtr<SharedMatrix> Single;
    };
    Place& MakePlace();
    void SetGeometryOrigin(const double3&);
    /// The box of lines, with what their symbols need.
    SBox3 WithReach(SBox3 box) const;
    void ClearFlag(std::uint32_t bits) {
        if (mFlags.load(std::memory_order_relaxed) & bits)
            mFlags &= ~bits;
    }
    void SetFlag(std::uint32_t bits) {
        if ((mFlags.load(std::memory_order_relaxed) & bits) != bits)
            mFlags |= bits;
    }

    SBox3 mWorldBox;
    mutable std::unique_ptr<Place> mPlace;
    AutoPtr<XPlaneSet<double>> mPlanes;
    AutoPtr<StyleGraph> mStyle;
    AutoPtr<EffectInstance> mEffect;
    AutoPtr<AttributeLODList> mAttributes;
    AutoPtr<ALocale> mLocale;
};

} // namespace VYR::Graphics
