#pragma once

#include "content/make/pictures.h"

#include <string_view>

// Who is built and dressed how.

// Times the usual.
struct Stature {
    float width = 1, shoulders = 1, waist = 1, hips = 1, belly = 0, bust = 0;
};

struct Outfit {
    const char* name;
    Stature stature{};

    enum Cut {
        Jacket,    // with a zip
        Blazer,    // open over a shirt
        Uniform,   // with two rows of buttons
        Shirt,     // with one
        Waistcoat, // over a shirt
        Jumper,    // knitted
        Cardigan,  // knitted, with buttons
        Overall    // with a bib and straps over a shirt
    } cut;
    enum Cloth { Plain, Twill, Checked, Striped, Knitted, Leather } cloth;
    Colour top{}, shirt{}, trim{}, trousers{}, shoes{};
    enum Collar { Turned, Upright, Round, Rolled } collar = Turned;
    float hem = 0.93f;   // how high the top ends
    float sleeve = 0.5f; // how far down the arm
    float wear = 0.3f;   // how worn it is
    bool apron = false, badges = false, bow = false;
    bool tall = false; // boots
};

const Outfit& OutfitOf(std::string_view name);
