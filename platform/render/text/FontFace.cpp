#include "render/text/FontFace.h"

#include <GL/glu.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_BBOX_H
#include FT_OUTLINE_H
#include FT_SFNT_NAMES_H
#include FT_TRUETYPE_IDS_H
#include FT_TRUETYPE_TABLES_H
#include <hb-ft.h>
#include <hb-ot.h>

#include <algorithm>
#include <cstdlib>
#include <cwctype>
#include <filesystem>
#include <map>
#include <mutex>
#include <unordered_map>

#include "render/device/Sys.h"
#include "render/text/TextGlobalSetting.h"

namespace VYR::Text {

namespace {

/// The library and its faces allow one user at a time.
std::recursive_mutex& FontLock() {
    static std::recursive_mutex lock;
    return lock;
}

/// Collects the triangles of a filled outline.
struct Filling {
    FontFace::Shape& Shape;

    // Corners travel through the library as their numbers.
    static void* Number(std::size_t i) { return reinterpret_cast<void*>(i + 1); }
    static void Vertex(void* corner, void* self) {
        static_cast<Filling*>(self)->Shape.Triangles.push_back(
            static_cast<std::uint32_t>(reinterpret_cast<std::size_t>(corner) - 1));
    }
    static void Combine(GLdouble at[3], void* [4], GLfloat[4], void** out, void* self) {
        std::vector<float2>& points = static_cast<Filling*>(self)->Shape.Points;
        points.emplace_back(static_cast<float>(at[0]), static_cast<float>(at[1]));
        *out = Number(points.size() - 1);
    }
    // With this callback there are no strips and fans.
    static void Edge(GLboolean, void*) {}
};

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
        UnitsPerEm = face->units_per_EM ? face->units_per_EM : 2048;
        const auto em = static_cast<float>(UnitsPerEm);
        Ascent = static_cast<float>(face->ascender) / em;
        Descent = static_cast<float>(-face->descender) / em;
        LineGap = std::max(0.0f, static_cast<float>(face->height - face->ascender + face->descender) / em);
        Italic = (face->style_flags & FT_STYLE_FLAG_ITALIC) != 0;
        Bold = (face->style_flags & FT_STYLE_FLAG_BOLD) != 0;
        if (const SBox2 capital = Ink(FT_Get_Char_Index(face, 'H')); capital.maxY > 0)
            CapHeight = capital.maxY;
        hb_face_t* shaped = hb_ft_face_create_referenced(face);
        mShaper = hb_font_create(shaped);
        hb_face_destroy(shaped);
        hb_ot_font_set_funcs(mShaper);
        hb_font_set_scale(mShaper, UnitsPerEm, UnitsPerEm);
    }
    ~FileFace() override {
        std::lock_guard lock(FontLock());
        hb_font_destroy(mShaper);
        FT_Done_Face(mFace);
    }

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
        constexpr int pieces[][2] = {{1, 2}, {3, 4}, {8, 12}};
        const auto& [conics, cubics] = pieces[static_cast<int>(detail)];
        Flattening flattening{shape->Contours, 1 / static_cast<float>(UnitsPerEm), conics, cubics, {}};
        FT_Outline& outline = mFace->glyph->outline;
        if (detail == Detail::Rough && !Bold) {
            // Strokes thinner than a pixel would fall between the pixels; half of what they gain is on either side.
            const FT_Pos gain = UnitsPerEm / 32;
            FT_Outline_Embolden(&outline, gain);
            FT_Outline_Translate(&outline, -gain / 2, -gain / 2);
        }
        FT_Outline_Decompose(&outline, &functions, &flattening);
        for (std::vector<float2>& contour : shape->Contours)
            if (contour.size() > 1 && contour.front() == contour.back())
                contour.pop_back();
        Fill(*shape);
        return *shape;
    }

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
        std::ranges::replace_if(
            codes, [](std::uint32_t c) { return c == L'\n' || c == L'\t'; }, L' ');
        // Each script has its own rules; spaces and the like go with the characters before them.
        hb_unicode_funcs_t* unicode = hb_unicode_funcs_get_default();
        const auto scriptAt = [&](int i) {
            const hb_script_t script = hb_unicode_script(unicode, codes[static_cast<std::size_t>(i)]);
            return script == HB_SCRIPT_COMMON || script == HB_SCRIPT_INHERITED ? HB_SCRIPT_INVALID : script;
        };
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
        std::unique_ptr<Shape> Shapes[3]; ///< by Detail
    };

    /// Latin letters and signs, of which each looks the same beside any other.
    static bool IsPlain(wchar_t c) { return (c >= 0x20 && c < 0x7F) || (c >= 0xA0 && c < 0x180 && c != 0xAD); }

    /// The same as by the shaper, which is asked only once for each pair.
    void PlacePlain(const wchar_t* text, int length, bool kerning, std::vector<Placed>& placed) {
        placed.reserve(static_cast<std::size_t>(length));
        for (int i = 0; i < length; ++i) {
            const auto code = static_cast<std::uint32_t>(text[i]);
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
    hb_font_t* mShaper = nullptr;
    std::unordered_map<std::uint32_t, Glyph> mGlyphs;
    Plain mPlain[0x180];
    std::unordered_map<std::uint32_t, float> mKerning; ///< what a pair of plain characters lies closer or farther
};

std::wstring Lower(std::wstring text) {
    for (wchar_t& c : text)
        c = static_cast<wchar_t>(std::towlower(static_cast<std::wint_t>(c)));
    return text;
}

class FontList {
public:
    static FontList& Get() {
        static FontList list;
        return list;
    }

    std::shared_ptr<FontFace> Find(const std::wstring& family, bool bold, bool italic) {
        const Entry* best = nullptr;
        int worst = 0;
        for (Entry& entry : mEntries) {
            if (entry.Family != family)
                continue;
            const int difference = 2 * (entry.Bold != bold) + (entry.Italic != italic) + (entry.Plain ? 0 : 4);
            if (!best || difference < worst) {
                best = &entry;
                worst = difference;
            }
        }
        if (!best)
            return nullptr;
        std::shared_ptr<FontFace>& open = mOpen[best->Path];
        FT_Face face;
        if (!open && FT_New_Face(mLibrary, best->Path.c_str(), 0, &face) == 0)
            open = std::make_shared<FileFace>(face);
        return open;
    }
    /// Plain faces first, whatever their order.
    const std::wstring& FamilyWith(wchar_t character) {
        const auto [known, isNew] = mFamilies.try_emplace(character);
        for (const bool plain : {true, false})
            for (const Entry& entry : mEntries)
                if (isNew && known->second.empty() && (entry.Plain && !entry.Bold && !entry.Italic) == plain)
                    if (const auto face = Find(entry.Family, entry.Bold, entry.Italic);
                        face && face->HasGlyph(character))
                        known->second = entry.Family;
        return known->second;
    }
    std::wstring First() const { return mEntries.empty() ? std::wstring() : mEntries.front().Family; }

private:
    struct Entry {
        std::wstring Family;
        bool Bold, Italic, Plain;
        std::string Path;
    };

    FontList() {
        if (FT_Init_FreeType(&mLibrary) != 0)
            return;
        std::vector<std::filesystem::path> folders{"/usr/share/fonts", "/usr/local/share/fonts"};
        if (const char* home = std::getenv("HOME"))
            folders.emplace_back(std::filesystem::path(home) / ".fonts");
        for (const std::filesystem::path& folder : folders) {
            std::error_code error;
            for (std::filesystem::recursive_directory_iterator file(folder, error), end; !error && file != end;
                 file.increment(error))
                Add(file->path().string());
        }
        std::sort(mEntries.begin(), mEntries.end(), [](const Entry& a, const Entry& b) {
            return std::tie(a.Family, a.Path) < std::tie(b.Family, b.Path);
        });
        if (mEntries.empty())
            Devices::Sys::Error(L"there are no fonts on this machine, so texts in TrueType fonts are missing");
    }

    void Add(const std::string& path) {
        const std::string ending = path.size() > 4 ? path.substr(path.size() - 4) : std::string();
        FT_Face face;
        if ((ending != ".ttf" && ending != ".otf" && ending != ".ttc") ||
            FT_New_Face(mLibrary, path.c_str(), 0, &face) != 0)
            return;
        if (face->family_name && FT_IS_SCALABLE(face)) {
            const std::string family = face->family_name, style = face->style_name ? face->style_name : "";
            const bool plain = style.find("Condensed") == std::string::npos && style.find("Light") == std::string::npos;
            const Entry entry{Lower(std::wstring(family.begin(), family.end())),
                              (face->style_flags & FT_STYLE_FLAG_BOLD) != 0,
                              (face->style_flags & FT_STYLE_FLAG_ITALIC) != 0, plain, path};
            mEntries.push_back(entry);
            if (const std::wstring own = OwnFamily(face); !own.empty() && own != entry.Family)
                mEntries.push_back({own, entry.Bold, entry.Italic, plain, path});
        }
        FT_Done_Face(face);
    }

    /// The one that programs list, in which there are only bold and slanted faces beside the regular one: narrow ones
    /// have another.
    static std::wstring OwnFamily(FT_Face face) {
        FT_SfntName name;
        for (FT_UInt i = 0; i < FT_Get_Sfnt_Name_Count(face); ++i) {
            if (FT_Get_Sfnt_Name(face, i, &name) != 0 || name.name_id != TT_NAME_ID_FONT_FAMILY ||
                name.platform_id != TT_PLATFORM_MICROSOFT || name.language_id != TT_MS_LANGID_ENGLISH_UNITED_STATES)
                continue;
            std::wstring family;
            for (FT_UInt at = 0; at + 1 < name.string_len; at += 2)
                family += static_cast<wchar_t>(name.string[at] << 8 | name.string[at + 1]);
            return Lower(family);
        }
        return {};
    }

    FT_Library mLibrary = nullptr;
    std::vector<Entry> mEntries;
    std::map<std::string, std::shared_ptr<FontFace>> mOpen;
    std::map<wchar_t, std::wstring> mFamilies; ///< with characters that were asked for
};

} // namespace

KString FontFace::FamilyWith(wchar_t character) {
    std::lock_guard lock(FontLock());
    return FontList::Get().FamilyWith(character);
}

std::shared_ptr<FontFace> FontFace::Find(const TextStyle& style) {
    std::lock_guard lock(FontLock());
    FontList& fonts = FontList::Get();
    const bool bold = style.Weight >= 600, italic = style.Italic != 0;
    // Texts of one style come in a row.
    struct Found {
        std::wstring Name;
        bool Bold = false, Italic = false;
        std::shared_ptr<FontFace> Face;
    };
    static Found last;
    if (last.Face && last.Bold == bold && last.Italic == italic && last.Name == style.FontName)
        return last.Face;
    std::wstring name = style.FontName.substr(0, style.FontName.find(L','));
    if (auto face = fonts.Find(Lower(name), bold, italic)) {
        last = {style.FontName, bold, italic, face};
        return face;
    }
    if (AFontAlternate* alternate = TextGlobalSetting::GetFontDeviceSetting().FontAlternateFunction()) {
        AFontAlternate::Result result{name};
        int kind = style.ShapeFont ? 2 : 1;
        if (alternate->Query(kind, &result, nullptr, nullptr))
            if (auto face = fonts.Find(Lower(result.Name), bold, italic))
                return face;
    }
    name = Lower(name);
    const auto has = [&](const wchar_t* part) { return name.find(part) != std::wstring::npos; };
    const wchar_t* substitute = has(L"courier") || has(L"mono") || has(L"consol") ? L"dejavu sans mono"
                                : has(L"times") || has(L"serif") || has(L"roman") || has(L"georgia") ? L"dejavu serif"
                                                                                                     : L"dejavu sans";
    if (auto face = fonts.Find(substitute, bold, italic))
        return face;
    return fonts.Find(fonts.First(), bold, italic);
}

} // namespace VYR::Text
