/*
 * Plays a ball game in empty space, from a field without a ball to a ball that is taken away. The
 * field and the ball are each a record in the place and a task in the game, and pilots refer to
 * them by the record's name. The test is one long story: later steps use the field, the ball and
 * the posted events that earlier ones left behind, so their order matters.
 */
#include "stations/ball_game.h"
#include "tests/ai/fights.h"
#include "world/ball.h"

// The attackers fly behind the ball and drive it into a goal with their guns.
TEST_F(Fights, PlayersOfABallGameScore) {
    const auto enter = [this](LiveObject* object, dmLocationObject* record) {
        field->game.AddTask(object);
        object->InitFromDescription(record);
    };
    auto stadium = std::make_unique<dmFootballField>();
    stadium->Name = "Stadium";
    stadium->Dimensions = {3000, 4000, 1000};
    stadium->GateWidth = 0.4f;
    dmLocationObject* const place = field->place.AddObject(std::move(stadium));
    // Only the field's record exists now, not its object, so the pilot gets an order that he can't
    // carry out yet.
    Ship& early = field->Add("Ship Kestrel", "Early", Neutral, field->At(0, 900, 3000),
                             "'Football', {'Field' => 'Stadium'}");
    field->Fight(0.5); // the field isn't there yet
    auto* const pitch = new GameField(field->game);
    enter(pitch, place);
    pitch->SetPosition(field->At(0, 0, 0));
    field->Fight(60);
    EXPECT_LT((early.GetPosition() - pitch->GetCentre()).Length(), 801) << "he waits for a ball";
    EXPECT_LT(early.GetSpeed(), 2);
    field->Remove(early);
    auto* const ball = new Ball(field->game);
    auto record = std::make_unique<dmBall>();
    record->Name = "Ball";
    record->Field = "Stadium";
    enter(ball, field->place.AddObject(std::move(record)));
    ball->SetPosition(pitch->GetCentre());

    // It flies away from whoever shoots at it, also when a shot is through it within a frame.
    for (const double away : {300, 311, 322, 333}) {
        SCOPED_TRACE(away);
        Ship& shooter =
            field->Add("Ship Kestrel", "Shooter", Neutral, field->At(0, 0, 500 - away), "", 3, {"Boot"});
        field->Fight(3, [&] {
            shooter.GetWeapons()[0].Fire(ShotTarget(ball->GetPosition()));
            return ball->GetVelocity().Length() > 0;
        });
        // The shooter looks along z, so a push away from him is a positive one.
        EXPECT_GT(ball->GetVelocity().z, 0);
        field->Remove(shooter);
        ball->Restart(pitch->GetCentre());
        field->Fight(6);
    }

    using Guns = std::vector<const char*>;
    for (const Guns& guns : {Guns{"Boot", "Boot"}, Guns{}}) { // or they fly into it
        SCOPED_TRACE(guns.size());
        std::vector<Ship*> players;
        for (const int team : {0, 1}) {
            const std::string order = "'Football', {'Field' => 'Stadium', 'Ball' => 'Ball', 'Team' => " +
                                      std::to_string(team) + ", 'Role' => 1}";
            players.push_back(&field->Add("Ship Kestrel", team ? "Guest" : "Host", team ? Friend : Enemy,
                                          field->At(400 * team, team ? 900 : -900, 500), order, 3, guns));
        }
        // Events pile up over the whole test, so only a rise above these counts belongs to this
        // round.
        const int goals = CountEvents("Goal"), hits = CountEvents("BallHit");
        EXPECT_LT(field->Fight(200, [&] { return CountEvents("Goal") > goals; }), 200);
        EXPECT_EQ(CountEvents("BallHit") > hits, !guns.empty());
        // The last round's players stay, and the next pilot joins them.
        if (guns.empty())
            break;
        for (Ship* player : players)
            field->Remove(*player);
    }

    Ship& last = field->Add("Ship Kestrel", "Last", Friend, field->At(0, 900, 500),
                            "'Football', {'Field' => 'Stadium'}");
    field->Fight(1);
    EXPECT_EQ(last.GetAI().GetTaskCount(), 1);
    // Fetched while the ball is still in the game, because the record must be removed after the
    // task.
    dmLocationObject* const lost = ball->GetDescription();
    field->game.RemoveTask(ball);
    field->place.RemoveObject(lost);
    field->Fight(1);
    EXPECT_EQ(last.GetAI().GetTaskCount(), 0) << "there is nothing to play with";
}
