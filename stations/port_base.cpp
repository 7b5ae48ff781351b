/*
 * Keeps the list of which ship holds which parking place and turns places from the port's own
 * frame into location coordinates. AssignParkingPlace fills the list, Update frees the places of
 * ships that have gone far away, and GetParkedShip reads what these two leave.
 */
#include "objects/physics/body_frame.h"
#include "stations/station_kinds.h"

#include <algorithm>

TVector<double> PortBase::ToLocation(const N5mVector& place) const {
    return GetPosition() + Widen(ToWorld(GetOrientation(), place));
}

LiveObject* PortBase::GetParkedShip(int place) const {
    const auto index = static_cast<std::size_t>(place);
    return place >= 0 && index < parked.size() ? parked[index].Get() : nullptr;
}

int PortBase::AssignParkingPlace(LiveObject& ship) {
    // The list may still be shorter than the number of places before this, so GetParkedShip checks
    // an index against its size.
    parked.resize(static_cast<std::size_t>(GetParkingPlaceCount()));
    // A ship holds one place at most. Its old one is freed before the search, so it can get the
    // same place again if that is the nearest.
    std::ranges::replace_if(
        parked, [&](const LiveObjectPointer& other) { return other == &ship; }, LiveObjectPointer());
    const N5mVector from = ToBody(GetOrientation(), (ship.GetPosition() - GetPosition()).ToFloat());
    int nearest = NoPlace;
    float least = 0;
    for (int i = 0; i < GetParkingPlaceCount(); ++i) {
        const float distance = (GetParkingPlacePosition(i) - from).LengthSquared();
        // Of two places equally far away the first one stays.
        if (GetParkedShip(i) || (nearest != NoPlace && distance >= least))
            continue;
        nearest = i;
        least = distance;
    }
    if (nearest != NoPlace)
        parked[static_cast<std::size_t>(nearest)] = &ship;
    return nearest;
}

void PortBase::Update() {
    ArtificialObject::Update();
    constexpr double away = 1500; // metres: pilots ask for their places on the way
    // The distance is taken to the ship's own place, not to the middle of the port.
    for (std::size_t i = 0; i < parked.size(); ++i)
        if (parked[i] && (parked[i]->GetPosition() - ToLocation(GetParkingPlacePosition(static_cast<int>(i))))
                                 .LengthSquared() > away * away)
            parked[i] = {};
}
