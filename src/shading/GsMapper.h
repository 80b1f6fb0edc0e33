#pragma once

#include "drawables/attributes/GsAttributes.h"
#include "host/ZxGiMapper.h"

/// How textures lie on what is drawn next. Main thread.
class GsMapper final : public GsAttribute {
public:
    explicit GsMapper(const ZxGiMapper& mapper) : m_mapper(mapper) {}

    void draw(GsViewState& view) override;
    ZxGiMapper toHostMapper() const { return m_mapper; }

private:
    ZxGiMapper m_mapper;
};
