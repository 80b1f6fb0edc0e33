#pragma once

#include "common/GsPtr.h"
#include "model/GsFormerEntity.h"
#include "model/GsShapeLooks.h"
#include "scene/GsEntityClass.h"

#include <optional>
#include <vector>

class GsStdGenericNode;
class GsViewState;

/// Drawings hold many small entities that are just a line, and a render node for each costs more than the line. While a
/// block is walked for the first time this gathers those that follow one another and look alike but for their colours;
/// the first of them then draws all as merged lines. Member of the block's turn in the walk, main thread.
class GsNodeConsolidation {
public:
    /// Takes an entity whose lines are recorded and not drawn yet. False: it has to draw them itself. Fit
    /// lines have been through canConsolidate and canMergeLines.
    bool add(GsStdGenericNode& node, GsViewState& view, bool areFit);
    /// An entity of the block has had its turn.
    void drew(GsStdGenericNode& node, GsViewState& view);
    /// Draws what was gathered.
    void finish(GsViewState& view) {
        if (!m_entities.empty())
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
    void drawGathered(GsViewState& view);
    /// Of an entity that is being drawn.
    uint32_t kindOf(const GsStdGenericNode& node, GsViewState& view);

    std::optional<GsEntityClass::Recent> m_entityClasses; ///< none while nothing has been drawn in the node
    GsShapeLooks m_looks[3] = {GsShapeLooks(GsShapeKind::kLines), GsShapeLooks(GsShapeKind::kAreas),
                               GsShapeLooks(GsShapeKind::kBodies)};
    std::vector<GsPtr<GsStdGenericNode>> m_entities;
    std::vector<GsBounds> m_bodies; ///< the boxes around those gathered
    size_t m_points = 0;
    uint32_t m_kind = 0;      ///< of the lines gathered
    bool m_isDrawing = false; ///< them
};

/// Whether the node has entities and nothing else. The node may be null.
bool isBlock(const GsNode* node);
/// Whether lines of the entity that is being drawn can be gathered at all.
bool canConsolidate(const GsStdGenericNode& node, GsViewState& view);
