#pragma once

/// Hundredths of a millimetre of line-weight step 1 to 24; 0 for any other index.
int zxgiIndexToLineWeight(int index);
/// The nearest step, of two equally near ones the higher; 0 (no width) for the negative weights that mean by layer, by
/// block and default.
int zxgiLineWeightToIndex(int weight);

/// The host's line-weight steps.
class ZxGiLineAttrUtils {
public:
    static int zxgiLineWeightToIndex(int weight) { return ::zxgiLineWeightToIndex(weight); }
};
