/// A block definition, also the model or a sheet: draws its entities in order.
#pragma once
#include "host/ZxDbSymbolTableRecord.h"
#include <vector>

class ZxDbBlockTableRecord : public ZxDbSymbolTableRecord {
    ZXRX_CLASS(ZxDbBlockTableRecord)
    bool isLayout() const { return m_layout; }
    void setLayout(bool on) { m_layout = on; }
    const std::vector<ZxDbObjectId>& entityIds() const { return m_entities; }

    uint32_t setAttributes(ZxGiDrawableTraits* traits) override;
    bool worldDraw(ZxGiWorldDraw* draw) override;
    bool bounds(ZxDbExtents& extents) const override;

private:
    void addMember(ZxDbObjectId id, const wchar_t* name) override { m_entities.push_back(id); }

    std::vector<ZxDbObjectId> m_entities;
    bool m_layout = false;
};
