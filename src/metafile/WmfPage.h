#pragma once

#include "host/ZxGeClipBoundary2d.h"
#include "metafile/WmfCovers.h"
#include "render/geometry/Matrix4.h"
#include "render/meshes/PenBorder.h"
#include "windows/DeviceContext.h"

#include <optional>
#include <span>
#include <utility>
#include <vector>

/// From the space in which geometry lies to the page, leaving out what is cut away on the way: by clipping planes, and
/// what is nearer to the eye than the window shows.
class WmfProjection {
public:
    using Point = VYR::Objects::double3;

    /// The planes hold in the space that the first matrix leads to.
    WmfProjection(const VYR::Objects::Matrix4<double>& toWorld, const VYR::Objects::Matrix4<double>& toPage,
                  std::span<const VYR::Objects::double4> planes);

    /// Leaves out more: what lies below planes in the geometry's own space.
    WmfProjection within(std::span<const VYR::Objects::double4> planes) const;

    const VYR::Objects::Matrix4<double>& matrix() const { return m_matrix; }
    /// To pixels of the page.
    ZxGePoint2d projectPoint(const Point& point) const;
    WmfFaces::Place place(const Point& point) const;
    /// How much deeper lies there what is farther from the eye by the size of a pixel.
    double depthOfPixel(const Point& point) const;
    /// Whether the eye sees the side from which the triangle runs counter-clockwise.
    bool isSeenFromFront(const WmfFaces::Place& a, const WmfFaces::Place& b, const WmfFaces::Place& c) const;
    bool shows(const Point& point) const;
    /// Whether nothing that lies between the points is cut.
    bool showsAll(std::span<const Point> points) const;
    /// What is left of a line; false for nothing.
    bool cut(Point& a, Point& b) const;
    /// What is left of a convex polygon.
    std::vector<Point> cut(std::vector<Point> polygon) const;

private:
    VYR::Objects::Matrix4<double> m_matrix, m_worldToPage;
    std::vector<VYR::Objects::double4> m_planes; ///< in the geometry's own space
};

/// The device context that a metafile is painted into, and the page that everything is cut to; what others cover is
/// painted before them or left out. Lines that go on from one to the next become polylines of limited length, drawn
/// when the last of them is known. All is on paper once the page is gone.
class WmfPage {
public:
    using Point = windows::Point;
    using Point3 = WmfProjection::Point;

    WmfPage(windows::DeviceContext& context, double width, double height, const WmfCovers& covers);
    ~WmfPage() { flushBatch(); }
    WmfPage(const WmfPage&) = delete;

    windows::DeviceContext& context() { return m_layers; }
    /// When what follows was drawn; see WmfFaces.
    void setOrder(uint64_t order) { m_order = order; }
    /// Whether the next lines lie in no plane of their own. As in windows, they then show on what they lie on, though
    /// their measured corners may be a little behind it.
    void setLoose(bool isLoose) { m_isLoose = isLoose; }
    /// Where the next texts, points or pictures lie: at the height of these corners, or across several. Lines know it
    /// themselves.
    void layOn(const WmfProjection& projection, std::span<const Point3> corners);
    /// The same for areas that cover things, or veil them.
    void layArea(const WmfProjection& projection, std::span<const Point3> corners);
    /// Where in a plan the next veils lie, which slope; the depth of their nearest corner.
    void layVeil(double nearest);
    /// Whether areas cover what comes next by being painted later; else it is cut there.
    bool isLevel() const { return m_isLevel; }
    /// Below all else, which is cut where these faces lie before it.
    void layBelow() { lay({WmfLayers::kLowest, true}); }
    /// Over all that was painted before.
    void layAbove() { lay({WmfLayers::kHighest, false}); }
    double width() const { return m_width; }
    double height() const { return m_height; }
    /// How many of its pixels across one of a picture covers: more than one on pages that no screen shows whole.
    int grain() const;

    /// Boundaries that cut a line where it is seen, and the way from the world to the page; null for none.
    struct Borders {
        const std::vector<VYR::Graphics::PenBorder>& borders;
        const VYR::Objects::Matrix4<double>& worldToPage;
    };
    /// Clip boundaries may have cut its start (1) and its end (2): pens are round, but don't reach beyond them there.
    /// The outline of a body lies to the left of the body's faces.
    void addSegment(const WmfProjection& projection, Point3 from, Point3 to, int cutEnds = 0, bool isOutline = false,
                    const Borders* borders = nullptr);
    /// What bodies hide of it: not only its middle, for their own outlines are seen.
    void addHiddenSegment(const WmfProjection& projection, Point3 from, Point3 to);
    void flushBatch();
    void paintClippedPolyline(const WmfProjection& projection, std::span<const Point3> points);
    bool shows(const WmfProjection& projection, const Point3& point) const;
    /// Such things aren't written: they would be most of the file when the page shows a part of a drawing.
    bool isBeside(std::span<const ZxGePoint2d> places) const;

    using Polygon = std::vector<ZxGePoint2d>;
    /// What is seen of a convex polygon; not yet cut to the page.
    struct Seen {
        std::vector<Polygon> polygons;
        bool isCovered = false; ///< in part, by areas of its own colour
        bool isWhole = true;    ///< nothing is left out
    };
    Seen seenOf(const WmfProjection& projection, std::vector<Point3> corners,
                uint32_t colour = WmfFaces::kUnpainted) const;
    bool showsAll(const WmfProjection& projection, const std::vector<Point3>& corners) const;

    /// Areas are collected, too, and filled together: without the lines between neighbours, which show as hairlines in
    /// programs that smooth edges.
    /// Pieces of an area leave no gaps, however thin they are.
    void addPolygon(const Polygon& polygon, bool isPiece);
    /// With the brush alone. What is thinner than a pixel is a line, unless it is shorter than that: letters have such
    /// strokes. What faces have cut reaches a little below them: rounded apart, both would leave slits.
    void fillPolygons(double shortestLine = 1, bool areCut = false);

private:
    bool fits(const ZxGePoint2d& p) const;
    void addSegmentToBatch(const ZxGePoint2d& from, const ZxGePoint2d& to);
    std::optional<std::pair<Point, Point>> clipSegmentToDevice(const ZxGePoint2d& a, const ZxGePoint2d& b) const;
    Polygon clipPolygonToDevice(const Polygon& polygon) const;

    struct Layer {
        double height;
        bool isLevel;
        bool operator==(const Layer&) const = default;
    };
    void lay(const Layer& layer);
    Layer layerOf(std::span<const WmfFaces::Place> places) const;
    /// The same among veils: over those that it lies over, and under the others.
    Layer layerIn(const WmfVeils::Room& room, const Layer& layer) const;
    /// Parts of a line, from 0 to 1. It is cut where it passes through a veil.
    struct LayerOfPart {
        double start, end;
        Layer layer;
    };
    const std::vector<LayerOfPart>& layersAlong(const WmfFaces::Place& from, const WmfFaces::Place& to,
                                                const Layer& layer);
    void addSegmentInLayer(const WmfProjection& projection, VYR::Graphics::PenCorner from, VYR::Graphics::PenCorner to,
                           int cutEnds, bool isOutline, const Borders* borders);
    WmfFaces::Seen seenOf(const WmfFaces::Polygon& polygon, uint32_t colour) const;
    /// What is seen of a line: parts of the way from 0 to 1.
    std::vector<std::pair<double, double>> seenOf(const WmfFaces::Place& from, const WmfFaces::Place& to,
                                                  double behind = 0) const;
    struct SeenPieces {
        std::vector<WmfFaces::Polygon> polygons;
        bool isWhole;
    };
    /// The same of all that the pen covers along a line. Where faces may rise beside it, by so much, it is seen as its
    /// middle is.
    SeenPieces seenOfHeavy(const WmfFaces::Place& from, const WmfFaces::Place& to, int cutEnds, double rise) const;

    const WmfCovers& m_covers;
    WmfLayers m_layers;
    const double m_width, m_height;
    const ZxGeClipBoundary2d m_border;
    uint64_t m_order = 0;
    bool m_isLevel = false, m_isLoose = false;
    std::vector<LayerOfPart> m_layersOfLine; ///< of one after the other
    std::vector<Point> m_batch;
    std::vector<std::pair<ZxGePoint2d, ZxGePoint2d>> m_sides; ///< of areas that all run the same way round
    Polygon m_pieceCorners;
};
