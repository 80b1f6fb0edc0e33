#pragma once

#include "render/Forward.h"
#include "render/geometry/Vec.h"

#include <string>

/// Values for the named inputs of fragments. A name that the fragment lacks is ignored, so that one set of values
/// serves fragments and graphs that have only some of the inputs. For the thread that owns the fragment.
void setFragmentParameterString(VYR::Devices::AFragment& fragment, const VYR::Objects::UString* name,
                                const std::wstring& value);
void setFragmentParameterBool(VYR::Devices::AFragment& fragment, const VYR::Objects::UString* name, bool value);
void setFragmentParameterInt(VYR::Devices::AFragment& fragment, const VYR::Objects::UString* name, int value);
void setFragmentParameterFloat(VYR::Devices::AFragment& fragment, const VYR::Objects::UString* name, float value);
void setFragmentParameterFloat2(VYR::Devices::AFragment& fragment, const VYR::Objects::UString* name,
                                const VYR::Objects::float2& value);
void setFragmentParameterFloat3(VYR::Devices::AFragment& fragment, const VYR::Objects::UString* name,
                                const VYR::Objects::float3& value);
void setFragmentParameterFloat4(VYR::Devices::AFragment& fragment, const VYR::Objects::UString* name,
                                const VYR::Objects::float4& value);
void setFragmentParameterTarget(VYR::Devices::AFragment& fragment, const VYR::Objects::UString* name,
                                VYR::Devices::ATarget* value);
void setFragmentParameterCamera(VYR::Devices::AFragment& fragment, const VYR::Objects::UString* name,
                                VYR::Devices::IRenderCamera* value);
void setFragmentParameterWorld(VYR::Devices::AFragment& fragment, const VYR::Objects::UString* name,
                               VYR::Objects::IWorld* value);
/// Not sharable: a graph keeps this input apart from others of the same name.
void setFragmentParameterFloatArray(VYR::Devices::AFragment& fragment, const VYR::Objects::UString* name,
                                    const float* values, int count, bool notSharable);

/// Adds an input or output of an EParameterType to a fragment that is being built in code; the fragment owns it.
VYR::Devices::InParameter* newInParameter(VYR::Devices::AFragment& fragment, const VYR::Objects::UString* name,
                                          int type);
VYR::Devices::OutParameter* newOutParameter(VYR::Devices::AFragment& fragment, const VYR::Objects::UString* name,
                                            int type);
