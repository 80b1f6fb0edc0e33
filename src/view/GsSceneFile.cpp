/*
 * Saves the named worlds of a draw view that exist, then a view manager built from its camera and
 * main pane, into one data package at the given path.
 */
#include "view/GsSceneFile.h"

#include "drawthread/GsDrawView.h"
#include "drawthread/GsObjectManager.h"
#include "frame/GsGraphicsPane.h"
#include "frame/GsPaneSet.h"
#include "kernel/GsGlobals.h"
#include "render/AVirtualDevice.h"
#include "render/UString.h"
#include "render/ViewManager.h"
#include "view/GsWorldTypes.h"

bool makeDefaultViewManager(GsDrawView& view, const std::wstring& path) {
    VYR::Graphics::DataPackage package(path);
    for (uint32_t type = 0; type < GsWorldType::Count; ++type) {
        // A type without a name isn't looked up in the view, so the test below covers a missing
        // name, manager or world.
        const VYR::Objects::UString* name = worldName(type);
        const GsObjectManager* manager = name ? view.objectManager(type) : nullptr;
        if (manager && manager->world())
            package.Save(manager->world(), name);
    }
    const GsGraphicsPane* pane = view.panes() ? view.panes()->pane(GsPaneSet::kMain) : nullptr;
    VYR::Graphics::ViewManager manager(GsGlobals::get().virtualDevice, view.camera().renderCamera(),
                                       pane && pane->wrapper() ? pane->wrapper()->fragment() : nullptr);
    package.Save(&manager, VYR::Objects::Intern(L"DefaultScene"));
    // Kept in a variable because the package is released before returning, whether or not it was
    // written.
    const bool written = package.Save();
    package.Release();
    return written;
}
