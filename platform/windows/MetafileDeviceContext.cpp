/*
 * Each save replays the recorded calls through drawOpaque into a new MetafileWriter, which writes
 * the file.
 */
#include "windows/MetafileDeviceContext.h"

#include "windows/MetafileWriter.h"
#include "windows/OpaqueDrawing.h"

namespace windows {
bool MetafileDeviceContext::save(const std::filesystem::path& path) const {
    MetafileWriter file(m_width, m_height);
    drawOpaque(m_calls, file);
    return file.save(path);
}
} // namespace windows
