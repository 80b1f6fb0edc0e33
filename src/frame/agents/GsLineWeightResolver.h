#pragma once

#include "frame/GsLineWeights.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"

#include <algorithm>
#include <vector>

/// Turns the line weight of a line style into pixels when the style is drawn. Line styles hold it; draw thread.
class GsLineWeightResolver : public VYR::Objects::ARefCounted {
    VYR_INTERFACE(GsLineWeightResolver, VYR::Objects::ARefCounted, L"GsLineWeightResolver")

    /// 0 without a context and while the device shows no line weights.
    virtual uint32_t resolve(const GsLineWeights* context) const = 0;
    /// Of lines with different pens that of each, by its number; else none. The widest is the answer above.
    virtual std::vector<float> resolveEach(const GsLineWeights*) const { return {}; }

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

/// Those of lines with different pens.
class GsPenWeightResolver final : public GsLineWeightResolver {
    VYR_INTERFACE(GsPenWeightResolver, GsLineWeightResolver, L"GsPenWeightResolver")

    struct Pen {
        VYR::Objects::AutoPtr<GsLineWeightResolver> weight; ///< null: the width is given
        float width;
    };
    explicit GsPenWeightResolver(std::vector<Pen> pens) : m_pens(std::move(pens)) {}
    uint32_t resolve(const GsLineWeights* context) const override {
        const std::vector<float> widths = resolveEach(context);
        return uint32_t(*std::ranges::max_element(widths));
    }
    std::vector<float> resolveEach(const GsLineWeights* context) const override {
        std::vector<float> widths;
        for (const Pen& pen : m_pens) {
            const float width = pen.weight ? float(pen.weight->resolve(context)) : pen.width;
            widths.push_back(width > 1 ? width : 0);
        }
        return widths;
    }

private:
    const std::vector<Pen> m_pens;
};
