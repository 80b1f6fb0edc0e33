/*
 * Gives each vertex layout one word by which equal layouts are known to be equal. Appending a
 * field works the word out anew: plain layouts build it from a table of standard fields, others
 * take a number from a list kept for the whole process. The lookups by usage and by stream walk
 * the same fields in the order they were added.
 */
#include "render/device/VertexFormat.h"

#include <algorithm>
#include <mutex>

namespace VYR::Devices {

namespace {

struct Standard {
    std::uint32_t bit, type, usage;
};
constexpr Standard kStandard[] = {{kPosition, 2, 0},      {kNormal, 2, 1},       {kDrawOrderDepth, 0, 5},
                                  {kColorWord, 4, 7},     {kColor, 3, 7},        {kTexCoord1, 1, 2},
                                  {kTexCoord2, 1, 0x102}, {kTexCoord3, 1, 0x202}};

std::uint32_t BitOf(const VertexField& field) {
    for (const Standard& standard : kStandard)
        if (standard.usage == field.Usage && standard.type == field.Type && field.UsageIndex == 0)
            return standard.bit;
    // Zero means that no bit describes the field, which sends Append to NumberOf.
    return 0;
}

// A number for each other layout, the same for the life of the process.
std::uint32_t NumberOf(const std::vector<VertexField>& fields) {
    static std::mutex mutex;
    static std::vector<std::vector<VertexField>> layouts;
    std::lock_guard lock(mutex);
    const auto found = std::find(layouts.begin(), layouts.end(), fields);
    // Taken before push_back, which may invalidate the iterator. A new layout gets the index it is
    // about to have, and since entries are never removed, numbers stay valid.
    const auto number = static_cast<std::uint32_t>(found - layouts.begin());
    if (found == layouts.end())
        layouts.push_back(fields);
    return 0x80000000u | number;
}

} // namespace

// Type 2 gives 3 words and so does type 22, while types 4 to 6 fit in one.
std::uint32_t VertexField::Words() const {
    if (Type <= 3)
        return Type + 1;
    if (Type == 7)
        return 2;
    return Type >= 20 && Type <= 23 ? Type - 19 : 1;
}

// The answer points into the vector, so a later Append may leave it dangling.
const VertexField* AVertexFormat::Field(std::uint32_t usage, std::uint32_t usageIndex) const {
    for (const VertexField& field : mFields)
        if (field.Usage == usage && field.UsageIndex == usageIndex)
            return &field;
    return nullptr;
}

// Gaps count, too: fields in streams 0 and 2 give 3, and a format without fields gives 1.
int AVertexFormat::StreamCount() const {
    std::uint32_t highest = 0;
    for (const VertexField& field : mFields)
        highest = std::max(highest, field.Stream);
    return static_cast<int>(highest) + 1;
}

std::uint32_t AVertexFormat::Code(int stream) const {
    std::uint32_t code = 0;
    for (const VertexField& field : mFields)
        if (field.Stream == static_cast<std::uint32_t>(stream))
            code |= BitOf(field);
    return code;
}

void AVertexFormat::Append(const VertexField& field) {
    mFields.push_back(field);
    mSize += field.Words();
    // Bits describe the layout when each field follows the one before in the order of the bits.
    std::uint32_t bits = 0, offset = 0;
    for (const VertexField& each : mFields) {
        const std::uint32_t bit = BitOf(each);
        // A new bit must exceed the sum of those before it. With 1 and 4 taken, a 2 fails against
        // 5, as do a repeat and the zero of a field that has no bit.
        if (bit <= bits || each.Offset != offset || each.Stream != 0) {
            mIdentity = NumberOf(mFields);
            return;
        }
        bits |= bit;
        offset += each.Words();
    }
    mIdentity = bits;
}

} // namespace VYR::Devices
