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
    // Writes texture pair 1 into new buffers; other fields are kept.
    virtual int Run();
    // The inputs when nothing was done.
    AVertexBuffer* VertexOutput() const { return mVerticesOut.Get(); }
    AIndexBuffer* IndexOutput() const { return mIndicesOut.Get(); }

protected:
    // Texture pair of a point in texture space; the normal is that of its face.
    virtual float2 Project(const float3& point, const float3& normal) const = 0;
    virtual bool ByFace() const { return IsRound(); } // needs the vertices of each face apart
    virtual bool IsRound() const { return false; }    // the first coordinate counts turns

private:
    AutoPtr<AVertexBuffer> mVertices, mVerticesOut;
    AutoPtr<AIndexBuffer> mIndices, mIndicesOut;
    int mPrimitiveKind = 4;
    ADevMatrix mMatrix;
};

class MeshTexturePlane : public AMeshTexturer {
protected:
    float2 Project(const float3& point, const float3& normal) const override;
};

class MeshTextureBox : public AMeshTexturer {
public:
    void Settings(float value) { mSetting = value; }

protected:
    float2 Project(const float3& point, const float3& normal) const override;
    bool ByFace() const override { return true; }

private:
    float mSetting = 0.1f;
};

class MeshTextureCylinder : public AMeshTexturer {
public:
    void Settings(float value) { mSetting = value; }

protected:
    float2 Project(const float3& point, const float3& normal) const override;
    bool IsRound() const override { return true; }

private:
    float mSetting = 0.1f;
};

class MeshTextureSphere : public AMeshTexturer {
protected:
    float2 Project(const float3& point, const float3& normal) const override;
    bool IsRound() const override { return true; }
};

} // namespace VYR::Devices
