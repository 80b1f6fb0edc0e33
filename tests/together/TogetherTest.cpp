// What is drawn together looks and answers as it does alone. By hand, compares more than the test does:
//
//     build/release/bin/together_tests --random COUNT [SEED]    random scenes, each difference with the fewest things
//     build/release/bin/together_tests --try LAYOUT LOOK SIGHT NUMBER THING DRESS ...    one scene; pictures go to $OUT
//
// Names are those of the tables in Scene.cpp, as the differences print them. THREADED=1 turns threads on.
#include "raytracer/LumexToolkit.h"
#include "together/Sheet.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <set>

namespace {

constexpr int kCell = Scene::kCell;

/// Each thing alone, laid over one another in their order. What shines through differs before black and white.
Picture laidOver(const Scene& scene, const Picture& onBlack, const Picture& onWhite) {
    Picture whole{kCell, kCell, std::vector<uint32_t>(kCell * kCell, 0xFF000000)};
    for (const Scene::Piece& piece : scene.pieces) {
        const auto [left, top] = scene.placeOf(piece.number);
        for (int y = 0; y < kCell; ++y)
            for (int x = 0; x < kCell; ++x) {
                uint32_t& below = whole.at(x, y);
                const uint32_t own = onBlack.at(left + x, top + y), bright = onWhite.at(left + x, top + y);
                // Where a thing covers fully, black and white backgrounds give the same value and
                // it replaces what is below; where it draws nothing they give 0 and 255, and what
                // is below stays. In between, 100 on black and 227 on white over 200 give 100 +
                // 200 * 127 / 255 = 199. The starting 0xFF ends up as the alpha after three
                // shifts.
                uint32_t mixed = 0xFF;
                for (const int shift : {16, 8, 0}) {
                    const int black = int(own >> shift & 255), white = int(bright >> shift & 255);
                    mixed = mixed << 8 |
                            uint32_t(std::clamp(black + int(below >> shift & 255) * (white - black) / 255, 0, 255));
                }
                below = mixed;
            }
    }
    return whole;
}

/// Whether areas that both pictures show have other colours, however they are lit.
bool coverOtherwise(const Picture& a, const Picture& b) {
    constexpr int kFewPixels = 8, kTolerance = 70;
    // Asks for 5 by 5 pixels of one colour, which leaves out lines, edges and smoothed borders. It
    // reads 2 pixels to each side, so the loops below keep that far from the border. Both pictures
    // must have the same size.
    const auto isInside = [](const Picture& picture, int x, int y) {
        for (int j = y - 2; j <= y + 2; ++j)
            for (int i = x - 2; i <= x + 2; ++i)
                if (!isAlike(picture.at(i, j), picture.at(x, y)))
                    return false;
        return true;
    };
    // Scales the strongest channel to 255, so that shades of one colour become alike: 128, 64, 0
    // and 64, 32, 0 both give 255, 127, 0. Below 30 all counts as black, which also keeps the
    // division from a zero.
    const auto hue = [](uint32_t color) {
        const uint32_t most = std::max({color >> 16 & 255, color >> 8 & 255, color & 255});
        uint32_t bright = 0;
        for (const int shift : {16, 8, 0})
            bright = bright << 8 | (most < 30 ? 0 : (color >> shift & 255) * 255 / most);
        return bright;
    };
    int count = 0;
    for (int y = 2; y < a.height - 2; ++y)
        for (int x = 2; x < a.width - 2; ++x)
            count += isInside(a, x, y) && isInside(b, x, y) && !isAlike(hue(a.at(x, y)), hue(b.at(x, y)), kTolerance);
    return count > kFewPixels;
}

/// Beside each other, larger than they were.
Picture beside(const std::vector<Picture>& pictures) {
    // Two pictures of 48 pixels make 2 * (48 * 4 + 8) = 400 by 192, with a gap after the last one
    // too. Smaller ones leave grey below them.
    constexpr int kScale = 4, kGap = 8;
    Picture all;
    for (const Picture& picture : pictures) {
        all.width += picture.width * kScale + kGap;
        all.height = std::max(all.height, picture.height * kScale);
    }
    all.pixels.resize(size_t(all.width) * size_t(all.height), 0xFF808080);
    int left = 0;
    for (const Picture& picture : pictures) {
        for (int y = 0; y < picture.height * kScale; ++y)
            for (int x = 0; x < picture.width * kScale; ++x)
                all.at(left + x, y) = picture.at(x / kScale, y / kScale);
        left += picture.width * kScale + kGap;
    }
    return all;
}

// Returns a name for each difference, empty if the sheets agree. The names are built from styles,
// piece numbers and click answers, and shrink() looks for exactly the same text again, so nothing
// that varies between runs may go into them. Pictures are saved whether they differ or not.
std::vector<std::string> compare(GsKernelFixture& kernel, const Scene& scene, const char* picturesTo = nullptr) {
    std::vector<std::string> found;
    const auto keep = [&](const std::string& name, const std::vector<Picture>& pictures) {
        if (picturesTo)
            beside(pictures).save(std::string(picturesTo) + "/" + name + ".png");
    };
    const auto [left, top] = scene.placeOf(0); // of a pile
    const bool isHeap = scene.layout == Scene::kHeaped;
    // In a heap, bodies may hide or cut each other, so things shown in separate views couldn't be
    // put together again. There the second sheet also has all in one view, but with entities that
    // stand for themselves.
    Sheet together(kernel, scene, true), alone(kernel, scene, isHeap, isHeap);
    if (scene.layout > Scene::kHeaped) {
        // The two frames may be taken in either order, as each sets its own background. The joint
        // picture is cut down to the first cell, where the pile lies, to match the size of the
        // expected one.
        const Picture whole = together.frame(), expected = laidOver(scene, alone.frame(), alone.frame(0xFFFFFFFF));
        Picture seen{kCell, kCell, {}};
        for (int y = 0; y < kCell; ++y)
            for (int x = 0; x < kCell; ++x)
                seen.pixels.push_back(whole.at(left + x, top + y));
        keep("picture", {seen, expected});
        if (differ(seen, expected, 0, 0, kCell))
            found.push_back("picture");
        if (scene.layout != Scene::kPiled) {
            const Picture other = scene.layout == Scene::kPrinted ? together.paper() : together.traced();
            keep("other", {seen, other});
            if (coverOtherwise(seen, other))
                found.push_back(scene.layout == Scene::kPrinted ? "paper" : "traced picture");
        }
        return found;
    }
    constexpr int kPlain = -1;
    // Runs from the plain picture at -1 through both halves of the styles, 0 to 15. Style 10 is
    // way 2 of the second half, which a heap doesn't compare.
    for (int style = kPlain; style < 2 * Sheet::kStyles; ++style) {
        const auto show = [&](Sheet& sheet) { return style == kPlain ? sheet.frame() : sheet.highlighted(style); };
        const Picture whole = show(together), expected = show(alone);
        const std::string name = style == kPlain ? "picture" : "highlight " + std::to_string(style);
        keep(name, {whole, expected});
        // What some styles draw below a line lies below all lines that are drawn as one, which looks as well.
        const int way = style % Sheet::kStyles;
        const bool isDrawnOnce = style == kPlain || (way != 0 && way != 2 && way != 5);
        if (isHeap && isDrawnOnce && differ(whole, expected, left, top, kCell))
            found.push_back(name);
        for (const Scene::Piece& piece : scene.pieces) {
            const Scene::Place own = scene.placeOf(piece.number);
            if (!isHeap && differ(whole, expected, own.left, own.top, kCell))
                found.push_back(name + " of " + std::to_string(piece.number));
        }
    }
    for (const Scene::Piece& piece : scene.pieces) {
        const std::string whole = together.picked(piece), expected = alone.picked(piece);
        if (whole != expected)
            found.push_back("click on " + std::to_string(piece.number) + " [" + whole + "] [" + expected + "]");
        if (isHeap)
            break; // it hits them all
    }
    return found;
}

/// The same difference with the fewest things.
Scene shrink(GsKernelFixture& kernel, Scene scene, const std::string& difference) {
    // Leaves out one piece at a time and keeps the smaller scene if the same difference is still
    // there. Going backwards keeps the lower indexes valid after a removal. Pieces keep their
    // numbers, so a name such as "picture of 5" still fits. Each step builds both sheets anew, and
    // a piece that was needed once isn't tried again.
    for (size_t i = scene.pieces.size(); i-- > 0;) {
        Scene smaller = scene;
        smaller.pieces.erase(smaller.pieces.begin() + long(i));
        const std::vector<std::string> left = compare(kernel, smaller);
        if (std::ranges::find(left, difference) != left.end())
            scene = smaller;
    }
    for (size_t i = scene.former.size(); i-- > 0;) {
        Scene smaller = scene;
        smaller.former.erase(smaller.former.begin() + long(i));
        const std::vector<std::string> left = compare(kernel, smaller);
        if (std::ranges::find(left, difference) != left.end())
            scene = smaller;
    }
    return scene;
}

/// Scenes that once looked otherwise.
std::vector<Scene> knownScenes() {
    // Each list has the layout, look and sight, then a number, thing and dress for each piece. The
    // words must match the tables in Scene.cpp, so renaming an entry there fails the check below.
    const std::vector<std::vector<std::string>> known{
        {"apart", "flat", "from above",  "0",     "line", "plain",  "2",     "circle", "bold",   "3",   "arc",
         "plain", "5",    "stroke text", "plain", "6",    "points", "plain", "8",      "points", "bold"},
        {"in a block", "rendered", "from above", "0", "line", "dashed", "1", "ellipse", "bold half", "2",
         "rounded polyline", "bold", "3", "corner", "half"},
        {"in a block", "isolines", "tilted", "2", "box", "plain", "4", "box", "plain", "5", "box", "half", "6", "box",
         "plain"},
        {"apart", "flat", "from above", "0", "common part", "fenced"},
        {"apart", "silhouettes", "tilted", "5", "sign", "half", "9", "sign", "plain"},
        {"in a block", "gaps", "near", "0", "triangle", "plain", "5", "sign", "half", "9", "sign", "plain"},
    };
    std::vector<Scene> all;
    for (const std::vector<std::string>& words : known) {
        std::string unknown;
        all.push_back(Scene::parse(words, unknown));
        EXPECT_EQ(unknown, "");
    }
    return all;
}

// One kernel serves all the scenes, one after the other. A failure doesn't stop the rest, and its
// message ends with the scene's name.
void expectAlike(const std::vector<Scene>& scenes, bool threaded) {
    GsKernelFixture kernel(threaded);
    for (const Scene& scene : scenes)
        for (const std::string& difference : compare(kernel, scene))
            ADD_FAILURE() << difference << (threaded ? ", threaded: " : ": ") << scene.name();
}

TEST(Together, looksAsAlone) {
    expectAlike(knownScenes(), false);
    expectAlike({Scene::random(2), Scene::random(3), Scene::random(4), Scene::random(5)}, false);
    expectAlike({Scene::random(20), Scene::random(21)}, true);
}

int tryRandom(unsigned count, unsigned seed) {
    // It counts whether the variable is set, not what it says, so THREADED=0 turns threads on as
    // well.
    GsKernelFixture kernel(std::getenv("THREADED"));
    std::set<std::string> known; // one scene shows a difference, the others only repeat it
    for (unsigned i = 0; i < count; ++i) {
        const Scene scene = Scene::random(seed + i);
        for (const std::string& difference : compare(kernel, scene)) {
            const Scene smaller = shrink(kernel, scene, difference);
            std::string kind = smaller.name();
            // Without digits, the same things in other cells count as one kind. The difference
            // isn't part of the kind, so two differences that shrink to the same things are
            // printed once.
            std::erase_if(kind, [](char c) { return c >= '0' && c <= '9'; });
            if (known.insert(kind).second)
                std::printf("%u: %s | --try %s\n", seed + i, difference.c_str(), smaller.name().c_str());
            std::fflush(stdout);
        }
    }
    std::printf("%u scenes, %zu kinds of differences\n", count, known.size());
    return !known.empty();
}

// Answers 2 for an unknown word, before a kernel is started, 1 for differences and 0 for none.
// Without OUT, compare() gets a null pointer and saves no pictures.
int tryOne(const std::vector<std::string>& words) {
    std::string unknown;
    const Scene scene = Scene::parse(words, unknown);
    if (!unknown.empty()) {
        std::printf("Nothing is named \"%s\"\n", unknown.c_str());
        return 2;
    }
    GsKernelFixture kernel(std::getenv("THREADED"));
    const std::vector<std::string> found = compare(kernel, scene, std::getenv("OUT"));
    for (const std::string& difference : found)
        std::printf("%s\n", difference.c_str());
    std::printf("%zu differences\n", found.size());
    return !found.empty();
}

} // namespace

int main(int argc, char** argv) {
    VYR::Lumex::LumexToolkit::Enable(true); // before the first kernel starts
    const std::string command = argc > 1 ? argv[1] : "";
    if (command == "--random" && argc > 2)
        return tryRandom(unsigned(std::atoi(argv[2])), argc > 3 ? unsigned(std::atoi(argv[3])) : 1);
    // The braces take the two pointers as a range, which makes a string of each remaining
    // argument. With too few arguments, either command falls through to the tests.
    if (command == "--try" && argc > 3)
        return tryOne({argv + 2, argv + argc});
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
