#include "older/KV_Shared_Data.h"

constinit std::atomic<uint64_t> PAVON{0};
