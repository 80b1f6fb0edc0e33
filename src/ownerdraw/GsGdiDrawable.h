#pragma once

#include "common/GsBounds.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGeVector3d.h"
#include "host/ZxGiGdiDrawable.h"
#include "older/KV_Shared_Image.h"
#include "scene/GsGeometry.h"

#include <list>

/// Host content that paints itself into a device context, on a plane. It is painted as finely as the view shows it, and
/// only as far as it is seen; the pictures last made are kept. Main thread.
class GsGdiDrawable final : public GsGeometry {
public:
    /// The position is that of the lower left corner; u and v are the lower and the left edge.
    GsGdiDrawable(ZxGiGdiDrawable& content, const ZxGePoint3d& position, const ZxGeVector3d& u, const ZxGeVector3d& v,
                  uint32_t drawFlags);
    ~GsGdiDrawable() override;

    void draw(GsViewState& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::GdiDrawable; }
    std::string className() const override { return "GsGdiDrawable"; }
    void accept(GsVisitor& visitor) override;
    /// Body: rendernodes/GsOwnerDrawNodes.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    void computeBounds(GsBounds& bounds) const override;

    struct Size {
        int32_t width = 0, height = 0;
        bool operator==(const Size&) const = default;
    };
    /// Of the content, in its own pixels from the upper left corner.
    struct Part {
        int32_t left = 0, top = 0, right = 0, bottom = 0;
        int32_t width() const { return right - left; }
        int32_t height() const { return bottom - top; }
        bool operator==(const Part&) const = default;
    };
    struct Entry {
        KV_Shared_Image image;
        Part part;
        ZxGePoint3d origin; ///< place of the part
        ZxGeVector3d u, v;
    };
    /// The picture for the view; null when there is nothing to see.
    const Entry* rasterize(GsViewState& view);
    /// Whether the content's edges run to the right and upwards in the view.
    bool isUpright(GsViewState& view) const;

private:
    struct Wanted {
        Size whole; ///< of the content, as the host says now
        Part part;
        Size size;
        bool exactly = false;
    };
    bool choose(GsViewState& view, Wanted& wanted) const;
    KV_Shared_Image paint(const Size& whole, const Part& part, const Size& size) const;
    const Entry* keep(Entry entry);

    ZxGiGdiDrawable& m_content; ///< one reference is held
    const ZxGePoint3d m_position;
    const ZxGeVector3d m_u, m_v;
    std::list<Entry> m_entries;     ///< newest first
    const Entry* m_whole = nullptr; ///< the one that shows all; stays
};
