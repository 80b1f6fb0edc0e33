#include "shading/GsMapper.h"

#include "scene/state/GsTraitsStack.h"
#include "view/GsView.h"

void GsMapper::draw(GsView& view) {
    GsAttributeBundle& bundle = view.traits().bundle();
    if (bundle.uncommon().mapper != this)
        bundle.uncommonAttributesForWrite().mapper = this;
}
