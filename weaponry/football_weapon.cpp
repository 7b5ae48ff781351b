#include "weaponry/football_weapon.h"

#include "effects/mega_explosion.h"
#include "engine/script/table.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/object_value.h"
#include "stations/ball_game.h"

template <class Object>
static Object* FindLive() {
    for (StaticObject* object : AllCollection<StaticObject>::Array)
        if (auto* found = dynamic_cast<Object*>(object))
            return found;
    return nullptr;
}

bool FootballWeapon::Fire(const ShotTarget& target) {
    const auto* field = FindLive<GameField>();
    if (field && !field->HitsWall(GetOwner().GetPosition(), 0))
        return Maser::Fire(target);
    StopFiring();
    SetStateFor(Refused, 0.6f);
    return false;
}

bool FootballWeapon::LookForHit(Shot& shot) {
    auto* const ball = FindLive<Ball>();
    const GameField* const field = ball ? ball->GetField() : nullptr;
    const bool touches = ball && (shot.place - ball->GetPosition()).Length() < ball->GetRadius();
    if (touches)
        KickBall(*ball, shot);
    const bool isOver = touches || !field || field->HitsWall(shot.place, 0);
    if (!isOver)
        return Maser::LookForHit(shot);
    MegaExplosion::Start(GetOwner().game, shot.place, 20);
    return true;
}

void FootballWeapon::KickBall(Ball& ball, const Shot& shot) {
    TVector<double> from = shot.place;
    if (team != NoTeam && ball.GetField())
        from = ball.GetPosition() - Widen(ball.GetField()->GetGoalDirection(team, ball.GetPosition()));
    ball.Kick(from, 0.1f + 0.9f * shot.travelled / GetRange(), &GetOwner());
    const N5cHandle event = N5cHandle::New<N5cTable>();
    event.Member("type").Set("BallHit");
    event.Member("ship").Set(MakeObjectValue(GetOwner().GetDescription()));
    N5cVM::Instance()->PostEvent(event);
}
