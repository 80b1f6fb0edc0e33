#pragma once

#include <cstdint>
#include <string>
#include <vector>

/// Textures that the host makes for single objects, in files that live as long as one update of the view: materials ask
/// for them while they are drawn. Owned by the view, main thread.
class GsMaterialSet {
public:
    GsMaterialSet() = default;
    GsMaterialSet(const GsMaterialSet&) = delete;

    /// The file for an object; null before it has been made. The first question has it made.
    const std::wstring* fileFor(uint64_t objectId);

    bool hasPendingFiles() const noexcept { return !m_pending.empty(); }
    /// Lets the host make what was asked for; answers whether any came. What it can't serve is forgotten.
    bool resolvePending();
    /// Deletes the files and forgets all requests.
    void releaseTemporaryFiles();

private:
    struct Resolved {
        uint64_t objectId;
        std::wstring path;
    };
    std::vector<uint64_t> m_pending;
    std::vector<Resolved> m_resolved;
};

/// Whether the host can make textures now.
bool pollHostTextureLoads();
