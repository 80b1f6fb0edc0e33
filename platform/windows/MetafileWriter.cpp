/*
 * Turns drawing calls into the records of an enhanced metafile, built with libuemf and gathered in
 * one buffer. A drawing method first has Records select the clip, unit, pen, brush or font that it
 * needs; Records remembers what the file has selected and adds a record only for a change. Then
 * the shape itself is added. The clip has to come before the unit and the filling, because
 * selecting it changes both. Saving completes a copy of the buffer with an end record and the
 * final counts in the header.
 */
#include "windows/MetafileWriter.h"

#include "windows/DeviceText.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <numeric>
#include <optional>
#include <uemf.h>

namespace windows {
namespace {

constexpr int kPerInch = 96;

// Red is in the lowest byte. The top byte is dropped, as the file's colours have no place for it.
U_COLORREF toColor(uint32_t color) { return colorref3_set(uint8_t(color), uint8_t(color >> 8), uint8_t(color >> 16)); }

std::vector<uint16_t> toUtf16(const std::wstring& text) {
    std::vector<uint16_t> units;
    for (const wchar_t c : text) {
        const auto code = uint32_t(c);
        // Where wchar_t has 32 bits, characters beyond 16 bits become a surrogate pair: 0x1F600
        // gives 0xD83D and 0xDE00. The second half can be cut from the code itself, since 0x10000
        // has nothing in its lowest ten bits.
        if (code >= 0x10000) {
            units.push_back(uint16_t(0xD800 + ((code - 0x10000) >> 10)));
            units.push_back(uint16_t(0xDC00 + (code & 0x3FF)));
        } else {
            units.push_back(uint16_t(code));
        }
    }
    return units;
}

// A field that is added to LOGFONTW has to be added here too, or selectFont would keep the former
// font when only that field differs.
bool isSame(const LOGFONTW& a, const LOGFONTW& b) {
    const auto values = [](const LOGFONTW& f) {
        return std::tie(f.faceName, f.weight, f.italic, f.charSet, f.pitchAndFamily, f.height, f.escapement,
                        f.orientation, f.quality, f.underline, f.strikeOut);
    };
    return values(a) == values(b);
}

} // namespace

/// The file's records and the objects that are selected at its end. A record says how long it is in its second word.
namespace {

std::vector<U_POINTL> toPoints(const Point* points, int count) {
    std::vector<U_POINTL> out;
    for (int i = 0; i < count; ++i)
        out.push_back({points[i].x, points[i].y});
    return out;
}

// Points count in steps, while the box is in whole pixels: with 4 steps, a right edge at 10 gives
// 2. Without points the box comes out inside out.
U_RECTL boundsOf(const std::vector<U_POINTL>& points, int steps = 1) {
    U_RECTL box{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
    for (const U_POINTL& p : points)
        box = {std::min(box.left, p.x), std::min(box.top, p.y), std::max(box.right, p.x), std::max(box.bottom, p.y)};
    return {box.left / steps, box.top / steps, box.right / steps, box.bottom / steps};
}

} // namespace

// What was selected last is kept beside the records, so these members must change together with
// the file. An empty optional means that nothing is known, which makes the next selection write
// its record.
struct MetafileWriter::Records {
    std::vector<char> bytes;
    uint32_t count = 0;
    // The highest handle handed out so far, from which save derives the header's count.
    uint32_t lastHandle = 0;
    EMFHANDLES* handles = nullptr;

    struct Object {
        // Stays 0 until the first object of this kind is created, so select has nothing to delete
        // then.
        uint32_t handle = 0;
    } pen, brush, font;
    std::optional<std::pair<int, uint32_t>> penIs; ///< width and colour
    std::optional<uint32_t> brushIs;
    std::optional<LOGFONTW> fontIs;
    std::optional<uint32_t> textColorIs;
    std::optional<int> textAlignIs;
    std::optional<bool> opaqueTextIs;
    // Agrees with the filling record that the constructor writes.
    bool fillsOverlapsIs = false;
    std::shared_ptr<const Outlines> clipIs;
    // The start value is the transform that a metafile begins with, one unit a pixel without a
    // shift.
    std::pair<int, bool> unitIs{1, false}; ///< steps a pixel, and whether these count from its middle

    Records() { emf_htable_create(8, 8, &handles); }
    ~Records() { emf_htable_free(&handles); }
    // The handle table is freed in the destructor, so a copy would free it a second time.
    Records(const Records&) = delete;

    /// Takes the record over; null when the library had no memory for it.
    void add(char* record) {
        if (!record)
            return;
        // The size is read from the record itself, bytes 4 to 7, and covers the whole record with
        // its type and size.
        uint32_t size = 0;
        std::memcpy(&size, record + 4, sizeof size);
        bytes.insert(bytes.end(), record, record + size);
        std::free(record);
        ++count;
    }
    /// The new object takes the place of the former one of its kind.
    template <typename Create>
    void select(Object& object, Create create) {
        // The order matters: the new object is created and selected before the former one is
        // deleted, so the file never deletes an object that is still in use.
        uint32_t former = std::exchange(object.handle, 0);
        add(create(&object.handle));
        lastHandle = std::max(lastHandle, object.handle);
        add(selectobject_set(object.handle, handles));
        if (former)
            add(deleteobject_set(&former, handles));
    }
    /// Pens run through the middles of pixels, and corners of areas lie between pixels. Before pens: some programs
    /// measure these when they are selected.
    void selectUnit(int steps, bool fromMiddle) {
        // The new unit is stored in any case, and the record is left out when it equals the old
        // one.
        if (std::exchange(unitIs, {steps, fromMiddle}) == std::pair(steps, fromMiddle))
            return;
        // With 4 steps from the middle, a corner at 10 lands at 10 / 4 + 0.5 = 3 pixels.
        const float size = 1 / float(steps), start = fromMiddle ? 0.5f : 0;
        add(U_EMRSETWORLDTRANSFORM_set({size, 0, 0, size, start, start}));
    }
    void selectFilling(bool overlaps) {
        if (std::exchange(fillsOverlapsIs, overlaps) != overlaps)
            add(U_EMRSETPOLYFILLMODE_set(overlaps ? U_WINDING : U_ALTERNATE));
    }
    // The unit must be selected before, since the bounds are divided by the steps that are in
    // force.
    void addPolygons(const std::vector<U_POINTL>& all, const std::vector<uint32_t>& sizes) {
        add(U_EMRPOLYPOLYGON_set(boundsOf(all, unitIs.first), uint32_t(sizes.size()), sizes.data(),
                                 uint32_t(all.size()), all.data()));
    }
    void selectClip(const std::shared_ptr<const Outlines>& clip) {
        // Clips are compared by pointer, so equal outlines in another object are written again.
        // Without a clip from the start, no record is needed.
        if (std::exchange(clipIs, clip) == clip)
            return;
        constexpr int32_t kFar = 1 << 20;
        // Taking a clip away means replacing it by a square that reaches about a million pixels to
        // each side.
        std::vector<U_POINTL> all{{-kFar, -kFar}, {kFar, -kFar}, {kFar, kFar}, {-kFar, kFar}};
        std::vector<uint32_t> sizes{4};
        if (clip) {
            all.clear();
            sizes.clear();
            for (const std::vector<Point>& outline : *clip) {
                const std::vector<U_POINTL> points = toPoints(outline.data(), int(outline.size()));
                all.insert(all.end(), points.begin(), points.end());
                sizes.push_back(uint32_t(points.size()));
            }
        }
        // These stay selected afterwards, which is why callers choose their own unit and filling
        // after the clip.
        selectUnit(clip ? clip->steps : 1, false);
        selectFilling(false);
        // Polygons between the two path records aren't painted but collected as the path, which
        // then replaces the former clip instead of being cut with it.
        add(U_EMRBEGINPATH_set());
        addPolygons(all, sizes);
        add(U_EMRENDPATH_set());
        add(U_EMRSELECTCLIPPATH_set(U_RGN_COPY));
    }
    void selectPen(int width, uint32_t color) {
        const bool isPen = width != State::kNoPen;
        // Without a pen the colour is left out of the comparison, so changing it alone writes
        // nothing. Widths below 1 count as 1, as they do on the bitmap.
        const std::pair wanted(isPen ? std::max(width, 1) : 0, isPen ? color : 0);
        if (penIs == wanted)
            return;
        penIs = wanted;
        if (!isPen) {
            // The stock object needs no handle. The former pen keeps its own until the next real
            // pen is selected and deletes it.
            add(selectobject_set(U_NULL_PEN, handles));
            return;
        }
        // Only a description that the pen record is made from; it is freed here, after select has
        // called the lambda.
        const std::unique_ptr<U_EXTLOGPEN, decltype(&std::free)> look(extlogpen_set(U_PS_GEOMETRIC | U_PS_SOLID,
                                                                                    uint32_t(wanted.first), U_BS_SOLID,
                                                                                    toColor(color), 0, 0, nullptr),
                                                                      &std::free);
        select(pen,
               [&](uint32_t* handle) { return extcreatepen_set(handle, handles, nullptr, 0, nullptr, look.get()); });
    }
    void selectBrush(uint32_t color) {
        if (brushIs == color)
            return;
        brushIs = color;
        select(brush, [&](uint32_t* handle) {
            return createbrushindirect_set(handle, handles, logbrush_set(U_BS_SOLID, toColor(color), 0));
        });
    }
    void selectFont(const LOGFONTW& wanted) {
        if (fontIs && isSame(*fontIs, wanted))
            return;
        fontIs = wanted;
        std::vector<uint16_t> name = toUtf16(wanted.faceName);
        // Fills the name up with zeros, or cuts it, to 31 units before the closing 0: "Arial" has
        // 5 units and gets 26 zeros. The library reads a field of fixed length, so a shorter
        // buffer would be read past its end.
        name.resize(U_LF_FACESIZE - 1);
        name.push_back(0);
        const U_LOGFONT look = logfont_set(wanted.height, 0, wanted.escapement, wanted.orientation, wanted.weight,
                                           wanted.italic, wanted.underline, wanted.strikeOut, wanted.charSet, 0, 0,
                                           uint8_t(wanted.quality), wanted.pitchAndFamily, name.data());
        uint16_t none = 0;
        // The full name and the style stay empty, so the font is described by the values in look.
        const U_LOGFONT_PANOSE whole =
            logfont_panose_set(look, &none, &none, 0, panose_set(0, 0, 0, 0, 0, 0, 0, 0, 0, 0));
        select(font, [&](uint32_t* handle) {
            return extcreatefontindirectw_set(handle, handles, reinterpret_cast<const char*>(&whole), nullptr);
        });
    }
    // The first text writes all of these records, since an empty optional equals no value; later
    // ones write just what differs.
    void selectText(const State& state) {
        selectFont(state.font);
        if (std::exchange(textColorIs, state.textColor) != state.textColor)
            add(U_EMRSETTEXTCOLOR_set(toColor(state.textColor)));
        if (std::exchange(textAlignIs, state.textAlign) != state.textAlign)
            add(U_EMRSETTEXTALIGN_set(uint32_t(state.textAlign)));
        if (std::exchange(opaqueTextIs, state.opaqueText) != state.opaqueText)
            add(U_EMRSETBKMODE_set(state.opaqueText ? U_OPAQUE : U_TRANSPARENT));
    }
};

MetafileWriter::MetafileWriter(int width, int height) : m_records(new Records) {
    // One pixel more or less of the device doesn't matter; its size in millimetres must come out even.
    const U_SIZEL device{kPerInch * 100, kPerInch * 100}, millimeters{2540, 2540};
    // Bounds include their last pixel, so a width of 100 ends at 99. An empty picture still gets
    // one pixel.
    const U_RECTL bounds{0, 0, std::max(width, 1) - 1, std::max(height, 1) - 1};
    // The frame counts in hundredths of a millimetre, 2540 to the inch: 192 pixels are 2 inches
    // and give 5080. The product is taken in 64 bits because it passes 32 bits for large pictures.
    const U_RECTL frame{0, 0, int32_t(int64_t(width) * 2540 / kPerInch), int32_t(int64_t(height) * 2540 / kPerInch)};
    // The header has to be the first record, because save writes its counts at fixed places from
    // the start of the buffer. Until then they are unfinished.
    m_records->add(U_EMRHEADER_set(bounds, frame, nullptr, 0, nullptr, device, millimeters, 0));
    m_records->add(U_EMRSETPOLYFILLMODE_set(U_ALTERNATE));
}
MetafileWriter::~MetafileWriter() = default;

bool MetafileWriter::save(const std::filesystem::path& path) const {
    // The end record and the counts go into a copy, so more can be drawn after saving and the file
    // saved again.
    std::vector<char> bytes = m_records->bytes;
    constexpr uint32_t kEnd[] = {14, 20, 0, 0, 20}; // the type, and its size at both ends
    bytes.insert(bytes.end(), reinterpret_cast<const char*>(kEnd), reinterpret_cast<const char*>(kEnd + 5));
    // The header counts everything up to here.
    const auto total = uint32_t(bytes.size()), records = m_records->count + 1;
    // Handle 0 is reserved in the format and counts as well, so with 3 as the highest handle the
    // header says 4.
    const auto handles = uint16_t(m_records->lastHandle + 1);
    std::memcpy(&bytes[offsetof(U_EMRHEADER, nBytes)], &total, sizeof total);
    std::memcpy(&bytes[offsetof(U_EMRHEADER, nRecords)], &records, sizeof records);
    std::memcpy(&bytes[offsetof(U_EMRHEADER, nHandles)], &handles, sizeof handles);
    std::FILE* file = std::fopen(path.c_str(), "wb");
    if (!file)
        return false;
    const bool written = std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
    // The file is closed first, so that happens even after a short write. Closing can fail too,
    // when buffered bytes no longer fit on the disk.
    return std::fclose(file) == 0 && written;
}

void MetafileWriter::Polyline(const Point* points, int count) {
    if (count < 2)
        return;
    m_records->selectClip(state.clip);
    // Chosen after the clip, which leaves the unit at the corners of pixels.
    m_records->selectUnit(1, true);
    m_records->selectPen(state.penWidth, state.penColor);
    std::vector<U_POINTL> all = toPoints(points, count);
    // Only the last point of the copy moves, so a line of equal points becomes one pixel long and
    // the caller's points stay as they are.
    if (std::ranges::all_of(all, [&](const U_POINTL& p) { return p.x == all[0].x && p.y == all[0].y; }))
        ++all.back().x; // many programs skip lines without a length
    m_records->add(U_EMRPOLYLINE_set(boundsOf(all), uint32_t(count), all.data()));
}

void MetafileWriter::Polygon(const Point* points, int count) { PolyPolygon(points, &count, 1); }

void MetafileWriter::PolyPolygon(const Point* points, const int* counts, int polygons) {
    // The corners of the polygons follow one another in points, so the sum of the counts is their
    // number.
    const std::vector<U_POINTL> all = toPoints(points, std::accumulate(counts, counts + polygons, 0));
    if (all.empty())
        return;
    m_records->selectClip(state.clip);
    m_records->selectPen(state.penWidth, state.penColor);
    m_records->selectBrush(state.brushColor);
    m_records->selectFilling(state.fillsOverlaps);
    // With a pen the corners move by half a pixel, so that the outline runs through the middles of
    // pixels; without one the area ends between pixels.
    m_records->selectUnit(state.cornerSteps, state.penWidth != State::kNoPen);
    m_records->addPolygons(all, {counts, counts + polygons});
    m_records->penIs.reset(); // some programs draw no lines after areas with the pen that these had
}

/// Many programs skip the record for single pixels, but all know lines.
void MetafileWriter::SetPixel(int x, int y, uint32_t color) {
    m_records->selectClip(state.clip);
    m_records->selectUnit(1, true);
    // Uses the pixel's own colour instead of the state's pen. Since penIs remembers it, the next
    // line selects its pen again.
    m_records->selectPen(1, color);
    const std::vector<U_POINTL> dot{{x, y}, {x + 1, y}};
    m_records->add(U_EMRPOLYLINE_set(boundsOf(dot), 2, dot.data()));
}

void MetafileWriter::MoveToEx(int x, int y) { state.position = {x, y}; }
void MetafileWriter::LineTo(int x, int y) {
    const Point line[] = {state.position, {x, y}};
    // A line to the current position still leaves a dot, because Polyline lengthens it.
    Polyline(line, 2);
    state.position = {x, y};
}

void MetafileWriter::FillRect(int x, int y, int width, int height, uint32_t color) {
    if (width <= 0 || height <= 0)
        return;
    // The rectangle borrows pen, corner steps and brush for a plain Polygon, so the state is saved
    // before they are changed.
    const SavedState saved(*this);
    state.penWidth = State::kNoPen;
    state.cornerSteps = 1;
    state.brushColor = color;
    // Without a pen the corners lie between pixels: x = 2 and width = 3 run from 2 to 5 and cover
    // pixels 2, 3 and 4.
    const Point corners[] = {{x, y}, {x + width, y}, {x + width, y + height}, {x, y + height}};
    Polygon(corners, 4);
}

void MetafileWriter::ExtTextOutW(int x, int y, int, const std::wstring& text) {
    if (text.empty())
        return;
    const DeviceText shown(state, text);
    // Turns a place in the text into whole pixels of the device, with the rotation of the font
    // applied.
    const auto place = [&](double across, double up) {
        const auto [column, row] = shown.place(x, y, across, up);
        return Point{int(std::lround(column)), int(std::lround(row))};
    };
    const SavedState saved(*this);
    // Some programs paint white paper under texts whose font has such lines.
    state.font.underline = state.font.strikeOut = false;
    state.penColor = state.textColor;
    // The underline and strike-out that were just taken from the font are drawn as lines through
    // the middle of each bar: from -3 to -1 gives a pen of 2 at -2.
    for (const VYR::Objects::SBox2& bar : shown.layout.Bars()) {
        state.penWidth = int(std::lround(bar.maxY - bar.minY));
        const double middle = double(bar.minY + bar.maxY) / 2;
        const Point ends[] = {place(double(bar.minX), middle), place(double(bar.maxX), middle)};
        Polyline(ends, 2);
    }
    m_records->selectClip(state.clip);
    m_records->selectText(state);
    // The bars may have left the unit at the middles of pixels, while texts are placed from the
    // corners.
    m_records->selectUnit(1, false);
    // Sums the advances of the glyphs by character, in the order in which the runs are shown.
    // Characters that no glyph names keep 0, and glyphs without a valid character are passed over.
    std::vector<double> widths(text.size());
    for (const auto& glyph : shown.layout.Glyphs())
        if (glyph.Character >= 0 && size_t(glyph.Character) < widths.size())
            widths[size_t(glyph.Character)] += double(glyph.Advance);
    // Not all programs find the order of runs that go in different directions: each gets its place.
    double start = 0;
    // Counts the characters of the runs before this one, since widths goes through them one after
    // another.
    for (size_t first = 0; const ShownRun& run : shown.runs) {
        std::vector<std::pair<int, double>> characters; // in the order in which programs read them
        // Pairs each character's place in the text with its shown width, so sorting by place
        // carries the widths along: places 2, 1, 0 with widths 5, 6, 7 are written as 7, 6, 5.
        for (size_t i = 0; i < run.text.size(); ++i)
            characters.emplace_back(run.places[i], widths[first + i]);
        std::ranges::sort(characters);
        first += run.text.size();
        std::wstring written;
        std::vector<uint32_t> advances;
        double end = 0;
        long used = 0;
        for (const auto& [place, width] : characters) {
            written += text[size_t(place)];
            end += width;
            // Rounds the running end instead of each width, so errors don't add up: three widths
            // of 3.4 end at 3.4, 6.8 and 10.2 and give 3, 4 and 3. A step back becomes 0, because
            // advances are written unsigned.
            const long advance = std::max(0L, std::lround(end) - used);
            used += advance;
            advances.push_back(uint32_t(advance));
            if (uint32_t(written.back()) >= 0x10000)
                advances.push_back(0); // of its second half
        }
        // The start is kept unrounded across the runs, so only the final place is rounded.
        writeText(place(start, shown.origin), toUtf16(written), advances);
        start += end;
    }
}

/// Programs that lack the font still put the characters where they belong. Parts of a ligature have no width.
void MetafileWriter::writeText(Point place, std::vector<uint16_t> units, std::vector<uint32_t> advances) {
    // A box that ends before it starts stands for no bounds.
    const U_RECTL none{0, 0, -1, -1};
    // Every UTF-16 unit needs its own advance, so both vectors must have the same length. The
    // block is freed once the record has been made from it.
    const std::unique_ptr<char, decltype(&std::free)> content(
        emrtext_set({place.x, place.y}, uint32_t(units.size()), 2, units.data(), U_ETO_NONE, none, advances.data()),
        &std::free);
    // Some programs join texts that follow one another and misplace them; any such record keeps them apart.
    m_records->add(U_EMRSETPOLYFILLMODE_set(U_ALTERNATE));
    constexpr uint32_t kAdvanced = 2; // the scales count in the other mode only
    m_records->add(U_EMREXTTEXTOUTW_set(none, kAdvanced, 1, 1, reinterpret_cast<PU_EMRTEXT>(content.get())));
}

void MetafileWriter::StretchDIBits(int x, int y, int width, int height, int sourceX, int sourceY, int sourceWidth,
                                   int sourceHeight, const Bitmap& bitmap) {
    const int bytes = bitmap.bitsPerPixel / 8;
    if (!bitmap.bits || (bytes != 3 && bytes != 4) || width == 0 || height == 0 || sourceWidth <= 0 ||
        sourceHeight <= 0)
        return;
    // Not every program mirrors, cuts or starts at the top: the file has just the part that is seen, the usual way.
    const int left = std::max(sourceX, 0), top = std::max(sourceY, 0);
    const int columns = std::min(sourceX + sourceWidth, bitmap.width) - left;
    const int rows = std::min(sourceY + sourceHeight, bitmap.height) - top;
    if (columns <= 0 || rows <= 0)
        return;
    m_records->selectClip(state.clip);
    m_records->selectUnit(1, false);
    // Rows of such bitmaps are filled up to 4 bytes: 5 columns need 15 bytes and take 16.
    const size_t rowBytes = (size_t(columns) * 3 + 3) & ~size_t(3);
    std::vector<char> pixels(rowBytes * size_t(rows));
    for (int row = 0; row < rows; ++row) {
        // The file's rows go from the bottom up, so the first one is the lowest row of the part. A
        // negative height turns the picture over, and then the top row comes first.
        const int down = top + (height < 0 ? row : rows - 1 - row);
        const uint8_t* from =
            bitmap.bits + ptrdiff_t(bitmap.topDown ? down : bitmap.height - 1 - down) * bitmap.rowBytes;
        for (int column = 0; column < columns; ++column) {
            const int across = left + (width < 0 ? columns - 1 - column : column);
            // Copies blue, green and red; a fourth byte is left behind, since the file gets 24
            // bits a pixel.
            std::copy_n(from + ptrdiff_t(across) * bytes, 3,
                        pixels.data() + size_t(row) * rowBytes + size_t(column) * 3);
        }
    }
    const U_POINTL place{width < 0 ? x + width : x, height < 0 ? y + height : y};
    // The mirroring is already done in the pixels, so the file gets a positive size.
    const U_POINTL size{std::abs(width), std::abs(height)};
    // A positive number of rows in this header says that they run from the bottom up, which the
    // loop above relies on.
    const std::unique_ptr<U_BITMAPINFO, decltype(&std::free)> info(
        bitmapinfo_set(bitmapinfoheader_set(columns, rows, 1, 24, U_BI_RGB, uint32_t(pixels.size()), 0, 0, 0, 0),
                       nullptr),
        &std::free);
    m_records->add(U_EMRSTRETCHDIBITS_set({place.x, place.y, place.x + size.x - 1, place.y + size.y - 1}, place, size,
                                          {0, 0}, {columns, rows}, U_DIB_RGB_COLORS, U_SRCCOPY, info.get(),
                                          uint32_t(pixels.size()), pixels.data()));
}
} // namespace windows
