#pragma once

#include "host/QorInternalServices.h"

#include <string>
#include <string_view>
#include <vector>

/// Runs a diagnostic command, its words as the user typed them, for the view that it concerns. The reply goes into the
/// context's buffer; answers its length. Main thread.
uint32_t processGsDebugCommand(GsDebugContext& context, uint32_t count, const wchar_t* const* words);

/// The commands that a host offers its users, in alphabetical order. Answers how many there are.
uint32_t diagnosticCommands(const GsDebugCommandInfo*& table);

/// Whether the words are the same but for capitals.
bool isSameWord(std::wstring_view a, std::wstring_view b);
