#pragma once

#include "content/make/model_writer.h"
#include "platform/files.h"

// The film's scene has a ship, which flies 8 metres ahead in 8 seconds and looks to its right, and a camera.
inline void WriteFilm() {
    ModelWriter scene(ModelWriter::Text);
    scene.Open("MDLS", "root", N5mVector(), 1.0f, 0);
    for (const char* name : {"Ship", "Undescribed"})
        scene.Open("GROP", name, N5mVector(), 1.0f, N5mMatrix()).Close();
    scene.Close().Open("VIEW", "front", N5mMatrix(), 1.0f, 2.0f, 3.0f, 4.0f).Close();
    WriteWholeFile("film.n5t", scene.Finish());

    std::string animation = "{ ANIM .\n0\n}\n";
    for (const char* time : {"0", "8"})
        animation += std::string("{ FRAM at\n") + time + "\n1\nShip, 0 0 " + time +
                     "  0 0.70710678 0 0.70710678  1 1 1\n}\n";
    WriteWholeFile("film.N5A", animation);
}
