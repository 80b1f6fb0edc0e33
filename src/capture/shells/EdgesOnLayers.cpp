/*
 * Rewrites the edge colours of a shell or mesh so that an edge that is by layer and names its own
 * layer gets that layer's actual colour. It copies the edge data, builds one true colour per edge,
 * and points the source to the copy. To learn a layer's colour it switches the entity's traits to
 * that layer for a moment with recording off, then puts the traits back. The object owns the new
 * colours, so it must outlive each use of the source.
 */
#include "capture/shells/EdgesOnLayers.h"

#include "capture/QorSubEntityTraits.h"
#include "capture/shells/ColorSourceResolver.h"
#include "capture/shells/forEachEdge.h"
#include "common/Scoped.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

template <typename Source>
EdgesOnLayers::EdgesOnLayers(Source& faces, QorSubEntityTraitsBase& traits) {
    if (!isNeeded(faces))
        return;
    m_data = *faces.edgeData;
    const ZxDbObjectId* layerIds = m_data.layerIds();
    // Their layers are looked at without being recorded; then all is as it was.
    const QorSubEntityTraitsBase::OwnValues former = traits.ownValues();
    const TraitsRecordScope state(traits.view().traits());
    const Scoped recording(traits.recording, false);
    ColorSourceResolver resolver(&traits.view(), m_data.colors(), m_data.trueColors());
    ZxDbObjectId current;
    forEachEdge(faces, [&](int32_t, int32_t, int32_t edge) {
        // One colour is appended per visited edge, so the visits must come in edge order for
        // m_colors[edge] to fit.
        ZxCmEntityColor& color = m_colors.emplace_back(0xC0000000);
        if (resolver.isByLayer(size_t(edge)) && !layerIds[edge].isNull()) {
            // Neighbouring edges on one layer share a single switch. `current` starts null and
            // null layers are filtered out above, so the first such edge always switches.
            if (layerIds[edge] != current) {
                traits.setLayer(current = layerIds[edge]);
                resolver.refreshByLayer();
            }
            const KV_RGB32 own = resolver.resolveSourceColor(size_t(edge));
            // Packs the colour below the method byte: red 255, green 128, blue 0 give 0xC2FF8000.
            color = ZxCmEntityColor(0xC2000000u | uint32_t(own.red) << 16 | uint32_t(own.green) << 8 | own.blue);
        } else if (const int16_t* indices = m_data.colors()) {
            const auto index = uint16_t(indices[edge]);
            // Indices become entity colours too, as the result is one true-colour array: 7 turns
            // into 0xC3000007.
            color = ZxCmEntityColor(index == 0 ? 0xC1000000u : index == 256 ? 0xC0000000u : 0xC3000000u | index);
        } else {
            color = m_data.trueColors()[edge];
        }
    });
    // Has to happen while recording is still false; the scopes end only after this.
    traits.setOwnValues(former);
    // Indices would win over true colours in ColorSourceResolver, so they must go for the new
    // colours to count.
    m_data.setColors(nullptr);
    m_data.setTrueColors(m_colors.data());
    faces.edgeData = &m_data;
}

// The constructor's body is only in this file, so a further source type needs its own line here.
template EdgesOnLayers::EdgesOnLayers(KvShellSource&, QorSubEntityTraitsBase&);
template EdgesOnLayers::EdgesOnLayers(KvMeshSource&, QorSubEntityTraitsBase&);
