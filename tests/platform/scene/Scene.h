// A world seen from above, one unit a pixel, drawn through fragments into a small picture.
#pragma once

#include <gtest/gtest.h>

#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/BufferBuilders.h"
#include "render/device/Caches.h"
#include "render/device/Sys.h"
#include "render/effects/StockEffects.h"
#include "render/fragments/FragmentGraph.h"
#include "render/fragments/FragmentManager.h"
#include "render/fragments/ScriptInterpreter.h"
#include "render/fragments/VYRGlobals.h"
#include "render/meshes/MeshMaker.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/ARenderList.h"
#include "render/scene/GeometryNode.h"
#include "render/scene/PersistentObjectManager.h"

using namespace VYR::Graphics;

// Equal texts give the same pointer, so names can be compared by address.
inline const UString* Name(const wchar_t* text) { return Intern(text); }

// In the form At returns: 0xRRGGBB without alpha.
constexpr std::uint32_t kRed = 0xFF0000, kGreen = 0x00FF00, kBlue = 0x0000FF, kBlack = 0;

// Holds what a test needs for a frame. Add hands nodes to the manager, Run syncs them into world,
// the graph draws world through camera into color, and At reads color. Each Scene has a world of
// its own, while the device and the fragment library are shared by the whole process.
class Scene {
public:
    static constexpr int kSize = 64;

    /// The lower left corner of the picture lies at that place of the world.
    explicit Scene(const double3& at = {}) : corner(at) {
        VYR::Tessaro::VYRGlobals::Instance()->InitToolkit();
        // Loaded by the first scene only; the static keeps the result, so a failure shows in each
        // test that makes a scene.
        static const bool loaded =
            Sys::Files().LoadFragmentLibrary((Sys::Files().Folder() + L"VYRFragmentsLibrary.vyrf").c_str());
        EXPECT_TRUE(loaded);
        color = Device()->Caches()->Targets()->AcquireTarget(kSize, kSize, kBgra8, 1);
        depth = Device()->Caches()->Targets()->AcquireTarget(kSize, kSize, kDepth32f, 1);
        context = new ADrawContext(Device());
        interpreter = std::make_unique<ScriptInterpreter>(context.Get(), kDepth32f);
        // The eye stands 100 above the middle of the picture and looks down: a greater z is
        // nearer, and the depths 1 to 200 leave z from 99 to -100 visible.
        const double half = kSize / 2.0;
        const auto view =
            Matrix4<double>::ComputeViewMatrix(corner + double3(half, half, 100), double3(0, 0, -1), double3(0, 1, 0));
        camera = new ARenderCamera(view, nullptr,
                                   Matrix4<double>::ComputeOrthoProjection<double>(kSize, kSize, 1, 200, false));
        world = new ARenderList;
        manager = std::make_unique<PersistentObjectManager>(Device(), world.Get());
    }
    ~Scene() {
        // Unbound first, as the cache may hand the targets out again once they are released.
        Device()->SetTargets(1, nullptr, nullptr);
        color->ReleaseToCache();
        depth->ReleaseToCache();
    }

    static AVirtualDevice* Device() {
        static const AutoPtr<AVirtualDevice> device = [] {
            AutoPtr<AVirtualDevice> made = Sys::CreateVirtualDevice(ACreationParameters(nullptr));
            made->Caches()->AddDefaults();
            return made;
        }();
        return device.Get();
    }

    // Each byte becomes 0 to 1, so 0xFF0000 gives (1, 0, 0). An opacity below 1 makes what wears
    // it one of the transparent items.
    AutoPtr<SolidEffectInstance> Solid(std::uint32_t rgb, float opacity = 1) {
        AutoPtr<EffectInstance> made = Device()->Caches()->Effects()->Find(Name(L"Stock_Solid"))->CreateInstance();
        AutoPtr<SolidEffectInstance> solid = dynamic_cast<SolidEffectInstance*>(made.Get());
        solid->Color({float(rgb >> 16 & 255) / 255, float(rgb >> 8 & 255) / 255, float(rgb & 255) / 255});
        solid->Opacity(opacity);
        return solid;
    }

    /// Points count from the picture's corner.
    AutoPtr<GeometryNodeDouble> Add(EPrimitiveType type, const std::vector<double3>& points, EffectInstance* effect) {
        MeshMaker maker;
        for (const double3& p : points)
            maker.Points.push_back(corner + p);
        // Chosen once all points are in. The mesh is built around this origin and the node places
        // it in double, which keeps tenths of a pixel even at 1e7.
        const double3 origin = maker.ChooseOrigin();
        AutoPtr<GeometryNodeDouble> node = new GeometryNodeDouble;
        node->RenderGeometry(maker.Make(Device(), type, origin).Get(), origin);
        node->EffectInst(effect);
        // The node enters world with the next SyncChanges, which Run calls.
        manager->AddNode(node.Get());
        return node;
    }
    AutoPtr<GeometryNodeDouble> Rectangle(double x0, double y0, double x1, double y1, double z,
                                          EffectInstance* effect) {
        // Two triangles, counterclockwise seen from above as long as x0 < x1 and y0 < y1.
        return Add(kTriangleList, {{x0, y0, z}, {x1, y0, z}, {x1, y1, z}, {x0, y0, z}, {x1, y1, z}, {x0, y1, z}},
                   effect);
    }

    /// Clears to the colour, then draws the world and its transparent items.
    AutoPtr<FragmentGraph> Frame(const float4& background = {0, 0, 0, 1}) {
        AutoPtr<AFragment> clear = Sys::DefaultFragmentManager()->LoadFragment(Name(L"VE_ClearFragment"));
        AutoPtr<AFragment> draw = Sys::DefaultFragmentManager()->LoadFragment(Name(L"VE_Draw3DFragment"));
        // The wire makes the clear come before the drawing and takes up draw's own final, so the
        // graph's final is the one of the clear.
        FragmentGraph::Connect(clear->Output(Name(L"output")), draw->Input(Name(L"final")));
        AutoPtr<FragmentGraph> graph = new FragmentGraph;
        graph->AddGraph(draw->Output(0));
        graph->AddGraph(draw->Output(Name(L"rendererOut")));
        graph->Input(Name(L"final"))->AsTarget(color.Get());
        graph->Input(Name(L"depthstencil"))->AsTarget(depth.Get());
        graph->Input(Name(L"clearColor"))->AsFloat4(background);
        graph->Input(Name(L"camera"))->AsCamera(camera.Get());
        graph->Input(Name(L"world"))->AsWorld(world.Get());
        graph->Input(Name(L"drawAgents"))
            ->AsString(L"DrawFilterAgent,RealizeBoxAgent,FrustumAgent,LODAgent,SwapAgent,TransparencyAgent,DrawAgent");
        return graph;
    }
    void Draw() { Run(*Frame()); }
    void Run(AFragment& fragment) {
        // Comes first, so that changes queued since the last frame are in this one.
        manager->SyncChanges();
        interpreter->BeginFrame();
        interpreter->RenderFragment(&fragment);
        interpreter->EndFrame();
    }

    /// 0xRRGGBB; y counts from below.
    std::uint32_t At(int x, int y) { return At(*color, x, y); }
    // Works for targets of 64 rows and 4 bytes a pixel; x and y aren't checked. Rows come from the
    // top, so y 0 is row 63. A failed mapping reads as black.
    static std::uint32_t At(ATarget& target, int x, int y) {
        int pitch = 0;
        const auto* rows = static_cast<const std::uint8_t*>(target.MapRead(pitch));
        std::uint32_t pixel = 0;
        if (rows)
            std::memcpy(&pixel, rows + std::ptrdiff_t(kSize - 1 - y) * pitch + x * 4, 4);
        target.Unmap();
        // The bytes B, G, R, A read as 0xAARRGGBB on a little-endian machine; the mask drops
        // alpha.
        return pixel & 0xFFFFFF;
    }

    double3 corner;
    AutoPtr<ATarget> color, depth;
    // Members are destroyed in reverse order: interpreter and manager, built on bare pointers to
    // context and world, go before them.
    AutoPtr<ADrawContext> context;
    std::unique_ptr<ScriptInterpreter> interpreter;
    AutoPtr<ARenderCamera> camera;
    AutoPtr<ARenderList> world;
    std::unique_ptr<PersistentObjectManager> manager;
};
