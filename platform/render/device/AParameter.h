// Named, typed values of fragments, agents, stages and effects. One thread at a time: that of the owner.
#pragma once

#include "render/geometry/Matrix4.h"
#include "render/geometry/SBox.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"

#include <memory>
#include <vector>

namespace VYR::Devices {

enum EParameterType : int {
    kBool = 2,
    kInt = 3,
    kFloat = 5,
    kFloat2 = 6,
    kFloat3 = 7,
    kFloat4 = 8,
    kColor3 = 11,
    kTexture1 = 13,
    kTexture = 14,
    kTexture6 = 15,
    kTexture5 = 16,
    kSymbolEngine = 18,
    kCountedObject = 19,
    kString = 20,
    kBox2 = 24,
    kCamera = 25,
    kWorld = 27,
    kTarget = 32,
    kRenderer = 34,
    kDouble = 45,
    kDouble4 = 48,
    kBox3 = 100,
    kFloatArray = 101,
    kMatrix = 102,
    kSampler = 103,
    kStringList = 104,
    kPointer = 105,
    kInt2 = 106
};

class ACategory {
public:
    void Category(const UString* category) { mCategory = category; }
    const UString* Category() const { return mCategory; }

private:
    const UString* mCategory = nullptr;
};

class AParameter : public ARefCounted, public ACategory {
public:
    // Or these in after a raw write through Storage().
    static constexpr std::uint32_t kSetAndChanged = 0x10000040;

    AParameter(const UString* name, int type, int arraySize = 0);
    AParameter(const UString* name, bool, bool, bool);
    AParameter(const AParameter& other);
    AParameter& operator=(const AParameter&) = delete;
    ~AParameter() override;

    const UString* Name() const { return mName; }
    void Name(const UString* name) { mName = name; }
    int Type() const { return mType; }

    // Inline value for raw writes; null for kinds that have none.
    void* Storage();
    std::uint32_t Flags() const { return Read().mFlags; }
    void AddFlags(std::uint32_t flags);
    bool IsSet() const { return (Read().mFlags & kSet) != 0; }
    bool IsChanged() const { return (mFlags & kChanged) != 0; }
    void ClearChanged() { mFlags &= ~kChanged; }
    bool IsTrue() const;
    void CopyValue(const AParameter& other);

    void IsNotSharableParam(bool own) { mNotSharable = own; }
    bool IsNotSharableParam() const { return mNotSharable; }

    // Setters mark the value set and changed. A number of another kind is converted, anything else ignored.
    void AsBool(bool value);
    bool AsBool() const;
    void AsInt(int value);
    int AsInt() const;
    void AsFloat(float value);
    float AsFloat() const;
    void AsDouble(double value);
    double AsDouble() const;
    void AsFloat2(const float2& value);
    float2 AsFloat2() const;
    void AsFloat3(const float3& value);
    float3 AsFloat3() const;
    void AsFloat4(const float4& value);
    float4 AsFloat4() const;
    void AsDouble4(const double4& value);
    double4 AsDouble4() const;
    void AsInt2(const int2& value);
    int2 AsInt2() const;
    void AsBox2(const SBox2& value);
    SBox2 AsBox2() const;
    void AsBox3(const SBox3& value);
    SBox3 AsBox3() const;
    void AsMatrix(const ADevMatrix& value);
    ADevMatrix AsMatrix() const;

    void AsFloatArray(const float* values, int count);
    const std::vector<float>& AsFloatArray() const;
    void AsString(const KString& value);
    const KString& AsString() const;
    void AsStringList(const std::vector<KString>& value);
    const std::vector<KString>& AsStringList() const;

    // These hold a reference; null unsets.
    void AsTarget(ATarget* value);
    ATarget* AsTarget() const;
    void AsCamera(IRenderCamera* value);
    IRenderCamera* AsCamera() const;
    void AsWorld(IWorld* value);
    IWorld* AsWorld() const;
    void AsTexture(TextureInstance* value);
    TextureInstance* AsTexture() const;
    void AsRenderer(ScriptPipeRenderer* value);
    ScriptPipeRenderer* AsRenderer() const;
    void AsSampler(ASamplerState* value);
    ASamplerState* AsSampler() const;
    void AsCountedObject(ARefCounted* value);
    ARefCounted* AsCountedObject() const;

    // An object that the caller owns.
    void AsPointer(void* value);
    void* AsPointer() const;

protected:
    // While fed, getters answer the source's value; the own value is kept, unseen. The source isn't held: when it goes,
    // the parameter reads its own value again.
    void Feed(AParameter* source);
    AParameter* Feeder() const { return mSource; }
    void ReadOnly(bool readOnly) { mReadOnly = readOnly; }

private:
    static constexpr std::uint32_t kSet = 0x10000000, kChanged = 0x40;
    struct Large {
        ADevMatrix matrix;
        SBox3 box;
        std::vector<float> floats;
        KString text;
        std::vector<KString> texts;
    };

    const AParameter& Read() const;
    void MarkChanged();
    void MarkFollowers();
    void SetNumbers(const double* values, int count);
    void GetNumbers(double (&values)[4]) const;
    bool SetObject(ARefCounted* value);
    Large& Big();
    const Large& Big() const;

    const UString* mName;
    int mType;
    std::uint32_t mFlags = 0;
    bool mNotSharable = false, mReadOnly = false;
    alignas(8) unsigned char mInline[32] = {};
    std::unique_ptr<Large> mLarge;
    AutoPtr<ARefCounted> mObject;
    AParameter* mSource = nullptr;
    std::vector<AParameter*> mFollowers;
};

class OutParameter : public AParameter {
public:
    OutParameter(AFragment* owner, const UString* name, int type, int arraySize = 0)
        : AParameter(name, type, arraySize), mOwner(owner) {}
    OutParameter(const OutParameter& other) = default;

    // The part that writes it, never an enclosing graph; not held.
    AFragment* Owner() const { return mOwner; }
    void Owner(AFragment* owner) { mOwner = owner; }

    // Cache output of a style fragment; the first key is its class name or a tag.
    void IsCached(bool cached) { mCached = cached; }
    bool IsCached() const { return mCached; }
    std::vector<const UString*>& Keys() { return mKeys; }

private:
    AFragment* mOwner;
    bool mCached = false;
    std::vector<const UString*> mKeys;
};

class InParameter : public AParameter {
public:
    InParameter(AFragment* owner, const UString* name, int type, int arraySize = 0, int subKind = 0)
        : AParameter(name, type, arraySize), mOwner(owner) {}
    InParameter(const InParameter& other) = default; // the copy isn't fed

    // The fragment whose inputs list it; not held.
    AFragment* Owner() const { return mOwner; }
    void Owner(AFragment* owner) { mOwner = owner; }
    OutParameter* Source() const { return static_cast<OutParameter*>(Feeder()); }
    void Source(OutParameter* source) { Feed(source); }

    const UString* Semantic() const { return mSemantic; }
    void Semantic(const UString* semantic) { mSemantic = semantic; }

private:
    AFragment* mOwner;
    const UString* mSemantic = nullptr;
};

// Ordered parameters; names are looked up in the parameters themselves, as these can be renamed.
class AParameterSet : public ARefCounted {
public:
    AParameterSet() = default;
    void Add(AParameter* parameter);
    void Remove(AParameter* parameter);
    int Count() const { return static_cast<int>(mParameters.size()); }
    int Index(const UString* name) const;
    AParameter* operator[](int index) const;
    AParameter* operator[](const UString* name) const { return (*this)[Index(name)]; }

private:
    std::vector<AutoPtr<AParameter>> mParameters;
};

} // namespace VYR::Devices
