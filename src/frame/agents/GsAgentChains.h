#pragma once

/// Whose scene traversal an agent chain serves.
enum class GsAgentChain {
    kFragments,
    kGroundEffects,
    kDirectPane,
    kSymbolsPane,
    kContrastPane,
    kLegacyHighlightPane,
    kHaloGap,
    kSketch,
    kSketchFaces,
    kHighlight,
    kHighlightFaces,
    kSpritePane,
    kSpritePaneFaces,
    kToneOperator,
    kVisibleEdges,
    kOccludedEdges,
    kToneMappingMask,
    kShadowMap
};

/// The value of a fragment's "drawAgents" parameter: agent class names in the order of traversal, with or without those
/// that apply the draw order. Null: the parameter stays unset. Any thread.
const wchar_t* agentChain(GsAgentChain chain, bool drawOrder);
