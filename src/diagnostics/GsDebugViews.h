#pragma once

#include <string>

class GsView;

// The view that diagnostic commands work on: that of the context, unless the user has chosen another one. Main thread.

/// The view to work on; may be null.
GsView* findDebugView(GsView* current);
/// Chooses a view by a word (First, Next, Prev, X or its position), or moves it in the order of drawing (DO...).
void selectDebugView(GsView* current, const std::wstring& word);
/// Position and number of each view on the device, the hidden ones in brackets, the chosen one with a star.
std::wstring listDebugViews(GsView* current);
