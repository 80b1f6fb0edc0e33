#pragma once

#include <string>
#include <vector>

class ZxRxClass;

/// The one-time set-up of the process: host classes, default objects, memory limits. Later calls do nothing. Main
/// thread.
void initializeGraphicsSystem();
/// Brings the render library and the threads up for a kernel. Main thread.
void startGraphicsKernel();
/// Takes it all down again, in the other direction.
void shutdownGraphicsKernel();

/// Gives the host the classes by which it tells the system's objects; ends the process when one of them has another
/// object than the one already in use here.
void registerRuntimeClasses();
/// A registered class; null when there is none.
const ZxRxClass* runtimeClass(const wchar_t* name);

/// The commands of a text that separates them by ";", up to the first blank one.
std::vector<std::wstring> splitStartCommands(const std::wstring& text);
