// Flag word whose bits belong to the class that derives.
#pragma once

#include <atomic>
#include <cstdint>

namespace VYR::Objects {

class AFlags {
public:
    AFlags() = default;
    AFlags(const AFlags& other) : mFlags(other.mFlags.load()) {}
    AFlags& operator=(const AFlags& other) {
        mFlags = other.mFlags.load();
        return *this;
    }

    std::atomic<std::uint32_t> mFlags{0};
};

} // namespace VYR::Objects
