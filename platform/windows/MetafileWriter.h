/*
 * Declares a device context that overrides the drawing calls and keeps its data behind a pointer
 * to a type that is only named here, so that files which include this one don't depend on how
 * records are held.
 */
#pragma once

#include "windows/DeviceContext.h"

#include <filesystem>
#include <memory>

namespace windows {
/// Writes the records of an enhanced metafile as most programs read them. They know no colours that are seen through.
class MetafileWriter : public DeviceContext {
public:
    MetafileWriter(int width, int height);
    // Has to be defined where Records is complete, because the unique_ptr deletes it there.
    ~MetafileWriter() override;
    bool save(const std::filesystem::path& path) const;

    void Polyline(const Point* points, int count) override;
    void Polygon(const Point* points, int count) override;
    void PolyPolygon(const Point* points, const int* counts, int polygons) override;
    void SetPixel(int x, int y, uint32_t color) override;
    void MoveToEx(int x, int y) override;
    void LineTo(int x, int y) override;
    void FillRect(int x, int y, int width, int height, uint32_t color) override;
    void ExtTextOutW(int x, int y, int options, const std::wstring& text) override;
    void StretchDIBits(int x, int y, int width, int height, int sourceX, int sourceY, int sourceWidth, int sourceHeight,
                       const Bitmap& bitmap) override;

private:
    void writeText(Point place, std::vector<uint16_t> units, std::vector<uint32_t> advances);

    struct Records;
    // The const pointer keeps the object from being moved, yet const methods can still change what
    // it points to.
    const std::unique_ptr<Records> m_records;
};
} // namespace windows
