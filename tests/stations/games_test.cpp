/*
 * Sets up a field with a ball beside a known object, then kicks the ball and checks goals and
 * walls at short and long frames. After a restart or a goal the ball ignores kicks until its pause
 * is over, so the tests wait before they count on one.
 */
#include "effects/drawing.h"
#include "stations/ball_game.h"
#include "stations/meteors.h"
#include "tests/stations/site.h"
#include "world/ball.h"

namespace {

class BallGames : public Site {
protected:
    void SetUp() override {
        Site::SetUp();
        const dmLocationObject& neighbour = *game->world->FindObject("Ember Gate");
        // Puts a record at the neighbour's place and hands it to the same location, where Bring
        // can then find it by name.
        const auto add = [&](std::unique_ptr<dmLocationObject> record, const char* name, const char* model) {
            record->Name = name;
            record->Model = model;
            record->Latitude = neighbour.Latitude;
            record->Longitude = neighbour.Longitude;
            record->Altitude = neighbour.Altitude;
            neighbour.location->AddObject(std::move(record));
        };
        auto stadium = std::make_unique<dmFootballField>();
        stadium->Dimensions = {600, 900, 300};
        stadium->GateWidth = 0.4f;
        stadium->GateModel = "models\\FoolballField\\vorotina_01.N5T";
        add(std::move(stadium), "Stadium", "models\\FoolballField\\ygol_01.N5T");
        auto record = std::make_unique<dmBall>();
        record->Field = "Stadium";
        record->Inertia = 0.1f;
        record->Interval = 2;
        add(std::move(record), "Ball", "models\\FootballBall\\Ball_01.N5T");
        field = &Bring<GameField>("Stadium");
        ball = &Bring<Ball>("Ball");
        ball->Restart(field->GetCentre());
        // Just longer than the Interval of 2 seconds, or the first kick would do nothing.
        Wait(2.1f);
        TakeEvents();
    }

    GameField* field = nullptr;
    Ball* ball = nullptr;
};

} // namespace

TEST_F(BallGames, CountGoals) {
    for (const float frame : {0.05f, 0.005f}) {
        SCOPED_TRACE(frame);
        ball->Kick(field->ToLocation({0, -100, 130}), 0.9f, nullptr); // towards the goal at Y, slightly up
        // Ten seconds at most, and less when a goal ends the play.
        for (int i = 0; i < 20 && ball->IsActive(); ++i)
            Wait(0.5f, frame);
        EXPECT_EQ(TakeEvents(), "Goal ");
        EXPECT_LT((ball->GetPosition() - field->GetCentre()).Length(), 0.1);
        ball->Kick(field->ToLocation({0, -100, 150}), 1, nullptr);
        EXPECT_EQ(ball->GetVelocity().Length(), 0) << "not before the pause is over";
        // Lets the pause run out for the next frame length.
        Wait(2.1f, frame);
    }
}

TEST_F(BallGames, KeepTheBallInTheField) {
    // A fixed seed gives the same kicks in each run, so the number in a failure leads back to its
    // kick.
    SeedRandom(3);
    for (int kick = 0; kick < 200; ++kick) {
        ball->Kick(ball->GetPosition() + Widen(SignedRandomVector()), 3, nullptr);
        // Odd kicks get 3 long frames and even ones 30 short ones.
        Wait(0.3f, kick % 2 ? 0.1f : 0.01f);
        // The ball may touch a wall, so one per cent of its radius is left out.
        ASSERT_FALSE(field->HitsWall(ball->GetPosition(), ball->GetRadius() * 0.99f)) << kick;
    }
    Look("field.png", *field, {700, -1300, 600}, {0, 0, 100});
}
