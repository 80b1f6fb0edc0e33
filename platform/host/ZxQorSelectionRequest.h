/// What the host asks a pick for. It must outlive the pick, as must all it points to.
#pragma once
#include "host/Forward.h"

struct ZxQorSelectionRequest {
    /// Called for each hit; true stops. The cancel call may be null. Both on the picking thread, the main one.
    bool (*hit)(void* context, ZxQorSelectionData*, GsSelectionHit*) = nullptr;
    bool (*cancel)() = nullptr;
    void* context = nullptr;
    /// 0 rectangle, all inside; 1 rectangle, touching; 2 fence; 3 polygon, all inside; 4 polygon, touching.
    uint32_t mode = 0;
    /// Device pixels count from the view's upper left corner, as those of a mouse. Left, top, right, bottom.
    int32_t rect[4] = {0, 0, 0, 0};
    int32_t pointCount = 0;
    const int32_t* devicePoints = nullptr; // pairs, may be null; polygons end with their first point
    uint8_t flags[3] = {0, 0, 0};
    uint8_t worldPoints = 0;
    uint8_t worldFlag = 0;
    double twoPoints[6] = {0, 0, 0, 0, 0, 0}; // counts when worldPoints is set and no array is given
    const ZxGePoint3d* worldPointArray = nullptr;
    /// Restricts the pick to what lies in its last step; may be null. With singleHit an insert is one thing; the path
    /// of space, insert and block gives each thing in that block as one.
    const ZxArray<ZxGsDrawableLink>* path = nullptr;
    int32_t worldKind = 0; // 1: transient worlds, else the main ones
    /// 1: one hit for each thing, the nearest first, or one for each of its markers, as segments of polylines have
    /// them. In a rectangle of a few pixels around the cursor what shows in its middle comes before its neighbours, and
    /// lines before areas: the first one with flag 0 is what is clicked. 0: a hit for each piece that was drawn, in the
    /// order of drawing. Modes that want all inside mean the whole thing with 1, and with 0 all that was drawn with one
    /// marker.
    uint8_t singleHit = 0;
};
