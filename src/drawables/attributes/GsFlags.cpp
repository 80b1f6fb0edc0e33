/*
 * Writes the flag word into the common layerState, stamped with the current node's stamp.
 */
#include "drawables/attributes/GsFlags.h"

#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

void GsFlags::draw(GsViewState& view) {
    GsTraitsStack& traits = view.traits();
    traits.bundle().setCommon(&GsAttributeBundle::CommonAttributes::layerState, m_value, traits.nodeStamp());
}
