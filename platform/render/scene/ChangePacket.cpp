/*
 * Collects changes to a node and applies them later in one go. The New... methods and the child
 * lists hold the values, while the packet's flags decide which of them UpdateNode applies, so a
 * value without its flag stays pending. MergeChanges folds a later packet for the same node into
 * this one, with the later value winning. Each derived packet handles its own values first and
 * then calls the base, which does the matrix, the style and the switches.
 */
#include "render/scene/ChangePacket.h"

#include <algorithm>

#include "render/device/IRenderEffect.h"
#include "render/lines/StyleGraph.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/APrimitiveNode.h"
#include "render/scene/AttributeLODList.h"
#include "render/scene/GeometryNode.h"
#include "render/scene/GroupNode.h"

namespace VYR::Graphics {

ChangePacket::ChangePacket(ARenderNode* node) : mNode(node) {}
ChangePacket::~ChangePacket() = default;

bool ChangePacket::UpdateNode() {
    ARenderNode* node = Node();
    if (!node)
        return false;
    // Read once, so that all tests below see the same flags.
    const std::uint32_t flags = mFlags;
    bool changed = false;
    if (mMatrix && (flags & Matrix)) {
        node->WorldMatrix(*mMatrix, mStrategy);
        // Applied values are given up, so a second call doesn't set them again. The flags stay,
        // and with them the switches below.
        mMatrix.reset();
        changed = true;
    }
    // Null is a valid new style, so a separate bool tells a change to null from no change.
    if (mHasStyle && (flags & StyleGraphChange)) {
        node->Style(mStyle.Get());
        mHasStyle = false;
        changed = true;
    }
    struct Rule {
        std::uint32_t Set, Clear, Bit;
    };
    static constexpr Rule kRules[] = {{SetNotDrawn, ClearNotDrawn, NotDrawn},
                                      {SetNotSelectable, ClearNotSelectable, NotSelectable},
                                      {SetNoShadowCast, ClearNoShadowCast, NoShadowCast},
                                      {SetNoShadowReceived, ClearNoShadowReceived, NoShadowReceived}};
    for (const Rule& rule : kRules) {
        // If both switches of a pair are set, Set wins. MergeChanges therefore has to remove the
        // older one.
        if (flags & rule.Set)
            node->mFlags |= rule.Bit;
        else if (flags & rule.Clear)
            node->mFlags &= ~rule.Bit;
        // A switch counts as a change even if the node's bit already had that value.
        changed = changed || (flags & (rule.Set | rule.Clear));
    }
    return changed;
}

// This packet is the earlier one. Returns null, with nothing merged, when the other is of a
// foreign kind or for another node; the caller then has to keep both.
IChangePacket* ChangePacket::MergeChanges(IChangePacket* other) {
    auto* later = dynamic_cast<ChangePacket*>(other);
    if (!later || later->Node() != Node())
        return nullptr;
    if (later->mMatrix)
        NewDoubleMatrix(*later->mMatrix, later->mStrategy);
    if (later->mHasStyle)
        NewStyleGraph(later->mStyle.Get());
    // Of two opposite switches the later one holds.
    std::uint32_t flags = mFlags;
    const std::uint32_t added = later->mFlags;
    static constexpr std::uint32_t kPairs[] = {SetNotDrawn | ClearNotDrawn, SetNotSelectable | ClearNotSelectable,
                                               SetNoShadowCast | ClearNoShadowCast,
                                               SetNoShadowReceived | ClearNoShadowReceived};
    // With SetNotDrawn here and ClearNotDrawn in the later packet, the whole pair is removed first
    // and only ClearNotDrawn comes back with the added flags. Pairs that the later packet doesn't
    // mention keep their state.
    for (std::uint32_t pair : kPairs)
        if (added & pair)
            flags &= ~pair;
    mFlags = flags | added;
    return this;
}

void ChangePacket::NewDoubleMatrix(const Matrix4<double>& matrix, ALocaleStrategy* strategy) {
    mMatrix = std::make_unique<Matrix4<double>>(matrix);
    mStrategy = strategy;
}
void ChangePacket::NewStyleGraph(StyleGraph* style) {
    mStyle = style;
    mHasStyle = true;
}
// Counts values only, not switches: a matrix and a style give 2, a lone SetNotDrawn gives 0.
int ChangePacket::ChangeCount() const { return (mMatrix ? 1 : 0) + mHasStyle; }
// Makes an empty packet of the same kind for the same node; Copy fills in the values.
ChangePacket* ChangePacket::New() const { return new ChangePacket(Node()); }
void ChangePacket::Copy(const ChangePacket& other) {
    mFlags = other.mFlags.load();
    mNode = other.mNode;
    // The matrix has a single owner, so the copy gets its own and neither packet loses it when the
    // other is applied.
    mMatrix = other.mMatrix ? std::make_unique<Matrix4<double>>(*other.mMatrix) : nullptr;
    mStrategy = other.mStrategy;
    mStyle = other.mStyle;
    mHasStyle = other.mHasStyle;
}

ItemChangePacket::ItemChangePacket(GeometryNode* node) : ChangePacket(node) {}
ItemChangePacket::~ItemChangePacket() = default;
void ItemChangePacket::NewEffectInstance(EffectInstance* effect) {
    mEffect = effect;
    mHasEffect = true;
}
void ItemChangePacket::NewMesh(IRenderGeom* mesh) {
    mMesh = mesh;
    mHasMesh = true;
}

bool ItemChangePacket::UpdateNode() {
    // The cast holds because the constructor takes only a GeometryNode.
    auto* node = static_cast<GeometryNode*>(Node());
    if (!node)
        return false;
    const std::uint32_t flags = mFlags;
    bool changed = false;
    if (mHasMesh && (flags & Mesh)) {
        node->RenderGeometry(mMesh.Get());
        mHasMesh = false;
        changed = true;
    }
    if (mHasEffect && (flags & EffectOrStyleId)) {
        node->EffectInst(mEffect.Get());
        // What the style graph made was built with the old effect. This runs before the base sets
        // a new style, so it is the graph used so far whose results are dropped.
        if (node->Attributes())
            node->Attributes()->InvalidateAllStylizedData(node->Style());
        mHasEffect = false;
        changed = true;
    }
    // The base call stands first: after `changed ||` it would be skipped whenever a mesh or effect
    // was set, and matrix, style and switches would be lost.
    return ChangePacket::UpdateNode() || changed;
}

IChangePacket* ItemChangePacket::MergeChanges(IChangePacket* other) {
    auto* later = dynamic_cast<ItemChangePacket*>(other);
    if (later && later->Node() == Node()) {
        if (later->mHasEffect)
            NewEffectInstance(later->mEffect.Get());
        if (later->mHasMesh)
            NewMesh(later->mMesh.Get());
    }
    // Called for other kinds too, so a plain packet for the same node still merges its common
    // part. The base also joins the flags, without which the values taken above would not be
    // applied.
    return ChangePacket::MergeChanges(other);
}
int ItemChangePacket::ChangeCount() const { return ChangePacket::ChangeCount() + mHasEffect + mHasMesh; }
ChangePacket* ItemChangePacket::New() const { return new ItemChangePacket(static_cast<GeometryNode*>(Node())); }
void ItemChangePacket::Copy(const ChangePacket& other) {
    ChangePacket::Copy(other);
    // From a packet of another kind only the common part is taken; effect and mesh here stay as
    // they were.
    if (auto* same = dynamic_cast<const ItemChangePacket*>(&other)) {
        mEffect = same->mEffect;
        mMesh = same->mMesh;
        mHasEffect = same->mHasEffect;
        mHasMesh = same->mHasMesh;
    }
}

template <class T>
CurveChangePacket<T>::CurveChangePacket(ALineNode<T>* node) : ChangePacket(node) {}
template <class T>
CurveChangePacket<T>::~CurveChangePacket() = default;
template <class T>
void CurveChangePacket<T>::NewEffect(EffectInstance* effect) {
    mEffect = effect;
    mHasEffect = true;
}
template <class T>
void CurveChangePacket<T>::NewModel(ARefCounted* model) {
    // There is no bool beside the model: null means no change, so a packet can't take a node's
    // model away.
    mModel = model;
}

template <class T>
bool CurveChangePacket<T>::UpdateNode() {
    ALineNode<T>* node = LineNode();
    if (!node)
        return false;
    const std::uint32_t flags = mFlags;
    bool changed = false;
    // For a line node the ChildrenAdded flag announces a new model.
    if (mModel && (flags & ChildrenAdded)) {
        node->AnyModel(mModel.Get());
        mModel = nullptr;
        changed = true;
    }
    if (mHasEffect && (flags & EffectOrStyleId)) {
        node->EffectInst(mEffect.Get());
        mHasEffect = false;
        changed = true;
    }
    // Base first here as well, so that it runs whatever was changed above.
    return ChangePacket::UpdateNode() || changed;
}

template <class T>
IChangePacket* CurveChangePacket<T>::MergeChanges(IChangePacket* other) {
    auto* later = dynamic_cast<CurveChangePacket*>(other);
    // A later packet without an effect or model leaves the one pending here in place.
    if (later && later->Node() == Node()) {
        if (later->mHasEffect)
            NewEffect(later->mEffect.Get());
        if (later->mModel)
            NewModel(later->mModel.Get());
    }
    return ChangePacket::MergeChanges(other);
}
template <class T>
int CurveChangePacket<T>::ChangeCount() const {
    return ChangePacket::ChangeCount() + mHasEffect + (mModel ? 1 : 0);
}
template <class T>
ChangePacket* CurveChangePacket<T>::New() const {
    return new CurveChangePacket(LineNode());
}
template <class T>
void CurveChangePacket<T>::Copy(const ChangePacket& other) {
    ChangePacket::Copy(other);
    if (auto* same = dynamic_cast<const CurveChangePacket*>(&other)) {
        mEffect = same->mEffect;
        mHasEffect = same->mHasEffect;
        mModel = same->mModel;
    }
}
// The member templates are defined in this file only, so another coordinate type needs its own
// line here.
template class CurveChangePacket<double>;

namespace {

// Keeps a child in at most one of the two lists, and there only once. Adding A and then removing
// it erases A from the added list and records nothing, so the pair cancels out; a repeated request
// is ignored.
void Record(ARenderNode* node, GroupChangePacket::Children& list, GroupChangePacket::Children& opposite) {
    if (!node)
        return;
    const auto is = [node](const AutoPtr<ARenderNode>& entry) { return entry.Get() == node; };
    if (auto pending = std::find_if(opposite.begin(), opposite.end(), is); pending != opposite.end())
        opposite.erase(pending);
    else if (std::none_of(list.begin(), list.end(), is))
        list.emplace_back(node);
}

} // namespace

GroupChangePacket::GroupChangePacket(GroupNode* node) : ChangePacket(node) {}
GroupChangePacket::~GroupChangePacket() = default;
void GroupChangePacket::ChildToAdd(ARenderNode* child) { Record(child, mAdded, mRemoved); }
void GroupChangePacket::ChildToRemove(ARenderNode* child) { Record(child, mRemoved, mAdded); }

bool GroupChangePacket::UpdateNode() {
    auto* group = static_cast<GroupNode*>(Node());
    if (!group)
        return false;
    const std::uint32_t flags = mFlags;
    bool changed = false;
    if (flags & ChildrenAdded) {
        for (const AutoPtr<ARenderNode>& child : mAdded)
            group->AddChild(child.Get());
        // Taken before the list is cleared, as it would be empty afterwards.
        changed = !mAdded.empty();
        mAdded.clear();
    }
    if (flags & ChildrenRemoved) {
        if (IWorld* world = group->World())
            for (const AutoPtr<ARenderNode>& child : mRemoved)
                changed = world->Remove(child.Get()) || changed;
        // Emptied even when the group has no world, since there is nothing to remove from then.
        mRemoved.clear();
    }
    // The group's box was measured with the old children and has to be made again.
    if (changed)
        group->mFlags &= ~std::uint32_t(WorldBoxValid);
    return ChangePacket::UpdateNode() || changed;
}

IChangePacket* GroupChangePacket::MergeChanges(IChangePacket* other) {
    auto* later = dynamic_cast<GroupChangePacket*>(other);
    if (later && later->Node() == Node()) {
        // The later requests are replayed one by one, so they cancel against those pending here: A
        // added here and removed later ends up in neither list.
        for (const AutoPtr<ARenderNode>& child : later->mAdded)
            ChildToAdd(child.Get());
        for (const AutoPtr<ARenderNode>& child : later->mRemoved)
            ChildToRemove(child.Get());
    }
    return ChangePacket::MergeChanges(other);
}
// Two children added, one removed and a new matrix give 4.
int GroupChangePacket::ChangeCount() const {
    return ChangePacket::ChangeCount() + static_cast<int>(mAdded.size() + mRemoved.size());
}
ChangePacket* GroupChangePacket::New() const { return new GroupChangePacket(static_cast<GroupNode*>(Node())); }
void GroupChangePacket::Copy(const ChangePacket& other) {
    ChangePacket::Copy(other);
    if (auto* same = dynamic_cast<const GroupChangePacket*>(&other)) {
        // Replaces both lists together, which keeps them free of common children. The nodes
        // themselves are shared, not copied.
        mAdded = same->mAdded;
        mRemoved = same->mRemoved;
    }
}

} // namespace VYR::Graphics
