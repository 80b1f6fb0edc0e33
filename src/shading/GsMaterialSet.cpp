/*
 * Collects the objects whose textures were missed while drawing and has the host make a file for
 * each. fileFor() queues, resolvePending() asks the host, and the next fileFor() finds the path
 * until releaseTemporaryFiles() deletes the files.
 */
#include "shading/GsMaterialSet.h"

#include "common/GsDoor.h"
#include "common/GsGlobals.h"
#include "windows/SystemServices.h"

#include <algorithm>
#include <filesystem>

namespace {

/// False when the host has no such service, or can't serve the object.
bool askHost(uint64_t objectId, std::wstring& path) {
    const GsTextureCallback make = GsGlobals::get().servicesValue;
    uint8_t unused = 0;
    return make && GsDoor::callHost([&] { return make(objectId, 0, path, unused); }, false);
}

} // namespace

const std::wstring* GsMaterialSet::fileFor(uint64_t objectId) {
    const auto found = std::ranges::find(m_resolved, objectId, &Resolved::objectId);
    // The pointer leads into the vector, so it must not be kept across resolvePending() or
    // releaseTemporaryFiles().
    if (found != m_resolved.end())
        return &found->path;
    if (std::ranges::find(m_pending, objectId) == m_pending.end())
        m_pending.push_back(objectId);
    return nullptr;
}

bool GsMaterialSet::resolvePending() {
    const size_t known = m_resolved.size();
    // The queue is emptied before the host is called, so requests that arrive meanwhile wait for
    // the next round.
    for (uint64_t objectId : std::exchange(m_pending, {}))
        if (std::wstring path; askHost(objectId, path) && !path.empty())
            m_resolved.push_back({objectId, path});
    return m_resolved.size() > known;
}

void GsMaterialSet::releaseTemporaryFiles() {
    m_pending.clear();
    for (const Resolved& file : std::exchange(m_resolved, {})) {
        std::error_code stays;
        // The error code keeps a file that can't be deleted from stopping the loop with an
        // exception.
        std::filesystem::remove(windows::toPath(file.path), stays);
    }
}

bool pollHostTextureLoads() {
    std::wstring unused;
    return askHost(0, unused);
}
