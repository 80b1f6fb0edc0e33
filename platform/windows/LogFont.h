#pragma once

#include <cstdint>
#include <string>

/// A font as a value: copying it creates, describes and deletes fonts.
struct LOGFONTW {
    std::wstring faceName; ///< at most 31 characters; who fills it tests the length
    int weight = 0;
    bool italic = false;
    uint8_t charSet = 0, pitchAndFamily = 0;
    int height = 0;                      ///< negative: character height
    int escapement = 0, orientation = 0; ///< tenths of a degree
    int quality = 0;
    bool underline = false, strikeOut = false;
};
