// The order of what a click has found: what is seen on top comes first. Internal to the selection stage.
#pragma once

#include <functional>
#include <vector>

#include "render/scene/ARegion.h"
#include "render/scene/SelectionContext.h"

namespace VYR::Graphics {

class HitOrder {
public:
    using LayerOf = std::function<int(const ARenderNode&)>;
    HitOrder(const ARegion& region, const SelectionContext& selection, const LayerOf& layerOf)
        : mRegion(region), mSelection(selection), mLayerOf(layerOf) {}

    /// `seen` tells for each hit where it is seen: x, y and depth.
    void Sort(IIntersectionList& hits, const std::vector<double3>& seen);

private:
    struct Place {
        int Layer;
        double Depth; ///< of all that lies in one plane: that of the nearest
        int Plane;
        bool IsBelow; ///< false: a line on several planes, before all that lie there
        bool IsBody;
        bool IsBeside; ///< a face, or what can't be seen within reach
        double Order;
        std::uint32_t Item; ///< of a mesh that holds several
        double3 Seen;       ///< x, y and depth
        double3 Before;     ///< the same; of a flat line that of its plane a pixel before the line's middle
        AutoPtr<IIntersection> Hit;
    };

    void PutEdgesToTheirFaces(IIntersectionList& hits) const;
    Place PlaceOf(IIntersection& hit, double3 seen) const;
    bool LiesOn(const Place& place, const Place& face) const;
    void ShareDepthsOfPlanes();
    void PutLinesBeforeTheirFaces();
    void PutClickedBeforeNeighbours();
    void PutThingsAroundBodies();
    void PutClickedFirst();

    const ARegion& mRegion;
    const SelectionContext& mSelection;
    const LayerOf& mLayerOf;
    std::vector<Place> mPlaces;
};

} // namespace VYR::Graphics
