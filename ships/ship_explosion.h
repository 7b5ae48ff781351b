#pragma once

#include "effects/flame_particles.h"
#include "engine/core/task.h"
#include "objects/flight/ship_prototype.h"
#include "objects/physics/physical_object.h"

#include <memory>
#include <vector>

class ArtificialObject;
class GameScene;
class PhysicsSolver;
class Ship;

// A piece of a model that flies on by itself, until the explosion that threw it is over.
class ShipPart : public PhysicalObject, public Collidable {
public:
    // A group node, drawn around its own middle.
    ShipPart(GameScene& game, N5tNode& node, float radius);

    void LeaveSolver() override;
    void UpdateSprings(float step) override; // gravity
    bool IsMoving() const override { return true; }
    CollisionKinds GetCollisionMask() const override; // it sinks
    float GetRadius() const override { return size; }

    bool GetBounds(TVector<double>& centre, double& radius) const override;
    bool CollidesWith(PhysicalObject&) override { return false; } // they bounce off others, and do no harm
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds kinds) override;

    void PassShips() { passesShips = true; } // or it would lie on the one that has lost it
    void SetOnFire();
    void Burn(float life, float time); // at a part of its life, 0 to 1

    void Draw(float scale); // where the player's ship is the middle of the scene
    void DrawFire();

private:
    N5tNode& node;
    const N5mVector middle; // of the node, in its own space
    const float size;
    bool passesShips = false;
    std::unique_ptr<FlameParticles> fire;
};

// Breaks a ship, or a part of it, into the groups of its model. Small pieces fly faster, large ones turn
// slowly and burn. The detail settings can do without pieces of ships.
class ShipExplosion : public N5aTask {
public:
    // All below the root; the whole model when it is null. The pieces take over the velocity.
    ShipExplosion(Ship& ship, N5tNode* root, float speed);
    // Of any other object. Something must hold its model as long as there are pieces of it.
    ShipExplosion(LiveObject& object, N5tNode& root, float speed, PhysicsSolver* solver,
                  std::shared_ptr<void> model, bool isWhole);
    ~ShipExplosion() override;

    void Update() override;
    void Render(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t pass) override;

    static bool IsWanted(const GameScene& game); // of ships

    int GetPartCount() const { return static_cast<int>(parts.size()); } // for tests

private:
    void Break(LiveObject& object, N5tNode& root, float speed, PhysicsSolver* solver, bool throwsAtPlayer);
    void Throw(LiveObject& object, N5tNode& node, float share, float speed, PhysicsSolver* solver,
               bool atPlayer);

    const GameScene* const settings;            // null: it is no ship
    const bool isWhole;                         // one that is no ship
    const bool isLost = false;                  // by a ship that flies on
    const float lifetime = isWhole ? 150 : 30;  // seconds
    std::shared_ptr<void> model;                // holds it
    std::vector<WeakReference<ShipPart>> parts; // tasks, too
    float elapsed = 0;                          // seconds
};

// Breaks a part off a placed object, or the whole object: then the pieces are there for long. When nodes of
// its model have "Obl" in their names only what hangs below those becomes pieces of the whole.
void BreakObject(ArtificialObject& object, N5tNode& root, float speed, bool isWhole);
