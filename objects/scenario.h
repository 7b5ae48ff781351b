#pragma once

#include "engine/core/matrix.h"
#include "engine/core/text.h"
#include "engine/render/node.h"
#include "windows/pager.h"

#include <limits>

class dmLocationObject;
class Mission;
struct MeteorShower;
class Ship;
class SilhouetteMarker;
class SilhouettePoints;
class Storage;

struct ShipView {
    TVector<double> eye;    // distances are measured from here
    TVector<double> camera; // metres
    N5mMatrix matrix;       // from the scene's axes, to which the view transform belongs, to the location's
    struct Heights {
        float from = std::numeric_limits<float>::lowest(), to = std::numeric_limits<float>::max();
    } heights{}; // metres above the sea, as clouds have them: others aren't drawn
};

// The mission that runs, with its ships.
class Scenario {
public:
    virtual ~Scenario() = default;

    virtual void Update() = 0;

    virtual void OnWorldChange() {} // the player has come into another location, or into the first one
    virtual void LeaveLocation() {} // the player is about to: what lives there goes back into its records
    virtual bool LeadPlayerOn() { return false; } // true: a script has sent him elsewhere, and he is there
    virtual bool IsPlayerSentOn() const { return false; } // he is about to be led there
    virtual void RegisterObject(Ship& /*ship*/) {}        // a new one, which the game's tasks take over
    virtual void WriteSave(Storage& /*storage*/) {}
    virtual const Mission* GetMission() const { return nullptr; } // its tasks and texts
    virtual const MeteorShower* GetMeteors() const { return nullptr; }
    virtual N5String GetMissionTitle() const { return {}; } // "Mission 3 (The Storm)"
    Pager pager;                                            // what the player reads of it in flight

    virtual void RemoveObject(dmLocationObject& record, bool destroyed) = 0;

    virtual void OnPlayerShipDestroyed() {}
    virtual void OnShipDestroyed(Ship& /*ship*/) {}

    // ---- Drawing. Flags and extra are those of N5tNode::Draw.

    // Which ships: by their distance, and by their height above the surface. All in metres.
    struct ShipFilter {
        enum Range { Near = 1, Far = 2, Between = 3 } range; // below near, from near on, from near to far
        float near = 0;
        float far = 0;

        enum Height {
            Low = 2,
            Middle = 3,
            High = 4
        } height; // below lower, from lower to upper, from lower on
        float lower = 0;
        float upper = 0;
    };

    virtual void RenderShips(const ShipView& view, const ShipFilter& filter, bool farthestFirst, DWORD flags,
                             DrawExtra extra) = 0;
    virtual void RenderPointSiluettes(const ShipView& view, const ShipFilter& filter,
                                      SilhouetteMarker& marker, SilhouettePoints& points) = 0;
};
