/*
 * Compares, sets up and copies the attribute state of a walk, and renews stamps only where
 * something calls for it. The comparisons look into the styles and pass over the transform's
 * stamp; assign takes over part by part, and the functions that put back a transform or fill a
 * style slot check for an equal value first.
 */
#include "scene/state/GsAttributeBundle.h"

#include <algorithm>

namespace {

/// Styles are equal by their properties, wherever these are kept.
bool sameStyle(const GsStamped<GsVisualStyleProps>& a, const GsStamped<GsVisualStyleProps>& b) {
    // The stamps are left out: the same properties set at different changes still count as equal.
    return a.value.isEqual(b.value);
}
bool sameExtension(const GsStamped<GsVisualStyleEx>& a, const GsStamped<GsVisualStyleEx>& b) {
    return a.value.isEqual(b.value);
}

} // namespace

bool GsAttributeBundle::LessCommonAttributes::operator==(const LessCommonAttributes& other) const {
    // transformStamp doesn't take part, so an equal matrix that was set at another change makes no
    // difference.
    return sectionable == other.sectionable && transform == other.transform && transformMode == other.transformMode &&
           drawPass == other.drawPass && passSwitch == other.passSwitch;
}

GsAttributeBundle::UncommonAttributes::UncommonAttributes() = default;

// All four extended styles are compared, not just the one in force, because
// useOverrideExtendedStyle can switch between the first and the last.
bool GsAttributeBundle::UncommonAttributes::operator==(const UncommonAttributes& other) const {
    return sameStyle(attributeStyle, other.attributeStyle) && sameStyle(appliedStyle, other.appliedStyle) &&
           sameStyle(thirdStyle, other.thirdStyle) && sameStyle(overrideStyle, other.overrideStyle) &&
           useOverrideStyle == other.useOverrideStyle &&
           std::equal(extendedStyles.begin(), extendedStyles.end(), other.extendedStyles.begin(), sameExtension) &&
           useOverrideExtendedStyle == other.useOverrideExtendedStyle && drawFlags == other.drawFlags &&
           linePattern == other.linePattern && fillType == other.fillType && rasterizerMode == other.rasterizerMode &&
           viewportScale == other.viewportScale && lightSwitch == other.lightSwitch && mapper == other.mapper &&
           indexWord == other.indexWord && highlighted == other.highlighted &&
           lightSwitchByte == other.lightSwitchByte && spareByte == other.spareByte && nodeBounds == other.nodeBounds &&
           ownerWord == other.ownerWord && viewportVisualStyle == other.viewportVisualStyle;
}

GsAttributeBundle GsAttributeBundle::forWalk() {
    GsAttributeBundle bundle;
    CommonAttributes& common = bundle.editCommon();
    // Only the values are set here; the fields' own stamps stay as constructed.
    common.lineWeight.value.weight = 0;
    common.linetypeScale.value = 1.0f;
    common.elaborateLinetype.value = kByLibrary;
    common.layerState.value = kShown | kShown2;
    common.regenType = 2;
    bundle.writableLessCommon().transformMode = 1;
    return bundle;
}

void GsAttributeBundle::assign(const GsAttributeBundle& other) {
    m_common.assignValue(other.m_common);
    // When the rarely written parts are shared as one block, all four are already the same and
    // nothing is left to do.
    if (m_others.sharesWith(other.m_others))
        return;
    // The outer block is opened without a new stamp, since the stamps that callers read belong to
    // the parts inside it.
    OtherParts& parts = m_others.editUnstamped();
    parts.lessCommon.assignValue(other.m_others->lessCommon);
    parts.uncommon.assignValue(other.m_others->uncommon);
    parts.byBlock.assignValue(other.m_others->byBlock);
    parts.byLayer.assignValue(other.m_others->byLayer);
}

void GsAttributeBundle::restoreSavedTransform(const KV_Matrix& transform, uint64_t stamp) {
    if (lessCommon().transform == transform)
        return;
    // Matrix and stamp are written together, so the stamp keeps telling from which change on this
    // matrix holds.
    LessCommonAttributes& part = writableLessCommon();
    part.transform = transform;
    part.transformStamp = stamp;
}

// With a slot stamped 5, an equal style stamped 8 raises the stamp to 8, and one stamped 3 leaves
// it at 5; both answer false. A different style stamped 3 replaces the properties, sets the stamp
// to 3 and answers true.
bool updateVisualStyleSlot(GsStamped<GsVisualStyleProps>& slot, const GsVisualStyleProps& style, uint64_t stamp) {
    if (slot.value.isEqual(style)) {
        slot.stamp = std::max(slot.stamp, stamp); // it was another one before its change
        return false;
    }
    slot.value.assign(style);
    slot.stamp = stamp;
    return true;
}
