/*
 * Draws full-screen passes that read pictures and write one target, and computes the numbers such
 * passes need. Draw is the common step: it binds the pictures and values to a named effect, sets
 * the targets and device state, and draws. Spread builds a two-pass filter on it with temporary
 * targets from Like, and takes a list of weights such as Bell makes. DepthValues condenses a
 * camera's projection into four floats.
 */
#include "render/fragments/PicturePainter.h"

#include <algorithm>
#include <cmath>

#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/DrawManager.h"
#include "render/device/IRenderEffect.h"
#include "render/device/StateSetter.h"
#include "render/device/TextureInstance.h"
#include "render/fragments/ScriptInterpreter.h"

namespace VYR::Graphics {

// A null target gives a null instance, so an absent picture can still hold its place in the list.
AutoPtr<TextureInstance> PicturePainter::Of(ATarget* target) { return target ? new TextureInstance(target) : nullptr; }

// Without a context, device, effect or target it returns before touching any state. Otherwise the
// depth and color bindings are left changed on return; only the setter's states are restored.
void PicturePainter::Draw(const wchar_t* effectName, ATarget* to, const Pictures& pictures,
                          const std::vector<float>& values) const {
    ADrawContext* context = mInterpreter.DrawContext();
    AVirtualDevice* device = context ? context->VirtualDevice() : nullptr;
    IRenderEffect* effect = device ? device->Caches()->Effects()->Find(Intern(effectName)) : nullptr;
    if (!effect || !to)
        return;
    const AutoPtr<EffectInstance> instance = effect->CreateInstance();
    // Pictures go by position, so their order must match the effect's first parameters; the
    // numbers go by name.
    for (std::size_t i = 0; i < pictures.size(); ++i)
        instance->Parameter(static_cast<int>(i))->AsTexture(pictures[i].Get());
    static const UString* const valuesName = Intern(L"values");
    instance->Parameter(valuesName)->AsFloatArray(values.data(), static_cast<int>(values.size()));
    mInterpreter.BindDepth(nullptr); // it may have other samples, or be one of the pictures
    mInterpreter.BindColor(to);
    StateSetter setter(device);
    setter.DepthEnable(false);
    setter.DepthWrite(false);
    setter.BlendEnable(false);
    setter.CullMode(kCullNone);
    setter.Commit();
    DrawManager().DrawFullScreen(*context, instance.Get());
    setter.Restore();
}

ATarget* PicturePainter::Like(const ATarget* target) const {
    return target ? mInterpreter.TemporaryTarget(target->Width(), target->Height(), target->Format(), 1) : nullptr;
}

// Filters across, then down, and returns the last target drawn. That is the scene itself when the
// weights are empty, their sum is not positive, or a temporary target can't be had.
ATarget* PicturePainter::Spread(ATarget* scene, const std::vector<float>& weights, float threshold, bool over) const {
    float sum = 0;
    for (float weight : weights)
        sum += weight;
    const std::size_t middle = weights.size() / 2;
    if (weights.empty() || sum <= 0)
        return scene;
    ATarget* picture = scene;
    for (const bool across : {true, false}) {
        ATarget* next = Like(scene);
        if (!next)
            return scene;
        // Only the middle weight and those after it are sent, at most 36, so the list should be
        // symmetric. Weights 1, 2, 1 have the sum 4: the first pass gets 0.5, 0.25 and the second
        // 2, 1.
        std::vector<float> values =
            across ? std::vector<float>{0, 1, 0, threshold} : std::vector<float>{over ? 1.0f : 0.0f, 0, 1, 0};
        // The weights' sum is the strength of the whole, which counts once.
        for (std::size_t i = 0; i < 36 && middle + i < weights.size(); ++i)
            values.push_back(across ? weights[middle + i] / sum : weights[middle + i]);
        Draw(L"Spread", next, {Of(picture), Of(over && !across ? scene : nullptr)}, values);
        picture = next;
    }
    return picture;
}

std::vector<float> PicturePainter::DepthValues(const ARenderCamera& camera, const ATarget& depth) {
    const Matrix4<double> m = camera.ProjectionMatrix();
    // The height one pixel covers at depth 1 in a perspective view, or at any depth in a parallel
    // one: with m[1][1] = 1 and 1000 rows it is 0.002.
    const double pixel = 2 / (std::abs(m.m[1][1]) * depth.Height());
    return {static_cast<float>(m.m[2][2]), static_cast<float>(m.m[3][2]), m.m[2][3] == 0 ? 1.0f : 0.0f,
            static_cast<float>(pixel)};
}

std::vector<float> PicturePainter::Bell(float radius) {
    // A reach of 35 gives 71 weights, whose middle and one side are just the 36 that Spread sends.
    const int reach = std::min(static_cast<int>(std::ceil(radius)), 35);
    std::vector<float> weights;
    float sum = 0;
    // At the radius the weight falls to exp(-2), about 0.14 of the middle one. Radius 2 gives five
    // weights summing to about 2.48, so the middle becomes about 0.40.
    for (int i = -reach; i <= reach; ++i)
        sum += weights.emplace_back(std::exp(-2 * float(i * i) / (radius * radius)));
    for (float& weight : weights)
        weight /= sum;
    return weights;
}

} // namespace VYR::Graphics
