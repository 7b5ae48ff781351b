#pragma once

#include <string>
#include <vector>

// Binary ones are smaller and faster; texts can be read.
enum SaveFormat { SaveAsText = 0, SaveAsBinary = 1, SaveAsConfigured = 2 };

// A saved game that somebody wants, and how the list of saved games shows it.
struct SaveOrder {
    std::string name{}; // of its file; empty: it gets one of its own, and a picture beside it
    std::string comment{};
    SaveFormat format = SaveAsConfigured; // as a text, its script lies beside it, too
    bool automatic = false;
    bool quick = false;
    bool ignoreInMenu = false;
};

// What somebody wants of the game while a frame is at work. The frame serves and clears it at a place where
// nothing of the game is.
struct Requests {
    bool quit = false;
    bool leaveMenu = false;   // with the settings that the menu changed
    bool startWorld = false;  // with startScript
    bool rebuildMenu = false; // for another screen size; opens on the same page
    bool resetDevice = false; // with the present parameters of the device layer
    bool returnToMenu = false;
    bool showMissionTasks = false;
    bool screenshot = false;
    bool environmentMap = false; // to be drawn anew, all six faces
    bool finishInteriorTransition = false;

    std::string startScript;    // the mission or saved game that runs after the world's script
    std::string refusedGame;    // what the last one held, when it gave no game
    std::string video;          // played between two frames
    std::string gate;           // the one through which the player leaves the location
    std::vector<int> afterFilm; // actions whose keys he has pressed in it
    SaveOrder save;             // without a name: nothing is to be saved
};
