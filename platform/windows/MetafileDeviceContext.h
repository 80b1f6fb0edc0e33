#pragma once

#include "windows/DeviceContext.h"

#include <filesystem>
#include <memory>

namespace windows {
/// Writes an enhanced metafile, which other programs open. It is kept in memory until it is saved.
class MetafileDeviceContext : public DeviceContext {
public:
    /// Size of the picture in pixels, 96 to the inch.
    MetafileDeviceContext(int width, int height);
    ~MetafileDeviceContext() override;
    /// What was drawn so far. False when the file can't be written whole, on a full disk for one.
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
    const std::unique_ptr<Records> m_records;
};
} // namespace windows
