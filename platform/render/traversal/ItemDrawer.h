// Draws the items of traversal states: matrices, clipping planes, colour, bias and client states go into the context
// before each item. Draw thread; lives as long as a pass.
#pragma once

#include <vector>

#include "render/scene/TraversalState.h"

namespace VYR::Graphics {

class ItemDrawer {
public:
    explicit ItemDrawer(ADrawContext& context);
    ~ItemDrawer();
    ItemDrawer(const ItemDrawer&) = delete;
    ItemDrawer& operator=(const ItemDrawer&) = delete;

    /// All items, or only the one there.
    void Draw(TraversalState&, int only = -1);
    /// Puts matrix and planes of one item into the context; for drawing and for picking.
    void Place(const TraversalState&, Devices::IRenderItem&);
    /// What the state's node and the groups above it have in common for all items.
    void Begin(const TraversalState&);
    /// Leaves the context as it was found.
    void End();

private:
    APlaneSetBase* Joined(APlaneSetBase* first, APlaneSetBase* second);
    /// Draws what hides without being shown: the background, so that it also covers what came earlier. Where the
    /// background isn't known, nothing but depth.
    void Hide(const Devices::IRenderItem* item);
    AutoPtr<EffectInstance> MakeBackdrop(bool ordered) const;

    struct Pair {
        AutoPtr<APlaneSetBase> First, Second, Both;
    };
    ADrawContext& mContext;
    std::vector<Pair> mJoined;
    Matrix4<double> mMatrix;
    APlaneSetBase* mPlanes = nullptr;
    bool mHasMatrix = false, mHidden = false;
    bool mPaints = false; ///< what hides, with the background
    const bool mStyleIds; ///< each item shows its style id in place of its colour
    AutoPtr<ARefCounted> mOldBlend;
    AutoPtr<EffectInstance> mBackdrops[2]; ///< by whether the draw order gives the depth
};

} // namespace VYR::Graphics
