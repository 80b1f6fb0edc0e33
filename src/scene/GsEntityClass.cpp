/*
 * Turns a drawable's class into the flags that its scene node carries. classOf gives an answer
 * that counts for every drawable of the same class, and settle then corrects it for the single
 * object. Both forms of of() keep that order; the one with Recent may take the first step from the
 * caller's earlier answers.
 */
#include "scene/GsEntityClass.h"

#include "common/GsHostQueries.h"
#include "host/ZxDbEntityClasses.h"
#include "host/ZxDbImage.h"
#include "scene/GsNodeFlags.h"

#include <utility>

namespace {

GsEntityClass classOf(const ZxGiDrawable& drawable) {
    const auto is = [&](const ZxRxClass* type) { return drawable.isKindOf(type); };
    const std::pair<uint32_t, bool> first[] = {
        {GsNodeFlag::kNotBlockDefinition, !isBlockTableRecord(&drawable)},
        {GsNodeFlag::kBlockReference, isBlockReference(&drawable)},
        {GsNodeFlag::kHatch, is(ZxDbHatch::desc())},
    };
    const std::pair<uint32_t, bool> second[] = {
        {GsNodeFlag2::kSolid3d, is(ZxDb3dSolid::desc())},
        {GsNodeFlag2::kOleFrame, is(ZxDbOle2Frame::desc())},
        {GsNodeFlag2::kRasterImage, is(ZxDbImage::desc())},
        {GsNodeFlag2::kSolid2d, is(ZxDbSolid::desc())},
        {GsNodeFlag2::kUnderlay, is(ZxDbUnderlayReference::desc())},
        {GsNodeFlag2::kSubDMesh, is(ZxDbSubDMesh::desc())},
        {GsNodeFlag2::kLeaderEntity, is(ZxDbLeader::desc()) || is(ZxDbMLeader::desc())},
    };
    GsEntityClass result;
    for (const auto& [flag, on] : first)
        result.flags |= on ? flag : 0;
    for (const auto& [flag, on] : second)
        result.flags2 |= on ? flag : 0;
    result.isEntity = is(ZxDbEntity::desc());
    result.isViewport = isViewportEntity(&drawable);
    return result;
}

/// What each object decides for itself.
GsEntityClass settle(GsEntityClass result, const ZxGiDrawable& drawable) {
    // Two images of one class can answer differently, so this question mustn't move into classOf,
    // whose result is shared through Recent. The cast holds because classOf sets the flag for a
    // ZxDbImage only.
    if ((result.flags2 & GsNodeFlag2::kRasterImage) && !static_cast<const ZxDbImage&>(drawable).rebuildsOnHint11())
        result.flags2 &= ~GsNodeFlag2::kRasterImage;
    return result;
}

} // namespace

GsEntityClass GsEntityClass::of(const ZxGiDrawable& drawable) { return settle(classOf(drawable), drawable); }

GsEntityClass GsEntityClass::of(const ZxGiDrawable& drawable, Recent& recent) {
    // What is kept is the answer before settle, so an image that clears its flag doesn't clear it
    // for the next one.
    return settle(recent.get(drawable.isA(), [&](const ZxRxClass*) { return classOf(drawable); }), drawable);
}
