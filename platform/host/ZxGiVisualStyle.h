/// A visual style: 63 numbered properties, each with an operation and a typed value.
///
///     ZxGiVisualStyle style(ZxGiVisualStyle::kRendered);
///     style.setTrait(ZxGiVisualStyle::kEdges, ZxGiVisualStyle::kFacetEdges);
///     style.setTrait(ZxGiVisualStyle::kEdgeModifiers, ZxGiVisualStyle::kOwnEdgeColor);
///     style.setTrait(ZxGiVisualStyle::kEdgeColor, ZxCmColor(0, 0, 255));
///     view->setVisualStyle(style);
#pragma once
#include "host/ZxGiVariant.h"
#include <array>

class ZxGiVisualStyle : public ZxRxObject {
    ZXRX_CLASS(ZxGiVisualStyle)
    static constexpr int kPropertyCount = 63;

    /// Numbers without a name are kept and change nothing.
    enum Property {
        // Faces
        kFaces = 0,         ///< FaceLook
        kFaceLighting = 1,  ///< FaceLight of lit faces, where kUnlit counts as kSmooth
        kFaceColors = 2,    ///< FaceColoring
        kFaceModifiers = 3, ///< FaceModifier bits
        kFaceOpacity = 4,   ///< 0 to 1, with kOwnFaceOpacity
        kHighlight = 5,     ///< percent: how wide the lights' reflections spread, with kOwnHighlight
        kFaceColor = 6,     ///< for kOneColor and kTinted
        // Edges
        kEdges = 7,                ///< EdgeLook
        kEdgeDisplay = 8,          ///< EdgeKind bits: what is drawn besides
        kIntersectionColor = 9,    ///< where faces of different solids meet; white at first
        kHiddenEdgeColor = 10,     ///< of edges behind faces; white at first
        kHiddenEdgePattern = 11,   ///< LinePattern
        kIntersectionPattern = 12, ///< LinePattern
        kCreaseAngle = 13,         ///< degrees: faces that meet more flatly have no edge between them
        kEdgeModifiers = 14,       ///< EdgeModifier bits
        kEdgeColor = 15,           ///< with kOwnEdgeColor
        kEdgeOpacity = 16,         ///< 0 to 1, with kOwnEdgeOpacity
        kEdgeOverhang = 18,        ///< pixels that edges go on past their ends, with kOverhangs
        kEdgeJitter = 19,          ///< 1 to 3: how many strokes an edge has, with kJitters
        kSilhouetteColor = 20,     ///< black at first
        /// Pixels, half of which are drawn; round bodies hide the inner part of these. Silhouettes and gaps grow with
        /// windows wider than 1000 pixels, and shrink with those below 250.
        kSilhouetteWidth = 21,
        kHaloGap = 22, ///< pixels left free beside what lies in front, with kLeavesGaps
        // The whole
        kDisplay = 25,       ///< DisplayPart bits
        kColorStrength = 26, ///< 1 full colours, towards 0 they fade into the background
        kSeeThrough = 29,    ///< bool: a view without a background of its own may let what is below it show
        // Effects on the finished picture: each is switched on by a bool and needs all values named after it
        kPosterizes = 31,      ///< bool: few steps between light and dark
        kSketchIsPlain = 32,   ///< bool: sketches without their textures
        kBlurs = 33,           ///< bool
        kBlurRadius = 37,      ///< twentieths of a pixel
        kSketches = 34,        ///< bool: strokes in place of shades
        kSketchRotation = 38,  ///< radians
        kSketchScale = 39,     ///< of the strokes
        kSketchPattern = 40,   ///< SketchPattern
        kSketchColor = 41,     ///< of the strokes
        kBlooms = 35,          ///< bool: bright places shine on what is around them
        kBloomThreshold = 42,  ///< percent of full brightness
        kBloomRadius = 43,     ///< pixels
        kBloomStrength = 50,   ///< 50 is plain
        kTints = 49,           ///< bool
        kTintColor = 44,       ///< the whole picture in shades of it
        kChangesContrast = 45, ///< bool
        kContrast = 46,        ///< 0 to 100, 50 is plain
        kBrightness = 47,      ///< 0 to 100, 50 is plain
        kContrastPower = 48,   ///< tenths, 10 is plain
        // Of single objects
        kOverrideColor = 51,        ///< in place of all colours, when set
        kOverrideTransparency = 52, ///< 0 to 1, when set; on top of what things have themselves
        // Edges again
        kEdgeWiggle = 53,    ///< 1 to 3, with kWiggles
        kStrokeTexture = 54, ///< image file, with kTexturedStrokes
        // Stripes of kStripedFaces
        kStripeKind = 58,
        kStripeDensity = 59,
        kStripeDirection = 60, ///< radians
        kStripeColor = 61,
        kOtherStripeColor = 62
    };

    /// Clip planes leave bodies open, whatever these are: the host draws what is cut.
    enum FaceLook {
        kNoFaces = 0, ///< with kNoEdges and no silhouettes nothing would show: bodies are then plain areas, as in kFlat
        kUnlitFaces = 1,
        kMaterialFaces = 2, ///< lit as their materials ask
        kLitFaces = 3,
        kStripedFaces = 4 ///< stripes that show how smoothly surfaces go on
    };
    enum FaceLight { kUnlit = 0, kFaceted = 1, kSmooth = 2, kPerPixel = 3 };
    /// Masks, which hide what lies below them, are faces with kUnlitFaces and kBackgroundColor. Polygons, meshes and
    /// shells can be one; circles, hatches and wide polylines keep their colours.
    enum FaceColoring {
        kOwnColors = 1,
        kBackgroundColor = 2, ///< kUnlitFaces then only hide what is behind them; others are still shaded
        kOneColor = 3,
        kTinted = 4,
        kPale = 5
    };
    enum FaceModifier { kOwnFaceOpacity = 0x1, kOwnHighlight = 0x2 };
    /// With kFacetEdges round bodies get dark as long as kCreaseAngle is 0, as it is at first. Wires alone are
    /// kNoFaces with kIsolines: with kFacetEdges faces hide what is behind them even so.
    enum EdgeLook { kNoEdges = 0, kIsolines = 1, kFacetEdges = 2 };
    enum EdgeKind {
        kSilhouettes = 0x2, ///< outlines, also where surfaces bend away and have no edge
        kHiddenEdges = 0x4,
        kIntersections = 0x8 ///< not with kNoEdges
    };
    enum EdgeModifier {
        kOverhangs = 0x1,
        kJitters = 0x2,
        kOwnEdgeColor = 0x8,   ///< else edges have their object's
        kLeavesGaps = 0x10,    ///< in place of silhouettes
        kJittersHidden = 0x40, ///< hidden edges, too
        kOwnEdgeOpacity = 0x80,
        kWiggles = 0x100,
        kTexturedStrokes = 0x200
    };
    /// Others are solid.
    enum LinePattern {
        kSolid = 1,
        kDashed = 2,
        kDotted = 3,
        kShortDashes = 4,
        kMediumDashes = 5,
        kLongDashes = 6,
        kSparseShortDashes = 7,
        kSparseMediumDashes = 8,
        kSparseLongDashes = 9,
        kMediumLongDashes = 10,
        kSparseDots = 11
    };
    enum DisplayPart { kBackgrounds = 0x1, kMaterials = 0x4, kTextures = 0x8 /**< and materials */ };
    enum SketchPattern { kGraphite = 0, kHatches = 1, kHalftone = 2, kWoodcut = 3 };

    /// What a property does to the style below, that of the view or of an outer object.
    enum Operation { kNotSet = 0, kSet = 1, kBitsOff = 2, kBitsOn = 3, kSkip = -1 };

    /// What a style starts with: flat, without edges and lights, or with smoothly lit faces, materials and textures.
    enum Type { kFlat = 2, kRendered = 8 };
    explicit ZxGiVisualStyle(int type = kFlat);

    static ZxGiVariant::Type propertyType(int property);
    int operation(int property) const;
    ZxGiVariant trait(int property) const;
    /// kBitsOff and kBitsOn change the given bits of kFaceModifiers, kEdgeDisplay and kEdgeModifiers; all else replaces
    /// the value.
    void setTrait(int property, int32_t value, int operation = kSet);
    void setTrait(int property, double value, int operation = kSet);
    void setTrait(int property, bool value, int operation = kSet);
    void setTrait(int property, const ZxCmColor& value, int operation = kSet);
    void setTrait(int property, const std::wstring& value, int operation = kSet);
    void setTrait(int property, const wchar_t* value, int operation = kSet) {
        setTrait(property, std::wstring(value), operation);
    }
    void setOperation(int property, int operation);
    /// Value and operation of another style.
    void copyTrait(int property, const ZxGiVisualStyle& other);
    bool testBits(int property, int bits) const;

    std::unique_ptr<ZxRxObject> clone() const override { return std::make_unique<ZxGiVisualStyle>(*this); }

private:
    struct Trait {
        int operation = kSet;
        double number = 0;
        ZxCmColor color;
    };
    void store(int property, const ZxGiVariant& value, int operation);

    std::array<Trait, kPropertyCount> m_traits;
    std::wstring m_text; // the one text property
};
