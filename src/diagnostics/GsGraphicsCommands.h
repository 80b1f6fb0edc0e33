#pragma once

#include <string>

class GsView;

/// Runs a one-line diagnostic command, for a view or for the whole system. Answers its reply. Main thread.
std::wstring tokenizeGraphicsCommand(const std::wstring& line, GsView* view);
