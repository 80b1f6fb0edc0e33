#pragma once

#include "host/ZxDbObjectId.h"

#include <cstdint>
#include <vector>

class ZxDbBlockTableRecord;
class ZxGiDrawable;
class ZxGiWorldDraw;

/// The order in which the host has put the entities of a block by moving them, with the places of erased ones. The
/// block itself doesn't know of it. It is the drawing's: whichever model was told, all show it, also those that are
/// made later. Main thread.
class GsBlockOrder {
public:
    /// Null when nothing was moved.
    static GsBlockOrder* find(ZxDbObjectId block);
    static GsBlockOrder& of(ZxDbObjectId block);
    /// Draws the entities of a block in place of the block, where any were moved; false for all other drawables.
    static bool draw(ZxGiDrawable& drawable, ZxGiWorldDraw& draw);

    /// Of the block that the order belongs to. What is new there comes last.
    const std::vector<ZxDbObjectId>& entities(const ZxDbBlockTableRecord& block);
    /// Modes are those of GsContainer; without an anchor to the back or the front.
    struct Move {
        ZxDbObjectId entity, anchor;
        uint32_t mode;
        bool operator==(const Move&) const = default;
    };
    /// False when it changes nothing. A host may tell each model of what it moves, of each thing at once or of all in
    /// turn: what another model has been told since this one last heard or showed anything isn't done again. The stamps
    /// say what this model knows, and what all do.
    bool apply(const Move& move, const ZxDbBlockTableRecord& block, uint64_t& known, uint64_t knownToAll);

private:
    struct Told : Move {
        uint64_t stamp;
    };
    std::vector<ZxDbObjectId> m_entities;
    ZxDbObjectId m_newest;
    std::vector<Told> m_told; ///< what some models may still tell, the latest last
};
