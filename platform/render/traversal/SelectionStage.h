// The walk with picking agents. Several may run at once, each on its own thread.
#pragma once

#include <functional>
#include <memory>

#include "render/traversal/BaseStage.h"

namespace VYR::Devices {
class FlatAreas;
}

namespace VYR::Graphics {

class SelectionStage : public BaseStage {
    VYR_INTERFACE(SelectionStage, BaseStage, L"SelectionStage")
    using IntersectionCreator = IIntersection* (*)(ARenderNode*);

    explicit SelectionStage(AVirtualDevice*, bool enabled = true);
    ~SelectionStage() override;
    void Initialize(bool enabled);

    /// First step of Run: reads the parameters; false ends the run.
    virtual bool InterpretParameters();
    void Creator(IntersectionCreator creator) { mCreator = creator; }
    static IIntersection* DefaultCreator(ARenderNode*);
    bool MultiThreaded() const { return mMultiThreaded; }
    void MultiThreaded(bool on) { mMultiThreaded = on; }
    /// True: what is seen on top comes first.
    bool Ordered() const { return mOrdered; }
    void Ordered(bool on) { mOrdered = on; }
    /// Nodes of a higher layer are seen above all others, whatever their depth. None: all are in one.
    void Layers(std::function<int(const ARenderNode&)> layerOf) { mLayerOf = std::move(layerOf); }
    /// Straight lines are seen in the planes of those that they lie on.
    void Areas(std::vector<std::shared_ptr<Devices::FlatAreas>> areas) { mAreas = std::move(areas); }
    int Run(double time, void* data) override;

protected:
    ARegion* mRegion = nullptr;
    SelectionContext* mSelection = nullptr;
    IIntersectionList* mHits = nullptr;
    IntersectionCreator mCreator = nullptr;

private:
    std::function<int(const ARenderNode&)> mLayerOf;
    std::vector<std::shared_ptr<Devices::FlatAreas>> mAreas;
    bool mEnabled = true, mMultiThreaded = false, mOrdered = false;
};

} // namespace VYR::Graphics
