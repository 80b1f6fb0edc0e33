// Colours that parts of a primitive have of their own, as the view shows them.

#include "drawables/primitives/GsLinestripFacetEdges.h"
#include "drawables/primitives/GsRenderBuffer.h"
#include "drawables/primitives/GsTristrip.h"
#include "render/meshes/SimpleMesh.h"
#include "rendernodes/GsAttributeContext.h"

#include <algorithm>
#include <array>
#include <span>
#include <utility>

namespace {

/// Fades own colours towards the background, by a factor between 0 and 1 (all background, none); they become opaque.
/// Does nothing at the ends of the range.
void fadeColors(std::span<KV_RGB32> colors, float factor, const std::array<float, 3>& background) {
    if (factor <= 0 || factor >= 1)
        return;
    // The float result is cut off, not rounded: own 200 at factor 0.5 over a background of 1.0
    // gives (0.784 * 0.5 + 0.5) * 255 = 227.5, stored as 227.
    const auto fade = [&](uint8_t own, float other) {
        return uint8_t((float(own) / 255 * factor + (1 - factor) * other) * 255);
    };
    // The background comes in the order red, green, blue, while the colour is built blue first,
    // hence the indices 2, 1, 0.
    for (KV_RGB32& color : colors)
        color = {fade(color.blue, background[2]), fade(color.green, background[1]), fade(color.red, background[0]),
                 255};
}

} // namespace

// Works in two independent steps: the looks of edges first, then vertex and face colours in the
// point set. Each step releases the meshes only when a colour really changed, so resolving again
// with the same result costs no rebuild.
void GsTristrip::resolveColors(GsAttributeContext& context) {
    bool edgesChange = false;
    if (!m_edgeLooks.empty()) {
        for (EdgeLook& look : m_edgeLooks) {
            // 0 means that the edge shows no colour of its own. The alpha bits keep a resolved
            // black, 0xFF000000, distinct from it.
            const uint32_t color = context.showsOwnEdgeColor(look.color) ? context.resolve(look.color) | 0xFF000000 : 0;
            edgesChange |= std::exchange(look.resolved, color) != color;
        }
    }
    if (edgesChange)
        m_meshes.releaseAll();
    // What the style does to them is a matter of their meshes.
    if (!m_points || !m_colors || (m_points->vertex_colors().empty() && m_points->segment_colors().empty()))
        return;
    const auto resolve = [&](OwnColors& own, std::span<const KV_RGB32> present) {
        // The set is overwritten with resolved colours below, so its first colours are kept here.
        // Later calls start from them again and not from an earlier result.
        if (own.recorded.empty())
            own.recorded.assign(present.begin(), present.end());
        std::vector<KV_RGB32> colors = own.recorded;
        // Specs count only when there is one for each colour; otherwise the recorded colours stand
        // as they are.
        if (own.specs.size() == colors.size())
            for (size_t i = 0; i < colors.size(); ++i)
                if (own.specs[i].follows()) {
                    const uint8_t alpha = colors[i].alpha; // tells invisible faces
                    colors[i] = KV_RGB32::from_word(context.resolve(own.specs[i]));
                    colors[i].alpha = alpha;
                }
        return colors;
    };
    const std::vector<KV_RGB32> vertices = resolve(m_colors->vertices, m_points->vertex_colors());
    const std::vector<KV_RGB32> faces = resolve(m_colors->faces, m_points->segment_colors());
    if (std::ranges::equal(vertices, m_points->vertex_colors()) &&
        std::ranges::equal(faces, m_points->segment_colors()))
        return;
    // Only the values are replaced: the recorded colours must be as many as those in the set.
    KV_Segment_Set_Data& set = m_points.writable();
    std::ranges::copy(vertices, set.vertex_colors().begin());
    std::ranges::copy(faces, set.segment_colors().begin());
    m_meshes.releaseAll();
}

void GsRenderBuffer::resolveColors(GsAttributeContext& context) {
    bool change = false;
    // Both arrays share the index. Entries that don't follow anything keep the vertex colour they
    // have.
    for (size_t i = 0; i < m_colorKinds.size(); ++i)
        if (m_colorKinds[i].follows()) {
            const uint32_t color = context.resolve(m_colorKinds[i]);
            change |= std::exchange(m_vertexColors[i], color) != color;
        }
    if (change)
        m_meshes.releaseAll();
}

void GsLinestripFacetEdges::applyColors(GsAttributeContext& context) {
    if (m_colors.empty())
        return;
    std::vector<KV_RGB32> colors;
    colors.reserve(m_colors.size());
    for (const GsColorValue& color : m_colors)
        colors.push_back(KV_RGB32::from_word(context.resolve(color)));
    if (const float fade = context.faceOpacity(); fade < 1)
        fadeColors(colors, fade, context.backgroundColor());
    // The comparison comes after fading, so a new opacity or background counts as a change too.
    if (std::ranges::equal(colors, m_points->segment_colors()))
        return;
    for (KV_Segment_Set* set : {&m_points, &m_filter.allEdges()})
        if (*set)
            set->writable().set_segment_colors(int(colors.size()), colors.data());
    renderGeometryCache().releaseAll();
    m_edges = nullptr;
}
