/// The host's text engine for shape fonts; one object a text. Main thread.
#pragma once
#include "host/Forward.h"
#include <memory>

class ZxGiTextEngine {
public:
    using ContourCallback = void (*)(int32_t contourCount, const int32_t* pointCounts, const ZxGePoint3d* points,
                                     void* context);

    static std::unique_ptr<ZxGiTextEngine> create();
    virtual ~ZxGiTextEngine() = default;
    virtual void slot1() {}
    virtual void slot2() {}
    /// Calls back, before it returns, with contours in the text's own frame: unit height, from (0, 0) along +X, one
    /// contour after the other. Answers the number of characters drawn.
    virtual int32_t tessellate(const ZxGiTextStyle& style, const wchar_t* text, int32_t length, bool raw,
                               double deviation, void* context, ContourCallback callback) = 0;
};
