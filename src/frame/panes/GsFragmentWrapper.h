#pragma once

#include "render/Forward.h"
#include "render/objects/AutoPtr.h"
#include "styles/GsVisualStyle.h"

#include <cstdint>
#include <map>
#include <memory>

class GsDrawSceneStyle;
class GsPaneContext;

/// Owns a fragment that a pane renders and gives it its values: the lasting ones when it is made, those of the frame
/// before each drawing. Owned by a pane or by another wrapper; draw thread.
class IGsFragmentWrapper {
public:
    virtual ~IGsFragmentWrapper() = default;
    virtual bool setupParameters(GsPaneContext& context) = 0;
    virtual bool afterRender(GsPaneContext&) { return true; }
    /// Only wrappers with two graphs choose.
    virtual void usePrimaryGraph(bool) {}
    virtual VYR::Devices::AFragment* fragment() const = 0;
};

/// The styles of the view that graphs are made for.
struct GsFragmentStyles {
    const GsVisualStyleProps& props;
    const GsVisualStyleEx& ex;
    const GsDrawSceneStyle& scene;
    /// Every style that occurs in the view, by its id.
    const std::map<uint8_t, GsVisualStyleEx>& byId;
};

/// What a fragment draws with, agents in their order. Owns the fragment; the subclasses differ in values only.
class GsScriptFragmentWrapper : public IGsFragmentWrapper {
public:
    GsScriptFragmentWrapper(const VYR::Objects::UString* name, bool drawOrder, bool groundEffects);
    ~GsScriptFragmentWrapper() override;
    bool setupParameters(GsPaneContext& context) override;
    VYR::Devices::AFragment* fragment() const override { return m_fragment.Get(); }

protected:
    VYR::Objects::AutoPtr<VYR::Devices::AFragment> m_fragment;
};

enum class GsPaneWrapperKind : uint32_t {
    Main,
    Sprite,
    Highlight,
    Rollover,
    LegacyHighlight,
    Direct,
    Symbols,
    Contrast
};

/// Null for a name that isn't one of the graphs, or whose graph can't be built.
std::unique_ptr<IGsFragmentWrapper> createScriptFragmentWrapper(const VYR::Objects::UString* name, bool drawOrder,
                                                                bool transparency, const GsFragmentStyles& styles,
                                                                bool groundEffects);
/// The same, flags taken from the name's ending, and graphs of several styles.
std::unique_ptr<IGsFragmentWrapper> createGraphFragmentWrapper(const VYR::Objects::UString* name,
                                                               const GsFragmentStyles& styles, bool groundEffects,
                                                               bool mainPane);
/// A pane's wrapper around the graph of that name. The secondary graph, of main panes only, may be null.
std::unique_ptr<IGsFragmentWrapper> createPaneFragmentWrapper(GsPaneWrapperKind kind, const VYR::Objects::UString* name,
                                                              const VYR::Objects::UString* secondaryName,
                                                              const GsFragmentStyles& styles, bool groundEffects);

// Shared by the wrappers.

/// Viewport and background colour of the frame.
void setFrameParameters(VYR::Devices::AFragment& fragment, const GsPaneContext& context);
/// Where faces cut through each other.
bool hasIntersections(const GsVisualStyleProps& style, const GsDrawSceneStyle& scene);
bool hasStylizedEdges(const GsVisualStyleProps& style, const GsDrawSceneStyle& scene);
