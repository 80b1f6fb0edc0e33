#pragma once

#include "capture/geometry/GsCurveSampler.h"
#include "capture/geometry/GsPolylinePieces.h"
#include "host/ZxArray.h"
#include "host/ZxGeCircArc3d.h"
#include "host/ZxGeLineSeg3d.h"

#include <algorithm>
#include <utility>
#include <vector>

/// The thin segments of a lightweight polyline, for both ways of capture. Those that stay together in one chain have
/// one dash pattern.
template <typename Collector>
class ThinSegments {
public:
    ThinSegments(Collector& collector, const ZxGeVector3d& normal, bool isDashed)
        : m_collector(collector), m_normal(normal), m_runsOn(collector.plinegen && isDashed),
          m_isRound(!m_runsOn && !collector.hasThickness) {}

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
        const int first = m_points.length();
        sampleLastingArc(m_collector.draw(), arc, m_points);
        if (m_points.length() - first == 2) { // no chord tells what it belongs to
            ZxGeCircArc3d half = arc;
            half.setAngles(arc.startAng(), (arc.startAng() + arc.endAng()) / 2);
            const ZxGePoint3d end = m_points.last();
            m_points[first + 1] = half.endPoint();
            m_points.append(end);
        }
        m_markers.resize(size_t(std::max<int64_t>(m_points.length() - 1, 0)), marker);
        m_hasArcs = true;
        if (!runsOn)
            flush();
    }
    void addDot(const ZxGePoint3d& place) {
        m_points.append(place);
        m_points.append(place);
    }

    void flush() {
        const auto count = uint32_t(m_points.length());
        if (((m_hasArcs && !m_runsOn) || isCutByHost()) &&
            (m_markers.empty() || m_markers.front() == m_markers.back())) {
            m_collector.traits().setSelectionMarker(m_markers.empty() ? -1 : m_markers.front());
            const auto kind =
                std::exchange(m_collector.curvePieceKind, m_runsOn ? Collector::kOrdinary : Collector::kCurve);
            m_collector.polylineWithNormal(count, m_points.data(), &m_normal, -1);
            m_collector.curvePieceKind = kind;
        } else if (m_hasArcs) {
            CapturedPolyline chain{count, m_points.data(), &m_normal};
            chain.markers = m_markers.data();
            chain.haveArcsOneMarker = chain.endToEnd = true;
            m_collector.drawPolyline(chain);
        } else if (count > 0) {
            m_collector.polylineWithNormal(count, m_points.data(), &m_normal,
                                           m_markers.empty() ? -1 : m_markers.front());
        }
        m_points = {};
        m_markers.clear();
        m_hasArcs = false;
    }

private:
    /// Pieces of one marker each, which the engine gets as one chain when the pattern runs on.
    bool isCutByHost() const { return m_runsOn && m_collector.isCutByHost(); }

    Collector& m_collector;
    const ZxGeVector3d m_normal;
    const bool m_runsOn;  ///< one pattern for all
    const bool m_isRound; ///< arcs are recorded as such
    ZxArray<ZxGePoint3d> m_points;
    std::vector<int64_t> m_markers; ///< of the segments
    bool m_hasArcs = false;
};
