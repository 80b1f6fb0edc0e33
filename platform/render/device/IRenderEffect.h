// Effects: how items look, one a name and device. An instance is one set of values for an effect, shared by items and
// compared by pointer. Effects belong to the draw thread, instances can be made on any.
#pragma once

#include "render/device/AParameter.h"
#include "render/device/ASimpleTexture.h"
#include "render/objects/AAttachable.h"

#include <atomic>

namespace VYR::Devices {

// Carries a set of shader values: base of effect instances and lights.
class AFragmentInstanceBase : public ARefCounted {
public:
    AFragmentInstanceBase() = default;
    AFragmentInstanceBase(const AFragmentInstanceBase& other);

    const UString* Name() const { return mName; }
    void Name(const UString* name) { mName = name; }
    AParameterSet& Parameters() { return mParameters; }
    // Index -1: all. Values are sent again when the stamp is newer than what was drawn.
    void StampModified(int index, int frame) { mStamp = frame; }
    int Stamp() const { return mStamp; }

protected:
    AParameterSet mParameters;

private:
    const UString* mName = nullptr;
    int mStamp = 0;
};

class IRenderEffect : public ARefCounted {
public:
    // Borrowed; the instance may be null.
    virtual AVertexFormat* RequiredVertexFormat(EffectInstance* instance) = 0;
    virtual EffectInstance* CreateInstance() = 0; // any thread
    virtual void Activate(ADrawContext& context, bool) = 0;
    virtual void Terminate(ADrawContext& context) = 0;
    virtual void Update(ADrawContext& context, EffectInstance* instance) = 0;
    virtual int GetPassCount(ADrawContext& context) = 0;
    virtual void ActivatePass(ADrawContext& context, int pass) = 0;
    virtual IRenderEffect* CloneEffect(AVirtualDevice* device) = 0;
};

class ARenderEffect : public IRenderEffect,
                      public IDeviceResource,
                      public ICacheableResource,
                      public AAttachable,
                      public NetObjectCountImpl<ARenderEffect> {
public:
    struct Declaration {
        const UString* name;
        int type;
    };

    explicit ARenderEffect(AVirtualDevice* device) : mDevice(device) {}
    int CurObjectCount() const override { return mNetObjectCount; }

    const UString* Name() const { return mName; }
    void Name(const UString* name) { mName = name; }
    int NextInstanceNumber() { return mNextNumber++; }
    // Between Activate and Terminate; a second Activate does nothing.
    bool IsActive() const { return mActive; }
    // Index in order of declaration.
    int DeclareParameter(const UString* name, int type, int subtype = 0);
    int ParameterIndex(const UString* name) const;
    const std::vector<Declaration>& Declarations() const { return mDeclarations; }
    AVirtualDevice* Device() const { return mDevice; }

    AVertexFormat* RequiredVertexFormat(EffectInstance* instance) override;
    EffectInstance* CreateInstance() override;
    void Activate(ADrawContext& context, bool) override;
    void Terminate(ADrawContext& context) override;
    void Update(ADrawContext& context, EffectInstance* instance) override;
    int GetPassCount(ADrawContext& context) override;
    void ActivatePass(ADrawContext& context, int pass) override;
    IRenderEffect* CloneEffect(AVirtualDevice* device) override;

protected:
    AVirtualDevice* mDevice; // owner of the cache that holds the effect

private:
    const UString* mName = nullptr;
    std::atomic<int> mNextNumber{0};
    bool mActive = false;
    std::vector<Declaration> mDeclarations;
};

class EffectInstance : public AFragmentInstanceBase,
                       public ITextures,
                       public IValueEquals<EffectInstance>,
                       public IClone,
                       public IDeviceResource,
                       public AAttachable,
                       public NetObjectCountImpl<EffectInstance> {
    VYR_INTERFACE(EffectInstance, AFragmentInstanceBase, L"EffectInstance")
    // Makes a value for each parameter that the effect declares.
    EffectInstance(IRenderEffect* effect, int number);
    EffectInstance(const EffectInstance& other);
    ~EffectInstance() override;
    int CurObjectCount() const override { return NetObjectCountImpl<EffectInstance>::mNetObjectCount; }

    IRenderEffect* Effect() const { return mEffect.Get(); }
    int Number() const { return mNumber; }

    // Null when there is none; setting one marks it dirty.
    AParameter* Parameter(int index) { return mParameters[index]; }
    AParameter* Parameter(const UString* name) { return mParameters[name]; }
    bool IsDirty() const;
    bool IsDirty(int index) const;
    void ClearDirty();

    // Slot for the nested effect's own instance, exchanged atomically.
    EffectInstance* Nested() const { return mNested; }
    void Nested(EffectInstance* local);

    // Names colour and texture fields only when this instance uses them. Equal needs, same object.
    virtual AVertexFormat* RequiredVertexFormat(const void* shaderStage = nullptr);
    // True when the drawn alpha can be below 1.
    virtual bool IsTransparent(ADrawContext& context, int traversalValue);
    EffectInstance* Clone() override;

protected:
    const AParameter* Read(int index) const { return mParameters[index]; }

private:
    AutoPtr<IRenderEffect> mEffect;
    int mNumber;
    std::atomic<EffectInstance*> mNested{nullptr};
};

} // namespace VYR::Devices
