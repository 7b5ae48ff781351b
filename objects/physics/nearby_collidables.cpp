/*
 * Narrows down who may be met on a way, by keeping boxes sorted along X and looking only at the
 * stretch that matters. Clear starts afresh, the Adds fill the lists, and Sort has to follow them
 * before Find or Move is of use. Whoever has no box, or has left it, is in a list that Find hands
 * out untested.
 */
#include "objects/physics/nearby_collidables.h"

#include <algorithm>

namespace {

constexpr std::uint32_t NoEntry = ~0u;

}

NearbyCollidables::Box NearbyCollidables::Box::Around(const TVector<double>& centre, double radius) {
    const TVector<double> reach{radius, radius, radius};
    return {centre - reach, centre + reach};
}

void NearbyCollidables::Box::Include(const Box& other) {
    low = {std::min(low.x, other.low.x), std::min(low.y, other.low.y), std::min(low.z, other.low.z)};
    high = {std::max(high.x, other.high.x), std::max(high.y, other.high.y), std::max(high.z, other.high.z)};
}

bool NearbyCollidables::Box::Touches(const Box& other) const {
    return low.x <= other.high.x && other.low.x <= high.x && low.y <= other.high.y && other.low.y <= high.y &&
           low.z <= other.high.z && other.low.z <= high.z;
}

void NearbyCollidables::Clear() {
    entries.clear();
    everywhere.clear();
    entryOf.clear();
    widest = 0;
}

void NearbyCollidables::Add(std::uint32_t index, const Box& place) {
    entries.push_back({place, index});
    widest = std::max(widest, place.high.x - place.low.x);
}

void NearbyCollidables::AddEverywhere(std::uint32_t index) { everywhere.push_back(index); }

void NearbyCollidables::Sort() {
    std::sort(entries.begin(), entries.end(),
              [](const Entry& a, const Entry& b) { return a.place.low.x < b.place.low.x; });
    for (std::uint32_t i = 0; i < entries.size(); ++i) {
        const std::uint32_t index = entries[i].index;
        // Numbers may have gaps. Those stay NoEntry, and Move passes them over.
        if (entryOf.size() <= index)
            entryOf.resize(index + 1, NoEntry);
        entryOf[index] = i;
    }
}

const std::vector<std::uint32_t>& NearbyCollidables::Find(const Box& way) {
    found = everywhere;
    // A box that starts more than widest before the way also ends before it. With widest 10 and a
    // way from 100 to 105, only starts from 90 to 105 are looked at.
    const auto first = std::lower_bound(entries.begin(), entries.end(), way.low.x - widest,
                                        [](const Entry& entry, double x) { return entry.place.low.x < x; });
    for (auto entry = first; entry != entries.end() && entry->place.low.x <= way.high.x; ++entry)
        if (entry->index != NoEntry && entry->place.Touches(way))
            found.push_back(entry->index);
    std::sort(found.begin(), found.end());
    // The next Find overwrites the list behind this reference.
    return found;
}

// One that leaves the place that it was known at is near to everybody for the rest of the step.
void NearbyCollidables::Move(std::uint32_t index, const Box& place) {
    const std::uint32_t entry = index < entryOf.size() ? entryOf[index] : NoEntry;
    if (entry == NoEntry)
        return;
    Box both = entries[entry].place;
    both.Include(place);
    const Box& known = entries[entry].place;
    // It is still within its known box, where Find looks anyway.
    if (both.low == known.low && both.high == known.high)
        return;
    everywhere.push_back(index);
    // The entry stays and only loses its number: taking it out would shift the positions that
    // entryOf holds.
    entries[entry].index = NoEntry;
    entryOf[index] = NoEntry;
}
