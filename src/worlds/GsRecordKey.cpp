/*
 * Turns a name and the bytes of a record into text without zeros and interns it, so that equal
 * input gives the same pointer. The name enters by its address, not its characters: names of equal
 * text at different addresses give different keys.
 */
#include "worlds/GsRecordKey.h"

#include "common/GsNames.h"

#include "render/objects/UString.h"

#include <array>
#include <cstring>
#include <memory>

const VYR::Objects::UString* internBinaryKey(const VYR::Objects::UString* name, const void* record, size_t length) {
    // Rounds up to whole 16-bit units: an address of 8 bytes and a record of 1 make 5 units. The
    // last unit is cleared before copying, which defines the spare byte.
    const size_t units = (sizeof name + length + 1) / 2;
    std::array<uint16_t, 64> fewUnits;
    std::array<wchar_t, 128> fewCharacters;
    std::unique_ptr<uint16_t[]> manyUnits;
    std::unique_ptr<wchar_t[]> manyCharacters;
    uint16_t* raw = fewUnits.data();
    wchar_t* text = fewCharacters.data();
    if (units > fewUnits.size()) {
        manyUnits = std::make_unique<uint16_t[]>(units);
        // Escaping can turn each unit into two characters, hence twice the room.
        manyCharacters = std::make_unique<wchar_t[]>(units * 2);
        raw = manyUnits.get();
        text = manyCharacters.get();
    }
    raw[units - 1] = 0;
    std::memcpy(raw, &name, sizeof name);
    if (length)
        std::memcpy(reinterpret_cast<char*>(raw) + sizeof name, record, length);

    // No zero may stand in the text: 0 becomes 16, and 16 and 17 are escaped by 17.
    size_t written = 0;
    // For example, the units 0, 16, 17, 5 become 16, 17 1, 17 17, 5, and no other units give that
    // text.
    for (size_t i = 0; i < units; ++i) {
        if (raw[i] == 0) {
            text[written++] = 16;
        } else if (raw[i] == 16 || raw[i] == 17) {
            text[written++] = 17;
            text[written++] = raw[i] == 16 ? 1 : 17;
        } else {
            text[written++] = raw[i];
        }
    }
    return VYR::Objects::Intern({text, written});
}

size_t writeRasterizerStateKey(uint8_t (&out)[10], const GsRasterizerStateDescription& description) {
    out[0] = description.renditionModeIsNotOne;
    out[1] = description.faceted;
    std::memcpy(out + 2, &description.mode, 4);
    std::memcpy(out + 6, &description.constant, 4);
    return sizeof out;
}

const VYR::Objects::UString* defaultRasterizerStateKey(uint8_t flag) {
    return internBinaryKey(GsName::QUOR_DefaultRasterizerState, &flag, 1);
}
