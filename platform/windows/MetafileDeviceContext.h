#pragma once

#include "windows/DeviceCalls.h"

#include <filesystem>

namespace windows {
/// Writes an enhanced metafile, which other programs open. It is kept in memory until it is saved.
class MetafileDeviceContext : public DeviceCalls {
public:
    /// Size of the picture in pixels, 96 to the inch.
    MetafileDeviceContext(int width, int height) : m_width(width), m_height(height) {}
    /// What was drawn so far. False when the file can't be written whole, on a full disk for one.
    bool save(const std::filesystem::path& path) const;

private:
    const int m_width, m_height;
};
} // namespace windows
