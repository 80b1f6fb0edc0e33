#pragma once

#include "scene/GsDrawable.h"

#include <functional>
#include <map>
#include <memory>
#include <utility>

class GsNodeInstance;

/// A drawable that can be seen on its own: primitives, lights, backgrounds. It holds what the host handed over and has
/// an instance for every place in every view that draws it. Main thread.
class GsInstanceProducer : public GsDrawable {
public:
    ~GsInstanceProducer() override;

    void draw(GsViewState&) override {}
    void addTransformedBounds(GsBounds&, MatrixStack&) const override {}
    void addBounds(GsBounds&) const override {}
    uint32_t drawableType() const noexcept override { return GsDrawableType::InstanceProducer; }
    std::string className() const override { return "GsInstanceProducer"; }
    void accept(GsVisitor& visitor) override;
    void reset() override { resetInstances(); }

    /// The step of every producer's draw: finds or makes the instance for the view's place in the scene and has its
    /// render node built when something has changed. Without replaceStale the node is updated in its world.
    void findOrCreateInstance(GsViewState& view, bool replaceStale);
    /// The instance whose render node must be built, or null. The mask tells what changed since the last build.
    GsInstance* acquireInstance(GsViewState& view, bool keepStaleNode, uint32_t& staleMask);
    GsInstance* findInstance(const GsNodeInstance* owner) const;
    void insertInstance(GsInstance* instance);
    void eraseInstance(const GsInstance* instance);
    /// Each with the node instance that it belongs to, whichever group of its leaves it sits in: that one may change.
    using Instances = std::multimap<const GsNodeInstance*, GsInstance*, std::less<>,
                                    VYR::Objects::SmallAllocator<std::pair<const GsNodeInstance* const, GsInstance*>>>;
    const Instances& instances() const noexcept { return m_instances ? m_instances->all : kNone; }

    /// Faces and text; they share a choice of worlds.
    static bool isFaceOrTextKind(const GsInstanceProducer& producer);

protected:
    /// Lets go of every instance.
    void resetInstances();

private:
    static const Instances kNone;

    struct Known {
        Instances all;
        Instances::iterator latest = all.end(); ///< the next one mostly belongs beside it
    };
    std::unique_ptr<Known> m_instances; ///< most small primitives are drawn with others and never have any
};
