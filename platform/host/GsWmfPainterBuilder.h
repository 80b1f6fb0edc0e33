/// Makes painters that write scene nodes into a metafile. One object of the display system; main thread.
#pragma once
#include "host/Forward.h"

struct WmfPaintParameters {
    ZxGsView* view = nullptr;
    uint32_t width = 0, height = 0; // device pixels
    bool whiteSubstitution = false;
    uint32_t substituteColour = 0; // 0x00BBGGRR
    bool textAsGeometry = false;
    double lineWeightScale = 1; // pixels per unit of line weight
};

class GsWmfPainterBuilder {
public:
    virtual ~GsWmfPainterBuilder() = default;
    /// For what the view shows; it is updated first when it has changed. The host destroys its painters before the next
    /// one.
    virtual void prepare(const WmfPaintParameters&) = 0;
    virtual ZxWmfPainter* createPainter(ZxGsNode*) = 0;
    virtual void destroyPainter(ZxWmfPainter*) = 0;
};
