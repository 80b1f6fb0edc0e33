#pragma once

#include "common/GsBounds.h"
#include "host/ZxGeMatrix3d.h"
#include "host/ZxGeTol.h"
#include "scene/state/GsViewCamera.h"

struct ZxGsDCRect;
class KV_Camera;

/// What a camera command edits: read from the parameters, changed, applied as a whole.
struct GsViewSetup {
    ZxGePoint3d eyePosition{0, 0, 5};
    ZxGePoint3d target;
    ZxGeVector3d upVector{0, 1, 0};
    double fieldWidth = 1.0;
    double fieldHeight = 1.0;
    int32_t projection = 0;
    double frontClipDistance = 0.0;
    double backClipDistance = 0.0;
    bool frontClipOn = false;
    bool backClipOn = false;
    double orthoRange = 4.0;
    double depthScale = 0.05;
    bool stretchToViewport = false;
};

/// Camera, clip distances and mirror mode of a view. Every view has two, the current ones and those last drawn; other
/// threads work on copies. No locks.
class GsViewParameters {
public:
    ZxGeTol tolerance{1e-99, 1e-99};
    /// 1: the camera holds the eye mirrored through the target.
    GsStamped<int32_t> mirrorMode{1};
    GsStamped<double> frontClipDistance;
    GsStamped<double> backClipDistance;
    GsStamped<bool> frontClipOn;
    GsStamped<bool> backClipOn;
    /// A camera change was refused; stays until the host asks.
    bool refusedChange = false;
    GsStamped<GsBounds> deviceClipBox;
    GsViewCamera camera;

    GsViewParameters();
    void assign(const GsViewParameters& other) { *this = other; }

    void read(GsViewSetup& setup) const;
    /// Takes over the whole setup, or refuses it and changes nothing.
    void apply(const GsViewSetup& setup);
    /// Whether the setup is within the range that can be drawn; sets refusedChange if not.
    bool validate(const GsViewSetup& setup);

    /// The eye as the host sees it.
    ZxGePoint3d position() const;
    void zoom(double factor);
    /// Moves eye and target by a vector in view coordinates.
    void moveCamera(const ZxGeVector3d& offset);
    /// Turns the line of sight about the eye.
    void turnCamera(double angle1, double angle2);
    /// Edits the camera; restores it when the result isn't valid.
    template <typename Edit>
    bool editCamera(Edit edit) {
        const GsViewCamera saved = camera;
        edit(camera);
        GsViewSetup setup;
        read(setup);
        if (!validate(setup)) {
            camera = saved;
            return false;
        }
        return true;
    }

    void updateMatrices(bool force);
    /// Raises the stamp to the newest of everything held here, and answers it.
    uint64_t updateStamp();
    uint64_t stamp() const noexcept { return m_stamp; }

    ZxGeMatrix3d projectionMatrix() const;
    const ZxGeMatrix3d& viewingMatrix() const noexcept { return m_viewing.value; }
    /// In world coordinates, the mirroring between the stored and the real eye; identity outside mirror mode.
    const KV_Matrix& mirrorMatrix() const noexcept { return m_mirror.value; }
    const KV_Matrix& inverseMirrorMatrix() const noexcept { return m_inverseMirror.value; }

    void setDeviceClipBox(const ZxGsDCRect& rect, const KV_Matrix& deviceMatrix, double frontDepth, double backDepth);

private:
    uint64_t m_stamp = 0;
    GsStamped<KV_Matrix> m_mirror;
    GsStamped<KV_Matrix> m_inverseMirror;
    GsStamped<ZxGeMatrix3d> m_viewing;
};

/// Whether two boxes differ by more than the host's tolerance.
bool boundsDiffer(const GsBounds& a, const GsBounds& b);
void setStampedBounds(GsStamped<GsBounds>& target, const GsBounds& box);
/// The camera as the older library's 2D content wants it.
KV_Camera makeLegacyCamera(const GsViewCamera& camera);
