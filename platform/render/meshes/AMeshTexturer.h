// Give a mesh texture coordinates by projection. Made, run and deleted by the caller.
#pragma once

#include "render/device/DeviceBuffers.h"
#include "render/geometry/Matrix4.h"

namespace VYR::Devices {

class AMeshTexturer {
public:
    virtual ~AMeshTexturer() = default;
    virtual void Initialize(AVertexBuffer* vertices, AIndexBuffer* indices, int primitiveKind = 4);
    // Mesh position to texture space.
    void Matrix(const ADevMatrix& matrix) { mMatrix = matrix; }
    // Its faces run clockwise where one sees them from outside.
    void Clockwise(bool clockwise) { mClockwise = clockwise; }
    // The field that is written: texture pair 1, if nothing else is said.
    void Usage(std::uint32_t usage) { mUsage = usage; }
    // Writes the field into new buffers; others are kept.
    virtual int Run();
    // The inputs when nothing was done.
    AVertexBuffer* VertexOutput() const { return mVerticesOut.Get(); }
    AIndexBuffer* IndexOutput() const { return mIndicesOut.Get(); }

protected:
    // Texture coordinates of a point in texture space, upwards; the normal of its face points outwards.
    virtual float3 Project(const float3& point, const float3& normal) const = 0;
    virtual bool IsSolid() const { return false; } // three coordinates, which are a place
    virtual bool ByFace() const { return false; }  // needs the vertices of each face apart
    // The first coordinate counts turns on faces with that normal.
    virtual bool IsRound(const float3&) const { return false; }

private:
    std::uint32_t Count() const { return IsSolid() ? 3 : 2; }

    AutoPtr<AVertexBuffer> mVertices, mVerticesOut;
    AutoPtr<AIndexBuffer> mIndices, mIndicesOut;
    int mPrimitiveKind = 4;
    std::uint32_t mUsage = 2;
    bool mClockwise = false;
    ADevMatrix mMatrix;
};

class MeshTexturePlane : public AMeshTexturer {
protected:
    float3 Project(const float3& point, const float3& normal) const override;
};

class MeshTextureBox : public AMeshTexturer {
public:
    void Settings(float value) { mSetting = value; }

protected:
    float3 Project(const float3& point, const float3& normal) const override;
    bool ByFace() const override { return true; }

private:
    float mSetting = 0.1f;
};

// Faces across the axis are its ends.
class MeshTextureCylinder : public AMeshTexturer {
public:
    void Settings(float value) { mSetting = value; }

protected:
    float3 Project(const float3& point, const float3& normal) const override;
    bool ByFace() const override { return true; }
    bool IsRound(const float3& normal) const override;

private:
    float mSetting = 0.1f;
};

class MeshTextureSphere : public AMeshTexturer {
protected:
    float3 Project(const float3& point, const float3& normal) const override;
    bool ByFace() const override { return true; }
    bool IsRound(const float3&) const override { return true; }
};

// The places themselves, for surfaces that are cut from a block.
class MeshTextureSolid : public AMeshTexturer {
protected:
    float3 Project(const float3& point, const float3&) const override { return point; }
    bool IsSolid() const override { return true; }
};

} // namespace VYR::Devices
