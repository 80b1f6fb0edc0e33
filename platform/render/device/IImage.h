// Pictures on their way to textures: plain descriptions and the image interface that the caller implements.
#pragma once

#include "render/device/DeviceCodes.h"
#include "render/device/IMemoryWrapper.h"
#include "render/objects/ARefCounted.h"

namespace VYR::Devices {

struct ImageDescription {
    int Width = 0, Height = 0, Depth = 1, MipLevels = 1;
    EFormat Format = kNoFormat;
    int RowPitch = 0; // bytes; 0: rows without gaps
    std::uint64_t TotalBytes = 0;
    int Kind = kTexture2D;
    bool HasTransparency = false;
    std::uint32_t Extra = 0;
};

struct TextureAttribute {
    int Kind = kTexture2D, Width = 0, Height = 0, BitsPerPixel = 32, RowPitch = 0;
    EFormat Format = kBgra8;
    int Depth = 1, MipLevels = 1, Further = 0;
    std::uint32_t Options[4] = {0, 1, 1, 0};
};

class LODTexture; // only null is ever passed

// Called on the draw thread.
class IImage : public ARefCounted {
public:
    virtual int Width() = 0;
    virtual int Height() = 0;
    virtual EFormat Format() = 0;
    virtual const KString* FileName() = 0;
    virtual void* Query() { return nullptr; }
    virtual bool Paste(IImage* source, int sx, int sy, int width, int height, int tx, int ty) = 0;
    virtual bool Flag() { return false; }
    // May be null or hold a null array.
    virtual std::unique_ptr<IMemoryWrapper<void>> GetData(ImageDescription& out, const int offset[2],
                                                          const int sourceSize[2], const int targetSize[2],
                                                          EFormat format) = 0;
};

class AFormatConvertor {
public:
    static void FloatToFormat(const float rgba[4], EFormat format, void* pixel);
    static int BytesPerPixel(EFormat format);
};

} // namespace VYR::Devices
