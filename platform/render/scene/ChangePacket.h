// The library's change packets: matrix, style and flags of any node, and what items, curves and groups add.
#pragma once

#include <memory>
#include <vector>

#include "render/geometry/Matrix4.h"
#include "render/objects/AutoPtr.h"
#include "render/objects/SmallMemory.h"
#include "render/scene/IChangePacket.h"

namespace VYR::Graphics {

// Holds pending values for one node until UpdateNode applies them. The class-dependent steps
// (count, New, Copy, merge, update) are virtual, so a kind of packet that adds fields overrides
// all five; a field left out of one of them would be lost there.
class ChangePacket : public IChangePacket {
    VYR_INTERFACE(ChangePacket, IChangePacket, L"ChangePacket")
    explicit ChangePacket(ARenderNode*);
    ~ChangePacket() override;

    ARenderNode* Node() const override { return mNode.Get(); }
    bool UpdateNode() override;
    IChangePacket* MergeChanges(IChangePacket* other) override;

    void NewDoubleMatrix(const Matrix4<double>&, ALocaleStrategy*);
    /// Null = none.
    void NewStyleGraph(StyleGraph*);
    /// Changes held and not yet applied.
    virtual int ChangeCount() const;
    /// Fresh packet of the same class for the same node.
    virtual ChangePacket* New() const;
    // Takes the base type, so an override has to find out for itself whether the source also
    // carries the fields of its own class.
    virtual void Copy(const ChangePacket&);

protected:
    // Counted, so the node outlives its removal from a world for as long as a change of it is
    // pending.
    AutoPtr<ARenderNode> mNode;
    std::unique_ptr<Matrix4<double>> mMatrix; // few packets have one
    // A plain pointer, unlike the fields around it: holding it here adds no reference.
    ALocaleStrategy* mStrategy = nullptr;
    AutoPtr<StyleGraph> mStyle;
    // Tells "set the style to none" from "leave the style alone", since mStyle is null in both
    // cases.
    bool mHasStyle = false;
};

class ItemChangePacket : public ChangePacket {
    VYR_INTERFACE(ItemChangePacket, ChangePacket, L"ItemChangePacket")
    explicit ItemChangePacket(GeometryNode*);
    ~ItemChangePacket() override;

    void NewEffectInstance(EffectInstance*);
    void NewMesh(IRenderGeom*);
    bool UpdateNode() override;
    IChangePacket* MergeChanges(IChangePacket* other) override;
    int ChangeCount() const override;
    ChangePacket* New() const override;
    void Copy(const ChangePacket&) override;

protected:
    AutoPtr<EffectInstance> mEffect;
    AutoPtr<IRenderGeom> mMesh;
    // Set apart from the pointers for the same reason as mHasStyle: a null effect or mesh can be a
    // value to apply.
    bool mHasEffect = false, mHasMesh = false;
};

template <class T>
class CurveChangePacket : public ChangePacket {
    VYR_INTERFACE(CurveChangePacket, ChangePacket, L"CurveChangePacket<double>")
    explicit CurveChangePacket(ALineNode<T>*);
    ~CurveChangePacket() override;

    void NewEffect(EffectInstance*);
    void NewModel(ARefCounted*);
    bool UpdateNode() override;
    IChangePacket* MergeChanges(IChangePacket* other) override;
    int ChangeCount() const override;
    ChangePacket* New() const override;
    void Copy(const ChangePacket&) override;

protected:
    EffectInstance* NewEffect() const { return mEffect.Get(); }
    ARefCounted* NewModel() const { return mModel.Get(); }
    // An unchecked cast. It holds because the constructor accepts nothing but an ALineNode<T>; a
    // null node stays null.
    ALineNode<T>* LineNode() const { return static_cast<ALineNode<T>*>(Node()); }

    AutoPtr<EffectInstance> mEffect;
    AutoPtr<ARefCounted> mModel;
    // The effect alone has such a mark. A null mModel can't be told from a model that was never
    // given.
    bool mHasEffect = false;
};

// The member bodies aren't in this header, so another T needs its own explicit instantiation where
// they are defined.
extern template class CurveChangePacket<double>;

class GroupChangePacket : public ChangePacket {
    VYR_INTERFACE(GroupChangePacket, ChangePacket, L"GroupChangePacket")
    explicit GroupChangePacket(GroupNode*);
    ~GroupChangePacket() override;

    /// A call cancels a pending opposite one of the same child.
    void ChildToAdd(ARenderNode*);
    void ChildToRemove(ARenderNode*);
    using Children = std::vector<AutoPtr<ARenderNode>, VYR::Objects::SmallAllocator<AutoPtr<ARenderNode>>>;
    // Hands out the live list, not a copy. Edits made through it skip the cancelling that
    // ChildToAdd and ChildToRemove do.
    Children& Added() { return mAdded; }
    Children& Removed() { return mRemoved; }
    bool UpdateNode() override;
    IChangePacket* MergeChanges(IChangePacket* other) override;
    int ChangeCount() const override;
    ChangePacket* New() const override;
    void Copy(const ChangePacket&) override;

protected:
    // Counted references: a child taken out of its group stays alive at least until this packet
    // lets go of it.
    Children mAdded, mRemoved;
};

} // namespace VYR::Graphics
