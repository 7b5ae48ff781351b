#pragma once

class RunningGame;
class dmLocationObject;

// The player flies through a gate: his wing, and whoever follows or chases him from near by, comes out of the
// other one behind him. After all of them have been saved, and before their location ends.
void LeadFollowersThrough(RunningGame& game, const dmLocationObject& exit);
