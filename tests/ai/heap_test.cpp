/*
 * Sends twenty ships to one point, checks that none has got into another's hull, then turns them
 * away and checks that all come free. The test registers Press under its name so that orders can
 * ask for it; each Press steers its ship to Centre, or away from it once isOver is set, the one
 * flag that they share. Hulls are judged by rays against the model and not by the distance of the
 * ships.
 */
#include "ai/ai_ship_task.h"
#include "engine/render/node.h"
#include "objects/physics/model_tests.h"
#include "tests/ai/fights.h"

// Ships that all want to be in the same place.

namespace {

const TVector<double> Centre = Battlefield::At(0, 0, 0);
bool isOver = false; // everybody turns away

class Press : public AIShipTask {
public:
    using AIShipTask::AIShipTask;
    const char* GetTypeName() const override { return "Press"; }
    bool Step() override {
        const N5mVector inwards = (Centre - GetShip().GetPosition()).ToFloat();
        TurnToward(WithLength(isOver ? -inwards : inwards, 1));
        GetShip().GetEngine(FwdPlanetary).current = 25;
        return true;
    }
};

// Whoever leaves a closed surface by every way is inside.
bool IsInside(const TVector<double>& place, const Ship& ship) {
    // Each is about 40 m long and has to reach out of the hull, or a place inside would count as
    // outside.
    constexpr N5mVector ways[] = {{3, 40, 2}, {40, 5, 2}, {-2, 4, -40}};
    return std::ranges::all_of(ways, [&](const N5mVector& way) {
        RayHit hit;
        return IntersectModel(ship, *ship.GetModelNode(), place, place + Widen(way), hit) &&
               hit.normal.DotWith(way) > 0;
    });
}

bool HasPointsInside(const Ship& ship, const Ship& other) {
    // Ships whose spheres don't meet are sorted out first, which spares them the rays.
    if ((ship.GetPosition() - other.GetPosition()).Length() > ship.GetRadius() + other.GetRadius())
        return false;
    for (int i = 0; i < ship.GetCollisionPointCount(); ++i) {
        N5mVector point, start, end;
        ship.GetCollisionPoint(i, {}, point, start, end);
        if (IsInside(ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), point)), other))
            return true;
    }
    return false;
}

} // namespace

TEST_F(Fights, ShipsInAHeapStayOutsideEachOtherAndCanLeave) {
    RegisterAIShipTask({"Press", [](std::uint32_t priority, AIShipTaskEvents* listener) {
                            return std::unique_ptr<AIShipTask>(new Press(priority, listener));
                        }});
    // It is a global, so a second run in the same process would find it true.
    isOver = false;
    field->game.clock.fixedStep = 0.05f;
    std::vector<Ship*> ships;
    // They stand in a grid of 40 m: the first 18 fill two layers, the last two begin a third.
    // Number 0 starts 69 m from Centre, so it has to press inwards to be within 60 m later.
    for (int i = 0; i < 20; ++i) {
        ships.push_back(&field->Add("Ship Kestrel", std::to_string(i).c_str(), Friend,
                                    field->At(40 * (i % 3) - 40, 40 * (i / 3 % 3) - 40, 40 * (i / 9) - 40),
                                    "'Press', {}"));
        ships.back()->GetShipRecord()->GodsMode = 1;
    }
    int frame = 0;
    const auto countInside = [&] {
        int count = 0;
        for (const Ship* one : ships)
            for (const Ship* other : ships)
                count += one != other && HasPointsInside(*one, *other);
        return count;
    };
    field->Fight(12, [&] {
        // Just each 20th frame is looked at, since countInside goes through 380 ordered pairs.
        EXPECT_TRUE(++frame % 20 != 0 || countInside() == 0) << frame;
        return false;
    });
    const auto isAway = [](const Ship* ship) { return (ship->GetPosition() - Centre).Length() > 60; };
    EXPECT_TRUE(std::ranges::none_of(ships, isAway));
    isOver = true;
    field->Fight(60, [&] { return std::ranges::all_of(ships, isAway); });
    EXPECT_TRUE(std::ranges::all_of(ships, isAway));
    EXPECT_EQ(countInside(), 0);
}
