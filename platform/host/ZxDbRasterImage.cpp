/*
 * Holds a picture's placement, lends out the pixels of its definition and plays the host's module
 * loader for the raster settings. Pixels are lent by pointer and counted until they are released.
 * The settings are reached in three steps: load the module, find its export by name, then call it
 * to get an opened object.
 */
#include "host/ZxDbRasterImage.h"

#include "host/ZxDbImage.h"
#include "host/ZxDbRasterVariables.h"

#include <cstring>
#include <cwchar>

void ZxDbRasterImage::getPlacement(ZxGePoint3d& origin, ZxGeVector3d& u, ZxGeVector3d& v) const {
    origin = m_origin;
    u = m_u;
    v = m_v;
}

void ZxDbRasterImage::setPlacement(const ZxGePoint3d& origin, const ZxGeVector3d& u, const ZxGeVector3d& v) {
    m_origin = origin;
    m_u = u;
    m_v = v;
}

bool ZxDbImage::requestPixels(const PixelRequest&, PixelAnswer& answer) {
    answer = {};
    if (m_pixels.empty())
        return false;
    // The answer points into the image's own storage, so it holds only while m_pixels stays
    // unchanged.
    answer.pixels = m_pixels.data();
    answer.size = m_pixels.size();
    ++pixelAnswersOut;
    return true;
}

void ZxDbImage::releasePixels(PixelAnswer& answer) {
    // A failed request left a null pointer and wasn't counted. Clearing the answer makes a second
    // release do nothing.
    if (answer.pixels)
        --pixelAnswersOut;
    answer = {};
}

namespace {

constexpr wchar_t imageModule[] = L"ImageSupport";
ZxDbRasterModule moduleState = ZxDbRasterModule::kPresent;

bool isImageModule(const wchar_t* module) { return module && std::wcscmp(module, imageModule) == 0; }

} // namespace

ZxDbRasterVariables* zxdbRasterVariables = nullptr;

bool zxrxLoadModule(const wchar_t* module) { return isImageModule(module) && moduleState != ZxDbRasterModule::kAbsent; }

void* zxrxFindExport(const wchar_t* module, const char* name) {
    // In the state kWithoutExport the module loads, yet this lookup gives null.
    if (!isImageModule(module) || moduleState != ZxDbRasterModule::kPresent ||
        std::strcmp(name, "ismOpenRasterVariables") != 0)
        return nullptr;
    return reinterpret_cast<void*>(&ismOpenRasterVariables);
}

void zxdbSetRasterModule(ZxDbRasterModule state) { moduleState = state; }

ZxDbRasterVariables* ismOpenRasterVariables(void*, void*, void*) {
    ZxDbRasterVariables* opened = nullptr;
    // The caller gets the object open and must close it; a refused open gives null.
    if (zxdbRasterVariables)
        zxdbOpenObject(opened, zxdbRasterVariables->objectId(), ZxDbOpenMode::kForRead);
    return opened;
}
