/*
 * Checks images from memory to file and back: ownership of pixels, turning, conversion between
 * data models, resampling, and reading and writing picture files. Two helpers carry most tests:
 * picture builds an image from 32-bit words and words turns any image into such a list, so results
 * of every model compare in the same form. Regions and filters are row providers, which an Image
 * pulls dry when it is constructed from one. File tests work in the temporary directory under
 * names with the process id, so that runs side by side don't meet, and remove what they wrote.
 */
#include "imaging/ImageServices.h"
#include "imaging/ImvoFilters.h"
#include "imaging/PictureFile.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <random>

namespace {
using namespace Imvo;
using ::testing::ElementsAre;

// The layout that both helpers share; if they differed, the words would come back with their
// channels swapped.
std::shared_ptr<const DataModel> blueFirst() { return std::make_shared<RgbModel>(1, 2); }

// The height follows from the number of words, which has to be a multiple of the width.
Image picture(int width, std::vector<uint32_t> words) {
    const Size size{width, int(words.size()) / width};
    const Image borrowed(words.data(), words.size() * 4, width * 4, size, blueFirst());
    // Naming the local alone in the return would allow the compiler to elide the copy. The result
    // would then still point into words, which ends with this function.
    return Image(std::as_const(borrowed)); // owns its pixels
}

// Pasting converts into the common layout, whatever the model of the image; the words are then
// read row by row from the top.
std::vector<uint32_t> words(const Image& image) {
    Image copy(image.size(), blueFirst());
    copy.paste(image, 0, 0);
    std::vector<uint32_t> result;
    const auto context = copy.createContext(Image::Read, copy.width(), copy.height(), 0, 0, 4);
    for (int y = 0; y < copy.height(); ++y)
        for (int x = 0; x < copy.width(); ++x)
            result.push_back(context->get32(x, y));
    return result;
}

constexpr uint32_t red = 0xFFFF0000, green = 0xFF00FF00, blue = 0xFF0000FF, white = 0xFFFFFFFF, black = 0xFF000000;
} // namespace

TEST(Image, copiesOwnWhatTheyBorrowed) {
    std::vector<uint32_t> pixels{red, green};
    const Image borrowed(pixels.data(), 8, 8, {2, 1}, blueFirst());
    const Image copy = borrowed;
    pixels[0] = blue;
    EXPECT_THAT(words(copy), ElementsAre(red, green));
    // Two pixels of 4 bytes need 8, so a buffer of 7 gives an invalid image.
    EXPECT_FALSE(Image(pixels.data(), 7, 8, {2, 1}, blueFirst()).isValid());
    EXPECT_FALSE(Image().isValid());
}

TEST(Image, regionsTurn) {
    const Image image = picture(3, {1, 2, 3, 4, 5, 6});
    struct Case {
        int orientation;
        std::vector<uint32_t> expected;
    };
    // The region is 2 3 over 5 6. Orientation 0 leaves it, 1 mirrors left and right, 2 swaps top
    // and bottom, and 6 turns it clockwise, so that its left column read upwards, 5 2, becomes the
    // first row.
    for (const Case& c : {Case{0, {2, 3, 5, 6}}, Case{1, {3, 2, 6, 5}}, Case{2, {5, 6, 2, 3}}, Case{6, {5, 2, 6, 3}}})
        EXPECT_EQ(words(Image(image.rowProvider({2, 2}, 1, 0, c.orientation))), c.expected) << c.orientation;
    EXPECT_EQ(Image(image.rowProvider({3, 2}, 0, 0, 6)).width(), 2);
    // Three columns from column 1 on would end at 4, beyond the width of 3, and there is no
    // provider for that.
    EXPECT_EQ(image.rowProvider({3, 2}, 1, 0), nullptr);
}

TEST(Image, pasteConvertsAndCuts) {
    const Image source = picture(2, {red, green, blue, white});
    const uint32_t table[] = {black, red, white};
    struct Case {
        std::shared_ptr<const DataModel> model;
        std::vector<uint32_t> expected;
    };
    for (const Case& c : {Case{std::make_shared<RgbModel>(2, 1), {red, green, blue, white}},
                          Case{std::make_shared<RgbPaletteModel>(table), {red, black, black, white}},
                          Case{std::make_shared<RgbGrayModel>(), {0xFF4C4C4C, 0xFF969696, 0xFF1D1D1D, white}},
                          Case{std::make_shared<BitonalModel>(black, white), {black, black, black, white}}}) {
        Image target({2, 2}, c.model);
        target.paste(source, 0, 0);
        EXPECT_EQ(words(target), c.expected) << c.model->type();
        target.paste(source, 1, -1); // only blue falls inside, at the upper right
        EXPECT_EQ(words(target)[1], c.expected[2]);
    }
    Image half({2, 2}, std::make_shared<RgbModel16f>(1, 1));
    half.paste(source, 0, 0);
    EXPECT_EQ(half.pixelData()[0], 0);
}

TEST(Filters, resampleAveragesAndBlends) {
    // Halving averages blocks of 2 x 2. The right one has three opaque blues and a transparent
    // white, so alpha is 3/4 of 255, 0xBF, and the colour remains pure blue.
    const Image image = picture(4, {red, red, blue, blue, red, red, 0x00FFFFFF, blue});
    const auto scaled = [](const Image& source, Size size, Size target) {
        return words(Image(newResampleFilter(source, size, 0, 0, 6, false, false, target)));
    };
    // The transparent pixel gives no colour, only its share of alpha.
    EXPECT_THAT(scaled(image, {4, 2}, {2, 1}), ElementsAre(red, 0xBF0000FF));
    // The centres of the four new pixels fall at -0.25, 0.25, 0.75 and 1.25 of the old ones. The
    // outer two hold the edge colour; the inner ones mix a quarter and three quarters of 255, 0x40
    // and 0xBF.
    EXPECT_THAT(scaled(picture(2, {black, white}), {2, 1}, {4, 1}), ElementsAre(black, 0xFF404040, 0xFFBFBFBF, white));
    EXPECT_THAT(scaled(picture(1, {black, white}), {1, 2}, {1, 4}), ElementsAre(black, 0xFF404040, 0xFFBFBFBF, white));

    uint8_t bits[] = {0b10100000};
    const Image bitonal(bits, 1, 1, {4, 1}, std::make_shared<BitonalModel>(blue, red));
    const auto grey = newResampleFilter(bitonal, {4, 1}, 0, 0, 6, false, false, {2, 1});
    EXPECT_EQ(grey->dataModel()->type(), 3);
    uint8_t row[2];
    DataBuffer buffer{row, 2};
    grey->nextRow(buffer);
    // The highest bit is the leftmost pixel, so each pair holds a one and a zero. Half of 255
    // rounds to 128, at one byte a pixel.
    EXPECT_THAT(row, ElementsAre(128, 128));
    EXPECT_EQ(newResampleFilter(image, {5, 1}, 0, 0, 6, false, false, {2, 1}), nullptr);
}

TEST(ImageServices, filesComeBack) {
    auto* services = dynamic_cast<YqIntImgServices2*>(getYqIntImgServices());
    const auto folder = std::filesystem::temp_directory_path() / ("pictures" + std::to_string(getpid()));
    std::filesystem::create_directory(folder);
    const std::vector<uint32_t> pixels{red, 0x80FFFFFF, blue, black, white, green};
    const Image image = picture(3, pixels);
    int width = 0, height = 0;
    for (int format : {0, 1, 2}) {
        // The name ends in a letter beyond ASCII and has no extension, and read isn't told the
        // format, so it has to find that out from the content.
        const std::wstring path = (folder / "bild").wstring() + L"\u00e4";
        ASSERT_TRUE(services->save(image, format, path.c_str(), 0));
        const auto back = services->read(path.c_str(), 0x400000, width, height);
        ASSERT_TRUE(back);
        EXPECT_EQ(width, 3);
        EXPECT_EQ(height, 2);
        EXPECT_EQ(back->fileSpecifier(), path);
        const std::vector<uint32_t> read = words(*back);
        if (format == 2) {
            EXPECT_EQ(read, pixels);
        } else if (format == 1) {
            // This format drops alpha: the half transparent white returns opaque. Format 2 above
            // keeps everything, and for format 0 only the size is checked.
            EXPECT_THAT(read, ElementsAre(red, white, blue, black, white, green));
        }
        EXPECT_EQ(read.size(), 6u);
    }
    // Large ones come in a size that devices can show.
    Image scan({8192, 64}, std::make_shared<BitonalModel>(white, black));
    // Sets every bit of the upper 32 rows, which means black in this model; the lower half stays
    // white.
    std::fill_n(scan.pixelData(), 32 * scan.bytesPerRow(), uint8_t(0xFF));
    ASSERT_TRUE(PictureFile::write(folder / "scan", PictureFile::Format::tiff, scan, false));
    const auto reduced = services->read((folder / "scan").wstring().c_str(), 0, width, height);
    ASSERT_TRUE(reduced);
    // Both sides are halved, 8192 x 64 to 4096 x 32, and width and height report the reduced size.
    EXPECT_EQ(width, 4096);
    EXPECT_EQ(height, 32);
    EXPECT_EQ(words(*reduced).front(), black);
    EXPECT_EQ(words(*reduced).back(), white);
    EXPECT_EQ(services->read((folder / "none").wstring().c_str(), 0, width, height), nullptr);
    EXPECT_EQ(services->read(folder.wstring().c_str(), 0, width, height), nullptr);
    EXPECT_FALSE(services->save(image, 2, (folder / "none" / "x").wstring().c_str(), 0));
    std::filesystem::remove_all(folder);

    setImagingServicesPresent(false);
    EXPECT_EQ(getYqIntImgServices(), nullptr);
    // Has to be switched on again, because the next test gets its services from the same function.
    setImagingServicesPresent(true);
}

TEST(ImageServices, bitmapsOfSmallDepths) {
    auto* services = dynamic_cast<YqIntImgServices2*>(getYqIntImgServices());
    // 3 x 1 pixels with 4 bits, indices 2, 0, 1; the table names three colours.
    std::vector<uint8_t> file(54);
    // Writes a 32-bit number with its lowest byte first, as the format wants.
    const auto put = [&](size_t at, uint32_t value) {
        for (size_t i = 0; i < 4; ++i)
            file[at + i] = uint8_t(value >> (8 * i));
    };
    file[0] = 'B';
    file[1] = 'M';
    // The pixels begin behind the headers and three table entries of 4 bytes: 54 + 12 = 66.
    put(10, 66);
    put(14, 40);
    put(18, 3);
    put(22, 1);
    // Two 16-bit fields in one go: 1 plane in the lower half, 4 bits a pixel in the upper.
    put(26, 1 | 4 << 16);
    // The number of colours in the table. Zero would mean all 16, and the table would run into the
    // pixels.
    put(46, 3);
    // Three pixels fill 12 bits, but rows are padded to 4 bytes, so the file ends at 70.
    file.resize(70);
    put(54, 0xFF0000);
    put(58, 0x00FF00);
    put(62, 0x0000FF);
    // Stored low byte first this gives 0x20, 0x10, and the higher half of a byte is the left
    // pixel: indices 2, 0, 1 and one of padding.
    put(66, 0x10 << 8 | 0x20);
    const auto path = std::filesystem::temp_directory_path() / ("small" + std::to_string(getpid()) + ".bmp");
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(file.data()), 70);
    int width = 0, height = 0;
    const auto image = services->read(path.wstring().c_str(), 0, width, height);
    // Removed before the assertion, which would otherwise leave the file behind when it fails.
    std::filesystem::remove(path);
    ASSERT_TRUE(image);
    EXPECT_THAT(words(*image), ElementsAre(blue, red, green));
}

namespace {
std::vector<char> contentOf(const std::filesystem::path& path) {
    std::ifstream stream(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}
} // namespace

TEST(PictureFiles, damagedFilesAreRefusedAndNeverTakeWhatTheyClaim) {
    using PictureFile::Format;
    const auto path = std::filesystem::temp_directory_path() / ("damaged" + std::to_string(getpid()));
    const uint32_t table[] = {black, red, white, blue};
    const std::shared_ptr<const DataModel> models[] = {
        std::make_shared<BitonalModel>(white, black), std::make_shared<RgbGrayModel>(),
        std::make_shared<RgbPaletteModel>(table), std::make_shared<RgbModel>(2, 2)};
    for (Format format : {Format::jpeg, Format::bitmap, Format::png, Format::tiff})
        for (const auto& model : models) {
            SCOPED_TRACE(testing::Message() << "format " << int(format) << ", model " << model->type());
            Image image({150, 90}, model);
            std::minstd_rand random;
            // Values from 0 to 3 only, so that each is a valid index into the table of four
            // colours. The generator has its default seed, and every run sees the same picture.
            for (int i = 0; i < 90 * image.bytesPerRow(); ++i)
                image.pixelData()[i] = uint8_t(random() >> 8 & 3);
            ASSERT_TRUE(PictureFile::write(path, format, image, false));
            const Image back = PictureFile::read(path);
            if (format == Format::tiff)
                EXPECT_EQ(back.dataModel()->type(), model->type());
            // JPEG is lossy, so only the other formats have to return the exact pixels.
            if (format != Format::jpeg)
                EXPECT_EQ(words(back), words(image));

            const std::vector<char> whole = contentOf(path);
            std::filesystem::resize_file(path, whole.size() / 3);
            EXPECT_FALSE(PictureFile::read(path).isValid()) << "cut short";
            for (size_t i = 4; i < whole.size(); i += 7) { // whatever comes out, nothing breaks
                std::vector<char> damaged = whole;
                // Turns over all eight bits of a single byte in an otherwise whole file. The
                // result of reading is ignored; the point is that the call returns.
                damaged[i] = char(~damaged[i]);
                std::ofstream(path, std::ios::binary).write(damaged.data(), std::streamsize(damaged.size()));
                PictureFile::read(path);
                // Near the start, where headers lie, every seventh byte is tried; after that the
                // steps grow by a twelfth of the file. With 12000 bytes that makes 57 close
                // positions and about a dozen further ones.
                if (i > 400)
                    i += whole.size() / 12;
            }
        }
    std::filesystem::remove(path);
}

/// Scanners tell how the paper lay.
TEST(PictureFiles, tiffsComeAsTheyAreStoredWhateverTheirOrientation) {
    const auto path = std::filesystem::temp_directory_path() / ("turned" + std::to_string(getpid()));
    std::vector<uint32_t> pixels; // of two strips
    // No two pixels are alike, so any turn or mirroring would show.
    for (uint32_t i = 0; i < 30 * 100; ++i)
        pixels.push_back(black | i);
    ASSERT_TRUE(PictureFile::write(path, PictureFile::Format::tiff, picture(30, pixels), true));
    std::vector<char> file = contentOf(path);
    // The tag takes the place of one that says what is usual anyway.
    const char usual[] = {0x1C, 1, 3, 0, 1, 0, 0, 0, 1}, orientation = 0x12;
    const auto tag = std::search(file.begin(), file.end(), std::begin(usual), std::end(usual));
    // Must stop the test here, since the lines below write through the iterator.
    ASSERT_NE(tag, file.end());
    tag[0] = orientation;
    for (char turned = 1; turned <= 8; ++turned) {
        tag[8] = turned;
        std::ofstream(path, std::ios::binary).write(file.data(), std::streamsize(file.size()));
        // Compared with == inside EXPECT_TRUE so that a failure prints the orientation and not
        // 3000 pixels.
        EXPECT_TRUE(words(PictureFile::read(path)) == pixels) << int(turned);
    }
    std::filesystem::remove(path);
}

TEST(Filters, partsOfLargePicturesAreReadFromSmallCopies) {
    // Ink in every fourth column; the picture lies in a file.
    Image image({16000, 12000}, std::make_shared<BitonalModel>(0x00FFFFFF, black));
    // 0x11 has two bits set, four apart. A row takes 16000 / 8 = 2000 bytes, the whole image 24
    // million.
    std::fill_n(image.pixelData(), size_t(image.bytesPerRow()) * 12000, uint8_t(0x11));
    // The region ends at 8000 + 4000 = 12000, exactly the lower edge, and is reduced 16 to 1 in
    // both directions.
    const auto part = newResampleFilter(image, {8000, 4000}, 4000, 8000, 6, false, false, {500, 250});
    EXPECT_EQ(part->dataModel()->type(), 3);
    EXPECT_EQ(part->dataModel()->colors()[0] >> 24, 0u) << "the background stays transparent";
    std::vector<uint8_t> row(500);
    DataBuffer buffer{row.data(), row.size()};
    part->nextRow(buffer);
    // A plain average would be a quarter of 255, about 64; thin lines have to come out stronger
    // than that without turning solid.
    EXPECT_GT(row[250], 64) << "a quarter is ink, which counts for more";
    EXPECT_LT(row[250], 220);
    // Rows are made on demand: one of the 250 has been taken.
    EXPECT_EQ(part->rowsLeft(), 249);
}
