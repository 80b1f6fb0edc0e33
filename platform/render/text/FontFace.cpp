/*
 * Finds a font of this machine for a text style and gives its glyphs as polygons, triangles and
 * ink boxes, and texts as placed glyphs, in units of the em. Find asks MachineFonts, which matches
 * names through fontconfig and opens files with FreeType as FileFace objects; those flatten
 * outlines, fill them with the GLU tessellator and place characters with HarfBuzz. Results are
 * made on first request and kept for later calls. MachineFonts doesn't lock by itself: its callers
 * have to hold FontLock.
 */
#include "render/text/FontFace.h"

#include <GL/glu.h>
#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_BBOX_H
#include FT_OUTLINE_H
#include <hb-ft.h>
#include <hb-ot.h>

#include <algorithm>
#include <map>
#include <mutex>
#include <unordered_map>

#include "render/device/Sys.h"
#include "render/text/TextGlobalSetting.h"

namespace VYR::Text {

namespace {

/// The library and its faces allow one user at a time.
std::recursive_mutex& FontLock() {
    // Recursive, because locked methods call each other: Find opens a face whose constructor calls
    // Ink, and Outline measures strokes through Ink and Outline. Find and FamilyWith lock before
    // they call MachineFonts::Get, so this object is built before the fonts and, as statics go in
    // reverse order, outlives the faces that lock it in their destructors.
    static std::recursive_mutex lock;
    return lock;
}

/// Collects the triangles of a filled outline.
struct Filling {
    FontFace::Shape& Shape;

    // Corners travel through the library as their numbers.
    static void* Number(std::size_t i) { return reinterpret_cast<void*>(i + 1); }
    // Number adds 1 so that the first corner doesn't travel as a null pointer; here the 1 comes
    // off again.
    static void Vertex(void* corner, void* self) {
        static_cast<Filling*>(self)->Shape.Triangles.push_back(
            static_cast<std::uint32_t>(reinterpret_cast<std::size_t>(corner) - 1));
    }
    // Called where contours cross or points fall together: the new corner goes to the end of
    // Points and its number back to the library. Triangles hold numbers, not addresses, so Points
    // may move in memory as it grows.
    static void Combine(GLdouble at[3], void* [4], GLfloat[4], void** out, void* self) {
        std::vector<float2>& points = static_cast<Filling*>(self)->Shape.Points;
        points.emplace_back(static_cast<float>(at[0]), static_cast<float>(at[1]));
        *out = Number(points.size() - 1);
    }
    // With this callback there are no strips and fans.
    static void Edge(GLboolean, void*) {}
};

// The winding rule fills whatever the contours surround a number of times other than zero in sum.
// Overlapping parts of a letter stay filled that way, and a hole is left where an inner contour
// runs against the outer one: 1 - 1 = 0.
void Fill(FontFace::Shape& shape) {
    using Callback = void (*)();
    Filling filling{shape};
    GLUtesselator* tessellator = gluNewTess();
    gluTessCallback(tessellator, GLU_TESS_VERTEX_DATA, reinterpret_cast<Callback>(Filling::Vertex));
    gluTessCallback(tessellator, GLU_TESS_COMBINE_DATA, reinterpret_cast<Callback>(Filling::Combine));
    gluTessCallback(tessellator, GLU_TESS_EDGE_FLAG_DATA, reinterpret_cast<Callback>(Filling::Edge));
    gluTessProperty(tessellator, GLU_TESS_WINDING_RULE, GLU_TESS_WINDING_NONZERO);
    gluTessNormal(tessellator, 0, 0, 1);
    gluTessBeginPolygon(tessellator, &filling);
    for (const std::vector<float2>& contour : shape.Contours) {
        gluTessBeginContour(tessellator);
        for (const float2& point : contour) {
            GLdouble place[3] = {point.x, point.y, 0};
            shape.Points.push_back(point);
            gluTessVertex(tessellator, place, Filling::Number(shape.Points.size() - 1));
        }
        gluTessEndContour(tessellator);
    }
    gluTessEndPolygon(tessellator);
    gluDeleteTess(tessellator);
    shape.Triangles.resize(shape.Triangles.size() / 3 * 3);
}

/// Turns an outline with curves into polygons.
struct Flattening {
    std::vector<std::vector<float2>>& Contours;
    float Scale;
    int Conics, Cubics; ///< pieces of a curve
    float2 At;

    float2 Point(const FT_Vector* v) const {
        return {static_cast<float>(v->x) * Scale, static_cast<float>(v->y) * Scale};
    }
    void Add(const float2& p) {
        if (Contours.empty())
            Contours.emplace_back();
        if (Contours.back().empty() || !(Contours.back().back() == p))
            Contours.back().push_back(p);
        At = p;
    }
    static Flattening& Self(void* self) { return *static_cast<Flattening*>(self); }
    static int Move(const FT_Vector* to, void* self) {
        Self(self).Contours.emplace_back();
        Self(self).Add(Self(self).Point(to));
        return 0;
    }
    static int Line(const FT_Vector* to, void* self) {
        Self(self).Add(Self(self).Point(to));
        return 0;
    }
    static int Conic(const FT_Vector* control, const FT_Vector* to, void* self) {
        // The start is copied, since Add moves At while the curve is still being computed. With 3
        // pieces t is 1/3, 2/3 and 1: the first point weighs a, b and c by 4/9, 4/9 and 1/9, and
        // the last is c itself, so the next segment joins on.
        const float2 a = Self(self).At, b = Self(self).Point(control), c = Self(self).Point(to);
        for (int i = 1, count = Self(self).Conics; i <= count; ++i) {
            const float t = static_cast<float>(i) / static_cast<float>(count), u = 1 - t;
            Self(self).Add(a * (u * u) + b * (2 * u * t) + c * (t * t));
        }
        return 0;
    }
    static int Cubic(const FT_Vector* c1, const FT_Vector* c2, const FT_Vector* to, void* self) {
        const float2 a = Self(self).At, b = Self(self).Point(c1), c = Self(self).Point(c2), d = Self(self).Point(to);
        for (int i = 1, count = Self(self).Cubics; i <= count; ++i) {
            const float t = static_cast<float>(i) / static_cast<float>(count), u = 1 - t;
            Self(self).Add(a * (u * u * u) + b * (3 * u * u * t) + c * (3 * u * t * t) + d * (t * t * t));
        }
        return 0;
    }
};

class FileFace : public FontFace {
public:
    explicit FileFace(FT_Face face) : mFace(face) {
        // Has to be set before Ink is called below, which divides by it. The 2048 stands in when
        // the face states no size.
        UnitsPerEm = face->units_per_EM ? face->units_per_EM : 2048;
        const auto em = static_cast<float>(UnitsPerEm);
        Ascent = static_cast<float>(face->ascender) / em;
        Descent = static_cast<float>(-face->descender) / em;
        LineGap = std::max(0.0f, static_cast<float>(face->height - face->ascender + face->descender) / em);
        Italic = (face->style_flags & FT_STYLE_FLAG_ITALIC) != 0;
        Bold = (face->style_flags & FT_STYLE_FLAG_BOLD) != 0;
        if (const SBox2 capital = Ink(FT_Get_Char_Index(face, 'H')); capital.maxY > 0)
            CapHeight = capital.maxY;
        // The shaper's face holds its own reference to the FreeType face, and the font one to the
        // shaper's face, so the local one can go at once. The scale makes HarfBuzz count in font
        // units, which PlaceRun turns into ems.
        hb_face_t* shaped = hb_ft_face_create_referenced(face);
        mShaper = hb_font_create(shaped);
        hb_face_destroy(shaped);
        hb_ot_font_set_funcs(mShaper);
        hb_font_set_scale(mShaper, UnitsPerEm, UnitsPerEm);
        // The upper half of the face index numbers the named variants of a variable font from 1
        // on, while HarfBuzz counts from 0: 0x30000 gives 3 and selects 2. Without this the
        // advances would be those of the default variant.
        if (const FT_Long weight = face->face_index >> 16)
            hb_font_set_var_named_instance(mShaper, static_cast<unsigned>(weight - 1));
    }
    ~FileFace() override {
        std::lock_guard lock(FontLock());
        hb_font_destroy(mShaper);
        FT_Done_Face(mFace);
    }

    // The empty shape is stored before loading, so a glyph that can't be loaded stays empty and
    // isn't tried again. The reference stays good while the face lives: entries aren't erased, and
    // the shape itself lies on the heap.
    const Shape& Outline(std::uint32_t glyph, Detail detail) override {
        std::lock_guard lock(FontLock());
        std::unique_ptr<Shape>& shape = mGlyphs[glyph].Shapes[static_cast<int>(detail)];
        if (shape)
            return *shape;
        shape = std::make_unique<Shape>();
        if (FT_Load_Glyph(mFace, glyph, FT_LOAD_NO_SCALE) != 0)
            return *shape;
        static const FT_Outline_Funcs functions{
            Flattening::Move, Flattening::Line, Flattening::Conic, Flattening::Cubic, 0, 0};
        constexpr int pieces[][2] = {{1, 2}, {3, 4}, {3, 4}, {3, 4}, {8, 12}};
        const auto& [conics, cubics] = pieces[static_cast<int>(detail)];
        Flattening flattening{shape->Contours, 1 / static_cast<float>(UnitsPerEm), conics, cubics, {}};
        FT_Outline& outline = mFace->glyph->outline;
        // Strokes too thin for this detail are widened. What they lack is judged once for the
        // whole face, not glyph by glyph, so letters grow by the same amount: the stems of an n
        // are measured along x, the bars of an e along y.
        if (const float least = LeastStroke(detail); least > 0) {
            if (mThinnest.x == 0)
                mThinnest = {ThinnestStroke(L'n', &float2::x, &float2::y),
                             ThinnestStroke(L'e', &float2::y, &float2::x)};
            // Measuring loads other glyphs into the same slot, to which outline refers, so this
            // glyph has to be loaded again before it is changed.
            FT_Load_Glyph(mFace, glyph, FT_LOAD_NO_SCALE);
            // In font units: a least width of 0.06 against an own one of 0.04 gives 0.02 * 2048 =
            // 40.96, cut to 40. A stroke that is wide enough gains 0.
            const auto gain = [&](float own) {
                return static_cast<FT_Pos>(std::max(0.0f, least - own) * static_cast<float>(UnitsPerEm));
            };
            const FT_Pos wider = gain(mThinnest.x), higher = gain(mThinnest.y);
            FT_Outline_EmboldenXY(&outline, wider, higher);
            FT_Outline_Translate(&outline, -wider / 2, -higher / 2); // half of it lies on either side
        }
        FT_Outline_Decompose(&outline, &functions, &flattening);
        // FreeType returns to the first point at the end of a contour. That copy is removed,
        // because Fill and ThinnestStroke take the last point as joined to the first.
        for (std::vector<float2>& contour : shape->Contours)
            if (contour.size() > 1 && contour.front() == contour.back())
                contour.pop_back();
        Fill(*shape);
        return *shape;
    }

    // Measures the outline as the font has it, without the widening that Outline may add.
    // IsMeasured is set before anything can fail, so a space or a glyph that can't be loaded keeps
    // the default box and isn't loaded again for it.
    SBox2 Ink(std::uint32_t glyph) override {
        std::lock_guard lock(FontLock());
        Glyph& known = mGlyphs[glyph];
        if (known.IsMeasured)
            return known.Ink;
        known.IsMeasured = true;
        FT_BBox box;
        if (FT_Load_Glyph(mFace, glyph, FT_LOAD_NO_SCALE) != 0 || mFace->glyph->outline.n_points == 0 ||
            FT_Outline_Get_BBox(&mFace->glyph->outline, &box) != 0)
            return known.Ink;
        const auto em = static_cast<float>(UnitsPerEm);
        known.Ink = {static_cast<float>(box.xMin) / em, static_cast<float>(box.yMin) / em,
                     static_cast<float>(box.xMax) / em, static_cast<float>(box.yMax) / em};
        return known.Ink;
    }

    std::vector<Placed> Place(const wchar_t* text, int length, bool kerning) override {
        std::lock_guard lock(FontLock());
        std::vector<Placed> placed;
        if (std::all_of(text, text + length, IsPlain)) {
            PlacePlain(text, length, kerning, placed);
            return placed;
        }
        std::vector<std::uint32_t> codes(text, text + length);
        // Breaks and tabs get the width of a space and so survive the removal below, which takes
        // out other control characters. That comes after shaping, as removing them before would
        // shift the indices in Character.
        std::ranges::replace_if(
            codes, [](std::uint32_t c) { return c == L'\n' || c == L'\t'; }, L' ');
        // Each script has its own rules; spaces and the like go with the characters before them.
        hb_unicode_funcs_t* unicode = hb_unicode_funcs_get_default();
        const auto scriptAt = [&](int i) {
            const hb_script_t script = hb_unicode_script(unicode, codes[static_cast<std::size_t>(i)]);
            return script == HB_SCRIPT_COMMON || script == HB_SCRIPT_INHERITED ? HB_SCRIPT_INVALID : script;
        };
        // A run ends before the first character of another script. One that opens with signs of no
        // script takes that of the first letter: a bracket, two Latin letters, a space and two
        // Cyrillic ones give the runs 0 to 3 and 4 to 5.
        for (int start = 0, end = 0; start < length; start = end) {
            hb_script_t script = scriptAt(start);
            for (end = start + 1; end < length; ++end)
                if (const hb_script_t next = scriptAt(end); next != HB_SCRIPT_INVALID && next != script) {
                    if (script != HB_SCRIPT_INVALID)
                        break;
                    script = next;
                }
            PlaceRun(codes, start, end - start, kerning, placed);
        }
        std::erase_if(placed, [&](const Placed& p) { return codes[static_cast<std::size_t>(p.Character)] < L' '; });
        return placed;
    }

    bool HasGlyph(wchar_t character) override {
        std::lock_guard lock(FontLock());
        return FT_Get_Char_Index(mFace, static_cast<FT_ULong>(character)) != 0;
    }

private:
    struct Glyph {
        bool IsMeasured = false;
        SBox2 Ink;
        std::unique_ptr<Shape> Shapes[5]; ///< by Detail
    };

    /// Of those that a line through the middle of a letter crosses.
    float ThinnestStroke(wchar_t letter, float float2::*along, float float2::*across) {
        // Cuts the letter's polygons through the middle of its ink box, notes where edges cross
        // and which way they run, and measures from where the count leaves 0 to where it returns.
        // Crossings at 0.1, 0.2, 0.4 and 0.52 with alternating turns give strokes of 0.1 and 0.12,
        // so 0.1. Without a crossing the result is a whole em.
        const std::uint32_t glyph = FT_Get_Char_Index(mFace, static_cast<FT_ULong>(letter));
        const SBox2 ink = Ink(glyph);
        const float2 centre((ink.minX + ink.maxX) / 2, (ink.minY + ink.maxY) / 2);
        const float middle = centre.*across;
        std::vector<std::pair<float, int>> met;
        for (const std::vector<float2>& contour : Outline(glyph, Detail::Fine).Contours)
            for (std::size_t i = 0; i < contour.size(); ++i) {
                const float2 &a = contour[i], &b = contour[(i + 1) % contour.size()];
                // A corner right on the line counts as beyond it, so a contour passing through it
                // is met once. The test also keeps the divisor from being 0, as a and b lie on
                // different sides.
                if ((a.*across < middle) != (b.*across < middle))
                    met.emplace_back(a.*along + (middle - a.*across) * (b.*along - a.*along) / (b.*across - a.*across),
                                     a.*across < middle ? 1 : -1);
            }
        std::sort(met.begin(), met.end());
        float thinnest = 1, start = 0;
        int depth = 0; // contours may overlap
        for (const auto& [place, turn] : met) {
            if (depth == 0)
                start = place;
            depth += turn;
            if (depth == 0)
                thinnest = std::min(thinnest, place - start);
        }
        return thinnest;
    }

    /// Latin letters and signs, of which each looks the same beside any other.
    static bool IsPlain(wchar_t c) { return (c >= 0x20 && c < 0x7F) || (c >= 0xA0 && c < 0x180 && c != 0xAD); }

    /// The same as by the shaper, which is asked only once for each pair.
    void PlacePlain(const wchar_t* text, int length, bool kerning, std::vector<Placed>& placed) {
        placed.reserve(static_cast<std::size_t>(length));
        for (int i = 0; i < length; ++i) {
            const auto code = static_cast<std::uint32_t>(text[i]);
            // IsPlain lets through only codes below 0x180, the length of mPlain; the two bounds
            // have to change together.
            Plain& own = mPlain[code];
            if (!own.IsKnown) {
                std::vector<Placed> alone;
                PlaceRun({code}, 0, 1, false, alone);
                own = alone.empty() ? Plain{true, 0, 0} : Plain{true, alone[0].Glyph, alone[0].Advance};
            }
            placed.push_back({own.Glyph, i, own.Advance, 0, 0});
            if (!kerning || i == 0)
                continue;
            const auto before = static_cast<std::uint32_t>(text[i - 1]);
            // Both codes fit in 16 bits, so each pair has its own key: 0x41 before 0x56 gives
            // 0x410056. The value is how much the first one's advance changes beside the second:
            // 0.61 in the pair against 0.68 alone is -0.07. It stays 0 if shaping doesn't return
            // two glyphs.
            const auto [pair, isNew] = mKerning.try_emplace(before << 16 | code, 0.0f);
            if (isNew) {
                std::vector<Placed> both;
                PlaceRun({before, code}, 0, 2, true, both);
                if (both.size() == 2)
                    pair->second = both[0].Advance - mPlain[before].Advance;
            }
            placed[static_cast<std::size_t>(i) - 1].Advance += pair->second;
        }
    }

    void PlaceRun(const std::vector<std::uint32_t>& codes, int start, int length, bool kerning,
                  std::vector<Placed>& placed) {
        hb_buffer_t* buffer = hb_buffer_create();
        // The buffer gets the whole text and the range to shape, so HarfBuzz sees the neighbours
        // as context and numbers clusters by their index in the whole text, which becomes
        // Character.
        hb_buffer_add_utf32(buffer, codes.data(), static_cast<int>(codes.size()), static_cast<unsigned>(start), length);
        hb_buffer_guess_segment_properties(buffer);
        // Texts come in the order in which they are shown, whatever way their script runs.
        hb_buffer_set_direction(buffer, HB_DIRECTION_LTR);
        // A character keeps its own place, so that callers can measure and move each.
        const hb_feature_t features[] = {{HB_TAG('k', 'e', 'r', 'n'), kerning ? 1u : 0u, 0, ~0u},
                                         {HB_TAG('l', 'i', 'g', 'a'), 0, 0, ~0u}};
        hb_shape(mShaper, buffer, features, 2);
        unsigned count = 0;
        const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
        const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer, &count);
        const float scale = 1 / static_cast<float>(UnitsPerEm);
        // After shaping, codepoint holds the number of a glyph. Several glyphs may share a cluster
        // and several characters may merge into one, so the result needn't match the text one to
        // one.
        for (unsigned i = 0; i < count; ++i)
            placed.push_back({infos[i].codepoint, static_cast<int>(infos[i].cluster),
                              static_cast<float>(positions[i].x_advance) * scale,
                              static_cast<float>(positions[i].x_offset) * scale,
                              static_cast<float>(positions[i].y_offset) * scale});
        hb_buffer_destroy(buffer);
    }

    struct Plain {
        bool IsKnown = false;
        std::uint32_t Glyph = 0;
        float Advance = 0;
    };

    FT_Face mFace;
    float2 mThinnest; ///< widths of upright and level strokes; 0: not measured yet
    hb_font_t* mShaper = nullptr;
    std::unordered_map<std::uint32_t, Glyph> mGlyphs;
    Plain mPlain[0x180];
    std::unordered_map<std::uint32_t, float> mKerning; ///< what a pair of plain characters lies closer or farther
};

/// What fonts this machine has, what stands in for others and which signs each holds is fontconfig's knowledge. Its
/// answers are kept.
class MachineFonts {
public:
    static MachineFonts& Get() {
        static MachineFonts fonts;
        return fonts;
    }

    struct Answer {
        std::shared_ptr<FontFace> Face; ///< null when there are no fonts at all
        bool IsOwn = false;             ///< of the family that was asked for
    };
    /// The name may have others behind a comma.
    const Answer& Find(const std::wstring& name, bool bold, bool italic) {
        const auto [known, isNew] = mAnswers[2 * bold + italic].try_emplace(name);
        if (!isNew)
            return known->second;
        Answer& answer = known->second;
        const std::string family = FamilyOf(name);
        FcResult result;
        const Pattern asked = Ask(family, bold, italic),
                      found(FcFontSetMatch(mConfig, &mFonts, 1, asked.get(), &result));
        if (!found)
            return answer;
        answer.Face = Open(found.get());
        // The match is the closest font there is, whatever its family. So the names it carries, of
        // which there may be several, are compared with the one asked for, without regard to case.
        for (int i = 0; !answer.IsOwn; ++i) {
            FcChar8* own;
            if (FcPatternGetString(found.get(), FC_FAMILY, i, &own) != FcResultMatch)
                break;
            answer.IsOwn = FcStrCmpIgnoreCase(own, Text(family)) == 0;
        }
        return answer;
    }

    // Takes the first font that holds the character, in order of likeness to the named one. An
    // empty name means that none does, and is kept like any other answer.
    const KString& FamilyWith(wchar_t character, const std::wstring& name) {
        Others& others = mOthers[name];
        const auto [known, isNew] = others.Families.try_emplace(character);
        if (!isNew)
            return known->second;
        if (!others.Fonts) {
            FcResult result;
            others.Fonts.reset(
                FcFontSetSort(mConfig, &mFonts, 1, Ask(FamilyOf(name), false, false).get(), FcTrue, nullptr, &result));
        }
        for (int i = 0; others.Fonts && i < others.Fonts->nfont; ++i) {
            FcPattern* font = others.Fonts->fonts[i];
            FcCharSet* characters;
            FcChar8* family;
            if (FcPatternGetCharSet(font, FC_CHARSET, 0, &characters) != FcResultMatch ||
                !FcCharSetHasChar(characters, static_cast<FcChar32>(character)) ||
                FcPatternGetString(font, FC_FAMILY, 0, &family) != FcResultMatch)
                continue;
            FcChar32 letter;
            for (int length; *family && (length = FcUtf8ToUcs4(family, &letter, 4)) > 0; family += length)
                known->second += static_cast<wchar_t>(letter);
            break;
        }
        return known->second;
    }

private:
    using Pattern = std::unique_ptr<FcPattern, decltype([](FcPattern* pattern) { FcPatternDestroy(pattern); })>;
    using FontSet = std::unique_ptr<FcFontSet, decltype([](FcFontSet* fonts) { FcFontSetDestroy(fonts); })>;
    struct Others {
        FontSet Fonts; ///< those that hold more than the ones before them, the most alike first
        std::unordered_map<wchar_t, KString> Families;
    };

    MachineFonts() : mConfig(FcConfigReference(nullptr)) {
        if (FT_Init_FreeType(&mLibrary) != 0)
            return;
        // Patterns go into mFonts without being copied and still belong to the configuration, so
        // the reference in mConfig has to be held as long as mFonts is used.
        for (const FcSetName set : {FcSetSystem, FcSetApplication}) {
            const FcFontSet* fonts = mConfig ? FcConfigGetFonts(mConfig, set) : nullptr;
            for (int i = 0; fonts && i < fonts->nfont; ++i)
                if (IsUsable(fonts->fonts[i]))
                    FcFontSetAdd(mFonts, fonts->fonts[i]);
        }
        if (mFonts->nfont == 0)
            Devices::Sys::Error(L"there are no fonts on this machine, so texts in TrueType fonts are missing");
    }

    /// One with outlines and tables for shaping. Those whose weight can be chosen come once more for each of their
    /// weights.
    static bool IsUsable(FcPattern* font) {
        FcChar8* format;
        FcBool hasOutlines = FcFalse, isVariable = FcFalse;
        // A property that the pattern lacks leaves the preset FcFalse, so a font that doesn't
        // state outlines is refused.
        FcPatternGetBool(font, FC_OUTLINE, 0, &hasOutlines);
        FcPatternGetBool(font, FC_VARIABLE, 0, &isVariable);
        return hasOutlines && !isVariable && FcPatternGetString(font, FC_FONTFORMAT, 0, &format) == FcResultMatch &&
               (FcStrCmp(format, Text("TrueType")) == 0 || FcStrCmp(format, Text("CFF")) == 0);
    }

    static const FcChar8* Text(const std::string& text) { return reinterpret_cast<const FcChar8*>(text.c_str()); }
    static std::string FamilyOf(const std::wstring& name) {
        std::string family;
        for (const wchar_t letter : name.substr(0, name.find(L','))) {
            FcChar8 bytes[FC_UTF8_MAX_LEN];
            family.append(reinterpret_cast<char*>(bytes),
                          static_cast<std::size_t>(FcUcs4ToUtf8(static_cast<FcChar32>(letter), bytes)));
        }
        return family;
    }
    Pattern Ask(const std::string& family, bool bold, bool italic) const {
        Pattern pattern(FcPatternCreate());
        FcPatternAddString(pattern.get(), FC_FAMILY, Text(family));
        FcPatternAddInteger(pattern.get(), FC_WEIGHT, bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
        FcPatternAddInteger(pattern.get(), FC_SLANT, italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
        // Matching needs both steps in this order: first the configuration's rules, which can add
        // families that stand in, then defaults for what is still unset.
        FcConfigSubstitute(mConfig, pattern.get(), FcMatchPattern);
        FcDefaultSubstitute(pattern.get());
        return pattern;
    }

    std::shared_ptr<FontFace> Open(FcPattern* font) {
        FcChar8* path;
        int index = 0;
        if (FcPatternGetString(font, FC_FILE, 0, &path) != FcResultMatch)
            return nullptr;
        FcPatternGetInteger(font, FC_INDEX, 0, &index);
        // The index tells apart the fonts in one file and, in its upper half, the variants of a
        // variable font. Names and styles that lead to the same entry share one face and the
        // glyphs it has made. A file that fails leaves null here and is tried again when another
        // answer leads to it.
        std::shared_ptr<FontFace>& open = mOpen[{reinterpret_cast<char*>(path), index}];
        FT_Face face;
        if (!open && FT_New_Face(mLibrary, reinterpret_cast<char*>(path), index, &face) == 0)
            open = std::make_shared<FileFace>(face);
        if (!open)
            Devices::Sys::Error(L"a font of this machine can't be read, so texts in it are missing");
        return open;
    }

    FT_Library mLibrary = nullptr;
    FcConfig* mConfig;
    FcFontSet* mFonts = FcFontSetCreate();
    // FontFace::Find holds a reference to one answer while it looks up another, so the container
    // has to keep its entries in place when it grows, as unordered_map does.
    std::unordered_map<std::wstring, Answer> mAnswers[4]; ///< upright, slanted, bold, both
    std::unordered_map<std::wstring, Others> mOthers;
    std::map<std::pair<std::string, int>, std::shared_ptr<FontFace>> mOpen;
};

} // namespace

KString FontFace::FamilyWith(wchar_t character, const TextStyle& style) {
    std::lock_guard lock(FontLock());
    return MachineFonts::Get().FamilyWith(character, style.FontName);
}

// Whatever isn't listed is a sign, so a space counts as one, while an accent that attaches to a
// letter doesn't.
bool FontFace::IsSign(wchar_t character) {
    switch (hb_unicode_general_category(hb_unicode_funcs_get_default(), static_cast<hb_codepoint_t>(character))) {
    case HB_UNICODE_GENERAL_CATEGORY_CONTROL:
    case HB_UNICODE_GENERAL_CATEGORY_FORMAT:
    case HB_UNICODE_GENERAL_CATEGORY_SPACING_MARK:
    case HB_UNICODE_GENERAL_CATEGORY_ENCLOSING_MARK:
    case HB_UNICODE_GENERAL_CATEGORY_NON_SPACING_MARK:
        return false;
    default:
        return true;
    }
}

std::shared_ptr<FontFace> FontFace::Find(const TextStyle& style) {
    std::lock_guard lock(FontLock());
    MachineFonts& fonts = MachineFonts::Get();
    const bool bold = style.Weight >= 600, italic = style.Italic != 0;
    const MachineFonts::Answer& found = fonts.Find(style.FontName, bold, italic);
    if (found.IsOwn)
        return found.Face;
    if (AFontAlternate* alternate = TextGlobalSetting::GetFontDeviceSetting().FontAlternateFunction()) {
        AFontAlternate::Result result{style.FontName.substr(0, style.FontName.find(L','))};
        int kind = style.ShapeFont ? 2 : 1;
        if (alternate->Query(kind, &result, nullptr, nullptr))
            if (const MachineFonts::Answer& other = fonts.Find(result.Name, bold, italic); other.IsOwn)
                return other.Face;
    }
    return found.Face;
}

} // namespace VYR::Text
