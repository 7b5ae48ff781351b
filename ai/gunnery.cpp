/*
 * Works out what a pilot can see, how far a moving target gets while a shot flies and how far he
 * misses it. The last two are offsets from the target, in metres.
 */
#include "ai/gunnery.h"

#include "engine/core/random.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/physical_object.h"
#include "ships/ship.h"
#include "weaponry/weapons.h"

#include <cmath>

bool IsInView(const N5mVector& direction) {
    constexpr float widest = 0.70710677f, highest = 0.55557024f; // sines of 45 and 33.75 degrees
    const auto sine = [&](float aside) { return std::abs(aside) / std::hypot(aside, direction.z); };
    // What lies behind has the same sines as what lies ahead, so z must rule it out first.
    return direction.z > 0 && sine(direction.x) < widest && sine(direction.y) < highest;
}

N5mVector DrawDirection() {
    const auto one = [] { return RandomFraction() * 2 - 1; };
    const float x = one(), y = one();
    return WithLength({x, y, one()}, 1);
}

N5mVector GetLead(Ship& ship, const LiveObject& target, float distance) {
    const auto* moving = dynamic_cast<const PhysicalObject*>(&target);
    const float speed = ship.GetWeapons().GetAverageShotSpeed(Weapon::Primary);
    // Over 1000 m at 500 m/s a shot takes 2 s: a target at 30 m/s gets 60 m.
    return moving && speed > 0 ? moving->GetVelocity() * (distance / speed) : N5mVector();
}

N5mVector DrawMiss(float degrees, float distance) {
    constexpr float radians = 0.017453292f;
    // 2 degrees at 1000 m: at most about 35 m.
    return DrawDirection() * (RandomFraction() * std::atan(degrees * radians) * distance);
}
