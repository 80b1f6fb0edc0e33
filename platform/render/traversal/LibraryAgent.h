// Base of the library's agents: name, clone and typed inputs.
#pragma once

#include "render/objects/ClassFactory.h"
#include "render/traversal/AAgent.h"

namespace VYR::Graphics {

// A is the derived class itself; it supplies kName and a default constructor.
template <class A>
class LibraryAgent : public AAgent {
public:
    // Compares pointers, so the id has to be an interned string.
    void* GetInterface(const UString* id) override { return id == Name() ? this : AAgent::GetInterface(id); }
    const UString* ClassName() const override { return Name(); }
    // Makes a fresh agent with default settings; nothing of this one is carried over.
    AAgent* Clone() override { return new A; }

    static const UString* Name() {
        static const UString* const name = Intern(A::kName);
        return name;
    }
    // The registered object is a prototype, handed over as its IClone part.
    static void Register(ClassFactory& factory) { factory.AddObject(Name(), static_cast<IClone*>(new A)); }

protected:
    AParameter* AddInput(const wchar_t* name, int type) {
        AutoPtr<AParameter> input = new AParameter(Intern(name), type);
        static const UString* const stages = Intern(L"Stages");
        input->Category(stages);
        Inputs()->Add(input.Get());
        return input.Get();
    }
};

} // namespace VYR::Graphics
