#pragma once

#include "common/GsPtr.h"
#include "model/GsFormerEntity.h"
#include "model/GsShapeLooks.h"
#include "model/GsShapeOrder.h"
#include "scene/GsEntityClass.h"

#include <optional>
#include <vector>

class GsStdGenericNode;
class GsViewState;

/// Drawings hold many small entities that are just a line, an area or a box, and a render node for each costs more than
/// what it shows. While a block is walked for the first time this gathers those that follow one another and look alike
/// but for what one mesh can show; the first of each kind then draws all of them. Member of the block's turn in the
/// walk, main thread.
class GsNodeConsolidation {
public:
    /// Takes an entity whose lines are recorded and not drawn yet. False: it has to draw them itself. Fit
    /// lines have been through canConsolidate and canMergeShape.
    bool add(GsStdGenericNode& node, GsViewState& view, bool areFit);
    /// An entity of the block has had its turn.
    void drew(GsStdGenericNode& node, GsViewState& view);
    /// Draws what was gathered.
    void finish(GsViewState& view) {
        if (m_last)
            drawGathered(view);
    }
    /// Of an entity in the block.
    GsEntityClass classOf(const ZxGiDrawable& drawable) {
        if (!m_entityClasses)
            m_entityClasses.emplace();
        return GsEntityClass::of(drawable, *m_entityClasses);
    }

    GsFormerEntities formerEntities;
    GsShapeLooks& looksFor(const GsGeometry& geometry) { return m_looks[size_t(shapeKindOf(geometry))]; }

private:
    /// Entities with one kind of shapes.
    struct Run {
        std::vector<GsPtr<GsStdGenericNode>> entities;
        std::vector<uint32_t> places; ///< among all that are gathered
        size_t points = 0;
        double shapePoints = 0; ///< that the linetype of the last one has for each unit of its lines
        uint32_t kind = 0;
        bool isWide = false; ///< lines that reach beyond their boxes are among them
    };
    void drawGathered(GsViewState& view);
    /// Of an entity that is being drawn.
    const GsShapeLooks::Look& lookOf(const GsStdGenericNode& node, GsViewState& view);

    std::optional<GsEntityClass::Recent> m_entityClasses; ///< none while nothing has been drawn in the node
    GsShapeLooks m_looks[kShapeKinds] = {GsShapeLooks(GsShapeKind::kLines), GsShapeLooks(GsShapeKind::kAreas),
                                         GsShapeLooks(GsShapeKind::kBodies), GsShapeLooks(GsShapeKind::kPoints)};
    Run m_runs[kShapeKinds];
    GsShapeOrder m_order; ///< of what is in the runs
    Run* m_lastRun = nullptr;
    uint32_t m_count = 0;                     ///< of entities gathered
    const GsStdGenericNode* m_last = nullptr; ///< of them; null: there are none
    bool m_isDrawing = false;                 ///< them
};

/// Whether the node has entities and nothing else. The node may be null.
bool isBlock(const GsNode* node);
/// Whether lines of the entity that is being drawn can be gathered at all.
bool canConsolidate(const GsStdGenericNode& node, GsViewState& view);
