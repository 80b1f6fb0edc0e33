/*
 * Presents proxies to visitors as plain geometry, through visitGeometry.
 */
#include "capture/jobs/GsRegenProxy.h"

#include "scene/GsVisitor.h"

void GsRegenProxy::accept(GsVisitor& visitor) { visitor.visitGeometry(*this); }
