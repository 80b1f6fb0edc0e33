#pragma once

#include "common/GsBounds.h"
#include "common/GsPtr.h"
#include "common/GsSmallMemory.h"
#include "scene/GsDrawableType.h"

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

class GsViewState;
class GsVisitor;
class MatrixStack;
class GsInstance;
struct GsTraversalRequest;

/// Root of everything that a host entity leaves behind when it draws: primitives, containers, attribute drawables,
/// instance producers, regeneration proxies and the drawable part of scene nodes. Counted (GsPtr); references may be
/// taken and dropped on any thread, everything else belongs to the main thread unless a class says otherwise.
class GsDrawable : public GsSmallObject {
public:
    GsDrawable(const GsDrawable&) noexcept : GsSmallObject() {}
    GsDrawable& operator=(const GsDrawable&) noexcept { return *this; }
    virtual ~GsDrawable() = default;

    /// Applies the drawable to the view's draw walk: attributes change the walk's attribute state, primitives find or
    /// create their instance, nodes replay or regenerate. Containers do nothing here.
    virtual void draw(GsViewState& view) = 0;
    /// Widens the box by the own bounds under the top of the stack; transform attributes push or pop the stack instead.
    virtual void addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const = 0;
    virtual void addBounds(GsBounds& bounds) const = 0;
    virtual GsBounds bounds() const { return {}; }
    virtual void addRef() noexcept { m_count.fetch_add(1); }
    /// A reference to a new object, which no other thread can count yet: an interlocked step takes longer than all the
    /// rest.
    void addEarlyRef() noexcept {
        m_count.store(m_count.load(std::memory_order_relaxed) + 1, std::memory_order_relaxed);
    }
    /// The last holder's release destroys the object, or puts it back into its pool.
    virtual void release() noexcept;
    /// A step of the scene traversal that other modules can ask for.
    virtual void traverse(GsTraversalRequest& request, uint8_t flags) {}
    virtual uint32_t drawableType() const noexcept = 0;
    virtual std::string className() const = 0;
    /// Calls the visitor's visit of the own class.
    virtual void accept(GsVisitor& visitor) = 0;
    /// Makes or refreshes the render node of one of the own per-view instances. The mask names the groups of attributes
    /// that have changed since it was last built; it is 0 for a new one.
    virtual void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) {}
    /// Drops what the drawable holds, so that it can be used again or destroyed.
    virtual void reset() {}
    /// Value equality: lets a repeated attribute be dropped.
    virtual bool isEqual(const GsDrawable* other) const { return this == other; }

    bool isKindOf(uint32_t family) const noexcept { return GsDrawableType::isKindOf(drawableType(), family); }
    uint32_t refCount() const noexcept { return m_count.load(); }

protected:
    explicit GsDrawable(uint32_t count = 0) noexcept : m_count(count) {}

    /// Drops a reference and answers whether it was the last.
    bool dropReference() noexcept { return m_count.fetch_sub(1) == 1; }

private:
    std::atomic<uint32_t> m_count{0};
};

/// Drawables in drawing order; an entry may be null where one was taken out.
using GsDrawableList = std::vector<GsPtr<GsDrawable>>;
/// The host's markers of parts of an entity, as they are asked for by selection and highlighting.
using GsMarkerList = std::vector<int64_t>;

/// The first drawable that matches the code (see GsDrawableType::matches), or null.
GsDrawable* findDrawableOfType(const GsDrawableList& drawables, uint32_t code);
/// Appends every drawable that matches the code.
void collectDrawablesOfType(const GsDrawableList& drawables, uint32_t code, GsDrawableList& found);
