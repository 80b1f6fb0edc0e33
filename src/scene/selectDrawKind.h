#pragma once

#include <cstdint>

class GsInstanceProducer;
class GsNodeInstance;

/// The type of world that a producer's render node goes to under a node instance. Main thread.
uint32_t selectDrawKind(const GsNodeInstance& owner, const GsInstanceProducer& producer);
