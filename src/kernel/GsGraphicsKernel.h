/*
 * Declares the kernel class through which a host reaches everything else. Calls come in through
 * the ZxQorIntGraphicsKernel interface; the class adds little state of its own, namely the models
 * it holds, the keys they are bound to and a mark for its own end. Devices and reactors are not
 * kept here but in GsGlobals, and outlast no kernel on their own account. A model has to come from
 * createModel() before it can be bound to a key.
 */
#pragma once

#include "common/GsPtr.h"
#include "host/ZxQorIntGraphicsKernel.h"
#include "host/ZxQorIntView.h"

#include <array>
#include <memory>
#include <unordered_map>
#include <vector>

class GsModel;
class GsView;

/// What the host gets from AcquireGraphicsKernel: it makes models, views and devices. There is one at a time; making it
/// starts the system, and the host's deleting it shuts the system down. Main thread.
class GsGraphicsKernel final : public ZxQorIntGraphicsKernel {
public:
    /// The kernel; made, and the system started, when there is none. Null when the machine has no thread left.
    static GsGraphicsKernel* acquire();
    ~GsGraphicsKernel() override;

    const ZxArray<uint64_t>& getDescriptorIds() const override;
    bool supportsDescriptor(const ZxArray<uint64_t>& descriptor) const override;

    ZxGsModel* createModel(ZxGsModel::RenderType renderType, ZxDbDatabase* database, ZxGsOpenDrawable open,
                           ZxGsCloseDrawable close) override;
    void deleteModel(ZxGsModel* model) override;
    // The same view as from createInternalView(), only seen through the narrower interface;
    // deleteView() ends either.
    ZxGsView* createView(const ZxGsClientViewInfo* info) override { return createInternalView(info); }
    void deleteView(ZxGsView* view) override;
    ZxGsDevice* createDevice(HWND window, uint32_t kind) override;
    ZxGsDevice* createOffscreenDevice() override;
    void deleteDevice(ZxGsDevice* device) override;
    Spanlet::Config* bridgeConfiguration() override;
    void addReactor(ZxGsKernelReactor* reactor) override;
    void removeReactor(ZxGsKernelReactor* reactor) override;
    void addModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor) override;
    void removeModelReactor(ZxGsModel* model, ZxGsModelReactor* reactor) override;
    void setModelForKey(const void* key, ZxGsModel* model, int32_t kind) override;
    ZxGsModel* modelForKey(const void* key, int32_t kind) const override;

    QorInternalServices* GetQorInternalServicesInstance() override;
    void setHostCallbacks(ZxGsHostCallbacks* callbacks) override;
    void* castToQorWorldDraw(ZxGiWorldDraw* draw) override;
    void* castToQorViewportDraw(ZxGiViewportDraw* draw) override;
    void worldDrawPath(ZxGiWorldDraw* draw, ZxArray<ZxGsDrawableLink>& path) override;
    void viewportDrawPath(ZxGiViewportDraw* draw, ZxArray<ZxGsDrawableLink>& path) override;
    bool worldImage(ZxGiWorldDraw* draw, const ZxGiImageBGRA32& image, const ZxGePoint3d& position,
                    const ZxGeVector3d& u, const ZxGeVector3d& v, uint32_t transparencyMode, uint32_t option) override;
    bool viewportImage(ZxGiViewportDraw* draw, const ZxGiImageBGRA32& image, const ZxGePoint3d& position,
                       const ZxGeVector3d& u, const ZxGeVector3d& v, uint32_t transparencyMode,
                       uint32_t option) override;
    void purgeRasterImage(uint64_t imageId, int64_t databaseKey) override;

    void setGlobalSwitch(uint8_t value) override;
    ZxQorIntView* createInternalView(const ZxGsClientViewInfo* info) override;

private:
    // Private, so that acquire() is the only way to a kernel and there can't be a second one
    // beside it.
    GsGraphicsKernel() = default;
    bool isListed(const ZxGsModel* model) const;

    // Never set back to false. While it is set, reactors can be neither added nor removed.
    bool m_beingDestroyed = false;
    // One map for each kind, 0 to 6, from a key such as a database to its model. The pointers
    // don't keep a model alive, so deleteModel() has to clear them out of every map.
    std::array<std::unordered_map<const void*, GsModel*>, 7> m_modelsByKey;
    // Holds each model until deleteModel(). Someone else's GsPtr can keep a model alive for
    // longer, but it is no longer listed then.
    std::vector<GsPtr<GsModel>> m_models;
};
