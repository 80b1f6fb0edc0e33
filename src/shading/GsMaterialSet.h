#pragma once

class GsViewState;

/// Materials and textures that a view has loaded, and the texture files that it waits for. Owned by the view, main
/// thread.
class GsMaterialSet {
public:
    explicit GsMaterialSet(GsViewState& view) : m_view(view) {}
    GsMaterialSet(const GsMaterialSet&) = delete;

    bool hasPendingFiles() const noexcept { return false; }
    void resolvePending() {}
    void releaseTemporaryFiles() {}

private:
    [[maybe_unused]] GsViewState& m_view;
};

/// Whether the host says that texture files have arrived.
inline bool pollHostTextureLoads() { return false; }
