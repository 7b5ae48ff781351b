#pragma once

#include "engine/core/vector.h"
#include "player/screen_view.h"
#include "weaponry/shot_target.h"

#include <optional>

class Collidable;
class ShipTarn;
class Weapon;

// What the player aims at. The mouse moves a cursor, by which the ship turns; the weapons aim ahead, or where
// an enemy that is near the cursor will be when the shots arrive.
class Sight {
public:
    explicit Sight(ShipTarn& ship)
        : ship(ship) {}

    void Load(); // the game's settings

    // ---- The cursor: per cent of the screen, 50 and 50 is straight on

    void Move(const N5mVector& by);
    void Centre() { cursor = {50, 50, 0}; }
    N5mVector cursor{50, 50, 0};
    N5mVector GetSteering() const; // by how much it turns the ship: yaw and pitch

    // ---- The aim, worked out once a frame

    void Aim(float time);
    const ShotTarget& GetTarget() const { return target; }       // of the primary weapons
    const ShotTarget& GetFarTarget() const { return farTarget; } // what lies straight ahead
    N5mVector GetScreenPlace() const;                            // of the sight, per cent
    // Where the chosen torpedo or bomb would come down, over ground.
    const std::optional<TVector<double>>& GetFall() const { return fall; }

    // How wide the pictures of the sight and of the mouse are, in parts of the screen.
    float GetWidth() const;
    float GetMouseWidth() const { return radii.mouse * 0.02f; }

    enum State { Plain, OnTarget, Hit };
    State GetState() const { return hitTime > 0 ? Hit : onTarget ? OnTarget : Plain; }
    void ShowHit() { hitTime = 0.5f; }     // a shot has met something
    float GetTurn() const { return turn; } // radians: it turns while there is something to shoot at

    // Where the player fights from: his seat, a turret of his ship, or the guns of a port.
    struct Post {
        const ShipTarn* ship;
        ScreenView view;
        TVector<double> place;
        N5mVector velocity;
        Collidable* own;      // isn't in the way
        const Weapon* weapon; // he aims with it; null without one
        bool isHelm = true;   // where the ship is steered, and its missiles are fired

        ScreenView::Place Project(const TVector<double>& position) const; // in the location
    };
    Post FindPost() const;

private:
    std::optional<TVector<double>> FindFall() const;
    void AimAhead(const Post& post);
    void AimAtEnemy(const Post& post, float time);

    struct Radii {                                            // per cent of the screen
        float usual = 5, whileItMoves = 2, held = 12.5f;      // within which an enemy is aimed at
        float sight = 1, sightWhileItMoves = 2, mouse = 1.5f; // of the pictures
    };

    ShipTarn& ship;
    Radii radii;
    ShotTarget target, farTarget;
    std::optional<TVector<double>> fall;
    LiveObjectPointer held;    // the enemy that the sight held in the last frame
    TVector<double> heldPlace; // and where that was
    bool onTarget = false;     // something is ahead, in reach
    float turn = 0;
    float hitTime = 0; // seconds
};

// What an input from -50 to 50 makes of steering, beside the zone in the middle that does nothing (as wide as
// both its halves).
float ShapeSteering(float input, float zone, float power, float strength);

// Where something will be when a shot meets it: from the gunner, who moves too. False when no shot can.
bool PredictHit(const N5mVector& way, const N5mVector& velocity, float shotSpeed, N5mVector& place);

// The mark that shows this place comes out of the target (0) as it gets into reach (1).
float FadeLead(float lead, bool isInReach, float time);

// What one shoots at: ships, vehicles, mines and towers, not what they guard.
bool IsFighter(const LiveObject& object);
