#pragma once

/// Adds this system's style fragments to the class factory, from which style graphs make theirs by name:
/// "GsStyleGraphProfileBegin", "GsStyleGraphProfileEnd", "GsLineWeightPreprocessor" (how many pixels the line weight
/// has), "GsOverrideLineStroke" (gives lines that width), "GsStyleFragmentBegin" (lets thin lines leave the chain) and
/// "GsStyleFragmentEnd". Later calls do nothing. They run on the draw thread.
void registerStyleGraphFragments();
