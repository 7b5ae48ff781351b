#pragma once

#include "objects/flight/engine.h"
#include "objects/flight/flight_settings.h"
#include "objects/flight/snag.h"
#include "objects/physics/collidable.h"
#include "objects/physics/physical_object.h"
#include "objects/physics_settings.h"

#include <algorithm>
#include <limits>

// What the space around a ship does to it. The ship's subsystem fills it every frame.
struct FlightEnvironment {
    N5mVector airResistance; // the density times the drag coefficients
    N5mVector gravity;       // metres per second, per second
    N5mVector dragCoefficients{0.05f, 0.05f, 0.25f};
    float bodyRadius = 0; // metres
    float airDensity = 0; // 0 to 1
    float atmosphereFactor = 0;
    float spaceFactor = 1;       // what the orbital engine may give: 1 in open space, less near a planet
    N5mVector extraAcceleration; // of stars, in the arcade mode
};

// A ship that flies: pilots, tasks and scripts switch 14 engine channels, and one of two flight models makes
// motion of them, called by the physics solver.
//
// In the arcade mode the channels hold speeds. The ship goes where its nose points, banks in its turns by
// itself and keeps its speed until it is changed. All ships but the player's always fly like this.
//
// In the simulator mode they hold forces. Gravity, lift and drag act, and the ship drifts in space.
//
// A body's axes are X right, Y up and Z forward.
class DynamicShip : public PhysicalObject, public Collidable, public AllCollection<DynamicShip> {
public:
    class Prototype;
    using Engine = ShipEngine;

    explicit DynamicShip(GameScene& game);
    ~DynamicShip() override;

    virtual bool IsPlayer() const { return false; }
    virtual bool IsLost() const { return false; } // the player's, while the game goes on without it
    virtual bool IsComputerControlled() const { return !IsPlayer(); }
    virtual N5mVector GetLocalUp() const; // away from the location's centre

    // A point of light in the location, for this frame. Weaker from afar.
    void AddFlash(const TVector<double>& place, float strength, int effect);

    // ---- Engines

    Engine& GetEngine(int channel) { return engines[channel]; }
    const Engine& GetEngine(int channel) const { return engines[channel]; }
    void SetEngineOn(int channel, bool on) { engines[channel].on = on; }        // for this frame
    void RequestEngine(int channel, bool on) { engines[channel].request = on; } // until it is taken back
    FlightEnvironment& GetEnvironment() { return environment; }

    // An afterburner works as long as it has charge, which the ship's subsystem looks after.
    virtual void SetAfterburner(bool on) { afterburnerOn = on; }
    bool IsAfterburnerOn() const { return afterburnerOn; }
    bool IsAfterburnerWorking() const {
        return afterburnerAvailable && afterburnerOn && afterburnerCharge > 0;
    }
    float GetAfterburnerMaximum() const;
    bool afterburnerAvailable = false;
    float afterburnerCharge = 1;
    float afterburnerLevel = 0; // 0 to the maximum

    // The orbital engine starts with it, and in the arcade mode only its own brake ends it.
    static constexpr float SlowestOrbitalSpeed = 1000; // metres per second

    // Lets the orbital engine lose power: the rate per second, for a time.
    void StartPowerDrop(float duration, float rate);
    virtual void OnOrbitalEngineIgnited() {}

    // What scripts want to be seen and heard of the engines.
    void SetPhotonThrust(float thrust) { photonThrust = std::clamp(1 + thrust, 1.0f, 2.0f); }
    void SetPlanetaryThrust(float thrust) { planetaryThrust = std::clamp(thrust, 0.0f, 1.0f); }
    float photonThrust = 0;
    float planetaryThrust = 0;

    // ---- Steering

    // Yaw right, pitch down and roll right are positive. The first two reach from -1 to 1.
    void SetSteeringInput(float yaw, float pitch, float roll);
    const N5mVector& GetSteeringInput() const { return steering; }
    void SetTurnInput(float turn) { turnInput = std::clamp(40 * turn, -1.0f, 1.0f); } // banks the ship

    bool steeringAllowed = true;
    float turnPower = 1;              // of turning and banking
    bool limitToBaseMaximum = false;  // computer-controlled ships ignore the damage of their forward engine
    bool autoLevelSuppressed = false; // the ship doesn't level its wings by itself
    bool holdLevelRequest = false;    // for a frame: stay upright while going up or down
    // Its weight doesn't pull it down: the player's ship hangs where the autopilot has left it, or where he
    // has taken off, until he flies on.
    bool hovers = false;
    bool preciseTurning = false; // for a frame: a task turns the ship, which stops turning at once
    // For a frame: metres per second ahead. Where the orbital engine has no room to work, a task may let it
    // push in bursts, and answers for the way. By hand nobody could.
    float sprintRequest = 0;
    float GetSprintSpeed() const { return sprintSpeed; }
    void SetLandingMode(bool on) { landingMode = on; } // slows down towards what it lands on
    void SetPlayerProximityBrake(bool on) { playerProximityBrake = on; } // slow ships pass the player slowly

    // ---- What the flight says

    float altitude = 0;      // metres above the surface, set by the ship's subsystem; 1000 without a surface
    bool nearSurface = true; // set with it
    float beltDistance = std::numeric_limits<float>::infinity(); // to an asteroid round a planet, set with it
    float GetLandingHeight() const { return std::min(altitude, beltDistance); }
    bool IsThinAirOrSlow() const;
    bool HasWeight() const { return environment.gravity.LengthSquared() > 1; }
    float GetTurnFriction() const;
    // Metres per second after a time in which its pilot leaves his engines as they are.
    float GetSpeedAfter(float time) const;
    // Metres that it still flies on when its pilot brakes after a time, in which he goes on as before. By the
    // simulator's rules only drag brakes a ship that has help against drifting, and one without it turns back
    // and uses its orbital engine.
    float GetStoppingDistance(float delay) const;
    // By the simulator's rules, with that help: once its pilot turns back. It leaves its way then.
    float GetTurningDistance() const;
    float GetTurningSpeed() const; // radians per second by which its way turns when the pilot pulls hard
    float GetStallAmount() const { return stallAmount; }               // 0 to 1
    float GetOrbitalEngineState() const { return orbitalEngineState; } // below 1 it starts; 1 + its fraction
    float GetForwardFraction() const { return forwardFraction; }
    float GetBank() const { return -bankAngle; } // radians, right is negative
    bool Touches() const { return sinceTouch < 0.2f; }

    // ---- The flight model. Only the player's ship changes it.

    PhysicsMode GetPhysicsMode() const { return physicsMode; }
    std::uint8_t GetPhysicsFlags() const { return physicsFlags; }
    virtual void SetPhysicsMode(PhysicsMode mode);
    virtual void SetPhysicsFlags(std::uint8_t flags);
    virtual void SetupFlightModel(); // takes over what the type says for the mode; the throttles stay

    // ---- For others

    virtual void CheckCrossings(const TVector<double>& /*previousPosition*/) {} // in each sub-step
    virtual bool SkipInAvoidance() const { return false; }
    // How much room somebody who flies by leaves it, in parts of the sphere around it.
    virtual float GetBerth(const LiveObject* /*steered*/) const { return 1; }

    void Update() override;
    void InitFromDescription(dmLocationObject* record) override;
    void SaveState(dmLocationObject& record) override;

    void LeaveSolver() override;
    void Instantiate() override;
    void RemoveFromScene() override;
    N5tScene* GetSceneNode() override;

    bool UpdateControls(float time) override;
    void UpdateSprings(float step) override;
    void ResetControls(float time) override;
    void ApplyImpulse(const N5mVector& velocityChange, const N5mVector& angularVelocityChange) override;
    bool OnCollision(const N5mVector& impactVelocity, const RayHit& hit) override;
    N5mVector GetExtraVelocity() const override { return extraVelocity; }
    N5mVector GetExtraRotation() const override;
    bool IsMoving() const override;
    bool IsAlmostStill() const override;
    bool IsOnTop() const override;
    bool WantsOut(N5mVector& velocity) override;
    void OnCollidableChanged() override;

    bool GetBounds(TVector<double>& centre, double& radius) const override;
    bool CollidesWith(PhysicalObject& object) override;
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds kinds) override;
    bool TestSphere(const Sweep& sweep, SweepHit& hit) override;

protected:
    std::unique_ptr<LiveObject::Prototype> CreatePrototype(const N5String& file) override;
    void InitFromPrototype(LiveObject::Prototype* prototype) override;
    void AddToScene(LiveObject::Prototype* prototype) override;

    Prototype* GetShipPrototype() const; // null when its file could not be read
    float GetPowerDropFactor() const { return powerDropFactor; }
    void StepAfterburner(float time, bool burns) { afterburnerLevel = GetAfterburnerAfter(time, burns); }
    void SetEngineStates(float orbital); // the forward one stands in its channel
    void StandStill();                   // also when it was falling or pushed
    // Which way and how hard a ship rolls to get level: positive is left. Up is given in its own frame.
    float GetLevellingRoll(const N5mVector& up) const;

    // ---- What the simulator's controls hand to its force step

    float simulatorForces[EngineChannelCount] = {};
    float torqueBlend = 0; // how much of the air's pitching torque is left out
    float sinceTouch = 1;  // seconds since something pushed the ship
    Snag snag{*this};

    enum class TurnAssistant { Idle, Turning, RollingOut };
    TurnAssistant turnAssistant = TurnAssistant::Idle;
    N5mQuaternion turnStart; // the orientation at the start of a turn

private:
    class ArcadeStep;
    class SimulatorStep;

    const FlightSettings& GetSettings() const;
    float GetAfterburnerAfter(float time, bool burns) const;
    float GetPlanetarySpeed(float engine, float afterburner) const; // in the arcade mode
    void ForgetSpeeds();                                            // of the arcade mode
    void EndSprint();
    float GetForwardThrust() const {
        return engines[FwdPlanetary].GetThrustFraction() + 10 * engines[FwdOrbital].GetThrustFraction();
    }
    bool FliesOn() const;
    // What a push takes from what the ship does without its engines, and from the engines' speeds.
    N5mVector StopFall(const N5mVector& push);
    N5mVector StopEngines(const N5mVector& push);
    bool IsLifted() const;
    void ShowModel();
    bool GetBoundingSphere(TVector<double>& centre, double& radius) const; // false without a model

    Engine engines[EngineChannelCount];
    FlightEnvironment environment;
    PhysicsMode physicsMode = GetGlobalPhysicsMode();
    std::uint8_t physicsFlags = GetGlobalPhysicsFlags();

    N5mVector steering; // yaw, pitch, roll
    float turnInput = 0;
    float smoothedTurnInput = 0;

    bool afterburnerOn = false;
    bool landingMode = false;
    bool playerProximityBrake = true;
    float powerDropFactor = 1; // of what the orbital engine can give
    float powerDropRate = 0;
    float powerDropTimer = 0;

    // The solver adds this velocity, which comes from impacts, to the one of the flight model.
    N5mVector extraVelocity;
    N5mVector pushedWay; // metres that it still goes by them after this step, in the arcade mode
    static constexpr float PushTime = 0.038f; // seconds, in which its speed would carry a pushed ship as far
    N5mVector velocityFilter{1, 1, 1};
    TVector<double> previousPosition;
    bool previousPositionValid = false;

    // ---- Of the arcade mode

    bool IsBurning() const { return IsAfterburnerWorking() && engines[FwdOrbital].current < 0.01f; }
    float GetTurnStrength() const { return (IsBurning() ? 0.3f : 1.0f) * turnPower; }

    float bankAngle = 0;     // radians, positive to the right
    float bankRotation = 0;  // its change in this frame
    N5mVector driftVelocity; // the fall along gravity
    N5mVector accumulatedVelocity;

    // A pilot who comes from the simulator keeps his throttle and his speed until he moves the throttle.
    bool takesOver = false;  // in the next step
    float throttleShare = 1; // what the ship flies of the speed that the forward engines ask for
    N5mVector slideVelocity; // what no engine holds, for a moment
    float sprintSpeed = 0;   // ahead, in place of what the engines hold if that is less

    float stallAmount = 0;
    float orbitalEngineState = 0;
    float forwardFraction = 0;

    Prototype* sceneOwner = nullptr; // whose model it shows; held
};

DynamicShip* FindPlayerDynamicShip();
