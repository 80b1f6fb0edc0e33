/// Settings of all raster images, served by a module of the host that may be absent.
#pragma once
#include "host/ZxDbObject.h"

class ZxDbRasterVariables : public ZxDbObject {
    ZXRX_CLASS(ZxDbRasterVariables)
    int quality() const { return m_quality; } // 0: half resolution
    void setQuality(int quality) { m_quality = quality; }
    int frame() const { return m_frame; } // 3: the clip outline isn't plotted
    void setFrame(int frame) { m_frame = frame; }

private:
    int m_quality = 1, m_frame = 1;
};

/// The host's module loader. It knows L"ImageSupport" with the export "ismOpenRasterVariables".
bool zxrxLoadModule(const wchar_t* module);
void* zxrxFindExport(const wchar_t* module, const char* name);

/// For tests.
enum class ZxDbRasterModule { kPresent, kWithoutExport, kAbsent };
void zxdbSetRasterModule(ZxDbRasterModule state);

/// What the export opens; null: nothing.
extern ZxDbRasterVariables* zxdbRasterVariables;
ZxDbRasterVariables* ismOpenRasterVariables(void*, void*, void*);
