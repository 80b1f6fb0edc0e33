#pragma once

#include "common/GsPtr.h"
#include "scene/GsDrawable.h"
#include "scene/GsNodeImp.h"

#include <cstdint>
#include <vector>

class GsAttributeContainer;
class GsMergedShapes;
class GsRegenPacket;
class GsViewportDrawContainer;

class GsStdNodeImp : public GsNodeImp {
public:
    GsStdNodeImp(uint64_t word, uint32_t flags);
    ~GsStdNodeImp() override;

    std::vector<GsPtr<GsRegenPacket>> packets; // waited for, oldest first
};

class GsStdGenericNodeImp final : public GsStdNodeImp {
public:
    GsStdGenericNodeImp(uint64_t word, uint32_t flags);
    ~GsStdGenericNodeImp() override;

    GsPtr<GsAttributeContainer> worldResults;
    GsPtr<GsDrawable> children; // a container, or one drawable when flagged so
    GsPtr<GsViewportDrawContainer> viewportResults;
    GsPtr<GsMergedShapes> mergedShapes; // the children are drawn with those of other entities
    uint32_t attributeFlags = 0;        // what the entity's setAttributes answered last
    // What it said about picks there, which no attribute records.
    bool selectionGeom = false;
    int64_t selectionMarker = 0;
};
