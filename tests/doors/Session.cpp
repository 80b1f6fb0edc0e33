/*
 * Runs a deed from inside a chosen callback and checks that the frames then match those drawn
 * after the whole model is invalidated. A session repeats this with random pairs from the two
 * tables and stops at the first mismatch.
 */
#include "doors/Table.h"

#include <cstdlib>

bool agrees(Host& h, const Place& place, const Deed& deed) {
    static const bool tells = std::getenv("DOORS") != nullptr;
    if (tells)
        fprintf(stderr, "%s from within %s\n", deed.name, place.name);
    h.hasActed = false;
    h.deed = [&] { deed.act(h); };
    h.place = place.name;
    place.provoke(h);
    h.place = "";
    h.deed = nullptr;
    h.complete();
    if (deed.isDrawn || place.isElsewhere) {
        h.actor->changed();
        h.nested->changed();
    }
    h.update();
    h.update();
    const auto now = h.frames();
    // Everything is drawn anew from here, so a difference means the updates before had left
    // something stale.
    h.model->invalidate(ZxGsModel::kHintAll);
    h.update();
    return now == h.frames();
}

std::string playSession(bool threaded, unsigned seed, size_t steps) {
    std::mt19937 random(seed);
    const size_t windows = 1 + random() % 3;
    Host h(threaded, windows, random() % 2);
    h.random = random;
    for (size_t i = 0; i < steps; ++i) {
        const Place& place = places()[h.random() % places().size()];
        const Deed& deed = deeds()[h.random() % deeds().size()];
        if (!agrees(h, place, deed))
            return "step " + std::to_string(i) + ": " + deed.name + " from within " + place.name;
    }
    // This deed is only armed, not provoked: h is destroyed when the function returns, with the
    // deed still set.
    h.place = "kernelToBeDestroyed";
    h.deed = [&h, &last = deeds()[h.random() % deeds().size()]] { last.act(h); };
    return {};
}
