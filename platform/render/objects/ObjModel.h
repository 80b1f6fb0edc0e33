// Process-wide services of the object layer: class factory, unique numbers, error report, memory limits. Any thread.
// Memory figures are stored or settable values; nothing here measures them.
#pragma once

#include "render/objects/ClassFactory.h"

#include <atomic>
#include <cstdint>
#include <memory>

namespace VYR::Objects {

class AOutOfMemoryHandler {
public:
    virtual ~AOutOfMemoryHandler() = default;
    virtual bool Query() { return false; } // true: memory was freed, try again
    virtual void MemoryLow() {}
    virtual void MemoryRestored() {}
};

// Facts of the machine, in bytes.
class AMemoryQueryHandler {
public:
    virtual ~AMemoryQueryHandler() = default;
    virtual std::uint64_t TotalSystemMemory() const;
    virtual std::uint64_t TotalDeviceMemory(int device) const;
};

class AMemoryMonitor {
public:
    void SystemMemoryLimit(std::uint64_t bytes) { mSystemLimit = bytes; }
    std::uint64_t SystemMemoryLimit() const { return mSystemLimit; }
    void DeviceMemoryLimit(std::uint64_t bytes) { mDeviceLimit = bytes; }
    std::uint64_t DeviceMemoryLimit() const { return mDeviceLimit; }
    std::uint64_t GetUsedSystemMemory() const { return mUsedSystemMemory; }
    std::uint64_t GetUsedDeviceMemory() const { return mUsedDeviceMemory; }
    float DeviceMemoryPressure() const { return mPressure; }

    // For tests.
    std::atomic<std::uint64_t> mUsedSystemMemory{0}, mUsedDeviceMemory{0};
    std::atomic<float> mPressure{0};

private:
    std::atomic<std::uint64_t> mSystemLimit{0}, mDeviceLimit{0};
};

class AFixedBlockAllocator {
public:
    explicit AFixedBlockAllocator(std::size_t blockSize) : mBlockSize(blockSize) {}
    void* Allocate();
    void Free(void* block);

private:
    std::size_t mBlockSize;
};

class ObjModel {
public:
    static ClassFactory& Factory();
    static std::uint64_t NextUID();
    static UniqueStringTable& StringTable();

    static void Error(const wchar_t* text);
    static KString LastError();

    // Front faces run counter-clockwise as seen.
    inline static bool mFrontIsCCW = true;

    static void CPUMemoryLimit(std::uint64_t bytes) { MemoryMonitor().SystemMemoryLimit(bytes); }
    static void GPUMemoryLimit(std::uint64_t bytes) { MemoryMonitor().DeviceMemoryLimit(bytes); }
    static AMemoryMonitor& MemoryMonitor();
    static void SetOutOfMemoryHandler(AOutOfMemoryHandler* handler); // not owned
    static bool AskForMemory();

    static void TemporaryDirectory(const wchar_t* folder);
    static const KString& TemporaryDirectory();
    static std::unique_ptr<AFixedBlockAllocator> CreateFixedBlockAllocator(std::size_t blockSize, int blocksPerChunk);
    static int ReleaseCount() { return 0; }
};

} // namespace VYR::Objects
