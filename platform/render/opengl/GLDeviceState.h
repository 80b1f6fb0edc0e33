// What a device's files share. Internal to them; draw thread.
#pragma once

#include "render/opengl/GLBorders.h"
#include "render/opengl/GLDevice.h"
#include "render/opengl/GLImageTiles.h"
#include "render/opengl/GLLights.h"
#include "render/opengl/GLShaders.h"

#include <cstring>
#include <functional>
#include <limits>

namespace VYR::Devices {

constexpr std::uint32_t kPageSize = 4u << 20;
constexpr int kTextureUnits = GLShaders::kMaterialMaps + GLShaders::kMaxMaterialMaps;

inline void Switch(GLenum what, bool on) {
    if (on)
        glEnable(what);
    else
        glDisable(what);
}

struct GLDevice::State {
    GLuint program = 0, input = 0;
    bool depthTest = false, depthWrite = true, clamp = false;
    GLenum depthFunction = GL_LESS;
    int cull = kCullNone;
    bool blend = false;
    GLenum blendFactors[4] = {GL_ONE, GL_ZERO, GL_ONE, GL_ZERO};
    bool mirrored = false;
    GLMarks marks;
    bool colour = true, wire = false, smooth = false, restart = false;
    float2 offset; // of a pixel's slope, and what it is at most; 0: any
    bool scissor = false;
    int scissorBox[4] = {0, 0, 0, 0};
    int planes = 0;
    GLuint textures[kTextureUnits] = {}, samplers[kTextureUnits] = {};
    GLLights lights;
    GLImageTiles imageTiles;
    GLBorders borders;
    // Of vertex inputs, by name: what is attached to them.
    std::unordered_map<GLuint, Attached> attached;
    std::vector<WaitingBody> waiting;
    // Lines that bodies may hide by half, to be drawn once more when all bodies are there.
    std::vector<std::function<void()>> halfHidden;
};

// In the light of a sun with a map a pixel takes software OpenGL long. Such bodies first leave only their depths, and
// each pixel gets its colour once, when all that may hide it is there.
struct GLDevice::WaitingBody {
    Program* program;
    ADevMatrix clip, view;
    float4 colour, depths, side, extra[4];
    bool mirrored;
    int cull;
    float2 offset;
    const VertexInput* input;
    Attached attached;
    std::vector<std::shared_ptr<GLSlice>> held; // what is attached
    GLenum mode, indexType;
    GLint baseVertex;
    std::vector<std::pair<std::size_t, GLsizei>> parts; // first byte and number of their indices
};

struct GLDevice::Program {
    GLuint name = 0;
    // Values last sent, by location; the first component starts as a number that no caller sends.
    float values[GLShaders::kUniformCount][16];

    Program() {
        for (auto& value : values)
            value[0] = std::numeric_limits<float>::quiet_NaN();
    }
    bool Changes(int location, const float* data, std::size_t count) {
        if (std::memcmp(values[location], data, count * sizeof(float)) == 0)
            return false;
        std::memcpy(values[location], data, count * sizeof(float));
        return true;
    }
    void Set(int location, const ADevMatrix& matrix) {
        if (Changes(location, matrix.Data(), 16))
            glUniformMatrix4fv(location, 1, GL_FALSE, matrix.Data());
    }
    void Set(int location, const float4& value) {
        const float data[4] = {value.x, value.y, value.z, value.w};
        if (Changes(location, data, 4))
            glUniform4fv(location, 1, data);
    }
    // Four at a location.
    void Set(int location, std::span<const float> values) {
        for (std::size_t i = 0; i < values.size() && location < GLShaders::kUniformCount; i += 4, ++location) {
            float4 four;
            for (std::size_t k = i; k < std::min(i + 4, values.size()); ++k)
                four[static_cast<int>(k - i)] = values[k];
            Set(location, four);
        }
    }
};

} // namespace VYR::Devices
