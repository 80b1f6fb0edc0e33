/*
 * Sends a visitor that reaches the proxy on to its visitGeometry.
 */
#include "capture/GsRegenProxy.h"

#include "model/GsVisitor.h"

void GsRegenProxy::accept(GsVisitor& visitor) { visitor.visitGeometry(*this); }
