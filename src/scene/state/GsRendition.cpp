/*
 * Pairs a shader with copy-on-write drawing data, whose version is drawn from one counter for the
 * whole process.
 */
#include "scene/state/GsRendition.h"

#include "older/KV_Renderer.h"

#include <atomic>

uint32_t GsRendition::nextVersion() {
    static std::atomic<uint32_t> version{0};
    return version.fetch_add(1) + 1;
}

GsRendition::GsRendition() : m_shader(KV_Shader::standard()) {}

GsRendition::GsRendition(const KV_Renderer_Data& renderer) : GsRendition() {
    const KV_Renderer_Options& options = renderer.options();
    setExtent(options.uses_local_coordinates ? options.local_extent : options.window_extent());
}

void GsRendition::setShader(const KV_Shader& shader) {
    if (m_shader == shader)
        return;
    // Called for the new version alone: the shader lies outside the versioned data, and
    // GsTraitsStack::flush would otherwise take the rendition for unchanged.
    writableMiscData();
    m_shader = shader;
}

GsRendition::MiscData& GsRendition::writableMiscData() {
    MiscData& data = m_netData.edit().misc.edit();
    data.version = nextVersion();
    return data;
}
