/*
 * Builds a round bar room as one model and paints two pictures of the sky beside it.
 * MakeBottleRoom hands a single RoomMaker through the helpers, which add shapes, lamps and
 * pictures to it, and writes the model once everything is in. Places are in metres with z up;
 * round things are laid out by angle around the middle of the room or of the counter. Star and Gas
 * share the size of the view and the place of the star, so that one can follow the other.
 */
#include "content/make/furniture.h"
#include "content/make/painter.h"
#include "content/make/steps.h"

#include <cmath>
#include <numbers>
#include <random>

// The Bottle from inside: a round counter, and green glass up to the cork. Its window shows the star for
// which everybody is here; the room draws it, as it bursts one day.

using namespace furniture;

namespace {

// The counter stands nearer to the window, which is on the side of negative y. Its top ends at
// -1.6 - 1.85 = -3.45, which leaves 0.3 to the bench.
constexpr float Wide = 5.6f, CounterY = -1.6f; // metres: of the glass; the middle of the counter
constexpr RoomSurface Glass{"white.tga", {0.06f, 0.2f, 0.12f}, 2}, Planks{"wood.tga", {0.5f, 0.42f, 0.3f}, 2};
constexpr Colour Green{0.25f, 1, 0.5f};

// Counted from the x axis towards y, around the middle of the room; for the counter, CounterY has
// to be added.
N5mVector OnCircle(float radius, float degrees, float z = 0) {
    const float angle = degrees * std::numbers::pi_v<float> / 180;
    return {radius * std::cos(angle), radius * std::sin(angle), z};
}

// From the floor to the neck, and back outside.
void AddGlass(RoomMaker& room) {
    std::vector<Turning> profile = {{-0.05f, Wide}, {0.7f, Wide},  {1.4f, Wide}, {2.1f, Wide},
                                    {2.8f, Wide},   {3.3f, 5.25f}, {3.7f, 4.5f}, {4, 3.5f},
                                    {4.2f, 2.4f},   {4.35f, 1.5f}, {4.6f, 1.3f}, {5.5f, 1.25f}};
    // Walks the profile backwards, 0.1 further out, which gives the glass a thickness. The start
    // is read once, so the 12 points become 24 and the new ones are not visited.
    for (std::size_t i = profile.size(); i-- > 0;)
        profile.push_back({profile[i].z, profile[i].radius + 0.1f});
    room.AddShape(Turned(profile, 40, {}), Glass, 60);
    // The cork. The glass is about 1.27 wide inside at this height, so a radius of 1.3 reaches
    // into its wall and leaves no gap.
    room.AddShape(Turned({{5.2f, 1.3f}, {5.4f, 1.3f}}, 24, {}), {"sand.txb", {1.2f, 0.9f, 0.6f}, 1});
    // The 14 ribs go with the 14 lamps below: those start at 25, about half a step of 25.7 degrees
    // after the 12 given here. Change them together.
    room.AddShape(RoundIt(Box(0.12f, 0.16f, 2.9f, 1).Moved(Wide - 0.05f, 0, 1.45f), 14, 12), Brass);
    for (const float z : {0.06f, 2.85f})
        room.AddShape(Ring(Wide - 0.05f, 0.12f, 0.14f, 40, 1).Moved(0, 0, z), Brass);
    for (int i = 0; i < 14; ++i) { // between the ribs
        const N5mVector foot = OnCircle(Wide - 0.3f, 25 + 360.0f / 14 * static_cast<float>(i), 0.1f);
        room.AddLamp(foot - N5mVector{0.12f, 0.12f, 0.04f}, foot + N5mVector{0.12f, 0.12f, 0.04f}, Green,
                     1.1f);
    }
}

// Round the shelves, with room for one who pours.
void AddCounter(RoomMaker& room) {
    // Takes edges and turns them into what Ring wants: 1.3, 1.7, 0 and 1.05 become a radius of
    // 1.5, a width of 0.4 and a height of 1.05, moved up by half of it.
    const auto ring = [](float inner, float outer, float low, float high) {
        return Ring((inner + outer) / 2, outer - inner, high - low, 40, 1.6f)
            .Moved(0, CounterY, (low + high) / 2);
    };
    room.AddShape(ring(1.3f, 1.7f, 0, 1.05f), Planks);
    room.AddShape(ring(1.2f, 1.85f, 1.05f, 1.11f), {"wood.tga", {0.4f, 0.22f, 0.12f}, 1.6f});
    room.AddShape(ring(1.76f, 1.8f, 0.24f, 0.28f), Brass);
    for (int i = 0; i < 12; ++i) { // below its edge
        // Just outside the counter's wall at 1.7 and under its top, which reaches to 1.85.
        const N5mVector place =
            OnCircle(1.74f, 30 * static_cast<float>(i), 1.02f) + N5mVector{0, CounterY, 0};
        room.AddLamp(place - N5mVector{0.03f, 0.03f, 0.01f}, place + N5mVector{0.03f, 0.03f, 0.01f}, Amber,
                     0.14f);
    }
    // The pillar that carries the shelves. Bottles stand at 0.46, between its 0.3 and the shelf's
    // edge at 0.56.
    room.AddShape(Turned({{0, 0.3f}, {2.5f, 0.3f}}, 16, {0, CounterY, 0}), Wood);
    for (int shelf = 0; shelf < 3; ++shelf) {
        const float z = 1.15f + 0.45f * static_cast<float>(shelf);
        room.AddShape(Turned({{z, 0.56f}, {z + 0.03f, 0.56f}}, 24, {0, CounterY, 0}), Brass);
        for (int i = 0; i < 11; ++i) {
            const float degrees = 360.0f / 11 * static_cast<float>(i);
            const N5mVector place = OnCircle(0.46f, degrees);
            // Leaves two gaps on each shelf, one place further on each time: 0 and 8, then 1 and
            // 9, then 2 and 10.
            if ((i * 5 + shelf * 3) % 8 != 0)
                AddBottle(room, place.x, CounterY + place.y, z + 0.03f, i * 3 + shelf * 4,
                          static_cast<double>(degrees));
        }
        for (const float side : {-1.0f, 1.0f})
            room.AddLamp({-0.2f, CounterY + side * 0.32f - 0.01f, z + 0.04f},
                         {0.2f, CounterY + side * 0.32f + 0.01f, z + 0.06f}, shelf == 1 ? Green : Amber,
                         0.4f);
    }
    // 0.4 outside the edge of the top. The hanging lamps below are at 1.5, over the middle of the
    // counter.
    for (const float degrees : {-6.0f, 30.0f, 150.0f, 186.0f, 232.0f, 308.0f}) {
        const N5mVector place = OnCircle(2.25f, degrees);
        AddStool(room, place.x, CounterY + place.y);
    }
    for (const float degrees : {20.0f, 92.0f, 164.0f, 236.0f, 308.0f}) {
        const N5mVector place = OnCircle(1.5f, degrees);
        AddHangingLamp(room, place.x, CounterY + place.y, 4.2f, 2.25f, Warm, 1.9f);
    }
}

// Built in layers along y: the wall ends 0.02 behind the picture, and the frame stands out 0.08 to
// 0.12 before it, so no two faces coincide.
void AddWindow(RoomMaker& room) {
    constexpr float y = -4.65f, side = 2.9f, low = 0.75f, high = 3.1f;
    room.AddBox({-side - 0.3f, y - 0.3f, 0}, {side + 0.3f, y - 0.02f, high + 0.3f}, DarkPlates);
    // Only the picture belongs to this part; frame, lamp and sign stay outside it.
    room.BeginPart("view");
    room.AddPicture({-side, y, low}, {2 * side, 0, 0}, {0, 0, high - low},
                    {"window_view.tga", {1, 1, 1}, 1, 0.9f});
    room.EndPart();
    // Four posts, which part the view into three panes.
    for (const float x : {-side - 0.1f, -side / 3, side / 3, side})
        room.AddBox({x, y - 0.02f, low}, {x + 0.1f, y + 0.08f, high}, DarkPlates);
    for (const float z : {low - 0.12f, high})
        room.AddBox({-side - 0.1f, y - 0.02f, z}, {side + 0.1f, y + 0.12f, z + 0.12f}, DarkPlates);
    room.AddLamp({-side, y + 0.14f, low - 0.04f}, {side, y + 0.16f, low}, {1, 0.4f, 0.12f}, 5); // the star's
    room.AddPicture({-1.3f, y + 0.05f, high + 0.16f}, {2.6f, 0, 0}, {0, 0, 0.33f},
                    {"sign_Bottle.tga", {0.4f, 1, 0.55f}, 1, 1.8f});
    room.AddBox({-2.3f, y + 0.45f, 0}, {2.3f, y + 0.9f, 0.46f}, Leather); // for those who watch
}

// ---- What the window shows

constexpr int ViewWidth = 1024, ViewHeight = 512;

// Torn by its own light, with half of the sky in it.
std::string Star() {
    Canvas canvas(ViewWidth, ViewHeight);
    Heights veils = Clouds(512, 5, 71), boil = Clouds(512, 14, 72);
    std::mt19937 random(9);
    canvas.Fill(BoxRegion(-1, -1, ViewWidth + 1, ViewHeight + 1), Colour{0.02f, 0.006f, 0.008f, 1});
    for (int i = 0; i < 500; ++i) {
        // The fourth power leaves most stars faint: 0.5 becomes 0.06. It is used as alpha.
        const float light = std::pow(static_cast<float>(random() % 1000) / 1000, 4.0f);
        canvas.Blend(static_cast<int>(random() % ViewWidth), static_cast<int>(random() % ViewHeight),
                     {1, 0.9f, 0.8f, light});
    }
    // The window is 5.8 by 2.35, or 2.47 to 1, but the picture 2 to 1, so it is stretched by 1.23.
    // The star is painted narrower by that much and looks round on the wall.
    constexpr float x0 = 690, y0 = 270, radius = 150, widened = 1.23f; // by the window
    for (int y = 0; y < ViewHeight; ++y)
        for (int x = 0; x < ViewWidth; ++x) {
            const float dx = (static_cast<float>(x) - x0) * widened, dy = static_cast<float>(y) - y0,
                        away = std::hypot(dx, dy) / radius;
            // A full turn becomes 512 steps, the width of the clouds, so that the rays close where
            // the angle jumps.
            const int angle = static_cast<int>((std::atan2(dy, dx) + 3.1416f) * 81.487f);
            if (away > 1) {
                // One radius of 150 pixels covers only 30 rows of the clouds, which draws them out
                // into rays.
                const float ray = Ramp(0.35f, 0.75f, veils.At(angle, static_cast<int>(away * 30)));
                // Falls to a fifth with each radius further out. Near the edge it can exceed 1,
                // hence the limit on alpha.
                const float gas = std::exp(-(away - 1) * 1.6f) * (0.25f + 1.1f * ray);
                canvas.Blend(x, y, {1, 0.3f + 0.3f * gas, 0.08f + 0.15f * gas, std::min(gas, 1.0f)});
            } else {
                // Less heat towards the edge, so the disc looks like a ball.
                const float heat = 1.15f * boil.At(x, y) + 0.1f - 0.4f * away * away;
                canvas.Blend(x, y,
                             {0.75f + 0.3f * heat, 0.2f + 0.65f * heat, 0.05f + 0.45f * heat * heat, 1});
            }
        }
    return canvas.TgaFile();
}

// What is left of it.
std::string Gas() {
    Canvas canvas(ViewWidth, ViewHeight);
    Heights far = Clouds(512, 4, 81), near = Clouds(512, 7, 82);
    for (int y = 0; y < ViewHeight; ++y)
        for (int x = 0; x < ViewWidth; ++x) {
            // Halved, as the clouds are 512 wide and the view 1024. The shift by 90 runs past
            // their end and relies on them repeating.
            const float glow = Ramp(0.3f, 0.8f, far.At(x / 2, y)),
                        veil = Ramp(0.45f, 0.8f, near.At(x / 2 + 90, y));
            canvas.At(x, y) = Mix(Mix({0.03f, 0.012f, 0.03f, 1}, {0.75f, 0.25f, 0.12f, 1}, glow),
                                  {0.35f, 0.55f, 0.6f, 1}, 0.55f * veil);
        }
    // Where Star has its middle.
    canvas.Glow(CircleRegion(690, 270, 3), {1, 0.95f, 0.9f, 1}, 9);
    return canvas.TgaFile();
}

} // namespace

void MakeBottleRoom(const Path& game) {
    RoomMaker room;
    // The hall is a box around the bottle: the glass reaches 5.7 on the outside, the walls stand
    // at 5.8.
    room.SetHall({-Wide - 0.2f, -Wide - 0.2f, 0}, {Wide + 0.2f, Wide + 0.2f, 5.6f}, Planks, Glass, Glass);
    AddGlass(room);
    AddCounter(room);
    AddWindow(room);
    AddDoor(room, 1.2f, 5.3f, -1);
    AddNewsScreen(room, {-4.6f, -2.9f, 1.75f}, 1.9f);
    // Holds the screen from above, at its middle: -4.6 + 1.9 / 2 = -3.65.
    room.AddShape(Turned({{2.7f, 0.03f}, {4, 0.03f}}, 8, {-3.65f, -2.98f, 0}), Steel);
    // Barrels that serve as tables.
    for (const auto& [x, y] : {std::pair{-4.1f, 0.9f}, {4.2f, -0.4f}, {3.9f, -2.9f}}) {
        room.AddShape(
            Turned({{0, 0.33f}, {0.25f, 0.4f}, {0.5f, 0.42f}, {0.75f, 0.4f}, {1, 0.33f}}, 18, {x, y, 0}),
            Wood);
        for (const float z : {0.22f, 0.74f})
            room.AddShape(Ring(0.405f, 0.02f, 0.05f, 18, 1).Moved(x, y, z), Brass);
        // The 7 keeps the number positive: -4.1 is cut to -4 and gives 3.
        AddBottle(room, x + 0.08f, y, 1, static_cast<int>(x) + 7);
    }
    WriteBytes(game / "Models" / "Bottle" / "bar.n5t", room.WriteModel("Bar"));
    WriteBytes(game / "Resources" / "Rooms" / "star.tga", Star());
    WriteBytes(game / "Resources" / "Rooms" / "gas.tga", Gas());
}
