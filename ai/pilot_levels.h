#pragma once

#include "engine/script/handle.h"

#include <functional>
#include <string_view>
#include <vector>

// When a pilot does something. What a script leaves out stays 0; a least time is the usual
// one then.
struct ManeurTiming {
    float startDistance = 0, finishDistance = 0; // metres
    float repeatTime = 0, repeatTimeMin = 0;     // seconds

    void Read(const N5cHandle& table);
    float DrawRepeatTime() const; // somewhere between the two
};

// How good a pilot is, from 0 up: an entry of the list ShipAI in the file of his type of ship.
struct PilotLevel {
    ManeurTiming missile;
    ManeurTiming weapon; // its repeat time is also that between two answers to hits; below 0 there is none
    float avoidMinDistance = 150; // metres to other ships
    float avoidMaxDistance = 300;
    float strife = 1; // how hard he throws the ship aside
};

// An empty name is that of the usual file of pilots.
std::string_view PilotFileName(std::string_view file);

// Runs one in a machine of its own, which goes when its globals have been read.
void ReadPilotFile(std::string_view file, const std::function<void(const N5cHandle& globals)>& read);

// The levels of a file, read once for as long as the program runs. There is at least one.
const std::vector<PilotLevel>& LoadPilotLevels(std::string_view file);
