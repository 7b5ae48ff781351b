/*
 * Selects a target for a key or for what lies under the cursor. Each function goes through the
 * known objects, offers those that fit to a Choice, which keeps the nearest, and passes the winner
 * to Select, which changes the game's selection. The keys measure distance in space from the
 * sight's post; the cursor functions project places onto the screen through Cursor. Only the key
 * for enemies keeps something between calls, the time it was last pressed, to step on to the next
 * one.
 */
#include "player/target_keys.h"

#include "ai/wing.h"
#include "game/running_game.h"
#include "objects/artificial_object.h"
#include "objects/multitarget_object.h"
#include "objects/object_reference.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/model_tests.h"
#include "player/ship_tarn.h"
#include "player/surroundings.h"
#include "stations/station_kinds.h"
#include "world/selection.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace {

// What the display may show of the player's surroundings.
dmLocationObject* GetKnownRecord(const LiveObject& object, const ShipTarn& ship) {
    // The player's own ship is never a target.
    dmLocationObject* record = &object != &ship ? object.GetDescription() : nullptr;
    return record && record->ShowInHud ? record : nullptr;
}

// The nearest offered so far. What away measures is up to the caller: squared metres, depth or
// distance on the screen, but the same for all offers to one Choice.
struct Choice {
    dmLocationObject* record = nullptr;
    int part = MultitargetObject::None;
    double away = 0;

    void Offer(dmLocationObject* other, int otherPart, double otherAway) {
        // The first offer is taken whatever its distance; of two equally near ones the earlier
        // stays.
        if (!record || otherAway < away)
            *this = {other, otherPart, otherAway};
    }
};

void Select(const Choice& choice) {
    // With nothing found the old selection stays.
    if (choice.record)
        SelectWorldObject(choice.record, choice.part);
}

bool Fits(TargetKey key, const ShipTarn& ship, const LiveObject& object, const dmLocationObject& record) {
    const bool isShip = record.kind == ObjectKind::Ship;
    switch (key) {
    case TargetKey::Enemy:
        return record.Hostility == Enemy && IsFighter(object);
    case TargetKey::EnemyPart:
        return record.Hostility == Enemy && (isShip || record.kind == ObjectKind::Station);
    // Asks the warnings, not the hostility, so an attacker of any side fits.
    case TargetKey::Attacker:
        return isShip && ship.warnings.IsAttacker(object);
    case TargetKey::EnemyCruiser:
        return record.Hostility == Enemy && record.kind == ObjectKind::Station;
    case TargetKey::FriendlyDock: {
        const auto* exterior = dynamic_cast<const Exterior*>(&object);
        // A friendly station fits only while its check points are enabled.
        return record.Hostility == Friend && exterior && exterior->CheckPointsEnabled();
    }
    case TargetKey::WingLeader: {
        const auto* leader = dynamic_cast<const Ship*>(&object);
        return record.Hostility == Friend && leader && Wing::FindLedBy(*leader);
    }
    case TargetKey::Goal: // what a mission has marked
        return record.flags & dmLocationObject::SelectedBold;
    }
    return false;
}

// How far before the eye something is; below 0 when it isn't seen near the cursor. What fills so much of the
// picture lies near it nearly everywhere, so it comes behind everything else that is seen.
class Cursor {
public:
    // Added to a depth, it keeps the order among large things but puts them after all others.
    static constexpr float BehindAll = 1e9f;

    // The pointer counts in hundredths of the screen. The post is taken once, so all objects are
    // judged from the same view.
    explicit Cursor(const ShipTarn& ship)
        : ship(ship)
        , place(ship.GetPointer() * 0.01f)
        , post(ship.sight.FindPost()) {}

    // Whether a body stands between the eye and an object. What is behind a gate isn't seen through it.
    bool IsHiddenBy(LiveObject& body, const LiveObject& object) const {
        N5tNode* const model = body.IsInstantiating() ? nullptr : body.GetModelNode();
        if (!model)
            return false;
        N5mMatrix fromEye;
        // The inverse of the view gives the eye in the ship's own axes; it is turned into the
        // world's and added to the ship's position.
        const TVector<double> eye =
            ship.GetPosition() +
            Widen(ToWorld(ship.GetOrientation(), N5mMatrix::Inverse(fromEye, post.view.view).t));
        auto* const way = dynamic_cast<ArtificialObject*>(&body);
        RayHit hit;
        // A hit within the object's own radius doesn't hide it, or things standing on the body
        // would vanish: with a radius of 20, a hit 15 away is ignored, one 300 away counts.
        return (way && way->TestCrossing(eye, object.GetPosition(), false)) ||
               (IntersectModel(body, *model, eye, object.GetPosition(), hit) &&
                (hit.point - object.GetPosition()).Length() > object.GetRadius());
    }

    // On the screen; below 0 when it isn't seen there.
    float GetWayAside(const TVector<double>& position) const {
        const ScreenView::Place at = post.Project(position);
        // Both parts must lie between 0 and 1. Straight under the cursor gives 0, so callers have
        // to accept that as seen.
        const bool isSeen = at.depth > 0 && std::abs(at.x - 0.5f) < 0.5f && std::abs(at.y - 0.5f) < 0.5f &&
                            !IsBehindPlanet(ship.app, position);
        return isSeen ? std::hypot(at.x - place.x, at.y - place.y) : -1;
    }

    // Its frame may be made larger by the reach, for whoever has just missed it.
    float GetDepth(const TVector<double>& position, float radius, float filling = 1, float reach = 1) const {
        const ScreenView::Place at = post.Project(position);
        if (at.depth <= 0)
            return -1;
        const float size = GetFrameSize(post.view, radius, at.depth);
        // A frame of size 0.06 reaches 0.03 to each side and 0.04 up and down; with a reach of 2.5
        // it is 0.075 and 0.1.
        const bool isNear =
            std::abs(at.x - place.x) <= reach * size / 2 && std::abs(at.y - place.y) <= reach * size * 2 / 3;
        if (!isNear || IsBehindPlanet(ship.app, position))
            return -1;
        // At depth 2000, a size of 0.4 with a filling of 0.3 gives 2000 plus BehindAll.
        return size < filling ? at.depth : at.depth + BehindAll;
    }

    // On the screen.
    bool IsLarge(const LiveObject& object) const {
        constexpr float small = 0.08f;
        const auto [middle, radius] = FindFramedPlace(object);
        const float depth = post.Project(middle).depth;
        return depth > 0 && GetFrameSize(post.view, radius, depth) > small;
    }

private:
    const ShipTarn& ship;
    const N5mVector place; // parts of the screen
    const Sight::Post post;
};

// Gives act only objects that have a record the display may show.
template <class Act>
void ForEachKnown(const ShipTarn& ship, Act act) {
    for (std::uint32_t i = 0; i < AllCollection<LiveObject>::Array.Count(); ++i)
        if (LiveObject& object = *AllCollection<LiveObject>::Array[i];
            dmLocationObject* record = GetKnownRecord(object, ship))
            act(object, *record);
}

} // namespace

// How far away the enemy is behind whom the next one is wanted; below 0 when the nearest is.
static double FindRefused(ShipTarn& ship, const TVector<double>& post) {
    constexpr double moment = 1.5; // seconds
    const double now = ship.app.clock.gameTime;
    // The time is stored with each press, so presses at 10, 11 and 12 seconds go on from one enemy
    // to the next, although the first is 2 seconds old by then.
    const bool isAgain = now - std::exchange(ship.lastEnemyKey, now) < moment;
    const dmLocationObject* const record = isAgain ? GetSelectedWorldObject() : nullptr;
    const LiveObject* const object = record ? FindObjectByDescription(*record) : nullptr;
    // Squared, as SelectTarget compares it. If the selected object is no longer a fitting enemy,
    // -1 lets the nearest win.
    return object && Fits(TargetKey::Enemy, ship, *object, *record)
               ? (object->GetPosition() - post).LengthSquared()
               : -1;
}

bool SelectTarget(ShipTarn& ship, TargetKey key) {
    Choice nearest, next;
    const TVector<double> post = ship.sight.FindPost().place;
    // Calling FindRefused also notes the time, so it must happen once for each press and for no
    // other key.
    const double refused = key == TargetKey::Enemy ? FindRefused(ship, post) : -1;
    const auto offer = [&](dmLocationObject& record, const TVector<double>& position,
                           int part = MultitargetObject::None, bool isDestroyed = false) {
        const double away = (position - post).LengthSquared();
        nearest.Offer(&record, part, away);
        // With enemies at 100, 200 and 300 metres and the first refused, only squares above 10,000
        // are offered, and 200 wins.
        if (away > refused && !isDestroyed)
            next.Offer(&record, part, away);
    };
    ForEachKnown(ship, [&](LiveObject& object, dmLocationObject& record) {
        if (!Fits(key, ship, object, record))
            return;
        if (key == TargetKey::EnemyPart)
            ForEachPart(object, [&](int part, const MultitargetObject::TargetPoint& point) {
                offer(record, point.position, part, point.destroyed);
            });
        else
            offer(record, object.GetPosition());
    });
    // Next is empty after the farthest enemy, or when all parts left are destroyed; then it starts
    // again from the nearest.
    Select(next.record ? next : nearest);
    return nearest.record != nullptr;
}

// Seen from far away, things that stand together are one: what a mission has marked is meant then. So it is
// when the mouse, which turns the ship, has just slipped off its small frame onto something large behind it.
bool SelectTargetByCursor(ShipTarn& ship) {
    // A marked object at 1000 counts as 900 and so wins over another at 950.
    constexpr float together = 0.9f; // of the way
    constexpr float slipped = 2.5f;  // frames
    const Cursor cursor(ship);
    std::vector<std::pair<LiveObject*, float>> found; // with their depths
    Choice missed;
    ForEachKnown(ship, [&](LiveObject& object, dmLocationObject& record) {
        const bool isMarked = record.flags & dmLocationObject::SelectedBold;
        if (record.kind == ObjectKind::LandscapeObject && record.OnGround && !isMarked)
            return; // woods and houses
        const auto [middle, radius] = FindFramedPlace(object);
        // Marked objects count as large only when their frame fills the screen, others from 0.3 of
        // it.
        const float depth = cursor.GetDepth(middle, radius, isMarked ? 1 : 0.3f),
                    beside = isMarked ? cursor.GetDepth(middle, radius, 1, slipped) : -1;
        // Collected first, because whether one is hidden depends on all the others.
        if (depth > 0)
            found.emplace_back(&object, isMarked ? depth * together : depth);
        else if (beside > 0)
            missed.Offer(&record, MultitargetObject::None, beside);
    });
    Choice nearest;
    for (const auto& [object, depth] : found) {
        const bool isMarked = object->GetDescription()->flags & dmLocationObject::SelectedBold;
        const auto hides = [&cursor, object = object](const auto& other) {
            // Only what counts as large can hide others. The limit is scaled too, since a large
            // marked object had its whole depth multiplied.
            return other.second >= Cursor::BehindAll * together && other.first != object &&
                   cursor.IsHiddenBy(*other.first, *object);
        };
        // Being hidden costs a ray for each large body, so it isn't tested for marked ones.
        if (isMarked || !std::ranges::any_of(found, hides)) // marks are seen through everything
            nearest.Offer(object->GetDescription(), MultitargetObject::None, depth);
    }
    const LiveObject* const behind = nearest.record ? FindObjectByDescription(*nearest.record) : nullptr;
    // The mark just missed wins only if it is nearer than a large thing under the cursor. With
    // nothing there, it isn't taken.
    if (missed.record && missed.away < nearest.away && behind && cursor.IsLarge(*behind))
        nearest = missed;
    Select(nearest);
    return nearest.record != nullptr;
}

// Needs no aim: of all goals seen on the screen, the one nearest to the cursor is taken, however
// far away it is.
void SelectGoalByCursor(ShipTarn& ship) {
    const Cursor cursor(ship);
    Choice nearest;
    ForEachKnown(ship, [&](LiveObject& object, dmLocationObject& record) {
        if (!Fits(TargetKey::Goal, ship, object, record))
            return;
        if (const float aside = cursor.GetWayAside(FindFramedPlace(object).middle); aside >= 0)
            nearest.Offer(&record, MultitargetObject::None, aside);
    });
    Select(nearest);
}

// Takes parts of any known object, whatever its side and whether destroyed or not; the one nearest
// to the eye wins.
void SelectPartByCursor(ShipTarn& ship) {
    const Cursor cursor(ship);
    Choice nearest;
    ForEachKnown(ship, [&](LiveObject& object, dmLocationObject& record) {
        ForEachPart(object, [&](int part, const MultitargetObject::TargetPoint& point) {
            if (const float depth = cursor.GetDepth(point.position, point.radius); depth > 0)
                nearest.Offer(&record, part, depth);
        });
    });
    Select(nearest);
}
