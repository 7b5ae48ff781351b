#pragma once

#include "engine/core/vector.h"
#include "player/marks.h"

#include <vector>

class DynamicShip;
class LiveObject;
class RunningGame;
class dmLocationObject;

// Something that may get a mark.
struct Candidate {
    TVector<double> position;
    float radius = 0;
    Mark mark;
    const DynamicShip* ship = nullptr;
};

// What the player or a script has selected around the player's ship, with the parts of cruisers that are
// targets, and the location's check points. The ground hides all but what the player has selected.
std::vector<Candidate> FindCandidates(const RunningGame& game);

// What its frame stands round. Buildings have their position at their foot: a frame round that would lie half
// below the ground.
struct FramedPlace {
    TVector<double> middle;
    float radius;
};
FramedPlace FindFramedPlace(const LiveObject& object);

// The ground lies between it and the player.
bool IsBehindPlanet(const RunningGame& game, const TVector<double>& position);

// So far above the player that he doesn't mean it while he comes down to the ground.
bool IsHighAbove(const RunningGame& game, const TVector<double>& position);

// Whose name is shown for an object. Gates are called after the one at the other end; null when there is
// none.
const dmLocationObject* FindNamesake(const dmLocationObject& record);
N5String GetShownName(const dmLocationObject& record); // empty without one
