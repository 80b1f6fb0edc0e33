#pragma once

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

private:
    GsViewState* m_view;
    GsSceneModel* m_model;
    GsNode* m_node;
    GsViewModelEntry* m_prevEntry;
    GsViewModelEntry* m_nextEntry;
    std::unique_ptr<GsNodeInstance> m_root;
};
