#pragma once

#include "drawables/primitives/GsMergedShapes.h"
#include "render/device/IRenderEffect.h"
#include "scene/state/GsTraitsStack.h"

#include <optional>
#include <unordered_map>
#include <vector>

/// How the lines, the areas or the bodies of a block's entities look. Many say the same about themselves, and what
/// comes of it is found once while the block is walked. Member of the block's turn in the walk, main thread.
class GsShapeLooks {
public:
    /// The kind of those that can't share a mesh with any other.
    static constexpr uint32_t kAlone = ~0u;
    struct Look {
        GsPtr<GsAttributeContainer> attributes;
        GsMergedShapes::Look look;
        GsAttributeState state; ///< in force for such entities
        bool isPlain = true;    ///< lines that look drawn by hand are made without what vertices carry
        VYR::Objects::AutoPtr<VYR::Devices::EffectInstance>
            effect;        ///< of faces and points that vertices colour; null: none can
        uint32_t kind = 0; ///< the same for all that differ in no more than one mesh can show
    };

    explicit GsShapeLooks(GsShapeKind shapes) : m_shapes(shapes) {}

    /// Null when nobody has asked yet, or the block says something else by now. The entity's turn has begun.
    const Look* find(const GsAttributeContainer* attributes, GsViewState& view);
    /// The attributes are in force.
    const Look& add(GsAttributeContainer* attributes, GsViewState& view);

private:
    using Looks = std::unordered_map<const GsAttributeContainer*, Look>;
    /// Of entities that the view dims, or of the others.
    Looks& looksIn(GsViewState& view);
    uint32_t kindOf(const Look& look);

    const GsShapeKind m_shapes;
    Looks m_looks, m_dimmedLooks;
    std::vector<const Look*> m_kinds;         ///< one of each
    std::optional<GsAttributeState> m_around; ///< of the block
};
