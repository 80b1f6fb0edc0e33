// The library's style fragments: edges out of faces, lines into strokes, dashes, widths and the clipping polygon.
#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>
#include <optional>
#include <span>
#include <tuple>

#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/IRenderEffect.h"
#include "render/device/Sys.h"
#include "render/device/TextureInstance.h"
#include "render/effects/StockEffects.h"
#include "render/fragments/LibraryClasses.h"
#include "render/geometry/AModel.h"
#include "render/lines/LineBuffer.h"
#include "render/lines/LineDashes.h"
#include "render/lines/LineStyle.h"
#include "render/lines/StyleEngine.h"
#include "render/lines/StyleFragment.h"
#include "render/lines/StyleParameters.h"
#include "render/lines/WideLines.h"
#include "render/meshes/MeshEdges.h"
#include "render/meshes/MeshMaker.h"
#include "render/meshes/PenBorder.h"
#include "render/objects/ClassFactory.h"
#include "render/scene/CurveNodes.h"
#include "render/scene/SolidMesh.h"
#include "render/scene/TraversalState.h"

namespace VYR::Graphics {

namespace {

// Base of the fragments here, with the derived class as its argument: F gives its name in kName,
// and from it come class name, interface id, cloning and registration. The id is compared as a
// pointer, so callers must pass the interned string.
template <class F>
class LibraryStyle : public StyleFragment {
public:
    void* GetInterface(const UString* id) override { return id == Own() ? this : StyleFragment::GetInterface(id); }
    const UString* ClassName() const override { return Own(); }
    F* Copy() const { return new F(static_cast<const F&>(*this)); }
    StyleFragment* Clone() override { return Copy(); }
    static const UString* Own() {
        static const UString* const name = Intern(F::kName);
        return name;
    }
    // Gives the factory one default-made object as IClone. Clone goes through the copy constructor
    // of F, so whatever a fragment holds must survive that copy.
    static void Register(ClassFactory& factory) { factory.AddObject(Own(), static_cast<IClone*>(new F)); }

protected:
    // The list of inputs keeps the new parameter after the local pointer is gone; the caller gets
    // it without owning it. `own` marks inputs that are not to be shared.
    InParameter* Add(const UString* name, int type, bool own = false) {
        AutoPtr<InParameter> input = new InParameter(this, name, type);
        input->IsNotSharableParam(own);
        Inputs()->Add(input.Get());
        return input.Get();
    }
    // Null when the input is missing, empty or holds an object of another class, so callers can
    // ask for several classes in turn, as PatternFragment does. The cast away from const is only
    // for Input, which isn't a const method.
    template <class T>
    T* Object(const UString* name) const {
        InParameter* input = const_cast<LibraryStyle*>(this)->Input(name);
        return input ? dynamic_cast<T*>(input->AsCountedObject()) : nullptr;
    }
    bool Flag(const UString* name) const {
        InParameter* input = const_cast<LibraryStyle*>(this)->Input(name);
        return input && input->AsBool();
    }
};

// Names are interned once at start and then used as keys for Add and Input. The texts are what the
// inputs go by, so changing one breaks those who set it by name.
#define VYR_NAME(variable, text) const UString* const variable = Intern(text)
VYR_NAME(theFeatures, L"getFeatureEdges");
VYR_NAME(theContours, L"getContours");
VYR_NAME(theHanging, L"includeHangingEdges");
VYR_NAME(theCrevices, L"excludeContourCreviceEdges");
VYR_NAME(theClipping, L"doClipping");
VYR_NAME(theCrease, L"creaseAngle");
VYR_NAME(theShading, L"shadingNormalAngle");
VYR_NAME(theContourBias, L"contourDepthBias");
VYR_NAME(theContourBeside, L"contourBeside");
VYR_NAME(theContourKind, L"contourKind");
VYR_NAME(theGrain, L"grain");
VYR_NAME(theTexture, L"texture");
VYR_NAME(theBrushWidth, L"lineWeight");
VYR_NAME(theBrushColor, L"strokeColor");
VYR_NAME(theBrushOpacity, L"strokeOpacity");
VYR_NAME(thePolyline, L"polyline");
VYR_NAME(theBound, L"bound");
VYR_NAME(theInvert, L"invert");
#undef VYR_NAME

/// That of the pen, unless the lines are edges with a colour of their own: those are only as transparent as the pen.
std::uint32_t ColorOf(const LineBufferWrapper& line, const LineStroke& pen) {
    // Only the top byte comes from the pen when the edges have a colour: pen 0x80FF0000 and edges
    // 0x0000FF00 make 0x8000FF00. An edge colour of 0 counts as none. GetEdgeFragment attaches the
    // EdgeTriangles that are asked here.
    const auto* mesh = line.RenderItem() ? dynamic_cast<SimpleMesh*>(line.RenderItem()->RenderGeometry()) : nullptr;
    const EdgeTriangles* edges = mesh ? EdgeTriangles::Of(*mesh) : nullptr;
    return edges && edges->Color() ? (pen.LineColor() & 0xFF000000) | (edges->Color() & 0xFFFFFF) : pen.LineColor();
}

// Replaces an item that has faces by items with its lines. Edges and contours are taken in two
// passes, since contours depend on the camera and may be shifted and moved in depth, which edges
// are not.
class GetEdgeFragment : public LibraryStyle<GetEdgeFragment> {
public:
    static constexpr const wchar_t* kName = L"GetEdgeFragment";
    GetEdgeFragment() {
        for (const UString* name : {theFeatures, theContours, theHanging, theCrevices, theClipping})
            Add(name, kBool, true);
        for (const UString* name : {theCrease, theShading, theContourBias, theContourBeside})
            Add(name, kFloat, true);
        Add(theContourKind, kInt, true);
        Input(theFeatures)->AsBool(true);
        Input(theHanging)->AsBool(true);
        Input(theCrease)->AsFloat(-1);
        Input(theShading)->AsFloat(-1);
    }
    // Which edges are contours changes with the camera; plain feature edges hold for any.
    bool WorksOnScreen() const override { return Flag(theContours); }

    bool ProcessItem(StyleGraphContext& context, ARefCounted* entry, CacheContainer& out) override {
        auto* item = dynamic_cast<Devices::RenderItem*>(entry);
        IRenderGeom* whole = item ? item->RenderGeometry() : nullptr;
        // Edges are taken from the uncut geometry, and the cuts are then made again on the lines,
        // so that a cut through a face doesn't itself turn into an edge. The list runs from the
        // last cut back to the first.
        std::vector<CutFrom*> cuts;
        while (CutFrom* cut = CutFrom::Of(whole)) {
            cuts.push_back(cut);
            whole = cut->Whole.Get();
        }
        // What has no edges goes on as it came. Otherwise only lines are handed on: the item with
        // the faces isn't added.
        if (!MeshEdges::Of(whole)) {
            out.Add(entry);
            return true;
        }
        MeshEdges::Wanted edges{Flag(theFeatures), Flag(theHanging), false, Input(theCrease)->AsFloat()};
        if (edges.Features || edges.Borders)
            Take(context, *item, whole, cuts, edges, out);
        if (Flag(theContours)) {
            // Those that are sharp edges as well are there already.
            const bool isRest = edges.Features && edges.Borders;
            // The same request is used again for contours, so features and borders must be
            // switched off first, or they would be drawn twice. A positive depth bias, which moves
            // lines away from the eye, marks them as a gap.
            edges.Features = edges.Borders = false;
            edges.Contours = true;
            edges.IsGap = Input(theContourBias)->AsFloat() > 0;
            edges.Which =
                isRest ? MeshEdges::Wanted::kRound : MeshEdges::Wanted::ContourKind(Input(theContourKind)->AsInt());
            // With few corners what is round looks sharp.
            if (auto* solid = edges.Which == MeshEdges::Wanted::kAll ? dynamic_cast<SolidMesh*>(whole) : nullptr;
                solid && context.Context)
                whole = &solid->SeenAt(ToWorld(context, item->WorldMatrix()), *context.Context);
            // `whole` may by now be the finer version of a round body, which is why this pass
            // comes after the one for edges: that one must see the ordinary geometry.
            Take(context, *item, whole, cuts, edges, out);
        }
        return true;
    }

private:
    void Take(const StyleGraphContext& context, const Devices::RenderItem& item, IRenderGeom* whole,
              const std::vector<CutFrom*>& cuts, const MeshEdges::Wanted& wanted, CacheContainer& out) {
        const bool contours = wanted.Contours;
        const auto* faces = dynamic_cast<SimpleMesh*>(whole);
        MeshEdges* edges = MeshEdges::Of(whole);
        AVirtualDevice* device = context.Context ? context.Context->VirtualDevice() : nullptr;
        const double beside = contours ? Input(theContourBeside)->AsFloat() : 0;
        // Makes one mesh for each colour. It is a function because it runs only when the cache has
        // nothing that fits.
        const auto make = [&](const MeshEdges::Sides& sides) {
            const PixelSpace space(context, item.WorldMatrix());
            MeshEdges::Meshes made;
            for (auto& [color, lines] : edges->Extract(wanted, sides)) {
                MeshMaker maker;
                maker.Points = std::move(lines.Ends);
                // So many pixels away from the faces, which are on the right.
                for (std::size_t i = 1; beside != 0 && i < maker.Points.size(); i += 2) {
                    // Points come in pairs, hence steps of two. The direction is taken to pixels,
                    // turned by a right angle within the screen and given the length `beside`;
                    // Step takes it back to the item's space. Both ends move by the same way, so a
                    // line stays parallel to where it was.
                    const double3 way = space.Pixels(maker.Points[i] - maker.Points[i - 1]);
                    const double3 left = Normalize(double3(way.y, -way.x, 0)) * beside;
                    for (double3* point : {&maker.Points[i - 1], &maker.Points[i]})
                        *point = *point + space.Step(left.x, left.y, 0);
                }
                AutoPtr<SimpleMesh> mesh = maker.Make(device, kLineList | (contours ? kNeverCoarser : 0u), double3());
                if (!mesh)
                    continue;
                if (faces && !faces->Plane())
                    mesh->EdgeBox(mesh->ModelBox());
                // The triangles stay with the mesh for later links: ColorOf reads the colour, and
                // ToStylizationDataTypeFragment tells by them that these are edges.
                EdgeTriangles::Attach(*mesh, std::move(lines.Triangles), color,
                                      !contours      ? EdgeTriangles::kEdges
                                      : wanted.IsGap ? EdgeTriangles::kGap
                                                     : EdgeTriangles::kOutline);
                WideLines::ShareNeighbours(*mesh);
                made.push_back(std::move(mesh));
            }
            return made;
        };
        // Stays empty for plain edges, which don't depend on the view. For contours it tells how
        // the faces lie to the camera and is part of the key in the cache, so views with the same
        // sides share their lines.
        MeshEdges::Sides sides;
        if (contours)
            sides = edges->SidesIn(ToWorld(context, item.WorldMatrix()), ToClip(context, item.WorldMatrix()));
        // What lies beside the faces holds for one camera only.
        const MeshEdges::Meshes* known = beside == 0 ? edges->Known(wanted, sides) : nullptr;
        // Declared outside the branch because `known` may point to it until the end of the method,
        // namely when the lines lie beside the faces and aren't kept. Lines are made from `sides`
        // before these are moved into the cache.
        MeshEdges::Meshes made;
        if (!known) {
            made = make(sides);
            known = beside == 0 ? &edges->Keep(wanted, std::move(sides), std::move(made)) : &made;
        }
        AutoPtr<SharedMatrix> place = item.WorldMatrix();
        // Flat faces have their outline in their own plane, where it covers their edges because it is drawn later.
        if (const double bias = contours ? Input(theContourBias)->AsFloat() : 0;
            bias > 0 || (bias < 0 && !(faces && faces->Plane()))) {
            const Matrix4<double> nearer = PixelSpace(context, place.Get()).Nearer(-bias);
            place = new SharedMatrix(
                ADevMatrix(place ? nearer * Matrix4<double>(static_cast<const ADevMatrix&>(*place)) : nearer));
        }
        for (const AutoPtr<SimpleMesh>& mesh : *known) {
            // Cuts are repeated in the order in which they were first made, so the list is read
            // from its end. Each works with the world matrix kept from its time. Once nothing is
            // left, the remaining ones are skipped and no item is added.
            AutoPtr<IRenderGeom> left = mesh.Get();
            for (auto cut = cuts.rbegin(); cut != cuts.rend() && left; ++cut)
                left = (*cut)->Clip->Cut(left.Get(), (*cut)->World, device);
            if (!left)
                continue;
            // A copy of the item, so that everything but geometry, matrix and perhaps the effect
            // stays that of the faces.
            AutoPtr<Devices::RenderItem> line = new Devices::RenderItem(item);
            line->RenderGeometry(left.Get());
            line->WorldMatrix(place.Get());
            // Lines aren't lit: they take the colour from outside.
            if (!dynamic_cast<SolidEffectInstance*>(item.EffectInst()))
                line->EffectInst(Sys::StyleEngine()->ColoredEffect(item.EffectInst(), 0).Get());
            out.Add(line.Get());
        }
    }
};

class ToStylizationDataTypeFragment : public LibraryStyle<ToStylizationDataTypeFragment> {
public:
    static constexpr const wchar_t* kName = L"ToStylizationDataTypeFragment";
    // Entry to the chain for lines: it wraps them as LineBufferWrapper, the form in which later
    // links change them. Items that WrapLine can't take go on untouched.
    ToStylizationDataTypeFragment() {
        Add(theGrain, kFloat, true);
        Input(theGrain)->AsFloat(0.5f);
    }
    bool ProcessItem(StyleGraphContext& context, ARefCounted* entry, CacheContainer& out) override {
        auto* item = dynamic_cast<Devices::IRenderItem*>(entry);
        AutoPtr<LineBufferWrapper> line = WrapLine(item);
        if (!line) {
            out.Add(entry);
            return true;
        }
        if (auto* mesh = dynamic_cast<SimpleMesh*>(item->RenderGeometry())) {
            // A version with fewer lines fits one camera only, so it is used just when the result
            // is shown to no other. The wrapper is given lines here if they are edges or if such a
            // version was chosen; else it stays as WrapLine made it.
            SimpleMesh& seen = context.IsForView ? Seen(context, *item, *mesh) : *mesh;
            // Edges of bodies, which lie in no plane, come one by one.
            if (const bool areEdges = EdgeTriangles::Of(*mesh) || !mesh->ModelBox(); areEdges || &seen != mesh)
                line->LinesOf(seen, areEdges);
        }
        out.Add(line.Get());
        return true;
    }

private:
    /// Drawn with fewer lines where they are smaller than the grain, in pixels.
    SimpleMesh& Seen(const StyleGraphContext& context, const Devices::IRenderItem& item, SimpleMesh& mesh) {
        // The grain is half the size of a cell, so the view is divided by twice its value: 0.5
        // leaves 1920 pixels as 1920 cells, 2 makes 480. Context must be set here, which is why
        // the caller asks for IsForView first.
        const SBox2 view = context.Context->Viewport();
        const float grains = 2 * Input(theGrain)->AsFloat();
        return mesh.SeenIn(ToClip(context, item.WorldMatrix()),
                           {0, 0, (view.maxX - view.minX) / grains, (view.maxY - view.minY) / grains});
    }
};

/// Common part of the fragments that lay a pattern along lines.
template <class F>
class PatternFragment : public LibraryStyle<F> {
public:
    // The derived class names the input that holds its pattern by a static Pattern(). That input
    // takes a single LineStyle or a list of LineStyles.
    PatternFragment() {
        this->Add(F::Pattern(), kCountedObject);
        this->Add(StyleParameters::LineStroke, kCountedObject);
        this->Add(StyleParameters::GetEffectInstFromStroke, kBool);
        this->Add(StyleParameters::SymbolEngine, kSymbolEngine);
    }
    bool WorksOnScreen() const override {
        return Any([](const LineStyle& style) { return style.IsScreen(); });
    }
    // A mark with a single point is a dot. Dots have a length that depends on the size of a pixel,
    // so results with them must be made anew when that changes.
    bool HasDots() const override {
        return Any([](const LineStyle& style) {
            return std::ranges::any_of(style.Whole().Marks, [](const auto& mark) { return mark.Points.size() == 1; });
        });
    }
    // The finest and coarsest limits are gathered over all styles; the answer is false each time
    // so that Any doesn't stop early. Styles with equal limits don't care about grain, and if
    // there are no others the result holds for any.
    std::optional<int> Grain(const StyleGraphContext& context) const override {
        std::optional<int> finest, coarsest;
        Any([&](const LineStyle& style) {
            if (style.FinestGrain() < style.CoarsestGrain()) {
                finest = std::min(finest.value_or(style.FinestGrain()), style.FinestGrain());
                coarsest = std::max(coarsest.value_or(style.CoarsestGrain()), style.CoarsestGrain());
            }
            return false;
        });
        if (!finest)
            return std::nullopt;
        const double grain = GrainSeen(context);
        // Grains are powers of two, rounded down to the finer one: 0.3 has the logarithm -1.74 and
        // gives -2, which is then held between the limits. A grain of 0 means that everything is
        // seen, so the finest is taken.
        return grain > 0 ? std::clamp(static_cast<int>(std::floor(std::log2(grain))), *finest, *coarsest) : *finest;
    }
    bool ProcessItem(StyleGraphContext& context, ARefCounted* entry, CacheContainer& out) override {
        // Must live as long as `patterns`, which for a single style is a view of this very
        // variable. A list goes before a single style.
        const AutoPtr<LineStyle> style = this->template Object<LineStyle>(F::Pattern());
        const auto* styles = this->template Object<LineStyles>(F::Pattern());
        const Patterns patterns = styles ? Patterns(styles->All) : style ? Patterns(&style, 1) : Patterns();
        auto* stroke = this->template Object<LineStroke>(StyleParameters::LineStroke);
        AutoPtr<LineBufferWrapper> line = dynamic_cast<LineBufferWrapper*>(entry);
        // An item that isn't wrapped yet is wrapped only if there is a pattern or a pen for it;
        // otherwise it passes as it is.
        if (!line && (!patterns.empty() || stroke))
            line = WrapLine(dynamic_cast<Devices::IRenderItem*>(entry));
        if (!line) {
            out.Add(entry);
            return true;
        }
        AutoPtr<LineBuffer> dashes = !patterns.empty() && line->Lines()
                                         ? LineDashes(patterns, PixelSpace(context, line->WorldMatrix()), context.Grain)
                                               .Lay(*line->Lines(), LineStart::Of(line->RenderItem()))
                                         : nullptr;
        // Changes go into a copy, so that the wrapper that came in, which others may still hold,
        // stays as it was. Without dashes the copy keeps the lines it had, and without a stroke
        // its old pen.
        const AutoPtr<LineBufferWrapper> made = new LineBufferWrapper(*line);
        if (dashes)
            made->Lines(dashes.Get());
        if (stroke)
            made->Stroke(stroke);
        // A pen colour of 0 means none, and the effect then stays that of the line. The colour is
        // worked out from the line that came in, whose render item still leads to its edges.
        if (stroke && stroke->LineColor() && this->Flag(StyleParameters::GetEffectInstFromStroke))
            made->EffectInst(Sys::StyleEngine()->ColoredEffect(line->EffectInst(), ColorOf(*line, *stroke)).Get());
        out.Add(made.Get());
        return true;
    }

private:
    // True as soon as one style answers so. Empty places in a list are passed over, and with no
    // pattern at all it is false.
    template <class Answer>
    bool Any(Answer answer) const {
        if (const auto* style = this->template Object<LineStyle>(F::Pattern()))
            return answer(*style);
        const auto* styles = this->template Object<LineStyles>(F::Pattern());
        return styles && std::ranges::any_of(styles->All, [&](const auto& each) { return each && answer(*each); });
    }
};

// The two classes below differ only in name and in the input that their pattern comes from.
class SymbolizationFragment : public PatternFragment<SymbolizationFragment> {
public:
    static constexpr const wchar_t* kName = L"SymbolizationFragment";
    static const UString* Pattern() { return StyleParameters::LineStyle; }
};
class LinePatternFragment : public PatternFragment<LinePatternFragment> {
public:
    static constexpr const wchar_t* kName = L"LinePatternFragment";
    static const UString* Pattern() { return StyleParameters::LinePattern; }
};

// Ends the work on lines: Stylise turns each wrapper back into a render item, with its width if
// the pen has one.
class LineWeightFragment : public LibraryStyle<LineWeightFragment> {
public:
    static constexpr const wchar_t* kName = L"LineWeightFragment";
    LineWeightFragment() {
        Add(StyleParameters::LineStroke, kCountedObject);
        Add(StyleParameters::GetEffectInstFromStroke, kBool);
        Add(StyleParameters::SymbolEngine, kSymbolEngine);
        Add(StyleParameters::SymbolRenderer, kSymbolEngine);
    }
    bool ProcessItem(StyleGraphContext& context, ARefCounted* entry, CacheContainer& out) override {
        auto* stroke = Object<LineStroke>(StyleParameters::LineStroke);
        AutoPtr<LineBufferWrapper> line = dynamic_cast<LineBufferWrapper*>(entry);
        // Only an item that comes unwrapped takes pen and colour from the inputs here. A wrapper
        // from an earlier link keeps the stroke that it already has.
        if (!line && stroke) {
            line = WrapLine(dynamic_cast<Devices::IRenderItem*>(entry));
            if (line) {
                line->Stroke(stroke);
                if (stroke->LineColor() && Flag(StyleParameters::GetEffectInstFromStroke))
                    line->EffectInst(
                        Sys::StyleEngine()->ColoredEffect(line->EffectInst(), ColorOf(*line, *stroke)).Get());
            }
        }
        if (!line) {
            out.Add(entry);
            return true;
        }
        // Lines that can't be made into an item are dropped without ending the run, and the
        // context is told about strokes either way.
        if (AutoPtr<Devices::IRenderItem> item = Sys::StyleEngine()->Stylise(line.Get(), line->WorldMatrix()))
            out.Add(item.Get());
        context.Lines = true;
        return true;
    }
};

/// Common part of the fragments that draw lines as by hand.
template <class F>
class SketchFragment : public LibraryStyle<F> {
public:
    /// Lengths are in pixels.
    bool WorksOnScreen() const override { return true; }
    bool ProcessItem(StyleGraphContext& context, ARefCounted* entry, CacheContainer& out) override {
        // Only wrapped lines with points can be sketched; all else passes. The derived class gets
        // its Sketch called with an empty buffer to fill, and the result goes into a copy of the
        // wrapper, so the lines that came in stay unchanged.
        auto* line = dynamic_cast<LineBufferWrapper*>(entry);
        if (!line || !line->Lines()) {
            out.Add(entry);
            return true;
        }
        const AutoPtr<LineBuffer> lines = new LineBuffer;
        static_cast<F*>(this)->Sketch(PixelSpace(context, line->WorldMatrix()), *line->Lines(), *lines);
        const AutoPtr<LineBufferWrapper> made = new LineBufferWrapper(*line);
        made->Lines(lines.Get());
        out.Add(made.Get());
        return true;
    }

protected:
    // Reads whole numbers and fractions alike, so that Sketch needn't know the type of an input. A
    // missing one counts as 0.
    float Number(const wchar_t* name) const {
        InParameter* input = const_cast<SketchFragment*>(this)->Input(Intern(name));
        return !input ? 0 : input->Type() == kInt ? static_cast<float>(input->AsInt()) : input->AsFloat();
    }
};

/// Strokes beside a line come so much nearer than they lie away from it, lest the faces there hide them.
constexpr double kLift = 3;

/// A number that depends on a place and nothing else.
std::uint64_t Chance(const double3& place, std::uint64_t seed) {
    for (int axis = 0; axis < 3; ++axis) {
        // Adding 0.0 turns -0.0 into 0.0: the two are equal as coordinates but differ in their
        // bits, and lines that meet there would get different numbers.
        seed = (seed ^ std::bit_cast<std::uint64_t>(place[axis] + 0.0)) * 0x9FB21C651E98DF25u;
        // Brings the well mixed upper bits down, since callers take their parts from the low ones.
        seed ^= seed >> 32;
    }
    return seed;
}

/// Calls with the first and last point of each part of a line that has no sharp corner inside.
template <class F>
void ForEachStretch(std::span<const double3> points, F&& function) {
    // Turns of more than about 45 degrees end a stretch. A corner is the last point of one stretch
    // and the first of the next: five points with a right angle at the third give 0 to 2 and 2 to
    // 4. A single point gives no call.
    constexpr double smooth = 0.7; // cosine of the turn
    std::size_t first = 0;
    for (std::size_t i = 1; i < points.size(); ++i)
        if (i + 1 == points.size() ||
            Dot(Normalize(points[i] - points[i - 1]), Normalize(points[i + 1] - points[i])) < smooth) {
            function(first, i);
            first = i;
        }
}

/// Several strokes, each a little beside the line.
class JitterFragment : public SketchFragment<JitterFragment> {
public:
    static constexpr const wchar_t* kName = L"JitterFragment";
    JitterFragment() {
        Add(Intern(L"count"), kInt, true);
        Add(Intern(L"delta"), kFloat, true);
        Add(Intern(L"seed"), kInt, true);
    }
    void Sketch(const PixelSpace& space, const LineBuffer& lines, LineBuffer& out) const {
        // Offsets below run from -1 to 1 on each screen axis, so a delta of 4 moves strokes by up
        // to 2 pixels to either side and, with kLift, 6 nearer to the eye.
        const double size = Number(L"delta") / 2;
        const auto seed = static_cast<std::uint64_t>(Number(L"seed"));
        for (int stroke = 0; stroke < static_cast<int>(Number(L"count")); ++stroke)
            for (int c = 0; c <= lines.CurrentContour(); ++c) {
                const std::span<const double3> points = lines.Contour(c);
                // Lines that meet in a place still do: it alone decides.
                const auto offset = [&](const double3& point) {
                    // Each stroke has a seed of its own, or all would lie on each other. Two
                    // separate groups of ten bits give the ways right and up: 0 becomes -1 and
                    // 1023 becomes 1.
                    const std::uint64_t chance =
                        Chance(point, seed + static_cast<std::uint64_t>(stroke) * 0x9E3779B97F4A7C15u);
                    const auto part = [&](int shift) {
                        return static_cast<double>(chance >> shift & 1023) / 511.5 - 1;
                    };
                    // The first stroke stays exactly on the line; only further ones are moved.
                    return stroke ? space.Step(part(0), part(10), kLift) * size : double3();
                };
                out.Follow(lines, c);
                out.MoveTo(points[0] + offset(points[0]));
                ForEachStretch(points, [&](std::size_t first, std::size_t last) {
                    // Only the ends of a stretch are moved by chance; points between take a blend
                    // by their index, so a curve keeps its shape. Neighbouring stretches ask for
                    // the same corner and get the same offset, which keeps the stroke in one
                    // piece.
                    const double3 begin = offset(points[first]), end = offset(points[last]);
                    for (std::size_t i = first + 1; i <= last; ++i) {
                        const double share = static_cast<double>(i - first) / static_cast<double>(last - first);
                        out.LineTo(points[i] + begin * (1 - share) + end * share);
                    }
                });
            }
    }
};

/// Lines go on a little beyond their ends.
class LineExtensionFragment : public SketchFragment<LineExtensionFragment> {
public:
    static constexpr const wchar_t* kName = L"LineExtensionFragment";
    LineExtensionFragment() {
        for (const wchar_t* name : {L"extMin", L"extMax", L"visLength", L"curvatureMin", L"viewCosMin"})
            Add(Intern(name), kFloat, true);
    }
    void Sketch(const PixelSpace& space, const LineBuffer& lines, LineBuffer& out) const {
        // Short lines don't reach as far, or small things would be all spikes.
        constexpr double most = 1.0 / 3; // of their length
        // Way from an end in the item's space that is extMax pixels long, but at most a third of
        // the stretch: 12 asked for on a stretch of 24 pixels makes 8. A direction that is seen
        // end-on has no length in pixels and gives no way at all.
        const auto beyond = [&, size = double(Number(L"extMax"))](const double3& way, const double3& whole) {
            const double length = space.Length(way);
            return length > 0 ? way * (std::min(size, most * space.Length(whole)) / length) : double3();
        };
        const double smooth = std::cos(Number(L"curvatureMin") * std::numbers::pi / 180);
        // From corner to corner, in one piece, so that dashes run on.
        struct Stretch {
            int contour;
            std::size_t first, last;
            double3 way, back; ///< away from its ends
        };
        struct End {
            std::uint64_t place;
            double3 way;
        };
        const auto placeOf = [](const double3& point) { return Chance(point, 0); };
        // Points of all contours in one array, where stretches refer to them by index: it grows
        // with each contour, so pointers or spans kept from earlier ones would be lost.
        std::vector<double3> points;
        std::vector<Stretch> stretches;
        std::vector<End> ends;
        for (int c = 0; c <= lines.CurrentContour(); ++c) {
            const std::size_t begin = points.size();
            // Equal neighbours are left out because the directions at both ends are taken from the
            // next point, and a way of no length has no direction.
            std::ranges::unique_copy(lines.Contour(c), std::back_inserter(points));
            ForEachStretch(std::span(points).subspan(begin), [&](std::size_t first, std::size_t last) {
                first += begin, last += begin;
                const double3 &a = points[first], &b = points[last];
                stretches.push_back(
                    {c, first, last, Normalize(points[first + 1] - a), Normalize(points[last - 1] - b)});
                ends.push_back({placeOf(a), stretches.back().way});
                ends.push_back({placeOf(b), stretches.back().back});
            });
        }
        // The search below needs this order. Nothing is written before the ends of all contours
        // are known, since a line may go on in a contour that comes later.
        std::ranges::sort(ends, {}, &End::place);
        const auto goesOn = [&](const double3& place, const double3& way) {
            const std::uint64_t own = placeOf(place);
            // An end goes on if another line leaves the same place at a wider angle than
            // curvatureMin. With 120 the limit is -0.5: a straight continuation has -1 and isn't
            // extended, while at a right angle, with 0, both lines overshoot. The end finds itself
            // here too, but with a product of about 1.
            for (auto end = std::ranges::lower_bound(ends, own, {}, &End::place);
                 end != ends.end() && end->place == own; ++end)
                if (Dot(end->way, way) < smooth)
                    return true;
            return false;
        };
        for (const auto& [contour, first, last, way, back] : stretches) {
            const double3 &a = points[first], &b = points[last];
            out.Follow(lines, contour);
            // `way` and `back` point into the stretch, so taking away from an end leads outwards.
            out.MoveTo(goesOn(a, way) ? a : a - beyond(way, b - a));
            for (std::size_t i = first + 1; i < last; ++i)
                out.LineTo(points[i]);
            out.LineTo(goesOn(b, back) ? b : b - beyond(back, b - a));
        }
    }
};

/// Lines swing about their course and meet where they did.
class WiggleFragment : public SketchFragment<WiggleFragment> {
public:
    static constexpr const wchar_t* kName = L"WiggleFragment";
    WiggleFragment() {
        for (const wchar_t* name :
             {L"displacement", L"sketch", L"traceFreq", L"sketchFreq", L"decay", L"lacunarity", L"DPI", L"outwards"})
            Add(Intern(name), kFloat, true);
        Add(Intern(L"seed"), kInt, true);
    }
    void Sketch(const PixelSpace& space, const LineBuffer& lines, LineBuffer& out) const {
        constexpr double kMostSteps = 400;
        constexpr double turn = 2 * std::numbers::pi;
        // The rate is in waves a pixel: a traceFreq of 0.2 makes 0.05, one wave in 20 pixels. The
        // two sines reach at most 1.5 together, so a displacement of 8 swings by up to 3 pixels.
        const double swing = Number(L"displacement") / 4, rate = Number(L"traceFreq") / 4;
        // Round bodies rise steeply beside their outline and would hide what swings over them.
        const double outwards = Number(L"outwards");
        for (int c = 0; c <= lines.CurrentContour(); ++c) {
            const std::span<const double3> points = lines.Contour(c);
            out.Follow(lines, c);
            out.MoveTo(points[0]);
            ForEachStretch(points, [&](std::size_t first, std::size_t last) {
                // The whole length is needed before the first point is written, for the fade and
                // for measuring from the far end.
                double total = 0, done = 0; // in pixels
                for (std::size_t i = first + 1; i <= last; ++i)
                    total += Length(space.Pixels(points[i] - points[i - 1]));
                // The sum of both ends is the same in either direction, so lines that lie on each
                // other start with the same phase.
                const double phase = static_cast<double>(Chance(points[first] + points[last], 0) & 1023) / 1023;
                // Lines on each other swing together, whichever way they run.
                const auto place = [&](std::size_t i) { return std::tie(points[i].x, points[i].y, points[i].z); };
                // Ends are compared by x, then y, then z, which gives both directions of a line
                // one common start. A line running back measures from its far end and turns the
                // sign of its wave, because its side vector is reversed as well.
                const bool isBack = place(last) < place(first);
                for (std::size_t i = first + 1; i <= last; ++i) {
                    const double3 a = points[i - 1], way = points[i] - a, seen = space.Pixels(way);
                    const double3 side = Normalize(double3(-seen.y, seen.x, 0));
                    const double length = Length(seen);
                    // Eight steps a wave: 100 pixels at a rate of 0.05 make 40. At least one step
                    // is needed to reach the end of the segment, and the upper limit bounds the
                    // points of very long ones.
                    const int steps = static_cast<int>(std::clamp(length * rate * 8, 1.0, kMostSteps));
                    for (int k = 1; k <= steps; ++k) {
                        const double t = static_cast<double>(k) / steps, at = done + length * t;
                        const double waves = (isBack ? total - at : at) * rate;
                        // Rises from 0 at the start to 1 in the middle and back. For a stretch
                        // without length it isn't a number, which the negated comparison below
                        // catches as well.
                        const double fade = std::sin(std::numbers::pi * at / total);
                        // The ends stay where they are.
                        if ((i == last && k == steps) || !(fade > 0)) {
                            out.LineTo(a + way * t);
                            continue;
                        }
                        const double wave = std::sin(turn * (waves + phase)) + std::sin(turn * 2.3 * waves) / 2;
                        // `outwards` isn't turned with the wave: it shifts the stroke to a fixed
                        // side of the line's own direction, so here the direction does matter.
                        const double away = (isBack ? -wave : wave) - outwards;
                        out.LineTo(a + way * t +
                                   space.Step(side.x * away, side.y * away, kLift) * (swing * std::sqrt(fade)));
                    }
                    done += length;
                }
            });
        }
    }
};

/// Draws lines with a picture of a brush. What leaves it is finished: dashes and widths don't change it any more.
class SausageFragment : public LibraryStyle<SausageFragment> {
public:
    static constexpr const wchar_t* kName = L"SausageFragment";
    SausageFragment() {
        Add(theTexture, kTexture, true);
        Add(Intern(L"isNDCPoint"), kBool, true);
        Add(theBrushWidth, kFloat, true);
        Add(theBrushColor, kFloat3, true);
        Add(theBrushOpacity, kFloat, true);
    }
    /// Pictures have their length in pixels.
    bool WorksOnScreen() const override { return true; }
    bool ProcessItem(StyleGraphContext& context, ARefCounted* entry, CacheContainer& out) override {
        auto* line = dynamic_cast<LineBufferWrapper*>(entry);
        TextureInstance* picture = Input(theTexture)->AsTexture();
        const auto* texture = picture ? picture->TheTexture() : nullptr;
        const double width = Input(theBrushWidth)->AsFloat();
        // Without wrapped lines, a picture with some height or a width the entry goes on
        // unchanged, and later links can still give it dashes and width.
        if (!line || !line->Lines() || !texture || texture->Height() < 1 || !(width > 0)) {
            out.Add(entry);
            return true;
        }
        const PixelSpace space(context, line->WorldMatrix());
        const double length = width * texture->Width() / texture->Height();
        const AutoPtr<SimpleMesh> lines =
            MakeLineMesh(context.Context ? context.Context->VirtualDevice() : nullptr, *line->Lines(), false,
                         [&](const double3& way) { return space.Length(way) / length; });
        const AutoPtr<LineStroke> pen = new LineStroke;
        pen->DeviceWidth(width);
        pen->Cap(0);
        pen->Join(0);
        const AutoPtr<SimpleMesh> mesh = lines ? new WideLines(*lines, *pen) : nullptr;
        if (mesh && line->RenderItem())
            mesh->PickedAs(line->RenderItem()->RenderGeometry());
        // Without a colour of its own the brush takes that of the line.
        auto* plain = dynamic_cast<SolidEffectInstance*>(line->EffectInst());
        AutoPtr<EffectInstance> look;
        // A textured brush needs a solid effect. If the line's effect isn't one, or is one with
        // colour source 0, which means a colour of its own, what happens differs: the latter is
        // used as it is, and any other is replaced by a shared effect that takes its colour from
        // elsewhere.
        if (!plain || plain->ColorSource() != 0) {
            look = Sys::StyleEngine()->ColoredEffect(line->EffectInst(), 0);
            plain = dynamic_cast<SolidEffectInstance*>(look.Get());
        }
        // Coloured effects are shared between lines of one look, so texture and colour are set on
        // a clone; otherwise other lines would get the brush too.
        const AutoPtr<SolidEffectInstance> effect = plain ? plain->Clone() : nullptr;
        // If geometry or effect can't be made, the line is left out and the run goes on.
        if (!mesh || !effect)
            return true;
        if (const float opacity = Input(theBrushOpacity)->AsFloat(); opacity > 0) {
            effect->ColorSource(0);
            effect->Color(Input(theBrushColor)->AsFloat3());
            effect->Opacity(opacity);
        }
        effect->Texture(picture);
        effect->TextureAlphaFlag(true);
        const AutoPtr<Devices::RenderItem> item = new Devices::RenderItem;
        // Copied first, because it brings the source's matrix, effect and geometry along, which
        // the calls below replace.
        if (Devices::IRenderItem* source = line->RenderItem(); source && source->Ordinary())
            item->Copy(*source->Ordinary());
        item->WorldMatrix(line->WorldMatrix());
        item->EffectInst(effect.Get());
        item->RenderGeometry(mesh.Get());
        out.Add(item.Get());
        return true;
    }
};

/// Fragments whose looks are left out: lines pass them unchanged. Their inputs exist, so that graphs can set them.
struct Port {
    const wchar_t* Name;
    int Type;
};
// Name and inputs are template arguments, so each combination is a class of its own and gets its
// own static name from LibraryStyle.
template <const wchar_t* Text, const Port* Ports, int Count>
class PassingStyle : public LibraryStyle<PassingStyle<Text, Ports, Count>> {
public:
    static constexpr const wchar_t* kName = Text;
    PassingStyle() {
        for (int i = 0; i < Count; ++i)
            this->Add(Intern(Ports[i].Name), Ports[i].Type, true);
    }
};
constexpr wchar_t kToScreen[] = L"ModelToScreenLineFragment";
constexpr wchar_t kToScreenCached[] = L"CacheableModelToScreenLineFragment";
constexpr wchar_t kToModel[] = L"ScreenToModelLineFragment";
// An array can't be empty, so it has one entry that a Count of 0 leaves unread.
constexpr Port kNone[] = {{L"", 0}};

class ClippingGeometryFragment : public LibraryStyle<ClippingGeometryFragment> {
public:
    static constexpr const wchar_t* kName = L"VYR.Graphics.ClippingGeometryFragmentDouble";
    // Unlike the edge fragment's, these inputs are added as sharable. Without a polyline of the
    // right class the item passes uncut.
    ClippingGeometryFragment() {
        Add(thePolyline, kCountedObject);
        Add(theBound, kBox3);
        Add(theInvert, kBool);
    }
    ClippingGeometryFragment(const ClippingGeometryFragment& other) : LibraryStyle(other) {}

    bool ProcessItem(StyleGraphContext& context, ARefCounted* entry, CacheContainer& out) override {
        // Declared out here because `entry` and `item` point to the finished strokes until the end
        // of the method.
        AutoPtr<Devices::IRenderItem> drawn;
        if (auto* line = dynamic_cast<LineBufferWrapper*>(entry)) {
            // What is cut are the finished strokes.
            drawn = Sys::StyleEngine()->Stylise(line, line->WorldMatrix());
            if (!drawn)
                return true;
            entry = drawn.Get();
        }
        auto* item = dynamic_cast<Devices::RenderItem*>(entry);
        auto* polyline = Object<ClipPolyline<double>>(thePolyline);
        if (!item || !polyline || !item->RenderGeometry()) {
            out.Add(entry);
            return true;
        }
        // The polygon cuts in world space: points go through the item's own matrix first and then
        // through the node's, so the own one stands on the left.
        Matrix4<double> world;
        if (context.State && context.State->RenderNode())
            context.State->RenderNode()->WorldMatrix(world);
        if (const SharedMatrix* own = item->WorldMatrix())
            world = Matrix4<double>(static_cast<const ADevMatrix&>(*own)) * world;
        AVirtualDevice* device = context.Context ? context.Context->VirtualDevice() : nullptr;
        const AutoPtr<PolygonClip> clip = PolygonClip::Of(polyline, Flag(theInvert));
        // A single pen for all calls, handed over only when the view has the attachment for pen
        // borders; otherwise Cut gets null and no borders are asked for.
        static const AutoPtr<LineStroke> anyPen = new LineStroke;
        const bool wantsBorders = context.Context && context.Context->HasAttachment(PenBorder::ForAllKey());
        AutoPtr<IRenderGeom> left =
            clip->Cut(item->RenderGeometry(), world, device, wantsBorders ? anyPen.Get() : nullptr);
        // Null means that nothing is left, so the item leaves without a successor.
        if (!left)
            return true;
        // The same geometry coming back means that nothing was cut, and the item goes on without
        // being copied.
        if (left.Get() == item->RenderGeometry()) {
            out.Add(item);
            return true;
        }
        AutoPtr<Devices::RenderItem> cut = new Devices::RenderItem(*item);
        cut->RenderGeometry(left.Get());
        out.Add(cut.Get());
        return true;
    }
};

} // namespace

// Puts one object of each class into the factory under its name. A new fragment must be added here
// as well, or it can't be made by name.
void AddStyleFragments(ClassFactory& factory) {
    GetEdgeFragment::Register(factory);
    ToStylizationDataTypeFragment::Register(factory);
    SymbolizationFragment::Register(factory);
    LinePatternFragment::Register(factory);
    LineWeightFragment::Register(factory);
    PassingStyle<kToScreen, kNone, 0>::Register(factory);
    PassingStyle<kToScreenCached, kNone, 0>::Register(factory);
    PassingStyle<kToModel, kNone, 0>::Register(factory);
    JitterFragment::Register(factory);
    LineExtensionFragment::Register(factory);
    SausageFragment::Register(factory);
    WiggleFragment::Register(factory);
    ClippingGeometryFragment::Register(factory);
}

} // namespace VYR::Graphics
