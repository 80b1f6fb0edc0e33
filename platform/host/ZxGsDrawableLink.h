/// One step of an entity path, root first. Objects of a drawing have an id, others a drawable. Owns nothing.
#pragma once
#include "host/Forward.h"
#include "host/ZxDbObjectId.h"

struct ZxGsDrawableLink {
    ZxDbObjectId id;
    ZxGiDrawable* drawable = nullptr;
    ZxGsNode* node = nullptr;
};
