#pragma once

#include <string>

class GsDrawView;

/// Writes the named worlds, the camera and the pane of a draw view into a file, for a look at what it draws. False when
/// the file can't be written. Draw thread.
bool makeDefaultViewManager(GsDrawView& view, const std::wstring& path);
