/*
 * Turns the byte code of shapes into path text in two passes, and reads the control codes in
 * linetype text. parseShapeBytes first decodes a whole shape into commands, so a malformed one
 * adds nothing of its own to the path. ShapePathBuilder then carries the commands out with a
 * running position, scale, pen and stack, and calls itself for shapes within shapes. Limits on
 * bytes, stack and recursion end bad input with a result code. After an error the path may hold
 * the part drawn so far.
 */
#include "rendernodes/styles/LinetypeShapes.h"

#include "windows/PlainText.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <numbers>

namespace LineConverter {

namespace {

constexpr double kDegree = std::numbers::pi / 180;
constexpr size_t kMostPositions = 4;
/// Shapes that draw others twice each come to more than any machine draws.
constexpr size_t kMostBytes = 100'000;

template <typename Key>
const std::vector<uint8_t>* findShape(const ShapeTable& table, const std::map<Key, size_t>& index, const Key& key) {
    const auto found = index.find(key);
    // An index beyond the loaded shapes counts as not found. The pointer goes into the table and
    // holds while its shapes stay unchanged.
    return found != index.end() && found->second < table.shapes.size() ? &table.shapes[found->second] : nullptr;
}

/// Reads the operands; asking beyond the end is an error that stays.
class Bytes {
public:
    explicit Bytes(const std::vector<uint8_t>& bytes) : m_bytes(bytes) {}
    bool atEnd() const { return m_next >= m_bytes.size(); }
    bool failed() const { return m_failed; }
    uint8_t take() {
        // After the first read beyond the end the result is 0 and the position stays, so callers
        // can read all operands and test failed() once.
        m_failed = m_failed || atEnd();
        return m_failed ? 0 : m_bytes[m_next++];
    }
    int8_t takeSigned() { return int8_t(take()); }

private:
    const std::vector<uint8_t>& m_bytes;
    size_t m_next = 0;
    bool m_failed = false;
};

/// Steps of the sixteen directions, from the right and counter-clockwise.
constexpr double kSteps[16][2] = {{1, 0},  {1, 0.5},   {1, 1},   {0.5, 1},   {0, 1},  {-0.5, 1}, {-1, 1}, {-1, 0.5},
                                  {-1, 0}, {-1, -0.5}, {-1, -1}, {-0.5, -1}, {0, -1}, {0.5, -1}, {1, -1}, {1, -0.5}};

ShapeCommand octantArc(Bytes& bytes) {
    const double radius = bytes.take();
    const uint8_t octants = bytes.take();
    // The high digit holds the starting octant and the low one the number of octants, where 0
    // means a full circle. The top bit turns the direction: 0x12 runs from 45 to 135 degrees, 0x92
    // from 45 to -45.
    const int start = octants >> 4 & 7;
    int count = octants & 7;
    if (count == 0)
        count = 8;
    else if (octants & 0x80)
        count = -count;
    return {ShapeCommand::kArc, 45.0 * start, 45.0 * (start + count), radius};
}

ShapeCommand fractionalArc(Bytes& bytes) {
    // Offsets are 256ths of an octant, rounded to whole degrees: 56 gives 9.84 and so 10.
    const auto offset = [&bytes] { return std::floor(bytes.take() * 45 / 256.0 + 0.5); };
    const double from = offset(), to = offset();
    const int high = bytes.take(), radius = high * 256 + bytes.take();
    const uint8_t octants = bytes.take();
    const int start = octants >> 4 & 7;
    int count = octants & 7 ? octants & 7 : 8;
    // An end offset lies within the last octant, so that octant isn't counted as a whole one. The
    // bytes 56, 28, 0, 3, 0x12 start at 45 + 10 = 55 degrees; one of the two octants remains, and
    // the end is 90 + 5 = 95, with radius 3.
    if (to != 0)
        --count;
    if (octants & 0x80)
        count = -count;
    return {ShapeCommand::kArc, 45.0 * start + from, 45.0 * int8_t(start + count) + to, double(radius)};
}

ShapeCommand bulgeArc(int8_t dx, int8_t dy, int8_t bulge) {
    // A straight line has no centre, and 1 / b below would divide by zero. Without a displacement
    // the radius would be 0.
    if (bulge == 0 || (dx == 0 && dy == 0))
        return {ShapeCommand::kMove, double(dx), double(dy)};
    // The bulge is the tangent of a quarter of the arc's angle, with 127 for a half circle, and k
    // is the cotangent of half the angle. It moves the centre, which is relative to the start, off
    // the middle of the chord. For (10, 0) with 127, k is 0, the centre (5, 0) and the radius 5.
    const double b = bulge / 127.0, k = (1 / b - b) / 2;
    const double x = (dx - k * dy) / 2, y = (dy + k * dx) / 2;
    double start = std::atan2(-y, -x) / kDegree, end = std::atan2(dy - y, dx - x) / kDegree;
    // The two angles come from atan2 and may lie on either side of its jump at 180 degrees; this
    // brings them within half a turn of each other.
    if (end - start > 180)
        start += 360;
    else if (end - start < -180)
        end += 360;
    // The sign of the bulge decides the direction, which matters for half circles, where both ways
    // are equally long. From -180 to 0 is right for 127; for -127 the start becomes 180, so that
    // the arc runs clockwise to 0.
    if (b > 0 && start > end)
        end += 360;
    else if (b < 0 && end > start)
        start += 360;
    return {ShapeCommand::kArc, start, end, std::hypot(x, y)};
}

} // namespace

const std::vector<uint8_t>* ShapeTable::find(uint16_t number) const { return findShape(*this, numbers, number); }
const std::vector<uint8_t>* ShapeTable::find(const std::string& name) const { return findShape(*this, names, name); }

ShapeResult parseShapeBytes(std::vector<ShapeCommand>& commands, const std::vector<uint8_t>& code) {
    Bytes bytes(code);
    bool verticalOnly = false;
    while (!bytes.atEnd()) {
        const uint8_t command = bytes.take();
        const size_t before = commands.size();
        switch (command) {
        // Bytes after the 0 are ignored, and a shape that ends without one is accepted too.
        case 0:
            return ShapeResult::kOk;
        case 1:
        case 2:
        case 5:
        case 6:
            // These codes have the same numbers in ShapeCommand::Code.
            commands.push_back({ShapeCommand::Code(command)});
            break;
        case 3:
        case 4: {
            const uint8_t factor = bytes.take();
            // A factor of 0 would make the scale infinite or zero for the rest of the path.
            if (factor == 0)
                return ShapeResult::kMalformed;
            commands.push_back({ShapeCommand::Code(command), double(factor)});
            break;
        }
        case 7:
            commands.push_back({ShapeCommand::kSubshape, double(bytes.take())});
            break;
        case 8: {
            const double dx = bytes.takeSigned();
            commands.push_back({ShapeCommand::kMove, dx, double(bytes.takeSigned())});
            break;
        }
        case 10:
        case 11: {
            const ShapeCommand arc = command == 10 ? octantArc(bytes) : fractionalArc(bytes);
            if (arc.radius == 0)
                return ShapeResult::kMalformed;
            commands.push_back(arc);
            break;
        }
        case 12: {
            // The displacement is read in its own statement because the order in which call
            // arguments are evaluated isn't fixed.
            const int8_t dx = bytes.takeSigned(), dy = bytes.takeSigned();
            commands.push_back(bulgeArc(dx, dy, bytes.takeSigned()));
            break;
        }
        case 9:
        case 13:
            while (!bytes.failed()) {
                const int8_t dx = bytes.takeSigned(), dy = bytes.takeSigned();
                // A pair of zeros ends the list. After a failed read both values are 0 as well, so
                // the loop can't run on.
                if (dx == 0 && dy == 0)
                    break;
                commands.push_back(bulgeArc(dx, dy, command == 13 ? bytes.takeSigned() : int8_t(0)));
            }
            break;
        case 14:
            verticalOnly = true;
            // Skips the reset at the bottom, so the mark reaches the next command and just that
            // one.
            continue;
        default: {
            // The high digit is the length and the low one the direction: 0x24 moves by (0, 2),
            // 0x31 by (3, 1.5). On slanted directions the length counts along the longer axis.
            const int length = command >> 4;
            const auto& [dx, dy] = kSteps[command & 15];
            commands.push_back({ShapeCommand::kMove, length * dx, length * dy});
        }
        }
        if (bytes.failed())
            return ShapeResult::kMalformed;
        // One byte command may have added several entries, as the lists do, and they share the
        // mark.
        for (size_t i = before; i < commands.size(); ++i)
            commands[i].verticalOnly = verticalOnly;
        verticalOnly = false;
    }
    return ShapeResult::kOk;
}

ShapeResult ShapePathBuilder::add(const std::vector<uint8_t>& bytes, bool vertical) {
    // The count runs over the builder's whole life and includes shapes drawn by others, so it also
    // bounds how much nested shapes can multiply.
    m_bytesRead += bytes.size();
    if (m_bytesRead > kMostBytes)
        return ShapeResult::kTooLong;
    std::vector<ShapeCommand> commands;
    if (const ShapeResult result = parseShapeBytes(commands, bytes); result != ShapeResult::kOk)
        return result;
    // Each shape starts with the pen down, also one drawn from within another; afterwards the pen
    // stays as that shape left it.
    m_penDown = true;
    for (const ShapeCommand& command : commands) {
        if (command.verticalOnly && !vertical)
            continue;
        switch (command.code) {
        case ShapeCommand::kPenDown:
        case ShapeCommand::kPenUp:
            m_penDown = command.code == ShapeCommand::kPenDown;
            break;
        case ShapeCommand::kDivide:
            // The change lasts beyond the end of this shape, so a shape has to undo it if the next
            // is to keep its size.
            m_scale /= command.first;
            break;
        case ShapeCommand::kMultiply:
            m_scale *= command.first;
            break;
        case ShapeCommand::kPush:
            // Only the position is kept, not scale or pen. A fifth push without a pop is an error.
            if (m_stack.size() >= kMostPositions)
                return ShapeResult::kStackFull;
            m_stack.emplace_back(m_x, m_y);
            break;
        case ShapeCommand::kPop:
            if (m_stack.empty())
                return ShapeResult::kStackEmpty;
            std::tie(m_x, m_y) = m_stack.back();
            m_stack.pop_back();
            break;
        case ShapeCommand::kSubshape:
            if (const ShapeResult result = addSubshape(uint16_t(command.first)); result != ShapeResult::kOk)
                return result;
            break;
        case ShapeCommand::kMove:
            moveBy(command.first, command.second);
            break;
        case ShapeCommand::kArc:
            arc(m_angle + command.first, m_angle + command.second, command.radius * m_scale);
            break;
        default:
            return ShapeResult::kUnknownCommand;
        }
    }
    return ShapeResult::kOk;
}

ShapeResult ShapePathBuilder::addSubshape(uint16_t number) {
    // m_active holds the shapes being drawn at the moment, so the same one twice in a row is fine
    // and one inside itself isn't. The outermost shape isn't listed and is caught one level later.
    if (std::ranges::find(m_active, number) != m_active.end())
        return ShapeResult::kRecursion;
    const std::vector<uint8_t>* shape = m_shapes.find(number);
    if (!shape)
        return ShapeResult::kMissingSubshape;
    m_active.push_back(number);
    const ShapeResult result = add(*shape);
    if (result == ShapeResult::kOk)
        m_active.pop_back();
    return result;
}

void ShapePathBuilder::moveBy(double dx, double dy) {
    // The displacement is turned by the angle of the text and then scaled: (3, 0) at 90 degrees
    // and scale 2 becomes (0, 6).
    const double c = std::cos(m_angle * kDegree), s = std::sin(m_angle * kDegree);
    const double x = (dx * c - dy * s) * m_scale, y = (dy * c + dx * s) * m_scale;
    if (m_penDown) {
        // Every stroke begins with its own absolute start, so moves with the pen up need no
        // output. The line itself is relative.
        appendCommand(m_path, L'M', m_x, m_y);
        appendCommand(m_path, L'l', x, y);
    }
    // The position moves on with the pen up as well.
    m_x += x;
    m_y += y;
}

void ShapePathBuilder::arc(double start, double end, double radius) {
    // Nearly full circles have no single arc.
    if (const double sweep = end - start; std::abs(sweep) >= 270) {
        // An arc command is given by its end points, which coincide for a full circle. So 0 to 360
        // becomes 0 to 180 and 180 to 360, and 0 to 315 becomes 0 to 180 and 180 to 315.
        const double middle = start + std::copysign(180.0, sweep);
        arcTo(radius, start, middle, false, sweep < 0);
        start = middle;
    }
    arcTo(radius, start, end, std::abs(end - start) > 180, end - start < 0);
}

void ShapePathBuilder::arcTo(double radius, double start, double end, bool large, bool clockwise) {
    // The current position is the point at the start angle, so the centre drops out: from (0, 0)
    // with radius 5, -180 to 0 degrees ends at (10, 0).
    const double x = m_x + radius * (std::cos(end * kDegree) - std::cos(start * kDegree));
    const double y = m_y + radius * (std::sin(end * kDegree) - std::sin(start * kDegree));
    if (m_penDown) {
        appendCommand(m_path, L'M', m_x, m_y);
        appendCommand(m_path, L'A', radius, radius);
        // After the two radii come the rotation, always 0, the large-arc flag and the direction
        // flag, then the absolute end point.
        m_path += std::wstring(L"0 ") + (large ? L"1 " : L"0 ") + (clockwise ? L"1 " : L"0 ");
        m_path += formatNumber(x) + L"," + formatNumber(y) + L" ";
    }
    m_x = x;
    m_y = y;
}

std::vector<LinetypeCharacter> parseLinetypeTextCodes(const std::wstring& text) {
    constexpr uint16_t kDiameter = 0x2205, kDegrees = 0xB0, kPlusMinus = 0xB1;
    std::vector<LinetypeCharacter> characters;
    bool overlined = false, underlined = false;
    const auto add = [&](uint32_t character) { characters.push_back({uint16_t(character), overlined, underlined}); };
    for (size_t i = 0; i < text.size(); ++i) {
        // Only a doubled percent sign starts a code; a single one, also at the very end, is an
        // ordinary character.
        if (text[i] != L'%' || i + 1 == text.size() || text[i + 1] != L'%') {
            add(uint32_t(text[i]));
            continue;
        }
        i += 2;
        // Two percent signs with nothing behind them are dropped.
        if (i >= text.size())
            break;
        switch (const wchar_t code = text[i]; windows::lowerCase(code)) {
        case L'c':
            add(kDiameter);
            break;
        case L'd':
            add(kDegrees);
            break;
        case L'p':
            add(kPlusMinus);
            break;
        case L'o':
            // Holds for the characters that follow, until the code comes again or the text ends.
            overlined = !overlined;
            break;
        case L'u':
            underlined = !underlined;
            break;
        default: {
            const auto isDigit = [&](size_t at) { return at < text.size() && text[at] >= L'0' && text[at] <= L'9'; };
            if (!isDigit(i)) {
                // Unknown codes give the character itself in its original case, so three percent
                // signs give one.
                add(uint32_t(code));
                break;
            }
            uint32_t number = 0;
            // Takes at most three digits: %%1234 gives character 123 and then a plain 4.
            const size_t end = i + 3;
            for (; i < end && isDigit(i); ++i)
                number = number * 10 + uint32_t(text[i] - L'0');
            // The outer loop steps on by itself, so this goes back to the last digit.
            --i;
            add(number);
        }
        }
    }
    return characters;
}

std::wstring formatNumber(double number) {
    char text[40];
    // Fifteen digits with sign, point and exponent stay well below 40 characters, so the error
    // code needs no look. The sum of 0.1 and 0.2 comes out as 0.3.
    const auto end = std::to_chars(text, text + sizeof text, number, std::chars_format::general, 15).ptr;
    return {text, end};
}

void appendCommand(std::wstring& path, wchar_t command, double x, double y) {
    path += command;
    path += L' ' + formatNumber(x) + L',' + formatNumber(y) + L' ';
}

} // namespace LineConverter
