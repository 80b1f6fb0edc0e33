#include "Picture.h"

#include "host/ZxGiBackgroundTraits.h"
#include "imaging/PictureFile.h"

#include <filesystem>

namespace {
constexpr ZxCmEntityColor kRed(0xC2FF0000), kGreen(0xC200FF00), kBlue(0xC20000FF);
} // namespace

TEST(Backgrounds, solidAndGradientFillTheViewAndFollowChanges) {
    Picture picture;
    picture.device->setBackgroundColor(0xFF0A141E);
    picture.draw();
    EXPECT_EQ(picture.at(0, 0), 0x1E140Au);

    auto* solid = picture.background<ZxGiSolidBackgroundTraits>(
        kSolidBackground, [](ZxGiSolidBackgroundTraits& traits) { traits.setSolidColor(kRed); });
    picture.view->setBackground(solid->objectId());
    picture.draw();
    EXPECT_EQ(picture.at(0, 0), 0xFF0000u);

    ZxCmEntityColor top = kRed;
    auto* gradient = picture.background<ZxGiGradientBackgroundTraits>(kGradientBackground,
                                                                      [&](ZxGiGradientBackgroundTraits& traits) {
                                                                          traits.setColorTop(top);
                                                                          traits.setColorMiddle(kGreen);
                                                                          traits.setColorBottom(kBlue);
                                                                          traits.setHeight(0.3);
                                                                      });
    picture.view->setBackground(gradient->objectId());
    picture.draw();
    EXPECT_EQ(picture.at(0, 49), 0xFF0000u);
    EXPECT_GT(picture.green(0, 0), 240);
    EXPECT_EQ(picture.at(0, -49), 0x0000FFu);

    top = kBlue;
    gradient->changed();
    picture.draw();
    EXPECT_EQ(picture.at(0, 49), 0x0000FFu);

    picture.view->setBackground({});
    picture.draw();
    EXPECT_EQ(picture.at(0, 0), 0x1E140Au);
}

TEST(Backgrounds, imageFillsTheViewAndAMissingOneLeavesTheDevicesColour) {
    const std::filesystem::path file = std::filesystem::temp_directory_path() / "background-test.png";
    PictureFile::Picture image;
    image.width = 2;
    image.height = 1;
    image.pixels = {0, 0, 255, 255, 255, 0, 0, 255}; // red, blue
    ASSERT_TRUE(PictureFile::write(file.string().c_str(), PictureFile::Format::png, image, false));
    Picture picture;
    std::wstring path = file.wstring();
    auto* object =
        picture.background<ZxGiImageBackgroundTraits>(kImageBackground, [&](ZxGiImageBackgroundTraits& traits) {
            traits.setImageFilename(path.c_str());
            traits.setFitToScreen(true);
            traits.setFixedAspectRatio(false);
        });
    picture.view->setBackground(object->objectId());
    picture.draw();
    EXPECT_EQ(picture.at(-45, 0), 0xFF0000u);
    EXPECT_EQ(picture.at(45, 0), 0x0000FFu);
    path += L".missing";
    object->changed();
    picture.draw();
    EXPECT_EQ(picture.at(0, 0), 0u);
    std::filesystem::remove(file);
}

TEST(Backgrounds, groundMeetsTheSkyAtTheHorizon) {
    Picture picture;
    auto* plane = picture.background<ZxGiGroundPlaneBackgroundTraits>(kGroundPlaneBackground,
                                                                      [](ZxGiGroundPlaneBackgroundTraits& traits) {
                                                                          traits.setColor1(kBlue);
                                                                          traits.setColor2(kBlue);
                                                                          traits.setColor3(kBlue);
                                                                          traits.setColor5(kGreen);
                                                                          traits.setColor6(kGreen);
                                                                      });
    picture.view->setBackground(plane->objectId());
    picture.view->setView({0, -100, 5}, {0, 0, 5}, {0, 0, 1}, 100, 100, ZxGsView::kPerspective);
    picture.draw();
    EXPECT_EQ(picture.at(0, 40), 0x0000FFu);
    EXPECT_EQ(picture.at(0, -40), 0x00FF00u);
}
