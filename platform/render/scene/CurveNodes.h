// Nodes of points, curves and infinite lines. Each shares its model with the drawable.
#pragma once

#include "render/scene/APrimitiveNode.h"

namespace VYR::Graphics {

template <class T>
class PointNode : public APrimitiveNode {
    VYR_INTERFACE(PointNode, APrimitiveNode, L"PointNode<double>")
    explicit PointNode(Point<T>* model) : mModel(model) {}
    Point<T>* Model() const { return mModel.Get(); }

protected:
    AutoPtr<IRenderGeom> Sample(ADrawContext&, TraversalState&, double3& origin) override;
    SBox3 ModelBox() const override;

private:
    AutoPtr<Point<T>> mModel;
};

template <class T>
class PointArrayNode : public APrimitiveNode {
    VYR_INTERFACE(PointArrayNode, APrimitiveNode, L"PointArrayNode<double>")
    explicit PointArrayNode(PointArray<T>* model) : mModel(model) {}
    PointArray<T>* Model() const { return mModel.Get(); }

protected:
    AutoPtr<IRenderGeom> Sample(ADrawContext&, TraversalState&, double3& origin) override;
    SBox3 ModelBox() const override;

private:
    AutoPtr<PointArray<T>> mModel;
};

/// A curve's class name, with the argument as painters compare it.
template <template <class> class M>
struct CurveNodeName;
template <>
struct CurveNodeName<Polyline> {
    static constexpr const wchar_t* Text = L"PolylineNode<double>";
};
template <>
struct CurveNodeName<Circle> {
    static constexpr const wchar_t* Text = L"CircleNode<double>";
};
template <>
struct CurveNodeName<CircleArc> {
    static constexpr const wchar_t* Text = L"CircleArcNode<double>";
};
template <>
struct CurveNodeName<Ellipse> {
    static constexpr const wchar_t* Text = L"EllipseNode<double>";
};
template <>
struct CurveNodeName<EllipseArc> {
    static constexpr const wchar_t* Text = L"EllipseArcNode<double>";
};
template <>
struct CurveNodeName<NurbsCurve> {
    static constexpr const wchar_t* Text = L"NurbsCurveNode<double>";
};
template <>
struct CurveNodeName<Ray> {
    static constexpr const wchar_t* Text = L"RayNode<double>";
};
template <>
struct CurveNodeName<XLine> {
    static constexpr const wchar_t* Text = L"XLineNode<double>";
};

/// Common part of the nodes that hold a bounded curve.
template <template <class> class M, class T>
class ModelCurveNode : public ALineNode<T> {
    VYR_INTERFACE(ModelCurveNode, ALineNode<T>, CurveNodeName<M>::Text)
    explicit ModelCurveNode(M<T>* model) : mModel(model) {}
    M<T>* Model() const { return mModel.Get(); }
    void Model(M<T>* model) {
        mModel = model;
        this->ClearFlag(WorldBoxValid | Realized);
    }
    Curve<T>* CurveModel() const override { return mModel.Get(); }
    void AnyModel(ARefCounted* model) override {
        if (auto* same = dynamic_cast<M<T>*>(model))
            Model(same);
    }

private:
    AutoPtr<M<T>> mModel;
};

template <class T>
class PolylineNode : public ModelCurveNode<Polyline, T> {
public:
    using ModelCurveNode<Polyline, T>::ModelCurveNode;

protected:
    bool IsRound() const override { return false; }
};
template <class T>
class CircleNode : public ModelCurveNode<Circle, T> {
public:
    using ModelCurveNode<Circle, T>::ModelCurveNode;
};
template <class T>
class CircleArcNode : public ModelCurveNode<CircleArc, T> {
public:
    using ModelCurveNode<CircleArc, T>::ModelCurveNode;
};
template <class T>
class EllipseNode : public ModelCurveNode<Ellipse, T> {
public:
    using ModelCurveNode<Ellipse, T>::ModelCurveNode;
};
template <class T>
class EllipseArcNode : public ModelCurveNode<EllipseArc, T> {
public:
    using ModelCurveNode<EllipseArc, T>::ModelCurveNode;
};
template <class T>
class NurbsCurveNode : public ModelCurveNode<NurbsCurve, T> {
public:
    using ModelCurveNode<NurbsCurve, T>::ModelCurveNode;
};

/// Kept with the mesh of such a line: how far from the base point it begins. Patterns count from there, whatever part
/// of the line the view shows.
class LineStart : public ARefCounted {
public:
    explicit LineStart(double distance) : Distance(distance) {}
    static const UString* Key();
    /// 0 for all other lines.
    static double Of(Devices::IRenderItem*);

    const double Distance;
};

/// Common part of rays and construction lines: no box, never culled, drawn as far as the view reaches.
template <template <class> class M, class T>
class EndlessLineNode : public ALineNode<T> {
    VYR_INTERFACE(EndlessLineNode, ALineNode<T>, CurveNodeName<M>::Text)
    explicit EndlessLineNode(M<T>* model) : mModel(model) {}
    M<T>* Model() const { return mModel.Get(); }
    void Model(M<T>* model) {
        mModel = model;
        this->ClearFlag(Realized);
    }
    void AnyModel(ARefCounted* model) override {
        if (auto* same = dynamic_cast<M<T>*>(model))
            Model(same);
    }

protected:
    AutoPtr<IRenderGeom> Sample(ADrawContext&, TraversalState&, double3& origin) override;

    bool NeedsSample(ADrawContext&, TraversalState&) override;

private:
    AutoPtr<M<T>> mModel;
    /// Part of the line that the mesh covers, as distances from its base point.
    double mFrom = 0, mTo = 0;
    double mNear = 0; ///< the end that lies nearer to the eye, which its points are exact around
};

template <class T>
class RayNode : public EndlessLineNode<Ray, T> {
public:
    using EndlessLineNode<Ray, T>::EndlessLineNode;
};
template <class T>
class XLineNode : public EndlessLineNode<XLine, T> {
public:
    using EndlessLineNode<XLine, T>::EndlessLineNode;
};

extern template class PointNode<double>;
extern template class PointArrayNode<double>;
extern template class EndlessLineNode<Ray, double>;
extern template class EndlessLineNode<XLine, double>;

} // namespace VYR::Graphics
