/*
 * Loads a picture on first demand and keeps it until the file name changes.
 */
#include "host/ZxDbImageDefinition.h"

#include "imaging/PictureFile.h"
#include "windows/SystemServices.h"

const Imvo::Image* ZxDbImageDefinition::loadImage() {
    if (m_image || m_fileName.empty())
        return m_image.get();
    Imvo::Image image = PictureFile::read(windows::toPath(m_fileName));
    // A failed read isn't kept, so the next call tries the file again.
    if (image.isValid()) {
        image.setFileSpecifier(m_fileName);
        m_image = std::make_shared<const Imvo::Image>(image);
    }
    return m_image.get();
}

void ZxDbImageDefinition::setFileName(std::wstring name) {
    m_fileName = std::move(name);
    // Also drops a picture given by setImage; otherwise loadImage would go on returning it.
    m_image.reset();
}
