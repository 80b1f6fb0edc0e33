#pragma once

#include "drawables/attributes/GsAttributes.h"

/// A material as the host gives it: colours, maps and factors. Owned by material nodes. Main thread.
class GsMaterial : public GsAttribute {
public:
    explicit GsMaterial(bool global = false) : m_global(global) {}
    uint32_t drawableType() const noexcept override { return GsDrawableType::Material; }
    void accept(GsVisitor& visitor) override { visitor.visitMaterial(*this); }
    bool isGlobal() const { return m_global; }

private:
    bool m_global;
};
