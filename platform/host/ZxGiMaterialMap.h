// One texture channel of a material; copies share the texture.
#pragma once
#include "host/ZxGiMapper.h"
#include "host/ZxGiMaterialTexture.h"
#include <memory>

class ZxGiMaterialMap {
public:
    static const ZxGiMaterialMap kNull; // stands for an emptied channel

    // 0 scene, 1 file, 2 procedural.
    uint32_t source() const { return source_; }
    void setSource(uint32_t source) { source_ = source; }
    double blendFactor() const { return blendFactor_; }
    void setBlendFactor(double factor) { blendFactor_ = factor; }
    // Null: no map.
    const ZxGiMaterialTexture* texture() const { return texture_.get(); }
    void setTexture(std::shared_ptr<const ZxGiMaterialTexture> texture) { texture_ = std::move(texture); }
    const ZxGiMapper& mapper() const { return mapper_; }
    void setMapper(const ZxGiMapper& mapper) { mapper_ = mapper; }
    uint32_t filter() const { return filter_; }
    void setFilter(uint32_t filter) { filter_ = filter; }

private:
    uint32_t source_ = 0, filter_ = 0;
    double blendFactor_ = 1.0;
    std::shared_ptr<const ZxGiMaterialTexture> texture_;
    ZxGiMapper mapper_;
};
