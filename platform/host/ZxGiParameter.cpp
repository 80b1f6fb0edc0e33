/*
 * Gives a handle its own implementation before it writes to a shared one.
 */
#include "host/ZxGiParameter.h"

ZxGiParameterImpBase* ZxGiParameter::impForWrite() {
    if (m_imp && m_imp.use_count() > 1)
        if (auto own = m_imp->clone()) {
            // The values are taken over before the assignment below gives up this handle's share
            // in the old implementation.
            own->copyFrom(m_imp.get());
            m_imp = std::move(own);
        }
    return m_imp.get();
}
