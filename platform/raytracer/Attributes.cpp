/*
 * Hangs light and camera settings on render objects as counted attachments under one shared key.
 * Setting wraps a copy of the values in a Kept object; reading casts the attachment back to that
 * type and answers a pointer into it, not a copy.
 */
#include "raytracer/Attributes.h"

#include "render/device/ARenderCamera.h"
#include "render/effects/Lights.h"

namespace VYR::Lumex {

const Objects::UString* const EXTRA_COLOR_AND_ALPHA = Objects::Intern(L"EXTRA_COLOR_AND_ALPHA");

namespace {

template <class T>
struct Kept : Objects::ARefCounted {
    explicit Kept(const T& value) : value(value) {}
    const T value;
};

const Objects::UString* Key() {
    static const Objects::UString* const key = Objects::Intern(L"LumexAttributes");
    return key;
}

template <class T>
const T* Find(const Objects::AAttachable& object) {
    // The cast gives null both for a missing attachment and for one of another type.
    const auto* kept = dynamic_cast<const Kept<T>*>(object.RefCountedAttachment(Key()));
    return kept ? &kept->value : nullptr;
}

} // namespace

void Attributes::SetLightAttributes(Devices::LightInstance* light, const LightAttributes& attributes) {
    // An unchanged radius returns before Touch. Setting 0 on a light without attributes is still
    // stored, because absent means sharp shadows and 0 means none.
    if (!light || (Find<LightAttributes>(*light) && Find<LightAttributes>(*light)->value == attributes.value))
        return;
    light->SetRefCountedAttachment(Key(), new Kept<LightAttributes>(attributes));
    Devices::BasicLightProperties::Touch();
}
const Attributes::LightAttributes* Attributes::lightAttributes(const Devices::LightInstance& light) {
    return Find<LightAttributes>(light);
}
void Attributes::SetCameraAttributes(Devices::ARenderCamera* camera, const CameraAttributes& attributes) {
    if (camera)
        camera->SetRefCountedAttachment(Key(), new Kept<CameraAttributes>(attributes));
}
const Attributes::CameraAttributes* Attributes::cameraAttributes(const Devices::ARenderCamera& camera) {
    return Find<CameraAttributes>(camera);
}

} // namespace VYR::Lumex
