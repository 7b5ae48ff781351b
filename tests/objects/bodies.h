/*
 * Simple bodies with known shape and mass that stand in for ships and ground in physics tests. Box
 * is the moving part: a test steers it through its public fields, and it notes the steps, contacts
 * and notifications that it gets. SolidSphere and Floor are what others run into, and both answer
 * a segment test with the point, the normal and themselves. A sphere can do both, as it is a Box
 * without corner points.
 */
#pragma once

#include "app/game_app.h"
#include "objects/physics/collidable.h"
#include "objects/physics/physical_object.h"
#include "objects/physics/physics_solver.h"
#include "objects/physics/sphere_tests.h"

#include <functional>
#include <string>
#include <vector>

// A box with a collision point in each corner, or none. It writes down what happens to it.
class Box : public PhysicalObject {
public:
    // Each bit of the corner number picks the sign on one axis, so corner 5 is at +x, -y, +z.
    // Without a side there are no points, and the inertia takes radius 1 so that it doesn't become
    // zero.
    explicit Box(GameApp& game, float side = 2)
        : PhysicalObject(game, "Box", 1) {
        for (int corner = 0; side > 0 && corner < 8; ++corner)
            GetCollisionPoints().Add({corner & 1 ? side / 2 : -side / 2, corner & 2 ? side / 2 : -side / 2,
                                      corner & 4 ? side / 2 : -side / 2});
        SetMass(100);
        SetSphereInertia(side > 0 ? side / 2 : 1);
    }

    bool UpdateControls(float) override {
        if (control)
            control();
        return fineSteps;
    }
    void UpdateSprings(float step) override {
        PhysicalObject::UpdateSprings(step);
        steps.push_back(step);
        // Multiplied by the mass, so that weight is an acceleration whatever the mass is: 10 on
        // 100 kilograms pulls with 1000.
        SetForce(GetForce() + N5mVector{0, -weight * GetMass(), 0});
    }
    bool OnCollision(const N5mVector& velocity, const RayHit& hit) override {
        // struck is still null only before the first contact, so impact keeps that one while
        // struck moves on. A test that wants to record another impact sets struck back to null.
        if (!struck)
            impact = velocity;
        struck = hit.collidable;
        return !refuses;
    }
    void OnCollidableChanged() override { log += "changed "; }
    void OnAttached() override { log += "attached "; }
    void OnDetached() override { log += "detached "; }

    float weight = 0; // metres per second, per second
    bool fineSteps = false;
    bool refuses = false;
    std::function<void()> control;

    std::vector<float> steps;
    Collidable* struck = nullptr; // the last one
    N5mVector impact;             // of the first contact
    std::string log;
};

// A sphere that others can meet. It has no collision points.
class SolidSphere : public Box, public Collidable {
public:
    explicit SolidSphere(GameApp& game, double size)
        : Box(game, 0)
        , size(size) {}

    bool GetBounds(TVector<double>& centre, double& radius) const override {
        centre = GetPosition();
        radius = size;
        return true;
    }
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds) override {
        if (!IntersectSegmentSphere(GetPosition(), size, start, end, hit.point, hit.normal))
            return false;
        hit.collidable = this;
        return true;
    }

    const double size;
};

// Everything below a height.
class Floor : public Collidable {
public:
    explicit Floor(double height = 0)
        : height(height) {}

    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds) override {
        // A start right at the height counts, an end right at it doesn't. So start.y is above
        // end.y whenever the division is reached. From 1 to -3 with height 0 the hit is a quarter
        // of the way along.
        if (start.y < height || end.y >= height)
            return false;
        hit.collidable = this;
        hit.point = start + (end - start) * ((start.y - height) / (start.y - end.y));
        hit.normal = {0, 1, 0};
        return true;
    }

    double height;
};
