/// The host's linetype engine: cuts what a linetype applies to into dashes and draws them back into the given draw
/// before it returns. Lives on the stack for one call. Main thread.
#pragma once
#include "host/ErrorStatus.h"
#include "host/Forward.h"
#include "host/ZxDbLinetypeTableRecord.h"

#include <cstdint>
#include <vector>

class ZxGiLinetypeEngine {
public:
    ZxGiLinetypeEngine() = default;
    ~ZxGiLinetypeEngine() = default;

    /// Stands for the points of a polyline: nothing is drawn, but what follows belongs to the chain's next segment.
    static const ZxGePoint3d* nextMarker() { return reinterpret_cast<const ZxGePoint3d*>(~uintptr_t(0)); }
    /// What a linetype's shape or text draws around its place on the line, in the linetype's units.
    static std::vector<std::vector<ZxGePoint2d>> strokesOf(const ZxDbLinetypeTableRecord::Symbol& symbol);

    /// A chain in world coordinates. With the end flag, and along curves, the pattern runs on across its vertices;
    /// otherwise it starts anew at each. The normal may be null.
    Quor::ErrorStatus tessellate(bool planeKind, bool pieceFlag, uint32_t n, const ZxGePoint3d* points,
                                 ZxGiCommonDraw& draw, ZxDbObjectId linetype, double scale, const ZxGeVector3d* normal,
                                 bool endFlag);
};
