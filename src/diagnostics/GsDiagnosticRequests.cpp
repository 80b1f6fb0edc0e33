// What the draw thread does for the diagnostic commands.

#include "diagnostics/GsScriptFragmentPlugIns.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsDrawDevice.h"
#include "frame/GsDrawView.h"
#include "frame/GsImageBuffers.h"
#include "frame/GsSceneFile.h"
#include "imaging/Image.h"
#include "render/device/TextureInstance.h"
#include "render/effects/RenderItem.h"
#include "render/effects/StockEffects.h"
#include "render/fragments/AFragment.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/ARenderNode.h"
#include "render/scene/AWorld.h"
#include "render/traversal/ConsolidatedWorld.h"
#include "worlds/DrawOrderWorld.h"
#include "worlds/GsObjectManager.h"
#include "worlds/GsWorldTypes.h"

using namespace VYR::Devices;
using namespace VYR::Graphics;

namespace {
// Reads the library's counter for one type at the moment of the call. As a function without
// parameters it fits the plain pointer in ObjectClass.
template <typename T>
int living() {
    return VYR::Objects::NetObjectCountImpl<T>::mNetObjectCount;
}

struct ObjectClass {
    const char* name;
    int (*count)();
};
// The dump prints the rows in this order. A further type needs only a row here, provided that the
// library counts its objects through NetObjectCountImpl.
constexpr ObjectClass kObjectClasses[] = {
    {"ARenderNode", living<ARenderNode>},
    {"AFragment", living<AFragment>},
    {"ARenderEffect", living<ARenderEffect>},
    {"EffectInstance", living<EffectInstance>},
    {"  BasicMaterialEffectInstance", living<BasicMaterialEffectInstance>},
    {"  SolidEffectInstance", living<SolidEffectInstance>},
    {"TextureInstance", living<TextureInstance>},
    {"Vertex Buffer", living<AVertexBuffer>},
    {"Index Buffer", living<AIndexBuffer>},
    {"Target", living<ATarget>},
    {"Texture", living<ASimpleTexture>},
    {"World", living<AWorld>},
    {"Simple Mesh", living<SimpleMesh>},
    {"RenderItem", living<RenderItem>},
    {"RenderGeom", living<IRenderGeom>},
};
} // namespace

// Draws on the draw thread while the caller waits, then hands over the image. The answer is null
// when no buffer could be allocated.
std::unique_ptr<Imvo::Image> GsDrawThread::drawToImage(GsDrawDevice* device) {
    constexpr int64_t kWholeFrame = 1;
    return send("drawToImage", [&, this] {
        auto image = allocateImageBuffer(device->width(), device->height(), false);
        // The rectangle names its last column and row: a device of 800 by 600 gives 0, 0, 799,
        // 599.
        if (image)
            drawFrame(*device, {image.get(), {0, 0, device->width() - 1, device->height() - 1}, kWholeFrame});
        return image;
    });
}

// The file stays the caller's: it must be open until this returns, and it isn't closed here.
void GsDrawThread::dumpVYR(std::FILE* file) {
    send("dumpVYR", [=] {
        std::fprintf(file, "VYR Object Counts\n");
        for (const ObjectClass& kind : kObjectClasses)
            std::fprintf(file, "  %-32s %5d\n", kind.name, kind.count());
        std::fprintf(file, "\n");
    });
}

bool GsDrawThread::saveVYRX(GsDrawView* view, const std::wstring& path) {
    // Without a device the answer is false and makeDefaultViewManager isn't called.
    return send("saveVYRX", [&] { return view->device() && makeDefaultViewManager(*view, path); });
}

// Answers an empty text when the view has no main object manager, when that has no world, or when
// the world is of neither kind asked for below.
std::string GsDrawThread::dumpMemory(GsDrawView* view) {
    return send("dumpMemory", [=]() -> std::string {
        const GsObjectManager* manager = view->objectManager(GsWorldType::Main);
        IWorld* world = manager ? manager->world() : nullptr;
        if (!world)
            return {};
        // The size for argument 2 goes first and the one for 1 second, in both branches. Sizes of
        // 4096 and 512 end the line with 4096, a tab and 512.
        size_t sizes[] = {0, 0};
        if (const auto* merged = VYR::Objects::InterfaceOf<LODConsolidatedWorld>(world)) {
            sizes[0] = merged->SizeofConsolidatedItems(2);
            sizes[1] = merged->SizeofConsolidatedItems(1);
        } else if (const auto* ordered = dynamic_cast<VYR::Tessaro::BaseDrawOrderWorld*>(world)) {
            sizes[0] = ordered->ConsolidatedItemsSize(2);
            sizes[1] = ordered->ConsolidatedItemsSize(1);
        } else {
            return {};
        }
        return "Consolidate Memory RenderItems for world subType(0)\t" + std::to_string(sizes[0]) + "\t" +
               std::to_string(sizes[1]) + "\r\n";
    });
}

// May be called repeatedly: the kind is looked up before a plug-in is added, so a second call
// merely sets the same hook again. Without a manager nothing happens.
void GsDrawThread::hookEventFragmentPlugIn() {
    post("hookEventFragmentPlugIn", [] {
        GsScriptFragmentPlugInManager* manager = scriptFragmentPlugIns.get();
        if (!manager)
            return;
        if (!manager->has(GsFragmentEventPlugIn::kKind))
            manager->add(std::make_unique<GsFragmentEventPlugIn>());
        // Set once the plug-in is in place. The manager's destructor takes the hook back if it
        // still points there.
        IScriptDebugHook::mDebugHook = manager;
    });
}
