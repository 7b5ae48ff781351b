#pragma once

#include "content/make/model.h"

// The models of the game. What the surfaces show is painted in textures.cpp.

namespace surfaces {

inline const Surface hull{"COVERING", {"hull.txb", "plates_bumps.txb"}};
inline const Surface paint{"COVERING", {"paint.txb", "plates_bumps.txb"}};
inline const Surface steel{"COVERING", {"steel.txb", "plates_bumps.txb"}};
inline const Surface teal{"COVERING", {"teal.txb", "plates_bumps.txb"}};
inline const Surface sand{"COVERING", {"sand.txb", "plates_bumps.txb"}};
inline const Surface umber{"COVERING", {"umber.txb", "plates_bumps.txb"}};
inline const Surface shell{"COVERING", {"shell.txb", "plates_bumps.txb"}};
inline const Surface venom{"COVERING", {"venom.txb", "plates_bumps.txb"}};
inline const Surface machinery{"COVERING", {"machinery.txb", "small_plates_bumps.txb"}};
inline const Surface inhabited{"COVERING", {"hull.txb", "plates_bumps.txb", "windows.txb"}};
inline const Surface fire{"COVERING", {"black.tga", "", "fire.tga"}};
inline const Surface lamps{"COVERING", {"black.tga", "", "lamps.tga"}};
inline const Surface redNeon{"COVERING", {"black.tga", "", "red_lamps.tga"}};
inline const Surface yellowNeon{"COVERING", {"black.tga", "", "yellow_lamps.tga"}};
inline const Surface emblem{"COVERING_BUMPTTR", {"no_emblem.tga"}};
inline const Surface glass{"GLASS", {"glass.tga"}, 60};

} // namespace surfaces

ModelPart Kestrel();    // a light fighter, 18 metres long
ModelPart Scorpion();   // another one, 17 metres long with its pincers
ModelPart Goshawk();    // a heavy fighter, 24 metres long
ModelPart Pelican();    // a bomber, 35 metres wide, with a turret
ModelPart Mule();       // a freighter, 67 metres long
ModelPart Station();    // a wheel with a dock ahead
ModelPart CheckPoint(); // lights to fly through, 80 metres across
ModelPart Saloon();     // a bar with a neon sign
ModelPart Bottle();     // another one
ModelPart Port();       // a platform for ten ships, with gun towers
ModelPart Gate();       // a ring of a kilometre to fly through
ModelPart StartGate();  // of a race track, 600 metres wide, as the next three
ModelPart TrackGate();
ModelPart FinishGate();
ModelPart TrackRing(); // faint rings lead from gate to gate
ModelPart Shield();    // of a deposit: a sphere with a radius of a kilometre
ModelPart Rig();       // drills for metal
ModelPart GunTower();  // guards a deposit
ModelPart Crawler();   // an armed vehicle, 20 metres long
ModelPart Wreck();     // of a Mule
ModelPart ListeningPost();
ModelPart IceWorks();
ModelPart Cruiser(); // 900 metres long, with six turrets
// A dome of 1200 metres: closed, open, broken, and the piece that breaks off.
ModelPart ClosedDome();
ModelPart OpenDome();
ModelPart BrokenDome();
ModelPart DomePiece();
ModelPart Asteroid();               // 100 metres across
ModelPart Meteor();                 // the same with few corners; the game chooses its size
std::vector<ModelPart> Asteroids(); // of all sizes
ModelPart Cabin();                  // of a small ship, from inside
ModelPart ButtonCabin();            // of a larger one
ModelPart TowerInside();            // of a gun tower; the eye is its origin
ModelPart GunCabin();               // of a port's gunner, from inside
ModelPart Container();              // 12 metres long
ModelPart Satellite();              // 17 metres wide
ModelPart Urchin();                 // a mine
ModelPart Missile();                // 3 metres long
ModelPart Bomb();                   // 2 metres, along Y
// A ball to see others in, with its poles on Z, and what stands for a contact: flat, and turned to the eye.
// Both stand round the ball's middle.
struct RadarNames {
    const char *grid, *point, *stalk;
};
std::vector<ModelPart> RadarParts(const RadarNames& names, float radius, const N5mVector& eye);
ModelPart RadarModel(const ModelView& view, float radius);
// Rockets under both wings: so many rows and columns on each side, each so long and thick.
ModelPart Launcher(const char* name, int rows, int columns, float length, float radius);
// Of the ball game: masts for the corners of its field and beside the goals, and a ball 100 metres across.
ModelPart FieldCorner();
ModelPart GoalPost();
ModelPart GameBall();
ModelPart BeamGun(); // as shops show it, and the next one
ModelPart BoltGun();
std::vector<ModelPart> Upgrades(); // for ships, as shops show them
