/*
 * Writes the game's model files, each built by a function that returns a ModelPart. MakeModels
 * decides the paths, mostly from the part's own name, and picks the writer: WriteModel for whole
 * trees, WriteParts where only the first mesh and the volume of each part are wanted. Sheath and
 * SpeedTunnel are simple turned shapes, so they are built here.
 */
#include "content/make/models.h"

#include "content/make/far_models.h"

#include <cmath>

namespace {

// The profile is a half circle of 15 points, from (-1, 0) over (0, 1) to (1, 0), which turned
// gives a ball of radius 1. Scaling then makes the radii its half axes: 10, 3.4 and 10.5 give a
// body 20 wide, 6.8 high and 21 long.
ModelPart Sheath(const N5mVector& radii) {
    std::vector<Turning> profile;
    for (int i = 0; i <= 14; ++i) {
        const float angle = (static_cast<float>(i) / 14 - 0.5f) * 3.14159265f;
        profile.push_back({std::sin(angle), std::cos(angle)});
    }
    const Shape ball = Lathe(profile, 24, 1).Placed(N5mMatrix().Scaling(radii.x, radii.y, radii.z));
    return {"Sheath", {{{"DEFAULT", {}, 180}, ball}}, {}, {}, {}};
}

// What a fast pilot sees around him. It narrows to a point far ahead, and behind.
ModelPart SpeedTunnel() {
    // Straight between -200 and 200, and closed at both ends, where the radius is 0 at 600.
    constexpr float radius = 25, tile = 70;
    const Shape tunnel = Lathe({{-600, 0}, {-200, radius}, {200, radius}, {600, 0}}, 24, tile);
    return {"Cylinder02_OBJT", {{{"DEFAULT", {"streaks.tga"}}, tunnel}}, {}, {}, {}};
}

} // namespace

// Each model has a folder of its own: its description and other files that belong to it come beside it.
void MakeModels(const Path& game) {
    // The name serves as folder and file alike, so it has to differ from model to model or one
    // file would replace another.
    for (const ModelPart& model :
         {Kestrel(), Scorpion(),      Goshawk(),  Pelican(),  Mule(),     Station(),   Saloon(),
          Bottle(),  Port(),          Gate(),     Asteroid(), Meteor(),   Container(), Urchin(),
          Missile(), Bomb(),          Cabin(),    Rig(),      GunTower(), Cruiser(),   Crawler(),
          Wreck(),   ListeningPost(), IceWorks(), Satellite()})
        WriteBytes(game / "Models" / model.name / (model.name + ".n5t"), WriteModel(model));
    WriteBytes(game / "Models" / "portal" / "portal_end.n5t",
               WriteModel(Gate())); // of the gates that scripts put up
    // One object serves all five ships, and its pictures are written only after the last of them
    // has gone through Write.
    FarModels farModels(game / "Models" / "Textures");
    for (const ModelPart& ship : {Kestrel(), Scorpion(), Goshawk(), Pelican(), Mule()})
        WriteBytes(game / "Models" / ship.name / "Far.n5t", farModels.Write(ship));
    farModels.WritePictures();
    for (const ModelPart& model : {ClosedDome(), OpenDome(), BrokenDome(), DomePiece()})
        WriteBytes(game / "Models" / "Dome" / (model.name + ".n5t"), WriteModel(model));
    for (const ModelPart& model :
         {Launcher("WingPods", 2, 2, 2.2f, 0.13f), Launcher("WingRacks", 1, 2, 3.2f, 0.24f)})
        WriteBytes(game / "Models" / "Launchers" / (model.name + ".n5t"), WriteModel(model));
    std::vector<ModelPart> wares = Upgrades();
    wares.insert(wares.end(), {BeamGun(), BoltGun()});
    for (const ModelPart& model : wares)
        WriteBytes(game / "Models" / "Wares" / (model.name + ".n5t"), WriteModel(model));
    WriteBytes(game / "Models" / "Cabin" / "Buttons.n5t", WriteModel(ButtonCabin()));
    WriteBytes(game / "Models" / "Towers" / "ShipTower" / "tower_inside.n5t", WriteModel(TowerInside()));
    // The tunnel has no volume, so its file gets a volume node without points.
    WriteBytes(game / "Models" / "Cabin" / "Tunnel.n5t", WriteParts({SpeedTunnel()}));
    // Used twice, to build the radar and as the view in its file, so that the model fits the eye
    // that looks at it. Changing it here changes both.
    const ModelView radar{"eye", {0, 20, -26}, {0, 0, 0}, 0.62f, {0, 1, 0}};
    WriteBytes(game / "Models" / "Radar" / "radar.n5t", WriteModel(RadarModel(radar, 10), &radar));
    // Looks along y and keeps the default up, z; the radar's view looks partly along z and sets y
    // instead.
    const ModelView gunner{"gunner", {0, 0, 0}, {0, 1, 0}, 1.1f};
    WriteBytes(game / "Models" / "Port" / "GunCabin.n5t", WriteModel(GunCabin(), &gunner));
    WriteBytes(game / "Models" / "Deposit" / "Deposit.n5t", WriteParts({Shield()}));
    for (const ModelPart& model : {StartGate(), TrackGate(), FinishGate()})
        WriteBytes(game / "Models" / "Track" / (model.name + ".n5t"), WriteModel(model));
    WriteBytes(game / "Models" / "Track" / "Track.n5t", WriteParts({TrackRing()}));
    for (const ModelPart& model : {FieldCorner(), GoalPost()})
        WriteBytes(game / "Models" / "FoolballField" / (model.name + ".n5t"), WriteModel(model));
    WriteBytes(game / "Models" / "FootballBall" / "Ball_01.n5t", WriteModel(GameBall()));
    WriteBytes(game / "Models" / "Station" / "CheckPoint.n5t", WriteModel(CheckPoint()));
    // All the rocks share one file, in which each has a mesh and a volume under its own name.
    WriteBytes(game / "Models" / "Asteroids" / "Asteroids.n5t", WriteParts(Asteroids()));
    // The burning air of an entry, and the field of races.
    for (const auto& [owner, radii] : {std::pair{"Kestrel", N5mVector{10.0f, 3.4f, 10.5f}},
                                       {"Scorpion", {7.5f, 4.6f, 10.5f}},
                                       {"Goshawk", {10.5f, 4.1f, 13.7f}},
                                       {"Pelican", {19.6f, 4.2f, 12.3f}},
                                       {"Mule", {11.2f, 5.9f, 37.5f}},
                                       {"Meteor", {70.0f, 50.0f, 56.0f}}})
        WriteBytes(game / "Models" / owner / "Sheath.n5t", WriteModel(Sheath(radii)));
}
