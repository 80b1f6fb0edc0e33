#pragma once

/// Tolerance pair of all comparing and normalising.
struct ZxGeTol {
    double equalPoint = 1e-10;
    double equalVector = 1e-10;
};
