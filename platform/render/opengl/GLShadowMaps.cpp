/*
 * Gathers the shadow maps of lights into the cells of one array texture, or lends out a view of a
 * single map that can be read where it is. Take decides between the two, copies what was redrawn
 * and lays the array out anew when fresh maps find no room; Find and Texture then answer for what
 * was taken last. Depths pass through a compute program, other formats are copied as they are. A
 * reference count of 1 means that nobody but an entry holds its map, which frees the cell for
 * another.
 */
#include "render/opengl/GLShadowMaps.h"

#include "render/device/Sys.h"
#include "render/effects/Lights.h"
#include "render/opengl/GLDevice.h"
#include "render/opengl/GLFormats.h"
#include "render/opengl/Glsl.h"

#include <algorithm>
#include <bit>

namespace VYR::Devices {

namespace {

bool HoldsDepths(const TextureInstance* map) { return map->TheTexture()->Format() == ShadowHelper::kDepthFormat; }

} // namespace

// Rounded up to a power of two, so that smaller cells divide a layer of the largest without rest:
// a width of 1000 gets a cell of 1024, one of 1024 keeps its own.
int GLShadowMaps::Entry::Cell() const {
    return static_cast<int>(std::bit_ceil(static_cast<unsigned>(map->TheTexture()->Width())));
}

// The pointer leads into mEntries or mAlone and holds until the next Take or DropUnused. After a
// single map was taken, those in the array aren't found, since Texture names the other texture
// then.
const GLShadowMaps::Place* GLShadowMaps::Find(const TextureInstance* map) const {
    if (mIsAlone)
        return mAlone.map.Get() == map ? &mAlone.place : nullptr;
    const auto found = std::ranges::find(mEntries, map, [](const Entry& entry) { return entry.map.Get(); });
    return found == mEntries.end() ? nullptr : &found->place;
}

/// Gives all entries a new place, those of each size side by side.
bool GLShadowMaps::Arrange(GLenum storage) {
    // The largest come first: the front gives the edge of a layer, and the loop below relies on
    // equal cells standing side by side.
    std::ranges::stable_sort(mEntries, std::greater(), &Entry::Cell);
    mSize = mEntries.front().Cell();
    int layers = 0;
    for (auto entry = mEntries.begin(); entry != mEntries.end();) {
        const int cell = entry->Cell(), columns = mSize / cell;
        int used = 0;
        for (; entry != mEntries.end() && entry->Cell() == cell; ++entry) {
            // The faces of a cube take six cells in a row and may run on into the next layer: with
            // 2 columns and first = 2, face 2 is cell 4 and begins at the corner of the next
            // layer.
            entry->place = {layers, columns, used, cell};
            used += entry->Faces();
        }
        // Rounded up, as each size begins a layer of its own: 17 cells in 4 columns need (17 + 15)
        // / 16 = 2 layers.
        layers += (used + columns * columns - 1) / (columns * columns);
    }
    // Earlier errors go first, so that the answer below tells of the new storage alone.
    while (glGetError() != GL_NO_ERROR) {
    }
    GLDevice::RenewArray(mTexture, storage, mSize, layers);
    return glGetError() == GL_NO_ERROR;
}

void GLShadowMaps::MakeRows(GLDevice& device, GLuint source, int face, const Entry& entry, const SBox2& part) {
    if (!mRowMaker)
        mRowMaker = glCreateShaderProgramv(GL_COMPUTE_SHADER, 1, &Glsl::rows);
    GLuint picture = 0;
    glGenTextures(1, &picture);
    // One face seen as an array of one layer, so that the program reads flat maps and cubes alike.
    // A view needs a name that was never bound, hence a new one each time.
    glTextureView(picture, GL_TEXTURE_2D_ARRAY, source, GL_R32F, 0, 1, static_cast<GLuint>(face), 1);
    GLDevice::ReadsSmoothly(picture);
    // Those to the left hold what is new, too.
    const int left = std::max(static_cast<int>(part.minX) - 3, 0) / 4 * 4, top = static_cast<int>(part.minY) / 2 * 2;
    const auto [x, y, layer] = entry.place.Corner(face);
    glProgramUniform3i(mRowMaker, 0, x, y, layer);
    glProgramUniform2i(mRowMaker, 1, left, top);
    // Four depths of 16 bits fill the 64 bits of GL_RG32UI, a single one those of GL_R16UI. Mask
    // and image format must agree with the storage that Take chose by the same mHasRows.
    glProgramUniform1ui(mRowMaker, 2, mHasRows ? ~0u : 0xFFFFu);
    glBindImageTexture(0, mTexture, 0, GL_TRUE, 0, GL_WRITE_ONLY, mHasRows ? GL_RG32UI : GL_R16UI);
    // Counts in steps of 32 by 16 pixels, rounded up. A part from 10 to 50 across begins at left =
    // 4, for 10 - 3 = 7 goes down to a multiple of 4, and takes (46 + 31) / 32 = 2 steps.
    device.Compute(mRowMaker, picture, (static_cast<int>(part.maxX) - left + 31) / 32,
                   (static_cast<int>(part.maxY) - top + 15) / 16);
    glDeleteTextures(1, &picture);
}

// The part has the same pixels in every face and lands at the same offset in each cell. Without an
// uploaded texture nothing is copied.
void GLShadowMaps::Copy(GLDevice& device, const Entry& entry, const SBox2& part) {
    ASimpleTexture& source = *entry.map->TheTexture();
    const GLTexture* texture = device.Upload(source);
    for (int face = 0; texture && face < entry.Faces(); ++face) {
        if (HoldsDepths(entry.map.Get())) {
            MakeRows(device, texture->mName, face, entry, part);
            continue;
        }
        const auto [x, y, layer] = entry.place.Corner(face);
        const int left = static_cast<int>(part.minX), top = static_cast<int>(part.minY);
        // The faces of a cube count as its depth here, so that the face is passed as the slice to
        // read from.
        glCopyImageSubData(texture->mName, entry.Faces() == 6 ? GL_TEXTURE_CUBE_MAP : GL_TEXTURE_2D, 0, left, top, face,
                           mTexture, GL_TEXTURE_2D_ARRAY, 0, x + left, y + top, layer,
                           static_cast<int>(part.maxX) - left, static_cast<int>(part.maxY) - top, 1);
    }
}

void GLShadowMaps::Copy(GLDevice& device, const Entry& entry) {
    const ASimpleTexture& source = *entry.map->TheTexture();
    // The answer isn't needed, as the whole map is copied anyway.
    entry.map->TakeRedrawn();
    Copy(device, entry, {0, 0, static_cast<float>(source.Width()), static_cast<float>(source.Height())});
}

bool GLShadowMaps::TakeAlone(GLDevice& device, TextureInstance* map) {
    ASimpleTexture& source = *map->TheTexture();
    const GLTexture* texture = source.Kind() == kTexture2D && !HoldsDepths(map) ? device.Upload(source) : nullptr;
    if (!texture)
        return false;
    // The view shares the storage of the map's texture, which Upload has just brought up to date:
    // nothing is left to copy.
    if (mAlone.map.Get() == map)
        return true;
    // One layer with one cell at its corner. The edge is the true width, not rounded up as in the
    // array.
    mAlone = {map, {0, 1, 0, source.Width()}};
    const GLuint former = mAloneTexture;
    glGenTextures(1, &mAloneTexture); // another name: the former one may still be bound
    glDeleteTextures(1, &former);
    glTextureView(mAloneTexture, GL_TEXTURE_2D_ARRAY, texture->mName, FindFormat(source.Format()).storage, 0, 1, 0, 1);
    GLDevice::ReadsSmoothly(mAloneTexture);
    return true;
}

void GLShadowMaps::DropUnused() {
    const auto isUnused = [](const Entry& entry) { return entry.map && entry.map->RefCount() == 1; };
    if (isUnused(mAlone)) {
        mAlone = {};
        glDeleteTextures(1, &mAloneTexture);
        mAloneTexture = 0;
    }
    // The array goes as a whole or not at all: one map that is still held elsewhere keeps it.
    if (!mEntries.empty() && std::ranges::all_of(mEntries, isUnused)) {
        mEntries.clear();
        glDeleteTextures(1, &mTexture);
        mTexture = 0;
    }
}

// Known maps have only their redrawn part copied. Fresh ones take over cells of unused maps, and
// if one of them can't, all entries are arranged and copied anew.
void GLShadowMaps::Take(GLDevice& device, const std::vector<TextureInstance*>& maps) {
    mIsAlone = maps.size() == 1 && TakeAlone(device, maps.front());
    if (mIsAlone)
        return;
    std::vector<Entry> fresh;
    for (TextureInstance* map : maps) {
        const auto known = std::ranges::find(mEntries, map, [](const Entry& entry) { return entry.map.Get(); });
        if (known == mEntries.end())
            fresh.push_back({map, {}});
        else if (const std::optional<SBox2> part = map->TakeRedrawn())
            Copy(device, *known, *part);
    }
    if (fresh.empty())
        return;
    std::vector<Entry> unused;
    std::erase_if(mEntries, [&](const Entry& entry) {
        if (entry.map->RefCount() > 1)
            return false;
        unused.push_back(entry);
        return true;
    });
    // A map that was drawn anew takes the place of the old one.
    bool fits = true;
    // Maps beyond the limit get no entry, and Find gives null for them.
    for (Entry& entry : fresh) {
        if (mEntries.size() >= mMost)
            break;
        const auto old = std::ranges::find_if(
            unused, [&](const Entry& other) { return other.Cell() == entry.Cell() && other.Faces() == entry.Faces(); });
        // Once one map doesn't fit, the rest needn't be copied here, since all get new places
        // below. A flat map of depths needs rows, which storage made for cubes alone lacks.
        fits = fits && old != unused.end() && (mHasRows || entry.Faces() == 6);
        if (fits) {
            entry.place = old->place;
            unused.erase(old);
            Copy(device, entry);
        }
        mEntries.push_back(entry);
    }
    if (fits)
        return;
    mHasRows = std::ranges::any_of(mEntries, [](const Entry& entry) { return entry.Faces() == 1; });
    // All maps are of one format, so the first one speaks for them.
    const GLenum storage = FindFormat(maps.front()->TheTexture()->Format()).storage;
    if (Arrange(!HoldsDepths(maps.front()) ? storage : mHasRows ? GL_RG32UI : GL_R16UI)) {
        for (const Entry& entry : mEntries)
            Copy(device, entry);
        return;
    }
    Sys::Error(L"No memory for the shadows of so many lights");
    // Half as many are tried, 20 after 40 that failed, and the limit stays for later calls. It
    // ends at 0 at the latest, where the loop above stops before its first map.
    mMost = mEntries.size() / 2;
    mEntries.clear();
    Take(device, maps);
}

} // namespace VYR::Devices
