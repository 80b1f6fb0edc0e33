#include "drawables/attributes/GsFlags.h"

#include "scene/state/GsTraitsStack.h"
#include "view/GsView.h"

void GsFlags::draw(GsView& view) {
    GsTraitsStack& traits = view.traits();
    traits.bundle().setCommon(&GsAttributeBundle::CommonAttributes::layerState, m_value, traits.nodeStamp());
}
