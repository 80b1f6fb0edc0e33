#pragma once

#include "scene/GsDrawable.h"

#include <functional>
#include <memory>
#include <set>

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
    /// Orders instances by the address of the node instance that they belong to, whichever group of its leaves they sit
    /// in: that one may change.
    struct ByOwner {
        using is_transparent = void;
        static const GsNodeInstance* ownerOf(const GsInstance* instance);
        static const GsNodeInstance* ownerOf(const GsNodeInstance* owner) { return owner; }
        template <typename A, typename B>
        bool operator()(const A* a, const B* b) const {
            return std::less<const GsNodeInstance*>()(ownerOf(a), ownerOf(b));
        }
    };
    using Instances = std::multiset<GsInstance*, ByOwner>;
    const Instances& instances() const noexcept { return m_instances ? *m_instances : kNone; }

    /// Faces and text; they share a choice of worlds.
    static bool isFaceOrTextKind(const GsInstanceProducer& producer);

protected:
    /// Lets go of every instance.
    void resetInstances();

private:
    static const Instances kNone;

    std::unique_ptr<Instances> m_instances; ///< most small primitives are drawn with others and never have any
};
