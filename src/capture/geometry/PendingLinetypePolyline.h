#pragma once

#include "capture/geometry/GsPolylinePieces.h"
#include "host/ZxDbObjectId.h"

#include <cstdint>
#include <utility>
#include <vector>

class GsGeometryCollector;

/// The polyline pieces of an entity that wait for the host's linetype engine. The engine gets them as one chain, so
/// that its dashes run on from piece to piece; it draws them back into the same geometry. Anything else that is
/// recorded ends the chain. Member of a GsGeometryCollector, main thread.
class PendingLinetypePolyline {
public:
    explicit PendingLinetypePolyline(GsGeometryCollector& collector) : m_collector(collector) {}

    /// Keeps the piece for the chain. False: the chain has ended, and the piece, now complete, is to be recorded.
    bool addPolylineWithLinetype(CapturedPolyline& piece);
    /// Ends the chain. False only when the engine drew it.
    bool tessellateWithLinetype() { return isEmpty() || endChain(); }

    /// What a linetype has beside its dashes, which only the engine knows: along a line whose dashes are drawn already.
    struct Dash {
        ZxGePoint3d from, to;
    };
    struct DashedLine {
        std::vector<ZxGePoint3d> points;
        std::vector<int64_t> markers; ///< one a segment
        std::vector<Dash> dashes;
    };
    void drawShapes(DashedLine line, ZxDbObjectId linetype, const ZxGeVector3d& normal);
    /// Whether the engine draws a dash that is there already.
    bool isDrawnDash(const CapturedPolyline& piece) { return !m_drawnDashes.empty() && takeDrawnDash(piece); }

    /// For as long as it lives, the engine is drawing what didn't come through here.
    class EngineScope {
    public:
        explicit EngineScope(PendingLinetypePolyline& pending)
            : m_busy(pending.m_engineBusy), m_was(std::exchange(m_busy, true)) {}
        ~EngineScope() { m_busy = m_was; }
        EngineScope(const EngineScope&) = delete;

    private:
        bool& m_busy;
        const bool m_was;
    };

    bool isEmpty() const noexcept { return m_points.empty(); }
    /// What comes now are dashes and shapes, not lines to be dashed.
    bool isEngineDrawing() const noexcept { return m_engineBusy; }
    /// That everything coming of the chain gets now; null for none.
    const int64_t* marker() const noexcept { return m_markerAt < m_markers.size() ? &m_markers[m_markerAt] : nullptr; }
    /// Goes on with the chain's next segment.
    void dropMarker() noexcept { m_markerAt += m_markerAt < m_markers.size(); }
    /// Of the chain; the Z axis when the piece gave none.
    const ZxGeVector3d& normal() const noexcept { return m_settings.normal; }

private:
    bool takeDrawnDash(const CapturedPolyline& piece);
    /// Pieces with the same settings may join.
    struct Settings {
        bool planeKind = false;
        ZxDbObjectId linetype;
        bool isCurve = false;
        bool hasNormal = false;
        ZxGeVector3d normal = ZxGeVector3d::kZAxis;
        double scale = 1.0;
        uint32_t styleWords[3] = {};
        int64_t baseMarker = -1;
        bool endToEnd = false;

        bool matches(const Settings& other) const;
    };

    /// Null when the piece isn't for the engine.
    ZxDbObjectId engineLinetype(const CapturedPolyline& piece) const;
    void appendPendingLinetypePolyline(ZxDbObjectId linetype, const CapturedPolyline& piece);
    Settings settingsOf(ZxDbObjectId linetype, const CapturedPolyline& piece) const;
    bool endChain();
    bool runEngine();

    GsGeometryCollector& m_collector;
    Settings m_settings;
    std::vector<ZxGePoint3d> m_points;
    std::vector<int64_t> m_markers; ///< one a segment
    size_t m_markerAt = 0;
    std::vector<Dash> m_drawnDashes; ///< the next one last
    bool m_flushing = false;
    bool m_engineBusy = false;
};

/// Whether the host's engine draws the linetype of what the collector records now (GsAttributeBundle::Dashes).
bool readExtLineStyleDef(const GsGeometryCollector& collector, bool isUpright);

/// Switches of the diagnostics; both on. Without the first one the second decides for all linetypes alike.
struct LinetypeSwitches {
    static inline bool hybrid = true;        ///< "HYBRIDLT"
    static inline bool renderLibrary = true; ///< "VYRLT"
};
