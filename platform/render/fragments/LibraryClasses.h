// Prototypes of the scene layer's classes that are made by name: agents, renderers, style and shade fragments.
#pragma once

#include "render/Forward.h"

namespace VYR::Graphics {

/// Called once a process, when the toolkit starts.
void AddLibraryClasses(ClassFactory&);

// One function for each family.
void AddDrawingAgents(ClassFactory&);
void AddPickingAgents(ClassFactory&);
void AddStyleFragments(ClassFactory&);
void AddShadeFragments(ClassFactory&);
void AddFrameFragments(ClassFactory&);
void AddSceneEffects(ClassFactory&);
void AddIntersectionEdges(ClassFactory&);

} // namespace VYR::Graphics
