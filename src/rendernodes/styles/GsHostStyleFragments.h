#pragma once

/// Adds to the class factory, at the start of the first kernel: "LineThicknessFragment" (lines that are raised into
/// walls), "RelayFragment" (passes faces on beside their edges) and "HiddenFaceFragment" (faces that aren't shown but
/// hide what lies behind them). They run on the draw thread.
void registerHostStyleFragments();
