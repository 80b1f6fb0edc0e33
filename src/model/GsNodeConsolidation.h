#pragma once

class GsViewState;

/// Merges what the walk has gathered so far of neighbouring entities that can be drawn as one. Main thread.
inline void consolidateNodes(GsViewState&) {}
