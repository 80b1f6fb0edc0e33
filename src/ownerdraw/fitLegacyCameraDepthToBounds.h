#pragma once

class KV_Camera_Double_Data;
struct GsBounds;

/// Moves a parallel camera along its sight, and widens its depth, until the box lies within.
void fitLegacyCameraDepthToBounds(const GsBounds& bounds, KV_Camera_Double_Data& camera);
