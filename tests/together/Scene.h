#pragma once

#include "host/ZxDbDatabase.h"
#include "host/ZxGiVisualStyle.h"
#include "host/ZxGiWorldDraw.h"

#include <array>
#include <functional>
#include <string>
#include <vector>

/// What an entity draws in a square of kSize units whose lower left corner is given, without a transform: so neighbours
/// can be drawn together.
struct Thing {
    static constexpr int kSize = 32;

    const char* name;
    std::function<void(ZxGiWorldDraw&, const ZxGePoint3d& corner)> draw;
    bool isArea = false, isBody = false;
};
const std::vector<Thing>& things();

/// What of the drawing the entities name.
struct Supplies {
    explicit Supplies(ZxDbDatabase& db);

    ZxDbObjectId dashes, fence, checkered, fitted, glass;
    std::array<ZxDbObjectId, 7> layers; ///< one for each colour
};

/// How its entity is dressed beside its colour.
struct Dress {
    const char* name;
    std::function<void(ZxDbEntity&, const Supplies&)> dress;
    enum Kind { kSolid, kSeenThrough, kOfMaterial, kClipped, kErased } kind = kSolid;
};
const std::vector<Dress>& dresses();

/// How the view shows them.
struct Look {
    const char* name;
    ZxGiVisualStyle style;
    bool mixes = false; ///< what lies on each other isn't just covered, or alone nobody sees what it would cover
};
const std::vector<Look>& looks();

/// From where the view looks at them, and in what light.
struct Sight {
    const char* name;
    bool isTilted = false, isNear = false, isCut = false, hasLamp = false;
    int distance = 1; ///< units that a pixel shows
};
const std::vector<Sight>& sights();

/// Things in the order in which they are drawn.
struct Scene {
    struct Piece {
        int thing, dress, number; ///< the number tells its colour and its place
    };
    /// Each in a cell of its own, also in an insert, which may be mirrored; or all in one, also on paper or, with areas
    /// alone, ray-traced. A heap may have bodies and any look.
    enum Layout { kApart, kInBlock, kMirrored, kHeaped, kPiled, kPrinted, kTraced };
    static constexpr int kColumns = 4, kRows = 3, kCell = 48; ///< pixels
    static constexpr double kTall = 1.25; ///< so much taller are cells that a tilted view shows as squares

    Layout layout = kApart;
    int look = 0, sight = 0;
    std::vector<Piece> pieces;
    /// What some of them were when they were shown first.
    std::vector<Piece> former;

    bool isPile() const { return layout >= kHeaped; }
    bool fits(const Piece& piece) const;
    static Scene random(unsigned seed);
    /// From what `name` says; also answers a word that nothing has.
    static Scene parse(const std::vector<std::string>& words, std::string& unknown);
    std::string name() const;

    ZxGePoint3d cornerOf(const Piece& piece) const;
    /// The corner of the cell in which it is seen, in pixels from the window's upper left one. Piles lie in the first.
    struct Place {
        int left, top;
    };
    Place placeOf(int number) const;
    static uint32_t colorOf(int number);
};
