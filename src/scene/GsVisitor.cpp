/*
 * Generates the bodies of both visitor classes from the one operation list, so a new kind needs
 * only a new row there.
 */
#include "scene/GsVisitor.h"

#include "scene/GsContainer.h"
#include "scene/GsNode.h"

#define GS_DEFINE(Name, Type, General)                                                                                 \
    void GsVisitor::visit##Name(Type& drawable) { visitDefault(drawable); }
// For an XLine, the second expansion gives the chain visitAbstractLine, visitGeometry,
// visitDrawable, visitDefault.
GS_VISITOR_OPERATIONS(GS_DEFINE)
#undef GS_DEFINE

#define GS_DEFINE(Name, Type, General)                                                                                 \
    void GsVisitorVisitBase::visit##Name(Type& drawable) { visit##General(drawable); }
GS_VISITOR_OPERATIONS(GS_DEFINE)
#undef GS_DEFINE
