// Base of the library's frame fragments that are written in C++.
#pragma once

#include "render/fragments/AProcFragment.h"
#include "render/objects/ClassFactory.h"

namespace VYR::Graphics {

template <class F>
class LibraryFragment : public AProcFragment {
public:
    void* GetInterface(const UString* id) override { return id == Own() ? this : AProcFragment::GetInterface(id); }
    const UString* ClassName() const override { return Own(); }
    AProcFragment* Clone() override { return new F(static_cast<const F&>(*this)); }
    static const UString* Own() {
        static const UString* const name = Intern(F::kName);
        return name;
    }
    static void Register(ClassFactory& factory) {
        if (!factory.Find(Own()))
            factory.AddObject(Own(), static_cast<IClone*>(new F));
    }

protected:
    /// Adds an input and answers its place. Members keep it, in the order of the inputs:
    ///     const int mCamera = In(L"camera", kCamera);
    /// A copy of the fragment takes both over, so leave its constructor to the compiler.
    int In(const wchar_t* name, int type) {
        const AutoPtr<InParameter> input = new InParameter(this, Intern(name), type);
        Inputs()->Add(input.Get());
        return Inputs()->Count() - 1;
    }
    /// With the value that it has unless another is given.
    template <class T>
    int In(const wchar_t* name, int type, const T& value) {
        const int place = In(name, type);
        Set(*AFragment::Input(place), value);
        return place;
    }
    /// Several; answers the first one's place.
    int In(std::initializer_list<const wchar_t*> names, int type) {
        const int first = Inputs()->Count();
        for (const wchar_t* name : names)
            In(name, type);
        return first;
    }
    OutParameter* Out(const wchar_t* name, int type) {
        AutoPtr<OutParameter> output = new OutParameter(this, Intern(name), type);
        Outputs()->Add(output.Get());
        return output.Get();
    }

private:
    static void Set(AParameter& input, bool value) { input.AsBool(value); }
    static void Set(AParameter& input, int value) { input.AsInt(value); }
    static void Set(AParameter& input, float value) { input.AsFloat(value); }
    static void Set(AParameter& input, const float3& value) { input.AsFloat3(value); }
    static void Set(AParameter& input, const float4& value) { input.AsFloat4(value); }
};

} // namespace VYR::Graphics
