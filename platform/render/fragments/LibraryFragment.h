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
    InParameter* In(const wchar_t* name, int type) {
        AutoPtr<InParameter> input = new InParameter(this, Intern(name), type);
        Inputs()->Add(input.Get());
        return input.Get();
    }
    OutParameter* Out(const wchar_t* name, int type) {
        AutoPtr<OutParameter> output = new OutParameter(this, Intern(name), type);
        Outputs()->Add(output.Get());
        return output.Get();
    }
};

} // namespace VYR::Graphics
