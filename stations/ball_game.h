#pragma once

#include "objects/artificial_object.h"

class Ball;

// A box in space in which ships play ball. Its floor lies round the field's place; X is its width, Y its
// length, Z its height. The goals are in the upper halves of both ends. Team 1 attacks the end at -Y, team 0
// the other.
class GameField : public ArtificialObject {
public:
    using ArtificialObject::ArtificialObject;
    ~GameField() override {
        LeaveList();
        Unload();
    }

    const N5mVector& GetSize() const { return size; } // metres
    TVector<double> GetCentre() const;
    N5mVector ToField(const TVector<double>& place) const;
    TVector<double> ToLocation(const N5mVector& place) const;

    // Whether a ball is halfway into a wall, or behind it. Gives the first one's normal, into the field.
    bool HitsWall(const TVector<double>& place, float radius, N5mVector* normal = nullptr) const;
    TVector<double> KeepInside(const TVector<double>& place, float radius) const;

    // Scores when the ball is in a goal: scripts hear "Goal", and the game starts again from the middle.
    void CheckGoal(Ball& ball);

    // ---- For players

    N5mVector GetAttackDirection(int team) const;
    N5mVector GetGoalDirection(int team, const TVector<double>& from) const;
    TVector<double> GetGuardPoint(int team, const TVector<double>& ball) const; // before the own goal
    bool IsInDefence(int team, const TVector<double>& place) const;

    float GetRadius() const override { return N5mVector{size.x / 2, size.y / 2, size.z}.Length(); }
    void InitFromDescription(dmLocationObject* record) override;
    void Update() override;
    void CreateShadow() override;
    void ReleaseShadow() override;
    void Render(DWORD flags, DrawExtra extra) override;

private:
    void DrawMasts(DWORD flags, DrawExtra extra);
    void DrawLight() const;

    N5mVector size{3000, 4000, 1000};
    float gateWidth = 0; // a part of the width
    N5String postFile;
    N5tNode* post = nullptr; // of the model store
    float flashes[2] = {};   // seconds that are left of them, for the goals at -Y and at Y
};

// Flies when ships touch it or shoot it, bounces off the walls and slows down.
class Ball : public ArtificialObject {
public:
    using ArtificialObject::ArtificialObject;
    ~Ball() override { LeaveList(); }

    void Kick(const TVector<double>& from, float strength, LiveObject* ship);
    TVector<double> PredictPosition(float seconds) const;
    void Restart(const TVector<double>& place); // lies there, and can't be kicked for a while
    bool IsActive() const { return restartTime <= 0; }
    GameField* GetField() const;
    LiveObject* GetLastKicker() const { return lastKicker; }
    const N5mVector& GetVelocity() const { return velocity; }

    void InitFromDescription(dmLocationObject* record) override;
    void SaveToDescription() override;
    void Update() override;

private:
    void Fly(const GameField& field, float time);

    N5mVector velocity;                  // metres per second
    float inertia = 0.7f;                // what it loses of its speed in a second
    float interval = 5, restartTime = 0; // seconds
    N5String fieldName;
    mutable LiveObjectPointer field;
    LiveObjectPointer lastKicker;
};
