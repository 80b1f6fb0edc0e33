// Regions that a pick tests against, in window coordinates with y down. Draw thread.
#pragma once

#include "render/geometry/Matrix4.h"
#include "render/geometry/SBox.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"
#include "render/scene/SelectionContext.h"

namespace VYR::Devices {

class HitTest {
public:
    // x and y only, borders inside.
    static bool PointInTriangle(const float2& p, const float4& a, const float4& b, const float4& c);
};

// Vertices arrive projected: x, y in the window, depth, w.
class ARegion : public ARefCounted {
public:
    // Takes window size and matrices. Overrides call the base once a pick.
    virtual void Initialize(ADrawContext& context);
    // 0 outside, 1 partly, 2 inside.
    virtual int TestBox(const SBox3& box);
    virtual bool TestVertexIn(const float4& v, SelectionContext& selection, Graphics::TraversalState& state);
    // Any common point; st is its place a + s(b - a) + t(c - a).
    virtual bool TestTriangleIntersect(const float4& a, const float4& b, const float4& c, SelectionContext& selection,
                                       Graphics::TraversalState& state, float& unused, float2& st);
    virtual bool TestTriangleIn(const float4& a, const float4& b, const float4& c, SelectionContext& selection,
                                Graphics::TraversalState& state);
    virtual bool TestEdgeCrossing(const float4& a, const float4& b, SelectionContext& selection,
                                  Graphics::TraversalState& state);
    // u is the parameter from a to b.
    virtual bool TestEdgeIntersect(const float4& a, const float4& b, SelectionContext& selection,
                                   Graphics::TraversalState& state, float& unused, float& u);
    virtual bool TestEdgeIn(const float4& a, const float4& b, SelectionContext& selection,
                            Graphics::TraversalState& state);
    // From containment answers of the ends (2 = inside).
    virtual float GetIntersectionPoint(int a, int b);
    virtual float2 GetIntersectionPoint(int a, int b, int c);
    virtual float3 GetIntersectionPoint(IRenderGeom* geometry);

    // Whether all that lies in a box does: nothing of it is behind the eye.
    bool HoldsBox(const SBox3& box, const Matrix4<double>& toClip) const { return CompareBox(box, toClip) == 2; }

    // 0x1 rectangle or point, 0x4 closed polygon, 0x8 open polygon.
    std::uint32_t Flags() const { return mFlags; }

    // In mesh coordinates, by the context's matrices. Picks of the inside want all of it in, others a touch.
    bool TestSegment(const float p[3], const float q[3], SelectionContext& selection, Graphics::TraversalState& state);
    // Flags() when the projected box may meet the region, else 0.
    std::uint32_t Classify(const float3& min, const float3& max);
    bool TestItemBox(const float3& min, const float3& max, SelectionContext& selection);
    // Remembers points of the box; TestFinal judges them: any inside or any side crossed.
    bool TestPoints(const float3* points, int count);
    bool TestFinal();
    // Two corners of the region's box (window x, y, 0).
    const float3& Corner(int index) const { return mCorner[index & 1]; }

    // From clip space. Points behind the eye have w <= 0 and no place.
    float4 ToWindow(const double4& clip) const;
    float WindowWidth() const { return mWidth; }
    float WindowHeight() const { return mHeight; }

protected:
    // The region's form: does it hold the point, is there a common point of its area or, for a fence, of its line with
    // the segment, and does the segment cross its border?
    virtual bool Holds(float x, float y) const { return false; }
    virtual bool Touches(const float2& a, const float2& b, float& u) const { return false; }
    virtual bool Crosses(const float2& a, const float2& b) const { return false; }
    // Some point of the region, for areas that cover it whole.
    virtual float2 Centre() const { return {}; }
    virtual bool IsFence() const { return false; }

    void TouchBox(float minX, float minY, float maxX, float maxY);

    std::uint32_t mFlags = 0;
    float mWidth = 0, mHeight = 0;
    float3 mCorner[2];
    ADrawContext* mContext = nullptr; // of the running pick

private:
    Matrix4<double> MeshToClip() const;
    // In the window the box may be so many pixels larger to all sides.
    int CompareBox(const SBox3& box, const Matrix4<double>& toClip, float reach = 0) const;
    // Whether one side of the region has all of a box beyond it that reaches behind the eye, or none of it can be seen.
    bool LiesBeside(const SBox3& box, const Matrix4<double>& toClip, float reach) const;

    std::vector<float2> mPoints;
};

class IRegionBuilder {
public:
    virtual ~IRegionBuilder() = default;
    virtual AutoPtr<ARegion> Make(ADrawContext& context, SelectionContext& selection) = 0;
};

class RectangleRegion : public ARegion {
public:
    RectangleRegion() { mFlags = 0x1; }
    void Clear();
    void WindowSize(float width, float height);
    // Window coordinates with y up, or world corners, which Initialize projects.
    void Corners(const double3& a, const double3& b, bool world = false);
    void Initialize(ADrawContext& context) override;

protected:
    bool Holds(float x, float y) const override;
    bool Touches(const float2& a, const float2& b, float& u) const override;
    bool Crosses(const float2& a, const float2& b) const override;
    float2 Centre() const override;
    void Place(float minX, float minY, float maxX, float maxY);

    float mTest[4] = {}; // minimum x, y, maximum x, y
    float mSecond[4] = {};

private:
    double3 mGiven[2];
    bool mWorld = false;
};

// Square of so many pixels each way.
class PointRegion : public RectangleRegion {
public:
    explicit PointRegion(int tolerance) : mTolerance(static_cast<float>(tolerance)) {}
    void Point(float x, float y);
    void Initialize(ADrawContext& context) override;

private:
    float mTolerance;
    float2 mPoint;
};

// An open polygon is a fence: only its edges count.
class PolygonRegion : public ARegion {
public:
    PolygonRegion() { mFlags = 0x4; }
    void Clear();
    void WindowSize(float width, float height);
    void Closed(bool closed);
    void AddPoint(const double3& point); // window coordinates with y up
    void Initialize(ADrawContext& context) override;

protected:
    bool Holds(float x, float y) const override;
    bool Touches(const float2& a, const float2& b, float& u) const override;
    bool Crosses(const float2& a, const float2& b) const override;
    float2 Centre() const override;
    bool IsFence() const override { return !mClosed; }

    float mBox[4] = {};
    std::vector<float2> mVertices;
    std::uint8_t mClosed = 1;

private:
    void Update();
    std::vector<double3> mGiven;
};

} // namespace VYR::Devices
