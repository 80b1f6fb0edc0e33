/*
 * Leads a visitor to visitContainer and clears the inherited flag on reset.
 */
#include "drawables/GsContainer.h"

#include "model/GsVisitor.h"

void GsContainer::accept(GsVisitor& visitor) { visitor.visitContainer(*this); }

void GsContainer::reset() { m_inheritedFlag = false; }
