#pragma once

/// Work that a model leaves for a view's next draw. Posted from any thread, run on the main thread; must not post to
/// the same view while it runs.
class GsViewAction {
public:
    virtual ~GsViewAction() = default;
    virtual void process() = 0;
    /// Whether the action concerns the object, which is about to go.
    virtual bool matches(const void* object) const { return false; }
};
