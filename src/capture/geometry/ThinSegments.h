#pragma once

#include "capture/geometry/GsCurveSampler.h"
#include "capture/geometry/GsPolylinePieces.h"
#include "capture/geometry/PlineSegment.h"
#include "host/ZxArray.h"

#include <algorithm>
#include <utility>
#include <vector>

/// The thin segments of a lightweight polyline, for both ways of capture. Those that stay together in one chain have
/// one dash pattern, or none: where they are seen through nobody sees where one ends.
template <typename Collector>
class ThinSegments {
public:
    ThinSegments(Collector& collector, const ZxGeVector3d& normal, bool isDashed)
        : m_collector(collector), m_normal(normal), m_isDashed(isDashed), m_runsOn(collector.plinegen || !isDashed),
          m_isRound(!m_runsOn && !collector.hasThickness) {}

    void add(const PlineSegment& segment, int64_t marker) {
        if (segment.kind == PlineSegment::kArc)
            addArc(segment.arc, marker);
        else
            addLine(segment.line, marker);
    }
    void addDot(const ZxGePoint3d& place, int64_t marker) {
        m_points.append(place);
        m_points.append(place);
        m_markers.push_back(marker);
    }

    void flush() {
        const auto count = uint32_t(m_points.length());
        if (((!m_arcs.empty() && !m_runsOn) || isCutByHost()) &&
            (m_markers.empty() || m_markers.front() == m_markers.back())) {
            m_collector.traits().setSelectionMarker(m_markers.empty() ? -1 : m_markers.front());
            const auto kind =
                std::exchange(m_collector.curvePieceKind, m_runsOn ? Collector::kOrdinary : Collector::kCurve);
            m_collector.polylineWithNormal(count, m_points.data(), &m_normal, -1);
            m_collector.curvePieceKind = kind;
        } else if (const bool hasArcs = !m_arcs.empty(); hasArcs || leavesSomeOut()) {
            CapturedPolyline chain{count, m_points.data(), &m_normal};
            chain.markers = m_markers.data();
            chain.arcs = hasArcs ? &m_arcs : nullptr;
            chain.endToEnd = hasArcs || m_collector.plinegen;
            chain.isUndashed = hasArcs && !m_collector.plinegen;
            m_collector.drawPolyline(chain);
        } else if (count > 0) {
            m_collector.polylineWithNormal(count, m_points.data(), &m_normal,
                                           m_markers.empty() ? -1 : m_markers.front());
        }
        m_points = {};
        m_markers.clear();
        m_arcs.clear();
    }

private:
    void addLine(const ZxGeLineSeg3d& line, int64_t marker) {
        if (isCutByHost())
            flush();
        if (m_points.isEmpty())
            m_points.append(line.startPoint());
        m_points.append(line.endPoint());
        m_markers.push_back(marker);
    }
    /// However many points it has, an arc is one segment to pick.
    void addArc(const ZxGeCircArc3d& arc, int64_t marker) {
        if (m_isRound) {
            flush();
            m_collector.drawArcSegment(arc, marker); // stays round however near the view comes
            return;
        }
        const bool runsOn = m_runsOn && !isCutByHost();
        if (!runsOn)
            flush();
        else if (!m_points.isEmpty())
            m_points.setLogicalLength(m_points.length() - 1); // the arc brings the vertex along
        m_arcs.push_back(sampleArcOfChain(m_collector.draw(), arc, m_points));
        m_markers.resize(size_t(std::max<int64_t>(m_points.length() - 1, 0)), marker);
        if (!runsOn)
            flush();
    }
    /// Segments without length, at doubled vertices, have numbers all the same.
    bool leavesSomeOut() const {
        return !m_markers.empty() && m_markers.back() - m_markers.front() >= int64_t(m_markers.size());
    }
    /// Pieces of one marker each, which the engine gets as one chain when the pattern runs on.
    bool isCutByHost() const { return m_isDashed && m_runsOn && m_collector.isCutByHost(); }

    Collector& m_collector;
    const ZxGeVector3d m_normal;
    const bool m_isDashed;
    const bool m_runsOn;  ///< one pattern for all
    const bool m_isRound; ///< arcs are recorded as such
    ZxArray<ZxGePoint3d> m_points;
    std::vector<int64_t> m_markers; ///< of the segments
    std::vector<GsArcChain::Arc> m_arcs;
};
