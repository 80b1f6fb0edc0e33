#pragma once

#include "common/GsBounds.h"
#include "common/GsColorValue.h"
#include "common/GsCopyOnWrite.h"
#include "common/GsStamped.h"
#include "older/KV_Matrix.h"
#include "scene/GsDrawable.h"
#include "styles/GsVisualStyle.h"

#include <array>

class GsNode;
class GsPlotStyleAttributes;

/// A transparency as entities and layers give it: the method in the top byte, the alpha (255 is opaque) in the lowest.
struct GsTransparencyValue {
    enum Method : uint8_t { kByLayer = 0, kByBlock = 1, kByAlpha = 2 };
    static constexpr uint32_t kOpaque = 0x020000FF;

    uint32_t word = 0;

    constexpr uint8_t method() const { return uint8_t(word >> 24); }
    constexpr uint8_t alpha() const { return uint8_t(word); }
    /// The alpha counts only where it is the method.
    friend constexpr bool operator==(const GsTransparencyValue& a, const GsTransparencyValue& b) {
        return a.method() == b.method() && (a.method() != kByAlpha || a.alpha() == b.alpha());
    }
};

struct GsLineWeightValue {
    enum Special : int32_t { kByLayer = -1, kByBlock = -2, kDefault = -3 };

    int32_t weight = 0;
    uint32_t companion = 0;

    /// A companion word above 1 makes the weight unlike any other.
    friend constexpr bool operator==(const GsLineWeightValue& a, const GsLineWeightValue& b) {
        return a.companion <= 1 && a.companion == b.companion && a.weight == b.weight;
    }
};

/// The attribute state of a draw walk, in five parts that copies share until one of them is written. It heads every
/// record of a view's traits stack and belongs to the thread that walks the view; the parts may be read anywhere. The
/// objects that the fields point to are not held. A stamp beside a value says from which change on the value holds.
class GsAttributeBundle {
public:
    /// Bits of CommonAttributes::layerState.
    enum LayerState : uint32_t { kShown = 0x1, kShown2 = 0x2, kHeld = 0x4, kHidden = 0x10 };

    /// What is inside of something that isn't dimmed isn't dimmed either.
    enum Dimming : uint32_t { kNotDimmed = 0x1, kInsideNotDimmed = 0x2, kDimmed = 0x4 };

    /// Who lays linetypes along lines. The render library lays their shapes flat, to be read from above: in other
    /// planes it leaves those with shapes to the host.
    enum Dashes : uint8_t { kCutByHost, kByLibrary, kByLibraryButShapes };

    struct CommonAttributes {
        GsStamped<GsColorValue> color;
        GsStamped<GsColorValue> byBlockColor;
        GsStamped<GsColorValue> byLayerColor;
        GsStamped<bool> colorByLayer; ///< the colour is that of the layer in force
        uint32_t colorMethod = 0;     ///< kind of the colour as last given
        GsStamped<GsTransparencyValue> transparency;
        GsStamped<GsTransparencyValue> byBlockTransparency;
        GsStamped<GsTransparencyValue> byLayerTransparency;
        GsStamped<GsLineWeightValue> lineWeight{{GsLineWeightValue::kDefault}};
        GsStamped<GsLineWeightValue> byBlockLineWeight{{GsLineWeightValue::kDefault}};
        GsStamped<GsLineWeightValue> byLayerLineWeight{{GsLineWeightValue::kDefault}};
        GsStamped<float> linetypeScale;
        GsStamped<uint32_t> shadowMode;
        /// The selection words of the primitive being drawn.
        GsStamped<uint32_t> selectionFlags;
        GsStamped<uint32_t> selectionMarker;
        GsStamped<uint32_t> selectionMarkerExtra;
        GsStamped<double> thickness;
        GsStamped<GsDrawable*> material;
        GsStamped<GsDrawable*> visualStyleNode;
        GsStamped<GsNode*> layer;
        GsStamped<Dashes> elaborateLinetype;
        GsStamped<uint32_t> layerState;
        GsStamped<double> layerFade{1.0};
        GsStamped<double> referenceFade{1.0};
        uint64_t layerId = 0;
        uint64_t layerPlotStyle = 0; ///< key of the layer's plot style
        GsStamped<const GsPlotStyleAttributes*> plotStyle;
        GsStamped<const GsPlotStyleAttributes*> byBlockPlotStyle;
        GsStamped<uint64_t> auxPlotStyle;
        uint32_t dimming = 0;      ///< bits of Dimming
        bool layerLocked = false;  ///< what is drawn lies on a layer that is excluded or not shown
        bool entityLocked = false; ///< the same of the entity that draws it, or of one around: its parts follow
        uint32_t regenType = 0;

        bool operator==(const CommonAttributes&) const = default;
    };

    struct LessCommonAttributes {
        GsStamped<bool> sectionable;
        KV_Matrix transform;
        uint64_t transformStamp = 0;
        uint32_t transformMode = 0; ///< how the last position push places things (1, 2, 4, 8, 16)
        uint32_t drawPass = 0;      ///< 0, 1 for the secondary part of an entity's results, 2 for facet edges
        bool passSwitch = false;

        bool operator==(const LessCommonAttributes& other) const;
    };

    struct UncommonAttributes {
        UncommonAttributes();

        GsStamped<GsVisualStyleProps> attributeStyle; ///< what attributes and traits set
        GsStamped<GsVisualStyleProps> appliedStyle;   ///< the style that content drawn by block takes
        GsStamped<GsVisualStyleProps> thirdStyle;     ///< the view's, for what names none
        GsStamped<GsVisualStyleProps> overrideStyle;  ///< the view's own style for a node
        bool useOverrideStyle = false;
        std::array<GsStamped<GsVisualStyleEx>, 4> extendedStyles;
        bool useOverrideExtendedStyle = false; ///< the last extended style instead of the first
        GsStamped<uint32_t> drawFlags;
        GsStamped<uint32_t> linePattern;
        GsStamped<uint32_t> fillType{1};
        GsStamped<uint32_t> rasterizerMode{1};
        GsStamped<double> viewportScale;
        GsStamped<uint32_t> lightSwitch; ///< the light group in force
        GsDrawable* mapper = nullptr;
        GsPtr<GsDrawable> viewportVisualStyle; ///< stands in for the styles that content names
        uint32_t indexWord = 0xFFFFFFFF;
        bool highlighted = false;
        bool lightSwitchByte = true; ///< whether lights are on
        bool spareByte = false;
        GsStamped<GsBounds> nodeBounds;
        uint64_t ownerWord = 0;

        /// The style in force.
        const GsStamped<GsVisualStyleProps>& style() const { return useOverrideStyle ? overrideStyle : attributeStyle; }
        GsStamped<GsVisualStyleProps>& style() { return useOverrideStyle ? overrideStyle : attributeStyle; }
        const GsStamped<GsVisualStyleEx>& extendedStyle() const {
            return extendedStyles[useOverrideExtendedStyle ? 3 : 0];
        }

        bool operator==(const UncommonAttributes& other) const;
    };

    /// What attributes given by block resolve to, besides the by-block fields of the common part.
    struct ByBlockAttributes {
        GsNode* byBlockNode = nullptr;
        GsStamped<GsDrawable*> byBlockMaterial;
        GsDrawable* mapper = nullptr;
        GsDrawable* byBlockVisualStyle = nullptr;

        bool operator==(const ByBlockAttributes&) const = default;
    };

    /// What attributes given by layer resolve to.
    struct ByLayerAttributes {
        GsStamped<GsDrawable*> byLayerMaterial;
        GsDrawable* byLayerVisualStyle = nullptr;
        GsColorValue byLayerColor;

        bool operator==(const ByLayerAttributes&) const = default;
    };

    /// The state at the bottom of a view's stack.
    static GsAttributeBundle forWalk();

    const CommonAttributes& common() const noexcept { return *m_common; }
    const LessCommonAttributes& lessCommon() const noexcept { return *m_others->lessCommon; }
    const UncommonAttributes& uncommon() const noexcept { return *m_others->uncommon; }
    const ByBlockAttributes& byBlock() const noexcept { return *m_others->byBlock; }
    const ByLayerAttributes& byLayer() const noexcept { return *m_others->byLayer; }

    /// A part for writing. Compare first: every call renews the stamp and may copy the part. The answer holds until
    /// the bundle is copied.
    CommonAttributes& editCommon() { return m_common.editAndStampLater(); }
    LessCommonAttributes& writableLessCommon() { return m_others.editUnstamped().lessCommon.editAndStampLater(); }
    UncommonAttributes& uncommonAttributesForWrite() { return m_others.editUnstamped().uncommon.editAndStampLater(); }
    ByBlockAttributes& writableByBlock() { return m_others.editUnstamped().byBlock.editAndStampLater(); }
    ByLayerAttributes& writableByLayer() { return m_others.editUnstamped().byLayer.editAndStampLater(); }

    /// Writes a field when the value differs; answers whether it did. An equal value may still be news for what is
    /// drawn with it: there the stamp follows.
    template <typename T>
    bool setCommon(GsStamped<T> CommonAttributes::*field, const std::type_identity_t<T>& value, uint64_t stamp) {
        const bool differs = !((common().*field).value == value);
        if (differs || (common().*field).stamp < stamp)
            editCommon().*field = {value, stamp};
        return differs;
    }
    template <typename T>
    bool setCommon(T CommonAttributes::*field, const std::type_identity_t<T>& value) {
        if (common().*field == value)
            return false;
        editCommon().*field = value;
        return true;
    }
    template <typename T>
    bool setLessCommon(T LessCommonAttributes::*field, const std::type_identity_t<T>& value) {
        if (lessCommon().*field == value)
            return false;
        writableLessCommon().*field = value;
        return true;
    }
    template <typename T>
    bool setUncommon(GsStamped<T> UncommonAttributes::*field, const std::type_identity_t<T>& value, uint64_t stamp) {
        if ((uncommon().*field).value == value)
            return false;
        uncommonAttributesForWrite().*field = {value, stamp};
        return true;
    }

    /// Changes on every write to the part.
    uint64_t commonStamp() const noexcept { return m_common.stamp(); }
    uint64_t uncommonStamp() const noexcept { return m_others->uncommon.stamp(); }
    uint64_t byBlockStamp() const noexcept { return m_others->byBlock.stamp(); }
    bool sharesCommon(const GsAttributeBundle& other) const noexcept { return m_common.sharesWith(other.m_common); }
    bool sharesAll(const GsAttributeBundle& other) const noexcept {
        return sharesCommon(other) && m_others.sharesWith(other.m_others);
    }
    /// Whether what is drawn now looks the same; what it hands down to others may differ.
    bool isDrawnLike(const GsAttributeBundle& other) const {
        return m_common == other.m_common && m_others->lessCommon == other.m_others->lessCommon &&
               m_others->uncommon == other.m_others->uncommon;
    }

    /// Takes over the other's state; a part's stamp is renewed only when its contents really differ.
    void assign(const GsAttributeBundle& other);
    /// Puts a saved model transform back; an equal handle changes nothing.
    void restoreSavedTransform(const KV_Matrix& transform, uint64_t stamp);

private:
    /// Rarely written: most copies share all of them at once.
    struct OtherParts {
        GsCopyOnWrite<LessCommonAttributes> lessCommon;
        GsCopyOnWrite<UncommonAttributes> uncommon;
        GsCopyOnWrite<ByBlockAttributes> byBlock;
        GsCopyOnWrite<ByLayerAttributes> byLayer;
    };

    GsCopyOnWrite<CommonAttributes> m_common;
    GsCopyOnWrite<OtherParts> m_others;
};

/// Puts a visual style into a slot, with its stamp if that is newer. True when the properties differ.
bool updateVisualStyleSlot(GsStamped<GsVisualStyleProps>& slot, const GsVisualStyleProps& style, uint64_t stamp);
