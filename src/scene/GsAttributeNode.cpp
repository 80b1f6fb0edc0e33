/*
 * Ties host objects to the scene nodes that stand for them, and puts a node's attributes into
 * force when it is drawn. A draw names the node as the view's current drawable, regenerates it if
 * it is invalid and then applies what it holds; when regeneration fails, nothing is applied. Host
 * objects are reached through a model that can open drawables, and each one opened is closed
 * again.
 */
#include "scene/GsAttributeNode.h"

#include "common/GsHostQueries.h"
#include "host/ZxGiDrawable.h"
#include "scene/GsNodeRegistry.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <utility>

GsCurrentDrawableScope::GsCurrentDrawableScope(GsViewState& view, GsDrawable& drawable) : m_view(view) {
    TraitsStateRecord& state = view.traits().top();
    m_former = std::exchange(state.currentDrawable, &drawable);
    state.currentDrawableMode = 2;
}

// Restores into whatever record is on top now, so pushes on the traits stack within the scope must
// be popped before it ends.
GsCurrentDrawableScope::~GsCurrentDrawableScope() {
    TraitsStateRecord& state = m_view.traits().top();
    state.currentDrawable = m_former;
    state.currentDrawableMode = 2;
}

GsOpenObjectScope::GsOpenObjectScope(GsNode& node, GsViewState& view) : m_model(view.walk().model) {
    if (m_model && m_model->canOpenDrawables())
        m_object = m_model->openObject(node.objectId(), 0);
}

GsOpenObjectScope::~GsOpenObjectScope() {
    if (m_object)
        m_model->closeObject(m_object);
}

GsPtr<GsNode> findOrCreateNodeFor(GsSceneModel* model, ZxDbObjectId id,
                                  const std::function<GsPtr<GsNode>(ZxGiDrawable&)>& make) {
    ZxGiDrawable* object = model && model->canOpenDrawables() && !id.isNull() ? model->openObject(id, 0) : nullptr;
    if (!object)
        return nullptr;
    // Lights are entities, too.
    const bool isMisplaced = isContent(object) && object->drawableType() == kGeometry;
    // A geometry entity gets no node here, neither found nor made, so the answer for it is null.
    GsPtr<GsNode> node(isMisplaced ? nullptr : findNodeForDrawable(object));
    if (!node && !isMisplaced && (node = make(*object)))
        attachNodeToDrawable(node.get(), object);
    if (node) {
        node->addModel(model);
        model->addNodeToCache(*node);
    }
    model->closeObject(object);
    return node;
}

void GsAttributeNode::draw(GsViewState& view) {
    // The node may be replaced by what it refers to while it is being read.
    const GsPtr<GsNode> alive(this);
    const GsCurrentDrawableScope scope(view, *this);
    if (isValid() || regenerate(view))
        applyToView(view);
}

// The cache holds a counted reference: unless forgotten there, a detached node would stay alive
// and still be found by its id.
void GsAttributeNode::detach() {
    GsNode::detach();
    invalidateSelf(0);
    if (GsAttributeNodeCache* cache = lastAttributeNodeCache.get())
        cache->forget(this);
}

void GsAttributeNode::markInvalid() {
    ++s_invalidations;
    if (!hasFlag2(GsNodeFlag2::kKeepStamp))
        touch();
    clearValid();
}
