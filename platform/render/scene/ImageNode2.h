// A picture on a plane. Built on any thread; its mesh and texture are made on the draw thread.
#pragma once

#include "render/device/Image.h"
#include "render/device/TextureInstance.h"
#include "render/scene/APrimitiveNode.h"

namespace VYR::Graphics {

template <class T>
class ImageNode2 : public APrimitiveNode {
    /// The closing bracket alone is what readers of the name expect.
    VYR_INTERFACE(ImageNode2, APrimitiveNode, L"ImageNode2_double>")
    explicit ImageNode2(Image<T>*);
    ~ImageNode2() override;
    Image<T>* Model() const { return mModel.Get(); }

    using APrimitiveNode::EffectInst;
    /// Without an effect the node draws the attribute's pixels itself.
    void EffectInst(EffectInstance*) override;
    const UString* TextureName() const;
    AutoPtr<TextureInstance>& Texture() { return mTexture; }
    std::uint32_t& ImageWord() { return mImageWord; }
    /// Of this node, beside that of the attribute.
    void Opacity(float opacity) { mOpacity = opacity; }
    bool UseDrawOrderZ() const { return mUseDrawOrderZ; }
    void UseDrawOrderZ(bool on) { mUseDrawOrderZ = on; }

    void RealizeNode(ADrawContext&, TraversalState&, IteratorPtr& children) override;
    /// Called each time the node is about to be drawn or picked; fills the item that stands in Attributes() by then.
    virtual void BuildTileMesh(ADrawContext&);

protected:
    SBox3 ModelBox() const override;

private:
    AutoPtr<EffectInstance> PixelEffect(AVirtualDevice*);

    AutoPtr<Image<T>> mModel;
    AutoPtr<TextureInstance> mTexture;
    std::uint32_t mImageWord = 0;
    float mOpacity = 1;
    bool mUseDrawOrderZ = false;
    bool mOwnEffect = false;
};

extern template class ImageNode2<double>;

} // namespace VYR::Graphics
