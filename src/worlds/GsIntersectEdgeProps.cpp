/*
 * Keeps the effect and style of intersection edges as an attachment of an item, found by a fixed
 * name.
 */
#include "worlds/GsIntersectEdgeProps.h"

#include "common/GsNames.h"

GsIntersectEdgeProps* GsIntersectEdgeProps::of(const VYR::Objects::AAttachable& item) {
    return static_cast<GsIntersectEdgeProps*>(item.DeleteAttachment(GsName::IntersectionEdgeProperties));
}

void GsIntersectEdgeProps::attach(VYR::Objects::AAttachable& item, VYR::Devices::EffectInstance* effect,
                                  VYR::Graphics::StyleGraph* style) {
    // What is attached already is changed in place, so pointers got from of() stay valid.
    if (GsIntersectEdgeProps* props = of(item)) {
        props->effect = effect;
        props->style = style;
        return;
    }
    item.AddDeleteAttachment(GsName::IntersectionEdgeProperties, std::make_unique<GsIntersectEdgeProps>(effect, style));
}
