/// Host content that draws itself in 2D. Shared; drawn and picked on the draw thread, where its last holder may end it.
#pragma once
#include "host/Forward.h"
#include <memory>

class OwnerDraw {
public:
    virtual ~OwnerDraw() = default;
    virtual bool isFaceOrTextKind() const { return false; }
    virtual void slot2() {}
    virtual void slot3() {}
    virtual void slot4() {}
    virtual void slot5() {}
    virtual void draw(OwnerDrawContext&) = 0;
    virtual void slot7() {}
    virtual void slot8() {}
    /// Once a marker, or once with 0.
    virtual void drawHighlighted(OwnerDrawContext&, uint8_t style, uint64_t marker) = 0;
    virtual bool drawsToImage() const = 0;
    /// A 32-bit raster that stays the owner's, may be empty. drawIt enters true.
    virtual KV_Shared_Image drawToImage(OwnerDrawContext&, int32_t position[2], bool& drawIt) = 0;
    virtual bool supportsHighlight() const = 0;
    /// Null: no hit.
    virtual std::unique_ptr<OwnerDrawSelector> selector() = 0;
    virtual bool hasPixelExtent() const = 0;
    virtual int32_t pixelWidth() const = 0;
    virtual int32_t pixelHeight() const = 0;
};
