/*
 * Drives the kernel the way a host program does: it starts and ends it, inline and with threads,
 * makes devices, views and models, listens to its events and posts work to the main thread. Most
 * tests put a fixture on the stack, so the kernel and its global state live until the end of that
 * scope, and several checks depend on what is declared inside or outside it.
 */
#include "kernel/GsKernelFixture.h"

#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "host/ZxArray.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxGePoint2d.h"
#include "host/ZxGsKernelReactor.h"
#include "host/ZxQorIntView.h"
#include "host/ZxRxClass.h"
#include "kernel/GsStartup.h"
#include "model/regeneration/GsMainThread.h"
#include "model/regeneration/GsRegenThread.h"
#include "view/GsDevice.h"
#include "windows/Window.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <link.h>
#include <span>
#include <string>
#include <thread>

namespace {

using Kernel = GsKernelFixture;

// Linux lists one directory per thread of the process here, so counting the entries counts the
// threads.
size_t threadCount() {
    const std::filesystem::directory_iterator tasks("/proc/self/task");
    return size_t(std::distance(begin(tasks), end(tasks)));
}

TEST(Kernel, IsLoadedByProgramsThatRunAlready) {
    // Of what threads keep in place, the system's loader leaves them little more than a thousand bytes.
    const auto measure = [](dl_phdr_info* library, size_t, void* largest) {
        const std::span headers(library->dlpi_phdr, library->dlpi_phnum);
        for (const auto& header : headers)
            if (header.p_type == PT_TLS && std::string_view(library->dlpi_name).find("gsgraphics") != std::string::npos)
                *static_cast<size_t*>(largest) = header.p_memsz;
        // Zero lets the loader go on to the next library; another value would end the walk.
        return 0;
    };
    size_t size = 0;
    dl_iterate_phdr(measure, &size);
    // Still zero if no library matched, in which case the limit below would prove nothing.
    EXPECT_GT(size, 0u);
    EXPECT_LT(size, 1000u);
}

TEST(Kernel, ComesAndGoesAsOftenAsTheHostLikes) {
    const size_t before = threadCount();
    for (int i = 0; i < 100; ++i) {
        const bool threaded = i % 2 != 0;
        Kernel kernel(threaded);
        EXPECT_EQ(AcquireGraphicsKernel(), kernel.get());
        EXPECT_EQ(GsGlobals::get().drawThread.load()->hasOwnThread(), threaded);
    }
    // Compared with at most, since a thread from before may end in the meantime.
    EXPECT_LE(threadCount(), before);
    EXPECT_EQ(GsGlobals::get().kernel, nullptr);
    EXPECT_EQ(GsGlobals::get().mainThread, nullptr);
}

TEST(Kernel, DevicesWithViewsComeAndGo) {
    for (bool threaded : {false, true}) {
        Kernel kernel(threaded);
        windows::Window window(320, 200);
        EXPECT_EQ(kernel->createDevice(&window, 2), nullptr);
        ZxGsDevice* device = kernel->createDevice(&window, 0);
        ASSERT_NE(device, nullptr);
        ZxGsView* view = kernel->createView();
        view->setViewportFromPoints({0, 0}, {1, 1});
        device->add(view);
        device->update(nullptr, false);
        // The window changes first and the device is told afterwards; 640 by 480 then ends at 639
        // and 479, the last pixels inside.
        window.resize(640, 480);
        device->onSize(640, 480);
        ZxGsDCRect rect;
        view->getViewport(rect);
        EXPECT_EQ(rect.right, 639);
        EXPECT_EQ(rect.top, 479);
        device->update(nullptr, threaded);
        if (threaded) // the host may delete the view or the device first
            kernel->deleteView(view);
        kernel->deleteDevice(device);
        if (!threaded)
            kernel->deleteView(view);
    }
}

TEST(Kernel, RefusesToRunWithAnothersClasses) {
    Kernel kernel;
    constexpr const wchar_t* kName = L"QorWorldDraw";
    ASSERT_NE(runtimeClass(kName), nullptr);
    deleteZxRxClass(zxrxFindZxRxClass(kName));
    // With the old address occupied, the foreign class of the same name has to land elsewhere, so
    // comparing addresses can tell the two apart.
    ZxRxClass* other = newZxRxClass(L"AnothersClass", L"", 0, nullptr, nullptr, nullptr); // takes the freed place
    ZxRxClass* foreign = newZxRxClass(kName, L"ZxGiWorldDraw", 0, nullptr, nullptr, nullptr);
    // Throwing turns the abort into something the test can catch. The hook is removed below so
    // that it does not outlive the test.
    zxrxSetAbortHook([](const wchar_t* message) { throw std::wstring(message); });
    EXPECT_THROW(registerRuntimeClasses(), std::wstring);
    deleteZxRxClass(foreign);
    deleteZxRxClass(other);
    EXPECT_NO_THROW(registerRuntimeClasses());
    zxrxSetAbortHook({});
    EXPECT_EQ(runtimeClass(kName), zxrxFindZxRxClass(kName));
}

TEST(Kernel, ModelsAreKnownByTheirKeys) {
    Kernel kernel;
    ZxDbDatabase database;
    ZxGsModel* model = kernel->createModel(ZxGsModel::kMain, &database, zxdbOpenDrawable, zxdbCloseDrawable);
    // A model is found by database and number together, and setting null removes the entry.
    kernel->setModelForKey(&database, model, 0);
    EXPECT_EQ(kernel->modelForKey(&database, 0), model);
    EXPECT_EQ(kernel->modelForKey(&database, 1), nullptr);
    kernel->setModelForKey(&database, nullptr, 0);
    EXPECT_EQ(kernel->modelForKey(&database, 0), nullptr);
    // A deleted model can't be reached by events of its database any more.
    kernel->setModelForKey(&database, model, 0);
    kernel->deleteModel(model);
    EXPECT_EQ(kernel->modelForKey(&database, 0), nullptr);
}

TEST(Kernel, TellsItsReactors) {
    struct Reactor : ZxGsKernelReactor {
        void viewWasCreated(ZxGsView*) override { events += 'c'; }
        void viewToBeDestroyed(ZxGsView*) override { events += 'd'; }
        void kernelToBeDestroyed(ZxGsGraphicsKernel* kernel) override {
            events += 'k';
            kernel->addReactor(this); // too late
        }
        std::string events;
    } reactor;
    {
        Kernel kernel;
        kernel->addReactor(&reactor);
        kernel->deleteView(kernel->createView());
    }
    // A single k shows that the reactor which added itself again during the end was not called
    // twice.
    EXPECT_EQ(reactor.events, "cdk");
}

TEST(Kernel, ListenersClearUpAsItEnds) {
    struct Reactor : ZxGsKernelReactor {
        void kernelToBeDestroyed(ZxGsGraphicsKernel* kernel) override { clear(*kernel); }
        std::function<void(ZxGsGraphicsKernel&)> clear;
    } reactor;
    for (const bool threaded : {false, true}) {
        ZxDbDatabase database;
        windows::Window window(320, 200);
        {
            Kernel kernel(threaded);
            kernel->addReactor(&reactor);
            ZxGsDevice* device = kernel->createDevice(&window, 0);
            ZxGsModel* model = kernel->createModel(ZxGsModel::kMain, &database, zxdbOpenDrawable, zxdbCloseDrawable);
            ZxGsView* view = kernel->createView();
            view->setViewport({0, 0, 319, 199});
            device->add(view);
            ZxDbObject* space = nullptr;
            ASSERT_EQ(zxdbOpenObject(space, database.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
            view->add(space, model);
            space->close();
            device->update(nullptr, false);
            // Runs from the kernel's destructor, when the inner scope's other local variables are
            // already gone: the kernel was declared first and so is destroyed last. The pointers
            // are therefore captured by value. The view leaves the device before it is deleted,
            // and model and device follow.
            reactor.clear = [=](ZxGsGraphicsKernel& kernel) {
                device->erase(view);
                kernel.deleteView(view);
                kernel.deleteModel(model);
                kernel.deleteDevice(device);
            };
        }
        EXPECT_EQ(GsGlobals::get().kernel, nullptr);
    }
}

TEST(Kernel, SupportsItsOwnCapabilities) {
    Kernel kernel;
    ZxArray<uint64_t> descriptor;
    EXPECT_FALSE(kernel->supportsDescriptor(descriptor));
    descriptor.append(ZxGiGraphicsKernel::kCapabilityIds[3]);
    EXPECT_TRUE(kernel->supportsDescriptor(descriptor));
    EXPECT_EQ(kernel->getDescriptorIds().length(), 4);
}

TEST(StartCommands, AreSeparatedBySemicolons) {
    using Commands = std::vector<std::wstring>;
    EXPECT_EQ(splitStartCommands(L""), Commands());
    // Empty parts are skipped and outer blanks cut off, while the blank inside MSAA 4 stays.
    EXPECT_EQ(splitStartCommands(L";; MSAA 4 ;;GL;"), (Commands{L"MSAA 4", L"GL"}));
    // A part made of blanks alone is not skipped like an empty one: it ends the list, so B is
    // lost.
    EXPECT_EQ(splitStartCommands(L"A; ;B"), Commands{L"A"});
}

TEST(MainThread, ServesAtLeastOneRequestACall) {
    Kernel kernel(true);
    QorInternalServices* services = GetQorInternalServicesInstance();
    int runs = 0;
    for (int i = 0; i < 3; ++i)
        GsGlobals::get().mainThread.load()->post(
            "test", [&] { ++runs; }, 3, 255, true);
    // From another thread the call returns true but runs nothing, so the count is still 0 after
    // the join.
    std::thread([&] { EXPECT_TRUE(services->runMainThreadRequests(1000)); }).join();
    EXPECT_EQ(runs, 0);
    // Even with an allowance of zero, one of the three requests runs; the next call takes the
    // remaining two.
    services->runMainThreadRequests(0);
    EXPECT_EQ(runs, 1);
    services->runMainThreadRequests(1000);
    EXPECT_EQ(runs, 3);
}

} // namespace
