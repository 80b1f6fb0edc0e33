/*
 * Gives the names of the agents that make up a chain, in order and parted by commas. Each row of
 * the table belongs to one GsAgentChain value and holds two strings, the second for use with draw
 * order. In the first five rows the second string adds DrawOrderParentAgent after the layer
 * filter, DrawOrderSetZAgent right before GsRenderStateAgent and DrawOrderTransparencyAgent right
 * before TransparencyAgent. The first two rows also move IntersectionEdgesDisplayAgent ahead of
 * GsRenderStateAgent. The sixth row has no chain with draw order, and in the last row both strings
 * are the same.
 */
#include "kernel/GsAgentChains.h"

namespace {
/// Without and with draw order.
constexpr const wchar_t* kChains[][2] = {
    {L"GsLayerFilterAgent,DrawFilterAgent,RealizeBoxAgent,FrustumAgent,LODAgent,ImageInstanceAgent,"
     L"ImposterSwapAgent,GsDisableShadowAgent,GsRenderStateAgent,IntersectionEdgesDisplayAgent,"
     L"TextureAgent,TransparencyAgent,DrawAgent",
     L"GsLayerFilterAgent,DrawOrderParentAgent,DrawFilterAgent,RealizeBoxAgent,FrustumAgent,LODAgent,"
     L"ImageInstanceAgent,ImposterSwapAgent,GsDisableShadowAgent,IntersectionEdgesDisplayAgent,"
     L"DrawOrderSetZAgent,GsRenderStateAgent,TextureAgent,DrawOrderTransparencyAgent,"
     L"TransparencyAgent,DrawAgent"},
    {L"GsLayerFilterAgent,DrawFilterAgent,RealizeBoxAgent,FrustumAgent,LODAgent,ImageInstanceAgent,"
     L"ImposterSwapAgent,GsWireFrameFilterAgent,GsRenderStateAgent,IntersectionEdgesDisplayAgent,"
     L"TextureAgent,TransparencyAgent,DrawAgent",
     L"GsLayerFilterAgent,DrawOrderParentAgent,DrawFilterAgent,RealizeBoxAgent,FrustumAgent,LODAgent,"
     L"ImageInstanceAgent,ImposterSwapAgent,GsWireFrameFilterAgent,IntersectionEdgesDisplayAgent,"
     L"DrawOrderSetZAgent,GsRenderStateAgent,TextureAgent,DrawOrderTransparencyAgent,"
     L"TransparencyAgent,DrawAgent"},
    {L"GsLayerFilterAgent,DrawFilterAgent,RealizeBoxAgent,LODAgent,ImageInstanceAgent,"
     L"ImposterSwapAgent,GsRenderStateAgent,TextureAgent,TransparencyAgent,DrawAgent",
     L"GsLayerFilterAgent,DrawOrderParentAgent,DrawFilterAgent,RealizeBoxAgent,LODAgent,"
     L"ImageInstanceAgent,ImposterSwapAgent,DrawOrderSetZAgent,GsRenderStateAgent,TextureAgent,"
     L"DrawOrderTransparencyAgent,TransparencyAgent,DrawAgent"},
    {L"GsLayerFilterAgent,DrawFilterAgent,RealizeBoxAgent,LODAgent,ImposterSwapAgent,"
     L"GsRenderStateAgent,TransparencyAgent,DrawAgent",
     L"GsLayerFilterAgent,DrawOrderParentAgent,DrawFilterAgent,RealizeBoxAgent,LODAgent,"
     L"ImposterSwapAgent,DrawOrderSetZAgent,GsRenderStateAgent,DrawOrderTransparencyAgent,"
     L"TransparencyAgent,DrawAgent"},
    {L"GsLayerFilterAgent,DrawFilterAgent,RealizeBoxAgent,LODAgent,ImposterSwapAgent,"
     L"GsRenderStateAgent,TransparencyAgent,DrawAgent",
     L"GsLayerFilterAgent,DrawOrderParentAgent,DrawFilterAgent,RealizeBoxAgent,LODAgent,"
     L"ImposterSwapAgent,DrawOrderSetZAgent,GsRenderStateAgent,DrawOrderTransparencyAgent,"
     L"TransparencyAgent,DrawAgent"},
    {L"DrawFilterAgent,RealizeBoxAgent,FrustumAgent,LODAgent,ImposterSwapAgent,"
     L"GsOccludedLineBiasAgent,TextureAgent,TextAgent,TransparencyAgent,DrawAgent",
     nullptr},
    {L"DrawFilterAgent,GsDisableEdgeAgent,RealizeBoxAgent,FrustumAgent,LODAgent,ImposterSwapAgent,"
     L"FacesOnlyAgent,TextureAgent,DrawAgent",
     L"DrawFilterAgent,GsDisableEdgeAgent,RealizeBoxAgent,FrustumAgent,LODAgent,ImposterSwapAgent,"
     L"FacesOnlyAgent,TextureAgent,DrawAgent"},
};
} // namespace

// The enum value picks the row and the bool the column, false being 0 and true 1: value 2 with
// draw order gives kChains[2][1]. Nothing is checked here, so the rows must stay in the enum's
// order and the value must lie between 0 and 6. Value 5 with draw order gives null. The strings
// are literals, so nobody frees them.
const wchar_t* agentChain(GsAgentChain chain, bool drawOrder) { return kChains[int(chain)][drawOrder]; }
