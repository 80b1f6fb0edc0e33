// Nodes of solids (closed triangle meshes with normals) and of a bounded plane (one quad).
#pragma once

#include "render/geometry/ASolid.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/APrimitiveNode.h"

namespace VYR::Graphics {

/// Common part of the solid nodes.
class ASolidNode : public APrimitiveNode {
public:
    /// Light shows its triangles instead of the round shape. Said before it is drawn.
    void IsFaceted(bool faceted) { mIsFaceted = faceted; }

protected:
    // May be null for a node without a model; ModelBox then answers a default box.
    virtual const ASolid<double>* Solid() const = 0;
    AutoPtr<IRenderGeom> Sample(ADrawContext&, TraversalState&, double3& origin) override;
    AutoPtr<SharedMatrix> PlaceOf(const IRenderGeom&) const override;
    bool NeedsSample(ADrawContext&, TraversalState&) override;
    SBox3 ModelBox() const override { return Solid() ? Solid()->ModelBox() : SBox3(); }

private:
    bool mIsFaceted = false;
    // Starts at 0, which CornersFor never answers, as it counts up from kPlainCorners.
    std::uint32_t mCorners = 0;
};

// Writes out one node class for each solid, as they differ only in name and model type. Torus
// gives TorusNode, with the interface name TorusNode<double> whatever T is; the wide literals
// around #Name make the whole name wide. Solid() hands the model to ASolidNode, which does the
// rest, so Name<T> has to derive from ASolid<double>.
#define VYR_SOLID_NODE(Name)                                                                                           \
    template <class T>                                                                                                 \
    class Name##Node : public ASolidNode {                                                                             \
        VYR_INTERFACE(Name##Node, ASolidNode, L"" #Name L"Node<double>")                                               \
        explicit Name##Node(Name<T>* model) : mModel(model) {}                                                         \
        Name<T>* Model() const { return mModel.Get(); }                                                                \
                                                                                                                       \
    protected:                                                                                                         \
        const ASolid<double>* Solid() const override { return mModel.Get(); }                                          \
                                                                                                                       \
    private:                                                                                                           \
        AutoPtr<Name<T>> mModel;                                                                                       \
    };

// No semicolons here: the macro ends with its own.
VYR_SOLID_NODE(Torus)
VYR_SOLID_NODE(Cylinder)
VYR_SOLID_NODE(Cone)
VYR_SOLID_NODE(Box)
VYR_SOLID_NODE(Sphere)
#undef VYR_SOLID_NODE

template <class T>
class BoundedPlaneNode : public APrimitiveNode {
    // The name says float for any T, in keeping with the one instantiation declared below.
    VYR_INTERFACE(BoundedPlaneNode, APrimitiveNode, L"BoundedPlaneNode<float>")
    explicit BoundedPlaneNode(BoundedPlane<T>* model) : mModel(model) {}
    BoundedPlane<T>* Model() const { return mModel.Get(); }

protected:
    // Derives from APrimitiveNode directly and, unlike ASolidNode, leaves NeedsSample and PlaceOf
    // as they are: one quad needs no finer corners when it is seen larger.
    AutoPtr<IRenderGeom> Sample(ADrawContext&, TraversalState&, double3& origin) override;
    SBox3 ModelBox() const override;

private:
    AutoPtr<BoundedPlane<T>> mModel;
};

// Keeps files that include this from instantiating the members for float themselves; one source
// file has to hold the explicit instantiation, or linking fails.
extern template class BoundedPlaneNode<float>;

} // namespace VYR::Graphics
