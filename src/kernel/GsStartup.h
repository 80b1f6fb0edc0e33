#pragma once

#include <string>
#include <vector>

/// The one-time set-up of the process: host classes, default objects, memory limits. Later calls do nothing. Main
/// thread.
void initializeGraphicsSystem();
/// Brings the render library and the threads up for a kernel. Main thread.
void startGraphicsKernel();
/// Takes it all down again, in the other direction.
void shutdownGraphicsKernel();

/// The commands of a text that separates them by ";", up to the first blank one.
std::vector<std::wstring> splitStartCommands(const std::wstring& text);
