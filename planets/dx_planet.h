#pragma once

#include "planets/atmosphere.h"
#include "planets/cloud_layer.h"
#include "planets/cloud_veil.h"
#include "planets/clouds.h"
#include "planets/facing_picture.h"
#include "planets/forest.h"
#include "planets/globe_kinds.h"
#include "planets/ground_shadows.h"
#include "planets/haze.h"
#include "planets/planet_planes.h"
#include "planets/sea.h"
#include "world/location.h"

class GameScene;

// What a planet to land on looks like: a globe from far away, and ground, sea, woods and clouds from
// near by. Positions are kilometres from its centre; the ground turns under them.
class DxPlanet {
public:
    DxPlanet(GameScene& game, const std::string& folder, const dmPlanet& planet, const PlanetGround& ground);

    // Only for the location in which the player is there is more than the globe.
    void Enter() { active = true; }
    void Leave();
    // The ground is there at once for a player who begins at this place.
    void Prepare(const TVector<double>& position);
    // For one who begins elsewhere in its system and may come here.
    void PrepareAfar();

    void Draw(const BodyView& view);
    void DrawAround(const BodyView& view); // air and clouds, through which the sky is seen
    void DimBehindClouds(const BodyView& view, std::span<const SkyDisc> bodies); // before them
    bool IsLow() const { return low; } // the last picture showed the ground from near by
    // In the last picture; metres. What is drawn before its clouds gets their mist with them.
    EffectHaze GetHazeBefore(const TVector<double>& position) const;
    N5mVector GetDaylight(const TVector<double>& position) const; // on smoke, from 0 to 1
    D3DCOLORVALUE GetMist(const TVector<double>& camera) const;   // of the clouds in which it is
    double GetCloudTop(const TVector<double>& position) const;    // there; metres over the sea

private:
    double GetHeight(const TVector<double>& position) const { return position.Length() - planet.Radius; }
    double GetTurn() const { return planet.GroundTurn; }
    double GetAirTop() const { return planet.Radius / 6; }
    BodyView Turn(const BodyView& view) const; // into the ground's axes, through its air and haze
    unsigned GetDetail() const;
    void ApplyDetail(unsigned detail);
    void FollowGround(const TVector<double>& camera);
    void DrawBody(const BodyView& view);
    void DrawUnseen(const TVector<double>& camera);
    void DrawMap(const BodyView& view);
    BodyView LightClouds(BodyView view) const;
    void DrawClouds(const BodyView& view);
    void DrawShroud(BodyView view) const;
    void DrawAurora(const BodyView& view) const;

    GameScene& game;
    const std::string folder;
    const dmPlanet& planet;
    const PlanetGround& ground;
    PlanetPlanes planes;
    std::unique_ptr<Globe> globe, mapGlobe; // the latter once it is asked for
    Atmosphere air;
    const Haze haze;
    BodyView seen;              // in the last picture
    D3DCOLORVALUE mist{};       // that has been drawn in it
    const FacingPicture shroud; // a glow that is seen from far away
    Landscape landscape;
    Sea sea;
    Clouds clouds;
    CloudLayer cloudLayer;
    CloudVeil veil;
    Forest forest;
    GroundShadows shadows{0.4f, 4};
    bool active = false, low = false;
    std::uint32_t followed = 0; // the last tick in which the planes were
};
