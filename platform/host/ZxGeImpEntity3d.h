#pragma once

#include "host/ZxGeEntityType.h"
#include "host/ZxGeImpObject.h"
#include "host/ZxGeMatrix3d.h"

#include <cstdint>
#include <memory>

class ZxGePlane;

/// Implementation behind a ZxGeEntity3d, which owns it. The order of the virtual functions is the host's.
class ZxGeImpEntity3d : public ZxGeImpObject {
public:
    ~ZxGeImpEntity3d() override = default;
    virtual bool isKindOf(int type, bool flag) const;
    virtual int type(bool flag) const;
    virtual std::unique_ptr<ZxGeImpEntity3d> copy() const = 0;
    virtual void eventModified() {}
    virtual void eventDeleted() {}
    virtual void eventTransformed() {}
    virtual void eventSetInterval() {}
    virtual bool isEqualTo(const ZxGeImpEntity3d& other) const = 0;
    virtual bool isGeometricallyEqual(const ZxGeImpEntity3d& other) const { return isEqualTo(other); }
    virtual void transformBy(const ZxGeMatrix3d& matrix) = 0;
    virtual void translateBy(const ZxGeVector3d& offset);
    virtual void rotateBy(double angle, const ZxGeVector3d& axis, const ZxGePoint3d& centre);
    virtual void mirror(const ZxGePlane& plane);
    virtual void scaleBy(double factor, const ZxGePoint3d& centre);
    virtual bool isOn(const ZxGePoint3d& point) const = 0;

protected:
    int16_t entityType = kOther;
};
