// The picture behind raster images.
#pragma once
#include "host/ZxDbObject.h"
#include <memory>

class ZxDbImageDefinition : public ZxDbObject {
    ZXRX_CLASS(ZxDbImageDefinition)
    // Null when there is none; owned here, good until close.
    const Imvo::Image* loadImage() { return image_.get(); }
    void setImage(std::shared_ptr<const Imvo::Image> image) { image_ = std::move(image); }
    std::wstring fileName() const { return fileName_; }
    void setFileName(std::wstring name) { fileName_ = std::move(name); }

private:
    std::shared_ptr<const Imvo::Image> image_;
    std::wstring fileName_;
};
