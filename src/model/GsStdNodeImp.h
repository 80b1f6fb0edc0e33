#pragma once

#include "common/GsPtr.h"
#include "drawables/containers/GsAttributeContainer.h"
#include "drawables/primitives/GsMergedLines.h"
#include "model/regeneration/GsRegenPacket.h"
#include "model/regeneration/GsViewportDrawContainer.h"
#include "scene/GsNodeImp.h"

#include <cstdint>
#include <vector>

class GsStdNodeImp : public GsNodeImp {
public:
    using GsNodeImp::GsNodeImp;

    std::vector<GsPtr<GsRegenPacket>> packets; // waited for, oldest first
};

class GsStdGenericNodeImp : public GsStdNodeImp {
public:
    using GsStdNodeImp::GsStdNodeImp;

    GsPtr<GsAttributeContainer> worldResults;
    GsPtr<GsDrawable> children; // a container, or one drawable when flagged so
    GsPtr<GsViewportDrawContainer> viewportResults;
    GsPtr<GsMergedLines> mergedLines; // the children are drawn with those of other entities
    uint32_t attributeFlags = 0;      // what the entity's setAttributes answered last
};
