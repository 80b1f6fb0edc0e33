#pragma once

#include "common/GsCopyOnWrite.h"
#include "common/GsPtr.h"
#include "common/GsRefCounted.h"
#include "older/KV_Shader.h"
#include "older/KV_Values.h"

#include <array>
#include <cstdint>

class KV_Renderer_Data;

/// The shader in force with the drawing data that belongs to it, a value: copies share the data until they write it.
/// One heads each entry of a view's shading stack. The version tells whether anything has changed.
class GsRendition {
public:
    using ValuePair = std::array<uint32_t, 2>;
    using Extent = KV_Int_Rectangle;

    struct MiscData {
        uint32_t version = nextVersion();
        bool writeDepthBuffer = false;
        ValuePair valuePairB = {0xFF000000, 0xFFFFFFFF}; ///< the first word is the background colour
        ValuePair valuePairA = {0xFF000000, 0xFFFFFFFF};
        Extent extent = {};
        GsPtr<GsRefCounted> attachment;
    };
    struct NetData {
        GsCopyOnWrite<MiscData> misc;
    };

    GsRendition();
    /// Draws into the renderer's window, or into its local extent when it has one.
    explicit GsRendition(const KV_Renderer_Data& renderer);

    const KV_Shader& shader() const noexcept { return m_shader; }
    const MiscData& misc() const noexcept { return *m_netData->misc; }

    /// Each of these changes the version when the value differs.
    void setShader(const KV_Shader& shader);
    void setExtent(const Extent& extent) { set(&MiscData::extent, extent); }
    void setValuePairA(const ValuePair& pair) { set(&MiscData::valuePairA, pair); }
    void setValuePairB(const ValuePair& pair) { set(&MiscData::valuePairB, pair); }
    void setWriteDepthBuffer(bool on) { set(&MiscData::writeDepthBuffer, on); }

    /// The data for writing; it has a new version.
    MiscData& writableMiscData();

private:
    template <typename T>
    void set(T MiscData::*field, const T& value) {
        if (!(misc().*field == value))
            writableMiscData().*field = value;
    }
    static uint32_t nextVersion();

    KV_Shader m_shader;
    GsCopyOnWrite<NetData> m_netData;
};
