/*
 * Turns a rasterizer description into a shared device state and, on top of that, a shared override
 * object. The description is packed into a short binary key, the device's render state cache is
 * searched under it, and a state is made and added on a miss. An override is looked for in the
 * recent answers first, then by way of that state in a map.
 */
#include "rendernodes/styles/GsRasterizerOverrides.h"

#include "common/GsNames.h"

#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"

using namespace VYR::Devices;

ARasterizerState* GsRasterizerOverrides::stateFor(AVirtualDevice* device,
                                                  const GsRasterizerStateDescription& description) {
    if (!device)
        return nullptr;
    uint8_t record[10];
    const size_t length = writeRasterizerStateKey(record, description);
    const UString* key = internBinaryKey(GsName::kRasterizerStateOverride, record, length);
    RenderStateCache& states = *device->Caches()->RenderStates();
    if (IDeviceState* known = states.Find(key))
        return static_cast<ARasterizerState*>(known);

    AutoPtr<ARasterizerState> state = new ARasterizerState(device);
    state->Name(key);
    RasterizerDesc& fields = state->Desc;
    fields.Fill = 3;
    fields.Cull = description.mode;
    fields.Third = 4;
    fields.Fourth = 1.0f;
    fields.Smooth = !description.faceted;
    fields.Scissor = false;
    fields.DepthClip = true;
    fields.Multisample = description.renditionModeIsNotOne;
    fields.Mask |= 0x1AF;
    states.Add(state.Get());
    return state.Get();
}

GsRasterizerOverride* GsRasterizerOverrides::overrideFor(AVirtualDevice* device,
                                                         const GsRasterizerStateDescription& description) {
    if (!device)
        return nullptr;
    // The serial of the caches belongs to the key, so an answer remembered for one set of caches
    // is not given out for another.
    return m_recent.get({device->Caches()->Serial(), description}, [&](const Key&) {
        ARasterizerState* state = stateFor(device, description);
        AutoPtr<GsRasterizerOverride>& known = m_overrides[state];
        if (!known)
            known = new GsRasterizerOverride(state);
        return known.Get();
    });
}
