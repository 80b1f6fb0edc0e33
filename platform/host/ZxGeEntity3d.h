#pragma once

#include "host/ZxGeImpEntity3d.h"

/// Base of planes and space curves, and by itself the shell around an implementation object. Clip sets own theirs.
class ZxGeEntity3d {
public:
    explicit ZxGeEntity3d(std::unique_ptr<ZxGeImpEntity3d> implementation)
        : m_implementation(std::move(implementation)) {}
    ZxGeEntity3d(const ZxGeEntity3d& other)
        : m_implementation(other.m_implementation ? other.m_implementation->copy() : nullptr) {}
    ZxGeEntity3d& operator=(const ZxGeEntity3d& other) {
        if (this != &other)
            m_implementation = other.m_implementation ? other.m_implementation->copy() : nullptr;
        return *this;
    }
    virtual ~ZxGeEntity3d() = default;

    /// kPlanarEnt: may be cast to ZxGePlanarEnt. kPolyline3d: the implementation object is a clip polyline.
    virtual bool isKindOf(int kind) const { return m_implementation && m_implementation->isKindOf(kind, true); }
    std::unique_ptr<ZxGeEntity3d> copy() const { return std::unique_ptr<ZxGeEntity3d>(doCopy()); }
    virtual ZxGeEntity3d& transformBy(const ZxGeMatrix3d& matrix) {
        if (m_implementation)
            m_implementation->transformBy(matrix);
        return *this;
    }
    /// Null for the host's own classes.
    const ZxGeImpEntity3d* implementation() const { return m_implementation.get(); }

protected:
    ZxGeEntity3d() = default;
    virtual ZxGeEntity3d* doCopy() const { return new ZxGeEntity3d(*this); }

private:
    std::unique_ptr<ZxGeImpEntity3d> m_implementation;
};
