#include "stations/ball_game.h"
#include "tests/ai/fights.h"
#include "world/ball.h"

// The attackers fly behind the ball and drive it into a goal with their guns.
TEST_F(Fights, PlayersOfABallGameScore) {
    const auto enter = [this](StaticObject* object, std::unique_ptr<dmLocationObject> record,
                              const char* name) {
        record->Name = name;
        field->game.AddTask(object);
        object->InitFromDescription(field->place.AddObject(std::move(record)));
    };
    auto* const pitch = new GameField(field->game);
    auto stadium = std::make_unique<dmFootballField>();
    stadium->Dimensions = {3000, 4000, 1000};
    stadium->GateWidth = 0.4f;
    enter(pitch, std::move(stadium), "Stadium");
    pitch->SetPosition(field->At(0, 0, 0));
    auto* const ball = new Ball(field->game);
    auto record = std::make_unique<dmBall>();
    record->Field = "Stadium";
    enter(ball, std::move(record), "Ball");
    ball->SetDimensions({30, 30, 30});
    ball->SetPosition(pitch->GetCentre());

    for (const int team : {0, 1}) {
        const std::string order = "'Football', {'Field' => 'Stadium', 'Ball' => 'Ball', 'Team' => " +
                                  std::to_string(team) + ", 'Role' => 1}";
        field->Add("Ship Kestrel", team ? "Guest" : "Host", team ? Friend : Enemy,
                   field->At(400 * team, team ? 900 : -900, 500), order, 3, {"Boot", "Boot"});
    }
    EXPECT_LT(field->Fight(200, [&] { return CountEvents("Goal") > 0; }), 200);
    EXPECT_GT(CountEvents("BallHit"), 0);
}
