#pragma once

#include "engine/core/vector.h"
#include "engine/gui/window.h"
#include "engine/render/texture_cache.h"
#include "engine/render/texture_holder.h"
#include "windows/screen_quads.h"
#include "world/location_object.h"

#include <string>
#include <vector>

class RunningGame;
class N5fFont;
class dmPlanet;

// The planet at which the player is, as a chart with the objects that stand there.
//
// A chart is 4 units wide and 2 high, each of which is 90 degrees: x from -1, where the longitude is 0, to 3,
// and y from the south pole to the north. It has no left and right end.
class MapChart {
public:
    explicit MapChart(RunningGame& game);

    // For the place in which the player is now. He stands in the middle.
    void Open();

    void Move(float x, float y); // by parts of the view
    void Zoom(float factor);

    // Into the current target, which is twice as wide as it is high.
    void Draw(N5fFont& font);

    struct Place {
        float x, y;
    };
    static Place PlaceOf(double latitude, double longitude); // in radians

private:
    struct Icon {
        Place place;
        IDirect3DTexture9* picture;
        std::string name;
        float angle = 0;                        // radians, clockwise from north
        WeakReference<dmLocationObject> ship{}; // that moves
    };

    void PaintGround(const dmPlanet& planet);
    void FindIcons();
    IDirect3DTexture9* FindPicture(const dmLocationObject& record);
    std::string GetName(const dmLocationObject& record) const;
    static void FollowShip(Icon& icon);
    Place ToView(const Place& place) const; // parts of the view
    void AddLine(float x, float y, float width, float height, DWORD colour);
    void AddLine(const Place& from, const Place& to, DWORD colour);
    void AddIcon(const Icon& icon, const Place& at, const Place& size);
    bool IsOwn(const Icon& icon) const;
    template <class Act>
    void ForEachCopy(const Place& place, float reach, Act act) const;

    void DrawGround();
    void DrawGrid(N5fFont& font);
    void DrawIcons(N5fFont& font);
    // One place of the view at which objects stand so close together that their icons cover each other.
    struct Spot {
        Place place;
        std::vector<const Icon*> icons;
    };
    std::vector<Spot> FindSpots(const Place& iconSize) const;
    void DrawNames(const Spot& spot, const Place& iconSize, std::vector<N5wRectangle>& taken, N5fFont& font);
    void DrawScale(N5fFont& font);

    RunningGame& game;
    const TextureHolder gate, ship, plain;
    TextureCache pictures; // of other objects
    TextureHolder ground;
    int groundParts = 1; // as often it is repeated round the planet
    std::vector<Icon> icons;
    float radius = 0; // kilometres; 0: no planet
    Place middle = {1, 0};
    float zoom = 2; // 1 would show all of the planet
    ScreenQuads quads;
};
