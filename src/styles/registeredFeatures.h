#pragma once

// What the host has registered with its drawing bridge. Any thread.

/// The advanced material, and with it photometric lights.
bool isAdvancedMaterialRegistered();
/// Views show the shadows of lights that cast them.
bool areFullShadowsRegistered();
