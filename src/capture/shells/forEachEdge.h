/*
 * Numbers the edges of a shell loop by loop, with the closing edge of each loop last, and those of
 * a mesh first along its rows and then from row to row.
 */
#pragma once

#include "capture/shells/buildKvShellData.h"

#include <cstdlib>

// Calls with the two points and the number of each edge, in the order in which hosts describe them.

template <typename Function>
void forEachEdge(const KvShellSource& shell, Function&& call) {
    int32_t edge = 0;
    for (uint32_t at = 0; at < shell.faceListSize;) {
        const int32_t count = std::abs(shell.faceList[at++]);
        const int32_t* loop = shell.faceList + at;
        for (int32_t i = 0; i < count; ++i)
            call(loop[i], loop[(i + 1) % count], edge++);
        at += uint32_t(count);
    }
}

// With 2 rows of 3 points, edges 0 to 3 run along the rows and edges 4 to 6 join them.
template <typename Function>
void forEachEdge(const KvMeshSource& mesh, Function&& call) {
    const auto rows = int32_t(mesh.rows), columns = int32_t(mesh.columns);
    int32_t edge = 0;
    for (int32_t i = 0; i < rows; ++i)
        for (int32_t j = 0; j + 1 < columns; ++j)
            call(i * columns + j, i * columns + j + 1, edge++);
    for (int32_t i = 0; i + 1 < rows; ++i)
        for (int32_t j = 0; j < columns; ++j)
            call(i * columns + j, (i + 1) * columns + j, edge++);
}
