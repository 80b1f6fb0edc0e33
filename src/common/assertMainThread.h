#pragma once

/// At the doors of what belongs to the host's user-interface thread. Others may wait there for ever: in release builds
/// the host's developer reads of it on stderr.
void assertMainThread();
