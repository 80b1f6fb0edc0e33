#pragma once

#include "host/ZxDbDatabase.h"

/// The sample drawing: a small flat in plan, in metres, and a few solids beside it.
class Drawing {
public:
    /// Everything is moved by this offset, to show that the place of a drawing doesn't matter.
    explicit Drawing(const ZxGeVector3d& offset);

    ZxDbDatabase plan;
    ZxDbDatabase solids;
    ZxDbObjectId dimensions; ///< layer of the plan
    ZxDbObjectId background; ///< gradient behind the solids

private:
    void drawPlan();
    void drawSolids();

    ZxGeVector3d m_offset;
};
