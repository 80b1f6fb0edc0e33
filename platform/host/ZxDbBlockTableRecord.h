// A block definition, also the model or a sheet: draws its entities in order.
#pragma once
#include "host/ZxDbSymbolTableRecord.h"
#include <vector>

class ZxDbBlockTableRecord : public ZxDbSymbolTableRecord {
    ZXRX_CLASS(ZxDbBlockTableRecord)
    bool isLayout() const { return layout_; }
    void setLayout(bool on) { layout_ = on; }
    std::vector<ZxDbObjectId> entityIds() const { return entities_; }

    uint32_t setAttributes(ZxGiDrawableTraits* traits) override;
    bool worldDraw(ZxGiWorldDraw* draw) override;
    bool bounds(ZxDbExtents& extents) const override;

private:
    friend class ZxDbDatabase;
    std::vector<ZxDbObjectId> entities_;
    bool layout_ = false;
};
