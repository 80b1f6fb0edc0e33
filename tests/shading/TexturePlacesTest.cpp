/*
 * Checks how texture files are found and how a mapper turns points into texture coordinates. The
 * tests on files swap in their own host callbacks and services through GsGlobals, which is state
 * shared by the whole process, and put it back at their end. File lookups also go through a cache,
 * so the order of resets and searches matters.
 */
#include "shading/GsMapper.h"
#include "shading/GsMaterialSet.h"
#include "shading/findMapFile.h"

#include "common/GsBounds.h"
#include "common/GsGlobals.h"
#include "common/GsMatrixHelpers.h"
#include "host/ZxGsHostCallbacks.h"
#include "host/ZxRxVariablesDictionary.h"

#include <gmock/gmock.h>

#include <cwchar>
#include <filesystem>
#include <fstream>
#include <unistd.h>

namespace {

/// Answers with folders of the test.
struct Host final : ZxGsHostCallbacks {
    // An empty text answers -1. wcsncpy() fills the rest of the buffer with zeros but writes no
    // terminator when the text has size characters or more.
    static int32_t answer(const std::wstring& text, wchar_t* buffer, int32_t size) {
        std::wcsncpy(buffer, text.c_str(), size_t(size));
        return text.empty() ? -1 : 5100;
    }
    void displayState(uint32_t&, uint32_t&, uint8_t&, uint8_t&, uint8_t&) override {}
    int32_t environmentLookup(const wchar_t*, wchar_t* buffer, int32_t size) override {
        return answer(folders, buffer, size);
    }
    int32_t findFile(const wchar_t*, wchar_t* buffer, int32_t size) override { return answer(pathFile, buffer, size); }
    void multisampleChanged() override {}
    std::wstring folders, pathFile;
};

} // namespace

TEST(MapFiles, areFoundWhereTheHostSaysAndRememberedForAWhile) {
    const auto root = std::filesystem::temp_directory_path() / ("maps" + std::to_string(getpid()));
    const auto put = [&](const char* folder, const char* name) {
        std::filesystem::create_directories(root / folder);
        std::ofstream(root / folder / name) << "x";
        return (root / folder / name).wstring();
    };
    const auto find = [](const std::wstring& name) {
        const wchar_t* found = findMapFileCached(name.c_str());
        return std::wstring(found ? found : L"");
    };
    const std::wstring drawn = put("drawing", "a.png"), listed = put("listed", "b.png"), last = put("last", "c.png");
    // The temporary stream closes at the end of the statement, so the list is on disk before the
    // search. Its second line ends in blanks and a carriage return, and c.png is found through it
    // all the same.
    std::ofstream(root / "qremaps.pth") << "# " << (root / "listed").string() << "\n"
                                        << (root / "last").string() << "  \r\n";
    Host host;
    ZxGsHostCallbacks* former = std::exchange(GsGlobals::get().hostCallbacks, &host);
    ZxRxVariablesDictionary::instance()->setString(L"DRAWINGPREFIX", (root / "drawing").wstring());
    resetMapFileCache();
    EXPECT_EQ(findMapFileCached(nullptr), nullptr);
    EXPECT_EQ(find(drawn), drawn);
    EXPECT_EQ(find(L"a.png"), L"") << "no folders are searched without a list";
    host.folders = L";" + (root / "listed").wstring() + L"/;" + (root / "none").wstring();
    host.pathFile = (root / "qremaps.pth").wstring();
    // The earlier miss was cached as well, so the new folders count after the reset.
    EXPECT_EQ(find(L"a.png"), L"") << "remembered";
    resetMapFileCache();
    // Directory and letter case of the asked name do not matter: A.PNG from another path finds
    // a.png in the drawing's folder.
    EXPECT_EQ(find(L"D:\\old\\A.PNG"), drawn);
    EXPECT_EQ(find(L"b.png"), listed);
    EXPECT_EQ(find(L"/gone/c.png"), last);
    std::filesystem::remove_all(root);
    EXPECT_EQ(find(L"b.png"), listed);
    resetMapFileCache();
    EXPECT_EQ(find(L"b.png"), L"");
    ZxRxVariablesDictionary::instance()->setString(L"DRAWINGPREFIX", L"");
    GsGlobals::get().hostCallbacks = former;
}

TEST(MaterialSet, hasFilesMadeForObjectsAndDeletesThem) {
    static const std::wstring file =
        (std::filesystem::temp_directory_path() / ("object-texture" + std::to_string(getpid()))).wstring();
    GsMaterialSet set;
    GsGlobals::get().servicesValue = nullptr;
    EXPECT_FALSE(pollHostTextureLoads());
    EXPECT_EQ(set.fileFor(1), nullptr);
    set.resolvePending();
    EXPECT_FALSE(set.hasPendingFiles());
    EXPECT_EQ(set.fileFor(1), nullptr);
    GsGlobals::get().servicesValue = [](uint64_t id, int32_t, std::wstring& path, uint8_t&) {
        if (id == 1) // the others get an empty path
            std::ofstream(std::filesystem::path(path = file)) << "x";
        return true;
    };
    // Object 1 is not asked for again before resolvePending(), so its file below shows that the
    // request that failed earlier is taken up anew once a service exists.
    EXPECT_TRUE(pollHostTextureLoads());
    set.fileFor(2);
    set.resolvePending();
    ASSERT_NE(set.fileFor(1), nullptr);
    EXPECT_EQ(*set.fileFor(1), file);
    EXPECT_EQ(set.fileFor(2), nullptr);
    set.releaseTemporaryFiles();
    EXPECT_FALSE(std::filesystem::exists(file));
    EXPECT_FALSE(set.hasPendingFiles());
    GsGlobals::get().servicesValue = nullptr;
}

TEST(Mappers, takeTheHostsCodes) {
    ZxGiMapper host;
    host.setUTiling(1);
    host.setVTiling(4);
    const GsMapper first(host, false), second(host, false);
    EXPECT_EQ(first.uTiling, 2u);
    EXPECT_EQ(first.vTiling, 3u);
    // The second mapper takes the next id though both come from the same host mapper; assign()
    // carries the id over.
    EXPECT_EQ(second.id(), first.id() + 1);
    EXPECT_EQ(GsMapper().assign(first).id(), first.id());
    host.setUTiling(0);
    EXPECT_EQ(GsMapper(host, false).uTiling, GsMapper::kInheritedTiling);
    // Flag 4 turns on the model transform, and the rest picks the mode: 6 is 4 + 2 and gets mode 1
    // as 2 does, while 4 alone gets mode 2 as 1 does.
    for (const auto& [flags, mode, model] : {std::tuple(0, 0, false), std::tuple(1, 2, false), std::tuple(2, 1, false),
                                             std::tuple(4, 2, true), std::tuple(6, 1, true)}) {
        host.setAutoTransform(flags);
        EXPECT_EQ(int(GsMapper(host, true).autoTransform), mode) << flags;
        EXPECT_EQ(GsMapper(host, true).usesModelTransform, model) << flags;
    }
    for (const auto& [code, projection] :
         {std::pair(0, 0), std::pair(2, 2), std::pair(3, 4), std::pair(4, 5), std::pair(7, 1)}) {
        host.setProjection(code);
        EXPECT_EQ(int(GsMapper(host, true).projection), projection) << code;
    }
}

TEST(Mappers, fitTheTextureToTheGeometry) {
    GsBounds bounds;
    bounds.clear();
    bounds.add(10, 20, 5);
    bounds.add(14, 28, 5);
    const auto place = [](const GsMapper& mapper, double x, double y, double z) {
        KV_Point_D point{x, y, z};
        mapper.textureMatrix()->transform(1, &point, &point);
        return std::array{point.x, point.y, point.z};
    };
    using testing::ElementsAre;
    ZxGiMapper host;
    host.setAutoTransform(2);
    GsMapper fitted(host, false);
    fitted.apply(fitted, nullptr, bounds, {});
    // The bounds run from 10 to 14 and from 20 to 28: (12 - 10) / 4 = 0.5 and (22 - 20) / 8 =
    // 0.25. Their depth is zero, so z cannot be divided by it and comes out as 0.
    EXPECT_THAT(place(fitted, 12, 22, 5), ElementsAre(0.5, 0.25, 0));
    host.setAutoTransform(1);
    GsMapper moved(host, false);
    moved.apply(moved, nullptr, bounds, {});
    EXPECT_THAT(place(moved, 12, 22, 5), ElementsAre(2, 2, 0));

    host.setTransform(ZxGeMatrix3d::scaling(4, 4, 4));
    host.setAutoTransform(2);
    const GsMapper entity(host, true);
    GsMapper own(ZxGiMapper(), false);
    own.autoTransform = GsMapper::kFollowsObject;
    own.apply(own, &entity, bounds, translationKvMatrix(1, 0, 0));
    // 12 / 4 - 1 = 2: the entity's scale of 4 and the shift of 1 count inverted. The lower bounds
    // are not subtracted, or y and z would not stay 0.
    EXPECT_THAT(place(own, 12, 0, 0), ElementsAre(2, 0, 0));
    bounds.clear();
    GsMapper none;
    none.apply(none, nullptr, bounds, {});
    EXPECT_TRUE(none.hadNoBounds());
}
