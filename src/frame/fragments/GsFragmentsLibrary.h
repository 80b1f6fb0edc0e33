#pragma once

#include "render/Forward.h"
#include "render/objects/AutoPtr.h"

#include <string_view>

class GsVisualStyleEx;
class GsPaneContext;

/// The fragments and fragment graphs by which panes draw, by name. Those with the prefix "QUOR_" are built here when
/// first asked for and then stand as prototypes in the render library's class factory; all others come from the
/// fragment library file. Mostly asked on the draw thread.
namespace GsFragmentsLibrary {
using VYR::Devices::AFragment;
using VYR::Devices::FragmentGraph;
using VYR::Objects::AutoPtr;
using VYR::Objects::UString;

/// A new fragment; null for an unknown name, and for a graph that lacks a part.
AutoPtr<AFragment> createFragment(const UString* name);
/// Callbacks by which fragment scripts mark debug events; at the kernel's start.
void registerScriptEvents();
/// Takes these and the built prototypes out of the class factory; at the kernel's end.
void unregisterFragments();

/// "QUOR_" + base + "DO" or "OIT"; draw order wins.
const UString* graphName(std::wstring_view base, bool drawOrder, bool transparency);
const UString* selectionGraphName();
const UString* draw3DRenderGraphName(bool transparency);
const UString* transparencyRenderGraphName(bool transparency);
const UString* directGraphName(bool drawOrder);
const UString* groundEffectsGraphName(bool drawOrder);
const UString* symbolGraphName(bool drawOrder);
const UString* dynamicStdGraphName(bool drawOrder, bool transparency);
const UString* haloGapGraphName(bool drawOrder, bool transparency);
const UString* nprGraphName(bool drawOrder, bool transparency);
const UString* standardGraphName(bool drawOrder, bool transparency);

// Graphs around a graph. They belong to the caller; without their parts the base graph comes back.

/// Draws the scene as the ground mirrors it, with inputs of its own.
AutoPtr<AFragment> makeReflectionMap();
/// Ground shadow and planar reflection behind the base. Without a map a new one is made.
AutoPtr<AFragment> buildGroundEffectsBranch(AFragment* base, bool drawOrder, AFragment* reflectionMap);
/// Visible and occluded edges over the base.
AutoPtr<AFragment> buildStylizedEdgesBranch(AFragment* base);

// Effect inputs from a visual style. Not sharable: the inputs belong to this graph alone where it is part of another.

bool applyContrastEffect(AFragment& graph, const GsVisualStyleEx& style, bool notSharable);
bool applyTintEffect(AFragment& graph, const GsVisualStyleEx& style, bool notSharable);
bool applySketchTextures(AFragment& graph, const GsVisualStyleEx& style, bool notSharable);
/// False without a draw view.
bool applyOccludedEdgeStyle(AFragment& graph, const GsPaneContext& context);
void setToneOpRenderer(AFragment& graph, bool drawOrder);

// What createFragment builds with; they answer whether the class factory took the prototype.

bool initAutoAllocateFinal();
bool initDrawDirectPaneFragment();
bool initFinalFragment();
bool initReflectCamera();
bool initGroundPlane();
bool initRegionClearingFragment();
bool initStylizedEdges();
bool initSymbolPaneFragment();
bool initToneMappingMaskFragment();
bool initDepthOnlyFragment();
bool initCaptureBackground();
bool buildSelectionGraph();
bool buildDraw3DRenderGraph(bool transparency);
bool buildTransparencyRenderGraph(bool transparency);
bool buildDirectGraph(bool drawOrder);
bool buildGroundEffectsGraph(bool drawOrder);
bool buildSymbolGraph(bool drawOrder);
bool buildDynamicStdGraph(bool drawOrder, bool transparency);
bool buildHaloGapGraph(bool drawOrder, bool transparency);
bool buildNprGraph(bool drawOrder, bool transparency);
bool buildStandardGraph(bool drawOrder, bool transparency);
} // namespace GsFragmentsLibrary
