/*
 * Builds symbol definitions from the elements of a linetype, heard in their order along the line.
 * Dashes and dots gather in one path, while a running position in linetype units tells where the
 * next element goes; it is scaled only when coordinates are written. Shapes, and texts that can't
 * lie among the dashes, become symbols of a compound definition. The end of the linetype sets the
 * repeat length, which isn't known earlier, and stores either the simple definition or the
 * compound one. Visits are valid only between the begin and end calls.
 */
#include "rendernodes/styles/CLinVisitor.h"

#include "common/GsHostQueries.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbGlobals.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxDbSymbolTable.h"
#include "host/ZxGiLinetypeEngine.h"
#include "windows/SystemServices.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace LineConverter {

namespace {

struct ParameterText {
    const wchar_t *identifier, *displayName, *description, *defaultValue;
    int dataType;
};
constexpr ParameterText kLineColor{L"LINECOLOR", L"Line &Color", L"Line Color", L"ff000000", 7};
constexpr ParameterText kLineWeight{L"LINEWEIGHT", L"Line &Thickness", L"Line Thickness", L"0.0", 8};
constexpr ParameterText kTextColor{L"TEXTCOLOR", L"&Text Color", L"Text Color", L"ff000000", 23};

void addParameter(QsdModel::SimpleSymbolDefinition& definition, const ParameterText& text) {
    auto parameter = std::make_unique<QsdModel::Parameter>();
    parameter->identifier = text.identifier;
    parameter->displayName = text.displayName;
    parameter->description = text.description;
    parameter->defaultValue = text.defaultValue;
    parameter->dataType = text.dataType;
    definition.parameters.push_back(std::move(parameter));
}

void addPath(QsdModel::SimpleSymbolDefinition& definition, const std::wstring& geometry) {
    auto path = std::make_unique<QsdModel::Path>();
    path->geometry = geometry;
    // The names between percent signs are the identifiers of the line colour and thickness
    // parameters, so a definition with a path needs both of them added.
    path->lineColor = L"%LINECOLOR%";
    path->lineWeight = L"%LINEWEIGHT%";
    path->lineWeightScalable = L"false";
    definition.graphics.push_back(std::move(path));
}

/// Stands upright whatever way the line goes.
bool hasOwnAngle(const ShapePlacement& placement) {
    // A relative angle other than 0 takes precedence: the shape then turns with the line even if
    // an absolute angle is given.
    return placement.relativeAngle == 0 && !std::isnan(placement.absoluteAngle);
}

/// A table or record of the host that is open while this lives.
template <typename T>
struct Opened {
    T* object = nullptr;
    ~Opened() {
        if (object)
            object->close();
    }
};

} // namespace

CLinVisitor::Definition CLinVisitor::convertLinetype(const std::wstring& name) {
    ZxDbDatabase* database = hostGlobals().workingDatabase();
    Opened<ZxDbLinetypeTable> table;
    if (!database || database->getSymbolTable(table.object, ZxDbOpenMode::kForRead) != Quor::ErrorStatus::eOk)
        return nullptr;
    ZxDbObjectId id;
    // Declared after the table, so it is destroyed, and the record closed, before the table is.
    Opened<ZxDbLinetypeTableRecord> record;
    // The order matters: the record is looked at only once it has been opened.
    if (table.object->getIdAt(name.c_str(), id, true) != Quor::ErrorStatus::eOk ||
        zxdbOpenObject(record.object, id, ZxDbOpenMode::kForRead, true) != Quor::ErrorStatus::eOk ||
        record.object->numDashes() < 1)
        return nullptr;

    std::wstring recordName, key, description;
    record.object->getName(recordName);
    record.object->comments(description);
    formatIdKey(key, table.object->objectId(), recordName);
    CLinVisitor visitor;
    visitor.beginLinetype(key, description);
    for (int dash = 0; dash < record.object->numDashes(); ++dash) {
        // The sign tells the kind of element: -0.25 is a gap of 0.25, 0 a dot, 0.5 a dash of 0.5.
        const double length = record.object->dashLengthAt(dash);
        if (length < 0)
            visitor.visitGap(-length);
        else if (length == 0)
            visitor.visitDot();
        else
            visitor.visitDash(length);
        // Comes after the dash itself, so the position has already moved on and the strokes stand
        // at the end of this dash or gap.
        visitor.visitStrokes(ZxGiLinetypeEngine::strokesOf(record.object->symbolAt(dash)));
    }
    visitor.endLinetype();
    // The visitor has heard one linetype, so front() is the definition that endLinetype() has just
    // stored.
    return visitor.failed() ? nullptr : std::move(visitor.definitions().front());
}

// This is what clears a failure: beginLinetype() leaves the flag alone, so one failed linetype
// marks the visitor until it is reset. The path and position are left to beginLinetype().
int CLinVisitor::reset() {
    m_definitions.clear();
    m_compound = nullptr;
    m_simple = nullptr;
    m_failed = false;
    return 0;
}

// Starts both a compound and a simple definition, as it isn't known yet which will be needed.
// Finished definitions stay in the list.
void CLinVisitor::beginLinetype(const std::wstring& name, const std::wstring& description) {
    m_path.clear();
    m_position = 0;
    m_compound = std::make_unique<QsdModel::CompoundSymbolDefinition>();
    m_simple = std::make_unique<QsdModel::SimpleSymbolDefinition>();
    m_hasText = false;
    m_name = name.empty() ? L"LINE_SYMBOL" : name;
    m_description = description;
}

void CLinVisitor::beginLinetypeNarrow(const std::string& name, const std::string& description) {
    std::wstring wideName, wideDescription;
    windows::toWide(name, wideName);
    windows::toWide(description, wideDescription);
    beginLinetype(wideName, wideDescription);
}

// A line from a point to itself; the position doesn't move.
void CLinVisitor::visitDot() {
    appendCommand(m_path, L'M', m_position * m_scale, 0);
    appendCommand(m_path, L'L', m_position * m_scale, 0);
}

// With the position at 0.5 and a scale of 10, a dash of 0.25 goes from x 5 to x 7.5 and leaves the
// position at 0.75.
void CLinVisitor::visitDash(double length) {
    appendCommand(m_path, L'M', m_position * m_scale, 0);
    m_position += length;
    appendCommand(m_path, L'L', m_position * m_scale, 0);
}

void CLinVisitor::endLinetype() {
    addPath(*m_simple, m_path);
    addParameter(*m_simple, kLineColor);
    addParameter(*m_simple, kLineWeight);
    // Texts in symbols of their own bring this parameter with them; here it serves those drawn
    // among the dashes.
    if (m_hasText)
        addParameter(*m_simple, kTextColor);
    const std::wstring repeat = formatNumber(m_position * m_scale);
    m_simple->lineUsage = std::make_unique<QsdModel::LineUsage>();
    m_simple->lineUsage->repeat = repeat;

    QsdModel::SymbolDefinition* whole = m_simple.get();
    m_simple->name = m_name;
    if (!m_compound->symbols.empty()) {
        // The symbols were made before the whole length was known. All must repeat at the same
        // length as the dashes, or they would drift away from them.
        for (const auto& symbol : m_compound->symbols)
            symbol->definition->lineUsage->repeat = repeat;
        auto dashes = std::make_unique<QsdModel::SimpleSymbol>();
        dashes->definition = std::move(m_simple);
        m_compound->symbols.push_back(std::move(dashes));
        m_compound->name = m_name;
        whole = m_compound.get();
    }
    whole->description = m_description;
    // m_simple is null here if it was moved into the compound definition above, and that decides
    // which of the two is stored.
    m_definitions.push_back(m_simple ? Definition(std::move(m_simple)) : Definition(std::move(m_compound)));
    // m_simple has been moved from in both cases, so neither definition is left and the next visit
    // needs a new beginLinetype().
    m_compound = nullptr;
}

// The definition is held by pointers, so the returned reference stays valid when the compound gets
// more symbols.
QsdModel::SimpleSymbolDefinition& CLinVisitor::addSymbol(const ShapePlacement& placement) {
    auto symbol = std::make_unique<QsdModel::SimpleSymbol>();
    symbol->definition = std::make_unique<QsdModel::SimpleSymbolDefinition>();
    QsdModel::SimpleSymbolDefinition& definition = *symbol->definition;
    definition.name = m_name;
    definition.lineUsage = std::make_unique<QsdModel::LineUsage>();
    // A symbol with its own angle gets its place along the line from the start offset, and its
    // geometry starts at x 0. For others the geometry itself holds the position.
    if (hasOwnAngle(placement)) {
        definition.lineUsage->angle = formatNumber(placement.absoluteAngle);
        definition.lineUsage->angleControl = L"'FromAngle'";
        definition.lineUsage->startOffset = formatNumber((m_position + placement.offsetX) * m_scale);
    }
    m_compound->symbols.push_back(std::move(symbol));
    return definition;
}

void CLinVisitor::addPathSymbol(const std::wstring& path, const ShapePlacement& placement) {
    // Without this, a shape that draws nothing would still turn the linetype into a compound
    // definition.
    if (path.empty())
        return;
    QsdModel::SimpleSymbolDefinition& definition = addSymbol(placement);
    addParameter(definition, kLineColor);
    addParameter(definition, kLineWeight);
    addPath(definition, path);
}

void CLinVisitor::visitStrokes(const std::vector<std::vector<ZxGePoint2d>>& strokes) {
    std::wstring path;
    // The address, not the value, tells the first point, so a closed stroke that returns to its
    // start isn't broken in two.
    for (const std::vector<ZxGePoint2d>& stroke : strokes)
        for (const ZxGePoint2d& p : stroke)
            appendCommand(path, &p == &stroke.front() ? L'M' : L'L', (m_position + p.x) * m_scale, p.y * m_scale);
    // NaN as the absolute angle makes these turn with the line; their position is already in the
    // path.
    addPathSymbol(path, {std::numeric_limits<double>::quiet_NaN()});
}

void CLinVisitor::visitShape(const std::string& name, const ShapePlacement& placement, const ShapeTable& shapes) {
    const std::vector<uint8_t>* shape = shapes.find(name);
    // For an upright shape addSymbol() puts this distance into the start offset; having it here
    // too would count it twice.
    const double x = hasOwnAngle(placement) ? 0 : (m_position + placement.offsetX) * m_scale;
    ShapePathBuilder builder(shapes, x, placement.offsetY * m_scale, placement.scale * m_scale,
                             placement.relativeAngle);
    // An unknown shape, or one that can't be built, adds no symbol and marks the whole conversion
    // as failed.
    if (!shape || builder.add(*shape) != ShapeResult::kOk) {
        m_failed = true;
        return;
    }
    addPathSymbol(builder.path(), placement);
}

// A TrueType font takes precedence over a shape font. Text that can't be widened or built from
// shapes marks the conversion as failed.
void CLinVisitor::visitText(const std::string& text, const ShapePlacement& placement, const TextStyleRecord& style,
                            const ShapeFonts& fonts) {
    std::wstring wide, path;
    if (!windows::toWide(text, wide))
        m_failed = true;
    else if (!style.trueTypeFont.empty())
        addTrueTypeText(wide, placement, style);
    else if (buildShapeText(path, wide, placement, style, fonts))
        addPathSymbol(path, placement);
    else
        m_failed = true;
}

void CLinVisitor::addTrueTypeText(const std::wstring& text, const ShapePlacement& placement,
                                  const TextStyleRecord& style) {
    const std::vector<LinetypeCharacter> characters = parseLinetypeTextCodes(text);
    const auto flag = [](bool on) { return on ? L"true" : L""; };
    auto made = std::make_unique<QsdModel::Text>();
    made->bold = flag(style.bold);
    made->italic = flag(style.italic);
    made->fontName = style.trueTypeFont;
    // The content is a quoted literal, in which an apostrophe is doubled: it's becomes 'it''s'.
    made->content = L"'";
    for (const LinetypeCharacter& entry : characters)
        made->content.append(entry.character == L'\'' ? 2 : 1, wchar_t(entry.character));
    made->content += L"'";
    // A text has one flag for all of it, so the line is drawn only if every character asks for it.
    made->overlined = flag(std::ranges::all_of(characters, &LinetypeCharacter::overlined));
    made->underlined = flag(std::ranges::all_of(characters, &LinetypeCharacter::underlined));
    made->horizontalAlignment = L"'Left'";
    made->verticalAlignment = L"'Baseline'";
    // A style height of 0 counts as 1: a placement scale of 0.1 and a path scale of 10 then give a
    // height of 1.
    made->height = formatNumber(placement.scale * (style.height != 0 ? style.height : 1) * m_scale);
    made->textColor = L"%TEXTCOLOR%";
    made->positionY = formatNumber(placement.offsetY * m_scale);
    // Upright text needs a symbol of its own, since the angle belongs to the line usage; other
    // text joins the dashes in m_simple.
    if (hasOwnAngle(placement)) {
        QsdModel::SimpleSymbolDefinition& definition = addSymbol(placement);
        definition.graphics.push_back(std::move(made));
        addParameter(definition, kTextColor);
        return;
    }
    if (placement.relativeAngle != 0)
        made->angle = formatNumber(placement.relativeAngle);
    made->positionX = formatNumber((m_position + placement.offsetX) * m_scale);
    m_simple->graphics.push_back(std::move(made));
    m_hasText = true;
}

bool CLinVisitor::buildShapeText(std::wstring& path, const std::wstring& text, const ShapePlacement& placement,
                                 const TextStyleRecord& style, const ShapeFonts& fonts) const {
    const auto found = fonts.find(style.shapeFont);
    // The last condition also guards the division by this value below.
    if (found == fonts.end() || !found->second.isFont() || found->second.above == 0)
        return false;
    const ShapeTable& font = found->second;
    const bool vertical = style.vertical && font.modes == 2;
    // Brings the font's height to 1 before the other factors: with 8 above, a placement scale of
    // 0.2, a path scale of 10 and no style height it is 10 * 0.2 / 8 = 0.25.
    const double scale = m_scale * placement.scale / font.above * (style.height != 0 ? style.height : 1);
    const double x = hasOwnAngle(placement) ? 0 : (m_position + placement.offsetX) * m_scale;

    /// Fonts with extended characters have the special signs in other places.
    struct Substitute {
        uint16_t character, first, second;
    };
    // The second code is tried only when the font lacks the first: character 256 looks for shape
    // 248, then for 127.
    constexpr Substitute kSubstitutes[] = {{256, 248, 127}, {257, 241, 128}, {258, 237, 129}};

    ShapePathBuilder builder(font, x, placement.offsetY * m_scale, scale, placement.relativeAngle);
    for (const LinetypeCharacter& entry : parseLinetypeTextCodes(text)) {
        const std::vector<uint8_t>* shape = font.find(entry.character);
        for (const Substitute& other : kSubstitutes)
            if (!shape && font.extendedCharacters && entry.character == other.character) {
                shape = font.find(other.first);
                shape = shape ? shape : font.find(other.second);
            }
        // A character without a shape is left out; one whose shape can't be built fails the whole
        // text, and the caller's path stays untouched.
        if (shape && builder.add(*shape, vertical) != ShapeResult::kOk)
            return false;
    }
    path = builder.path();
    return true;
}

} // namespace LineConverter

// Id 0x1a2b with the name DASHED appends 1a2b:DASHED. What the key held before stays in front. The
// buffer has room for the 16 hex digits of a 64-bit value and the end mark.
void formatIdKey(std::wstring& key, const ZxDbObjectId& id, const std::wstring& name) {
    wchar_t number[20];
    std::swprintf(number, std::size(number), L"%llx", static_cast<unsigned long long>(id.value()));
    key += number;
    key += L":" + name;
}
