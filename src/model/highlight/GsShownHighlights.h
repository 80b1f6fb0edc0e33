#pragma once

#include "scene/GsInstanceFollower.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsViewModelEntry.h"

#include <memory>
#include <unordered_map>
#include <vector>

class GsHighlightStep;
class GsShownHighlights;

/// A highlighted place as one view shows it: the leaves there, drawn a second time in each look that the place has.
class GsHighlightCopy final : public GsInstanceFollower {
public:
    GsHighlightCopy(GsShownHighlights& owner, GsHighlightStep& step, GsViewModelEntry& entry);
    ~GsHighlightCopy() override;

    /// False while the view doesn't show the place.
    bool refresh(GsViewState& view);

private:
    friend class GsShownHighlights;

    void contentChanged() override;
    void applyAttributes(GsViewState& view) const;

    GsShownHighlights& m_owner;
    GsHighlightStep& m_step;
    GsNodeInstance m_leaves;
    size_t m_place = 0; ///< among the outdated ones, from 1
};

/// Everything that a tree highlights in one view. Work is done for what has changed only. Owned by the tree's entry in
/// the view; main thread.
class GsShownHighlights final : public GsViewModelEntry::Companion {
public:
    explicit GsShownHighlights(GsViewModelEntry& entry) : m_entry(entry) {}
    ~GsShownHighlights() override;

    void change(GsHighlightStep& step);
    void remove(const GsHighlightStep& step);
    void refresh(GsViewState& view);
    bool isOutdated(bool sceneIsDrawn) const override { return m_changed || (sceneIsDrawn && !m_outdated.empty()); }

private:
    friend class GsHighlightCopy;

    void outdate(GsHighlightCopy& copy);

    GsViewModelEntry& m_entry;
    std::unordered_map<const GsHighlightStep*, std::unique_ptr<GsHighlightCopy>> m_copies;
    std::vector<GsHighlightCopy*> m_outdated; ///< also those that wait for their place to come up
    bool m_changed = false;                   ///< there are others than waiting ones
    uint64_t m_colorStamp = 0;                ///< of the view's colours that the looks were made with
};
