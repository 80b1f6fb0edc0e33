#pragma once

#include <string>

class GsView;

/// Runs a one-line option command, for a view or, with null, for the whole system. Answers its reply: what was asked
/// for, or what is wrong with the command. Main thread.
std::wstring tokenizeGraphicsCommand(const std::wstring& line, GsView* view);
