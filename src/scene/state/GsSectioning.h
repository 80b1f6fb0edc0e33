#pragma once

#include "common/GsBounds.h"
#include "host/ZxArray.h"
#include "host/ZxDbObjectId.h"
#include "host/ZxGePlane.h"
#include "host/ZxGePoint3d.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

/// What is cut away and how the cut is shown: the boundary of a clip, or the section of a model. Plain value.
class GsSectioning {
public:
    struct SectionEntry {
        ZxDbObjectId visualStyleId;
        uint32_t kind;
    };
    struct Plane {
        ZxGePlane plane;
        bool enabled = false;
    };

    uint8_t clipSwitch = 0; ///< the system's switch when the boundary was recorded
    ZxArray<ZxGePoint3d> points;
    GsBounds extents;
    std::vector<SectionEntry> sections;
    Plane front;
    Plane back;

    ZxDbObjectId sectionEntryId(uint32_t kind) const {
        for (const SectionEntry& entry : sections)
            if (entry.kind == kind)
                return entry.visualStyleId;
        return {};
    }
    void setSectionEntryId(uint32_t kind, ZxDbObjectId id) {
        const auto entry = std::ranges::find(sections, kind, &SectionEntry::kind);
        if (entry != sections.end())
            entry->visualStyleId = id;
        else
            sections.push_back({id, kind});
    }
};
