#pragma once

#include "scene/GsAttributeNodeCache.h"
#include "scene/GsNode.h"

#include <functional>

/// The scene node of a host object that entities refer to for their looks: a layer, linetype, material, visual style
/// and so on. Shared by all who refer to it. Drawn, it reads the host object when it is invalid and puts what it holds
/// into force in the view. Main thread.
class GsAttributeNode : public GsNode {
public:
    /// Of the nodes that entities don't name themselves.
    static constexpr uint32_t kOtherKind = 4;

    using GsNode::GsNode;

    void draw(GsViewState& view) override;
    void detach() override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::AttributeNode; }
    std::string className() const override { return "GsAttributeNode"; }
    virtual uint32_t attributeKind() const { return kOtherKind; }
    /// How often any of them has become invalid.
    static uint64_t invalidations() noexcept { return s_invalidations; }

protected:
    /// Puts what the node holds into force.
    virtual void applyToView(GsViewState&) {}
    /// Clears the valid flag; tells the views unless the node keeps its stamp.
    void markInvalid();

private:
    static inline uint64_t s_invalidations = 0;
};

/// Makes a node the drawable on whose behalf the view's attributes change, until the end of the scope.
class GsCurrentDrawableScope {
public:
    GsCurrentDrawableScope(GsViewState& view, GsDrawable& drawable);
    ~GsCurrentDrawableScope();
    GsCurrentDrawableScope(const GsCurrentDrawableScope&) = delete;

private:
    GsViewState& m_view;
    GsDrawable* m_former;
};

/// The host object of a node, open while the scope lasts.
class GsOpenObjectScope {
public:
    /// Through the model that the view is walking.
    GsOpenObjectScope(GsNode& node, GsViewState& view);
    ~GsOpenObjectScope();
    GsOpenObjectScope(const GsOpenObjectScope&) = delete;
    ZxGiDrawable* operator->() const { return m_object; }
    ZxGiDrawable* get() const { return m_object; }
    explicit operator bool() const { return m_object != nullptr; }

private:
    GsSceneModel* m_model;
    ZxGiDrawable* m_object = nullptr;
};

/// The node of a host object, or a new one from `make` (ZxGiDrawable& -> GsPtr<GsNode>), bound to the object and the
/// model; null when the object can't be opened.
GsPtr<GsNode> findOrCreateNodeFor(GsSceneModel* model, ZxDbObjectId id,
                                  const std::function<GsPtr<GsNode>(ZxGiDrawable&)>& make);
