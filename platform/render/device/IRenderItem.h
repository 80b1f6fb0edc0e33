// What is drawn: a geometry with an effect. Shared between threads by reference, drawn on the draw thread.
#pragma once

#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"
#include "render/objects/IBaseInterface.h"

namespace VYR::Devices {

class IRenderItem : public ARefCounted, public IClone {
    VYR_INTERFACE(IRenderItem, ARefCounted, L"IRenderItem")
    virtual IRenderGeom* RenderGeometry() const;
    virtual void RenderGeometry(IRenderGeom*);
    virtual EffectInstance* EffectInst() const;
    virtual void EffectInst(EffectInstance*);
    /// The item's own matrix, applied before the node's; null = none.
    virtual SharedMatrix* WorldMatrix() const;
    virtual void WorldMatrix(SharedMatrix*);
    IRenderItem* Clone() override = 0;
    virtual bool NeedsMissingChannels() const;
    virtual void ValidateMissingChannels(AVertexFormat* required);
    virtual void Draw(ADrawContext&);
    /// This as the ordinary item, which nearly all are; null for others.
    virtual RenderItem* Ordinary() { return nullptr; }
};

} // namespace VYR::Devices
