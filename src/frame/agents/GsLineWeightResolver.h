#pragma once

#include "frame/GsLineWeights.h"
#include "render/objects/ARefCounted.h"

/// Turns the line weight of a line style into pixels when the style is drawn. Line styles hold it; draw thread.
class GsLineWeightResolver : public VYR::Objects::ARefCounted {
    VYR_INTERFACE(GsLineWeightResolver, VYR::Objects::ARefCounted, L"GsLineWeightResolver")

    /// 0 without a context and while the device shows no line weights.
    virtual uint32_t resolve(const GsLineWeights* context) const = 0;

protected:
    static uint32_t width(const GsLineWeights* context, int32_t index) {
        return context && context->display ? context->toPixels(index) : 0;
    }
};

/// The device's default line weight.
class GsDefaultLineWeightResolver final : public GsLineWeightResolver,
                                          VYR::Objects::NetObjectCountImpl<GsDefaultLineWeightResolver> {
    VYR_INTERFACE(GsDefaultLineWeightResolver, GsLineWeightResolver, L"GsDefaultLineWeightResolver")

    /// The one that all line styles share.
    static GsDefaultLineWeightResolver* instance();
    uint32_t resolve(const GsLineWeights* context) const override {
        return width(context, context ? context->defaultIndex : -1);
    }
    int CurObjectCount() const override { return mNetObjectCount; }
};

/// One of the host's line-weight steps, counted from 0.
class GsNonDefaultLineWeightResolver final : public GsLineWeightResolver,
                                             VYR::Objects::NetObjectCountImpl<GsNonDefaultLineWeightResolver> {
    VYR_INTERFACE(GsNonDefaultLineWeightResolver, GsLineWeightResolver, L"GsNonDefaultLineWeightResolver")

    explicit GsNonDefaultLineWeightResolver(int8_t index) : m_index(index) {}
    uint32_t resolve(const GsLineWeights* context) const override { return width(context, m_index); }
    int CurObjectCount() const override { return mNetObjectCount; }

private:
    const int8_t m_index;
};
