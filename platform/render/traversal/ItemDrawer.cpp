/*
 * Takes the items of a traversal state and sets up the draw context for each before telling it to
 * draw. Draw works out once per state what its items share through Begin, then runs Place and Hide
 * for each item ahead of the item's own Draw call. Plane sets from groups, node and item are
 * merged by Joined, which keeps the merged sets alive for as long as the drawer. Hide is a switch
 * that stays on over neighbouring hidden items and is turned off by a null item. The clipping
 * planes of the last item stay in the context between calls until End, which the destructor also
 * runs.
 */
#include "render/traversal/ItemDrawer.h"

#include <algorithm>

#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/DrawManager.h"
#include "render/device/IRenderEffect.h"
#include "render/device/TextureInstance.h"
#include "render/effects/RenderItem.h"
#include "render/effects/StockValues.h"

namespace VYR::Graphics {

static bool ShowsStyleIds(const ADrawContext& context) {
    static const UString* const pass = Intern(L"StyleIDPass");
    return context.HasAttachment(pass);
}

// The attachments are asked about style ids only here, so that attachment has to be in the context
// before the drawer is made.
ItemDrawer::ItemDrawer(ADrawContext& context) : mContext(context), mStyleIds(ShowsStyleIds(context)) {}
ItemDrawer::~ItemDrawer() { End(); }

// Merges two plane sets, where null counts as no planes and a set joined with itself stays as it
// is. The result is a raw pointer that mJoined keeps alive, so it is valid until the drawer goes.
APlaneSetBase* ItemDrawer::Joined(APlaneSetBase* first, APlaneSetBase* second) {
    if (!first || !second || first == second)
        return first ? first : second;
    // The pair holds references to both sources, so their addresses can't be reused by other sets
    // while the entry exists. The planes were copied when the pair was first joined.
    for (const Pair& pair : mJoined)
        if (pair.First.Get() == first && pair.Second.Get() == second)
            return pair.Both.Get();
    AutoPtr<XPlaneSet<double>> both = new XPlaneSet<double>;
    int count = 0;
    for (const APlaneSetBase* set : {first, second}) {
        double4 planes[8];
        const int active = set->ActivePlanes(planes);
        // There is room for eight planes, and those of the first set go in first. With 5 and 5
        // active planes, the last two of the second set are left out and the mask becomes 0xFF.
        for (int i = 0; i < active && count < 8; ++i, ++count) {
            both->mPlane[count].Set(planes[i].x, planes[i].y, planes[i].z, planes[i].w);
            both->mMask = static_cast<std::uint16_t>(both->mMask | 1 << count);
        }
    }
    mJoined.push_back({first, second, both.Get()});
    return mJoined.back().Both.Get();
}

void ItemDrawer::Begin(const TraversalState& state) {
    mHasMatrix = state.FullMatrix(mMatrix);
    // The matrix of the state before may still be in the member, so it is reset to identity when
    // this state has none.
    if (!mHasMatrix)
        mMatrix = Matrix4<double>();
    mPlanes = nullptr;
    // Folds the sets from the groups in their order and the node's own last. Sets that are null
    // drop out in Joined.
    if (const auto* parents = state.ParentPlanes())
        for (const AutoPtr<APlaneSetBase>& planes : *parents)
            mPlanes = Joined(mPlanes, planes.Get());
    if (state.RenderNode())
        mPlanes = Joined(mPlanes, state.RenderNode()->ClippingPlanes());
}

// Relies on Begin having run for the same state, because mMatrix and mPlanes come from there.
void ItemDrawer::Place(const TraversalState& state, Devices::IRenderItem& item) {
    Devices::RenderItem* ordinary = item.Ordinary();
    const SharedMatrix* own = item.WorldMatrix();
    APlaneSetBase* planes = mPlanes;
    if (ordinary && ordinary->ClippingPlanes())
        planes = Joined(planes, ordinary->ClippingPlanes());
    // Neighbouring items mostly share one set, and thanks to the cache in Joined equal pairs give
    // equal pointers, so comparing pointers is enough to leave the context alone.
    if (planes != mContext.ItemClippingPlanes())
        mContext.ItemClippingPlanes(planes);
    // An item that ignores its parents gets its own matrix alone, or identity. Otherwise its own
    // matrix stands on the left, so it applies first and the node's matrix after it.
    if (ordinary && ordinary->IgnoreParentTransform())
        mContext.WorldMatrix(own ? Matrix4<double>(static_cast<const ADevMatrix&>(*own)) : Matrix4<double>());
    else if (own)
        mContext.WorldMatrix(Matrix4<double>(static_cast<const ADevMatrix&>(*own)) * mMatrix);
    else
        mContext.WorldMatrix(mMatrix);
}

// Null when there is no background attachment or no effect instance; Hide then falls back to depth
// alone.
AutoPtr<EffectInstance> ItemDrawer::MakeBackdrop(bool ordered) const {
    static const UString* const picture = Intern(L"BackgroundAttachment");
    static const UString* const transparent = Intern(L"TransparentBackground");
    static const UString* const name = Intern(L"Backdrop");
    if (!mContext.HasAttachment(picture))
        return nullptr;
    IRenderEffect* effect = mContext.VirtualDevice()->Caches()->Effects()->Find(name);
    AutoPtr<EffectInstance> instance = effect ? effect->CreateInstance() : nullptr;
    if (!instance)
        return nullptr;
    auto* known = dynamic_cast<ATarget*>(mContext.RefCountedAttachment(picture));
    const float4 color = mContext.HasAttachment(transparent) ? float4() : mContext.BackgroundColor();
    // The first value tells whether a picture is bound, the last four are the colour. Without a
    // usable target and with background colour (0.2, 0.4, 0.6, 1) the array is 0, 0, 0, 0, 0.2,
    // 0.4, 0.6, 1.
    const float values[] = {known ? 1.0f : 0.0f, 0, 0, 0, color.x, color.y, color.z, color.w};
    if (known) {
        AutoPtr<TextureInstance> texture = new TextureInstance(known);
        instance->Parameter(kPicturesValues["picture"])->AsTexture(texture.Get());
    }
    instance->Parameter(kPicturesValues["values"])->AsFloatArray(values, int(std::size(values)));
    instance->Parameter(kPicturesValues["UseDrawOrderZ"])->AsBool(ordered);
    return instance;
}

void ItemDrawer::Hide(const Devices::IRenderItem* item) {
    AVirtualDevice* device = mContext.VirtualDevice();
    if (!device || (!item && !mHidden))
        return;
    // Only the first hidden item of a run saves the blend state. Saving it again for the next one
    // would overwrite the old state with the one set here.
    if (item && !mHidden) {
        static const UString* const colorOff = Intern(L"ColorOff");
        mHidden = true;
        // An override effect already in the context keeps its place, and hidden items then go
        // without the backdrop.
        mPaints = !mContext.OverrideEffect();
        mOldBlend = device->BlendState();
        if (mPaints && !mBackdrops[0])
            for (const bool ordered : {false, true})
                mBackdrops[ordered] = MakeBackdrop(ordered);
        mPaints = mPaints && mBackdrops[0];
        device->SetBlendState(mPaints ? nullptr
                                      : static_cast<ABlendState*>(device->Caches()->RenderStates()->Find(colorOff)));
    }
    if (item && mPaints) {
        static const UString* const orderName = Intern(L"UseDrawOrderZ");
        // The choice is made for each hidden item, since one run may mix items whose effects take
        // depth from the draw order with others that don't.
        EffectInstance* own = item->EffectInst();
        const AParameter* ordered = own ? own->Parameter(orderName) : nullptr;
        mContext.OverrideEffect(mBackdrops[ordered && ordered->AsBool()].Get());
    }
    if (!item) {
        mHidden = false;
        device->SetBlendState(static_cast<ABlendState*>(mOldBlend.Get()));
        mOldBlend = nullptr;
        // Null restores what was there, because mPaints is true only if no override was set when
        // hiding began.
        if (mPaints)
            mContext.OverrideEffect(nullptr);
    }
}

void ItemDrawer::Draw(TraversalState& state, int only) {
    const auto& items = state.Items();
    // With only = 2 the loop runs from 2 up to but not including 3, with -1 over all items. An
    // index given here must lie within the list, as it is read without a check.
    const int count = only < 0 ? static_cast<int>(items.size()) : only + 1;
    int first = std::max(only, 0);
    // Skips leading null items, so a state with nothing to draw returns before it touches the
    // context or its client states.
    while (first < count && !items[first])
        ++first;
    if (first == count)
        return;

    // Read before the client states apply, so the value put back at the end also undoes what they
    // do to the bias.
    const int bias = mContext.Bias();
    const int clients = state.ClientStateCount();
    for (int c = 0; c < clients; ++c)
        state.ClientStateAt(c)->Apply(mContext);
    if (state.DepthPriority())
        mContext.Bias(mContext.Bias() + state.DepthPriority());
    mContext.ExtraColorAndAlpha(state.ExtraColorAndAlpha());
    mContext.ReceivesShadow(state.ReceivesShadow() != 0);
    mContext.ActiveNode(state.RenderNode());
    Begin(state);
    for (int i = first; i < count; ++i) {
        Devices::IRenderItem* item = items[i].Get();
        if (!item)
            continue;
        for (int c = 0; c < clients; ++c)
            state.ClientStateAt(c)->ApplyItem(mContext, i);
        // Runs after ApplyItem, so matrix and planes set here are the ones the item is drawn with.
        Place(state, *item);
        Hide(item->Ordinary() && item->Ordinary()->RenderHidden() ? item : nullptr);
        // Replaces the state's colour with the id in the red channel: style 51 gives 51 / 255 =
        // 0.2. Items that aren't ordinary ones show 0.
        if (mStyleIds)
            mContext.ExtraColorAndAlpha(
                {static_cast<float>(item->Ordinary() ? item->Ordinary()->StyleID() : 0) / 255, 0, 0, 1});
        mContext.ActiveItem(item);
        item->Draw(mContext);
    }
    Hide(nullptr); // others ask the context between two states
    mContext.ActiveItem(nullptr);
    mContext.ActiveNode(nullptr);
    mContext.ReceivesShadow(true);
    mContext.Bias(bias);
}

void ItemDrawer::End() {
    Hide(nullptr);
    if (mContext.ItemClippingPlanes())
        mContext.ItemClippingPlanes(nullptr);
}

} // namespace VYR::Graphics
