#pragma once

#include "common/GsColorValue.h"
#include "older/KV_Values.h"

#include <cstddef>
#include <cstdint>
#include <vector>

class GsViewState;
class ZxCmEntityColor;

/// The colours of a shell's or a mesh's parts as the host gives them, resolved one by one. Borrows the host's arrays
/// and the view's attributes. Main thread.
class ColorSourceResolver {
public:
    /// Either array may be null; the indices hold when both are given. Without a view only the kinds of the colours can
    /// be told.
    ColorSourceResolver(GsViewState* view, const int16_t* indices, const ZxCmEntityColor* colors);

    bool hasColors() const { return m_indices || m_colors; }
    KV_RGB32 resolveSourceColor(size_t entry) const;
    GsColorValue colorKind(size_t entry) const;
    bool isByLayer(size_t entry) const;
    /// Lets go of colours that always stay what they are.
    static void keepFollowing(std::vector<GsColorValue>& colors);
    /// After the current layer has changed.
    void refreshByLayer();

private:
    KV_RGB32 indexColor(uint32_t index) const;

    GsViewState* m_view;
    const int16_t* m_indices;
    const ZxCmEntityColor* m_colors;
    KV_RGB32 m_byBlock, m_byLayer, m_default;
};
