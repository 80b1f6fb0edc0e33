// Key by which worlds could merge items: equal effect and style graph. Draw thread.
#pragma once

#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Graphics {

class BaseBucketKey : public ARefCounted {
    VYR_INTERFACE(BaseBucketKey, ARefCounted, L"BaseBucketKey")
    BaseBucketKey();
    BaseBucketKey(ARenderNode*, IRenderItem*);
    ~BaseBucketKey() override;

    virtual bool MatchKey(const BaseBucketKey* other) const;
    virtual bool MultiDrawMatch(const BaseBucketKey* other) const;
    virtual BaseBucketKey* GenerateKey(ARenderNode*, IRenderItem*);
    virtual BaseBucketKey* CreateKey(ARenderNode*, IRenderItem*);
    virtual BaseBucketKey* NewKey();
    virtual std::uint64_t HashCode() const;

protected:
    AutoPtr<EffectInstance> mEffect;
    AutoPtr<StyleGraph> mStyle;
};

} // namespace VYR::Graphics
