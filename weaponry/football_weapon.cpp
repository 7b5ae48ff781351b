/*
 * A maser whose shots are meant for a ball in a field. Fire refuses outside of the field; then
 * LookForHit tests each shot against the ball, the walls and the range before it leaves the rest
 * to Maser. A shot that strikes the ball kicks it and posts an event for the scripts, and wherever
 * a shot ends it bursts. Ball and field are looked up among the live objects each time, so no
 * pointer to them has to be kept valid.
 */
#include "weaponry/football_weapon.h"

#include "effects/drawing.h"
#include "effects/mega_explosion.h"
#include "engine/render/node.h"
#include "engine/render/resource_cache.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/object_value.h"
#include "objects/physics/ray_hit.h"
#include "objects/physics/sphere_tests.h"
#include "stations/ball_game.h"
#include "weaponry/flying_frame.h"

template <class Object>
static Object* FindLive() {
    // The first of the type wins, so this suits only what exists once; null if there is none.
    for (LiveObject* object : AllCollection<LiveObject>::Array)
        if (auto* found = dynamic_cast<Object*>(object))
            return found;
    return nullptr;
}

FootballWeapon::~FootballWeapon() { ResourceCache::Instance().ReleaseModel(body); }

void FootballWeapon::LoadLook(const dmWeaponInfo& type) {
    if (!type.Model.IsEmpty())
        body = ResourceCache::Instance().AcquireModel(type.Model.CharPtr());
}

void FootballWeapon::DrawBody(const Shot& shot) const {
    if (!body)
        return;
    const WorldPlace place(GetFlyingFrame(GetOwner(), shot.place, shot.direction));
    body->Draw();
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
    // The whole way since the last look is tested, not just the place, so a fast shot can't jump
    // over the ball between two looks.
    const bool touches =
        ball && SegmentHitsSphere(ball->GetPosition(), ball->GetRadius(), shot.lookedAt, shot.place);
    if (touches)
        KickBall(*ball, shot);
    // Without a ball there is no field either, and the shot bursts at its first look.
    if (!touches && field && !field->HitsWall(shot.place, 0) && shot.travelled < GetRange())
        return Maser::LookForHit(shot);
    Burst(shot.place);
    return true;
}

void FootballWeapon::OnShotHit(const Shot&, const RayHit& hit) { Burst(hit.point); }

void FootballWeapon::Burst(const TVector<double>& place) const {
    MegaExplosion::Start(GetOwner().game, place, 20);
}

void FootballWeapon::KickBall(Ball& ball, const Shot& shot) {
    TVector<double> entry; // in a long frame it is through the ball already
    N5mVector normal;
    TVector<double> from =
        IntersectSegmentSphere(ball.GetPosition(), ball.GetRadius(), shot.lookedAt, shot.place, entry, normal)
            ? entry
            : shot.lookedAt;
    // For a team, the kick comes from the side of the ball that faces away from the goal, wherever
    // the shot has struck.
    if (team != NoTeam && ball.GetField())
        from = ball.GetPosition() - Widen(ball.GetField()->GetGoalDirection(team, ball.GetPosition()));
    // From 0.1 right at the muzzle over 0.55 at half the range to 1 at its end.
    ball.Kick(from, 0.1f + 0.9f * shot.travelled / GetRange(), &GetOwner());
    const N5cHandle event = MakeEvent("BallHit");
    event.Member("ship").Set(MakeObjectValue(GetOwner().GetDescription()));
    N5cVM::Instance()->PostEvent(event);
}
