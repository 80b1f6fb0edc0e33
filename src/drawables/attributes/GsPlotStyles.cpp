/*
 * Turns plot style records into attributes ready for drawing. resolvePlotStyle takes a key from
 * the traits, returns the style already resolved for it or finds the record, works out colour and
 * line settings, and stores the result in the table. Later calls with that key don't read the
 * record again. Line settings of whatever implementation are converted to GsLineAttributes, which
 * packs them into one word.
 */
#include "drawables/attributes/GsPlotStyles.h"

#include "drawables/attributes/GsAttributes.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbDictionary.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxGiLineAttrUtils.h"
#include "older/KV_Plot_Style_Record.h"
#include "scene/GsRenderPass.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <cmath>

namespace {
/// The weight of a step in a plot style's own table, which has three steps more than the host's.
int plotLineWeight(uint32_t index) {
    switch (index) {
    case 4:
        return 9;
    case 13:
        return 50;
    case 17:
        return 70;
    case 25:
        return 158;
    case 26:
        return 200;
    case 27:
        return 211;
    }
    // Step 0 and steps past the end of the table have no weight.
    if (index == 0 || index > 27)
        return 0;
    // Takes off one for each extra step passed. Step 14 lies past 4 and 13 and reads the host's
    // 12; step 18 lies past all three and reads 15.
    return zxgiIndexToLineWeight(int(index) - (index > 17) - (index > 13) - (index > 4));
}
} // namespace

GsLineAttributes::GsLineAttributes(const ZxGiLineAttributes& other) : m_word(0) {
    // Some steps share a weight, which wouldn't lead back to the same one.
    if (const auto* own = dynamic_cast<const GsLineAttributes*>(&other)) {
        m_word = own->m_word;
        return;
    }
    // Another implementation is read through the interface and packed anew, its weight going
    // through the search in setLineWeight.
    setLineWeight(other.lineWeight());
    setStyle1(other.style1());
    setStyle2(other.style2());
    setLinetype(other.linetype());
    setFillCode(other.fillCode());
    setSwitch24(other.switch24());
    setSwitch5(other.switch5());
    setSwitch26(other.switch26());
}

int GsLineAttributes::lineWeight() const { return plotLineWeight(get(0, 5)); }

void GsLineAttributes::setLineWeight(int weight) {
    // The steps up to the host's own one aren't wider.
    uint32_t index = uint32_t(zxgiLineWeightToIndex(weight));
    const int nearest = zxgiIndexToLineWeight(int(index));
    // The host's index is a starting point, as this table runs up to three steps behind: the
    // host's 15 is read by step 18, so the search goes up from 15. The first step that isn't
    // lighter wins.
    while (plotLineWeight(index) < nearest)
        ++index;
    put(0, 5, index);
}

GsPlotStyleAttributes::GsPlotStyleAttributes() { lineAttributes(); }

// Copies deeply: the new object owns line attributes of its own, or none if the other has none.
GsPlotStyleAttributes::GsPlotStyleAttributes(const GsPlotStyleAttributes& other)
    : ZxGiStyleAttributes(), color(other.color), styleKey(other.styleKey), kind(other.kind),
      useObjectColor(other.useObjectColor), useObjectLineWeight(other.useObjectLineWeight) {
    setLineAttributes(other.m_lineAttributes.get());
}

// Creates the attributes on demand, with switch5 on, so the result isn't null even after
// setLineAttributes was given null.
ZxGiLineAttributes* GsPlotStyleAttributes::lineAttributes() {
    if (!m_lineAttributes) {
        m_lineAttributes = std::make_unique<GsLineAttributes>();
        m_lineAttributes->setSwitch5(true);
    }
    return m_lineAttributes.get();
}

void GsPlotStyleAttributes::setLineAttributes(const ZxGiLineAttributes* attributes) {
    // The new object is complete before the old one is released, so passing this object's own
    // attributes works.
    m_lineAttributes = attributes ? std::make_unique<GsLineAttributes>(*attributes) : nullptr;
}

GsPlotStyleTable::GsPlotStyleTable() = default;
GsPlotStyleTable::~GsPlotStyleTable() = default;

std::shared_ptr<const KV_Plot_Style_Record> findPlotStyleByName(const GsPlotStyleTable& table, const wchar_t* name) {
    if (name)
        for (const auto& record : table.records)
            if (record && KV_Plot_Style_Record::same_name(record->name.c_str(), name))
                return record;
    return nullptr;
}

std::shared_ptr<const KV_Plot_Style_Record> findPlotStyleRecord(const GsPlotStyleTable& table, uint64_t key) {
    // A table without names is indexed by colour: key 1 is records[0], key 255 is records[254].
    // With fewer than 255 records nothing is found.
    if (!table.namedStyles)
        return table.records.size() >= 255 && key >= 1 && key <= 255 ? table.records[key - 1] : nullptr;
    // In a named table the key is the object id of a dictionary entry. The entry's name, not the
    // id, leads to the record.
    const ZxDbObjectId id(key);
    ZxDbDictionary* dictionary = nullptr;
    if (key == 0 || !id.isValid() || !id.database() ||
        id.database()->getPlotStyleNameDictionary(dictionary, ZxDbOpenMode::kForRead) != Quor::ErrorStatus::eOk)
        return nullptr;
    std::wstring name;
    for (const auto& [entryName, entryId] : dictionary->entries())
        if (entryId == id) {
            name = entryName;
            break;
        }
    // The name has been copied out, so the dictionary can be closed before the search; once opened
    // it is closed on each path.
    dictionary->close();
    return name.empty() ? nullptr : findPlotStyleByName(table, name.c_str());
}

namespace {

// Gives the key of the style to use, 0 for none. For a by-layer source it also stores the layer's
// key in the caller's source.
uint64_t keyOf(const GsTraitsStack& traits, GsPlotStyleSource& source) {
    const auto& common = traits.bundle().common();
    if (source.kind == GsPlotStyleSource::kByLayer)
        source.key = common.layerPlotStyle;
    if (source.kind != GsPlotStyleSource::kByColorIndex)
        return source.key;
    // A colour by block or by layer is replaced by what it stands for, so an object by layer on a
    // layer of index 5 gets key 5. A true colour has no index and so no style.
    const GsColorValue* color = &common.color.value;
    switch (common.colorMethod) {
    case GsColorValue::kByBlock:
        color = &common.byBlockColor.value;
        break;
    case GsColorValue::kByLayer:
        color = &common.byLayerColor.value;
        break;
    case GsColorValue::kTrueColor:
        return 0;
    }
    return color->kind == GsColorValue::kIndexed && color->index() >= 1 && color->index() <= 255 ? color->index() : 0;
}

/// Keeps a colour apart from the background: too close ones move away from it.
void separateFromBackground(ZxCmEntityColor& color, uint32_t backgroundWord) {
    const int background[3] = {int(backgroundWord >> 16 & 0xFF), int(backgroundWord >> 8 & 0xFF),
                               int(backgroundWord & 0xFF)};
    const int given[3] = {color.red(), color.green(), color.blue()};
    int square = 0;
    for (int i = 0; i < 3; ++i)
        square += (given[i] - background[i]) * (given[i] - background[i]);
    // This is the squared distance, so colours more than 30 apart stay as they are.
    if (square > 900)
        return;
    int moved[3];
    // Up to a distance of 5 the direction says little, and at 0 the division would fail, so the
    // channels shift by 20. Otherwise the colour moves along its own direction to distance 30:
    // (10,10,20) on (10,10,10) becomes (10,10,40).
    for (int i = 0; i < 3; ++i)
        moved[i] = square <= 25 ? given[i] + (background[i] < 128 ? 20 : -20)
                                : int(background[i] + 30 * (given[i] - background[i]) / std::sqrt(double(square)));
    // One channel out of range replaces all three. On (245,245,245) the colour (245,245,255) would
    // reach 275 in blue, so it becomes (225,225,225).
    if (std::any_of(moved, moved + 3, [](int channel) { return channel < 0 || channel > 255; }))
        for (int i = 0; i < 3; ++i)
            moved[i] = background[i] > 128 ? background[i] - 20 : background[i] + 20;
    color.setRGB(uint8_t(moved[0]), uint8_t(moved[1]), uint8_t(moved[2]));
}

} // namespace

// Returns null when there is no table, key or record. The style belongs to the table, so the
// pointer lasts as long as its entry there.
const GsPlotStyleAttributes* resolvePlotStyle(GsViewState& view, GsPlotStyleSource& source) {
    GsPlotStyleTable* table = view.plotStyles();
    const uint64_t key = table ? keyOf(view.traits(), source) : 0;
    if (key == 0)
        return nullptr;
    if (const auto found = table->resolved.find(key); found != table->resolved.end() && found->second)
        return found->second.get();
    const auto record = findPlotStyleRecord(*table, key);
    if (!record)
        return nullptr;

    // The entry is made after the record is found, so unknown keys leave none behind.
    auto& style = table->resolved[key] = std::make_unique<GsPlotStyleAttributes>();
    style->styleKey = key;
    const int ignore = zxdbGetIgnorePlotStyleSettingsForFill();
    const bool byIndex = source.kind == GsPlotStyleSource::kByColorIndex;
    const int policy = record->color_policy >= -1 && record->color_policy <= 5 ? record->color_policy : -1;

    ZxCmEntityColor color = style->color;
    // Setting 0 lets the record's colour through, setting 1 just for styles by colour index. A
    // colour with its low 24 bits all set counts as none, and the object's own is used.
    if ((ignore == 0 || (ignore == 1 && byIndex)) && (record->color.word() & 0xFFFFFF) < 0xFFFFFF) {
        style->useObjectColor = false;
        color.setRGB(record->color.red, record->color.green, record->color.blue);
    } else {
        style->useObjectColor = true;
        // The steps below work on red, green and blue, so an index is turned into its true colour.
        // For other sources the key tells no colour, and black stands in.
        if (byIndex) {
            color.setColorIndex(uint16_t(key));
            color.makeTrueColor();
        } else {
            color.setRGB(0, 0, 0);
        }
    }
    if (policy == 2 || policy == 3) {
        style->useObjectColor = false;
        // The weights add up to 1000 and each term is cut to an integer: pure red gives 76, white
        // 29 + 76 + 149 = 254.
        const auto grey = uint8_t(color.blue() * 114 / 1000 + color.red() * 299 / 1000 + color.green() * 587 / 1000);
        color.setRGB(grey, grey, grey);
    }
    const int screening = record->screening;
    // Screening fades towards white: at 50 a channel of 0 becomes 255 - 127 = 128, and at 0 each
    // becomes 255. The outcome is no longer the object's colour, so that flag goes off.
    if (ignore == 0 && screening < 100) {
        style->useObjectColor = false;
        const auto screen = [&](int channel) { return uint8_t(255 - (255 - channel) * screening / 100); };
        color.setRGB(screen(color.red()), screen(color.green()), screen(color.blue()));
    } else if (policy == 1) {
        // style->color is assigned further down, so here it still holds the colour of a new style.
        color = style->color;
    }
    const auto method = color.colorMethod();
    if (method == ZxCmEntityColor::Method::foreground ||
        (method == ZxCmEntityColor::Method::index && color.colorIndex() == 7) ||
        (method == ZxCmEntityColor::Method::trueColor && color.getRGB() == 0))
        color.setColorIndex(7);
    // A plot keeps the colour as worked out; otherwise it must stand out from the background.
    // Screening 0 is left alone, as its white is intended to vanish.
    if (!view.renderPass().displayState.isPlotting() && color.colorMethod() == ZxCmEntityColor::Method::trueColor &&
        screening >= 1)
        separateFromBackground(color, view.traits().top().rendition.pairB[0]);
    style->color = color;

    // The record may have no line attributes; lineAttributes() then makes default ones. The
    // reference is taken afterwards because this call replaces the object.
    style->setLineAttributes(record->line_attributes.get());
    ZxGiLineAttributes& lines = *style->lineAttributes();
    style->useObjectLineWeight = !record->own_line_weight;
    if (record->own_line_weight) {
        lines.setSwitch26(true);
    } else {
        if (lines.linetype() == 0)
            lines.setSwitch24(true);
        lines.reset();
        // Set after the reset, so that the reset can't undo it.
        lines.setSwitch5(true);
    }
    return style.get();
}
