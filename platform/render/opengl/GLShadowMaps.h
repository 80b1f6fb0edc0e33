// The shadow maps of all lights in one texture, so that however many lights need but one texture unit. A single map is
// read where it is. Internal to the library; draw thread.
#pragma once

#include "render/device/TextureInstance.h"

#include <epoxy/gl.h>

#include <array>
#include <vector>

namespace VYR::Devices {

class GLDevice;

/// Maps of one pixel format. Depths have 16 bits each, and beside a pixel's own one lie those of the next three in its
/// row: whoever needs a few pixels reads each row at once.
class GLShadowMaps {
public:
    /// The faces of a map lie in a row of cells that begins in the given layer. A layer has as many rows as columns.
    struct Place {
        int layer = 0, columns = 0, first = 0, edge = 0;
        /// Of a face's cell: the pixel and the layer where it begins.
        std::array<int, 3> Corner(int face) const {
            const int cell = first + face;
            return {cell % columns * edge, cell / columns % columns * edge, layer + cell / (columns * columns)};
        }
    };

    /// Copies what is new. Maps that nobody else holds any more make room.
    void Take(GLDevice& device, const std::vector<TextureInstance*>& maps);
    /// Lets go of them when it holds nothing else.
    void DropUnused();
    /// Null when there was no memory for it.
    const Place* Find(const TextureInstance* map) const;
    /// 0 before the first map.
    GLuint Texture() const { return mIsAlone ? mAloneTexture : mTexture; }

private:
    struct Entry {
        AutoPtr<TextureInstance> map;
        Place place;
        int Faces() const { return map->TheTexture()->Kind() == kTextureCube ? 6 : 1; }
        /// Edge of its cells.
        int Cell() const;
    };
    bool Arrange(GLenum storage);
    /// The pixels of the part, of all faces.
    void Copy(GLDevice& device, const Entry& entry, const SBox2& part);
    void Copy(GLDevice& device, const Entry& entry);
    /// The part of a face of the source, four by two pixels at once.
    void MakeRows(GLDevice& device, GLuint source, int face, const Entry& entry, const SBox2& part);
    /// False when it can't be read as it is.
    bool TakeAlone(GLDevice& device, TextureInstance* map);

    std::vector<Entry> mEntries;
    std::size_t mMost = 1024;           ///< maps that there was memory for
    GLuint mTexture = 0, mRowMaker = 0; ///< the second one is a program
    int mSize = 0;                      ///< edge of a layer
    bool mHasRows = false;              ///< cubes alone need none
    Entry mAlone;
    GLuint mAloneTexture = 0;
    bool mIsAlone = false; ///< what was taken last
};

} // namespace VYR::Devices
