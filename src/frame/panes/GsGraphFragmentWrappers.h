#pragma once

#include "frame/panes/GsFragmentWrapper.h"

#include <vector>

/// One visual style as one graph: the scene, its edges and the screen effects that the style asks for. Draw thread.
class GsUberGraphFragmentWrapper : public IGsFragmentWrapper {
public:
    GsUberGraphFragmentWrapper(bool drawOrder, bool transparency, const GsFragmentStyles& styles, bool groundEffects);
    /// As part of a greater graph. Base and reflection map may be null; not sharable: the effects' values are for this
    /// style alone.
    GsUberGraphFragmentWrapper(bool drawOrder, const GsFragmentStyles& styles, VYR::Devices::AFragment* base,
                               VYR::Devices::AFragment* reflectionMap, bool notSharable);
    ~GsUberGraphFragmentWrapper() override;
    bool setupParameters(GsPaneContext& context) override;
    VYR::Devices::AFragment* fragment() const override;
    VYR::Devices::FragmentGraph* graph() const { return m_graph.Get(); }

private:
    void buildGraph(VYR::Objects::AutoPtr<VYR::Devices::AFragment> base, bool drawOrder, bool transparency,
                    const GsFragmentStyles& styles, bool notSharable);
    void finish(bool drawOrder);

    VYR::Objects::AutoPtr<VYR::Devices::FragmentGraph> m_graph;
    uint32_t m_effects = 0;
};

/// Several visual styles in one view: a graph for each, and each pixel from the graph of its style. Draw thread.
class GsMixedGraphFragmentWrapper : public IGsFragmentWrapper {
public:
    GsMixedGraphFragmentWrapper(bool drawOrder, const GsFragmentStyles& styles, bool groundEffects, bool mainPane);
    ~GsMixedGraphFragmentWrapper() override;
    bool setupParameters(GsPaneContext& context) override;
    VYR::Devices::AFragment* fragment() const override;

private:
    std::unique_ptr<GsUberGraphFragmentWrapper> m_default; ///< of the view's own style; main panes only
    std::vector<std::unique_ptr<GsUberGraphFragmentWrapper>> m_styles;
    VYR::Objects::AutoPtr<VYR::Devices::FragmentGraph> m_graph;
};
