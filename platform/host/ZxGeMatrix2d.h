#pragma once

/// Pixel-to-device matrix of a raster image, row by row.
struct ZxGeMatrix2d {
    double entry[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
};
