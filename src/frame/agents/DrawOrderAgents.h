#pragma once

namespace VYR::Objects {
class ClassFactory;
}

/// The steps of a scene walk that bring the draw order in: which node of the order an item belongs to, its depth there,
/// and transparent items at the end of their segment. The class factory makes them by name. Main thread, at start and
/// end.
void registerDrawOrderAgents(VYR::Objects::ClassFactory& factory);
void unregisterDrawOrderAgents(VYR::Objects::ClassFactory& factory);
