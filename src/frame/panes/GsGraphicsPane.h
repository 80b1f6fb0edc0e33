#pragma once

#include "frame/GsDrawCamera.h"
#include "frame/panes/GsFragmentWrapper.h"
#include "frame/panes/GsPaneContext.h"
#include "render/device/DeviceStates.h"

#include <map>
#include <memory>
#include <optional>

/// A pane of this system: its fragment stands in a wrapper that follows the view's styles. Owned by the pane set; draw
/// thread.
class GsGraphicsPane : public VYR::Tessaro::Pane {
public:
    /// The kind chooses the lights: 0 none, 1 those of the scene, 2 the default ones. With a camera of its own the pane
    /// sees all of its world, however far the scene reaches.
    GsGraphicsPane(const wchar_t* name, VYR::Devices::AVirtualDevice* device, VYR::Graphics::IObjectManager* manager,
                   uint32_t kind, bool ownCamera);
    ~GsGraphicsPane() override;

    void SetupParameters(VYR::Graphics::ScriptInterpreter& interpreter, VYR::Tessaro::PaneContext& context,
                         VYR::Objects::IWorld* world) override;
    void ApplyExtraColor(VYR::Graphics::ScriptInterpreter& interpreter, VYR::Tessaro::PaneContext& context) override;

    virtual void prepareDraw(GsPaneContext&) {}
    virtual void finishDraw(GsPaneContext&) {}
    /// Makes the wrapper when there is none or the styles changed what it has to be; true then.
    virtual bool updateFragmentWrapper(const GsVisualStyleProps&, const GsVisualStyleEx&, const GsDrawSceneStyle&) {
        return false;
    }

    void setStyleIdMap(const std::map<uint8_t, GsVisualStyleEx>& styles);
    /// Invalidates the pane for good reason: it is newer than all stamps so far.
    void invalidateWithStamp();
    /// Takes a stamp of something that the picture depends on; a newer one invalidates.
    void follow(uint64_t stamp);
    uint64_t stamp() const { return m_stamp; }
    IGsFragmentWrapper* wrapper() const { return m_wrapper.get(); }
    void discardWrapper();

protected:
    void setWrapper(std::unique_ptr<IGsFragmentWrapper> wrapper);
    /// Makes a wrapper around the graph.
    void makeWrapper(GsPaneWrapperKind kind, const VYR::Objects::UString* graph, const VYR::Objects::UString* secondary,
                     const GsVisualStyleProps& props, const GsVisualStyleEx& ex, const GsDrawSceneStyle& scene,
                     bool groundEffects = false);

    uint32_t m_kind;
    std::map<uint8_t, GsVisualStyleEx> m_styleIdMap;
    bool m_styleIdMapChanged = false;

private:
    std::unique_ptr<IGsFragmentWrapper> m_wrapper;
    uint64_t m_stamp = 0;

    const bool m_hasOwnCamera;
    std::optional<GsDrawCamera> m_camera;
    uint64_t m_cameraStamp = 0;                                      ///< of the view's camera that it was copied from
    VYR::Objects::AutoPtr<VYR::Devices::ARenderCamera> m_viewCamera; ///< of the context, while the pane draws
};

/// Sets a depth state on the device and puts the old one back. Draw thread.
class GsDepthStencilStateModifier {
public:
    void apply(VYR::Devices::AVirtualDevice& device, VYR::Devices::ADepthStencilState* state);
    void restore(VYR::Devices::AVirtualDevice& device);

private:
    VYR::Objects::AutoPtr<VYR::Devices::ADepthStencilState> m_saved;
    bool m_isSet = false;
};

/// Neither tests nor writes depth.
VYR::Devices::ADepthStencilState* noZTestDepthStencilState(VYR::Devices::AVirtualDevice& device);
/// Tests depth and leaves it as it is.
VYR::Devices::ADepthStencilState* noZWriteDepthStencilState(VYR::Devices::AVirtualDevice& device);
