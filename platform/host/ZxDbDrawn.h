/// An object of any database class that describes and draws itself through functions. What has no function behaves as
/// the class does.
#pragma once
#include "host/ZxDbExtents.h"
#include "host/ZxGiDrawable.h"
#include <functional>
#include <optional>

// The overrides look at the public fields on each call, so a function can be set or replaced after
// the object was made; without one the call goes on to Base. The logical flags are the exception:
// the plain number is returned and Base isn't asked.
template <class Base>
class ZxDbDrawn : public Base {
public:
    using Base::Base;

    std::function<uint32_t(ZxGiDrawableTraits&)> onSetAttributes;
    std::function<bool(ZxGiWorldDraw&)> onWorldDraw; // true: complete
    std::function<void(ZxGiViewportDraw&)> onViewportDraw;
    uint32_t logicalFlags = 0;
    // Optional, so that 0 can be given as a type, too.
    std::optional<uint32_t> type;
    std::optional<ZxDbExtents> extents;

    // The function replaces the work of the class; one that still wants it calls
    // Base::setAttributes itself.
    uint32_t setAttributes(ZxGiDrawableTraits* traits) override {
        return onSetAttributes ? onSetAttributes(*traits) : Base::setAttributes(traits);
    }
    bool worldDraw(ZxGiWorldDraw* draw) override { return onWorldDraw ? onWorldDraw(*draw) : Base::worldDraw(draw); }
    void viewportDraw(ZxGiViewportDraw* draw) override {
        onViewportDraw ? onViewportDraw(*draw) : Base::viewportDraw(draw);
    }
    uint32_t viewportDrawLogicalFlags(ZxGiViewportDraw* draw) override { return logicalFlags; }
    uint32_t drawableType() const override { return type ? *type : Base::drawableType(); }
    bool bounds(ZxDbExtents& box) const override {
        if (!extents)
            return Base::bounds(box);
        box = *extents;
        return true;
    }
};
