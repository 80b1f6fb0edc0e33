// Parts of surface effects: kept with their texts, never compiled or run; the effects draw what their graph stands for.
#pragma once

#include <vector>

#include "render/fragments/AFragment.h"

namespace VYR::Devices {

// Everything in it is constant and it is counted by reference, so several fragments can hold the
// same one without one changing it for the others.
class SourceImplementation : public ARefCounted {
    VYR_INTERFACE(SourceImplementation, ARefCounted, L"SourceImplementation")
    SourceImplementation(const KString& renderer, const KString& language, float major, float minor,
                         const KString& text, const KString& function)
        : Renderer(renderer), Language(language), Major(major), Minor(minor), Text(text), Function(function) {}

    const KString Renderer, Language;
    const float Major, Minor;
    const KString Text, Function;
};

class ShadeFragment : public AFragment {
    VYR_INTERFACE(ShadeFragment, AFragment, L"ShadeFragment")
    explicit ShadeFragment(int creationType = 0) : mCreationType(creationType) {}
    // Copies the list but not the sources in it: both fragments point to the same ones, while a
    // later AddSource reaches only the fragment it is called on.
    ShadeFragment(const ShadeFragment&) = default;
    ~ShadeFragment() override;
    ShadeFragment* Clone() override;
    int CreationType() const { return mCreationType; }
    // Keeps a reference to the source. Adding the same one twice lists it twice.
    void AddSource(SourceImplementation* source) { mSources.emplace_back(source); }

private:
    int mCreationType;
    std::vector<AutoPtr<SourceImplementation>> mSources;
};

} // namespace VYR::Devices
