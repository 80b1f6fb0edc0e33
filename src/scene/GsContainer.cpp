/*
 * Lets visitors recognise containers, and clears the inherited flag on reset.
 */
#include "scene/GsContainer.h"

#include "scene/GsVisitor.h"

void GsContainer::accept(GsVisitor& visitor) { visitor.visitContainer(*this); }

void GsContainer::reset() { m_inheritedFlag = false; }
