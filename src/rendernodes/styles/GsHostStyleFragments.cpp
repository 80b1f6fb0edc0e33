/*
 * Defines three fragments for style graphs and registers a prototype of each under its class name.
 * One raises lines into walls along a direction, one adds nothing to its base class, and one turns
 * render items into hidden copies. The edge style graphs name the latter two to bring in faces
 * ahead of the lines. Registration has to come before the first graph that asks for one of them by
 * name.
 */
#include "rendernodes/styles/GsHostStyleFragments.h"

#include "common/GsNames.h"
#include "frame/fragments/FragmentParameters.h"
#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/BufferBuilders.h"
#include "render/device/Caches.h"
#include "render/effects/StockEffects.h"
#include "render/lines/LineBuffer.h"
#include "render/lines/StyleFragment.h"
#include "render/meshes/MeshMaker.h"
#include "render/objects/ClassFactory.h"
#include "render/objects/ObjModel.h"
#include "render/scene/TraversalState.h"

#include <bit>
#include <cstdlib>

using namespace VYR::Graphics;
using VYR::Objects::ARefCounted;
using VYR::Objects::AutoPtr;
using VYR::Objects::double3;
using VYR::Objects::float3;
using VYR::Objects::UString;

namespace VYR::Tessaro {

namespace {

/// Less than nine representable numbers apart.
bool areNearlyEqual(float a, float b) {
    // Puts floats on an integer scale on which neighbours differ by one. The bits of negative
    // floats count the wrong way, so they are mirrored, which also makes -0 and +0 both 0. The 64
    // bits keep the difference of two far values from overflowing.
    const auto place = [](float value) {
        const auto bits = std::bit_cast<int32_t>(value);
        return bits < 0 ? int64_t(INT32_MIN) - bits : int64_t(bits);
    };
    return std::abs(place(a) - place(b)) < 9;
}
// Compares in float precision, so the tolerance grows with the coordinates: just above 1 it is
// about 0.000001.
bool areNearlyEqual(const double3& a, const double3& b) {
    return areNearlyEqual(float(a.x), float(b.x)) && areNearlyEqual(float(a.y), float(b.y)) &&
           areNearlyEqual(float(a.z), float(b.z));
}

} // namespace

// Replaces each segment of a line by a rectangle raised from it, as outlines, faces or both. The
// inputs are read anew for each item.
class LineThicknessFragment final : public StyleFragment {
    VYR_INTERFACE(LineThicknessFragment, StyleFragment, L"LineThicknessFragment")
    LineThicknessFragment() {
        const auto add = [this](const UString* name, int type) {
            VYR::Devices::InParameter* input = newInParameter(*this, name, type);
            input->IsNotSharableParam(false);
            return input;
        };
        // Off at first, so lines pass unchanged until someone switches it on.
        add(GsName::ThicknessEnabled, VYR::Devices::kBool)->AsBool(false);
        add(GsName::DisplayWireframe, VYR::Devices::kBool)->AsBool(true);
        add(GsName::DisplaySurfaceFill, VYR::Devices::kBool)->AsBool(true);
        add(GsName::Thickness, VYR::Devices::kFloat)->AsFloat(1);
        add(GsName::ExtrusionDirection, VYR::Devices::kFloat3)->AsFloat3({0, 0, 1});
    }
    LineThicknessFragment* Clone() override { return new LineThicknessFragment(*this); }

    bool ProcessItem(StyleGraphContext& context, ARefCounted* item, CacheContainer& out) override {
        const float thickness = Input(GsName::Thickness)->AsFloat();
        auto* line = dynamic_cast<LineBufferWrapper*>(item);
        // Near zero the steps between floats are tiny, so a thickness of 0.001 still raises walls;
        // a negative one raises them the other way.
        if (!line || !line->Lines() || !Input(GsName::ThicknessEnabled)->AsBool() || areNearlyEqual(thickness, 0)) {
            out.Add(item);
            return true;
        }
        const bool wires = Input(GsName::DisplayWireframe)->AsBool();
        const bool fills = Input(GsName::DisplaySurfaceFill)->AsBool();
        // The direction isn't normalised: (0, 0, 2) with a thickness of 3 raises by 6.
        const double3 offset(Input(GsName::ExtrusionDirection)->AsFloat3() * thickness);
        const AutoPtr<LineBuffer> outlines = new LineBuffer;
        MeshMaker walls;
        // CurrentContour is used as the index of the last contour, not as a count, hence the <=.
        for (int c = 0; c <= line->Lines()->CurrentContour(); ++c) {
            const std::span<const double3> points = line->Lines()->Contour(c);
            outlines->Follow(*line->Lines(), c);
            for (size_t i = 1; i < points.size(); ++i) {
                const double3 &a = points[i - 1], &b = points[i];
                // A segment without length, such as a dot, has no area to fill. It becomes a
                // single upright, even if only faces are wanted.
                if (areNearlyEqual(a, b)) {
                    if (wires || fills) {
                        outlines->MoveTo(a);
                        outlines->LineTo(a + offset);
                    }
                    continue;
                }
                if (wires) {
                    // Runs around the rectangle and back to its start, so neighbouring segments
                    // both draw the upright between them.
                    outlines->MoveTo(a);
                    for (const double3& next : {a + offset, b + offset, b, a})
                        outlines->LineTo(next);
                }
                if (fills)
                    addWall(walls, a, b, offset);
            }
        }
        if (fills)
            if (const AutoPtr<VYR::Devices::RenderItem> faces = faceItem(context, *line, walls))
                out.Add(faces.Get());

        // A copy of the wrapper carries the new outlines, so the incoming item keeps its own
        // lines. It goes out after the faces.
        const AutoPtr<LineBufferWrapper> raised = new LineBufferWrapper(*line);
        raised->Lines(outlines.Get());
        out.Add(raised.Get());
        return true;
    }

    void LineProcessed(StyleGraphContext& context) override {
        constexpr uint8_t kLineProcessed = 0x10;
        if (SelectionRecord* record = context.State ? context.State->SelectionState() : nullptr)
            record->flags |= kLineProcessed;
    }

private:
    /// Seen from both sides.
    static void addWall(MeshMaker& walls, const double3& a, const double3& b, const double3& offset) {
        const auto base = uint32_t(walls.Points.size());
        walls.Points.insert(walls.Points.end(), {a, b, a + offset, b + offset});
        // Corners 0 and 1 are the foot, 2 and 3 lie above them. The last two triangles repeat the
        // first two with the opposite winding, so culling by winding still leaves one of each
        // pair. For a second wall the base is 4.
        for (const uint32_t corner : {0, 2, 3, 0, 3, 1, 0, 3, 2, 0, 1, 3})
            walls.Indices.push_back(base + corner);
    }
    static AutoPtr<VYR::Devices::RenderItem> faceItem(StyleGraphContext& context, LineBufferWrapper& line,
                                                      const MeshMaker& walls) {
        VYR::Devices::AVirtualDevice* device = context.Context ? context.Context->VirtualDevice() : nullptr;
        const AutoPtr<SimpleMesh> mesh = walls.Make(device, kTriangleList, double3());
        // Without a mesh the caller adds just the outlines.
        if (!mesh)
            return nullptr;
        const AutoPtr<VYR::Devices::RenderItem> item = new VYR::Devices::RenderItem;
        item->RenderGeometry(mesh.Get());
        // The walls are built from the line's own points, so they need its matrix to land in the
        // same place.
        item->EffectInst(line.EffectInst());
        item->WorldMatrix(line.WorldMatrix());
        return item;
    }
};

class RelayFragment final : public StyleFragment {
    VYR_INTERFACE(RelayFragment, StyleFragment, L"RelayFragment")
    RelayFragment* Clone() override { return new RelayFragment(*this); }
};

// For styles that don't show faces but still let them hide the lines behind them.
class HiddenFaceFragment final : public StyleFragment {
    VYR_INTERFACE(HiddenFaceFragment, StyleFragment, L"HiddenFaceFragment")
    HiddenFaceFragment* Clone() override { return new HiddenFaceFragment(*this); }
    bool ProcessItem(StyleGraphContext&, ARefCounted* entry, CacheContainer& out) override {
        auto* item = dynamic_cast<VYR::Devices::RenderItem*>(entry);
        if (!item) {
            out.Add(entry);
            return true;
        }
        // The flag goes on a clone, so that whoever else holds the incoming item doesn't find it
        // hidden.
        const AutoPtr<VYR::Devices::RenderItem> hidden = item->Clone();
        hidden->RenderHidden(true);
        out.Add(hidden.Get());
        return true;
    }
};

} // namespace VYR::Tessaro

namespace {

// Sets up one prototype completely, then hands it to the factory as something to clone.
template <typename Fragment>
void add() {
    const AutoPtr<Fragment> fragment = new Fragment;
    const UString* name = fragment->ClassName();
    fragment->Name(name);
    VYR::Devices::OutParameter* output = fragment->Output(StyleFragment::OutputCacheID);
    output->IsCached(true);
    output->Keys() = {name};
    VYR::Objects::ObjModel::Factory().AddObject(name, static_cast<VYR::Objects::IClone*>(fragment.Get()));
}

} // namespace

// A new fragment class needs its own line here to be found by name.
void registerHostStyleFragments() {
    add<VYR::Tessaro::LineThicknessFragment>();
    add<VYR::Tessaro::RelayFragment>();
    add<VYR::Tessaro::HiddenFaceFragment>();
}
