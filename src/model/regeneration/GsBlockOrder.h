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
    };
    /// False when it changes nothing. A host may tell each model of an exchange: one that hears of the latest, and has
    /// shown nothing since, isn't told to take it back. The stamp says what the model knows.
    bool apply(const Move& move, const ZxDbBlockTableRecord& block, uint64_t& known);

private:
    std::vector<ZxDbObjectId> m_entities;
    ZxDbObjectId m_newest;
    Move m_exchange{};
    uint64_t m_exchanged = 0; ///< stamp
};
