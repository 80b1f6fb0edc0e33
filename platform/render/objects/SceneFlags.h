// Flag bits and codes that nodes, change packets, agents and hit records of the scene layer share.
#pragma once

#include "render/Forward.h"

namespace VYR::Graphics {

/// Bits of a node's flag word.
enum ENodeFlag : std::uint32_t {
    NotDrawn = 0x1,      ///< dropped with all below it when drawing
    NotSelectable = 0x2, ///< dropped with all below it when picking
    KeepApart = 0x8,     ///< never merged with other nodes
    NoImposter = 0x20,
    BeingAdded = 0x40,
    WorldBoxValid = 0x80,
    EdgesApart = 0x400,  ///< picks find lines that stand for its faces' edges instead of these
    NonSpatial = 0xC300, ///< any of these bits: never culled, box realized every frame
    Realized = 0x800,    ///< the node's items are made
    EffectReady = 0x1000,
    OwnDepthPriority = 0x10000,
    NoShadowReceived = 0x40000,
    NoShadowCast = 0x80000,
    ImageNode = 0x200000,
    HasClippingGraph = 0x1000000,
    SpriteContent = 0x2000000,
    NoDatabaseObject = 0x8000000,
};

/// Bits of a change packet's flag word.
enum EChangeFlag : std::uint32_t {
    Mesh = 0x1,
    Matrix = 0x2,
    EffectOrStyleId = 0x4,
    RenderOrder = 0x8,
    SetNotDrawn = 0x10,
    ClearNotDrawn = 0x20,
    ClearNotSelectable = 0x40,
    SetNotSelectable = 0x80,
    StyleGraphChange = 0x800,
    DrawOrder = 0x2000,
    AddToWorld = 0x4000,
    RemoveFromWorld = 0x8000,
    ClearNoShadowCast = 0x80000,
    SetNoShadowCast = 0x100000,
    SetNoShadowReceived = 0x200000,
    ClearNoShadowReceived = 0x400000,
    ChildrenAdded = 0x10000000, ///< curve packets: new model; text packets: new colour
    ChildrenRemoved = 0x20000000,
    KerningChange = 0x40000000,
};

/// What an iterator is asked for.
enum ESceneFilter : int { Traversal = 0, LightsOnly = 2, AllNodes = 3 };

/// Answer of an agent about a node.
enum EAgentVerdict : int { Continue = 1, Drop = 2, NothingToDraw = 4 };

/// Answer of a node's own pick test.
enum ENodeSelectionResult : int { UseLibraryTest = 0, Reported = 1, NothingInside = 2 };

/// Bits of a hit record's type.
enum EHitType : std::uint32_t { HitById = 0x1, Facet = 0x10, Edge = 0x20, Vertex = 0x40, NotHit = 0x80 };

/// How a line pattern is laid along a line: measured on the screen or in the world.
enum ESymbolWrapMode : int { WrapScreen = 2, WrapWorld = 4, WrapWorldFit = 5, WrapWorldCorners = 6 };

/// Levels of detail asked for by the walk, far to near; data of one level stands under kSingleLevel.
inline constexpr int kFarLevel = 4, kMiddleLevel = 8, kNearLevel = 12, kSingleLevel = 15;

} // namespace VYR::Graphics
