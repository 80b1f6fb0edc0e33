// Symbols of host entities, which draw their parts themselves.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "common/GsDoor.h"
#include "drawables/containers/GsStdContainer.h"
#include "drawables/primitives/GsSymbol.h"
#include "host/ZxGiSymbol.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

bool GsGeometryCollector::symbol(ZxGiSymbol& symbol) {
    if (!beginPrimitive())
        return false;
    // Only a symbol that has drawn all of itself is kept.
    const GsPtr<GsStdContainer> content = GsStdContainer::acquire();
    bool isWhole;
    {
        // What it sets is for its own parts.
        const TraitsRecordScope scope(view().traits());
        const QorSubEntityTraitsBase::OwnValues values = traits().ownValues();
        GsContainer* const former = setTraitsDrawable(content.get(), false);
        traits().setOwnValues(values); // its parts begin with what holds for the symbol
        isWhole = GsDoor::callHost([&] { return symbol.draw(draw()); }, false);
        restoreTraitsDrawable(former);
        traits().setOwnValues(values);
    }
    if (isWhole && !content->isEmpty())
        add(new GsSymbol(content, traits().drawFlags()));
    return false;
}
