/*
 * Checks that a drawing changed step by step looks and picks the same as one made new from the
 * same state. compare() plays a session's edits on a Stage, captures old and new as Seen, and
 * lists the cells where they differ; sessions on another road are also held against road 0.
 * Sessions are parsed from names or drawn at random. shrink() cuts a failing one down by calling
 * compare() again and again, and describe() prints it in the form that parse() reads.
 */
#include "sameness/Comparison.h"

#include "sameness/Stage.h"
#include "support/Pictures.h"

#include <algorithm>
#include <random>

namespace {

/// Everything that a user can see of a drawing, and what clicks answer.
struct Seen {
    Picture plain, lit, litParts;
    // One string per cell in the order of forEachCell, which is the only link between an entry and
    // its cell.
    std::vector<std::string> picks; // of each cell of each view
};

// The order of view, item and place is relied on: see() appends picks in it and addDifferences()
// counts along.
template <typename F>
void forEachCell(const Drawing& drawing, F&& visit) {
    for (int view = 0; view < 2; ++view)
        for (int item = 0; item < int(drawing.items.size()); ++item)
            for (int place = 0; place < Drawing::kPlaces; ++place)
                visit(view, item, place);
}

// Takes the plain frame and the picks before anything is highlighted, and stops each highlight
// before the next begins, or the parts would be captured on top of the whole. The drawing is left
// without highlights.
Seen see(Shown& shown) {
    shown.stopHighlights();
    Seen seen{shown.frame(), {}, {}, {}};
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

void save(const Seen& seen, const std::string& path) {
    seen.plain.save(path + ".png");
    seen.lit.save(path + "-lit.png");
    seen.litParts.save(path + "-parts.png");
}

// Reports at most one difference of pictures for a cell, the plainest first, since a cell that
// already differs plainly would differ when highlighted too. Picks are reported apart from that.
void addDifferences(const Drawing& drawing, const Seen& a, const Seen& b, const std::string& from,
                    std::vector<Difference>& to) {
    size_t cell = 0;
    const int width = a.plain.width, height = a.plain.height, size = Pen::kCell * Shown::kScale;
    forEachCell(drawing, [&](int view, int item, int place) {
        const ZxGePoint3d corner = drawing.corner(item, place);
        // The two views lie side by side, so view 1 starts at half the width. Cells count y from
        // below and pictures from above; taking off size as well gives the cell's upper left
        // corner.
        const int x = view * width / 2 + int(corner.x) * Shown::kScale,
                  y = height - int(corner.y) * Shown::kScale - size;
        if (differ(a.plain, b.plain, x, y, size))
            to.push_back({item, place, view, "picture" + from});
        else if (differ(a.lit, b.lit, x, y, size))
            to.push_back({item, place, view, "highlight" + from});
        else if (differ(a.litParts, b.litParts, x, y, size))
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
    // Plays the whole session on a Stage of its own, with the road replaced in a copy, so runs on
    // different roads share nothing. The stage is gone on return, so look has to return values.
    const auto play = [&](int road, auto&& look) {
        Session here = session;
        here.road = road;
        Stage stage(here);
        // On a road that hurries no update happens between edits: they pile up until the stage is
        // looked at.
        const auto update = [&] {
            if (!kRoads[road].hurries)
                stage.update();
        };
        update();
        for (const int edit : session.edits) {
            edits()[size_t(edit)].make(stage);
            update();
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
        Seen old{stage.neighbour->frame(), {}, {}, {}}, anew{fresh->frame(), {}, {}, {}};
        // Fills in what is not compared. The lit pictures equal the plain one, so they can add no
        // difference of their own, and the empty picks give addDifferences() an entry for each
        // cell.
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
    // What comes back is the newly made drawing, not the edited one; it serves as the measure for
    // road 0 below.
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

// Reads a road, then pairs of thing and dress, with all other names taken as edits. An empty list
// throws at the first name. A name not found is put into unknown and counts as entry 0, so callers
// have to look at unknown before using the session.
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
        // A thing needs a dress after it. As the last name it is looked up as an edit instead, and
        // so normally ends up in unknown.
        if ((areAll || thing >= 0) && i + 1 < names.size()) {
            const int dress = numberOf(dresses(), names[++i]);
            // "*" puts every thing into the drawing, all in the same dress.
            for (int each = 0; each < int(things().size()); ++each)
                if (areAll || each == thing)
                    session.items.push_back({each, dress});
        } else {
            session.edits.push_back(numberOf(::edits(), names[i]));
        }
    }
    return session;
}

// The seed decides everything, so a failing session can be made again from its number. A given
// road uses up no random number, so the rest then differs from a session that drew the same road
// itself.
Session Session::random(unsigned seed, std::optional<int> road) {
    std::mt19937 random(seed);
    const auto below = [&](size_t n) { return int(random() % n); };
    Session session;
    session.road = road ? *road : below(std::size(kRoads));
    // Neighbours of one kind are drawn together: every other session has but a few.
    std::vector<int> few;
    for (int i = 0; i < 3; ++i)
        few.push_back(below(things().size()));
    // Odd seeds choose from the three things in few, even seeds from all of them.
    for (int i = 0; i < 12; ++i)
        session.items.push_back(
            {seed % 2 ? few[size_t(below(few.size()))] : below(things().size()), below(dresses().size())});
    // Index of the first host edit. Edits of the host have to stand together at the end of the
    // table, because the two kinds are drawn from below and from above this index.
    const auto hosts = size_t(std::ranges::find(::edits(), true, &Edit::isHosts) - ::edits().begin());
    const auto letHostAct = [&] {
        // Up to three host edits at a time, and none on a road that does not hurry.
        for (int i = kRoads[session.road].hurries ? below(4) : 0; i > 0; --i)
            session.edits.push_back(int(hosts) + below(::edits().size() - hosts));
    };
    if (kRoads[session.road].hurries && below(2))
        session.edits.push_back(find(::edits(), "another window"));
    letHostAct();
    // below(6) gives 0 to 5 and the loop runs down through 0, so there are one to six edits
    // besides the host's.
    for (int i = below(6); i >= 0; --i) {
        session.edits.push_back(below(hosts));
        letHostAct();
    }
    return session;
}

// Makes the session smaller as long as the same difference shows. Each attempt plays a whole
// comparison, so this is slow, and the result depends on the order of attempts: it need not be the
// smallest possible.
Session shrink(Session session, const Difference& difference) {
    const Drawing::Item item = session.items[size_t(difference.item)];
    // The same difference means the same thing, dress and kind. Place, view and the picked values
    // may change, as leaving out items can shift them.
    const auto stillDiffers = [&](const Session& smaller) {
        const std::vector<Difference> found = compare(smaller);
        return std::any_of(found.begin(), found.end(), [&](const Difference& other) {
            const Drawing::Item& where = smaller.items[size_t(other.item)];
            return where.thing == item.thing && where.dress == item.dress && kindOf(other) == kindOf(difference);
        });
    };
    const auto drop = [&](auto member) {
        // Goes from the back, so that dropping entry i does not move the entries still to be
        // tried.
        for (size_t i = (session.*member).size(); i-- > 0;) {
            Session smaller = session;
            (smaller.*member).erase((smaller.*member).begin() + long(i));
            if (!smaller.items.empty() && stillDiffers(smaller))
                session = smaller;
        }
    };
    // Tries the item by itself first: if that suffices, one comparison replaces one for each item.
    Session alone = session;
    alone.items = {item};
    if (stillDiffers(alone))
        session = alone;
    else
        drop(&Session::items);
    drop(&Session::edits);
    return session;
}

// Everything after --try is road, pairs and edits in the order that Session::parse() expects, each
// in quotes because names may contain spaces.
std::string describe(const Session& session, const Difference& difference) {
    // Indexed by a difference's place, so it needs an entry for each of Drawing::kPlaces.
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
