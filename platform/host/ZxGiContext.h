/// Surroundings of a draw: its database and kernel. The bodies here answer what recorded geometry needs.
#pragma once
#include "host/Forward.h"
#include "host/ZxCmEntityColor.h"
#include "host/ZxDbObjectId.h"
#include "host/ZxRxObject.h"

// A concrete context must supply the database, the kernel and the nesting answer; the other
// functions have defaults. The numbers in the names follow the order of declaration:
// isViewDrawable stands at 8, database at 9. Inserting or moving a virtual function shifts those
// behind it.
class ZxGiContext : public ZxRxObject {
    ZXRX_CLASS(ZxGiContext)
    virtual bool slot7() const { return false; }
    virtual bool isViewDrawable() const { return false; }
    virtual ZxDbDatabase* database() const = 0;
    virtual bool slot10() const { return false; }
    virtual ZxGiGraphicsKernel* graphicsKernel() const = 0;
    virtual void slot12() {}
    virtual bool isNested() const = 0;
    virtual ZxCmEntityColor contextColor() const { return ZxCmEntityColor(0xC2000000); }
    virtual int32_t slot15() const { return 0; }
    // Assigns an empty id, so the caller does not go on with what the variable held before.
    virtual void slot16(ZxDbObjectId& out) const { out = {}; }
    virtual void slot17(ZxDbObjectId& out) const { out = {}; }
    virtual bool slot18() const { return false; }
    // The defaults differ between neighbours, so check each value before overriding or regrouping
    // them.
    virtual bool slot19() const { return true; }
    virtual bool slot20() const { return true; }
    virtual bool slot21() const { return false; }
    virtual bool slot22() const { return true; }
    virtual bool slot23() const { return true; }
    virtual int32_t slot24() const { return 0; }
    virtual int32_t slot25() const { return 0; }
    virtual int32_t slot26() const { return 0; }
    virtual int32_t slot27() const { return 0; }
    virtual uint32_t slot28() const { return 0xFFFFFFFF; }
    virtual int32_t slot29() const { return 0; }
    virtual int32_t slot30() const { return 0; }
    virtual int32_t slot31() const { return 0; }
    virtual void slot32() {}
    // The style is dropped here; a context that needs it has to override this.
    virtual void setTextStyle(const ZxGiTextStyle&) {}
    virtual int32_t slot34() const { return 0; }
};
