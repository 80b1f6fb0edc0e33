/// The picture behind raster images.
#pragma once
#include "host/ZxDbObject.h"
#include <memory>

class ZxDbImageDefinition : public ZxDbObject {
    ZXRX_CLASS(ZxDbImageDefinition)
    /// Null when there is none; owned here, good until close.
    const Imvo::Image* loadImage() { return m_image.get(); }
    void setImage(std::shared_ptr<const Imvo::Image> image) { m_image = std::move(image); }
    std::wstring fileName() const { return m_fileName; }
    void setFileName(std::wstring name) { m_fileName = std::move(name); }

private:
    std::shared_ptr<const Imvo::Image> m_image;
    std::wstring m_fileName;
};
