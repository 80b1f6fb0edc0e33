#pragma once

#include "render/Forward.h"

#include <atomic>

class GsMeshBuilder;

/// Prints the buffers of new meshes to standard output, for diagnostics.
namespace GsMeshDump {
enum Level : int { kOff = 0, kCalls = 1, kBuffers = 2 };
/// Set by the diagnostic command "Trace".
inline std::atomic<int> level{kOff};

void dumpVertexBuffers(const GsMeshBuilder& builder);
void dumpVertexBuffer(VYR::Devices::AVertexBuffer& buffer, int number);
void dumpIndexBuffer(const GsMeshBuilder& builder);
} // namespace GsMeshDump
