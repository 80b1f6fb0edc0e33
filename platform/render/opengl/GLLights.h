// The lights that reach the mesh drawn next, as programs read them. Internal to the library; draw thread.
#pragma once

#include "render/device/ADrawContext.h"
#include "render/opengl/GLLamp.h"
#include "render/opengl/GLLightWebs.h"
#include "render/opengl/GLShaders.h"
#include "render/opengl/GLShadowMaps.h"

#include <array>
#include <vector>

namespace VYR::Devices {

class GLLights {
public:
    /// Makes the buffer that programs read.
    void Open();
    /// Whether others reach the mesh than the one before, or the same look different. What was drawn in their light
    /// must be done before the new ones are sent.
    bool Find(ADrawContext& context, const SimpleMesh& mesh);
    void Send(GLDevice& device);
    /// What programs are to be made for: GLShaders::Lighting.
    std::uint32_t Lighting() const { return mLighting; }
    /// By kind, in the order of their texture units.
    std::array<GLShadowMaps, 3>& ShadowMaps() { return mShadowMaps; }
    GLuint Webs() const { return mWebs.Texture(); }

private:
    void TakeMaps(GLDevice& device);
    /// Null for lights without one.
    const GLShadowMaps::Place* PlaceOf(LightInstance& light) const;
    GLShaders::Light Described(LightInstance& light);
    void AddShadow(LightInstance& light, GLShaders::Light& out, GLShaders::Shadow& shadow);

    /// With room for so many lights; the number is that of the buffer.
    template <int Most>
    void SendBlock(int number);

    std::array<GLuint, 2> mBuffers{}; ///< for a few lights and for many
    GLShaders::LightHead mHead;
    std::vector<GLShaders::Light> mLights; ///< those that reach the mesh
    std::vector<GLShaders::Shadow> mShadows;
    GraphicScheme* mScheme = nullptr;
    std::uint64_t mChange = ~0ull; ///< the last one of any light when the scheme was read
    int mCount = -1;
    bool mIsNew = false;              ///< since the lights were sent
    std::vector<GLLamp> mLamps;       ///< of the scheme
    Matrix4<double> mView, mBack;     ///< to eye space and from there
    std::vector<bool> mLit, mReached; ///< lights of the scheme: sent, and those that reach the mesh looked at
    std::uint32_t mLighting = 0;
    std::array<GLShadowMaps, 3> mShadowMaps;
    GLLightWebs mWebs;
};

} // namespace VYR::Devices
