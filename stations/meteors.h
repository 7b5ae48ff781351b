#pragma once

#include "effects/sheath.h"
#include "engine/core/matrix.h"
#include "engine/core/octave_noise.h"
#include "engine/core/quaternion.h"
#include "engine/core/task.h"
#include "objects/physics/collidable.h"

#include <memory>
#include <span>
#include <vector>

class GameScene;
class Ship;
struct MeteorShower;

// Rocks that stream past the player's ship, as densely as the mission wants it. They hit the ship, and can be
// shot. In air they burn. The settings name their models, [Meteors] model0, model1 ..., and describe the fire
// of each: [MeteorFire0] ...
class Meteors : public N5aTask, public Collidable {
public:
    explicit Meteors(GameScene& game);

    int Count() const { return static_cast<int>(count); }
    const TVector<double>& GetPosition(int index) const {
        return rocks[static_cast<std::size_t>(index)].place;
    }

    float GetShake() const { return shake; } // 1 when one hits the ship, nothing a second later

    void Update() override;
    void Render(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t pass) override;

    bool CollidesWith(PhysicalObject&) override { return false; } // it finds what it hits by itself
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds kinds) override;
    void OnHit(const WeaponHit& hit) override;

private:
    struct Rock {
        TVector<double> place;
        N5mVector velocity, spin; // radians per second
        N5mQuaternion turn;
        N5mVector radii; // metres: no two look the same
        float size;      // the largest of them
        std::size_t kind;
        bool wasSeen = false, isInView = false;
    };

    struct Kind {
        Kind(const std::string& model, const std::string& settings, const std::string& fireSection);

        N5tScene scene;
        const Sheath::Prototype fireType;
        AtmosphereFire fire;
    };

    std::span<Rock> GetFlying() { return std::span(rocks).first(count); }
    Ship* GetShip() const; // null while there is nobody to stream past
    const MeteorShower* GetShower() const;
    void LoadKinds();
    void Add(const Ship& ship, const MeteorShower& shower, float time);
    bool Move(Rock& rock, Ship& ship, const MeteorShower& shower, float time); // false when it is over
    static bool HasLeftView(Rock& rock);                                       // in the last picture
    void Burst(const Rock& rock);
    void Draw(const Rock& rock, const N5mMatrix& place, float opacity, float heat);

    GameScene& game;
    std::vector<std::unique_ptr<Kind>> kinds; // read when the first one comes
    std::vector<Rock> rocks; // behind the first ones: those that have gone, and wait to be used again
    std::size_t count = 0;   // of those that fly
    NoiseTable noiseTable;   // of how fast they come, by the frame's time
    float shake = 0;
    bool fillsSpace = true; // those of the first frame are everywhere, later ones come from afar
    bool isDrawn = false;   // since the last frame
};
