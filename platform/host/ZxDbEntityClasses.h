/// Entity classes that are only told apart by their run-time class. Drawn ones are made as ZxDbDrawn<ZxDbHatch> and so
/// on.
#pragma once
#include "host/ZxDbEntity.h"

class ZxDbBlockReference : public ZxDbEntity {
    ZXRX_CLASS(ZxDbBlockReference)
};
class ZxDbLine : public ZxDbEntity {
    ZXRX_CLASS(ZxDbLine)
};
class ZxDbHatch : public ZxDbEntity {
    ZXRX_CLASS(ZxDbHatch)
};
class ZxDbOle2Frame : public ZxDbEntity {
    ZXRX_CLASS(ZxDbOle2Frame)
};
class ZxDbUnderlayReference : public ZxDbEntity {
    ZXRX_CLASS(ZxDbUnderlayReference)
};
class ZxDbLeader : public ZxDbEntity {
    ZXRX_CLASS(ZxDbLeader)
};
class ZxDbMLeader : public ZxDbEntity {
    ZXRX_CLASS(ZxDbMLeader)
};
/// A flat solid.
class ZxDbSolid : public ZxDbEntity {
    ZXRX_CLASS(ZxDbSolid)
};
/// The next two belong to object enablers, which may be absent.
class ZxDb3dSolid : public ZxDbEntity {
    ZXRX_CLASS(ZxDb3dSolid)
};
class ZxDbSubDMesh : public ZxDbEntity {
    ZXRX_CLASS(ZxDbSubDMesh)
};
/// Its drawable type says which light. Its setAttributes is called with that light's traits and, as for every entity,
/// with ordinary ones, to which it must name itself: traits.addLight(objectId()). Without that it doesn't shine.
/// Whoever overrides it calls ZxDbLight::setAttributes with the ordinary ones, too: from there it has its layer.
class ZxDbLight : public ZxDbEntity {
    ZXRX_CLASS(ZxDbLight)
};
