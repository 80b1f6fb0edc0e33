#pragma once

#include "drawables/attributes/GsAttributes.h"

#include <memory>
#include <vector>

class GsSectioning;
class ZxGeEntity3d;

/// Geometry that content is cut at: owned copies. Part of a view's state; the draw thread gets copies of its own.
class GsClipSet {
public:
    GsClipSet();
    GsClipSet(const GsClipSet& other);
    GsClipSet(GsClipSet&& other) noexcept;
    GsClipSet& operator=(GsClipSet other) noexcept;
    ~GsClipSet();

    bool enabled = false;
    /// Tells sets that cut differently apart, also when the same boundary has moved; 0 for one that cuts nothing.
    uint64_t signature = 0;
    std::vector<std::unique_ptr<ZxGeEntity3d>> entities;

    /// Enabled and without geometry.
    void clear();
};

/// Cuts what follows at a clip boundary, until the matching pop.
class GsPushClip final : public GsAttribute {
public:
    explicit GsPushClip(std::unique_ptr<GsSectioning> sectioning);
    ~GsPushClip() override;

    void draw(GsView& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::PushClip; }
    void accept(GsVisitor& visitor) override { visitor.visitPushClip(*this); }
    const GsSectioning& sectioning() const noexcept { return *m_sectioning; }

private:
    std::unique_ptr<GsSectioning> m_sectioning;
};

class GsPopClip final : public GsAttribute {
public:
    void draw(GsView& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::PopClip; }
    void accept(GsVisitor& visitor) override { visitor.visitPopClip(*this); }
};
