// Lines on their way through a style chain: polylines on the processor, their pen and where they come from.
#pragma once

#include <optional>
#include <vector>

#include "render/effects/RenderItem.h"
#include "render/geometry/Vec.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Graphics {

/// Polylines in double precision, in the space that the chain has reached.
class LineBuffer : public ARefCounted {
    VYR_INTERFACE(LineBuffer, ARefCounted, L"LineBuffer")
    LineBuffer() = default;
    /// Opens a contour.
    void MoveTo(const double3& point) { mContours.push_back({point}); }
    void LineTo(const double3& point) {
        if (mContours.empty())
            mContours.emplace_back();
        mContours.back().push_back(point);
    }
    /// Index of the last contour, -1 when empty.
    int CurrentContour() const { return static_cast<int>(mContours.size()) - 1; }
    const std::vector<double3>& Contour(int index) const { return mContours[index]; }

private:
    std::vector<std::vector<double3>> mContours;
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
    void DeviceWidth(double pixels) { mWeight = pixels, mDeviceUnits = true; }
    bool DeviceUnits() const { return mDeviceUnits; }
    void DeviceUnits(bool on) { mDeviceUnits = on; }
    /// 0 flat, 1 round, 2 diamond, 3 square.
    int Cap() const { return mCap; }
    void Cap(int cap) { mCap = cap; }
    /// 1 bevel, 2 round, 3 miter, 4 diamond.
    int Join() const { return mJoin; }
    void Join(int join) { mJoin = join; }
    float MiterLimit() const { return mMiterLimit; }
    void MiterLimit(float limit) { mMiterLimit = limit; }
    /// The stroke lies to the left of the lines, as they are seen, and begins so many pixels beside them.
    std::optional<float> Beside() const { return mBeside; }
    void Beside(float pixels) { mBeside = pixels; }

private:
    std::uint32_t mColor = 0;
    double mWeight = 0;
    int mCap = 1, mJoin = 2;
    float mMiterLimit = 5;
    bool mDeviceUnits = true;
    std::optional<float> mBeside;
};

/// A line with its pen, effect, matrix and the item it was made from. Draw thread.
class LineBufferWrapper : public ARefCounted {
    VYR_INTERFACE(LineBufferWrapper, ARefCounted, L"LineBufferWrapper")
    /// Any but the first may be null.
    LineBufferWrapper(LineBuffer*, LineStroke*, EffectInstance*, SharedMatrix* world, Devices::IRenderItem* item);
    ~LineBufferWrapper() override;
    LineBuffer* Lines() const { return mLines.Get(); }
    LineStroke* Stroke() const { return mStroke.Get(); }
    void Stroke(LineStroke* stroke) { mStroke = stroke; }
    EffectInstance* EffectInst() const { return mEffect.Get(); }
    SharedMatrix* WorldMatrix() const { return mMatrix.Get(); }
    Devices::IRenderItem* RenderItem() const { return mItem.Get(); }
    /// True while the lines are just those of the item's mesh, so that the mesh can be drawn as it is.
    bool IsPlain() const { return mPlain; }
    void IsPlain(bool plain) { mPlain = plain; }

private:
    bool mPlain = false;
    AutoPtr<LineBuffer> mLines;
    AutoPtr<LineStroke> mStroke;
    AutoPtr<EffectInstance> mEffect;
    AutoPtr<SharedMatrix> mMatrix;
    AutoPtr<Devices::IRenderItem> mItem;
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

/// The same lines, those that go on smoothly from one to the next in one contour: patterns run on along them.
AutoPtr<LineBuffer> JoinSmoothly(const LineBuffer&);

/// The item as a wrapper with a pen of its own; null when it isn't a line that can be read.
AutoPtr<LineBufferWrapper> WrapLine(Devices::IRenderItem*);

extern template class StylizedLineItem<float>;

} // namespace VYR::Graphics
