#pragma once

/// Whether the host's drawing bridge has the advanced material. Any thread.
bool isAdvancedMaterialRegistered();
