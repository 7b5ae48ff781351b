/*
 * Computes the models of a bar, a shop and a hangar, with textures for them, and writes them into
 * the game's folder. Each room comes from a function that fills a RoomMaker of its own with a
 * hall, furniture, lamps and pictures, all in one frame with z up and the floor at 0, and returns
 * the finished file as a string. The picture functions draw from formulas, fixed seeds and a font.
 * MakeRooms runs them all and chooses the file names. Rooms refer to textures by name alone, so a
 * texture renamed there must be renamed in the rooms too.
 */
#include "content/make/furniture.h"
#include "content/make/lettering.h"
#include "content/make/steps.h"

#include <cmath>

// The rooms of the Harbour at Terna: warm lamps, worn metal, and a window for those who miss the stars. The
// player comes in at positive y and looks along -y.

using namespace furniture;

namespace {

// ---- Bars: a counter with its bottles, a window, and booths for those who talk quietly. The texture of the
// sign over the counter says whose they are.

std::string Bar(const std::string& sign, const char* view, const RoomSurface& walls, const Colour& light) {
    // The five numbers below move the walls, the ceiling and what is measured from them. The
    // counter, the stools and the round tables have their places written out, so a hall of another
    // size needs those moved by hand.
    RoomMaker room;
    constexpr float left = -5.5f, right = 5.5f, back = -4.5f, front = 4.5f, top = 3.2f;
    room.SetHall({left, back, 0}, {right, front, top}, Floor, walls, DarkPlates);
    AddWindow(room, view, left, -2.6f, 3, 0.9f, 2.5f);
    AddDoor(room, 3.8f, front, -1);

    // The counter, and behind it the shelves in their own light.
    room.AddBox({-3.6f, -2.85f, 0}, {3, -2.25f, 1.05f}, Wood);
    // The top starts at 1.05, where the counter ends, and juts out 0.1 at both ends and 0.15
    // towards the guests. That edge hides the light strip below it.
    room.AddBox({-3.7f, -3.02f, 1.05f}, {3.1f, -2.1f, 1.11f}, {"wood.tga", {0.45f, 0.3f, 0.2f}, 1.6f});
    room.AddShape(Box(6.6f, 0.05f, 0.05f, 1).Moved(-0.3f, -2.12f, 0.25f), Brass);
    // Starts 0.01 in front of the counter's face at -2.25 and ends 0.05 under the top, so it is
    // buried in neither.
    room.AddLamp({-3.5f, -2.24f, 0.98f}, {2.9f, -2.2f, 1.0f}, Amber, 1.1f);
    room.AddBox({-3, back, 0}, {2.4f, -4.05f, 0.9f}, Wood);
    for (int shelf = 0; shelf < 3; ++shelf) {
        // Shelves at 1.2, 1.7 and 2.2. The bottles stand on z + 0.02, because the board is 0.04
        // thick and z is its middle.
        const float z = 1.2f + 0.5f * static_cast<float>(shelf);
        room.AddShape(Box(5.4f, 0.3f, 0.04f, 1).Moved(-0.3f, back + 0.16f, z), Wood);
        room.AddLamp({-2.9f, back + 0.02f, z + 0.03f}, {2.3f, back + 0.05f, z + 0.05f},
                     shelf == 1 ? Amber : light, 0.9f);
        // There are 22 places, 0.235 apart, and the remainder of 9 leaves some of them empty so
        // that the rows look used: 0, 9 and 18 on the lowest shelf, 7 and 16 on the middle one, 5
        // and 14 on the top one.
        for (int i = 0; i < 22; ++i)
            if ((i * 7 + shelf * 5) % 9 != 0)
                AddBottle(room, -2.75f + 0.235f * static_cast<float>(i), back + 0.18f, z + 0.02f,
                          i * 3 + shelf * 4 + i / 5);
    }
    // Starts at 2.72, above the top row of bottles, and ends at 3.07, below the ceiling at 3.2.
    room.AddPicture({-1.7f, back + 0.06f, 2.72f}, {2.8f, 0, 0}, {0, 0, 0.35f},
                    {sign, {1, 0.62f, 0.25f}, 1, 1.8f});
    // Some of them have been moved by those who sit there.
    for (const auto& [x, y] : {std::pair{-3.1f, -1.65f},
                               {-2.3f, -0.7f},
                               {-1.45f, -0.95f},
                               {0.3f, -1.6f},
                               {1.7f, -1.4f},
                               {3.1f, -1.5f}})
        AddStool(room, x, y);
    for (const float x : {-1.8f, 0.1f, 2.0f}) // none before the news
        AddHangingLamp(room, x, -2.4f, top, 2.0f, light, 2.6f);

    // Booths along the right wall.
    for (const float y : {-1.3f, 1.5f}) {
        room.AddBox({3.9f, y - 0.4f, 0.68f}, {right, y + 0.4f, 0.74f}, Wood);
        room.AddBox({4.6f, y - 0.06f, 0}, {4.75f, y + 0.06f, 0.68f}, Steel);
        for (const float side : {-1.0f, 1.0f}) {
            // Both benches of a booth are laid out from its table's middle, with side as the
            // direction. For y = 1.5 and side 1 the seat reaches from 2.1 to 2.6, which leaves 0.2
            // to the table's edge at 1.9. The rest is centred 0.3 further out, at 2.65, and
            // overlaps the seat by 0.02 so that no slit shows.
            const float seat = y + side * 0.85f;
            room.AddBox({3.9f, seat - 0.25f, 0}, {right, seat + 0.25f, 0.46f}, Leather);
            const float rest = seat + side * 0.3f;
            room.AddBox({3.9f, rest - 0.07f, 0}, {right, rest + 0.07f, 1.25f}, Leather);
        }
        AddHangingLamp(room, 4.7f, y, top, 1.75f, light, 1.7f);
        // The cast cuts towards zero: -1.3 * 3 gives -3 and 1.5 * 3 gives 4, so the bottles get
        // the numbers 4 and 11. Adding 7 keeps the number positive for the booth at negative y.
        AddBottle(room, 4.4f, y + 0.1f, 0.74f, static_cast<int>(y * 3) + 7);
    }
    AddNewsScreen(room, {-5.35f, back + 0.16f, 1.6f}, 2.1f);
    // An open fire, for those who come from outside. The room puts the flames into it.
    room.AddShape(Turned({{0, 0.26f},
                          {0.04f, 0.26f},
                          {0.07f, 0.05f},
                          {0.46f, 0.05f},
                          {0.5f, 0.2f},
                          {0.64f, 0.3f},
                          {0.66f, 0.3f},
                          {0.66f, 0.26f},
                          {0.56f, 0.2f}},
                         18, {-4.5f, -3.6f, 0}),
                  Brass);
    // The embers. This square's corners are 0.17 from the bowl's axis, inside the radius of 0.2
    // where the bowl's profile ends at the same height, 0.56. Both places are written out, so the
    // bowl and its light have to be moved together.
    room.AddLamp({-4.62f, -3.72f, 0.56f}, {-4.38f, -3.48f, 0.6f}, Amber, 2.2f);
    // Round tables at the window.
    for (const auto& [x, y] : {std::pair{-4.1f, -0.6f}, {-4.0f, 1.6f}}) {
        room.AddShape(Turned({{0, 0.25f}, {0.04f, 0.25f}, {0.06f, 0.04f}, {0.7f, 0.04f}}, 14, {x, y, 0}),
                      Steel);
        room.AddShape(Turned({{0.7f, 0.45f}, {0.74f, 0.45f}}, 20, {x, y, 0}), Wood);
        AddStool(room, x + 0.75f, y + 0.2f);
        AddStool(room, x - 0.1f, y + 0.8f);
        AddBottle(room, x + 0.1f, y, 0.74f, static_cast<int>(y) + 3);
    }
    // Beams and pipes under the ceiling.
    for (const float y : {-3.0f, -0.5f, 2.0f})
        room.AddBox({left, y - 0.12f, top - 0.25f}, {right, y + 0.12f, top}, Steel);
    // A lathe runs along z, and the turn lays it along y. Because back and front are equally far
    // from 0, it does not matter which end goes where. The pipes reach up to 2.88 and so pass
    // under the beams, which end at 2.95.
    for (const float x : {-4.9f, 5.0f})
        room.AddShape(Lathe({{back, 0.08f}, {front, 0.08f}}, 10, 1).Turned('x', 90).Moved(x, 0, top - 0.4f),
                      Brass);
    room.AddLamp({-0.6f, 3.2f, top - 0.03f}, {0.6f, 3.4f, top - 0.01f}, light, 2.2f);
    return room.WriteModel("Bar");
}

// ---- Second Hand: shelves full of what others no longer need.

std::string Shop() {
    RoomMaker room;
    constexpr float left = -5, right = 5, back = -4, front = 4, top = 3.4f;
    room.SetHall({left, back, 0}, {right, front, top}, {"room_floor.tga", {0.5f, 0.52f, 0.55f}, 2}, Plates,
                 DarkPlates);
    AddDoor(room, -3.6f, front, -1);

    // The counter with its terminal, which can be clicked.
    AddPanelledBox(room, {-1.8f, -2.2f, 0}, {1.8f, -1.5f, 1});
    room.AddBox({-1.9f, -2.3f, 1}, {1.9f, -1.4f, 1.06f}, Steel);
    AddTerminal(room, 0.9f, -1.85f, 1.06f);

    // Shelves with crates.
    const RoomSurface boxes[] = {{"stripes.txb", {1, 1, 1}, 2},        {"teal.txb", {1.2f, 1.2f, 1.2f}, 2},
                                 {"sand.txb", {1, 1, 1}, 2},           {"paint.txb", {1, 1, 1}, 2},
                                 {"umber.txb", {1.5f, 1.5f, 1.5f}, 2}, {"steel.txb", {1.2f, 1.2f, 1.2f}, 2}};
    // Counts the places for crates on all six shelves and is not set back between them. Lengths
    // repeat after 7, heights after 5 and surfaces after 6, so the same crate in the same surface
    // comes again only after 210 places.
    int number = 0;
    for (const float side : {-1.0f, 1.0f})
        for (int shelf = 0; shelf < 3; ++shelf) {
            // z is the top of the board, where the crates stand, and x the middle of the shelf,
            // 0.45 from the side wall.
            const float z = 0.25f + 0.85f * static_cast<float>(shelf), x = side * (right - 0.45f);
            room.AddBox({x - 0.42f, -3.4f, z - 0.05f}, {x + 0.42f, 2.4f, z}, Steel);
            for (float y = -3.2f; y < 2;) {
                // Lengths go from 0.45 to 1.11 and heights from 0.35 to 0.67. The next board's
                // underside is 0.8 above this one's top, so the tallest crate still fits; keep
                // that in mind when changing the factors.
                const float length = 0.45f + 0.11f * static_cast<float>(number * 5 % 7),
                            height = 0.35f + 0.08f * static_cast<float>(number * 3 % 5);
                // Each sixth place stays empty, but y and number still move on, so the gap is as
                // long as its crate would have been. Place 5 has a length of 0.89 and leaves 1.01
                // free with the space after it.
                if (number % 6 != 5)
                    AddCrate(room, {x - 0.34f, y, z}, {0.68f, length, height}, boxes[number % 6]);
                y += length + 0.12f;
                ++number;
            }
        }
    // The offsets bring the posts to the inner edge of the shelves, which is 4.13 from the middle
    // of the room: -4.95 + 0.8 gives -4.15, and 4.1 + 0.03 gives 4.13.
    for (const float x : {-right + 0.05f, right - 0.9f})
        for (const float y : {-3.4f, -0.5f, 2.4f})
            room.AddShape(Box(0.06f, 0.06f, 2.6f, 1).Moved(x < 0 ? x + 0.8f : x + 0.03f, y, 1.3f), Steel);

    // Missiles on a rack at the back wall.
    for (int i = 0; i < 4; ++i) {
        // Missiles at 0.7, 1.2, 1.7 and 2.2. They are made along z about the origin, so they have
        // to be turned to lie along the wall before they are moved there.
        const float z = 0.7f + 0.5f * static_cast<float>(i);
        room.AddShape(
            Lathe({{-1.3f, 0.05f}, {-1.3f, 0.13f}, {0.9f, 0.13f}, {1.2f, 0.08f}, {1.4f, 0.01f}}, 12, 1)
                .Turned('y', 90)
                .Moved(-2.2f, back + 0.3f, z),
            i % 2 ? RoomSurface{"paint.txb", {1, 1, 1}, 2} : Plates);
        // The brackets' tops are at z - 0.135, just under the missile's radius of 0.13, so it
        // seems to rest on them.
        for (const float x : {-3.0f, -1.4f})
            room.AddShape(Box(0.08f, 0.4f, 0.05f, 1).Moved(x, back + 0.25f, z - 0.16f), Steel);
    }
    room.AddPicture({-0.75f, back + 0.03f, 1.9f}, {3.2f, 0, 0}, {0, 0, 0.4f},
                    {"sign_shop.tga", {0.45f, 1, 0.95f}, 1, 1.6f});
    room.AddBox({0.5f, back, 0}, {3.3f, back + 0.6f, 1.5f}, DarkPlates);
    for (const auto& [x, y] :
         {std::pair{-2.2f, -2.6f}, {2.2f, -2.6f}, {0.0f, 0.8f}, {-3.0f, 1.8f}, {3.0f, 1.8f}}) {
        // The housing hangs from the ceiling, and the light starts 0.01 below its underside, so
        // the two faces do not share a plane.
        room.AddBox({x - 0.7f, y - 0.14f, top - 0.12f}, {x + 0.7f, y + 0.14f, top}, Steel);
        room.AddLamp({x - 0.6f, y - 0.08f, top - 0.15f}, {x + 0.6f, y + 0.08f, top - 0.13f},
                     {1, 0.85f, 0.65f}, 3.2f);
    }
    return room.WriteModel("Shop");
}

// ---- The hangar. The ships that stand in it are objects of the room.

std::string Hangar() {
    RoomMaker room;
    constexpr float left = -20, right = 20, back = -18, front = 18, top = 12;
    room.SetHall({left, back, 0}, {right, front, top}, {"room_floor.tga", {0.55f, 0.53f, 0.5f}, 4},
                 {"hull.txb", {0.6f, 0.58f, 0.56f}, 6}, {"hull.txb", {0.22f, 0.23f, 0.25f}, 6});
    // The gate to the stars.
    room.AddPicture({-13, back + 0.1f, 0.6f}, {26, 0, 0}, {0, 0, 9}, {"window_view.tga", {1, 1, 1}, 1, 0.8f});
    // The four striped boxes leave open just what the picture fills, x from -13 to 13 and z from
    // 0.6 to 9.6. They stand out 1.2 from the wall and the picture only 0.1, so the view looks
    // deep. A wider gate needs all five changed, and the lamps beside it.
    room.AddBox({-14, back, 0}, {-13, back + 1.2f, 11}, Stripes);
    room.AddBox({13, back, 0}, {14, back + 1.2f, 11}, Stripes);
    room.AddBox({-14, back, 9.6f}, {14, back + 1.2f, 11}, Stripes);
    room.AddBox({-13, back, 0}, {13, back + 1.2f, 0.6f}, Stripes);
    for (const float x : {-12.5f, 12.5f})
        room.AddLamp({x - 0.1f, back + 1.2f, 0.7f}, {x + 0.1f, back + 1.3f, 9.5f}, Teal, 14);
    // Marks on the floor, where a ship stands.
    for (int i = 0; i < 16; ++i) {
        // Sixteen dashes on a circle of radius 9.5 round (0, -4). The sine and cosine take
        // radians, Turned takes degrees. The extra 90 lays the long side along the circle: dash 0
        // is at (9.5, -4) and points along y. They float 0.01 above the floor so as not to flicker
        // with it.
        const double from = i * 22.5 * 3.14159 / 180;
        room.AddShape(Box(1.9f, 0.35f, 0.02f, 1)
                          .Turned('z', i * 22.5 + 90)
                          .Moved(static_cast<float>(9.5 * std::cos(from)),
                                 static_cast<float>(9.5 * std::sin(from)) - 4, 0.02f),
                      {"white.tga", {0.75f, 0.5f, 0.08f}, 1});
    }
    for (const float x : {-19.3f, 19.3f})
        for (const float y : {-14.0f, -7.0f, 0.0f, 7.0f, 14.0f}) {
            room.AddBox({x - 0.7f, y - 0.5f, 0}, {x + 0.7f, y + 0.5f, top}, Steel);
            // Puts the strip 0.02 in front of the pillar's face that looks into the hall. The two
            // conditions also keep the first corner the lower one: on the left x runs from -18.58
            // to -18.52, on the right from 18.52 to 18.58.
            room.AddLamp({x + (x < 0 ? 0.72f : -0.78f), y - 0.1f, 2},
                         {x + (x < 0 ? 0.78f : -0.72f), y + 0.1f, 6}, Warm, 9);
        }
    for (const float y : {-11.0f, -4.0f, 3.0f, 10.0f}) {
        room.AddBox({left, y - 0.4f, top - 1.3f}, {right, y + 0.4f, top - 0.3f}, Steel);
        for (const float x : {-8.0f, 8.0f})
            room.AddLamp({x - 2, y - 0.2f, top - 1.4f}, {x + 2, y + 0.2f, top - 1.32f}, {1, 0.82f, 0.6f}, 34);
    }
    // The terminal of those who deal in ships.
    AddPanelledBox(room, {5.6f, 11.4f, 0}, {7, 11.9f, 1.1f});
    AddTerminal(room, 6.3f, 11.7f, 1.1f);
    // What lies about.
    AddCrate(room, {-16, 6, 0}, {2.4f, 2.4f, 2.2f}, {"teal.txb", {1, 1, 1}, 3});
    // Stands on the crate before it: 2.2 is that crate's height, and this one's outline lies
    // within the other's.
    AddCrate(room, {-15.6f, 6.4f, 2.2f}, {1.8f, 1.6f, 1.4f}, {"sand.txb", {1, 1, 1}, 3});
    AddCrate(room, {-17, 9.2f, 0}, {3, 2, 1.6f}, {"paint.txb", {1, 1, 1}, 3});
    AddCrate(room, {14, -9, 0}, {3, 4, 2.6f}, {"steel.txb", {1, 1, 1}, 3});
    AddCrate(room, {14.4f, -3.6f, 0}, {2, 2, 2}, {"stripes.txb", {1, 1, 1}, 3});
    // A row of three drums and one of two, by remainder and quotient of 3. They are 0.9 thick and
    // 1.05 apart, so they do not touch.
    for (int i = 0; i < 5; ++i)
        room.AddShape(
            Turned({{0, 0.42f}, {0.05f, 0.45f}, {1.15f, 0.45f}, {1.2f, 0.42f}}, 16,
                   {13.0f + 1.05f * static_cast<float>(i % 3), 8.0f + 1.05f * static_cast<float>(i / 3), 0}),
            i % 2 ? RoomSurface{"paint.txb", {1, 1, 1}, 2} : RoomSurface{"teal.txb", {1, 1, 1}, 2});
    return room.WriteModel("Hangar");
}

// ---- Their own textures

Picture Planks() {
    Picture picture(256);
    Heights grain = Clouds(256, 4, 21);
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x) {
            // Eight planks, each 32 rows high.
            const int plank = y / 32;
            // Dividing x and multiplying y stretches the noise into fibres along the plank, and
            // the shift of 37 gives each plank a grain of its own. As y * 5 goes up to 1275, At
            // has to accept places far beyond the 256 of the noise. The shade takes four steps
            // from 0.52 to 0.62 and then repeats.
            const float fibre = grain.At(x / 6 + plank * 37, y * 5),
                        shade = 0.52f + 0.1f * static_cast<float>(plank * 5 % 4) / 3;
            // The first row of a plank gets half the light and makes the seam.
            const float light = (y % 32 < 1 ? 0.5f : 1) * (shade + 0.3f * (fibre - 0.5f));
            picture.At(x, y) = {light, light * 0.86f, light * 0.72f, 1};
        }
    return picture;
}

Picture FloorTiles() {
    Picture picture(256);
    Heights dirt = Clouds(256, 3, 5), fine = Clouds(256, 32, 6);
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x) {
            const bool gap = x % 128 < 2 || y % 128 < 2;
            // Studs of 4 by 2 pixels in every other cell of 8 by 8, like a chessboard. They start
            // at 2 across and 3 down in their cell, so they stay clear of the gaps, which take
            // pixels 0 and 1. The texture holds 32 cells each way, an even number, so the pattern
            // goes on across its edge.
            const bool stud = (x / 8 + y / 8) % 2 == 0 && x % 8 > 1 && x % 8 < 6 && y % 8 > 2 && y % 8 < 5;
            const float light = (gap    ? 0.25f
                                 : stud ? 0.62f
                                        : 0.52f) *
                                (0.75f + 0.35f * dirt.At(x, y) + 0.15f * fine.At(x, y));
            picture.At(x, y) = {light, light, light * 1.02f, 1};
        }
    return picture;
}

// Stars, and over Terna its edge with its air.
std::string WindowView(bool overTerna) {
    constexpr int width = 512, height = 256;
    Canvas canvas(width, height);
    Heights clouds = Clouds(512, 6, 31);
    // The fixed seed gives the same stars in each run, and the same ones in both views. Remainders
    // are used below instead of the library's distributions, whose results may differ between
    // implementations.
    std::mt19937 random(12);
    canvas.Fill(BoxRegion(-1, -1, width + 1, height + 1), Colour{0.004f, 0.006f, 0.014f, 1});
    for (int i = 0; i < 700; ++i) {
        const int x = static_cast<int>(random() % width), y = static_cast<int>(random() % height);
        // The fifth power makes most stars faint and few bright: 0.5 becomes 0.08, 0.9 becomes
        // 0.61. No star is darker than 0.05.
        const float light = std::pow(static_cast<float>(random() % 1000) / 1000, 5.0f) * 0.95f + 0.05f;
        canvas.Blend(x, y, {light, light, light * 0.95f, 1});
    }
    for (int y = 0; y < height && overTerna; ++y)
        for (int x = 0; x < width; ++x) {
            // The planet is a circle of radius 420 round a point 304 rows below the picture, so
            // only its upper edge is seen, highest at x = 330 and y = 140. The distance is
            // negative on the planet and positive in the sky.
            const float dx = static_cast<float>(x) - 330, dy = static_cast<float>(y) - 560;
            const float distance = std::sqrt(dx * dx + dy * dy) - 420;
            if (distance < 0) {
                const float cloud = Ramp(0.5f, 0.75f, clouds.At(x * 2, y * 3)),
                            lit = Ramp(-260, 30, -dx - dy * 0.2f - 100);
                const Colour land = Mix({0.03f, 0.12f, 0.26f, 1}, {0.75f, 0.8f, 0.85f, 1}, cloud);
                canvas.Blend(x, y, land * (0.12f + 0.88f * lit));
            }
            // The glow is strongest on the edge and fades to 37% within 7 pixels outwards, but
            // only within 26 inwards. It is drawn after the land, so that it lies over it as haze.
            const float air = std::exp(-std::abs(distance) / (distance > 0 ? 7.0f : 26.0f));
            canvas.Blend(x, y, {0.35f, 0.65f, 1, 0.8f * air});
        }
    return canvas.TgaFile();
}

// Glass that is lit from behind and from the left, with a label, and foil round the cork.
std::string Bottles() {
    constexpr int width = 512, height = 128;
    // One row for each strip of the texture, in the order of the strips. The array takes its size
    // from BottleKinds, so a further kind needs a row here as well.
    constexpr struct {
        Colour glass, label, foil;
        float level; // of what is left in it
    } kinds[BottleKinds] = {{{0.09f, 0.34f, 0.13f}, {0.8f, 0.74f, 0.58f}, {0.62f, 0.1f, 0.1f}, 0.56f},
                            {{0.52f, 0.22f, 0.05f}, {0.14f, 0.12f, 0.11f}, {0.66f, 0.52f, 0.22f}, 0.36f},
                            {{0.12f, 0.3f, 0.52f}, {0.82f, 0.84f, 0.86f}, {0.6f, 0.63f, 0.66f}, 0.5f},
                            {{0.5f, 0.5f, 0.42f}, {0.64f, 0.24f, 0.12f}, {0.12f, 0.12f, 0.13f}, 0.44f},
                            {{0.42f, 0.05f, 0.1f}, {0.86f, 0.8f, 0.66f}, {0.5f, 0.4f, 0.16f}, 0.6f}};
    Canvas canvas(width, height);
    // A bell curve: 1 at the middle, and 0.37 when at is as far from it as wide.
    const auto bump = [](float at, float middle, float wide) {
        return std::exp(-std::pow((at - middle) / wide, 2.0f));
    };
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            // The whole part picks the kind, the fraction is the way round the bottle. The half
            // pixel keeps place below BottleKinds in the last column, so the index stays within
            // the array.
            const float place = (static_cast<float>(x) + 0.5f) / width * BottleKinds;
            const auto& [glass, label, foil, level] = kinds[static_cast<int>(place)];
            // Here up is 0 at the bottom of the bottle and 1 at the top, against the rows. The
            // angle goes from -pi to pi with the front at 0 in the middle of the strip, so both
            // ends of a strip meet at the back.
            const float up = 1 - (static_cast<float>(y) + 0.5f) / height,
                        angle = (place - std::floor(place) - 0.5f) * 6.2831853f, side = std::abs(angle),
                        round = 0.3f + 0.7f * std::max(std::cos(angle), 0.0f),
                        shine = bump(angle, 0.62f, 0.13f) + 0.4f * bump(angle, -0.85f, 0.07f);
            // Light bends towards the edges.
            Colour colour = glass * (0.55f + 0.75f * bump(side, 0.95f, 0.3f) + 0.2f * round);
            if (up > level)
                colour = Mix(colour, {0.4f, 0.42f, 0.38f}, 0.18f);
            // A bright line about one pixel high, where the surface of the drink is.
            colour = Mix(colour, glass * 1.9f, 0.7f * bump(up, level, 0.008f));
            if (up > 0.84f)
                colour = foil * (0.5f + 0.7f * round);
            float gloss = 0.65f;
            // The label comes after the glass and the drink and covers them. The second kind is
            // filled to 0.36, behind its label, so its surface shows only at the back, beyond an
            // angle of 1.9.
            if (up > 0.14f && up < 0.43f && side < 1.9f) {
                const bool isStripe = std::abs(up - 0.39f) < 0.012f || std::abs(up - 0.18f) < 0.012f;
                // Imitates print: two rows on and two off, broken into words by the remainder of
                // 5.
                const bool isLine = side < 0.5f && std::abs(up - 0.245f) < 0.025f &&
                                    static_cast<int>(up * height) % 4 < 2 && (x * 7 / 3) % 5 > 0;
                const bool isSeal = std::hypot(angle / 0.36f, (up - 0.325f) / 0.042f) < 1;
                colour = (isStripe || isSeal ? foil
                          : isLine           ? Mix(label, glass, 0.7f)
                                             : label) *
                         (0.35f + 0.65f * round);
                gloss = 0.12f;
            }
            // The highlights go on last, over glass, foil and paper alike; paper has the low
            // gloss. The limit of 1 keeps Mix from going past the highlight's colour.
            canvas.At(x, y) = Mix(colour, {1, 0.96f, 0.88f}, std::min(gloss * shine, 1.0f));
            // Makes the pixel opaque, whatever the mixing has done to its alpha.
            canvas.At(x, y).a = 1;
        }
    return canvas.TgaFile();
}

// Writes the text twice: first on a spare canvas to learn its length, then centred on the sign.
// Both calls need the same font, size and spacing, or the text is off centre. It has to be shorter
// than 512 pixels, otherwise it would start left of the sign.
std::string Sign(const std::string& font, const std::string& text, int pixels, float spacing) {
    Canvas measure(1024, 64);
    const Lettering letters(font, pixels);
    const float length = letters.Write(measure, 0, 44, text, {1, 1, 1, 1}, spacing);
    // Eight to one, like the pictures that show it, 2.8 by 0.35 in the bar and 3.2 by 0.4 in the
    // shop. Another proportion would stretch the letters.
    Canvas sign(512, 64);
    sign.Fill(BoxRegion(-1, -1, 513, 65), Colour{0.01f, 0.01f, 0.012f, 1});
    sign.Fill(Edge(BoxRegion(3, 3, 509, 61, 8), 2.5f), Colour{0.5f, 0.5f, 0.5f, 1});
    letters.Write(sign, (512 - length) / 2, 32 + static_cast<float>(pixels) * 0.35f, text, {1, 1, 1, 1},
                  spacing);
    return sign.TgaFile();
}

} // namespace

void MakeRooms(const Path& content, const Path& game) {
    const Path textures = game / "Models" / "Textures", models = game / "Models" / "Harbour";
    const std::string font = FindFontFile(content, "Fonts/MainMenu.fnt");
    Picture white(4);
    // In spite of the file's name, this is an even grey of 0.5.
    white.values.assign(white.values.size(), Colour{0.5f, 0.5f, 0.5f, 1});
    WriteBytes(textures / "white.tga", TgaFile(white));
    WriteBytes(textures / "wood.tga", TgaFile(Planks()));
    WriteBytes(textures / "room_floor.tga", TgaFile(FloorTiles()));
    WriteBytes(textures / "bottles.txb", TxbFile(Bottles()));
    WriteBytes(textures / "window_view.tga", WindowView(true));
    WriteBytes(textures / "window_stars.tga", WindowView(false));
    WriteBytes(textures / "sign_shop.tga", Sign(font, "SECOND HAND", 38, 10));
    WriteBytes(textures / "shop_screen.tga",
               LitScreen(font, {0.4f, 0.8f, 0.85f}, "BUY  SELL",
                         {"ROCKETS . . . . . ASK", "GUNS, LOVED ONCE", "NO QUESTIONS, NO RETURNS"}));
    // The first of each pair becomes part of the file name, which must match the sign that Bar is
    // given below. The std::string is needed because two character pointers cannot be added.
    for (const auto& [station, name] :
         {std::pair{"Harbour", "THE LAST AIRLOCK"}, {"Saloon", "THE BEST"}, {"Bottle", "THE BOTTLE"}})
        WriteBytes(textures / (std::string("sign_") + station + ".tga"), Sign(font, name, 34, 6));
    WriteBytes(models / "bar.n5t", Bar("sign_Harbour.tga", "window_view.tga", Plates, Warm));
    // The same room with another sign, view, walls and light. It has the same file name as the
    // first bar, so the folder alone keeps them apart.
    WriteBytes(game / "Models" / "Saloon" / "bar.n5t",
               Bar("sign_Saloon.tga", "window_stars.tga", {"hull.txb", {0.42f, 0.5f, 0.66f}, 3},
                   {0.85f, 0.62f, 0.75f}));
    WriteBytes(models / "shop.n5t", Shop());
    WriteBytes(models / "hangar.n5t", Hangar());
}
