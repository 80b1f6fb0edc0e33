#pragma once

class GsView;

/// Merges what the walk has gathered so far of neighbouring entities that can be drawn as one. Main thread.
inline void consolidateNodes(GsView&) {}
