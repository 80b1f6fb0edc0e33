/// One texture channel of a material; copies share the texture.
#pragma once
#include "host/ZxGiMapper.h"
#include "host/ZxGiMaterialTexture.h"
#include <memory>

class ZxGiMaterialMap {
public:
    static const ZxGiMaterialMap kNull; // stands for an emptied channel

    /// 0 scene, 1 file, 2 procedural.
    uint32_t source() const { return m_source; }
    void setSource(uint32_t source) { m_source = source; }
    double blendFactor() const { return m_blendFactor; }
    void setBlendFactor(double factor) { m_blendFactor = factor; }
    /// Null: no map.
    const ZxGiMaterialTexture* texture() const { return m_texture.get(); }
    void setTexture(std::shared_ptr<const ZxGiMaterialTexture> texture) { m_texture = std::move(texture); }
    const ZxGiMapper& mapper() const { return m_mapper; }
    void setMapper(const ZxGiMapper& mapper) { m_mapper = mapper; }
    uint32_t filter() const { return m_filter; }
    void setFilter(uint32_t filter) { m_filter = filter; }

private:
    uint32_t m_source = 0, m_filter = 0;
    double m_blendFactor = 1.0;
    std::shared_ptr<const ZxGiMaterialTexture> m_texture;
    ZxGiMapper m_mapper;
};
