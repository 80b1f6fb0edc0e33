#pragma once

#include "render/objects/ARefCounted.h"

namespace VYR::Graphics {

/// Given to agents in place of a style graph: they draw each node with the graph that it has attached under this name,
/// and nothing of the others.
class StyleOfNodes final : public Objects::ARefCounted {
public:
    explicit StyleOfNodes(const Objects::UString* name) : Name(name) {}
    const Objects::UString* const Name;
};

} // namespace VYR::Graphics
