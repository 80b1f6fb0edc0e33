/*
 * Gathers what the host says about a material in one shader record, and answers what a surface
 * should show. Maps pass from setMap() or setImageMap() through putTexture(), which keeps record,
 * mappers and coordinate indices in step. The record may be shared, so values are compared first
 * where that can spare a copy. Textures made for single objects arrive later, through
 * surfaceTexture() and the material set.
 */
#include "shading/GsMaterial.h"

#include "common/GsMatrixHelpers.h"
#include "host/Spanlet.h"
#include "host/ZxGiMaterialTexture.h"
#include "images/GsImageFiles.h"
#include "shading/GsMaterialSet.h"

#include <algorithm>
#include <cmath>

namespace {

KV_Color trueColor(ZxCmEntityColor color) {
    // Works on the copy passed by value, so the host's colour keeps its own form.
    color.makeRGB();
    return {float(color.red()) / 255, float(color.green()) / 255, float(color.blue()) / 255};
}

KV_Variant toKvVariant(const ZxGiVariant& value) {
    KV_Variant result;
    switch (value.type()) {
    case ZxGiVariant::kBoolean:
        result.set(value.asBoolean());
        break;
    case ZxGiVariant::kInt:
        result.set(int(value.asInt()));
        break;
    case ZxGiVariant::kDouble:
        result.set(value.asFloat());
        break;
    case ZxGiVariant::kColor: {
        const ZxCmColor color = value.asColor();
        result.set(KV_Color{float(color.red()) / 255, float(color.green()) / 255, float(color.blue()) / 255});
        break;
    }
    case ZxGiVariant::kString:
        result.set(value.asString());
        break;
    case ZxGiVariant::kTable:
        // Tables are converted element by element, nested ones by recursion.
        for (const auto& [name, element] : value.elements())
            result.set(name, toKvVariant(element));
        break;
    // The result stays as it was constructed, without a value.
    case ZxGiVariant::kUndefined:
        break;
    }
    return result;
}

/// Empty for a texture of no known class.
KV_Texture proceduralTexture(const ZxGiMaterialTexture& source, const GsMapper& mapper) {
    // Values land in scalars in the order of the list: three for wood, two for marble. Only these
    // two kinds take the mapper's matrix and the two colours.
    const auto fill = [&](KV_Texture texture, const auto& host, std::initializer_list<double> values) {
        KV_Texture_Data& data = *texture.object();
        data.colors[0] = trueColor(host.color1);
        data.colors[1] = trueColor(host.color2);
        std::ranges::copy(values, data.scalars);
        data.matrix = mapper.transform()->precision() ? mapper.transform().single() : mapper.transform();
        return texture;
    };
    if (const auto* wood = dynamic_cast<const ZxGiWoodTexture*>(&source))
        return fill(KV_Procedural_Wood_Texture(), *wood, {wood->value1, wood->value2, wood->value3});
    if (const auto* marble = dynamic_cast<const ZxGiMarbleTexture*>(&source))
        return fill(KV_Procedural_Marble_Texture(), *marble, {marble->value1, marble->value2});
    if (const auto* generic = dynamic_cast<const ZxGiGenericTexture*>(&source)) {
        // The handle is const, but the data behind object() can still be written.
        const KV_Procedural_Generic_Texture texture;
        texture.object()->definition = toKvVariant(generic->definition());
        return texture;
    }
    return {};
}

/// Empty when there is no memory for the image.
KV_Texture imageTexture(const wchar_t* file, float blend, bool isSurface, uint32_t filter) {
    int width = 0, height = 0;
    KV_Shared_Image image;
    loadImageFile(image, file, blend, Spanlet::global()->config()->imageReadOption, width, height);
    if (!image)
        return {};
    // The surface's own colour shows where the picture is faded or clear.
    image.writable().blend = isSurface;
    const KV_Complex_Image_Texture texture;
    KV_Texture_Data& data = *texture.object();
    data.image = image;
    data.filtering = filter == 1 ? 0 : 2;
    data.image_use = 1;
    data.flag1 = true;
    data.u_tiling = data.v_tiling = 2; // repeated, if the mapper doesn't care
    return texture;
}

void setTiling(KV_Texture_Data& texture, const GsMapper& mapper) {
    // Each direction is decided by itself. An inherited one leaves what the texture already has,
    // so the texture's defaults must be set before this runs.
    if (mapper.uTiling != GsMapper::kInheritedTiling)
        texture.u_tiling = int32_t(mapper.uTiling);
    if (mapper.vTiling != GsMapper::kInheritedTiling)
        texture.v_tiling = int32_t(mapper.vTiling);
}

// Gloss 0 gives 1, 0.5 gives 10 and 1 gives 100.
float shininessOf(float gloss) { return std::pow(10.0f, 2 * gloss); }

} // namespace

GsMaterial::GsMaterial(bool global) : m_record(new KV_Shader_Data(4)), m_global(global) {
    // Set directly and not through setGloss(), so that the default doesn't count as a gloss of the
    // material's own and shinesByItself() stays false.
    m_record.object()->shininess = shininessOf(0.3f);
    m_record.object()->specular = {1, 1, 1};
}

bool GsMaterial::setChannelColor(ColorChannel channel, float factor, bool enabled, const KV_Color& color) {
    static constexpr KV_Color KV_Shader_Data::*fields[] = {&KV_Shader_Data::ambient, &KV_Shader_Data::diffuse,
                                                           &KV_Shader_Data::specular};
    // Kept for a disabled colour too, because colorOn() then applies it to the entity's colour.
    m_factors[channel] = factor;
    m_hasColor[channel] = enabled;
    // The record holds the product: red 0.8 with factor 0.5 is stored as 0.4. A disabled channel
    // leaves the record's old colour in place, where colorOn() ignores it.
    if (enabled)
        set(fields[channel], {color.red * factor, color.green * factor, color.blue * factor});
    return std::ranges::all_of(m_hasColor, std::identity());
}

KV_Color GsMaterial::colorOn(ColorChannel channel, const KV_Color& entity) const {
    // The factor is already in the record's colour, and applying it again would count it twice.
    if (m_hasColor[channel])
        return channel == kAmbient ? m_record->ambient : channel == kDiffuse ? m_record->diffuse : m_record->specular;
    const float factor = m_factors[channel];
    return {entity.red * factor, entity.green * factor, entity.blue * factor};
}

void GsMaterial::setGloss(float gloss) {
    m_hasGloss = true;
    set(&KV_Shader_Data::shininess, shininessOf(gloss));
}

void GsMaterial::setMap(Map map, const ZxGiMaterialTexture* texture, float blend, const GsMapper& mapper,
                        uint32_t filter) {
    // The cast of a null pointer is null, so without a texture neither branch is taken. A texture
    // that is neither an image file nor procedural leaves the map alone as well.
    if (const auto* file = dynamic_cast<const ZxGiImageFileTexture*>(texture)) {
        setImageMap(map, file->sourceFileName().c_str(), blend, mapper, filter);
    } else if (dynamic_cast<const ZxGiProceduralTexture*>(texture)) {
        // Cleared before the new texture is made, so a procedural texture of unknown class leaves
        // the map empty and not with its old pattern.
        clearChannel(map);
        if (const KV_Texture made = proceduralTexture(*texture, mapper))
            putTexture(map, made, blend, mapper);
    }
}

void GsMaterial::setImageMap(Map map, const wchar_t* file, float blend, const GsMapper& mapper, uint32_t filter) {
    // Comes first so that a missing name or a failed load ends with an empty map.
    clearChannel(map);
    if (!file || !*file)
        return;
    if (const KV_Texture made = imageTexture(file, blend, map == kDiffuseMap, filter))
        putTexture(map, made, blend, mapper);
}

void GsMaterial::putTexture(Map map, const KV_Texture& texture, float blend, const GsMapper& mapper) {
    setTiling(*texture.object(), mapper);
    KV_Shader_Data::Channel& channel = m_record.writable().channels[map];
    channel.texture = texture;
    // The specular map's blend isn't passed on to the record.
    if (map != kSpecularMap)
        channel.blend = blend;
    // The copy keeps the id of the mapper, which firstMapper() hands on to tell materials apart.
    m_mappers[map].assign(mapper);
    // Must follow the assignment of the texture, since only channels with one are counted.
    updateChannels();
}

void GsMaterial::clearChannel(Map map) {
    if (!channelTexture(map))
        return;
    KV_Shader_Data::Channel& channel = m_record.writable().channels[map];
    channel.texture.reset();
    channel.blend = 0;
    // A new mapper with a fresh id, so nothing of the old map's settings or identity remains.
    m_mappers[map].assign(GsMapper());
    updateChannels();
}

// Numbers the maps in use without gaps, in the order of the enum. With diffuse, opacity and bump
// maps the indices are 0, 1 and 2; once the opacity map is cleared, bump moves to 1.
void GsMaterial::updateChannels() {
    int32_t index = 0;
    for (uint32_t map = 0; map < kMapCount; ++map)
        if (channelTexture(map)) {
            // Reading first avoids a writable(), and with it a copy of a shared record, when the
            // index is already right.
            if (m_record->channels[map].coordinate_index != index)
                m_record.writable().channels[map].coordinate_index = index;
            ++index;
        }
}

// The pointer must really be that of an asset instance, as the cast from void can't check it. Null
// replaces an earlier extended material with one made from null.
bool GsMaterial::setExtendedMaterial(const void* hostData) {
    using Asset = veltrane::platform::assets::IAssetInstance;
    set(&KV_Shader_Data::extended, KV_Extended_Material(static_cast<Asset*>(const_cast<void*>(hostData))));
    return hostData != nullptr;
}

const GsMapper* GsMaterial::firstMapper() const {
    for (uint32_t map = 0; map < kMapCount; ++map)
        if (channelTexture(map))
            return &m_mappers[map];
    return nullptr;
}

bool GsMaterial::isPlain() const {
    const KV_Shader_Data& record = *m_record.get();
    // A colour or factor counts as soon as it is set, but the specular colour and its factor are
    // not looked at. Opacity must be exactly 1.
    return !changesColor(kAmbient) && !changesColor(kDiffuse) && record.opacity == 1 && record.self_illumination == 0 &&
           !record.extended && !shinesByItself() && !firstMapper();
}

KV_Texture GsMaterial::surfaceTexture(GsMaterialSet& files, uint64_t objectId) const {
    const KV_Shader_Data::Channel& channel = m_record->channels[kDiffuseMap];
    // Other kinds don't depend on the object, so the channel's texture serves them all.
    if (channel.texture.kind() != kObjectTexture)
        return channel.texture;
    if (const auto known = m_objectTextures.find(objectId); known != m_objectTextures.end())
        return known->second;
    const std::wstring* file = files.fileFor(objectId);
    // Nothing is stored yet: fileFor() has noted the request, and a later call finds the file once
    // the host has made it.
    if (!file)
        return {};
    const KV_Texture made = imageTexture(file->c_str(), channel.blend, true, 0);
    if (made)
        setTiling(*made.object(), m_mappers[kDiffuseMap]);
    // An empty result is stored too, so an image that failed to load isn't tried again for this
    // object.
    return m_objectTextures[objectId] = made;
}
