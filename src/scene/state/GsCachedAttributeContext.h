#pragma once

#include "older/KV_Matrix.h"
#include "scene/state/GsAttributeBundle.h"

class GsSceneModel;
class GsViewState;

/// The attribute state at one point of a view's walk, to tell later on whether lines would look the same. What it
/// points to is not held: it serves within the walk. Main thread.
class GsCachedAttributeContext {
public:
    explicit GsCachedAttributeContext(GsViewState& view);

    /// Whether the state in force now gives lines the look of then.
    bool isInForce(GsViewState& view) const;

private:
    GsAttributeBundle m_bundle;
    const GsNode* m_linetype;
    bool m_linetypeGeneration;
    bool m_closedLoop;
    bool m_isHeldById;
    const GsSceneModel* m_model;
    KV_Matrix m_transform;
};
