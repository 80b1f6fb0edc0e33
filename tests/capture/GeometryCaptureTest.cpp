#include "capture/Recording.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiPolyline.h"

#include <gmock/gmock.h>

namespace {
const auto unfilled = script::fill(kFillNever);
using Traits = ZxGiSubEntityTraits;
using Geometry = ZxGiWorldGeometry;
}

TEST(GeometryCapture, showsWhatItDoes) {
    Recording recording;
    const auto show = [&](const char* name, std::vector<Recording::Step> steps) { std::printf("== %s\n%s", name, recording.record(steps).c_str()); };
    show("lines", {script::line({0, 0, 0}, {1, 0, 0}), script::line({1, 0, 0}, {2, 0, 0}), script::marker(7), script::line({5, 0, 0}, {6, 0, 0})});
    show("markers", {script::polyline({{5, 5, 0}, {6, 5, 0}, {6, 6, 0}}, 10), script::polyline({{5, 7, 0}, {6, 7, 0}, {6, 8, 0}}, 20)});
    show("polygon", {unfilled, script::polygon({{0,0,0},{4,0,0},{4,4,0}})});
    show("circles", {unfilled, script::circle({0,0,0},2), script::circle({9,9,0},1e-7), [](Traits&, Geometry& g){ g.circleByThreePoints({1,0,0},{0,1,0},{-1,0,0}); g.circleByThreePoints({1,0,0},{2,0,0},{3,0,0});}});
    show("arcs", {[](Traits&, Geometry& g){ g.circularArc({0,0,0},1,{0,0,1},{1,0,0},19*3.14159265358979,kArcSimple); g.circularArc({0,0,0},1,{0,0,1},{1,0,0},21*3.14159265358979,kArcSector); g.circularArc({1,2,0},1,{0,0,1},{0,0,0},1,kArcSimple); g.circularArcByThreePoints({1,0,0},{0,1,0},{-1,0,0},kArcChord);}});
    show("descriptor", {[](Traits&, Geometry& g){ const ZxGePoint3d p[]={{0,0,0},{1,0,0},{2,1,0},{3,0,0},{4,0,0}}; const uint8_t arcs[]={0,0,1,0,0}; ZxGiPolyline l(5,p); l.setPerVertexArcFlags(arcs); g.polyline(l); const int64_t m[]={4,4,5,5,0}; ZxGiPolyline n(5,p); n.setPerVertexMarkers(m); g.polyline(n);}});
    show("points", {[](Traits& t, Geometry& g){ const ZxGePoint3d p[]={{0,0,0},{1,0,0}}; const int64_t m[]={3,4}; g.polypoint(2,p,nullptr,m); t.setThickness(2); g.polypoint(2,p,nullptr,nullptr); g.rowOfDots(3,{0,0,0},{1,0,0});}});
    show("thick", {[](Traits& t, Geometry& g){ t.setThickness(2);  const ZxGePoint3d p[]={{0,0,0},{1,0,0}}; g.polylineWithNormal(2,p,nullptr,-1);}});
    show("transforms", {script::pushTransform(ZxGeMatrix3d::translation({5,0,0})), script::line({0,0,0},{1,0,0}), script::popTransform(), script::popTransform(), script::line({0,0,0},{1,0,0})});
    show("colors", {script::color(1), script::line({0,0,0},{1,0,0}), script::color(1), script::line({3,0,0},{4,0,0}),script::color(2), script::line({3,0,0},{4,0,0}), script::color(300)});
    show("shell", {script::shell({{0,0,0},{1,0,0},{1,1,0},{0,1,0}},{4,0,1,2,3}), script::mesh(2,2,{{0,0,5},{1,0,5},{0,1,5},{1,1,5}})});
}
