/*
 * Draws a flat map of the planet with ground, grid, icons, names and a scale. Open paints the
 * ground, collects the icons and centres on the player's ship; without a planet it leaves radius
 * at 0, and Draw only writes a text. The chart is 4 wide and 2 high, a unit being 90 degrees.
 * ToView turns its places into parts of the view by zoom and middle, and ForEachCopy does so for
 * what repeats round the planet. Quads are gathered with quads.Add and go out with one texture at
 * quads.Draw, from the ground up.
 */
#include "hudmenus/map_chart.h"

#include "engine/core/string_table.h"
#include "engine/gui/font.h"
#include "engine/render/device.h"
#include "engine/render/texture_loading.h"
#include "game/running_game.h"
#include "objects/location.h"
#include "objects/object_reference.h"
#include "objects/physics/body_frame.h"
#include "planets/globe.h"
#include "player/ship_tarn.h"
#include "player/surroundings.h"
#include "world/equipment.h"
#include "world/location.h"
#include "world/location_object.h"
#include "world/position.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

namespace {

// At zoom 1 the view would hold the whole chart. From LeastZoom on it holds at most half the
// width, so a point isn't seen twice.
constexpr float ChartWidth = 4, ChartHeight = 2, LeastZoom = 2, MostZoom = 100;
constexpr DWORD GridColour = DevMakeColor(160, 220, 235, 40), LabelColour = DevMakeColor(150, 205, 215, 200);

TextureHolder LoadIcon(const char* name) {
    return TextureHolder(LoadTextureFile((std::string("Models\\Map\\") + name + ".tga").c_str()));
}

// The shifts move the 0xFF to the top, which makes the colour opaque, with red next and blue last.
// part is held from 0 to 1, so heights above peakHeight keep the colour of the peaks.
DWORD Mix(const int (&from)[3], const int (&to)[3], double part) {
    DWORD colour = 0xFF;
    for (int i = 0; i < 3; ++i)
        colour = colour << 8 | static_cast<DWORD>(from[i] + (to[i] - from[i]) * std::clamp(part, 0.0, 1.0));
    return colour;
}

// The sea, coasts, hills and mountains, quietly: what stands there is what matters.
DWORD GetGroundColour(double height) {
    constexpr int sea[] = {14, 38, 58}, coast[] = {52, 82, 58}, hills[] = {110, 102, 70},
                  peaks[] = {190, 190, 186};
    constexpr double hillHeight = 2500, peakHeight = 8000; // metres
    if (height <= 0)
        return Mix(sea, sea, 0);
    // 1250 metres is half way from coast to hills, and the red becomes 52 + (110 - 52) * 0.5 = 81.
    // Both stretches share the hills' colour, so there is no step at 2500.
    return height < hillHeight ? Mix(coast, hills, height / hillHeight)
                               : Mix(hills, peaks, (height - hillHeight) / (peakHeight - hillHeight));
}

} // namespace

MapChart::MapChart(RunningGame& game)
    : game(game)
    , gate(LoadIcon("Objects\\Gate"))
    , ship(LoadIcon("Objects\\Ship"))
    , plain(LoadIcon("metric"))
    , quads("Hud") {}

// Takes radians. Longitude 0 lies at x = -1, pi at 1 and a full turn at 3; the poles lie at y = 1
// and -1. DrawGround and DrawGrid count on the same start at -1.
MapChart::Place MapChart::PlaceOf(double latitude, double longitude) {
    constexpr double unit = std::numbers::pi / 2;
    return {static_cast<float>(longitude / unit - 1), static_cast<float>(latitude / unit)};
}

// ---- What there is

void MapChart::Open() {
    const dmPlanet* const planet =
        game.starSystem ? dynamic_cast<const dmPlanet*>(game.starSystem->GetDescription()) : nullptr;
    radius = planet ? planet->Radius : 0;
    if (!planet)
        return;
    PaintGround(*planet);
    FindIcons();
    const SphericalPosition own = SphericalPosition::FromPoint(game.playerShip->GetPosition());
    middle = PlaceOf(own.Latitude, own.Longitude);
    // This keeps the scale but has Move bring the new middle within its limits, so it must come
    // after middle is set.
    Zoom(1);
}

// Seen from above as ships find it. Planets of gas have a picture.
void MapChart::PaintGround(const dmPlanet& planet) {
    if (planet.Type == dmPlanet::Gigant) {
        ground = LoadPlanetTexture(std::string(planet.ResourcePath) + "\\", "GlobalTex0");
        // The picture is laid twice round the planet, each time over 180 degrees.
        groundParts = 2;
        return;
    }
    // Heights take long to find: between them the chart is painted finer, so that coasts have no steps.
    constexpr int columns = 384, rows = 192, fineness = 4, width = columns * fineness,
                  height = rows * fineness;
    // Land has a grid of its own because a height blended between 400 on land and 0 at sea stays
    // above 0 right up to the sea's point. Blended from 1 to 0 and cut at 0.5, the coast runs half
    // way between them.
    std::vector<float> heights, land; // 1 on land, 0 on the sea, which is flat
    heights.reserve(columns * rows);
    land.reserve(columns * rows);
    // Each point is measured from 20000 above the planet's radius: with 17000 of air below it, the
    // ground is 3000 high.
    const double above = planet.GetRadius() + 20000;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            const SphericalPosition place{((row + 0.5) / rows - 0.5) * std::numbers::pi,
                                          (column + 0.5) / columns * 2 * std::numbers::pi, above};
            const double air = game.starSystem->SurfaceDistance(place.ToPoint(), nullptr);
            heights.push_back(static_cast<float>(above - planet.GetRadius() - air));
            land.push_back(heights.back() > 0 ? 1.0f : 0.0f);
        }
    // Blends the four points round x, y. Columns wrap, so -1 reads column 383 and the chart's
    // edges meet; rows stop at the poles. x may be negative, hence floor: -0.375 must give left =
    // -1 and right = 0.625.
    const auto find = [](const std::vector<float>& grid, float x, float y) {
        const int left = static_cast<int>(std::floor(x)), top = static_cast<int>(std::floor(y));
        const auto at = [&](int column, int row) {
            return grid[static_cast<std::size_t>(std::clamp(row, 0, rows - 1) * columns +
                                                 (column + columns) % columns)];
        };
        const float right = x - static_cast<float>(left), down = y - static_cast<float>(top);
        return std::lerp(std::lerp(at(left, top), at(left + 1, top), right),
                         std::lerp(at(left, top + 1), at(left + 1, top + 1), right), down);
    };
    IDirect3DTexture9* texture = nullptr;
    DevCreateTexture(width, height, 1, TextureA8R8G8B8, texture);
    // ground takes the texture before the lock is tried, so it is owned on an early return, too.
    ground.reset(texture);
    groundParts = 1;
    void* bits = nullptr;
    UINT pitch = 0;
    if (!texture || DevLockTexture(texture, 0, bits, pitch) != 0)
        return;
    // Matches the middles of pixels with those of grid cells: pixel 0 gives 0.5 / 4 - 0.5 =
    // -0.375, pixel 2 gives 0.125.
    const auto onGrid = [](int pixel) { return (static_cast<float>(pixel) + 0.5f) / fineness - 0.5f; };
    for (int row = 0; row < height; ++row)
        for (int column = 0; column < width; ++column) {
            const float x = onGrid(column), y = onGrid(row);
            const DWORD colour = GetGroundColour(find(land, x, y) > 0.5f ? find(heights, x, y) : 0);
            std::memcpy(static_cast<char*>(bits) + row * static_cast<int>(pitch) + column * 4, &colour, 4);
        }
    DevUnlockTexture(texture, 0);
}

// Gates, ships and whatever else has a picture for the map.
IDirect3DTexture9* MapChart::FindPicture(const dmLocationObject& record) {
    // FindIcons leaves out whatever gets null here. The order matters: gates and the player's ship
    // have a picture even when MapTextureName is empty, while other ships need that name but still
    // get the common picture.
    if (record.kind == ObjectKind::Gate)
        return gate.get();
    if (&record == game.playerShip->GetDescription())
        return ship.get();
    if (record.MapTextureName.IsEmpty())
        return nullptr;
    return record.kind == ObjectKind::Ship ? ship.get() : pictures.Get(record.MapTextureName.CharPtr(), "./");
}

// The player's own ship is called what everybody calls its type.
std::string MapChart::GetName(const dmLocationObject& record) const {
    if (&record == game.playerShip->GetDescription() && record.typeRecord)
        return std::string(record.typeRecord->ShortName);
    const dmLocationObject* const namesake = FindNamesake(record);
    const dmLocationObject& named = namesake ? *namesake : record;
    return std::string(named.Brand.IsEmpty() ? named.Name : named.Brand);
}

void MapChart::FindIcons() {
    icons.clear();
    const dmLocation& location = *game.starSystem->GetDescription();
    for (std::uint32_t i = 0; i < location.GetObjectCount(); ++i) {
        dmLocationObject& record = *location.GetObject(i);
        IDirect3DTexture9* const picture = FindPicture(record);
        if (!picture)
            continue;
        const auto* const live = FindObjectByDescription(record); // which may have moved
        const SphericalPosition place =
            SphericalPosition::FromPoint(live ? live->GetPosition() : record.CentrePosition());
        icons.push_back({PlaceOf(place.Latitude, place.Longitude), picture, GetName(record)});
        // By this reference FollowShip moves the ships. Other icons keep the place found here
        // until the next Open.
        if (record.kind == ObjectKind::Ship)
            icons.back().ship = &record;
    }
    std::ranges::stable_partition(icons, [](const Icon& icon) { return !icon.ship; }); // ships lie above all
}

// The arrow looks where the ship flies.
void MapChart::FollowShip(Icon& icon) {
    // A ship that can't be found any more keeps its last place and angle.
    const auto* const live = icon.ship ? FindObjectByDescription(*icon.ship) : nullptr;
    if (!live)
        return;
    const SphericalPosition place = SphericalPosition::FromPoint(live->GetPosition());
    const N5mVector ahead = ToWorld(live->GetOrientation(), {0, 0, 1});
    // The nose is split into its parts to the north and east at the ship's place, with y as the
    // planet's axis; any climb drops out. At latitude 0 and longitude 0 a nose along z gives north
    // 0 and east 1, so the angle is pi / 2.
    const double north = -std::sin(place.Latitude) *
                             (std::cos(place.Longitude) * ahead.x + std::sin(place.Longitude) * ahead.z) +
                         std::cos(place.Latitude) * ahead.y,
                 east = -std::sin(place.Longitude) * ahead.x + std::cos(place.Longitude) * ahead.z;
    icon.place = PlaceOf(place.Latitude, place.Longitude);
    icon.angle = static_cast<float>(std::atan2(east, north));
}

// ---- The view

void MapChart::Zoom(float factor) {
    zoom = std::clamp(zoom * factor, LeastZoom, MostZoom);
    // The limit for middle.y depends on zoom and must be applied again: at zoom 10 it is 0.9, at
    // zoom 2 only 0.5.
    Move(0, 0);
}

// Pulls the chart right and down by parts of the view: 0.5 to the right at zoom 2 takes the middle
// 0.5 * 4 / 2 = 1 unit, or 90 degrees, west. The limit stops the view's edge at the pole: at zoom
// 2 the view is 1 high, so its middle may go up to 0.5.
void MapChart::Move(float x, float y) {
    const float highest = ChartHeight / 2 * (1 - 1 / zoom);
    // Keeps x from -1 to 3, on which ForEachCopy relies: 3.5 becomes 1 + remainder(2.5, 4) = -0.5.
    middle.x = 1 + std::remainder(middle.x - x * ChartWidth / zoom - 1, ChartWidth);
    middle.y = std::clamp(middle.y + y * ChartHeight / zoom, -highest, highest);
}

MapChart::Place MapChart::ToView(const Place& place) const {
    return {0.5f + (place.x - middle.x) * zoom / ChartWidth,
            0.5f - (place.y - middle.y) * zoom / ChartHeight};
}

// Once round the planet is where it begins.
template <class Act>
void MapChart::ForEachCopy(const Place& place, float reach, Act act) const {
    // One turn to each side is enough while place.x and middle.x lie from -1 to 3. With the middle
    // at -0.9 and zoom 2, a place at 2.9 comes to 2.4, out of sight, but its copy at -1.1 comes to
    // 0.4. reach lets in what has its middle outside but still shows in part.
    for (const float turn : {-ChartWidth, 0.0f, ChartWidth})
        if (const Place at = ToView({place.x + turn, place.y}); at.x > -reach && at.x < 1 + reach)
            act(at);
}

// ---- Drawing

void MapChart::Draw(N5fFont& font) {
    if (radius == 0) {
        const char* const text = Localise("hud_map_no_planet");
        font.DrawText(0.5f - font.GetTextWidth(text) / 2, 0.5f, LabelColour, text);
        return;
    }
    DrawGround();
    DrawGrid(font);
    DrawIcons(font);
    DrawScale(font);
}

// Places and lengths are parts of the view.
void MapChart::AddLine(float x, float y, float width, float height, DWORD colour) {
    // x and y are the line's middle. A width or height of 0 becomes one pixel, which is how the
    // grid asks for thin lines.
    const N5fFont::ScreenSize screen = N5fFont::GetScreenSize();
    quads.Add({x, y, std::max(width, 1 / screen.width),
               std::max(height, 1 / screen.height) / ScreenQuads::Aspect, 0, colour});
}

void MapChart::DrawGround() {
    for (int part = 0; part < groundParts; ++part) {
        const float width = ChartWidth / static_cast<float>(groundParts),
                    x = -1 + width * (static_cast<float>(part) + 0.5f);
        ForEachCopy({x, 0}, zoom, [&](const Place& at) {
            quads.Add({at.x, at.y, zoom / static_cast<float>(groundParts), zoom / ScreenQuads::Aspect});
        });
    }
    quads.Draw(ground.get());
}

void MapChart::DrawGrid(N5fFont& font) {
    constexpr int step = 15; // degrees
    const auto degrees = [](int value) { return static_cast<float>(value) / 90; };
    for (int longitude = 0; longitude < 360; longitude += step)
        ForEachCopy({degrees(longitude) - 1, 0}, 0,
                    [&](const Place& at) { AddLine(at.x, 0.5f, 0, 1, GridColour); });
    for (int latitude = -90 + step; latitude < 90; latitude += step)
        AddLine(0.5f, ToView({0, degrees(latitude)}).y, 1, 0, GridColour);
    quads.Draw(plain.get());
    for (int longitude = 0; longitude < 360; longitude += step)
        ForEachCopy({degrees(longitude) - 1, 0}, 0, [&](const Place& at) {
            // East and west count alike up to 180: 270 shows as 90.
            const std::string label = std::to_string(longitude > 180 ? 360 - longitude : longitude);
            if (at.x + 0.004f + font.GetTextWidth(label) < 1)
                font.DrawText(at.x + 0.004f, 0.005f, LabelColour, label);
        });
    // The poles get no line. Labels keep clear of the top, where the longitudes are written, and
    // of the lower edge.
    for (int latitude = -90 + step; latitude < 90; latitude += step)
        if (const float y = ToView({0, degrees(latitude)}).y; y > 0.1f && y + font.GetHeight() < 1)
            font.DrawText(0.005f, y, LabelColour, std::to_string(std::abs(latitude)));
}

// ---- Icons and names

bool MapChart::IsOwn(const Icon& icon) const {
    return icon.ship && icon.ship.Get() == game.playerShip->GetDescription();
}

void MapChart::AddLine(const Place& from, const Place& to, DWORD colour) {
    // Length and angle are found in pixels, since equal parts of width and height aren't equally
    // long. On 1600 by 900, 0.1 across and 0.1 down are 160 and 90 pixels: about 29 degrees, not
    // 45.
    const N5fFont::ScreenSize screen = N5fFont::GetScreenSize();
    const float across = (to.x - from.x) * screen.width, down = (to.y - from.y) * screen.height;
    quads.Add({(from.x + to.x) / 2, (from.y + to.y) / 2, std::hypot(across, down) / screen.width,
               1 / screen.height / ScreenQuads::Aspect, std::atan2(down, across), colour});
}

void MapChart::AddIcon(const Icon& icon, const Place& at, const Place& size) {
    quads.Add({at.x, at.y, size.x, size.y / ScreenQuads::Aspect, icon.angle});
}

void MapChart::DrawIcons(N5fFont& font) {
    const N5fFont::ScreenSize screen = N5fFont::GetScreenSize();
    constexpr float width = 0.035f;
    // As many pixels high as wide: on 1600 by 900 both are 56.
    const Place size{width, width * screen.width / screen.height};
    std::vector<N5wRectangle> taken; // by names, in parts of the view
    for (Icon& icon : icons) {
        FollowShip(icon);
        ForEachCopy(icon.place, size.x, [&](const Place& at) { AddIcon(icon, at, size); });
        quads.Draw(icon.picture);
        if (!IsOwn(icon))
            continue;
        const float length = font.GetTextWidth(icon.name), height = font.GetHeight(); // on the left
        ForEachCopy(icon.place, size.x, [&](const Place& at) {
            const float right = at.x - size.x * 0.6f, top = at.y - height / 2;
            font.DrawText(right - length, top, 0xFFFFFFFF, icon.name);
            taken.push_back({right - length, right, top, top + height});
        });
    }
    // This has to follow the loop: by now FollowShip has moved the icons, and the player's own
    // name is in taken, so the others give way to it.
    for (const Spot& spot : FindSpots(size))
        DrawNames(spot, size, taken, font);
}

std::vector<MapChart::Spot> MapChart::FindSpots(const Place& iconSize) const {
    std::vector<Spot> spots;
    for (const Icon& icon : icons) {
        if (icon.name.empty() || IsOwn(icon))
            continue;
        // Icons nearer than one icon's size both across and down share a spot. The first one fixes
        // its place, which doesn't move as others join. The pointers hold only as long as icons
        // isn't changed.
        ForEachCopy(icon.place, iconSize.x, [&](const Place& at) {
            const auto covers = [&](const Spot& spot) {
                return std::abs(spot.place.x - at.x) < iconSize.x &&
                       std::abs(spot.place.y - at.y) < iconSize.y;
            };
            const auto found = std::ranges::find_if(spots, covers);
            (found != spots.end() ? *found : spots.emplace_back(Spot{at, {}})).icons.push_back(&icon);
        });
    }
    // Lists can give way: a line leads to them.
    std::ranges::stable_sort(spots, {}, [](const Spot& spot) { return spot.icons.size(); });
    return spots;
}

// Beside the icon. Several have a list, with the icon of each before its name and a line to where they are.
void MapChart::DrawNames(const Spot& spot, const Place& iconSize, std::vector<N5wRectangle>& taken,
                         N5fFont& font) {
    const N5fFont::ScreenSize screen = N5fFont::GetScreenSize();
    const float line = font.GetHeight(), square = line * screen.height / screen.width;
    const bool isList = spot.icons.size() > 1;
    const float indent = isList ? 1.4f * square : 0, away = iconSize.x * (isList ? 1.6f : 0.6f);
    float length = 0;
    for (const Icon* icon : spot.icons)
        length = std::max(length, indent + font.GetTextWidth(icon->name));
    const float height = line * static_cast<float>(spot.icons.size());
    const bool isLeft = spot.place.x + away + length > 1;
    const float left = isLeft ? spot.place.x - away - length : spot.place.x + away;
    constexpr float highest = 0.06f, lowest = 0.95f; // the degrees are above
    N5wRectangle box{left, left + length, spot.place.y - height / 2, spot.place.y + height / 2};
    const auto moveTo = [&](float top) {
        box.top = top;
        box.bottom = top + height;
    };
    // A list taller than 0.89 of the view would put the upper limit below the lower one, which
    // clamp doesn't allow; the inner max prevents that.
    if (isList)
        moveTo(std::clamp(box.top, highest, std::max(lowest - height, highest)));
    const auto isInTheWay = [&](const N5wRectangle& other) {
        return other.left < box.right && box.left < other.right && other.top < box.bottom - line / 10 &&
               box.top < other.bottom - line / 10;
    };
    // Each move goes down to the bottom of a box in the way, so that box can't be in the way again
    // and the search ends. The tenth of a line lets boxes touch.
    for (auto other = taken.begin(); (other = std::ranges::find_if(taken, isInTheWay)) != taken.end();)
        moveTo(other->bottom);
    taken.push_back(box);

    const float side = isLeft ? box.right + square / 4 : box.left - square / 4;
    // A single name needs a line only once it was pushed more than half a line off its icon. The
    // line ends at a bar beside the box, at the height of the icon or of the nearest row.
    if (isList || std::abs((box.top + box.bottom) / 2 - spot.place.y) > line / 2) {
        AddLine(spot.place, {side, std::clamp(spot.place.y, box.top + line / 2, box.bottom - line / 2)},
                LabelColour);
        AddLine({side, box.top}, {side, box.bottom}, LabelColour);
        quads.Draw(plain.get());
    }
    float top = box.top;
    for (const Icon* icon : spot.icons) {
        if (isList) {
            AddIcon(*icon, {box.left + square / 2, top + line / 2}, {square, line});
            quads.Draw(icon->picture);
        }
        font.DrawText(box.left + indent, top, 0xFFFFFFFF, icon->name);
        top += line;
    }
}

void MapChart::DrawScale(N5fFont& font) {
    constexpr float length = 0.1f; // of the view
    // A unit of the chart is a quarter of the way round, radius * pi / 2. With a radius of 6000 at
    // zoom 2 the bar is 0.1 * 4 / 2 = 0.2 units long, and the text says 1884 km. From east to west
    // this holds at the equator; nearer the poles the same length covers less ground.
    const auto kilometres =
        static_cast<int>(length * ChartWidth / zoom * radius * std::numbers::pi_v<float> / 2);
    AddLine(0.9f, 0.96f, length, 0.006f, LabelColour);
    quads.Draw(plain.get());
    const std::string text = std::to_string(kilometres) + " km";
    font.DrawText(0.9f - font.GetTextWidth(text) / 2, 0.95f - font.GetHeight(), LabelColour, text);
}
