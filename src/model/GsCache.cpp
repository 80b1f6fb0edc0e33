#include "model/GsCache.h"

#include "model/GsStdGenericNode.h"

#include <utility>

GsCache::~GsCache() {
    for (GsNode* node : std::exchange(m_nodes, {}))
        if (node) {
            if (!m_sharedPlaces.contains(node))
                node->m_cachePlace = GsNode::kNotCached;
            node->release();
        }
}

uint32_t GsCache::placeOf(const GsNode& node) const {
    if (node.m_cachePlace < m_nodes.size() && m_nodes[node.m_cachePlace] == &node)
        return node.m_cachePlace;
    if (m_sharedPlaces.empty())
        return GsNode::kNotCached;
    const auto found = m_sharedPlaces.find(&node);
    return found == m_sharedPlaces.end() ? GsNode::kNotCached : found->second;
}

void GsCache::setPlace(GsNode& node, uint32_t place) {
    if (const auto shared = m_sharedPlaces.find(&node); shared != m_sharedPlaces.end())
        shared->second = place;
    else
        node.m_cachePlace = place;
}

bool GsCache::add(GsNode& node) {
    if (contains(node))
        return false;
    const auto place = uint32_t(m_nodes.size());
    if (node.m_cachePlace == GsNode::kNotCached)
        node.m_cachePlace = place;
    else
        m_sharedPlaces[&node] = place;
    m_nodes.push_back(&node);
    ++m_count;
    node.addRef();
    return true;
}

bool GsCache::remove(GsNode& node) {
    const uint32_t place = placeOf(node);
    if (place == GsNode::kNotCached)
        return false;
    if (m_sharedPlaces.erase(&node) == 0)
        node.m_cachePlace = GsNode::kNotCached;
    m_nodes[place] = nullptr;
    --m_count;
    if (m_nodes.size() > 2 * m_count + 16)
        closeGaps();
    node.release();
    return true;
}

void GsCache::closeGaps() {
    std::erase(m_nodes, nullptr);
    for (size_t place = 0; place < m_nodes.size(); ++place)
        setPlace(*m_nodes[place], uint32_t(place));
}

uint64_t GsCache::invalidate(ZxGsModel::InvalidationHint hint, void* argument, uint32_t skippedFlags, bool flag) {
    uint64_t changed = 0;
    forEach([&](GsNode* node) {
        if (!node->hasFlag(skippedFlags) && node->invalidateForModelHint(hint, argument, flag))
            ++changed;
    });
    return changed;
}

void GsCache::invalidate(GsNode::InvalidationHint hint, void* argument, GsModel* model) {
    if (hint == GsNode::kHintViewChanged && !GsStdGenericNode::doSomeFollowViews())
        return; // with many nodes, asking them all takes longer than an empty frame
    forEach([&](GsNode* node) {
        if (node->isKindOf(GsDrawableType::StdGenericNode))
            static_cast<GsStdGenericNode*>(node)->invalidateForViewHint(hint, argument, model);
        else
            node->invalidateForNodeHint(hint, argument);
    });
}

void GsCache::dropResultsFor(const GsViewState& view) {
    forEach([&](GsNode* node) {
        if (node->isKindOf(GsDrawableType::StdGenericNode))
            static_cast<GsStdGenericNode*>(node)->dropResultsFor(view);
    });
}

int32_t GsCache::invalidateReferents(const GsDrawable& drawable) {
    int32_t count = 0;
    forEach([&](GsNode* node) {
        if (node->referencesDrawable(drawable)) {
            node->invalidateSelf(0);
            ++count;
        }
    });
    return count;
}

void GsCache::getNodeRefs(std::vector<GsNode*>& nodes) {
    nodes.clear();
    nodes.reserve(size_t(count()));
    forEach([&](GsNode* node) { nodes.push_back(node); });
}

GsBounds GsCache::bounds() {
    GsBounds bounds;
    forEach([&](GsNode* node) { node->addBounds(bounds); });
    return bounds;
}
