#pragma once

#include "interiors/room_objects.h"

#include <string>
#include <string_view>
#include <vector>

// Fires and explosions in rooms, and models that only play their animations. Parameters are texts like
// "radius=2; smoke=0".

// Pairs of a key and a value. A part without "=" belongs to the next key. The log names those that nobody has
// asked for: their keys are misspelled.
class ParamParser {
public:
    ParamParser(std::string_view text, char pairSeparator, char keySeparator);
    ~ParamParser();

    const std::string* Find(std::string_view key) const; // the first, or null
    float GetNumber(std::string_view key, float otherwise) const;

private:
    struct Pair {
        std::string key, value;
        mutable bool isRead = false;
    };
    const std::string text;
    std::vector<Pair> pairs;
};

std::unique_ptr<RoomObject> MakeTorch(InteriorRoom& room, const N5String& name, const N5String& parameters);
std::unique_ptr<RoomObject> MakeRoomExplosion(InteriorRoom& room, const N5String& name,
                                              const N5String& parameters);
// A column of smoke: "freq" are the seconds between two puffs.
std::unique_ptr<RoomObject> MakeRoomSmoke(InteriorRoom& room, const N5String& name,
                                          const N5String& parameters);
// Showers of sparks; the parameter is where they fly, as "vector(0, 1, 0)".
std::unique_ptr<RoomObject> MakeWelding(InteriorRoom& room, const N5String& name, const N5String& direction);
std::unique_ptr<RoomObject> MakeAnimatableObject(InteriorRoom& room, const N5String& name,
                                                 const N5String& model);
