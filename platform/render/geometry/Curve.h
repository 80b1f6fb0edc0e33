// Curve models. Nodes, fills and the metafile painter all read the same samples. Angles are in radians.
#pragma once

#include "render/geometry/AModel.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Objects {

template <class T>
class Curve : public AModel<T> {
public:
    // Count for a smooth picture, also of one that shows the curve so many pixels large.
    virtual int SampleCount(double pixels = 0) const = 0;
    // Appends the points in order with exact ends; count 0 takes the curve's own. Splines add some to pass their knots.
    // A sector also runs through its centre and a chord back to its start. False when there are none.
    virtual bool Tessellate(ListOfPoints3D<T>& out, int count = 0) const = 0;

    // A fillable curve is drawn as a face.
    void Fillable(bool fillable) { mFillable = fillable; }
    bool Fillable() const { return mFillable; }

private:
    bool mFillable = false;
};

template <class T>
class Polyline : public Curve<T> {
public:
    explicit Polyline(const ListOfPoints3D<T>& points, bool closed = false) : mPoints(points), mClosed(closed) {}
    const ListOfPoints3D<T>& Points() const { return mPoints; }
    bool Closed() const { return mClosed; }

    SBox3 ModelBox() const override;
    int SampleCount(double pixels = 0) const override;
    bool Tessellate(ListOfPoints3D<T>& out, int count = 0) const override;

private:
    ListOfPoints3D<T> mPoints;
    bool mClosed;
};

// Elements may be lists again: a list of glyphs, each a list of contours.
template <class T>
class ListOfCurves : public Curve<T> {
public:
    ListOfCurves() = default;
    void Append(Curve<T>* curve) { mCurves.emplace_back(curve); }
    int Count() const { return static_cast<int>(mCurves.size()); }
    Curve<T>* operator[](int i) const { return mCurves[static_cast<std::size_t>(i)].Get(); }

    SBox3 ModelBox() const override;
    int SampleCount(double pixels = 0) const override;
    bool Tessellate(ListOfPoints3D<T>& out, int count = 0) const override;

private:
    std::vector<AutoPtr<Curve<T>>> mCurves;
};

template <class T>
class Circle : public Curve<T> {
public:
    Circle(const Vec3<T>& centre, T radius, const Vec3<T>& normal)
        : mCentre(centre), mRadius(radius), mNormal(normal) {}
    Circle(const Vec3<T>& p1, const Vec3<T>& p2, const Vec3<T>& p3);
    const Vec3<T>& Centre() const { return mCentre; }
    T Radius() const { return mRadius; }
    const Vec3<T>& Norm() const { return mNormal; }

    SBox3 ModelBox() const override;
    int SampleCount(double pixels = 0) const override;
    bool Tessellate(ListOfPoints3D<T>& out, int count = 0) const override;

private:
    Vec3<T> mCentre;
    T mRadius;
    Vec3<T> mNormal;
};

// Runs from the start point by end minus start angle about the normal, counter-clockwise when positive.
template <class T>
class CircleArc : public Curve<T> {
public:
    CircleArc(const Vec3<T>& centre, const Vec3<T>& startPoint, const Vec3<T>& normal, T radius, T startAngle,
              T endAngle)
        : mCentre(centre), mStart(startPoint), mNormal(normal), mRadius(radius), mStartAngle(startAngle),
          mEndAngle(endAngle) {}
    CircleArc(const Vec3<T>& p1, const Vec3<T>& p2, const Vec3<T>& p3);

    const Vec3<T>& Centre() const { return mCentre; }
    const Vec3<T>& StartPoint() const { return mStart; }
    const Vec3<T>& Norm() const { return mNormal; }
    T Radius() const { return mRadius; }
    T StartAngle() const { return mStartAngle; }
    T EndAngle() const { return mEndAngle; }
    void ArcType(int type) { mArcType = type; } // 0 open, 1 sector, 2 chord
    int ArcType() const { return mArcType; }

    SBox3 ModelBox() const override;
    int SampleCount(double pixels = 0) const override;
    bool Tessellate(ListOfPoints3D<T>& out, int count = 0) const override;

private:
    Vec3<T> mCentre, mStart, mNormal;
    T mRadius, mStartAngle, mEndAngle;
    int mArcType = 0;
};

// centre + cos t * major + sin t * minor
template <class T>
class EllipseArc : public Curve<T> {
public:
    EllipseArc(const Vec3<T>& centre, const Vec3<T>& majorDirection, const Vec3<T>& minorDirection, T majorRadius,
               T minorRadius, T startAngle, T endAngle, int arcType)
        : mCentre(centre), mMajor(majorDirection), mMinor(minorDirection), mMajorRadius(majorRadius),
          mMinorRadius(minorRadius), mStartAngle(startAngle), mEndAngle(endAngle), mArcType(arcType) {}

    const Vec3<T>& Centre() const { return mCentre; }
    const Vec3<T>& MajorDirection() const { return mMajor; }
    const Vec3<T>& MinorDirection() const { return mMinor; }
    T MajorRadius() const { return mMajorRadius; }
    T MinorRadius() const { return mMinorRadius; }
    T StartAngle() const { return mStartAngle; }
    T EndAngle() const { return mEndAngle; }
    void ArcType(int type) { mArcType = type; }
    int ArcType() const { return mArcType; }

    SBox3 ModelBox() const override;
    int SampleCount(double pixels = 0) const override;
    bool Tessellate(ListOfPoints3D<T>& out, int count = 0) const override;

private:
    Vec3<T> mCentre, mMajor, mMinor;
    T mMajorRadius, mMinorRadius, mStartAngle, mEndAngle;
    int mArcType;
};

template <class T>
class Ellipse : public Curve<T> {
public:
    Ellipse(const Vec3<T>& centre, const Vec3<T>& majorDirection, const Vec3<T>& minorDirection, T majorRadius,
            T minorRadius)
        : mCentre(centre), mMajor(majorDirection), mMinor(minorDirection), mMajorRadius(majorRadius),
          mMinorRadius(minorRadius) {}

    const Vec3<T>& Centre() const { return mCentre; }
    const Vec3<T>& MajorDirection() const { return mMajor; }
    const Vec3<T>& MinorDirection() const { return mMinor; }
    T MajorRadius() const { return mMajorRadius; }
    T MinorRadius() const { return mMinorRadius; }

    SBox3 ModelBox() const override;
    int SampleCount(double pixels = 0) const override;
    bool Tessellate(ListOfPoints3D<T>& out, int count = 0) const override;

private:
    Vec3<T> mCentre, mMajor, mMinor;
    T mMajorRadius, mMinorRadius;
};

// One knot more than controls is a periodic curve; too few knots otherwise draw the control polygon.
template <class T>
class NurbsCurve : public Curve<T> {
public:
    // Weights are read only when `weighted`; a tolerance above 0 bounds the chord error.
    NurbsCurve(int degree, int controlCount, const Vec3<T>* controls, int knotCount, const T* knots, bool weighted,
               const T* weights, T tolerance);

    int Degree() const { return mDegree; }
    const ListOfPoints3D<T>& Controls() const { return mControls; }

    SBox3 ModelBox() const override;
    int SampleCount(double pixels = 0) const override;
    bool Tessellate(ListOfPoints3D<T>& out, int count = 0) const override;

private:
    Vec3<T> Evaluate(T parameter) const;
    // Places along the curve, so many in each span between knots.
    std::vector<T> Parameters(int steps) const;
    /// For chords that are no farther from the curve; 0 takes any.
    int Steps(double tolerance) const;

    int mDegree;
    bool mPolygon = false; // the control polygon stands for the curve
    ListOfPoints3D<T> mControls;
    std::vector<T> mKnots, mWeights;
    T mTolerance;
};

} // namespace VYR::Objects
