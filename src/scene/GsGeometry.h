#pragma once

#include "scene/GsInstanceProducer.h"

class KV_Matrix;

/// Base of every primitive: what the host said about it when it was recorded, and what selection, highlighting and
/// moving in place ask of it. Filled before anybody else holds it. Main thread.
class GsGeometry : public GsInstanceProducer {
public:
    enum PrimitiveFlag : uint32_t {
        kSelectionOnly = 0x1,
        kCompressible = 0x2,
        kNeverMerged = 0x8,
        kSegmentsSplit = 0x10,
        kContinuousLinetype = 0x40,
        kSharedBaseMarker = 0x80,
        kEndToEnd = 0x100,
        kOutline = 0x200,  ///< of faces or a picture: whole, whatever the entity's linetype
        kUndashed = 0x400, ///< in one piece for it has no dashes; with some there are several
    };

    void draw(GsViewState& view) override;
    void addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const override;
    void addBounds(GsBounds& bounds) const override {
        bounds.isEmpty() ? computeBounds(bounds) : bounds.add(this->bounds());
    }
    GsBounds bounds() const override {
        GsBounds box;
        computeBounds(box);
        return box;
    }
    uint32_t drawableType() const noexcept override { return GsDrawableType::Geometry; }
    std::string className() const override { return "GsGeometry"; }
    void accept(GsVisitor& visitor) override;
    /// Back to a primitive without instances and marks; its shape stays.
    void reset() override;

    /// The marker of a part.
    virtual int64_t gsMarker(int32_t index) const { return selectionMarker; }
    virtual bool hasSingleMarker() const { return true; }
    /// Appends the parts that carry one of the markers. False stands for the whole primitive.
    virtual bool segmentsForMarkers(const GsMarkerList& markers, std::vector<int32_t>& indices) const { return false; }
    /// Just the parts that carry one of the markers: this primitive, a new one, or null.
    virtual GsPtr<GsDrawable> cloneForSubHighlight(const GsMarkerList& markers);
    virtual bool canTransformBy(const KV_Matrix& matrix) const { return false; }
    virtual void computeBounds(GsBounds& bounds) const { bounds.clear(); }
    /// Moves the shape in place; every view builds its render node anew.
    virtual void transformBy(const KV_Matrix& matrix) { resetInstances(); }

    uint32_t primitiveFlags = 0;
    uint32_t drawFlags = 0;
    int64_t selectionMarker = 0;
    uint32_t selectionFlags = 0;
    uint32_t selectionWordB = 0;
    uint32_t selectionWordC = 0;

protected:
    explicit GsGeometry(uint32_t drawFlags = 0) : drawFlags(drawFlags) {}
    /// Draws a primitive whose render node is brought up to date where it stands.
    void drawInPlace(GsViewState& view);
    /// The same for one made of lines, unless its linetype wants dashes one by one.
    void drawLine(GsViewState& view);
};

/// Puts a primitive's selection words into the attribute state while its render node is built, and the former ones
/// back.
class GsSelectionWordGuard {
public:
    GsSelectionWordGuard(GsViewState& view, const GsGeometry& geometry);
    ~GsSelectionWordGuard();
    GsSelectionWordGuard(const GsSelectionWordGuard&) = delete;

private:
    GsViewState& m_view;
    uint32_t m_saved[3];
};

/// What the builds of lines and curves share: the selection words, and the mark of an instance that shows secondary
/// content under a style without isolines.
class GsLineBuildGuard : GsSelectionWordGuard {
public:
    GsLineBuildGuard(GsViewState& view, const GsGeometry& geometry, GsInstance& instance);
};

/// The host's engine has to cut the dashes of the entity that is being drawn, for this place alone or for all. False
/// when it has been asked for this place before, or can't be.
bool drawOnceMore(GsViewState& view, bool isForPlace);
/// Whether the linetype in force is one that only the host can lay along the lines that are being drawn, which it
/// hasn't done yet.
bool wantsDashesOfHost(GsViewState& view);
/// Whether the line isn't drawn because its linetype wants dashes one by one: the scene node then has to be regenerated
/// with them. The bands of wide polylines want that for all dashes.
bool skipForElaborateLinetype(GsViewState& view, bool isBand = false);

/// The parts among those with markers of their own that carry one of the wanted markers. Without markers of their own
/// the selection marker decides for all.
bool segmentsForMarkerArray(const int64_t* markers, int32_t count, int64_t selectionMarker, const GsMarkerList& wanted,
                            std::vector<int32_t>& indices);
