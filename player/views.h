#pragma once

#include "player/cameras.h"
#include "ships/film_view.h"

#include <memory>

class ShipTarn;
struct SeatSettings;

// The player's eyes: in the cockpit, behind the ship, round it, in one of its towers, in a film, and round
// the wreck when all is over. ShipTarn keeps which of them it is; here is where they stand and look.
class Views : public FilmView {
public:
    explicit Views(ShipTarn& ship)
        : ship(ship) {}

    // Behaviours of the outside view.
    enum : int { HorizonOrbit = 0, Fixed = 1, FreeOrbit = 2, Sway = 3, Chase = 4, ShipOrbit = 5 };
    bool IsOrbit() const; // the mouse turns the eye instead of the ship

    void Load(std::string_view shipFile); // its section "Camera"

    // ---- Steps of a frame
    void Look(float time);                                 // by the player's keys
    void LookAtEdge(const N5mVector& pointer, float time); // of the screen, in per cent of it
    void Settle(float time);                               // after everything has moved

    void FollowSpeed(float time); // in each step of the physics

    // ---- Matrices, from the ship's frame into the eye
    N5mMatrix GetViewMatrix() const;
    N5mMatrix GetCockpitMatrix() const;
    N5mMatrix GetProjectionMatrix() const;
    float GetZoom() const; // radians that speed adds to the field of view

    // ---- Changes
    void Next(); // cockpit, chase, the two orbits
    bool NextTower();
    void Enter(int mode);
    void Reset();                   // at once where it wants to be
    void Turn(const N5mVector& by); // as the mouse moves: the orbits, the wreck's camera
    bool IsLookingAhead() const;    // else there is no sight, and weapons don't fire
    void ShakeFromExplosion(const TVector<double>& position, float radius);
    void LoseShip();
    void RegainShip() { wreckCamera.reset(); }
    bool ShowsWreck() const { return wreckCamera != nullptr; }

    // ---- Films
    void BeginFilm() override;
    void EndFilm() override;
    bool ShowsFilm() const override { return filmActive; }
    void LeaveFilmIn(SeatSettings& settings) const; // as they will be after it

    // What the keys for looking around ask for: -1, 0 or 1.
    int observePitch = 0, observeYaw = 0;
    bool observeCentre = false; // while its key is held
    float shake = 0;

    struct OutsideCamera { // metres and radians
        float baseDistance = 45, height = 5;
        float spaceAngle = 0, landAngle = 0;                 // of the look
        float spaceAnglePosition = 0, landAnglePosition = 0; // of the place
        float startHeight = 2000, endHeight = 0;
        float deviation = 0.2f, slaking = 0.95f; // of the sway
    };

private:
    bool IsInCockpit() const;
    bool MayTurnHead() const; // there, and behind the ship
    void TurnHead(float time);
    float MixByHeight(float inSpace, float onLand) const;
    float GetDistance() const;
    void FollowFilm();
    N5mVector GetTrail() const;
    N5mMatrix GetOutsideMatrix(const N5mVector& trail) const;
    N5mMatrix GetOutsideView() const;
    N5mVector FindFreePlace() const;
    void PlaceOutside();
    void TellScripts(const char* from, const char* to) const;

    ShipTarn& ship;
    OutsideCamera outside;
    float distance = 45; // of the orbits
    float orbitYaw = 0, orbitPitch = 0;
    float headYaw = 0, headPitch = 0; // see MayTurnHead
    bool headReturns = false;         // until it is turned again
    bool mouseSteered = true;         // in the last frame
    float zoom = 0;
    N5mVector sway;     // pitch, yaw and lift
    float rollSway = 0; // what steering adds to the bank

    N5mVector wanted, offset; // of the eye, in the ship's frame
    N5mVector jolt;           // where a shake moves it now
    float sinceJolt = 0;      // seconds

    bool filmActive = false;
    int modeBeforeFilm = 1, behaviourBeforeFilm = Chase;
    std::unique_ptr<WreckCamera> wreckCamera;
};
