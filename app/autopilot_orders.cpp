/*
 * Turns the player's autopilot orders into tasks of his ship's AI and tells him the outcome by
 * sound or pager. An order usually settles its target first, then clears the running tasks through
 * EndOrder, starts the new task and passes the result to Answer or AnswerAboutTarget. The
 * selection is shared state: ChooseTarget and FlyIntoSelected may change it, so the order of
 * reading it matters. Every function here needs a player ship.
 */
#include "app/autopilot_orders.h"

#include "ai/ai_ship.h"
#include "app/game_app.h"
#include "engine/core/string_table.h"
#include "mission/mission.h"
#include "objects/artificial_object.h"
#include "objects/object_reference.h"
#include "objects/scenario.h"
#include "player/ship_tarn.h"
#include "player/surroundings.h"
#include "player/target_keys.h"
#include "world/selection.h"

#include <algorithm>

namespace {

LiveObject* FindTarget() {
    const dmLocationObject* record = GetSelectedWorldObject();
    return record ? FindObjectByDescription(*record) : nullptr;
}

// Whoever has chosen nothing means what the mission has marked.
LiveObject* ChooseTarget(ShipTarn& ship) {
    // This changes the selection itself, and the goal may turn out to be a point, so callers read
    // the selected point only afterwards.
    if (!GetSelectedWorldObject() && !GetSelectedWorldPoint())
        SelectTarget(ship, TargetKey::Goal);
    return FindTarget();
}

// What he would meet on his way straight down.
dmLocationObject* FindPlaceBelow(const ShipTarn& ship) {
    constexpr double wide = 3000; // metres
    constexpr float floating = 50;
    const double height = ship.GetPosition().Length();
    dmLocationObject* found = nullptr;
    // The search starts with its limit as the nearest distance: half the altitude, at most 3000 m.
    // From 4000 m up it reaches 2000 m to the side, and from 6000 m on the full 3000 m.
    double nearest = std::min(wide, 0.5 * ship.altitude);
    for (const LiveObject* const object : AllCollection<LiveObject>::Array) {
        const auto* const placed = dynamic_cast<const ArtificialObject*>(object);
        dmLocationObject* const record = placed ? placed->GetDescription() : nullptr;
        // Hidden, hostile and airborne objects are passed over, and so is whatever stands higher
        // than 50 above the ground.
        if (!record || !record->ShowInHud || record->Hostility == Enemy || !placed->IsOnGround() ||
            placed->place.altitude > floating)
            continue;
        const TVector<double> place = placed->GetPosition();
        // The ship's position is scaled to the place's distance from the origin, so height drops
        // out and only the way across remains. The radius is taken off: 900 m from the middle of a
        // place with radius 200 counts as 700, and right above it the value is negative.
        const double aside =
            (ship.GetPosition() * (place.Length() / height) - place).Length() - placed->GetRadius();
        if (aside >= nearest)
            continue;
        nearest = aside;
        found = record;
    }
    return found;
}

// One order takes the place of another, and the panel in which it was chosen stays. An order that can't be
// obeyed changes nothing: a ship that was being landed would fall.
void EndOrder(GameApp& game) {
    // Read before the tasks are cancelled, so that what counts is how the player was steering when
    // he gave the order.
    const bool points = IsPointing(game);
    FreeAutopilot(game);
    if (points)
        game.playerShip->SteerByMouse(false);
}

// Whether it obeys or not is heard.
void Answer(GameApp& game, bool obeys) {
    ShipTarn& ship = *game.playerShip;
    if (obeys) // in a wing also a broken one does
        return;
    // A working autopilot that refuses gives only the refusal sound; a broken one also reports its
    // damage on the pager.
    if (ship.IsSystemWorking(AutopilotSystem))
        return game.PlayRefusal();
    ship.sounds.Play(SeatSounds::AutopilotFail);
    ship.Answer("pager_onAutopilotDamaged");
}

// All that was to do is done, and the next mission hasn't begun.
bool IsBetweenTasks(const Scenario& scenario) {
    const Mission* const mission = scenario.GetMission();
    // The check for an empty list is needed because none_of is true for it, and a mission without
    // goals would pass as finished.
    return mission && !mission->goals.empty() && std::ranges::none_of(mission->goals, &MissionTask::IsOpen);
}

// Without a target most orders mean nothing.
void AnswerAboutTarget(GameApp& game, bool obeys) {
    Answer(game, obeys);
    if (!FindTarget() && !GetSelectedWorldPoint() && game.scenario)
        game.playerShip->Answer(IsBetweenTasks(*game.scenario) ? "pager_no_task" : "pager_no_target");
}

} // namespace

void FreeAutopilot(GameApp& game) {
    if (game.playerShip->GetAI().GetTaskCount() > 0)
        game.playerShip->GetAI().CancelAllTasks();
}

void TakeStick(GameApp& game) {
    // The count has to be read before FreeAutopilot clears the tasks, or the message would come
    // every time.
    if (game.playerShip->GetAI().GetTaskCount() == 0)
        game.playerShip->Answer("pager_autopilot_off");
    FreeAutopilot(game);
}

void FlyToSelected(GameApp& game) {
    AIShip& pilot = game.playerShip->GetAI();
    const LiveObject* object = ChooseTarget(*game.playerShip);
    const SelectedWorldPoint* point = GetSelectedWorldPoint();
    // The running order ends only if there is somewhere to go and the autopilot works; otherwise
    // the ship carries on with it.
    if ((object || point) && game.playerShip->IsSystemWorking(AutopilotSystem))
        EndOrder(game);
    // An object goes before a point, and with neither the order counts as refused.
    AnswerAboutTarget(game, object ? pilot.StartFollow(*object) : point && pilot.FlyToPoint(point->position));
}

static void LandBelow(GameApp& game) {
    ShipTarn& ship = *game.playerShip;
    if (ship.IsSystemWorking(AutopilotSystem))
        EndOrder(game);
    const bool obeys = ship.GetAI().StartLandingBelow();
    Answer(game, obeys);
    if (obeys)
        ship.Answer("pager_lands_below");
}

void FlyIntoSelected(GameApp& game) {
    AIShip& pilot = game.playerShip->GetAI();
    // Must be read before ChooseTarget, which may itself select the mission's goal and so hide
    // that the player chose nothing.
    const bool hasChosen = GetSelectedWorldObject() || GetSelectedWorldPoint();
    const LiveObject* object = ChooseTarget(*game.playerShip);
    // Only without a choice of his own, and with a goal that is missing or lies high above, is a
    // place below sought instead.
    if (!hasChosen && pilot.HasLandBelow() && (!object || IsHighAbove(game, object->GetPosition()))) {
        // The place found replaces the goal as the selection. If that yields no object, LandBelow
        // takes over and answers by itself.
        SelectWorldObject(FindPlaceBelow(*game.playerShip));
        object = FindTarget();
        if (!object)
            return LandBelow(game);
    }
    const SelectedWorldPoint* point = GetSelectedWorldPoint(); // a race's start
    if ((object || point) && game.playerShip->IsSystemWorking(AutopilotSystem))
        EndOrder(game);
    AnswerAboutTarget(game,
                      object ? pilot.StartApproach(*object) : point && pilot.FlyToPoint(point->position));
    // The first task shows what became of the approach: if it is a plain flight to the object, the
    // pager says by name that there is no dock.
    const AIShipTask* const task = pilot.GetTask(0);
    if (object && task && std::string_view(task->GetTypeName()) == "FlyToObject" && game.scenario)
        game.scenario->pager.AddAtOnce(
            FillIn(Localise("pager_no_dock"), GetShownName(*object->GetDescription()).View()));
}

void JoinSelectedWing(GameApp& game) {
    AIShip& pilot = game.playerShip->GetAI();
    const LiveObject* const target = FindTarget();
    const auto* leader = dynamic_cast<const Ship*>(target);
    // Asked before EndOrder, so a refusal leaves the current order running. Unlike the flying
    // orders, this one doesn't fall back on the mission's goal.
    const bool joins = leader && pilot.MayJoinWingOf(*leader);
    if (joins) {
        EndOrder(game);
        pilot.JoinWingOf(*leader);
    }
    AnswerAboutTarget(game, joins);
    // Without a target AnswerAboutTarget has already said what is wrong, so this is only for a
    // target whose wing can't be joined.
    if (target && !joins)
        game.playerShip->Answer("pager_no_wing");
}

// It heeds the keys for up and down, also those that he holds already.
void LandHere(GameApp& game) {
    ShipTarn& ship = *game.playerShip;
    // Both requests are noted before the landing starts and put back at the end, whether it was
    // obeyed or not.
    const bool up = ship.GetEngine(EngineUp).request, down = ship.GetEngine(EngineDown).request;
    // The fault is taken from the state before the attempt, and it is told only if the autopilot
    // works, as Answer already reports a broken one.
    const AIShip::LandingFault fault = ship.GetAI().FindLandingFault();
    const bool obeys = ship.GetAI().StartAutoLanding();
    Answer(game, obeys);
    if (!obeys && ship.IsSystemWorking(AutopilotSystem))
        ship.Answer(fault == AIShip::LandingFault::TooHigh   ? "pager_landing_high"
                    : fault == AIShip::LandingFault::TooFast ? "pager_landing_fast"
                                                             : "pager_landing_without_air");
    ship.RequestEngine(EngineUp, up);
    ship.RequestEngine(EngineDown, down);
}
