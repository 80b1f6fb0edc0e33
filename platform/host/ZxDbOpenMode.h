/// How a database object is opened. All modes nest and never exclude each other.
#pragma once
#include <cstdint>

enum class ZxDbOpenMode : uint8_t { kForRead = 0, kForWrite = 1, kForNotify = 2 };
