#pragma once

class GsNodeInstance;

/// Somebody who draws by what a node instance shows, nested instances included, and is told when that changes. An
/// instance may have several followers; when it goes, they follow nothing. Main thread.
class GsInstanceFollower {
public:
    GsInstanceFollower(const GsInstanceFollower&) = delete;

    GsNodeInstance* followed() const noexcept { return m_followed; }
    /// Null to stop.
    void follow(GsNodeInstance* instance);

protected:
    GsInstanceFollower() = default;
    virtual ~GsInstanceFollower() { follow(nullptr); }

    /// Called in the middle of the change: what is drawn now isn't complete.
    virtual void contentChanged() = 0;

private:
    friend class GsNodeInstance;

    GsNodeInstance* m_followed = nullptr;
    GsInstanceFollower* m_next = nullptr; ///< of the same instance
};
