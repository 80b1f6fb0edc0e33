#pragma once

#include "host/ZxGsDevice.h"
#include "host/ZxGsModel.h"
#include "host/ZxGsView.h"
#include "host/ZxQorIntModel.h"
#include "kernel/GsKernelFixture.h"
#include "sameness/Comparison.h"
#include "support/Pictures.h"
#include "windows/Window.h"

#include <array>
#include <memory>

/// A window with two views of a drawing: a flat one on the left, a rendered one beside it.
class Shown {
public:
    static constexpr int kScale = 2; // pixels of a unit

    /// With the model of a neighbour it is another window of that, of other colours.
    Shown(GsKernelFixture& kernel, Drawing& drawing, bool listens, const Shown* neighbour = nullptr);
    ~Shown();
    Shown(const Shown&) = delete;

    /// Once all threads have done their work.
    Picture frame();
    /// What a click into a cell names: paths, markers and kinds.
    std::string picks(int view, int item, int place);
    /// Lights up every entity by its path; a marker picks the parts of it.
    void highlight(int64_t marker);
    void stopHighlights();
    void look(int view, double x, double y, double size) const;
    /// Both views show all of the drawing.
    void lookAgain() const;

    int width, height; // of one view
    GsKernelFixture& kernel;
    Drawing& drawing;
    windows::Window window;
    ZxGsDevice* const device;
    ZxGsModel* const model;
    std::array<ZxGsView*, 2> views;
    ZxGeVector3d eye{0, 0, 100}; // from what it looks at
    ZxGsView::Projection projection = ZxGsView::kParallel;

private:
    const bool m_ownsModel;
    ZxQorIntModel* m_highlights;
    std::array<ZxGiDrawable*, 2> m_roots;
    int m_invalidations = 0;
};

/// Where a session plays.
class Stage {
public:
    explicit Stage(const Session& session);
    ~Stage();

    /// Also for views that are made later.
    void onViews(std::function<void(Shown&)> change);
    /// New views of what the drawing is now.
    std::unique_ptr<Shown> makeNew();
    std::unique_ptr<Shown> makeNeighbour(const Shown& of);
    /// Everything that was there before is up to date.
    void update();

    GsKernelFixture kernel;
    Drawing drawing;
    const Drawing::State first = drawing.state();
    Drawing::State undone = first; ///< what there was before the last undo
    Shown old;
    std::unique_ptr<Shown> neighbour; ///< of the old one, once there is one

private:
    std::vector<std::function<void(Shown&)>> m_changes;
};
