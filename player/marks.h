#pragma once

#include "engine/core/text.h"
#include "engine/core/vector.h"

#include <vector>

class LiveObject;
class ShipTarn;
struct ScreenView;
struct dmEquipmentInfo;

// The marks of the objects around the player: a frame for what is seen, an arrow at the border for what
// isn't. Marks of the same sort that lie close together become one.

struct Mark {
    const LiveObject* object = nullptr; // null for a mere point
    const dmEquipmentInfo* type = nullptr;
    int side = 0;          // as dmLocationObject::Hostility
    bool marked = false;   // it stands out: selected by the player or by a script
    bool selected = false; // by the player
    bool attacks = false;  // the player
    bool unseen = false;   // in the dark half of the warning's blinking
    bool hidden = false;   // by the planet
    bool leads = false;    // a friendly wing that waits for the player

    enum Sort { WholeObject, ChosenPart, StationPart, CheckPoint } sort = WholeObject;
    const char* partName = nullptr;
    bool destroyed = false;  // the part
    bool turnedAway = false; // from the player, whose shots can't meet the part
    float damage = -1;       // 1: it is destroyed; below 0 when nobody says so

    float x = 0, y = 0; // parts of the screen
    int count = 1;

    bool StandsAlone() const { return selected || attacks || leads || IsPart(); }
    bool IsPart() const { return sort == ChosenPart || sort == StationPart; }
};

struct Square : Mark {
    float width = 0, height = 0; // parts of the screen's width
    float distanceSum = 0;       // metres, of all that it stands for
    bool showsType = true;
    bool captioned = false; // by another one's text

    float GetDistance() const { return distanceSum / static_cast<float>(count); }
};

struct Arrow : Mark {
    N5mVector way;      // to the object, from the player
    float distance = 0; // metres, of the nearest
};

// Of the frame round something, in parts of the screen's width.
float GetFrameSize(const ScreenView& view, float radius, float depth);

void AddSquare(std::vector<Square>& squares, const Square& added);
void AddArrow(std::vector<Arrow>& arrows, const Arrow& added);

// Words of the language for lengths and numbers.
struct UnitTexts {
    UnitTexts();
    N5String metres, kilometres, metresPerSecond, kilometresPerSecond, pieces, destroyed, farSide;
};
N5String FormatDistance(float metres, const UnitTexts& units);
N5String FormatHeight(float metres, const UnitTexts& units); // over the ground, to land by
N5String FormatSpeed(float metresPerSecond, const UnitTexts& units);
float HudDisplayScale(float value);        // what a far distance is shown as
float GetShownSpeed(const ShipTarn& ship); // as fast as the shown distance to where it flies shrinks

std::uint8_t HudAlphaForDistance(float metres);
