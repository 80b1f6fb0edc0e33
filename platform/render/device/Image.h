// Pictures on planes: the plane, the pixels with their look, and the image model that triangulates itself.
#pragma once

#include "render/geometry/AModel.h"
#include "render/objects/AutoPtr.h"

#include <cstddef>

namespace VYR::Objects {

template <class T>
class BoundedPlane : public AModel<T> {
public:
    // A zero normal stands for uAxis x vAxis.
    BoundedPlane(const Vec3<T>& origin, const Vec3<T>& uAxis, const Vec3<T>& vAxis, const Vec3<T>& normal)
        : mOrigin(origin), mUAxis(uAxis), mVAxis(vAxis),
          mNormal(normal == Vec3<T>() ? Normalize(Cross(uAxis, vAxis)) : normal) {}

    const Vec3<T>& Origin() const { return mOrigin; }
    const Vec3<T>& UAxis() const { return mUAxis; }
    const Vec3<T>& VAxis() const { return mVAxis; }
    const Vec3<T>& Normal() const { return mNormal; }
    // v grows upward in a picture.
    Vec3<T> Evaluate(T u, T v) const { return mOrigin + mUAxis * u + mVAxis * v; }
    SBox3 ModelBox() const override;

    void SamplingCountU(int count) { mSamplingU = count; }
    void SamplingCountV(int count) { mSamplingV = count; }

    T mULow = 0, mUHigh = 1, mVLow = 0, mVHigh = 1;

private:
    Vec3<T> mOrigin, mUAxis, mVAxis, mNormal;
    int mSamplingU = 2, mSamplingV = 2;
};

// Pixels and look of an image; plain stored values.
class ImageAttribute : public ARefCounted {
public:
    // Copies height x rowBytes bytes, top row first. Null pixels stand for a picture from a file; no format with pixels
    // means four bytes r, g, b, a.
    ImageAttribute(const UString* name, int textureType, int width, int height, int depth, Devices::EFormat format,
                   const void* pixels, bool, bool, bool, int rowBytes);

    const UString* Name() const { return mName; }
    int Width() const { return mWidth; }
    int Height() const { return mHeight; }
    Devices::EFormat Format() const { return mFormat; }
    int RowBytes() const { return mRowBytes; }
    const void* Pixels() const { return mPixels.empty() ? nullptr : mPixels.data(); }

    void Brightness(float value) { mBrightness = value; }
    float Brightness() const { return mBrightness; }
    void Contrast(float value) { mContrast = value; }
    float Contrast() const { return mContrast; }
    void Fade(float value) { mFade = value; }
    float Fade() const { return mFade; }
    void Opacity(float value) { mOpacity = value; }
    float Opacity() const { return mOpacity; }
    void BackgroundColor(const float3& value) { mBackgroundColor = value; }
    const float3& BackgroundColor() const { return mBackgroundColor; }
    void BaseColor(const float3& value) { mBaseColor = value; }
    const float3& BaseColor() const { return mBaseColor; }

    bool mTransparent = false, mDecal = false, mSecondBlend = false;
    int mTextureFilter = 0;
    const UString* mFileName = nullptr;

private:
    const UString* mName;
    int mWidth, mHeight, mRowBytes;
    Devices::EFormat mFormat;
    std::vector<std::byte> mPixels;
    float mBrightness = 50, mContrast = 50, mFade = 0, mOpacity = 1;
    float3 mBackgroundColor, mBaseColor{1, 1, 1};
};

// What a model needs to know to write vertices for the device; these are relative to the base point.
struct PrimitiveContext {
    double3 basePoint;
    bool frontIsCCW = true;
    Devices::AVirtualDevice* device = nullptr;
};

template <class T>
class Image : public AModel<T> {
public:
    Image(BoundedPlane<T>* surface, ImageAttribute* attribute) : mSurface(surface), mAttribute(attribute) {}
    ~Image() override = default;

    BoundedPlane<T>* SurfaceModel() const { return mSurface.Get(); }
    ImageAttribute* Attribute() const { return mAttribute.Get(); }
    SBox3 ModelBox() const override { return mSurface ? mSurface->ModelBox() : SBox3(); }

    // Writes the mesh when the node draws it; draw thread. `format` holds EVertexFormat bits.
    virtual bool Triangulate(Devices::VertexBufferBuilder& vertices, Devices::IndexBufferBuilder& indices,
                             std::uint32_t format, const PrimitiveContext& context);

private:
    AutoPtr<BoundedPlane<T>> mSurface;
    AutoPtr<ImageAttribute> mAttribute;
};

class MeshSupplement {
public:
    // Writes (count - 2) x 3 indices for a simple, possibly concave, planar polygon. False when it can't.
    static bool TriangulatePolygon(const double3* points, int count, std::uint32_t* indices);
};

} // namespace VYR::Objects
