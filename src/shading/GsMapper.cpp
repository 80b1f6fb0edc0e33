#include "shading/GsMapper.h"

#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

void GsMapper::draw(GsViewState& view) {
    GsAttributeBundle& bundle = view.traits().bundle();
    if (bundle.uncommon().mapper != this)
        bundle.uncommonAttributesForWrite().mapper = this;
}
