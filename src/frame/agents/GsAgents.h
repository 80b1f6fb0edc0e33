#pragma once

namespace VYR::Objects {
class ClassFactory;
}

/// The system's own steps of a scene walk: each filters nodes and items or sets what they are drawn with. The library's
/// class factory makes them by name, for the chains of kernel/GsAgentChains.h. Main thread, at start and end.
void registerGsAgents(VYR::Objects::ClassFactory& factory);
void unregisterGsAgents(VYR::Objects::ClassFactory& factory);
