#pragma once

#include "engine/render/texture_cache.h"
#include "player/ship_lamps.h"
#include "windows/screen_quads.h"

#include <array>
#include <string>
#include <vector>

class MenuLayout;

// What the layout file of the flight says of the sight panel: its pictures and where its texts stand. The
// file counts in pixels of a screen of 1024 x 768, which is stretched over the real one.
class SightLayout {
public:
    SightLayout();

    struct Picture {
        IDirect3DTexture9* texture = nullptr; // null when the file has no such picture
        ScreenQuads::Shape shape{};
    };
    struct Point {
        float x, y; // parts of the screen
    };
    struct Bar {
        bool isThere = false;
        Picture level, groove;
        Point value, name; // of the texts: the end of the left bars', the lower edge of the two last bars'
    };
    std::array<Bar, 4> bars;                     // hull, fuel, booster, energy of the weapons
    bool tintsBars = false;                      // from green to red, as they become empty
    std::vector<Picture> corners, towerCorners;  // round the sight, of the ship and of a tower's gun
    std::array<Picture, LampPictureCount> lamps; // see ShipLamp
    std::vector<Picture> help;                   // while the keys are shown

    // Of texts without a picture or a window. All but the keys stand on their point.
    Point speedNames, speeds;  // and heights: the names end where theirs is, the values begin at the other
    Point lampWords;           // over the drawers; else they stand above the speed. Their middle
    Point weapons;             // their end
    Point figures;             // below the messages: their middle
    Point keyNames, keyTitles; // as the speeds'

private:
    Picture ReadPicture(MenuLayout& layout, const std::string& name, const std::string& placePrefix);
    Picture ReadElement(MenuLayout& layout, const std::string& name);
    std::vector<Picture> ReadCorners(MenuLayout& layout);

    TextureCache textures;
};
