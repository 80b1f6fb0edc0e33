// Lines of several things share a mesh, and mostly a plane: a straight one among them may lie on a wall as well, at its
// foot. Draw thread.
#pragma once

#include "render/Forward.h"

namespace VYR::Devices {

class SeenPlanes;
class SimpleMesh;

// What is drawn and picked for the mesh where the matrix places it: the same with a plane for each straight line when
// there are areas on which these may lie, else the mesh itself.
SimpleMesh& LinesOnAreas(SimpleMesh& mesh, const SeenPlanes& planes, const Matrix4<double>& world);

} // namespace VYR::Devices
