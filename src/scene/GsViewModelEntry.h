#pragma once

#include "scene/GsExpansion.h"
#include "scene/GsNodeInstance.h"

/// Root of the node instances of one drawable that a view shows, linked with its neighbours in drawing order. Owned by
/// the view; one without a model serves immediate drawing. Main thread.
class GsViewModelEntry {
public:
    GsViewModelEntry(GsViewState* view, GsSceneModel* model, GsNode* node, GsViewModelEntry* prevEntry,
                     GsViewModelEntry* nextEntry);
    ~GsViewModelEntry();
    GsViewModelEntry(const GsViewModelEntry&) = delete;

    GsViewState* view() const noexcept { return m_view; }
    GsSceneModel* model() const noexcept { return m_model; }
    /// The node registered for the drawable that the view shows.
    GsNode* node() const noexcept { return m_node; }
    GsViewModelEntry* prevEntry() const noexcept { return m_prevEntry; }
    GsViewModelEntry* nextEntry() const noexcept { return m_nextEntry; }
    GsNodeInstance* root() const noexcept { return m_root.get(); }

    /// What the entry's node keeps for this view.
    struct Companion {
        virtual ~Companion() = default;
        /// Whether the node has to draw although nothing of its model has changed. It may wait for something that the
        /// scene has to draw first.
        virtual bool isOutdated(bool sceneIsDrawn) const = 0;
    };
    std::unique_ptr<Companion> companion;

    GsExpansion expansion; ///< of the entity that a walk is in
    /// Large entities have taken all that there is for them together: nothing new appears inside them.
    bool isFull() const noexcept { return m_expanded >= 4 * GsExpansion::kMost; }

private:
    friend class GsNodeInstance;

    GsViewState* m_view;
    GsSceneModel* m_model;
    GsNode* m_node;
    GsViewModelEntry* m_prevEntry;
    GsViewModelEntry* m_nextEntry;
    size_t m_expanded = 0; ///< all places, each counted as a walk does
    std::unique_ptr<GsNodeInstance> m_root;
};
