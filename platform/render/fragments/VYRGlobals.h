// Starts and stops the layers of the render library; one object, main thread.
#pragma once

#include "render/objects/ARefCounted.h"

namespace VYR::Tessaro {

class VYRGlobals : public Objects::ARefCounted {
public:
    static VYRGlobals* Instance();

    // In this order. The first adds the library's classes to the class factory, once a process.
    void InitToolkit();
    void InitStyleEngine();
    void InitText();

    static bool initializeLumex();
    void ShutDownRayTracer();

    // Set by the ray tracer, which this library does not include.
    inline static bool (*mStartLumex)() = nullptr;
    inline static void (*mStopLumex)() = nullptr;
};

} // namespace VYR::Tessaro
