#pragma once

#include "doors/Host.h"

/// A callback of the host.
struct Place {
    const char* name;
    std::function<void(Host&)> provoke; ///< what leads the system to it
    /// With threads it comes on another one, where the host may only do its own work.
    bool isElsewhere = false;
};
const std::vector<Place>& places();

/// What a host asks of the system.
struct Deed {
    const char* name;
    std::function<void(Host&)> act;
    bool isDrawn = false; ///< entities that do it while they draw look otherwise for it
};
const std::vector<Deed>& deeds();

/// Whether the pictures after the deed are those of a fresh start.
bool agrees(Host& host, const Place& place, const Deed& deed);
/// Random deeds within random callbacks, in up to four screens; answers the first step whose pictures differ.
std::string playSession(bool threaded, unsigned seed, size_t steps = 60);
