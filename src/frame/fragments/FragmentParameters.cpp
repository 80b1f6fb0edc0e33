/*
 * Finds an input of a fragment by its name and hands the value to the setter of the input that
 * fits its C++ type. A name without an input ends the call with nothing changed and no sign to the
 * caller. The last two functions work the other way: they make a new parameter, put it in the
 * fragment's own list and return it for further use.
 */
#include "frame/fragments/FragmentParameters.h"

#include "render/fragments/AFragment.h"

using namespace VYR::Devices;
using namespace VYR::Objects;

namespace {

/// Calls `set` with the input of that name, when there is one.
template <typename Set>
void withInput(AFragment& fragment, const UString* name, Set set) {
    if (InParameter* input = fragment.Input(name))
        set(*input);
}

} // namespace

void setFragmentParameterString(AFragment& fragment, const UString* name, const std::wstring& value) {
    withInput(fragment, name, [&](InParameter& input) { input.AsString(value); });
}
void setFragmentParameterBool(AFragment& fragment, const UString* name, bool value) {
    withInput(fragment, name, [&](InParameter& input) { input.AsBool(value); });
}
void setFragmentParameterInt(AFragment& fragment, const UString* name, int value) {
    withInput(fragment, name, [&](InParameter& input) { input.AsInt(value); });
}
void setFragmentParameterFloat(AFragment& fragment, const UString* name, float value) {
    withInput(fragment, name, [&](InParameter& input) {
        // The type of the input is asked only here, since a float value may be meant for a double
        // input. The value is then widened, not made more exact: 0.1f arrives as about
        // 0.1000000015.
        if (input.Type() == kDouble)
            input.AsDouble(value);
        else
            input.AsFloat(value);
    });
}
void setFragmentParameterFloat2(AFragment& fragment, const UString* name, const float2& value) {
    withInput(fragment, name, [&](InParameter& input) { input.AsFloat2(value); });
}
void setFragmentParameterFloat3(AFragment& fragment, const UString* name, const float3& value) {
    withInput(fragment, name, [&](InParameter& input) { input.AsFloat3(value); });
}
void setFragmentParameterFloat4(AFragment& fragment, const UString* name, const float4& value) {
    withInput(fragment, name, [&](InParameter& input) { input.AsFloat4(value); });
}
void setFragmentParameterTarget(AFragment& fragment, const UString* name, ATarget* value) {
    withInput(fragment, name, [&](InParameter& input) { input.AsTarget(value); });
}
void setFragmentParameterCamera(AFragment& fragment, const UString* name, IRenderCamera* value) {
    withInput(fragment, name, [&](InParameter& input) { input.AsCamera(value); });
}
void setFragmentParameterWorld(AFragment& fragment, const UString* name, IWorld* value) {
    withInput(fragment, name, [&](InParameter& input) { input.AsWorld(value); });
}
void setFragmentParameterFloatArray(AFragment& fragment, const UString* name, const float* values, int count,
                                    bool notSharable) {
    withInput(fragment, name, [&](InParameter& input) {
        // Written at each call, false included, so the latest call decides and no earlier setting
        // lingers.
        input.IsNotSharableParam(notSharable);
        input.AsFloatArray(values, count);
    });
}

InParameter* newInParameter(AFragment& fragment, const UString* name, int type) {
    // The local AutoPtr lets go on return. The plain pointer handed back then rests on the
    // fragment's list, so a caller that outlives the fragment must hold a reference of its own.
    AutoPtr<InParameter> input = new InParameter(&fragment, name, type);
    fragment.Inputs()->Add(input.Get());
    return input.Get();
}
OutParameter* newOutParameter(AFragment& fragment, const UString* name, int type) {
    AutoPtr<OutParameter> output = new OutParameter(&fragment, name, type);
    fragment.Outputs()->Add(output.Get());
    return output.Get();
}
