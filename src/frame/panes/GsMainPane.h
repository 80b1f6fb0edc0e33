#pragma once

#include "frame/panes/GsGraphicsPane.h"

/// A pane whose picture can be exposed like a photograph: it is then drawn with a wide range of brightness first.
class GsToneMappingPane : public GsGraphicsPane {
public:
    GsToneMappingPane(const wchar_t* name, VYR::Devices::AVirtualDevice* device,
                      VYR::Graphics::IObjectManager* manager);
    ~GsToneMappingPane() override;
    void Enable(bool on) override;
    void SetupParameters(VYR::Graphics::ScriptInterpreter& interpreter, VYR::Tessaro::PaneContext& context,
                         VYR::Objects::IWorld* world) override;

protected:
    void setToneMapping(bool on);
    /// Exposes what was drawn into the pane's target.
    void finishToneMapping(VYR::Graphics::ScriptInterpreter& interpreter, GsPaneContext& context,
                           VYR::Objects::IWorld* world);

    /// What is to be drawn into while tones are mapped; else null.
    VYR::Devices::ATarget* toneTarget() const { return m_toneMapping ? m_wide.Get() : nullptr; }

private:
    void releaseToneTargets();
    void prepareTarget(VYR::Objects::AutoPtr<VYR::Devices::ATarget>& target, const GsPaneContext& context,
                       VYR::Devices::EFormat format);

    bool m_toneMapping = false;
    VYR::Devices::EFormat m_wideFormat{};
    VYR::Objects::AutoPtr<VYR::Devices::AFragment> m_mapper, m_maskFragment;
    VYR::Objects::AutoPtr<VYR::Devices::ATarget> m_wide, m_mask;
};

/// The pane of the scene. Chooses its graph by the visual style, keeps its picture and its depth between frames and
/// hands them to the panes above.
class GsMainPane final : public GsToneMappingPane {
public:
    GsMainPane(VYR::Devices::AVirtualDevice* device, VYR::Graphics::IObjectManager* manager, bool drawOrder);
    void Draw(VYR::Graphics::ScriptInterpreter& interpreter, VYR::Tessaro::PaneContext& context) override;
    void SetupParameters(VYR::Graphics::ScriptInterpreter& interpreter, VYR::Tessaro::PaneContext& context,
                         VYR::Objects::IWorld* world) override;
    void WorldChanged() override;
    void DrawWorlds(VYR::Graphics::ScriptInterpreter& interpreter, VYR::Tessaro::PaneContext& context) override;
    bool updateFragmentWrapper(const GsVisualStyleProps& props, const GsVisualStyleEx& ex,
                               const GsDrawSceneStyle& scene) override;

    // A change of either asks for another graph.
    void setGroundEffects(bool on);
    void setInteractiveRender(bool on);
    bool isInteractiveRender() const { return m_interactiveRender; }
    /// Where bodies meet, as the last frame showed it; null: nowhere, or it isn't shown.
    const VYR::Graphics::ARenderList* intersectionEdges() const { return m_intersectionEdges.Get(); }

private:
    const VYR::Objects::UString* chooseGraph(const GsVisualStyleProps& props, const GsVisualStyleEx& ex,
                                             const GsDrawSceneStyle& scene) const;
    VYR::Objects::AutoPtr<VYR::Graphics::ARenderList>
    buildIntersectionEdges(VYR::Graphics::ScriptInterpreter& interpreter, GsPaneContext& context,
                           VYR::Objects::IWorld* world);
    /// Where faces of the scene cut through each other; made anew when the scene has changed.
    void drawIntersectionEdges(VYR::Graphics::ScriptInterpreter& interpreter, GsPaneContext& context,
                               VYR::Objects::IWorld* world);

    const bool m_drawOrder;
    bool m_groundEffects = false;
    bool m_interactiveRender = false;
    bool m_drawsMainWorld = false;
    /// Effects of the wrapper's graph that the visual style doesn't ask for.
    struct Extras {
        bool ambientOcclusion = false, depthOfField = false, fxaa = false, hiddenEdges = false;
        bool operator==(const Extras&) const = default;
    } m_extras;
    VYR::Objects::AutoPtr<VYR::Graphics::ARenderList> m_intersectionEdges;
    VYR::Objects::AutoPtr<VYR::Devices::AFragment> m_edgeSearch; ///< remembers what it found
    bool m_worldChanged = false;                                 ///< since these were made
    bool m_shadowsOutdated = false;                              ///< the world changed since they were drawn
    uint64_t m_searchedLayers = 0;                               ///< stamp of the layers hidden then
    uint64_t m_wrapperStamp = 0;                                 ///< newest of the styles that the wrapper was made for
};
