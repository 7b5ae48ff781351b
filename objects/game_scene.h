#pragma once

#include "effects/details.h"
#include "engine/application/application.h"
#include "objects/scene_camera.h"
#include "objects/scene_light.h"
#include "platform/threads.h"
#include "platform/types.h"

#include <memory>
#include <optional>
#include <string>

class DynamicShip;
class FlareManager;
class InnerObject;
class LiveObject;
class PhysicsSolver;
class PointSiluettes;
class Scenario;
class ScreenEffect;
class SilhouetteMarker;
class SoundBuffersPoolManager;
class Sun;
class TarnLocation;
class dmLocationObject;
class dmWorld;
struct DrawExtra;
struct ShipView;

// What lives in a location knows this much of the game around it. The game object is one. What isn't there is
// null: most of it while the menu is up.
class GameScene : public N5aApplication {
public:
    GameScene();
    ~GameScene() override;

    Details details;
    RecursiveMutex loadingLock; // to be taken by all who draw while the loading screen may
    std::unique_ptr<SoundBuffersPoolManager> soundPool;

    // ---- The world and its story

    std::unique_ptr<dmWorld> world;
    std::unique_ptr<Scenario> scenario;
    std::unique_ptr<TarnLocation> starSystem; // answers for the location in which the player is
    std::unique_ptr<PhysicsSolver> physicsSolver;

    // ---- The player

    std::string playerObjectName = "PlayerShip"; // in the world description
    int systemIndex = -1;                        // where he is
    int locationIndex = -1;
    virtual DynamicShip* GetPlayer() const { return nullptr; }
    InnerObject* innerObject = nullptr; // he is in it
    virtual bool IsInRoom() const { return false; }
    virtual void ReleaseInnerObjectOf(const dmLocationObject& /*record*/) {
    } // it is no place to be in any more

    // ---- The picture

    std::unique_ptr<ScreenEffect> screenEffect;
    std::unique_ptr<Sun> sun;
    std::unique_ptr<FlareManager> flares;
    std::unique_ptr<PointSiluettes> pointSilhouettes;
    SceneCamera camera;
    SceneLight light;
    void UpdateLight();                                             // as it is where the player is
    virtual SilhouetteMarker* GetMarker() const { return nullptr; } // the player's display
    virtual bool IsFilmed() const { return false; }                 // every frame becomes a picture
    struct FilmPlanes {
        float near, far; // metres
    };
    virtual std::optional<FilmPlanes> GetFilmPlanes() const { return {}; }
    virtual bool IsSeenFromInside(const LiveObject& /*ship*/) const { return false; }

    // Draw the ships for one pass of a location's or a planet's renderer. Passes 1 to 3 share them out; with
    // effects, ships near the eye are left to a second call without.
    void RenderShipsForPass(int pass, const ShipView& view, bool withEffects, DWORD flags, DrawExtra extra);
    void RenderShipStencilForPass(int pass, const ShipView& view);

    struct GroundView {
        int mode = 0; // how deep the player looks into the ground, 0 to 3
        bool changed = false;
    } groundView;
};
