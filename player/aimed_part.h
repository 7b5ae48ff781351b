#pragma once

class MultitargetObject;

// The part of the selected cruiser or port at which the player aims; MultitargetObject::None: at all of it.
int GetAimedPart();

// Parts belong to larger parts, as turrets to a deck: keys go from one to the next beside it, into a part and
// out again.
enum class PartStep { Next, Previous, Inner, Outer };
bool AimAtPart(PartStep step); // false without parts
int FindPart(const MultitargetObject& parts, int from, PartStep step);
