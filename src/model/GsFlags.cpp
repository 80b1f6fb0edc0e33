/*
 * Drawing writes the held value into the layer state, marked with the current node's stamp.
 */
#include "model/GsFlags.h"

#include "capture/GsTraitsStack.h"
#include "view/GsView.h"

void GsFlags::draw(GsView& view) {
    GsTraitsStack& traits = view.traits();
    traits.bundle().setCommon(&GsAttributeBundle::CommonAttributes::layerState, m_value, traits.nodeStamp());
}
