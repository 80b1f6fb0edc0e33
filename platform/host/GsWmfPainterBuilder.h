/// Makes painters that write scene nodes into a metafile. One object of the display system; main thread.
#pragma once
#include "host/Forward.h"

struct WmfPaintParameters {
    ZxGsView* view = nullptr;
    uint32_t width = 0, height = 0; // device pixels that the view fills; elsewhere on the paper: DeviceContextPart
    bool whiteSubstitution = false; // for drawings on dark windows: white lines and areas get the colour below
    uint32_t substituteColour = 0;  // 0x00BBGGRR
    bool textAsGeometry = false;    // letters become lines along their outlines, for programs that edit them
    double lineWeightScale = 1;     // pixels of the paper for one of the screen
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
