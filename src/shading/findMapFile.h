#pragma once

// Where the image files of materials are. Drawings name them as they lay on the machine that made them. Main thread.

/// The file of that name on this machine, or null. Hits and misses are remembered until the next reset; until then the
/// answer stays good.
const wchar_t* findMapFileCached(const wchar_t* name);
/// Files that have come since are found from here on.
void resetMapFileCache();
