/*
 * Turns a filled standard container into its finished form by moving the children over and copying
 * what was recorded about them.
 */
#include "drawables/containers/GsOptimizedGeomContainer.h"

#include "scene/GsVisitor.h"

GsOptimizedGeomContainer::GsOptimizedGeomContainer(GsStdContainer& source) {
    // The recorded box is read, not bounds(), which would walk through all children if there are
    // nodes.
    m_bounds = source.recordedBounds();
    m_flags = source.flags();
    m_hasNodes = source.hasNodes();
    setInheritedFlag(source.inheritedFlag());
    m_children = source.takeChildren();
}

void GsOptimizedGeomContainer::accept(GsVisitor& visitor) { visitor.visitOptimizedGeomContainer(*this); }
