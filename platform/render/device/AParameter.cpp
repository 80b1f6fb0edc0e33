/*
 * Stores typed parameter values and lets one parameter feed others. Up to four numbers, or a raw
 * pointer, lie in the inline bytes, bigger values in a Large block made on the first write, and
 * objects in mObject. Setters check the kind and the read-only flag, store into this parameter,
 * then mark it and its followers as changed. Getters first climb to the top of the source chain
 * with Read, so a fed parameter answers its source's value and not its own. AParameterSet keeps
 * parameters in order and finds them by name or index.
 */
#include "render/device/AParameter.h"

#include "render/device/ARenderCamera.h"
#include "render/device/ASimpleTexture.h"
#include "render/device/DeviceStates.h"
#include "render/device/TextureInstance.h"
#include "render/scene/IWorld.h"
#include "render/traversal/ScriptPipeRenderer.h"

#include <algorithm>
#include <cstring>

namespace VYR::Devices {

namespace {

enum class Form { Bool, Int, Float, Double, None };
struct Layout {
    Form form;
    int count;
};

// How the inline value of a kind is laid out.
Layout LayoutOf(int type) {
    switch (type) {
    case kBool:
        return {Form::Bool, 1};
    case kInt:
        return {Form::Int, 1};
    case kInt2:
        return {Form::Int, 2};
    case kFloat:
        return {Form::Float, 1};
    case kFloat2:
        return {Form::Float, 2};
    case kFloat3:
    case kColor3:
        return {Form::Float, 3};
    case kFloat4:
    case kBox2:
        return {Form::Float, 4};
    case kDouble:
        return {Form::Double, 1};
    case kDouble4:
        return {Form::Double, 4};
    default:
        // None marks the kinds whose value is not inline numbers; the numeric setters ignore them
        // and the numeric getters read zeros.
        return {Form::None, 0};
    }
}

// Converting a double outside the range of int is undefined, so both ends are clamped: 3e9 gives
// 2147483647. NaN gives 0, and fractions are cut towards zero, so -2.7 gives -2.
int ToInt(double value) {
    if (!(value > -2147483648.0))
        return value == value ? -2147483647 - 1 : 0;
    return value < 2147483647.0 ? static_cast<int>(value) : 2147483647;
}

} // namespace

AParameter::AParameter(const UString* name, int type, int) : mName(name), mType(type) {
    // An unset box thus reads as a default SBox2. AsBox2 later treats these bytes as four floats,
    // so SBox2 must keep that layout.
    if (type == kBox2)
        new (mInline) SBox2();
}
AParameter::AParameter(const UString* name, bool, bool, bool) : mName(name), mType(kBool) {}

// The copy takes the value and flags but neither the source nor the followers. A fed parameter is
// copied with its own stored value; CopyValue is the one that reads through the chain.
AParameter::AParameter(const AParameter& other)
    : ARefCounted(other), ACategory(other), mName(other.mName), mType(other.mType), mFlags(other.mFlags),
      mNotSharable(other.mNotSharable), mReadOnly(other.mReadOnly), mObject(other.mObject) {
    std::memcpy(mInline, other.mInline, sizeof mInline);
    if (other.mLarge)
        mLarge = std::make_unique<Large>(*other.mLarge);
}

// Cuts the links on both sides, so that no source or follower is left pointing here. Former
// followers answer their own stored values again, without being marked as changed.
AParameter::~AParameter() {
    Feed(nullptr);
    for (AParameter* follower : mFollowers)
        follower->mSource = nullptr;
}

// Makes this parameter answer the value of source until it is fed by another or by null. A source
// that already reads from this one is refused and the old link stays, because a ring would keep
// Read and MarkFollowers running without end.
void AParameter::Feed(AParameter* source) {
    for (const AParameter* p = source; p; p = p->mSource)
        if (p == this)
            return; // never feeds itself
    // Leaving the old source first keeps a single entry when the same source is fed again.
    if (mSource)
        std::erase(mSource->mFollowers, this);
    mSource = source;
    if (source) {
        source->mFollowers.push_back(this);
        mFlags |= kChanged;
        MarkFollowers();
    }
}

// Answers the top of the chain: if A is fed by B and B by C, A reads C. The kind of C then
// applies, which may differ from A's.
const AParameter& AParameter::Read() const {
    const AParameter* p = this;
    while (p->mSource)
        p = p->mSource;
    return *p;
}

// The recursion ends because Feed admits no ring. Followers get kChanged but not kSet, as IsTrue
// looks for kSet at the top of the chain.
void AParameter::MarkFollowers() {
    for (AParameter* follower : mFollowers) {
        follower->mFlags |= kChanged;
        follower->MarkFollowers();
    }
}

void AParameter::MarkChanged() {
    mFlags |= kSet | kChanged;
    MarkFollowers();
}

void AParameter::AddFlags(std::uint32_t flags) {
    mFlags |= flags;
    if (flags & kChanged)
        MarkFollowers();
}

// Null for kinds without inline numbers. Writing through the address marks nothing, so the writer
// has to report it, for instance through AddFlags.
void* AParameter::Storage() { return LayoutOf(mType).form == Form::None ? nullptr : mInline; }

AParameter::Large& AParameter::Big() {
    if (!mLarge)
        mLarge = std::make_unique<Large>();
    return *mLarge;
}
// Reading a value that was never written makes no block. The empty one is static because getters
// return references into it.
const AParameter::Large& AParameter::Big() const {
    static const Large empty{};
    return mLarge ? *mLarge : empty;
}

// Converts the values to this parameter's own form. Surplus values are dropped and components not
// given keep their old value, so AsFloat on a kFloat3 changes x alone.
void AParameter::SetNumbers(const double* values, int count) {
    const Layout layout = LayoutOf(mType);
    if (layout.form == Form::None || mReadOnly)
        return;
    for (int i = 0; i < std::min(count, layout.count); ++i) {
        unsigned char* place = mInline;
        switch (layout.form) {
        case Form::Bool:
            place[i] = values[i] != 0;
            break;
        case Form::Int: {
            const int value = ToInt(values[i]);
            std::memcpy(place + i * 4, &value, 4);
            break;
        }
        case Form::Float: {
            const auto value = static_cast<float>(values[i]);
            std::memcpy(place + i * 4, &value, 4);
            break;
        }
        default:
            // Only doubles get here, as None has returned above.
            std::memcpy(place + i * 8, values + i, 8);
        }
    }
    MarkChanged();
}

// Converts by the kind of the parameter that Read finds. Components it lacks are 0, so a kFloat3
// of (1, 2, 3) reads as (1, 2, 3, 0).
void AParameter::GetNumbers(double (&values)[4]) const {
    const AParameter& p = Read();
    const Layout layout = LayoutOf(p.mType);
    std::fill(values, values + 4, 0.0);
    for (int i = 0; i < layout.count; ++i) {
        if (layout.form == Form::Bool) {
            values[i] = p.mInline[i] != 0;
        } else if (layout.form == Form::Int) {
            int value;
            std::memcpy(&value, p.mInline + i * 4, 4);
            values[i] = value;
        } else if (layout.form == Form::Float) {
            float value;
            std::memcpy(&value, p.mInline + i * 4, 4);
            values[i] = value;
        } else {
            std::memcpy(values + i, p.mInline + i * 8, 8);
        }
    }
}

// True needs a value that was set and is not empty. For numbers one non-zero component is enough,
// so (0, 0, 1) is true.
bool AParameter::IsTrue() const {
    const AParameter& p = Read();
    if (!(p.mFlags & kSet))
        return false;
    if (LayoutOf(p.mType).form != Form::None) {
        double values[4];
        GetNumbers(values);
        return std::any_of(values, values + 4, [](double value) { return value != 0; });
    }
    switch (p.mType) {
    case kString:
        return !p.Big().text.empty();
    case kStringList:
        return !p.Big().texts.empty();
    case kFloatArray:
        return !p.Big().floats.empty();
    case kPointer:
    case kSymbolEngine:
        return p.AsPointer() || p.mObject;
    case kBox3:
        return !p.Big().box.IsEmpty();
    case kMatrix:
        return true;
    default:
        return static_cast<bool>(p.mObject);
    }
}

// Takes the value that other answers but keeps this parameter's kind. Numbers convert among
// numeric kinds: a kInt2 of (3, 4) copied to a kFloat3 gives (3, 4, 0). Between numeric and other
// kinds nothing is copied.
void AParameter::CopyValue(const AParameter& other) {
    const AParameter& from = other.Read();
    // The second test is met when other is this parameter or is fed by it, so there is nothing to
    // copy.
    if (mReadOnly || &from == this)
        return;
    if (LayoutOf(mType).form != Form::None) {
        if (LayoutOf(from.mType).form == Form::None)
            return;
        if (from.mType == mType) {
            std::memcpy(mInline, from.mInline, sizeof mInline);
        } else {
            double values[4];
            from.GetNumbers(values);
            SetNumbers(values, 4);
        }
    } else if (LayoutOf(from.mType).form != Form::None) {
        return;
    } else if (from.mObject) {
        if (!SetObject(from.mObject.Get()))
            return;
    } else {
        mObject = nullptr;
        mLarge = from.mLarge ? std::make_unique<Large>(*from.mLarge) : nullptr;
        std::memcpy(mInline, from.mInline, sizeof mInline);
    }
    const bool set = (from.mFlags & kSet) != 0;
    MarkChanged();
    // MarkChanged has added kSet, which must go again if the copied value was never set.
    if (!set)
        mFlags &= ~kSet;
}

// The scalar setters all pass through double, which holds every int and float exactly.
void AParameter::AsBool(bool value) { AsDouble(value); }
void AParameter::AsInt(int value) { AsDouble(value); }
void AParameter::AsFloat(float value) { AsDouble(value); }
void AParameter::AsDouble(double value) { SetNumbers(&value, 1); }

double AParameter::AsDouble() const {
    double values[4];
    GetNumbers(values);
    return values[0];
}
bool AParameter::AsBool() const { return AsDouble() != 0; }
int AParameter::AsInt() const { return ToInt(AsDouble()); }
float AParameter::AsFloat() const {
    // A plain float is read directly, without the detour through four doubles.
    const AParameter& p = Read();
    if (p.mType != kFloat)
        return static_cast<float>(AsDouble());
    float value;
    std::memcpy(&value, p.mInline, sizeof value);
    return value;
}

void AParameter::AsFloat2(const float2& v) {
    const double values[2] = {v.x, v.y};
    SetNumbers(values, 2);
}
void AParameter::AsFloat3(const float3& v) {
    const double values[3] = {v.x, v.y, v.z};
    SetNumbers(values, 3);
}
void AParameter::AsFloat4(const float4& v) { AsDouble4(double4(v)); }
void AParameter::AsDouble4(const double4& v) {
    const double values[4] = {v.x, v.y, v.z, v.w};
    SetNumbers(values, 4);
}
void AParameter::AsInt2(const int2& v) {
    const double values[2] = {static_cast<double>(v.x), static_cast<double>(v.y)};
    SetNumbers(values, 2);
}
void AParameter::AsBox2(const SBox2& box) { AsFloat4({box.minX, box.minY, box.maxX, box.maxY}); }

float2 AParameter::AsFloat2() const {
    const double4 v = AsDouble4();
    return {static_cast<float>(v.x), static_cast<float>(v.y)};
}
float3 AParameter::AsFloat3() const {
    const double4 v = AsDouble4();
    return {static_cast<float>(v.x), static_cast<float>(v.y), static_cast<float>(v.z)};
}
float4 AParameter::AsFloat4() const { return float4(AsDouble4()); }
// The vector getters rest on this, so a kind without numbers yields zeros instead of an error.
double4 AParameter::AsDouble4() const {
    double v[4];
    GetNumbers(v);
    return {v[0], v[1], v[2], v[3]};
}
int2 AParameter::AsInt2() const {
    const double4 v = AsDouble4();
    return {ToInt(v.x), ToInt(v.y)};
}
SBox2 AParameter::AsBox2() const {
    const float4 v = AsFloat4();
    return {v.x, v.y, v.z, v.w};
}

// The kind must match exactly, as no conversion exists for the large values. A mismatch or a
// read-only parameter leaves the value alone, and the caller is not told.
void AParameter::AsBox3(const SBox3& value) {
    if (mType != kBox3 || mReadOnly)
        return;
    Big().box = value;
    MarkChanged();
}
SBox3 AParameter::AsBox3() const { return Read().Big().box; }

void AParameter::AsMatrix(const ADevMatrix& value) {
    if (mType != kMatrix || mReadOnly)
        return;
    Big().matrix = value;
    MarkChanged();
}
ADevMatrix AParameter::AsMatrix() const { return Read().Big().matrix; }

void AParameter::AsFloatArray(const float* values, int count) {
    if (mType != kFloatArray || mReadOnly)
        return;
    // A negative count is taken as 0 and stores an empty array.
    Big().floats.assign(values, values + std::max(count, 0));
    MarkChanged();
}
// The reference leads into the block of the parameter that Read finds, so copy what must outlast
// the next write there.
const std::vector<float>& AParameter::AsFloatArray() const { return Read().Big().floats; }

void AParameter::AsString(const KString& value) {
    if (mType != kString || mReadOnly)
        return;
    Big().text = value;
    MarkChanged();
}
const KString& AParameter::AsString() const { return Read().Big().text; }

void AParameter::AsStringList(const std::vector<KString>& value) {
    if (mType != kStringList || mReadOnly)
        return;
    Big().texts = value;
    MarkChanged();
}
const std::vector<KString>& AParameter::AsStringList() const { return Read().Big().texts; }

// Objects go where their class fits.
bool AParameter::SetObject(ARefCounted* value) {
    if (mReadOnly)
        return false;
    // Tests the real class of the object, so a derived class fits too. The last three kinds take
    // any counted object.
    const auto fits = [&] {
        switch (mType) {
        case kTarget:
            return dynamic_cast<ATarget*>(value) != nullptr;
        case kCamera:
            return dynamic_cast<IRenderCamera*>(value) != nullptr;
        case kWorld:
            return dynamic_cast<IWorld*>(value) != nullptr;
        case kTexture:
        case kTexture1:
        case kTexture5:
        case kTexture6:
            return dynamic_cast<TextureInstance*>(value) != nullptr;
        case kRenderer:
            return dynamic_cast<ScriptPipeRenderer*>(value) != nullptr;
        case kSampler:
            return dynamic_cast<ASamplerState*>(value) != nullptr;
        case kCountedObject:
        case kSymbolEngine:
        case kPointer:
            return true;
        default:
            return false;
        }
    };
    // Null is accepted by each kind without inline numbers, and clears both the object and kSet.
    if (value ? !fits() : LayoutOf(mType).form != Form::None)
        return false;
    mObject = value;
    MarkChanged();
    if (!value)
        mFlags &= ~kSet;
    return true;
}

// The typed setters drop the answer of SetObject, so an object of the wrong class changes nothing.
// The typed getters cast again and give null when the source holds another class.
void AParameter::AsTarget(ATarget* value) { SetObject(value); }
ATarget* AParameter::AsTarget() const { return dynamic_cast<ATarget*>(AsCountedObject()); }
void AParameter::AsCamera(IRenderCamera* value) { SetObject(value); }
IRenderCamera* AParameter::AsCamera() const { return dynamic_cast<IRenderCamera*>(AsCountedObject()); }
void AParameter::AsWorld(IWorld* value) { SetObject(value); }
IWorld* AParameter::AsWorld() const { return dynamic_cast<IWorld*>(AsCountedObject()); }
void AParameter::AsTexture(TextureInstance* value) { SetObject(value); }
TextureInstance* AParameter::AsTexture() const { return dynamic_cast<TextureInstance*>(AsCountedObject()); }
void AParameter::AsRenderer(ScriptPipeRenderer* value) { SetObject(value); }
ScriptPipeRenderer* AParameter::AsRenderer() const { return dynamic_cast<ScriptPipeRenderer*>(AsCountedObject()); }
void AParameter::AsSampler(ASamplerState* value) { SetObject(value); }
ASamplerState* AParameter::AsSampler() const { return dynamic_cast<ASamplerState*>(AsCountedObject()); }
void AParameter::AsCountedObject(ARefCounted* value) { SetObject(value); }
ARefCounted* AParameter::AsCountedObject() const { return Read().mObject.Get(); }

// Only the address is kept, so the caller must keep its target alive. Null counts as not set.
void AParameter::AsPointer(void* value) {
    if (mReadOnly || (mType != kPointer && mType != kSymbolEngine))
        return;
    std::memcpy(mInline, &value, sizeof value);
    MarkChanged();
    if (!value)
        mFlags &= ~kSet;
}
void* AParameter::AsPointer() const {
    const AParameter& p = Read();
    // Without this test the bytes of a number could be read as an address.
    if (p.mType != kPointer && p.mType != kSymbolEngine)
        return nullptr;
    void* value;
    std::memcpy(&value, p.mInline, sizeof value);
    return value;
}

// Null is ignored, but names are not compared: of two parameters with one name, Index finds the
// first.
void AParameterSet::Add(AParameter* parameter) {
    if (parameter)
        mParameters.emplace_back(parameter);
}
// Later parameters move down, so indexes taken before are stale.
void AParameterSet::Remove(AParameter* parameter) {
    std::erase_if(mParameters, [&](const AutoPtr<AParameter>& entry) { return entry.Get() == parameter; });
}
// Compares the addresses of names, not their text, so the caller has to pass the same UString
// object.
int AParameterSet::Index(const UString* name) const {
    for (std::size_t i = 0; i < mParameters.size(); ++i)
        if (mParameters[i]->Name() == name)
            return static_cast<int>(i);
    return -1;
}
// An index out of range gives null, so the -1 of Index can be passed straight in.
AParameter* AParameterSet::operator[](int index) const {
    return index >= 0 && index < Count() ? mParameters[static_cast<std::size_t>(index)].Get() : nullptr;
}

} // namespace VYR::Devices
