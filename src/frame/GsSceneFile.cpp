/*
 * Packs the worlds of a draw view, then a view manager made from its camera and main pane, into a
 * data package and writes that to the given path. World types without a name, an object manager or
 * a world are skipped.
 */
#include "frame/GsSceneFile.h"

#include "common/GsGlobals.h"
#include "frame/GsDrawView.h"
#include "frame/panes/GsGraphicsPane.h"
#include "frame/panes/GsPaneSet.h"
#include "render/device/AVirtualDevice.h"
#include "render/objects/UString.h"
#include "render/scene/ViewManager.h"
#include "worlds/GsObjectManager.h"
#include "worlds/GsWorldTypes.h"

bool makeDefaultViewManager(GsDrawView& view, const std::wstring& path) {
    VYR::Graphics::DataPackage package(path);
    for (uint32_t type = 0; type < GsWorldType::Count; ++type) {
        const VYR::Objects::UString* name = worldName(type);
        const GsObjectManager* manager = name ? view.objectManager(type) : nullptr;
        if (manager && manager->world())
            package.Save(manager->world(), name);
    }
    // A view without panes or a wrapper still gets its file: the view manager then takes a null
    // fragment.
    const GsGraphicsPane* pane = view.panes() ? view.panes()->pane(GsPaneSet::kMain) : nullptr;
    VYR::Graphics::ViewManager manager(GsGlobals::get().virtualDevice, view.camera().renderCamera(),
                                       pane && pane->wrapper() ? pane->wrapper()->fragment() : nullptr);
    package.Save(&manager, VYR::Objects::Intern(L"DefaultScene"));
    // The result is kept across Release, which runs while the view manager on the stack still
    // exists.
    const bool written = package.Save();
    package.Release();
    return written;
}
