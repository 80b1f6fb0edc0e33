#pragma once

#include "render/device/IRenderEffect.h"
#include "render/lines/StyleGraph.h"
#include "render/objects/AAttachable.h"
#include "render/objects/AutoPtr.h"

/// How the edges are drawn where a render node cuts through others: an attachment of the node. Written while the node
/// is built, read on the draw thread.
class GsIntersectEdgeProps final : public VYR::Objects::IDelete {
public:
    GsIntersectEdgeProps(VYR::Devices::EffectInstance* effect, VYR::Graphics::StyleGraph* style)
        : effect(effect), style(style) {}

    /// Adds the attachment or exchanges what it holds. Both may be null.
    static void attach(VYR::Objects::AAttachable& item, VYR::Devices::EffectInstance* effect,
                       VYR::Graphics::StyleGraph* style);
    static GsIntersectEdgeProps* of(const VYR::Objects::AAttachable& item);

    VYR::Objects::AutoPtr<VYR::Devices::EffectInstance> effect;
    VYR::Objects::AutoPtr<VYR::Graphics::StyleGraph> style;
};
