/*
 * Tells image fills from others by dynamic_cast, and reads isA's class anew from a slot looked up
 * once.
 */
#include "images/ZxGiImageFill.h"

namespace QOR {

ZxRxClass* ZxGiImageFill::isA() const {
    static const ZxRxClassSlot& slot = zxrxClassSlot(L"ZxGiImageFill");
    return slot.load(std::memory_order_acquire);
}

const ZxGiImageFill* hasImageFill(const ZxGiFill* fill) { return dynamic_cast<const ZxGiImageFill*>(fill); }

} // namespace QOR
