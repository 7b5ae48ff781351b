#pragma once

#include "player/cabin.h"
#include "player/caller_face.h"
#include "player/flight_hints.h"
#include "player/seat_sounds.h"
#include "player/sight.h"
#include "player/speaking_ship.h"
#include "player/strain.h"
#include "player/triggers.h"
#include "player/views.h"
#include "player/warnings.h"

class Scopes;
class Storage;

// How the player has arranged his seat. His next ship takes it over, wherever a jump leads.
struct SeatSettings {
    enum Observer { FromShip = 0, FromTower = 1, FromExternTower = 2 };
    enum ViewMode { CockpitView = 0, OutsideView = 1 };
    int observerType = FromShip;
    int viewMode = OutsideView;
    int behaviour = Views::Chase; // of the outside view, 0 to 5
    int currentTowerIndex = -1;
    int showsRadar = 1; // 0: only the picture of what is selected
    int radarRange = 0; // see RadarBall::Ranges
    bool mouseSteers = true;
};

// The player's ship: a ship like any other, and a seat in it. What the seat has to do in a frame is a list of
// steps in ship_tarn.cpp over its parts: the views, the sight, the triggers, the warnings, the sounds ...
//
// Whoever serves the player's keys calls the parts: ship.triggers.Hold(Weapon::Primary, true).
class ShipTarn : public SpeakingShip, public SeatSettings {
public:
    explicit ShipTarn(RunningGame& game);
    ~ShipTarn() override;

    bool IsPlayer() const override { return true; }
    bool IsLost() const override { return destroyed; }
    bool IsEnemy(const LiveObject& other) const; // of those whom the display shows
    bool KnowsHeight() const;                    // over a planet, or near an asteroid

    float GetArmourCoef() const override { return armourCoef; }
    float GetDamageCoef() const override { return damageCoef; }
    float armourCoef = 2; // what hits it is divided by this
    float damageCoef = 1; // what it hits suffers so much more
    static constexpr float LeastCoef = 0.001f;

    bool destroyed = false;

    // ---- Where the player looks from

    int manualSwitchViewMode = 1; // 0: films and scripts have the view
    SeatSettings LeaveSeat();     // for his next ship
    void TakeOver(const SeatSettings& settings) { static_cast<SeatSettings&>(*this) = settings; }

    bool IsCockpitView() const { return viewMode == CockpitView; }
    void SetViewMode(int mode) { views.Enter(mode); }
    void SetBehaviour(int newBehaviour) { behaviour = newBehaviour; }

    N5mMatrix GetViewMatrix() const { return views.GetViewMatrix(); } // from the ship's frame into the eye
    N5mMatrix GetCockpitMatrix() const { return views.GetCockpitMatrix(); } // of the eye in the cockpit
    N5mMatrix GetProjectionMatrix() const { return views.GetProjectionMatrix(); }
    virtual float GetOutsideZoom() const { return views.GetZoom(); } // radians to add to the field of view
    FilmView* GetFilmView() override;
    float GetFilmFieldOfView() const { return views.ShowsFilm() ? views.film.fov : -1; } // else -1
    void ShakeFromExplosion(const TVector<double>& position, float radius) {
        views.ShakeFromExplosion(position, radius);
    }
    CabinaBase* GetCabin() const { return cabin.get(); } // null for ships without one
    bool ShowsCabin() const { return cabin && observerType == FromShip && IsCockpitView(); }
    const N5mVector& GetCockpitPlace() const { return cockpitPlace; } // of the eyes

    // Its towers. The view from one is like that along its barrel.
    bool EnterNextTower(); // false without a tower that works
    void LeaveTower();
    Cannon* GetMannedCannon() const;

    // ---- Input

    void MoveMouse(const N5mVector& by); // X, Y and the wheel
    void ToggleAutoMouseMode();          // between steering and pointing
    void SteerByMouse(bool on) { mouseSteers = on; }
    bool IsSteeredByMouse() const { return mouseSteers; } // else it points at the cockpit's windows
    void OnCallEnded();
    virtual bool UsesMouseSteering() const { return mouseSteers || views.IsOrbit(); }
    void CenterCursor();
    virtual void SetPointerPosition(float x, float y) { sight.cursor = {x, y, 0}; } // per cent of the screen
    virtual N5mVector GetCursorPosition() const { return sight.cursor; }
    void PointAt(float x, float y) { pointer = {x, y, 0}; } // per cent of the screen, while it doesn't steer
    N5mVector GetPointer() const { return mouseSteers ? sight.cursor : pointer; } // what the mouse moves
    void KeepCursor() { keptCursor = sight.cursor; } // while the mouse turns the eye
    void RestoreCursor() { sight.cursor = keptCursor; }
    virtual void StopWeapons() { triggers.LetGo(); }
    void HeedHandsAnew(); // who else had the ship gives it back, or takes it
    bool MayFire() const;
    N5mVector GetWantedTurn() const;                                         // by mouse or joystick
    enum CursorChoice { Nothing, Objects, Parts } selectsByCursor = Nothing; // in each frame
    void SelectByCursor();
    double lastEnemyKey = -10;                                  // seconds of game time
    float joystickYaw = 0, joystickPitch = 0, joystickRoll = 0; // -1 to 1

    // ---- Drawing

    virtual void RenderCockpit(const N5mMatrix& matrix); // what is seen of it farther away than the next:
    bool IsInside() const;                               // who looks out of its cabin or one of its towers
    void CoverInside();                                  // where it will hide what is outside
    void RenderInside();                                 // sees that from very near, before everything else
    virtual void RenderOverlay();
    void DrawTowerHud();
    std::vector<CabinaBase::ScreenSpot> FindScopes() const; // the radar and the target's picture
    ScreenView GetScreenView() const; // out of the ship, or out of the gun tower in which the player sits
    virtual void DrawPager();
    CallerFace caller{app};
    void NextRadarRange();

    // ---- Its life

    void TakeSeat(); // as soon as it is loaded, before the first picture out of it
    void Update() override;
    void UpdateSprings(float step) override;
    void ReloadWeapons() override;
    void Repair() override;
    void Explode() override { OnDestroyed(); }
    void PlaceOnGround() override;

    // In a saved game: what the player looks from and at.
    void SaveView(Storage& storage) const;
    void LoadSelection();

    Views views;
    Sight sight;
    Triggers triggers;
    Warnings warnings;
    FlightHints hints;
    SeatSounds sounds;
    Strain strain;

    // ---- What is heard of the ship

    void SilenceAlarms(); // until its next frame

    void OnShotLanded() override;
    bool OnCollision(const N5mVector& impactVelocity, const RayHit& hit) override;
    void OnWeaponEmptied(Weapon& weapon) override { triggers.OnEmptied(weapon); }
    void OnWeaponEmpty(Weapon&) override { sounds.Play(SeatSounds::WeaponEmpty); }
    void OnDisabledWeaponFire(Weapon&) override { sounds.Play(SeatSounds::DamagedWeapon); }
    void OnWeaponFired(Weapon& weapon) override;
    void OnMissileLockReleased(Weapon&) override { warnings.OnLockReleased(); }
    void OnPowerSystemCharge() override;
    void OnUnderAttack(LiveObject&) override { warnings.OnAimedAt(); }
    void OnAttackedBy(LiveObject& attacker) override { warnings.AddAttacker(attacker); }
    bool IsHunted() const override { return warnings.HasAttackers(); }
    void OnAttackEnded(LiveObject& attacker) override { warnings.RemoveAttacker(attacker); }
    void OnAutopilotReleased() override;
    void OnAutopilotEngaged() override;
    void OnLandingGearMoving() override { sounds.Play(SeatSounds::Gear); }
    void OnFormationReached() override { sounds.Play(SeatSounds::Formation); }
    void OnAttackOver() override { triggers.ChooseAtStart(); }
    void OnShieldHit() override;
    void OnDocked() override;
    void OnTakingOff() override;
    void OnAttached() override;
    void ShowSystemDamage(int system, bool on) override;
    void AccumulateAlert(float strength) override;
    void InitFromDescription(dmLocationObject* record) override;
    void SaveToDescription() override;

protected:
    void OnDestroyed() override;

private:
    void DrawTowerInside();

    // ---- Steps of a frame
    void MakeCabin(const std::string& shipFile);
    void RestoreView();
    void ShowHelpKey() const;
    void ManTower(int index); // its gunner has a rest
    void FreeTower();         // he takes over
    void LeaveBrokenTower();
    void CoolDown(float time);
    void ShakeStick();
    void Steer();
    int FindSteered() const;
    void MoveGear();
    void LoseDisplay();

    bool HasTowerWeapons() const;
    bool HasForceFeedback() const;

    // What the player's hands turn now, unless it is one of the ship's towers: those have numbers from 0 on.
    enum { SteersNothing = -3, SteersTowerOutside, SteersShip };
    int steered = SteersShip;

    bool seated = false;
    const bool beginsGame; // no saved one
    bool mentionsPanel;    // when it is first of use, unless the player has found it
    N5mVector cockpitPlace;
    std::unique_ptr<CabinaBase> cabin;
    std::unique_ptr<N5tScene> towerInside; // from the first look out of it
    std::unique_ptr<Scopes> scopes;        // from the first picture on
    N5mVector keptCursor{50, 50, 0};
    N5mVector pointer{50, 50, 0}; // while the mouse doesn't steer; per cent of the screen
    float overheat = 0;           // above 1 the engines suffer
    double landedAt = -1000;      // game time, in seconds
};

// The mouse moves the cursor and doesn't steer.
bool IsPointing(const RunningGame& game);
