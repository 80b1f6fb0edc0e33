// A device with a colour and a depth target to draw to and look at.
#pragma once

#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/BufferBuilders.h"
#include "render/device/Caches.h"
#include "render/device/DrawManager.h"
#include "render/device/StateSetter.h"
#include "render/device/Sys.h"
#include "render/device/TextureInstance.h"
#include "render/effects/Lights.h"
#include "render/effects/RenderItem.h"
#include "render/effects/StockEffects.h"
#include "render/meshes/SimpleMesh.h"

#include <gtest/gtest.h>

#include <cstring>

using namespace VYR::Devices;
using VYR::Objects::Intern;

// A view on the xy plane from above, centred on a point; pixels are square.
inline AutoPtr<ARenderCamera> LookDown(const double3& centre, double width, double height, double depth = 100) {
    using Matrix = Matrix4<double>;
    // The eye is half the depth above the centre and the range starts right there: with a depth of
    // 100, things from 50 above to 50 below the centre are seen.
    const Matrix view = Matrix::ComputeViewMatrix<double>(centre + double3(0, 0, depth / 2), {0, 0, -1}, {0, 1, 0});
    return new ARenderCamera(view, nullptr, Matrix::ComputeOrthoProjection<double>(width, height, 0, depth, false));
}

// Construction leaves targets bound and cleared and a camera active, so a test can make a mesh and
// an effect, call Draw and read pixels with At.
struct Canvas {
    static constexpr int kSize = 64;

    explicit Canvas(int samples = 1) {
        device = Sys::CreateVirtualDevice(ACreationParameters(nullptr));
        // Both targets need the same size and number of samples to be bound together.
        colour = device->Caches()->Targets()->AcquireTarget(kSize, kSize, kBgra8, samples);
        depth = device->Caches()->Targets()->AcquireTarget(kSize, kSize, kDepth32f, samples);
        device->SetTargets(1, colour, depth);
        device->TargetsBound();
        // Opaque black, and the depth that is farthest away, so that the first thing drawn passes
        // a depth test for nearer things.
        device->Clear(kClearColor | kClearDepth, {0, 0, 0, 1}, 1, 0);
        context = new ADrawContext(device);
        // 64 units on 64 pixels, centred on (32, 32): one unit is one pixel, and the world's
        // origin is the lower left corner of the picture.
        LookDown({kSize / 2, kSize / 2, 0}, kSize, kSize)->Activate(*context);
    }
    // What was made from the device is let go before the device is taken off the list and shut
    // down.
    ~Canvas() {
        context = nullptr;
        colour = depth = nullptr;
        Sys::VirtualDevices().Remove(device);
        device->ShutDown();
    }

    // 0xRRGGBB at a place of the world, y up.
    std::uint32_t At(int x, int y) {
        // Rows are stored from the top, so y = 0 reads row 63 and y = 63 reads row 0. Rows are
        // pitch bytes apart, which may be more than 64 * 4. Both coordinates must be from 0 to 63.
        // The mask drops alpha, and a failed mapping reads as black.
        int pitch = 0;
        const auto* rows = static_cast<const std::uint8_t*>(colour->MapRead(pitch));
        std::uint32_t word = 0;
        if (rows)
            std::memcpy(&word, rows + (kSize - 1 - y) * pitch + x * 4, 4);
        return word & 0xFFFFFF;
    }

    // A new instance of the named effect; null if it isn't of the type asked for.
    template <class T>
    AutoPtr<T> Effect(const wchar_t* name) {
        return dynamic_cast<T*>(device->Caches()->Effects()->Find(Intern(name))->CreateInstance());
    }
    AutoPtr<SolidEffectInstance> Solid(const float3& colour) {
        auto effect = Effect<SolidEffectInstance>(L"Stock_Solid");
        effect->Color(colour);
        return effect;
    }

    // The words are the raw contents of the vertex buffer and must fit the layout that the format
    // describes. Without an order there is no index buffer, and the vertices are used as they
    // come.
    AutoPtr<SimpleMesh> Mesh(int type, std::uint32_t format, std::initializer_list<float> words,
                             std::initializer_list<std::uint32_t> order = {}) {
        VertexBufferBuilder vertices(0, device->Caches()->Formats()->Acquire(format).Get());
        vertices.AddFloats(words.begin(), static_cast<std::uint32_t>(words.size()));
        IndexBufferBuilder indices;
        for (std::uint32_t index : order)
            indices.Add(index);
        return new SimpleMesh(static_cast<std::uint32_t>(type), vertices.ToVertexBuffer(device).Get(),
                              order.size() ? indices.ToIndexBuffer(device, true).Get() : nullptr);
    }

    // The effect has to be active before it takes over the values of the instance, and a pass must
    // be set before the mesh is drawn. Just the first pass is used.
    void Draw(const AutoPtr<SimpleMesh>& mesh, const AutoPtr<EffectInstance>& look) {
        IRenderEffect* effect = look->Effect();
        effect->Activate(*context, true);
        effect->Update(*context, look);
        effect->ActivatePass(*context, 0);
        mesh->Draw(*context);
        effect->Terminate(*context);
    }

    AutoPtr<AVirtualDevice> device;
    AutoPtr<ATarget> colour, depth;
    AutoPtr<ADrawContext> context;
};
