/*
 * Checks the parts under the drawing code by their values alone: names, object ownership,
 * parameters, matrices, boxes, vertex formats, curves, solids and polygons. Ownership is tested
 * with two small classes that count their living instances; the counters are shared by the tests,
 * so each test must bring them back to zero. Geometry is compared with results known from
 * formulas, such as volumes and exact bounds, and a tolerance is allowed where a surface is
 * replaced by triangles or a curve by points.
 */
#include "render/device/AParameter.h"
#include "render/device/Caches.h"
#include "render/device/Image.h"
#include "render/geometry/ASolid.h"
#include "render/geometry/Curve.h"
#include "render/geometry/SBox.h"
#include "render/meshes/FlatAreas.h"
#include "render/objects/AAttachable.h"
#include "render/objects/ClassFactory.h"
#include "render/scene/GeometryNode.h"

#include <gtest/gtest.h>

#include <map>
#include <numbers>
#include <thread>

using namespace VYR::Devices;
using VYR::Objects::Intern;

namespace {

TEST(FlatAreas, ThatAreGoneMeetNothingHoweverLarge) {
    FlatAreas areas;
    const AutoPtr<VYR::Graphics::GeometryNode> node = new VYR::Graphics::GeometryNode;
    // The normal has length 1, since 0.36 + 0.64 = 1.
    const FlatPlace slope{.normal = {0, 0.6, 0.8}, .middle = {}};
    const int number = areas.Add(slope, {{0, 0, 0}, {1, 1, 1}}, *node);
    const VYR::Objects::SBox3 large{{-1e13, -1e13, -1e13}, {1e13, 1e13, 1e13}};
    // The same box is asked about before and after the removal. The first answer shows that it
    // does meet the area, so the second can only be due to Remove.
    EXPECT_TRUE(areas.Meet(large, false));
    areas.Remove(number);
    EXPECT_FALSE(areas.Meet(large, false));
}

TEST(Names, AreOneObjectForEachText) {
    // The text holds half of a surrogate pair and a control character. It must be kept unit by
    // unit; a conversion that replaces invalid text could merge different names.
    const std::wstring odd = {L'a', 0xD800, 1, L'b'};
    const UString* first = Intern(odd);
    std::vector<std::thread> threads;
    // Four threads look up the known name and also create the same hundred new ones, so they
    // compete for the first entry of each.
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            EXPECT_EQ(Intern(odd), first);
            for (int n = 0; n < 100; ++n)
                EXPECT_EQ(Intern(L"name" + std::to_wstring(n))->Text(), L"name" + std::to_wstring(n));
        });
    for (std::thread& thread : threads)
        thread.join();
    // Upper and lower case are different names, and the empty text has an object like other names.
    EXPECT_NE(Intern(L"A"), Intern(L"a"));
    EXPECT_NE(Intern(L""), nullptr);
}

// A reference-counted class that counts its living instances, so a test can see whether objects
// were destroyed or leaked.
struct Part : ARefCounted, IClone {
    inline static int alive = 0;
    Part() { ++alive; }
    // The copy constructor must count as well. Otherwise a clone would lower the counter when it
    // dies without ever having raised it.
    Part(const Part& other) : ARefCounted(other), IClone() { ++alive; }
    ~Part() override { --alive; }
    Part* Clone() override { return new Part(*this); }
};
// The counterpart without a reference count, whose owner has to delete it outright.
struct Plain : IClone, IDelete {
    inline static int alive = 0;
    Plain() { ++alive; }
    ~Plain() override { --alive; }
    Plain* Clone() override { return new Plain; }
};

TEST(ClassFactory, OwnsItsPrototypes) {
    {
        ClassFactory factory;
        // The factory owns what it is given, whatever the answer: objects refused for a name in
        // use or a null name are destroyed at once. That leaves one Part and one Plain, the sum of
        // 2 checked below.
        EXPECT_TRUE(factory.AddObject(Intern(L"part"), new Part));
        EXPECT_FALSE(factory.AddObject(Intern(L"part"), new Part)); // destroyed
        EXPECT_FALSE(factory.AddObject(nullptr, new Plain));
        EXPECT_TRUE(factory.AddObject(Intern(L"plain"), new Plain));
        EXPECT_EQ(Part::alive + Plain::alive, 2);
        const AutoPtr<Part> clone = factory.Create<Part>(Intern(L"part"));
        // The clone begins with a count of its own, held only by this pointer and not by the
        // factory.
        EXPECT_EQ(clone->RefCount(), 1);
        // The prototype has the wrong type, so the result is null. The clone made on the way must
        // not leak, which the check for zero Plain objects below would show.
        EXPECT_EQ(factory.Create<Part>(Intern(L"plain")), nullptr);
        factory.RemoveObject(Intern(L"plain"));
        // Removing a name that is already gone has no effect.
        factory.RemoveObject(Intern(L"plain"));
        EXPECT_EQ(factory.Create(Intern(L"plain")), nullptr);
        EXPECT_EQ(Plain::alive, 0);
    }
    EXPECT_EQ(Part::alive, 0);
}

TEST(Attachments, FollowTheirKind) {
    const UString *plain = Intern(L"plain"), *counted = Intern(L"counted"), *owned = Intern(L"owned");
    {
        AAttachable first;
        // The value is 0, yet the attachment exists: presence is told by the name and not by the
        // value.
        first.SetVoidAttachment(plain, 0);
        first.SetRefCountedAttachment(counted, new Part);
        first.AddDeleteAttachment(owned, std::make_unique<Plain>());
        // Copying treats the kinds differently. The plain value is copied, the counted object is
        // shared and its count rises to 2, and the owned object stays with the first holder, since
        // two owners would delete it twice.
        AAttachable second(first);
        EXPECT_TRUE(second.HasAttachment(plain));
        EXPECT_EQ(second.RefCountedAttachment(counted)->RefCount(), 2);
        EXPECT_FALSE(second.HasAttachment(owned));
        // Setting null keeps the entry; only RemoveAttachment takes the name away.
        first.SetRefCountedAttachment(counted, nullptr);
        EXPECT_TRUE(first.HasAttachment(counted));
        first.RemoveAttachment(plain);
        EXPECT_FALSE(first.HasAttachment(plain));
    }
    EXPECT_EQ(Part::alive + Plain::alive, 0);
}

TEST(Parameters, ConvertMarkAndRead) {
    AParameter value(Intern(L"v"), kInt);
    EXPECT_FALSE(value.IsSet());
    // The parameter keeps its declared type. 3.7 is stored as the integer 3, and a text, which has
    // no integer form here, is not taken over.
    value.AsFloat(3.7f);
    EXPECT_EQ(value.AsInt(), 3);
    value.AsString(L"x");
    EXPECT_EQ(value.AsString(), L"");
    // A write through Storage goes past the change mark. Whoever writes that way has to set the
    // flags afterwards, as AddFlags does below.
    value.ClearChanged();
    *static_cast<int*>(value.Storage()) = 9;
    EXPECT_FALSE(value.IsChanged());
    value.AddFlags(AParameter::kSetAndChanged);
    EXPECT_TRUE(value.IsChanged());
    EXPECT_EQ(value.AsDouble(), 9.0);
    // A value beyond the range of int is held at the largest int instead of overflowing.
    value.AsDouble(1e300);
    EXPECT_EQ(value.AsInt(), 2147483647);

    AutoPtr<InParameter> in = new InParameter(nullptr, Intern(L"in"), kFloat3);
    in->AsFloat3({1, 2, 3});
    {
        AutoPtr<OutParameter> out = new OutParameter(nullptr, Intern(L"out"), kFloat3);
        // From here on `in` reads the value of `out` but keeps its own (1, 2, 3). The link does
        // not keep `out` alive: once the inner scope ends, the own value shows again.
        in->Source(out);
        in->ClearChanged();
        EXPECT_FALSE(in->IsTrue()); // not written yet
        out->AsFloat3({4, 5, 6});
        EXPECT_TRUE(in->IsChanged());
        EXPECT_EQ(in->AsFloat3(), float3(4, 5, 6));
        // A copy of the parameter starts without a source.
        EXPECT_EQ(AutoPtr<InParameter>(new InParameter(*in))->Source(), nullptr);
    }
    EXPECT_EQ(in->AsFloat3(), float3(1, 2, 3)); // the source is gone
}

TEST(Matrices, MultiplyInvertAndLook) {
    using Matrix = Matrix4<double>;
    const Matrix view = Matrix::ComputeViewMatrix<double>({5, 6, 7}, {1, 2, -3}, {0, 0, 1});
    const Matrix back = view * view.Inverse();
    for (int r = 0; r < 4; ++r)
        for (int c = 0; c < 4; ++c)
            EXPECT_NEAR(back.m[r][c], r == c, 1e-12);
    // A new matrix is the identity, and the identity is also the answer for a matrix that has no
    // inverse, such as the one below with a zero on its diagonal.
    EXPECT_EQ(Matrix(Matrix4<float>()).Inverse(), Matrix());
    Matrix flat;
    flat.m[1][1] = 0;
    EXPECT_EQ(flat.Inverse(), Matrix());
    // +z leads away from the eye, x to the left.
    const Matrix down = Matrix::ComputeViewMatrix<double>({0, 0, 10}, {0, 0, -1}, {0, 1, 0});
    // The eye is at z = 10 and looks down, so the depth is 10 - 4 = 6.
    EXPECT_EQ(down.TransformPoint({1, 2, 4}), double3(-1, 2, 6));
    const Matrix eye = Matrix::ComputeFOVProjection<double>(1, 1, 2, 50);
    // After division by w the near distance 2 becomes depth 0 and the far distance 50 becomes
    // depth 1.
    const double4 near = eye.Transform({0, 0, 2, 1}), far = eye.Transform({0, 0, 50, 1});
    EXPECT_NEAR(near.z / near.w, 0, 1e-12);
    EXPECT_NEAR(far.z / far.w, 1, 1e-12);
}

TEST(Boxes, EmptyOnesChangeNothing) {
    SBox3 box({0, 0, 0}, {1, 2, 3});
    const SBox3 before = box;
    box.IncludeBox(SBox3());
    EXPECT_EQ(box, before);
    Matrix4<double> turn; // a quarter turn about z
    // Points are row vectors, so this turn maps (x, y) to (-y, x). The corner (1, 2, 3) goes to
    // (-2, 1, 3), and the new box has to be sorted into minimum and maximum again.
    turn.m[0][0] = turn.m[1][1] = 0;
    turn.m[0][1] = 1;
    turn.m[1][0] = -1;
    box.TransformAndRebox(turn);
    EXPECT_EQ(box, SBox3({-2, 0, 0}, {0, 1, 3}));
    // The empty and the whole box have no ordinary corners to turn and must come out unchanged.
    SBox3 empty, whole = SBox3::Whole();
    empty.TransformAndRebox(turn);
    whole.TransformAndRebox(turn);
    EXPECT_TRUE(empty.IsEmpty());
    EXPECT_EQ(whole, SBox3::Whole());
}

TEST(Formats, SameBitsSameObject) {
    FormatCache one, other;
    const AutoPtr<AVertexFormat> format = one.Acquire(0x101);
    // Two separate caches return the same object, so formats can be compared by address across
    // caches.
    EXPECT_EQ(format.Get(), other.Acquire(0x101).Get());
    EXPECT_EQ(format->VertexSize(), 7u);
    EXPECT_EQ(one.Acquire(33)->VertexSize(), 4u);
    EXPECT_EQ(format->Code(0), 0x101u);
    AutoPtr<VertexFormat> own = new VertexFormat;
    own->AddField({2, 0, 0, 0});
    EXPECT_EQ(own->Identity(), 1u);
    // This field cannot be expressed by the plain bits. The top bit of the identity marks such a
    // format and keeps it apart from plain codes like 0x101. The last number of the field is its
    // stream, 1, hence two streams.
    own->AddField({1, 9, 3, 1});
    EXPECT_EQ(own->Identity() >> 31, 1u);
    EXPECT_EQ(own->StreamCount(), 2);
}

void ExpectBox(const SBox3& box, const double3& min, const double3& max) {
    for (int i = 0; i < 3; ++i) {
        EXPECT_NEAR(box.mMin[i], min[i], 1e-6);
        EXPECT_NEAR(box.mMax[i], max[i], 1e-6);
    }
}

TEST(Curves, HaveExactBoxesAndSamples) {
    constexpr double pi = std::numbers::pi;
    ExpectBox(AutoPtr<Curve<double>>(new Circle<double>({1, 2, 3}, 2, {0, 0, 1}))->ModelBox(), {-1, 0, 3}, {3, 4, 3});
    // The arc runs from 0 to 135 degrees. It passes the top, so y reaches 1, while x ends at
    // -sqrt(0.5); a box around the two end points alone would miss the top.
    ExpectBox(
        AutoPtr<Curve<double>>(new CircleArc<double>({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, 1, 0, 0.75 * pi))->ModelBox(),
        {-std::sqrt(0.5), 0, 0}, {1, 1, 0});
    ExpectBox(AutoPtr<Curve<double>>(new EllipseArc<double>({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 3, 1, pi / 2, 1.5 * pi, 0))
                  ->ModelBox(),
              {-3, -1, 0}, {0, 1, 0});

    // The three points are start, middle and end, and they give a half circle.
    AutoPtr<CircleArc<double>> arc = new CircleArc<double>({1, 0, 0}, {0, 1, 0}, {-1, 0, 0});
    EXPECT_NEAR(arc->EndAngle(), pi, 1e-12);
    // Type 0 is the open arc with its 5 samples. Types 1 and 2 add two points and one point, and
    // both return to the start.
    for (int type : {0, 1, 2}) {
        arc->ArcType(type);
        ListOfPoints3D<double> points;
        ASSERT_TRUE(arc->Tessellate(points, 5));
        ASSERT_EQ(points.size(), std::size_t(type == 0 ? 5 : type == 1 ? 7 : 6));
        EXPECT_EQ(points[0], double3(1, 0, 0));
        EXPECT_NEAR(Length(points[2] - double3(0, 1, 0)), 0, 1e-12);
        EXPECT_NEAR(Length(points[4] - double3(-1, 0, 0)), 0, 1e-12);
        EXPECT_EQ(points.back() == double3(1, 0, 0), type != 0);
    }

    // A quarter circle as a rational curve, a periodic one, and one with too few knots.
    const double3 corner[] = {{1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    const double knots[] = {0, 0, 0, 1, 1, 1}, weights[] = {1, std::sqrt(0.5), 1}, round[] = {0, 1, 2, 3, 4};
    // With the middle weight sqrt(0.5) the curve is a true circle, so its points have length 1 up
    // to rounding, not merely within the tolerance of 1e-4.
    AutoPtr<NurbsCurve<double>> quarter = new NurbsCurve<double>(2, 3, corner, 6, knots, true, weights, 1e-4);
    ListOfPoints3D<double> points;
    ASSERT_TRUE(quarter->Tessellate(points));
    EXPECT_GT(points.size(), 40u);
    EXPECT_EQ(points.back(), corner[2]);
    for (const double3& point : points)
        EXPECT_NEAR(Length(point), 1, 1e-12);
    const double3 square[] = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}};
    points.clear();
    AutoPtr<NurbsCurve<double>> periodic = new NurbsCurve<double>(3, 4, square, 5, round, false, nullptr, 0);
    ASSERT_TRUE(periodic->Tessellate(points));
    EXPECT_NEAR(Length(points.front() - points.back()), 0, 1e-12);
    // Half way between two corners these weigh 23/48 each and the other two 1/48 each. On the
    // right side x is therefore 4 * 46/48 = 2 + 11/6, the farthest the curve gets.
    ExpectBox(periodic->ModelBox(), {2 - 11. / 6, 2 - 11. / 6, 0}, {2 + 11. / 6, 2 + 11. / 6, 0});
    points.clear();
    ASSERT_TRUE(
        AutoPtr<Curve<double>>(new NurbsCurve<double>(3, 4, square, 3, round, false, nullptr, 0))->Tessellate(points));
    // Three knots are too few for a curve; four points come out, as many as there are control
    // points.
    EXPECT_EQ(points.size(), 4u);
}

TEST(Curves, SplinesHaveAsManyCornersAsShow) {
    const double3 corner[] = {{1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    const double knots[] = {0, 0, 0, 1, 1, 1}, weights[] = {1, std::sqrt(0.5), 1};
    const AutoPtr<NurbsCurve<double>> quarter = new NurbsCurve<double>(2, 3, corner, 6, knots, true, weights, 0);
    // Returns how far the chords stray from the curve, in pixels. The middle of a chord lies
    // inside the unit circle by 1 minus its length. The curve's box is 1 by 1, and its diagonal
    // sqrt(2) stands for the given number of pixels.
    const auto farthest = [&](double pixels, int most) {
        ListOfPoints3D<double> points;
        quarter->Tessellate(points, quarter->SampleCount(pixels));
        EXPECT_LT(int(points.size()), most) << pixels;
        double distance = 0;
        for (std::size_t i = 1; i < points.size(); ++i)
            distance = std::max(distance, 1 - Length(points[i - 1] + points[i]) / 2);
        return distance * pixels / std::sqrt(2);
    };
    // The gap shrinks with the square of the step, so the number of points need only grow with the
    // root of the size: fewer than 300 for 10000 pixels.
    for (const double pixels : {1e3, 1e4, 1e6})
        EXPECT_LE(farthest(pixels, int(3 * std::sqrt(pixels))), 0.25) << pixels;
    farthest(1e9, 5000); // nearer than points are exact
}

TEST(Curves, LongSplinesAreMeasuredInGoodTime) {
    std::vector<double3> controls;
    std::vector<double> knots{0, 0, 0};
    // With the three zeros before the loop and the value pushed after it, the first and last knots
    // occur four times each. That makes the cubic curve begin and end exactly on its outer control
    // points, and gives 100000 + 3 + 1 knots.
    for (int i = 0; i < 100'000; ++i) {
        controls.emplace_back(i, i % 2 ? 5 : -5, 0);
        knots.push_back(std::min(i, 99'997));
    }
    knots.push_back(99'997);
    const AutoPtr<NurbsCurve<double>> spline = new NurbsCurve<double>(
        3, int(controls.size()), controls.data(), int(knots.size()), knots.data(), false, nullptr, 1e-9);
    const SBox3 box = spline->ModelBox();
    ExpectBox(box, {0, -5, 0}, {99'999, 5, 0}); // its ends lie on the outermost corners
}

TEST(Solids, AreClosedAndFaceOutward) {
    const struct {
        AutoPtr<ASolid<double>> solid;
        double volume;
        double3 min, max;
    } cases[] = {{new Sphere<double>({5, 0, 0}, 2), 33.5, {3, -2, -2}, {7, 2, 2}},
                 {new Torus<double>({0, 0, 0}, 3, 1, {0, 0, 1}), 59.2, {-4, -4, -1}, {4, 4, 1}},
                 {new Cylinder<double>({0, 0, 0}, {1, 0, 0}, 4, 1), 12.57, {0, -1, -1}, {4, 1, 1}},
                 {new Cone<double>({0, 0, 0}, {0, 0, 1}, 3, 1), 3.14, {-1, -1, 0}, {1, 1, 3}},
                 {new Box<double>({1, 1, 1}, {2, 0, 0}, {0, 3, 0}, {0, 0, 4}, 2, 3, 4), 24, {1, 1, 1}, {3, 4, 5}}};
    for (const auto& test : cases) {
        SCOPED_TRACE(&test - cases);
        std::vector<double3> p;
        std::vector<float3> n;
        std::vector<std::uint32_t> i;
        test.solid->Triangulate(p, n, i);
        double volume = 0;
        // Sums the signed volumes of the tetrahedra between the origin and each triangle. The
        // total matches the solid only if the surface is closed and its triangles turn outward.
        // The result may differ by 3 percent, since flat triangles cut off some of the round
        // shapes.
        for (std::size_t t = 0; t < i.size(); t += 3) {
            const double3 face = Cross(p[i[t + 1]] - p[i[t]], p[i[t + 2]] - p[i[t]]);
            volume += Dot(p[i[t]], face) / 6;
            // Zero is allowed, because a triangle may shrink to a line or a point where a surface
            // closes.
            EXPECT_GE(Dot(face, double3(n[i[t]] + n[i[t + 1]] + n[i[t + 2]])), 0);
        }
        EXPECT_NEAR(volume, test.volume, test.volume * 0.03);
        ExpectBox(test.solid->ModelBox(), test.min, test.max);
    }
}

TEST(Polygons, AreCutIntoTriangles) {
    // The first shape has a notch: 16 less a triangle of 4 * 3 / 2 = 6 leaves 10. The second
    // repeats its first point at the end, and the third is the first shape standing in the plane x
    // = 0.
    const struct {
        std::vector<double3> points;
        double area;
    } cases[] = {{{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {2, 1, 0}, {0, 4, 0}}, 10},
                 {{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {0, 0, 0}}, 16},
                 {{{0, 0, 0}, {0, 4, 0}, {0, 4, 4}, {0, 2, 1}, {0, 0, 4}}, 10}};
    for (const auto& [points, area] : cases) {
        // A polygon of n points gives n - 2 triangles, so five points need room for 9 indices.
        std::vector<std::uint32_t> i((points.size() - 2) * 3);
        ASSERT_TRUE(MeshSupplement::TriangulatePolygon(points.data(), static_cast<int>(points.size()), i.data()));
        // The areas are added without sign, so triangles that overlap or fill the notch would make
        // the sum too large.
        double sum = 0;
        for (std::size_t t = 0; t < i.size(); t += 3)
            sum += Length(Cross(points[i[t + 1]] - points[i[t]], points[i[t + 2]] - points[i[t]])) / 2;
        EXPECT_NEAR(sum, area, 1e-9);
    }
    std::uint32_t none[3];
    EXPECT_FALSE(MeshSupplement::TriangulatePolygon(cases[0].points.data(), 2, none));
}

} // namespace
