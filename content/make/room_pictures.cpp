/*
 * Paints the signs for the list of rooms, the film of the turning radar, the shadow under people
 * and the mouse's arrows, and writes them as TGA files. Shapes are regions, functions of x and y
 * that Canvas fills or surrounds with a glow. Backdrop and Draw give most signs their common look,
 * and later shapes cover earlier ones, so the order of the calls is part of the picture.
 * MakeRoomPictures calls the painters and chooses folders and names.
 */
#include "content/make/painter.h"
#include "content/make/steps.h"

#include <cmath>

// What the list of rooms shows of each: a sign in the colours of its lamps.

namespace {

constexpr int width = 256, height = 160;

// Dark at the edges, with light from above.
Canvas Backdrop(const Colour& light) {
    Canvas picture(width, height);
    // The box reaches one pixel past the canvas on each side, so that its own edge stays out of
    // the picture.
    picture.Fill(BoxRegion(-1, -1, width + 1, height + 1),
                 Gradient(0, light * 0.22f, height, Colour{0.012f, 0.018f, 0.028f, 1}));
    picture.Glow(LineRegion(60, 12, 196, 12, 4), {light.r, light.g, light.b, 0.55f}, 26);
    picture.Fill(LineRegion(60, 12, 196, 12, 4), Mix(light, {1, 1, 1, 1}, 0.6f));
    // The floor line: what stands in a room ends at about y = 132.
    picture.Fill(BoxRegion(-1, 132, width + 1, 134), light * 0.5f);
    return picture;
}

void Draw(Canvas& picture, const Region& region, const Colour& colour) {
    // The glow goes first, so that the shape covers its inner part and only the halo shows.
    picture.Glow(region, {colour.r, colour.g, colour.b, 0.3f}, 5);
    picture.Fill(region, Gradient(20, colour, 140, colour * 0.55f));
}

Canvas Bar() {
    Canvas picture = Backdrop({1, 0.55f, 0.2f});
    const Colour amber{1, 0.68f, 0.3f, 1}, glass{0.75f, 0.88f, 0.95f, 1};
    Draw(picture,
         PolygonRegion(
             {{96, 50}, {160, 50}, {131, 92}, {131, 122}, {148, 130}, {108, 130}, {125, 122}, {125, 92}}),
         glass);
    picture.Fill(PolygonRegion({{105, 58}, {151, 58}, {128, 89}}), amber);
    Draw(picture, BoxRegion(50, 84, 72, 132, 3), {0.25f, 0.55f, 0.3f, 1});
    // The neck reaches two pixels into the body below it, which leaves no gap between them.
    Draw(picture, BoxRegion(57, 58, 65, 86), {0.25f, 0.55f, 0.3f, 1});
    Draw(picture, BoxRegion(186, 92, 208, 132, 3), {0.65f, 0.25f, 0.15f, 1});
    Draw(picture, BoxRegion(193, 68, 201, 94), {0.65f, 0.25f, 0.15f, 1});
    return picture;
}

Canvas Shop() {
    Canvas picture = Backdrop({0.3f, 0.85f, 0.85f});
    const struct {
        float x, y, size;
        Colour colour;
    } crates[] = {{58, 82, 50, {0.85f, 0.6f, 0.15f, 1}},
                  {112, 70, 62, {0.2f, 0.6f, 0.58f, 1}},
                  {126, 34, 36, {0.75f, 0.3f, 0.15f, 1}}};
    for (const auto& [x, y, size, colour] : crates) {
        const Region box = BoxRegion(x, y, x + size, y + size, 4);
        Draw(picture, box, colour);
        picture.Fill(Edge(box, 4), colour * 0.5f);
        picture.Fill(LineRegion(x + 4, y + 4, x + size - 4, y + size - 4, 4), colour * 0.6f);
    }
    Draw(picture, PolygonRegion({{190, 132}, {190, 66}, {199, 44}, {208, 66}, {208, 132}}),
         {0.8f, 0.85f, 0.9f, 1});
    return picture;
}

Canvas Hangar() {
    Canvas picture = Backdrop({0.55f, 0.75f, 1});
    const Colour hull{0.72f, 0.78f, 0.85f, 1};
    Draw(picture,
         PolygonRegion({{128, 38},
                        {138, 84},
                        {206, 112},
                        {206, 120},
                        {140, 116},
                        {134, 130},
                        {122, 130},
                        {116, 116},
                        {50, 120},
                        {50, 112},
                        {118, 84}}),
         hull);
    picture.Fill(PolygonRegion({{128, 58}, {133, 82}, {123, 82}}), Colour{0.1f, 0.3f, 0.42f, 1});
    for (const float x : {26.0f, 230.0f})
        picture.Fill(LineRegion(x, 40, x, 132, 5), Colour{0.95f, 0.7f, 0.2f, 1});
    return picture;
}

Canvas Exit() {
    Canvas picture(width, height);
    picture.Fill(BoxRegion(-1, -1, width + 1, height + 1), Colour{0.006f, 0.01f, 0.02f, 1});
    // Stars that look strewn but are the same each time. 97 shares no factor with the width of
    // 256, so 150 steps give 150 different columns: star 3 is at 35, 23 with an alpha of 0.65.
    for (int i = 0; i < 150; ++i)
        picture.Blend(i * 97 % width, i * 61 % height,
                      {0.8f, 0.85f, 1, 0.2f + 0.15f * static_cast<float>(i % 5)});
    // The middle lies below the picture, which ends at 160: just the cap from y = 98 down is seen.
    Draw(picture, CircleRegion(196, 190, 92), {0.2f, 0.45f, 0.75f, 1});
    const Region arrow =
        PolygonRegion({{100, 112}, {100, 74}, {78, 74}, {116, 32}, {154, 74}, {132, 74}, {132, 112}});
    Draw(picture, arrow, {0.45f, 1, 0.95f, 1});
    return picture;
}

// What a cruiser sees round it: a hand goes round, and lights up what it has passed.
Canvas Radar() {
    constexpr int side = 4, size = 128;
    constexpr float middle = size / 2.0f, full = 6.2832f;
    // Sixteen frames in four rows of four, 512 pixels along each side.
    Canvas film(side * size, side * size);
    for (int frame = 0; frame < side * side; ++frame) {
        Canvas picture(size, size);
        // A step of 22.5 degrees. Frame 16 would be frame 0 again, so the film runs round without
        // a jump.
        const float hand = full * static_cast<float>(frame) / (side * side);
        picture.Fill(BoxRegion(-1, -1, size + 1, size + 1), Colour{0.006f, 0.03f, 0.035f, 1});
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x) {
                const float right = static_cast<float>(x) - middle, down = static_cast<float>(y) - middle;
                // The part of a turn since the hand passed here: 0 at the hand, nearly 1 just
                // ahead of it. Two whole turns are added because fmod keeps the sign, and the
                // difference can be negative.
                const float behind = std::fmod(hand - std::atan2(down, right) + 2 * full, full) / full;
                if (std::hypot(right, down) < 58)
                    picture.Blend(x, y, {0.15f, 0.9f, 0.75f, 0.6f * std::pow(1 - behind, 6.0f)});
            }
        for (const float radius : {19.0f, 38.0f, 58.0f})
            picture.Fill(Edge(CircleRegion(middle, middle, radius), 1), Colour{0.12f, 0.5f, 0.45f, 1});
        for (const auto& [angle, distance] : {std::pair{0.7f, 42.0f}, {2.4f, 26.0f}, {4.4f, 50.0f}}) {
            // One turn is enough here, as these angles lie between 0 and a full turn. A spot has
            // an alpha of 1 as the hand passes, and sinks towards 0.25 before it comes back.
            const float behind = std::fmod(hand - angle + full, full) / full;
            picture.Fill(
                CircleRegion(middle + distance * std::cos(angle), middle + distance * std::sin(angle), 3),
                Colour{0.6f, 1, 0.8f, 1 - 0.75f * behind});
        }
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x)
                film.At(frame % side * size + x, frame / side * size + y) = picture.At(x, y);
    }
    return film;
}

Canvas Bridge() {
    Canvas picture = Backdrop({0.5f, 0.75f, 1});
    Draw(picture, BoxRegion(40, 34, 216, 84, 4), {0.06f, 0.16f, 0.34f, 1});
    picture.Fill(PolygonRegion({{44, 82}, {90, 62}, {166, 62}, {212, 82}}), Colour{0.2f, 0.5f, 0.85f, 1});
    // x is the left foot: the two desks stand from 62 to 106 and from 152 to 196.
    for (const float x : {62.0f, 152.0f})
        Draw(picture, PolygonRegion({{x, 130}, {x + 6, 100}, {x + 38, 100}, {x + 44, 130}}),
             {0.35f, 0.42f, 0.5f, 1});
    // This and the next shape come last, because they stand in front of the screen.
    Draw(picture, CircleRegion(128, 78, 9), {0.75f, 0.8f, 0.86f, 1});
    Draw(picture, PolygonRegion({{112, 130}, {116, 92}, {140, 92}, {144, 130}}), {0.16f, 0.24f, 0.45f, 1});
    return picture;
}

// The mouse's arrow, and what a click would do.
Canvas Cursor(const Region& sign) {
    Canvas pointer(32, 32);
    const Region arrow = PolygonRegion({{1, 1}, {1, 23}, {7, 17.5f}, {15.5f, 16.5f}});
    // The smaller of two distances joins the shapes. With one glow round both, the shade of the
    // sign does not fall on the arrow.
    const Region whole = [&](float x, float y) { return std::min(arrow(x, y), sign(x, y)); };
    pointer.Glow(whole, {0, 0, 0, 0.5f}, 1.6f);
    pointer.Fill(arrow, Gradient(0, {0.84f, 1, 1, 1}, 26, {0.21f, 0.84f, 0.9f, 1}));
    pointer.Fill(sign, Colour{1, 0.72f, 0.3f, 1});
    return pointer;
}

} // namespace

void MakeRoomPictures(const Path& game) {
    const Path folder = game / "Resources" / "Rooms";
    // Far outside everywhere, so filling it paints nothing: the plain arrow has no sign.
    const Region nothing = [](float, float) { return 100.f; };
    // The tail starts at y = 13, one pixel inside the box, so that the two join.
    const Region bubble = [](float x, float y) {
        return std::min(BoxRegion(16, 4, 31, 14, 3)(x, y),
                        PolygonRegion({{19, 13}, {25, 13}, {18, 18}})(x, y));
    };
    // What people stand on.
    Canvas shadow(64, 64);
    // The middle of 64 pixels numbered from 0 is 31.5, so the shadow is the same on all sides and
    // away is 1 at the middle of each edge.
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x) {
            const float away =
                std::hypot(static_cast<float>(x) - 31.5f, static_cast<float>(y) - 31.5f) / 31.5f;
            shadow.At(x, y) = {0, 0, 0, 0.62f * Ramp(1, 0.1f, away)};
        }
    WriteBytes(folder / "shadow.tga", shadow.TgaFile());
    // The first entry sets the type of the list. Its sign is a Region, and the others are turned
    // into one.
    for (const auto& [name, sign] : {std::pair{"cursor.tga", nothing},
                                     {"cursor_char.tga", bubble},
                                     {"cursor_obj.tga", Edge(CircleRegion(23, 10, 7), 3)}})
        WriteBytes(game / "Resources" / name, Cursor(sign).TgaFile());
    WriteBytes(folder / "radar.tga", Radar().TgaFile());
    // All five pictures are painted before the first is written.
    for (const auto& [name, picture] : {std::pair{"bar.tga", Bar()},
                                        {"shop.tga", Shop()},
                                        {"hangar.tga", Hangar()},
                                        {"bridge.tga", Bridge()},
                                        {"exit.tga", Exit()}})
        WriteBytes(folder / name, picture.TgaFile());
}
