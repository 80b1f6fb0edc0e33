/// The host's textures, told apart by their run-time class.
#pragma once
#include "host/ZxCmEntityColor.h"
#include "host/ZxGiVariant.h"

// ZxGiMaterialMap keeps its texture as a shared pointer to const: every copy of a map sees the
// same object and can't change it through that pointer.
class ZxGiMaterialTexture : public ZxRxObject {
    ZXRX_CLASS(ZxGiMaterialTexture)
};

class ZxGiImageFileTexture : public ZxGiMaterialTexture {
    ZXRX_CLASS(ZxGiImageFileTexture)
    std::wstring sourceFileName() const { return m_sourceFileName; }
    void setSourceFileName(const std::wstring& name) { m_sourceFileName = name; }
    // Copies by the concrete type, so the file name comes along. A class derived from this one
    // needs its own override, or its clone would be a plain ZxGiImageFileTexture.
    std::unique_ptr<ZxRxObject> clone() const override { return std::make_unique<ZxGiImageFileTexture>(*this); }

private:
    std::wstring m_sourceFileName;
};

// Adds neither data nor a clone; the concrete classes derived from it bring both.
class ZxGiProceduralTexture : public ZxGiMaterialTexture {
    ZXRX_CLASS(ZxGiProceduralTexture)
};

class ZxGiWoodTexture : public ZxGiProceduralTexture {
    ZXRX_CLASS(ZxGiWoodTexture)
    ZxCmEntityColor color1, color2;
    double value1 = 0, value2 = 0, value3 = 0; ///< unevenness around and along the tree, thickness of a ring
    // The copy constructor takes the colours and values over, so a member added here is cloned
    // without a change to this line.
    std::unique_ptr<ZxRxObject> clone() const override { return std::make_unique<ZxGiWoodTexture>(*this); }
};

class ZxGiMarbleTexture : public ZxGiProceduralTexture {
    ZXRX_CLASS(ZxGiMarbleTexture)
    ZxCmEntityColor color1, color2;
    double value1 = 0, value2 = 0; ///< distance between the veins, their width
    std::unique_ptr<ZxRxObject> clone() const override { return std::make_unique<ZxGiMarbleTexture>(*this); }
};

class ZxGiGenericTexture : public ZxGiProceduralTexture {
    ZXRX_CLASS(ZxGiGenericTexture)
    const ZxGiVariant& definition() const { return m_definition; }
    void setDefinition(const ZxGiVariant& definition) { m_definition = definition; }
    std::unique_ptr<ZxRxObject> clone() const override { return std::make_unique<ZxGiGenericTexture>(*this); }

private:
    ZxGiVariant m_definition;
};
