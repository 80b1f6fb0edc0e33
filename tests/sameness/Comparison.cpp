#include "sameness/Comparison.h"

#include "imaging/Image.h"
#include "imaging/PictureFile.h"
#include "sameness/Stage.h"

#include <algorithm>
#include <cstdlib>

namespace {

/// Everything that a user can see of a drawing, and what clicks answer.
struct Seen {
    int width = 0; // of the picture
    std::vector<uint32_t> plain, lit, litParts;
    std::vector<std::string> picks; // of each cell of each view
};

template <typename F>
void forEachCell(const Drawing& drawing, F&& visit) {
    for (int view = 0; view < 2; ++view)
        for (int item = 0; item < int(drawing.items.size()); ++item)
            for (int place = 0; place < Drawing::kPlaces; ++place)
                visit(view, item, place);
}

Seen see(Shown& shown) {
    shown.stopHighlights();
    Seen seen{2 * shown.width, shown.frame(), {}, {}, {}};
    forEachCell(shown.drawing,
                [&](int view, int item, int place) { seen.picks.push_back(shown.picks(view, item, place)); });
    shown.highlight(0);
    seen.lit = shown.frame();
    shown.stopHighlights();
    shown.highlight(2);
    seen.litParts = shown.frame();
    shown.stopHighlights();
    return seen;
}

bool isAlike(uint32_t p, uint32_t q) {
    constexpr int kTolerance = 12;
    for (const int shift : {0, 8, 16})
        if (std::abs(int(p >> shift & 0xFF) - int(q >> shift & 0xFF)) > kTolerance)
            return false;
    return true;
}

/// Roundings at the border of a shape are no difference: round things stay as smooth as they once had to be.
bool differs(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b, int width, int x0, int y0, int size) {
    constexpr int kFewPixels = 4;
    const int height = int(a.size()) / width;
    const auto hasBeside = [&](const std::vector<uint32_t>& frame, int x, int y, uint32_t color) {
        for (int j = std::max(y - 1, 0); j <= std::min(y + 1, height - 1); ++j)
            for (int i = std::max(x - 1, 0); i <= std::min(x + 1, width - 1); ++i)
                if (isAlike(frame[size_t(j) * size_t(width) + size_t(i)], color))
                    return true;
        return false;
    };
    int count = 0;
    for (int y = y0; y < y0 + size; ++y)
        for (int x = x0; x < x0 + size; ++x) {
            const uint32_t p = a[size_t(y) * size_t(width) + size_t(x)], q = b[size_t(y) * size_t(width) + size_t(x)];
            count += !isAlike(p, q) && !(hasBeside(b, x, y, p) && hasBeside(a, x, y, q));
        }
    return count > kFewPixels;
}

void save(const std::vector<uint32_t>& frame, int width, const std::string& path) {
    const Imvo::Size size{width, int(frame.size()) / width};
    const Imvo::Image picture(const_cast<uint32_t*>(frame.data()), frame.size() * 4, width * 4, size,
                              std::make_shared<Imvo::RgbModel>(1, 2));
    PictureFile::write(path, PictureFile::Format::png, picture, false);
}

void save(const Seen& seen, const std::string& path) {
    save(seen.plain, seen.width, path + ".png");
    save(seen.lit, seen.width, path + "-lit.png");
    save(seen.litParts, seen.width, path + "-parts.png");
}

void addDifferences(const Drawing& drawing, const Seen& a, const Seen& b, const std::string& from,
                    std::vector<Difference>& to) {
    size_t cell = 0;
    const int width = a.width, height = drawing.height() * Shown::kScale, size = Pen::kCell * Shown::kScale;
    forEachCell(drawing, [&](int view, int item, int place) {
        const ZxGePoint3d corner = drawing.corner(item, place);
        const int x = view * width / 2 + int(corner.x) * Shown::kScale,
                  y = height - int(corner.y) * Shown::kScale - size;
        if (differs(a.plain, b.plain, width, x, y, size))
            to.push_back({item, place, view, "picture" + from});
        else if (differs(a.lit, b.lit, width, x, y, size))
            to.push_back({item, place, view, "highlight" + from});
        else if (differs(a.litParts, b.litParts, width, x, y, size))
            to.push_back({item, place, view, "highlighted part" + from});
        if (a.picks[cell] != b.picks[cell])
            to.push_back({item, place, view, "picks" + from + " [" + a.picks[cell] + "] [" + b.picks[cell] + "]"});
        ++cell;
    });
}

template <class Table>
int find(const Table& table, const std::string& name) {
    const auto found = std::find_if(std::begin(table), std::end(table), [&](const auto& e) { return e.name == name; });
    return found == std::end(table) ? -1 : int(found - std::begin(table));
}

/// Without what was picked.
std::string kindOf(const Difference& difference) { return difference.what.substr(0, difference.what.find('[')); }

} // namespace

std::vector<Difference> compare(const Session& session, const std::string& picturesTo) {
    const auto play = [&](int road, auto&& look) {
        Session here = session;
        here.road = road;
        Stage stage(here);
        stage.update();
        for (const int edit : session.edits) {
            edits()[size_t(edit)].make(stage);
            stage.update();
        }
        return look(stage);
    };
    const auto lookAnew = [](Stage& stage) { return see(*stage.makeNew()); };
    // Of a neighbour only the picture counts: the rest is the model's.
    const auto lookAtNeighbours = [&](Stage& stage, std::vector<Difference>& found) {
        if (!stage.neighbour)
            return;
        const auto made = stage.makeNew();
        const auto fresh = stage.makeNeighbour(*made);
        Seen old{2 * stage.old.width, stage.neighbour->frame(), {}, {}, {}},
            anew{old.width, fresh->frame(), {}, {}, {}};
        for (Seen* seen : {&old, &anew}) {
            seen->lit = seen->litParts = seen->plain;
            forEachCell(stage.drawing, [&](int, int, int) { seen->picks.emplace_back(); });
        }
        addDifferences(stage.drawing, old, anew, " of the neighbour", found);
        if (!picturesTo.empty()) {
            save(old, picturesTo + "/old-neighbour");
            save(anew, picturesTo + "/new-neighbour");
        }
    };
    std::vector<Difference> found;
    const Seen expected = play(session.road, [&](Stage& stage) {
        const Seen old = see(stage.old), anew = lookAnew(stage);
        addDifferences(stage.drawing, old, anew, "", found);
        lookAtNeighbours(stage, found);
        if (!picturesTo.empty()) {
            save(old, picturesTo + "/old");
            save(anew, picturesTo + "/new");
        }
        return anew;
    });
    if (session.road != 0)
        play(0, [&](Stage& stage) {
            const Seen inPlace = lookAnew(stage);
            addDifferences(stage.drawing, expected, inPlace, " against that in place", found);
            if (!picturesTo.empty())
                save(inPlace, picturesTo + "/in-place");
        });
    return found;
}

Session Session::parse(const std::vector<std::string>& names, std::string& unknown) {
    Session session;
    const auto numberOf = [&](const auto& table, const std::string& name) {
        const int found = find(table, name);
        if (found < 0)
            unknown = name;
        return std::max(found, 0);
    };
    session.road = numberOf(kRoads, names.at(0));
    for (size_t i = 1; i < names.size(); ++i) {
        const bool areAll = names[i] == "*";
        const int thing = find(things(), names[i]);
        if ((areAll || thing >= 0) && i + 1 < names.size()) {
            const int dress = numberOf(dresses(), names[++i]);
            for (int each = 0; each < int(things().size()); ++each)
                if (areAll || each == thing)
                    session.items.push_back({each, dress});
        } else {
            session.edits.push_back(numberOf(::edits(), names[i]));
        }
    }
    return session;
}

Session shrink(Session session, const Difference& difference) {
    const Drawing::Item item = session.items[size_t(difference.item)];
    const auto stillDiffers = [&](const Session& smaller) {
        const std::vector<Difference> found = compare(smaller);
        return std::any_of(found.begin(), found.end(), [&](const Difference& other) {
            const Drawing::Item& where = smaller.items[size_t(other.item)];
            return where.thing == item.thing && where.dress == item.dress && kindOf(other) == kindOf(difference);
        });
    };
    const auto drop = [&](auto member) {
        for (size_t i = (session.*member).size(); i-- > 0;) {
            Session smaller = session;
            (smaller.*member).erase((smaller.*member).begin() + long(i));
            if (!smaller.items.empty() && stillDiffers(smaller))
                session = smaller;
        }
    };
    Session alone = session;
    alone.items = {item};
    if (stillDiffers(alone))
        session = alone;
    else
        drop(&Session::items);
    drop(&Session::edits);
    return session;
}

std::string describe(const Session& session, const Difference& difference) {
    static const char* const places[] = {"model space", "an insert", "another insert", "a block within a block"};
    const auto name = [&](const Drawing::Item& item) {
        return "\"" + std::string(things()[size_t(item.thing)].name) + "\" \"" + dresses()[size_t(item.dress)].name +
               "\"";
    };
    std::string text = difference.what + ": " + name(session.items[size_t(difference.item)]) + " in " +
                       places[difference.place] + (difference.view ? ", rendered" : "") + " | --try \"" +
                       kRoads[session.road].name + "\"";
    for (const Drawing::Item& item : session.items)
        text += " " + name(item);
    for (const int edit : session.edits)
        text += " \"" + std::string(edits()[size_t(edit)].name) + "\"";
    return text;
}
