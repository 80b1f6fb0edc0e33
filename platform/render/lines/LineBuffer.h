// Lines on their way through a style chain: polylines on the processor, their pen and where they come from.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "render/effects/RenderItem.h"
#include "render/geometry/Vec.h"
#include "render/meshes/SimpleMesh.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Graphics {

/// Polylines in double precision, in the space that the chain has reached.
class LineBuffer : public ARefCounted {
    VYR_INTERFACE(LineBuffer, ARefCounted, L"LineBuffer")
    LineBuffer() = default;
    std::size_t PointCount() const { return mPoints.size(); }
    /// Opens a contour.
    void MoveTo(const double3& point) {
        mStarts.push_back({mPoints.size(), mThing, mPen, mPlane, mSegment, mCoversOnce, mIsSymbol});
        Add(point);
    }
    void LineTo(const double3& point) {
        if (mStarts.empty())
            return MoveTo(point);
        Add(point);
    }
    /// Index of the last contour, -1 when empty.
    int CurrentContour() const { return static_cast<int>(mStarts.size()) - 1; }
    /// Holds until the next point is added.
    std::span<const double3> Contour(int index) const { return std::span(mPoints).subspan(First(index), Size(index)); }

    /// Of the points to come (0xAARRGGBB). Without any the lines are drawn in one colour from elsewhere.
    void Colour(std::uint32_t colour) {
        mColour = colour;
        mColours.resize(mPoints.size(), colour);
        mAreColoured = true;
    }
    bool AreColoured() const { return mAreColoured; }
    /// Of the contour's points; empty without colours.
    std::span<const std::uint32_t> Colours(int index) const {
        return mAreColoured ? std::span(mColours).subspan(First(index), Size(index)) : std::span<const std::uint32_t>();
    }

    /// Number of the thing that the contours to come are a part of; those of one stand together. Where things cross
    /// each other both are seen, where one crosses itself it is one: a wide one
    /// always, thin lines when they cover once.
    void Thing(std::uint32_t number, bool coversOnce) {
        mThing = number;
        mCoversOnce = coversOnce;
    }
    bool CoversOnce(int contour) const { return mStarts[static_cast<std::size_t>(contour)].coversOnce; }
    std::uint32_t ThingOf(int contour) const { return mStarts[static_cast<std::size_t>(contour)].thing; }

    /// Number of the pen that draws the contours to come. Without any all have the same.
    void Pen(std::uint32_t number) {
        mPen = number;
        mHavePens = true;
    }
    bool HavePens() const { return mHavePens; }
    std::uint32_t PenOf(int contour) const { return mStarts[static_cast<std::size_t>(contour)].pen; }

    /// In which the contours lie, and the number of that of those to come, from 1 on; 0: they lie in none.
    void Planes(const SimpleMesh::PartPlanes& planes) { mPlanes = planes; }
    const SimpleMesh::PartPlanes& Planes() const { return mPlanes; }
    void Plane(std::uint32_t number) { mPlane = number; }
    std::uint32_t PlaneOf(int contour) const { return mStarts[static_cast<std::size_t>(contour)].plane; }

    /// Number of the item's own segment in which the contours to come begin. Each line of them lies in the next one,
    /// those of symbols lie all beside the same.
    void Segment(std::uint32_t number, bool isSymbol = false) {
        mSegment = number;
        mIsSymbol = isSymbol;
        mHaveSymbols = mHaveSymbols || isSymbol;
    }
    std::uint32_t SegmentOf(int contour, std::size_t line = 0) const {
        const Start& start = mStarts[static_cast<std::size_t>(contour)];
        return start.segment + (start.isSymbol ? 0 : static_cast<std::uint32_t>(line));
    }
    /// Those show beside the lines.
    bool HaveSymbols() const { return mHaveSymbols; }

    /// What comes next is a part of the same thing as that contour, and has its pen, its plane and its first colour.
    void Follow(const LineBuffer& other, int contour) {
        Thing(other.ThingOf(contour), other.CoversOnce(contour));
        mPlanes = other.mPlanes;
        mPlane = other.PlaneOf(contour);
        if (other.mHavePens)
            Pen(other.PenOf(contour));
        if (other.mAreColoured)
            Colour(other.Colours(contour)[0]);
    }

private:
    struct Start {
        std::size_t point;
        std::uint32_t thing, pen, plane, segment;
        bool coversOnce, isSymbol;
    };
    void Add(const double3& point) {
        mPoints.push_back(point);
        if (mAreColoured)
            mColours.push_back(mColour);
    }
    std::size_t First(int contour) const { return mStarts[static_cast<std::size_t>(contour)].point; }
    std::size_t Size(int contour) const {
        return (contour < CurrentContour() ? First(contour + 1) : mPoints.size()) - First(contour);
    }

    std::vector<double3> mPoints;
    std::vector<std::uint32_t> mColours;
    std::vector<Start> mStarts; ///< of the contours
    SimpleMesh::PartPlanes mPlanes;
    std::uint32_t mColour = 0, mThing = 0, mPen = 0, mPlane = 0, mSegment = 0;
    bool mAreColoured = false, mHavePens = false, mCoversOnce = false, mIsSymbol = false, mHaveSymbols = false;
};

/// The width of a pen, in pixels. As long as it lives, lines may show so far (by half of it) from where they lie. Any
/// thread.
class PenWidth {
public:
    PenWidth(double pixels = 0) : mPixels(pixels) { Count(1); }
    PenWidth(const PenWidth& other) : PenWidth(other.mPixels) {}
    PenWidth& operator=(const PenWidth& other);
    ~PenWidth() { Count(-1); }
    operator double() const { return mPixels; }
    /// Of all that there are. Who lies farther out isn't drawn.
    static float Widest();

private:
    void Count(int step) const;

    double mPixels;
};

/// Pen of a line. Strokes are replaced on a line, never changed in place.
class LineStroke : public ARefCounted {
    VYR_INTERFACE(LineStroke, ARefCounted, L"LineStroke")
    LineStroke() = default;
    /// 0xAARRGGBB; 0 = colour of the item's effect.
    std::uint32_t LineColor() const { return mColor; }
    void LineColor(std::uint32_t color) { mColor = color; }
    /// Width in pixels.
    double LineWeight() const { return mWeight; }
    void LineWeight(double pixels) { mWeight = pixels; }
    void DeviceWidth(double pixels) { LineWeight(pixels), mDeviceUnits = true; }
    /// Of lines with pens of their own: the width of each, by its number. The weight is that of the widest.
    const std::vector<float>& Widths() const { return mWidths; }
    void Widths(std::vector<float> pixels) { mWidths = std::move(pixels); }
    /// How far such lines are seen to both sides of where they lie, in pixels. Thin ones show there alone.
    float Reach(std::uint32_t pen) const {
        const float width = mWidths.empty() ? static_cast<float>(mWeight) : mWidths[pen];
        return width > 1 ? width / 2 : 0;
    }
    bool DeviceUnits() const { return mDeviceUnits; }
    void DeviceUnits(bool on) { mDeviceUnits = on; }
    /// 0 flat, 1 round, 2 diamond, 3 square.
    int Cap() const { return mCap; }
    void Cap(int cap) { mCap = cap; }
    /// 0 none, 1 bevel, 2 round, 3 miter, 4 diamond.
    int Join() const { return mJoin; }
    void Join(int join) { mJoin = join; }
    float MiterLimit() const { return mMiterLimit; }
    void MiterLimit(float limit) { mMiterLimit = limit; }
    /// The stroke lies to the left of the lines, as they are seen, and begins so many pixels beside them. Less than 0:
    /// it reaches over them to their right, by so much.
    std::optional<float> Beside() const { return mBeside; }
    void Beside(float pixels) { mBeside = pixels; }
    /// Of a body, which may hide the part that lies on it.
    bool IsOutline() const { return mBeside && *mBeside < 0; }
    /// How wide it is where nothing hides a part of it, as on paper.
    double WholeWidth() const { return IsOutline() ? -2.0 * *mBeside : LineWeight(); }

private:
    std::uint32_t mColor = 0;
    PenWidth mWeight;
    std::vector<float> mWidths;
    int mCap = 1, mJoin = 2;
    float mMiterLimit = 5;
    bool mDeviceUnits = true;
    std::optional<float> mBeside;
};

template <class T>
class StylizedLineItem;

/// The lines of an item on their way, with their pen and effect. Draw thread.
class LineBufferWrapper : public ARefCounted {
    VYR_INTERFACE(LineBufferWrapper, ARefCounted, L"LineBufferWrapper")
    LineBufferWrapper(StylizedLineItem<float>* item, LineStroke*);
    LineBufferWrapper(const LineBufferWrapper&);
    ~LineBufferWrapper() override;
    /// Read from the item when they are first asked for; null when it can't be read.
    LineBuffer* Lines() const;
    void Lines(LineBuffer* changed) { mLines = changed, mPlain = false; }
    /// They are taken from that mesh, a coarser one of the item's. Joined: those that go on smoothly from one to the
    /// next are in one contour, so that patterns run on along them.
    void LinesOf(SimpleMesh& mesh, bool joined);
    LineStroke* Stroke() const { return mStroke.Get(); }
    void Stroke(LineStroke* stroke) { mStroke = stroke; }
    EffectInstance* EffectInst() const { return mEffect.Get(); }
    void EffectInst(EffectInstance* effect);
    SharedMatrix* WorldMatrix() const;
    Devices::IRenderItem* RenderItem() const;
    /// True while the lines are just those of the item's mesh, so that the mesh can be drawn as it is.
    bool IsPlain() const { return mPlain; }
    /// True when the lines know which segments of the item's mesh they are (LineBuffer::Segment).
    bool KnowSegments() const { return !mSource; }

private:
    bool mPlain = true, mJoins = false;
    AutoPtr<SimpleMesh> mSource; ///< null: the item's
    mutable AutoPtr<LineBuffer> mLines;
    AutoPtr<LineStroke> mStroke;
    AutoPtr<EffectInstance> mEffect;
    AutoPtr<StylizedLineItem<float>> mItem;
};

/// Joins segments of a mesh into longer lines. Node attachment "LineConnectivityContainer"; nothing sets one yet.
class LineConnectivity : public ARefCounted {
    VYR_INTERFACE(LineConnectivity, ARefCounted, L"LineConnectivity")
};

/// Lines of a render item as points. Draw thread.
template <class T>
class StylizedLineItem : public Devices::RenderItem {
public:
    StylizedLineItem(Devices::RenderItem*, LineConnectivity* orNull);
    /// Connected segments as one contour; null when the mesh can't be read.
    AutoPtr<LineBuffer> GenerateLineBuffer();
};

/// The item as a wrapper with a pen of its own; null when it isn't a line, or one that has its pen already.
AutoPtr<LineBufferWrapper> WrapLine(Devices::IRenderItem*);

/// A list of the lines; null without any. Picks find the segments that those with symbols belong to. The device may be
/// null. A picture lies along them as often as the function says of each way, which holds the first numbers of the
/// texture pairs. The numbers of pens may be left out.
AutoPtr<SimpleMesh> MakeLineMesh(AVirtualDevice*, const LineBuffer&, bool havePens,
                                 const std::function<double(const double3&)>& pictures = nullptr);

extern template class StylizedLineItem<float>;

} // namespace VYR::Graphics
