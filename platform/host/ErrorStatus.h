/// Status answered by host calls.
#pragma once

namespace Quor {

enum class ErrorStatus : int {
    eOk = 0,
    eFailed = 1, // any failure without a number of its own
    eInvalidInput = 3,
    eLimitReached = 420,
};

} // namespace Quor
