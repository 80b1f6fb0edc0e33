/// The picture behind raster images.
#pragma once
#include "host/ZxDbObject.h"
#include <memory>

class ZxDbImageDefinition : public ZxDbObject {
    ZXRX_CLASS(ZxDbImageDefinition)
    /// Read from the file when none was set. Null when there is none; owned here, good until close.
    const Imvo::Image* loadImage();
    void setImage(std::shared_ptr<const Imvo::Image> image) { m_image = std::move(image); }
    std::wstring fileName() const { return m_fileName; }
    /// The file is read when the picture is asked for next: modify the images that show it, too.
    void setFileName(std::wstring name);

private:
    std::shared_ptr<const Imvo::Image> m_image;
    std::wstring m_fileName;
};
