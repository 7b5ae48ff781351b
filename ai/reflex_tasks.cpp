/*
 * For a few seconds a pilot rolls away from a missile, swings round to a pursuer or stares at a
 * ship, by writing the engines' currents directly, at times several times over their maximum.
 * Start saves the currents from one channel on, each Step marks those engines as not working and
 * drives them anew, and the destructor gives them back; so Start has to run before the first Step.
 * Each task adds up its age from the frame times and completes after 3 or 5 seconds at the latest.
 */
#include "ai/ai_ship.h"
#include "ai/task_makers.h"
#include "engine/core/random.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"

#include <algorithm>
#include <cmath>

// What a pilot does without thinking: for some seconds he works the engines by hand, harder than they are
// meant to turn.

namespace {

constexpr float Fear = 0.1f; // for each second

struct Push {
    int channel;
    N5mVector direction; // in the ship's frame
};
// Where the nose goes: x to the right, y up. As z is 0, the part of a direction that lies ahead or
// behind asks for no turn.
constexpr Push Turns[] = {
    {PitchUp, {0, 1, 0}}, {PitchDown, {0, -1, 0}}, {YawLeft, {-1, 0, 0}}, {YawRight, {1, 0, 0}}};
constexpr Push Slides[] = {
    {EngineUp, {0, 1, 0}}, {EngineDown, {0, -1, 0}}, {EngineLeft, {-1, 0, 0}}, {EngineRight, {1, 0, 0}}};

class Reflex : public AIShipTask {
public:
    using AIShipTask::AIShipTask;
    // `first` stays at EngineChannelCount until TakeEngines, so a reflex that was never started
    // gives nothing back. Only `current` was saved; `working` comes back as true.
    ~Reflex() override {
        for (int channel = first; owner && channel < EngineChannelCount; ++channel) {
            GetShip().GetEngine(channel).current = before[channel];
            GetShip().GetEngine(channel).working = true;
        }
    }

    bool IsRefusable() const override { return true; }

protected:
    // From this channel on they are the reflex's own, and are given back as they were.
    void TakeEngines(int firstChannel) {
        first = firstChannel;
        for (int channel = first; channel < EngineChannelCount; ++channel)
            before[channel] = GetShip().GetEngine(channel).current;
    }
    void HoldEngines() {
        for (int channel = first; channel < EngineChannelCount; ++channel)
            GetShip().GetEngine(channel).working = false;
    }
    // By a part of what the engine can.
    void Drive(int channel, float part) {
        ShipEngine& engine = GetShip().GetEngine(channel);
        // Nothing limits the part: 3 gives three times the maximum.
        engine.current = part * engine.maximum;
    }
    // Shares the turn among four channels and sets those that face away to 0. {0.6, 0.8, 0} with
    // strength 3 gives YawRight 1.8 and PitchUp 2.4 times their maximum, PitchDown and YawLeft
    // nothing.
    void TurnInto(const N5mVector& direction, float strength) {
        owner->helm.LeaveToReflex();
        for (const Push& turn : Turns)
            Drive(turn.channel, std::max(direction.DotWith(turn.direction), 0.0f) * strength);
    }
    float GetTime() const { return GetShip().game.clock.frameTime; }

    float before[EngineChannelCount] = {};
    float age = 0; // seconds

private:
    int first = EngineChannelCount;
};

// "AntiRocket": rolls about and slides down, so that a missile passes.
class AntiRocket final : public Reflex {
public:
    using Reflex::Reflex;

    const char* GetTypeName() const override { return "AntiRocket"; }

    void Start() override {
        TakeEngines(PitchUp);
        GetShip().GetOrientation().Inverse(back);
    }

    bool Step() override {
        Ship& ship = GetShip();
        HoldEngines();
        ship.Accelerate(false);
        ship.AccumulateAlert(Fear);
        N5mQuaternion turned; // since the start
        ship.GetOrientation().MultiplyNormalized(turned, back);
        // The roll is driven for 1.5 seconds, the slide only for the first of them; after that the
        // slide engines have their old currents back while the roll goes on.
        if (age <= RollTime)
            Drive(rollsLeft ? RollLeft : RollRight, RollEffort * ship.GetEngineEfficiency());
        else
            RollOut(turned);
        if (age < SlideTime)
            Slide(turned);
        else
            for (const Push& slide : Slides)
                ship.GetEngine(slide.channel).current = before[slide.channel];

        age += GetTime();
        // Within about 26 degrees, as the cosine is above 0.9, and hardly rolling. The attitude
        // alone wouldn't do: a fast roll passes through upright, too.
        const bool isUpright =
            ToWorld(turned, {0, 1, 0}).y > 0.9f && std::abs(ship.GetAngularVelocity().z) < 0.1f;
        // At 50 metres a second this is below 150 metres. The reflex then ends at once, even in
        // the middle of the roll.
        const bool dives = ship.altitude < 3 * ship.GetSinkingSpeed(); // by now
        if (age > 3 || dives || (age > RollTime && isUpright))
            status = Completed;
        return true;
    }

private:
    static constexpr float RollTime = 1.5f, SlideTime = 1; // seconds
    static constexpr float RollEffort = 3;

    // The nearer it is to its first attitude, the slower it rolls.
    void RollOut(const N5mQuaternion& turned) {
        Ship& ship = GetShip();
        const float angle = std::acos(std::clamp(ToWorld(turned, {1, 0, 0}).x, -1.0f, 1.0f));
        N5mVector turning = ship.GetAngularVelocity();
        // The first call fixes the angle and the rate from which the slowing is reckoned. The
        // floor of 0.001 keeps the division below from being one by 0.
        if (!rollsOut) {
            rollsOut = true;
            firstAngle = std::max(angle, 0.001f);
            firstRate = turning.z;
        }
        // If it began with 2 radians to go at 4 a second, it rolls at 2 a second when 1 radian is
        // left. Pitch and yaw keep their rates.
        turning.z = std::clamp(angle / firstAngle, -1.0f, 1.0f) * firstRate;
        ship.SetAngularVelocity(turning);
        for (const int channel : {RollLeft, RollRight})
            ship.GetEngine(channel).current = ship.GetEngine(RollLeft).maximum;
    }

    // The push keeps its direction while the ship rolls: the engines' directions turn with the
    // ship, and whichever points that way takes over. For straight down that is EngineDown at
    // first and EngineUp after half a roll.
    void Slide(const N5mQuaternion& turned) {
        const N5mVector way = WithLength({rollsLeft ? -1.0f : 0.0f, -1, 0}, 1);
        const float strength = GetShip().GetEngineEfficiency() * owner->GetLevelData().strife;
        for (const Push& slide : Slides)
            Drive(slide.channel, std::max(way.DotWith(ToWorld(turned, slide.direction)), 0.0f) * strength);
    }

    const bool rollsLeft = RandomNumber() % 2 == 0;
    N5mQuaternion back; // from the location into the attitude at the start
    bool rollsOut = false;
    float firstAngle = 0, firstRate = 0; // where it began to
};

// "AntiTail": turns round to whoever is behind.
class AntiTail final : public Reflex {
public:
    using Reflex::Reflex;

    const char* GetTypeName() const override { return "AntiTail"; }

    void Start() override {
        // Step scales the saved forward currents, so these have to be among the channels taken.
        TakeEngines(FwdPlanetary);
        start = GetShip().GetOrientation();
    }

    bool Step() override {
        Ship& ship = GetShip();
        HoldEngines();
        ship.AccumulateAlert(Fear);
        const auto see = [&](const N5mVector& axis) {
            return ToBody(ship.GetOrientation(), ToWorld(start, axis));
        };
        const N5mVector left = see({-1, 0, 0}), down = see({0, -1, 0}), behind = see({0, 0, -1});
        const float turned = behind.z; // from -1 to 1, where it has come round
        for (const int channel : {RollLeft, RollRight})
            Drive(channel, 0);
        // Up to halfway round no roll is asked for. Then the ship is rolled level: not at all if
        // its old down is still below it (down.y = -1), with 4 times the maximum if that is
        // overhead (down.y = 1). From 0.8 on the turning is only damped.
        if (turned > 0.8f)
            Settle(turned, down);
        else if (turned > 0)
            Drive(left.x < 0 ? RollLeft : RollRight, (down.y + 1) * 2);
        // The earlier thrust fades as the turn begins and returns at its end: whole at -1, half at
        // -0.95, none from -0.9 to 0.8, half at 0.9, whole at 1.
        const float throttle = turned < -0.9f ? (-turned - 0.9f) * 10 : std::max(turned - 0.8f, 0.0f) * 5;
        for (const int channel : {FwdPlanetary, FwdOrbital})
            ship.GetEngine(channel).current = before[channel] * throttle;

        constexpr float notYet = -0.99f;
        // Within about 8 degrees of the first heading, what was behind has hardly any x or y and
        // gives no clear side to turn to, so the ship pitches up. Later the strength falls as it
        // comes round: 2 at halfway, 0.2 at 0.9.
        if (turned < notYet)
            TurnInto({0, 1, 0}, 3);
        else
            TurnInto(WithLength({behind.x, behind.y, 0}, 1), (1 - turned) * 2);
        age += GetTime();
        if (age > 3)
            status = Completed;
        return true;
    }

private:
    void Settle(float turned, const N5mVector& down) {
        // The base falls from 1 at 0.8 to 0.5 at 0.9. With the frame time in the exponent, damping
        // doesn't depend on the frame rate: at 0.9, half of the turning is left after 0.05
        // seconds.
        const float kept = std::pow((1 - turned) * 5, 20 * GetTime());
        N5mVector turning = GetShip().GetAngularVelocity();
        turning.x *= kept;
        turning.y *= kept;
        // Until the ship is nearly level its roll runs on, as that has yet to bring it there.
        if (down.y < -0.9f)
            turning.z *= kept;
        GetShip().SetAngularVelocity(turning);
        if (turned > 0.97f)
            status = Completed;
    }

    N5mQuaternion start;
};

// "WatchTarget": keeps the nose on the ship that is nearest to the middle of the view.
class WatchTarget final : public Reflex {
public:
    using Reflex::Reflex;

    const char* GetTypeName() const override { return "WatchTarget"; }
    bool MustReactAtOnce() const override { return true; }

    void Start() override {
        TakeEngines(PitchUp);
        double nearest = 0;
        for (DynamicShip* ship : AllCollection<DynamicShip>::Array) {
            const double distance = (ship->GetPosition() - GetShip().GetPosition()).LengthSquared();
            // Among ships in view the distance decides. `nearest` starts at 0, so the first one is
            // taken without comparison. The ship itself is ruled out before IsInView, since the
            // way to itself has no length.
            if (ship != &GetShip() && IsInView(*ship) && (target.IsNull() || distance < nearest)) {
                nearest = distance;
                target = ship;
            }
        }
    }

    bool Step() override {
        HoldEngines();
        age += GetTime();
        // The target is chosen only in Start. If none was in view then, the reflex ends in its
        // first Step.
        if (target.IsNull() || age > 5) {
            status = Completed;
            return false;
        }
        GetShip().AccumulateAlert(Fear);
        // The push fades as the nose comes round: a target 10 degrees to the right gives YawRight
        // about half its maximum, one dead ahead nothing.
        TurnInto(See(*target.Get()), 3);
        return true;
    }

private:
    N5mVector See(const LiveObject& object) const {
        const N5mVector way = (object.GetPosition() - GetShip().GetPosition()).ToFloat();
        return ToBody(GetShip().GetOrientation(), WithLength(way, 1));
    }
    bool IsInView(const LiveObject& object) const {
        const N5mVector seen = See(object);
        const auto isWithin = [&](float aside, float most) {
            return std::abs(std::atan2(aside, seen.z)) < most;
        };
        return seen.z > 0 && isWithin(seen.x, 0.7853982f) && isWithin(seen.y, 0.5890486f);
    }

    LiveObjectPointer target;
};

} // namespace

std::unique_ptr<AIShipTask> MakeAntiRocket(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<AntiRocket>(priority, listener);
}
std::unique_ptr<AIShipTask> MakeAntiTail(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<AntiTail>(priority, listener);
}
std::unique_ptr<AIShipTask> MakeWatchTarget(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<WatchTarget>(priority, listener);
}
