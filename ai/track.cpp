/*
 * Builds a race course from its record, with a colour beside each flag, and takes places from the
 * location into the track's frame.
 */
#include "ai/track.h"

#include "objects/physics/body_frame.h"
#include "world/track.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr const char* ColourNames[] = {"other", "red", "green", "yellow"};

}

// The place in ColourNames is the enum's value, so both must keep the same order. Unknown names
// give Other.
Track::Colour Track::FindColour(std::string_view name) {
    const auto found = std::ranges::find(ColourNames, name);
    return found != std::end(ColourNames) ? static_cast<Colour>(found - ColourNames) : Other;
}

const char* Track::GetColourName(Colour colour) { return ColourNames[colour]; }

void Track::InitFromDescription(dmLocationObject* record) {
    ArtificialObject::InitFromDescription(record);
    const auto* track = dynamic_cast<const dmTrack*>(record);
    if (!track)
        return;
    // Both lists are emptied and filled together, since one index serves for a flag and its
    // colour.
    course.flags.clear();
    colours.clear();
    for (const dmTrack::Flag& flag : track->Flags) {
        course.flags.push_back(
            {Widen(flag.Position), flag.Radius, flag.WayPoints, flag.DeadZone, flag.FadeZone});
        colours.push_back(FindColour(flag.Color.View()));
    }
}

TVector<double> Track::ToCourse(const TVector<double>& place) const {
    return Widen(ToBody(GetOrientation(), (place - GetPosition()).ToFloat()));
}
