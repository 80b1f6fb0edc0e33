#pragma once

#include "host/ZxStackAllocator.h"

/// Link in the chain of implementation records.
class ZxGeImpObject : public ZxStackAllocator {};
