// Draws whole pictures from others: the passes of effects on the finished scene. Draw thread.
#pragma once

#include <vector>

#include "render/Forward.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Graphics {

class PicturePainter {
public:
    explicit PicturePainter(ScriptInterpreter& interpreter) : mInterpreter(interpreter) {}

    using Pictures = std::vector<AutoPtr<TextureInstance>>;
    static AutoPtr<TextureInstance> Of(ATarget*);
    /// The stock effect of that name, over all of the target, which is none of the pictures.
    void Draw(const wchar_t* effect, ATarget* to, const Pictures&, const std::vector<float>& values) const;
    /// A temporary target of the same size and format, null without memory.
    ATarget* Like(const ATarget*) const;
    /// Lets each pixel shine on its neighbours, by weights whose middle one is its own; over the picture or in its
    /// place. Answers a temporary target, or the picture when there is nothing to do.
    ATarget* Spread(ATarget* picture, const std::vector<float>& weights, float threshold, bool over) const;
    /// Weights of a soft spot.
    static std::vector<float> Bell(float radius);
    /// What the effects that read a picture of depths have to know of the camera that made it.
    static std::vector<float> DepthValues(const ARenderCamera&, const ATarget& depth);

private:
    ScriptInterpreter& mInterpreter;
};

} // namespace VYR::Graphics
