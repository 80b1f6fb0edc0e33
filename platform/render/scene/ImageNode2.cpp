/*
 * Draws an image as a textured mesh. RealizeNode sees to it that the cache holds one render item,
 * gives it an effect, and lets BuildTileMesh add geometry if it has none. The effect is the one
 * set from outside or else one made by PixelEffect from the image's attribute, whose texture stays
 * in mTexture for later use. A step that fails leaves its part null, and the next RealizeNode
 * tries it again.
 */
#include "render/scene/ImageNode2.h"

#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/BufferBuilders.h"
#include "render/device/Caches.h"
#include "render/effects/RenderItem.h"
#include "render/effects/StockEffects.h"
#include "render/meshes/MeshMaker.h"
#include "render/scene/AttributeLODList.h"

namespace VYR::Graphics {

template <class T>
ImageNode2<T>::ImageNode2(Image<T>* model) : mModel(model) {}
template <class T>
ImageNode2<T>::~ImageNode2() = default;
template <class T>
SBox3 ImageNode2<T>::ModelBox() const {
    return mModel ? mModel->ModelBox() : SBox3();
}

template <class T>
void ImageNode2<T>::EffectInst(EffectInstance* effect) {
    APrimitiveNode::EffectInst(effect);
    // Marks an effect that came from outside. RealizeNode writes its own effect straight to
    // mEffect, past this method, so that one never counts as the caller's.
    mOwnEffect = effect != nullptr;
}

template <class T>
const UString* ImageNode2<T>::TextureName() const {
    const ASimpleTexture* texture = mTexture ? mTexture->TheTexture() : nullptr;
    return texture ? texture->Name() : nullptr;
}

template <class T>
void ImageNode2<T>::RealizeNode(ADrawContext& context, TraversalState&, IteratorPtr&) {
    CacheContainer* items = this->mAttributes->AddCacheContainer(AttributeLODList::BaseDataID,
                                                                 AttributeLODList::UnstylizedID, kSingleLevel);
    // The count is tested as well because the container can be empty while Realized is still set,
    // and the code below asks for item 0.
    if (!(this->mFlags & Realized) || items->Count() == 0) {
        items->Clear();
        AutoPtr<Devices::RenderItem> item = new Devices::RenderItem;
        item->StyleID(this->mStyleId);
        items->Add(item.Get());
        this->SetFlag(Realized);
    }
    IRenderItem* item = items->Item(0);
    if (!mOwnEffect && !this->mEffect)
        this->mEffect = PixelEffect(context.VirtualDevice());
    // Outside the block above, so an effect that changed after the item was made still reaches it.
    if (item && item->EffectInst() != this->mEffect.Get())
        item->EffectInst(this->mEffect.Get());
    BuildTileMesh(context);
}

/// The attribute's pixels as they are.
template <class T>
AutoPtr<EffectInstance> ImageNode2<T>::PixelEffect(AVirtualDevice* device) {
    const ImageAttribute* look = mModel ? mModel->Attribute() : nullptr;
    static const UString* const solidName = Intern(L"Stock_Solid");
    IRenderEffect* solid = device ? device->Caches()->Effects()->Find(solidName) : nullptr;
    AutoPtr<EffectInstance> made = solid ? solid->CreateInstance() : nullptr;
    auto* effect = dynamic_cast<SolidEffectInstance*>(made.Get());
    // Past this line the device can't be null, since an effect is found only through one. Without
    // an attribute the stock effect goes back with its default settings.
    if (!effect || !look)
        return made;
    // A texture already held is reused, so making another effect doesn't upload the pixels twice.
    if (!mTexture && look->Pixels()) {
        ImageDescription description;
        description.Width = look->Width();
        description.Height = look->Height();
        description.Format = look->Format();
        description.RowPitch = look->RowBytes();
        description.HasTransparency = look->mTransparent;
        AutoPtr<ASimpleTexture> texture = device->Caches()->Textures()->Acquire(nullptr, description, look->Pixels());
        if (texture) {
            texture->HasTransparentAlpha(look->mTransparent);
            mTexture = new TextureInstance(
                texture.Get(), device->Caches()->SamplerStates()->Acquire(look->mTextureFilter != 0, kClamp).Get());
        }
    }
    effect->Color(look->BaseColor());
    // The two opacities multiply: an image at 0.5 in a node at 0.5 is drawn at 0.25.
    effect->Opacity(look->Opacity() * mOpacity);
    effect->Texture(mTexture.Get());
    effect->TextureAlphaFlag(look->mTransparent);
    effect->UseDrawOrderZ(mUseDrawOrderZ);
    return made;
}

template <class T>
void ImageNode2<T>::BuildTileMesh(ADrawContext& context) {
    CacheContainer* items = this->mAttributes->GetCacheContainer(AttributeLODList::BaseDataID,
                                                                 AttributeLODList::UnstylizedID, kSingleLevel);
    IRenderItem* item = items && items->Count() ? items->Item(0) : nullptr;
    // Geometry is built once per item. To get it rebuilt, clear Realized: RealizeNode then puts in
    // a fresh item, which has none.
    if (!item || item->RenderGeometry() || !mModel)
        return;
    AVirtualDevice* device = context.VirtualDevice();
    const SBox3 box = mModel->ModelBox();
    // Vertices are floats, so they are stored relative to the box centre. For x from 1000000 to
    // 1000010 the origin is 1000005 and the vertices run from -5 to 5; as plain floats they could
    // only move in steps of 0.0625.
    const double3 origin = box.IsEmpty() ? double3() : (box.mMin + box.mMax) * 0.5;
    const std::uint32_t format = kPosition | kTexCoord1;
    VertexBufferBuilder vertices(0, FormatOf(device, format).Get());
    IndexBufferBuilder indices;
    if (!mModel->Triangulate(vertices, indices, format, {origin, true, device}))
        return;
    AutoPtr<AVertexBuffer> vertexBuffer = vertices.ToVertexBuffer(device);
    AutoPtr<AIndexBuffer> indexBuffer = indices.ToIndexBuffer(device, false);
    if (!vertexBuffer || !indexBuffer)
        return;
    // Set only once both buffers exist, as the origin and the vertices relative to it are valid
    // only as a pair.
    this->SetGeometryOrigin(origin);
    const double3 half = box.IsEmpty() ? double3() : (box.mMax - box.mMin) * 0.5;
    // The box in the mesh's own coordinates. Because the origin is the centre, it reaches equally
    // far both ways, -5 to 5 in the example above.
    const float around[6] = {float(-half.x), float(-half.y), float(-half.z),
                             float(half.x),  float(half.y),  float(half.z)};
    // An empty model box is passed as null, not as a box of zero size at the origin, which would
    // claim a place the image doesn't have.
    AutoPtr<SimpleMesh> mesh =
        new SimpleMesh(kTriangleList, vertexBuffer.Get(), indexBuffer.Get(), box.IsEmpty() ? nullptr : around);
    item->RenderGeometry(mesh.Get());
}

// The template's bodies are in this source file, so the double version has to be instantiated here
// for others to link to it.
template class ImageNode2<double>;

} // namespace VYR::Graphics
