#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

/// The shapes that linetypes hold: the byte code of shape files, as path text of symbol definitions.
namespace LineConverter {

/// A loaded shape file or shape font.
struct ShapeTable {
    uint32_t kind = 0;
    int8_t above = 0;  ///< height of an upper-case letter in shape units
    uint8_t modes = 0; ///< 2: the font has vertical forms as well
    bool extendedCharacters = false;
    std::map<uint16_t, size_t> numbers;
    std::map<std::string, size_t> names;
    std::vector<std::vector<uint8_t>> shapes;

    bool isFont() const { return kind == 2 || kind == 4; }
    const std::vector<uint8_t>* find(uint16_t number) const;
    const std::vector<uint8_t>* find(const std::string& name) const;
};
using ShapeFonts = std::map<std::wstring, ShapeTable>;

struct ShapeCommand {
    enum Code : uint32_t {
        kPenDown = 1,
        kPenUp = 2,
        kDivide = 3,
        kMultiply = 4,
        kPush = 5,
        kPop = 6,
        kSubshape = 7,
        kMove = 18,
        kArc = 19,
    };
    Code code = kMove;
    double first = 0, second = 0; ///< factor, shape number, displacement, or start and end angle in degrees
    double radius = 0;
    bool verticalOnly = false;
};

enum class ShapeResult {
    kOk = 0,
    kMalformed = 2,
    kTooLong = 4,
    kStackFull = 5,
    kStackEmpty = 6,
    kRecursion = 7,
    kMissingSubshape = 8,
    kUnknownCommand = 9,
};

ShapeResult parseShapeBytes(std::vector<ShapeCommand>& commands, const std::vector<uint8_t>& bytes);

/// Draws shapes one behind the other: place, scale, pen and stack go on from shape to shape.
class ShapePathBuilder {
public:
    ShapePathBuilder(const ShapeTable& shapes, double x, double y, double scale, double angle)
        : m_shapes(shapes), m_x(x), m_y(y), m_scale(scale), m_angle(angle) {}

    ShapeResult add(const std::vector<uint8_t>& bytes, bool vertical = false);
    const std::wstring& path() const { return m_path; }

private:
    ShapeResult addSubshape(uint16_t number);
    void moveBy(double dx, double dy);
    void arc(double start, double end, double radius);
    void arcTo(double radius, double start, double end, bool large, bool clockwise);

    const ShapeTable& m_shapes;
    std::wstring m_path;
    double m_x, m_y, m_scale;
    const double m_angle;
    std::vector<std::pair<double, double>> m_stack;
    std::vector<uint16_t> m_active;
    bool m_penDown = true;
    size_t m_bytesRead = 0;
};

/// A character of a linetype's text, its control codes read.
struct LinetypeCharacter {
    uint16_t character;
    bool overlined, underlined;
};
std::vector<LinetypeCharacter> parseLinetypeTextCodes(const std::wstring& text);

// Path text

/// With as many digits as a double holds for sure, and a point whatever the locale.
std::wstring formatNumber(double number);
/// A command with its coordinates, and a blank.
void appendCommand(std::wstring& path, wchar_t command, double x, double y);

} // namespace LineConverter
