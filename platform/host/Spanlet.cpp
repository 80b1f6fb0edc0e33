/*
 * Switches threaded work on or off as a group in the process-wide configuration, and keeps named
 * features as hashes alone.
 */
#include "host/Spanlet.h"

Spanlet* Spanlet::global() {
    static Spanlet bridge;
    return &bridge;
}

void Spanlet::setThreaded(bool on) {
    m_config.threading = on;
    m_config.backgroundRegeneration = on;
    m_config.postProcessOnRegenThread = on;
    m_config.packets = on;
    m_config.bridgeMode = on;
}

void Spanlet::Config::setEntry(const wchar_t* name, bool present) {
    if (!name)
        return;
    // Two bytes per character, low one first, after folding A to Z alone: L'A' mixes 0x61, then 0.
    // Hashes given to hasEntry must be made alike.
    uint64_t hash = 0xcbf29ce484222325;
    const auto mix = [&hash](unsigned byte) { hash = (hash ^ byte) * 0x100000001b3; };
    for (; *name; ++name) {
        const unsigned unit = *name >= L'A' && *name <= L'Z' ? unsigned(*name) + 32 : unsigned(*name);
        mix(unit & 0xFF);
        mix(unit >> 8 & 0xFF);
    }
    if (present)
        entries.insert(hash);
    else
        entries.erase(hash);
}
