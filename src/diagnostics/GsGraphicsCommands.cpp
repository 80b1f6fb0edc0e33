#include "diagnostics/GsGraphicsCommands.h"

std::wstring tokenizeGraphicsCommand(const std::wstring&, GsView*) { return {}; }
