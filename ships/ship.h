#pragma once

#include "objects/flight/computerized_ship.h"
#include "objects/multitarget_object.h"
#include "ships/ship_hooks.h"
#include "ships/ship_systems.h"

#include <memory>

class AIShip;
class AsteroidSurfaces;
class FilmView;
class GameScene;
class N5cHandle;
class dmShip;
class ShipDocking;
class ShipEmblems;
class Weapons;

// A ship with all that is on board: systems that can fail, armour, weapons, energy, fuel, and a pilot. The
// player's ship is one, too, and hears what happens through the hooks.
//
//   auto* ship = new Ship(game);
//   game.AddTask(ship);                  // which owns it from now on
//   ship->InitFromDescription(record);   // loads it in the background
//   solver.AddPhysicalObject(ship);
//   solver.AddCollidable(ship);
//   ...
//   ship->Instantiate();                 // as soon as it is loaded, to be seen
//
// Until IsLoaded answers yes, a ship does nothing, and whoever asks it for something gets the answer of an
// intact ship. What changes from frame to frame is a list of steps in ship.cpp over the parts of a ship, each
// of which has a file of its own.
class Ship : public ComputerizedShip, public ShipHooks, public MultitargetObject {
public:
    class Prototype;
    class Cannon;
    struct Parts;

    explicit Ship(GameScene& game);
    ~Ship() override;

    dmShip* GetShipRecord() const; // null when nothing describes it
    Weapons& GetWeapons();
    const Weapons& GetWeapons() const;
    AIShip& GetAI(); // its pilot
    const AIShip& GetAI() const;
    ShipDocking& GetDocking();
    const ShipDocking& GetDocking() const;
    ShipEmblems& GetEmblems();
    Cannon* GetCannon(int index); // null for a bad index

    // For the files of this folder, and for tests.
    Parts& GetParts() { return *parts; }
    const Parts& GetParts() const { return *parts; }
    const Prototype* GetType() const; // null when its file could not be read

    // ---- Flight. The engines themselves are DynamicShip's.

    void Accelerate(bool orbital); // with the orbital engine, else with the planetary one
    void Decelerate();
    void Stop();                                      // at once
    void AddAngularVelocity(const N5mVector& change); // as strongly as it can still turn
    void
    SetManeuverThrust(const N5mVector& turn); // shows flames for a turn: pitch down, yaw right, roll left
    float GetEngineEfficiency() const;        // 1; less for ships that burn
    float GetAfterburnFraction() const;       // 0 to 1, how far it has come up
    bool IsComputerControlled() const override;
    N5mVector GetLocalUp() const override;
    N5mVector GetUpVector() const override; // also near an asteroid's ground
    N5mVector GetWayUp() const; // away from the nearest ground: among asteroids it may be on any side
    float GetSinkingSpeed() const; // metres per second towards that ground
    double GetDistanceFromCentre() const { return GetPosition().Length(); }
    virtual N5mQuaternion GetViewOrientation() const { return GetOrientation(); }
    virtual FilmView* GetFilmView() { return nullptr; } // the player's, in his ship

    void OverridePhysics(bool on); // flies as computers do, whatever the player has chosen
    virtual void OnAutopilotEngaged();
    virtual void OnAutopilotReleased();

    // What frightens a pilot adds up; above 1 he steers no more. For each second that it lasts.
    virtual void AccumulateAlert(float strength);

    // ---- Systems, see ship_systems.h

    bool IsSystemWorking(int id) const;
    float GetSystemTime(int id) const;
    void SetSystemDamaged(int id, bool damaged); // for missions; hits break systems by themselves
    void SetSystemSwitchedOff(int id, bool off);

    // ---- Damage. Points are in the ship's own frame. Each node has energy armour and armour; what goes
    // through both is the hull's.

    void ApplyHitDamage(int node, const N5mVector& point, float damage, float energyShare);
    void DamageAtPoint(const N5mVector& point, float damage, float energyShare); // the node next to it
    void DamageByShot(LiveObject* attacker, const N5mVector& point, float damage, float energyShare);
    void DamageByContact(const Collidable& other, const N5mVector& point, float damage, float energyShare);
    void ApplyOverheatDamage(float damage); // at the engines
    int GetDamageNodeCount() const;
    void SetNodeArmourDamage(int node, float damage); // whatever protects the ship
    void SetNodeEnergyDamage(int node, float damage);
    float GetDamageRatio() const;                  // 1: the hull breaks
    float GetSystemEnergyDamage(int system) const; // 0 to 1, of what carries the system
    float GetSystemArmourDamage(int system) const;
    bool IsSystemSmoking(int system) const;

    void ShowSystemDamage(int node, bool on) override;
    void OnNodeFireStarted(int node);
    bool HasBurningFire() const;
    virtual void PutOutFires();

    void ThrowPieces(N5tNode* root, float speed); // null: of the whole model
    bool IsExploded() const override { return exploded; }
    bool IsGuestOf(const LiveObject& host) const override;
    const DamageSystem* GetDamageSystem() const override;
    void Explode() override;               // once
    void ExplodeBy(LiveObject* destroyer); // who may have gone
    virtual void OnRammed(const Ship* by); // too hard; null: by one of another machine
    virtual void Repair();                 // everything, also a ship that exploded
    LiveObject* GetAttacker() const;       // while a hit is dealt with
    const Collidable* GetMet() const;      // while a crash is
    LiveObject* GetDestroyer() const;      // of a ship that has exploded

    // ---- Shield, energy, fuel

    bool IsShieldOn() const override { return shieldOn; }
    void SetShieldOn(bool on);          // when the type has one
    float GetWeaponEnergyRatio() const; // 0 to 1
    void FillWeaponEnergy();
    float GetFuel() const; // 0 to 1
    void Refuel();
    float GetBoosterCharge() const { return afterburnerCharge; }

    // ---- Air and ground

    float GetAtmosphereHeat() const;   // 1 burns the hull
    void SetAtmoFire(float intensity); // shown whatever the heat is; 0 ends that
    float GetAtmoFire() const;
    float GetRacingSpeed() const; // metres per second, in this air
    void SetExplosionTemperature(float temperature);
    void ToggleLandingGear();
    float GetGearPosition() const; // 0 down, 1 up
    void SetGearPosition(float position);
    bool StandsOnGround() const; // or on what stands there
    void PlaceOnGround() override; // when its record says that it stands there
    void RiseFromGround();         // when a script has put it inside

    // ---- Weapons

    virtual void ReloadWeapons();     // from the record, after it has changed
    virtual void UpdateCannonNodes(); // lets weapons on cannons aim where these do
    void EnableTowerAI(bool on);      // the gunners of all cannons
    void EnableTowerAI(int cannon, bool on);

    // ---- What other machines and scripts show of it

    float GetNodeCondition(int node) const;
    void SetNodeCondition(int node, float condition);
    float GetShieldGlow() const; // 0 to 1, where it was hit
    void SetShieldGlow(float light);
    bool IsHullBurning() const;
    void SetHullBurning(bool on);
    float GetFakeFire() const; // flames over the hull without damage, 0 to 1
    void SetFakeFire(float strength);

    // ---- Its life

    void Update() override;
    void InitFromDescription(dmLocationObject* record) override;
    // Its record tells of the next ship by now, but for the place and the flight.
    void OnReplaced() { isReplaced = true; }
    bool IsReplaced() const { return isReplaced; }
    void SaveToDescription() override;
    void SaveState(dmLocationObject& record) override;
    void AfterSave(dmLocationObject& record) override;
    void RemoveFromScene() override;
    ResourceCache* GetModelStore() override;
    float GetMass() const override;
    std::string GetDebugText(std::string text) const override;

    void Render(DWORD flags, DrawExtra extra) override;
    void RenderDistortion();                                   // of the air behind its engines
    void ShowPull(float strength, const N5mVector& direction); // of a field that holds it, 0 to 1

    void UpdateSprings(float step) override;
    void SetupFlightModel() override;
    void OnOrbitalEngineIgnited() override;
    void OnCollidableChanged() override;
    bool OnCollision(const N5mVector& impactVelocity, const RayHit& hit) override;
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds kinds) override;
    float GetBerth(const LiveObject* steered) const override;
    void OnHit(const WeaponHit& hit) override;

    // ---- Where others aim at it: the ship itself

    MultitargetObject* GetMultitarget() override { return this; }
    int GetTargetGroup(int) const override { return AnyGroup; }
    int GetTargetGroupByName(std::string_view) const override { return None; }
    TargetPoint GetTargetPoint(int index) const override;

protected:
    // The hull is gone. The player's class does more than explode.
    virtual void OnDestroyed() { Ship::Explode(); }

    void RenderHull(DWORD flags, DrawExtra extra); // without its shots
    void RenderGlow();                             // what shines around it
    void LookAround();                             // for air and ground, before its first frame
    void PutGearDown();                            // at once, also when it is broken
    bool IsGearLowered() const;                    // or will be

    std::unique_ptr<LiveObject::Prototype> CreatePrototype(const N5String& file) override;
    void InitFromPrototype(LiveObject::Prototype* prototype) override;

private:
    friend class HullDamage;
    friend class ShipAir;

    bool IsProtected() const { return exploded || godMode || fullGodMode; }
    void BreakUp();

    // ---- Steps of a frame
    void ReadGodModes();
    void RefreshMass();
    void ChooseShotTests();
    void CalmDown(float time);
    void ChooseFlightModel();
    void LandAsSaved();
    void LimitEngines(float time);
    void WeakenTurning(float time);
    void BindModel();

    void FlyAsComputer();
    void FlyAsChosen();
    void ScaleInertia(float factor);
    double GetStandingAltitude() const;
    void SetRecordOnGround(bool on);
    void TellAsteroid(const AsteroidSurfaces& field, const N5cHandle& event) const;
    void RenderPosed(DWORD flags, DrawExtra extra);

    // What the record keeps, in both directions.
    template <class Exchange>
    void ExchangeState(dmShip& record, Exchange exchange);

    float GetPowerFactor(int channel) const;

    bool exploded = false;
    bool standsWhileSaved = false;
    bool isReplaced = false;
    int godMode = 0;     // nothing damages it
    int fullGodMode = 0; // not even a crash
    bool hasShield = false;
    bool shieldOn = false;
    float alert = 0;
    float equipmentMass = 0;
    N5tNode* boundModel = nullptr;

    const std::unique_ptr<Parts> parts;
};
