/*
 * Plays whole missions by looking at what is marked and answering with input. Play calls Act again
 * and again, and Act picks one deed by rank: windows, rooms, docking, then enemies, marks,
 * climbing and rest. Deeds press actions through Hold, which remembers what is down, and let
 * frames pass through Wait, which also moves his clock. That clock times his reactions, his
 * patience and his talk, so they don't depend on the speed of the machine. Input goes to a Device
 * if one is set, otherwise to keys and mouse.
 */
#pragma once

#include "ai/ai_ship.h"
#include "ai/wing.h"
#include "app/loading_screen.h"
#include "game/hud.h"
#include "game/input/mouse_settings.h"
#include "interiors/interior.h"
#include "interiors/interior_menu.h"
#include "interiors/room.h"
#include "mission/mission.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "objects/scenario.h"
#include "people/characters.h"
#include "people/dialog.h"
#include "people/phone.h"
#include "ships/ship_docking.h"
#include "ships/ship_systems.h"
#include "tests/games/pilot.h"
#include "weaponry/rockets.h"
#include "weaponry/weapons.h"
#include "world/location.h"
#include "world/selection.h"
#include "world/station.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <optional>
#include <random>
#include <set>
#include <string>

// Tremble is the spread of a normal distribution, so about two of three aims miss by less than
// that on each axis. Reaction is the shortest time between two corrections of the cursor.
struct Hands {
    float tremble = 2;     // per cent of the screen
    double reaction = 0.2; // seconds
};

// What he has in his hands instead of the keys and the mouse.
class Device {
public:
    virtual ~Device() = default;
    // Called when the state of an action changes, not again for each frame that it lasts.
    virtual void Hold(int action, bool down) = 0;
    // The place stays within 45 per cent of the middle, apart from the tremble that is added to
    // it.
    virtual void Steer(float right,
                       float down) = 0; // to a place that is so far beside the middle, in per cent
};

// Somebody who plays for the first time. He looks at what the screen shows: marks and how far away they are,
// the cross to aim at, what he is to do. He answers with the keys and the mouse, and with nothing else.
class Beginner {
public:
    // The same seed gives the same tremble and the same random answers in dialogs.
    Beginner(Player& player, float step, unsigned seed, const Hands& hands = {})
        : player(player)
        , step(step)
        , hands(hands)
        , random(seed) {}

    // The device isn't owned and must live as long as it is set. Change it while nothing is held,
    // as after Play: a release goes to the device that is set at that moment.
    void Take(Device* newDevice) { device = newDevice; } // null: the keys and the mouse

    static GameApp& Game() { return Pilot::Game(); }
    double Now() const { return now; } // seconds that he has played, in the game's time
    static std::string GetTitle() {
        return Game().scenario ? std::string(Game().scenario->GetMissionTitle().View()) : std::string();
    }
    static bool HasLost() { return Game().playerShip && Game().playerShip->destroyed; }

    // So many seconds of the game, but not beyond the end of the mission or of his ship.
    void Play(double seconds) {
        // A new title means that the mission is over. What he holds is released at the end, so the
        // caller gets a ship without pressed keys.
        const std::string title = GetTitle();
        for (const double end = Now() + seconds; GetTitle() == title && !HasLost() && Now() < end;)
            Act();
        LetGo();
    }

    void SaveAndLoad() {
        player.WaitUntil(HearsKeys, 120);
        Press(Action::QuickSave);
        Load();
    }
    void Load() { // what he saved last
        player.WaitUntil(HearsKeys, 120);
        // Waiting before the key makes sure that it is heard, waiting after it that the loaded
        // world is there.
        Press(Action::QuickLoad);
        player.WaitUntil(HearsKeys, 120);
    }

private:
    using Place = ScreenView::Place;

    static bool HearsKeys() { // not in a jump, nor while a game is loaded
        return !Game().requests.startWorld && Game().inGame && Game().playerShip &&
               !Game().loadingScreen->IsRunning();
    }

    // ---- Hands

    void Press(int action) {
        Hold(action, true);
        Wait();
        Hold(action, false);
        Wait();
    }
    void LetGo() {
        // Hold takes the action out of the set, so the first one is another each time and the loop
        // comes to an end.
        while (!held.empty())
            Hold(*held.begin(), false);
    }

    // One decision. The tests at the top come first because the later ones read the ship and the
    // system, which have to exist.
    void Act() {
        if (!Game().playerShip || !Game().starSystem || Game().menu)
            return Wait();
        if (Game().IsPaused())
            return CloseWindow();
        if (const Interior* inside = Game().GetCurrentInterior(); inside && inside->IsInside())
            return ActInside(*inside);
        if (Game().playerShip->GetDocking().HoldsShip())
            return Rest();
        // Phone and fire don't use up the turn, but they may let frames pass. That is why enemy
        // and mark are looked up after them.
        TalkOnPhone();
        PutOutFire();
        if (const LiveObject* enemy = FindEnemy())
            Fight(*enemy);
        else if (const LiveObject* mark = FindMark())
            GoTo(*mark);
        else if (Game().playerShip->altitude < 1500 && Game().playerShip->GetAI().GetTaskCount() == 0)
            Climb(); // who waits near the ground sinks into it
        else
            Rest();
    }

    void CloseWindow() { // which he has read
        if (auto* button = FindButton(Game().hudMenu->GetSystem(), "Go on"))
            player.Click(*button);
        Wait();
    }

    void PutOutFire() {                // a lamp names the key
        constexpr double reaction = 2; // seconds
        // The time is renewed as long as nothing burns. A fire that starts at second 50 is
        // answered after second 52, and again on each turn until it is out.
        if (!Game().playerShip->HasBurningFire())
            lastWithoutFire = Now();
        else if (Now() > lastWithoutFire + reaction)
            Press(Action::ExtinguishFire);
    }

    // One frame of fixed length. The clock counts these steps, so a step of 0.05 makes 20 frames a
    // second whatever the machine needs for them. Frames that pass directly through the player, as
    // in Click, aren't counted.
    void Wait() {
        Game().clock.fixedStepMode = true;
        Game().clock.fixedStep = step;
        const Requests& requests = Game().requests;
        // Changes of scene and rooms are drawn in each frame.
        const bool mustLook =
            requests.returnToMenu || requests.finishInteriorTransition || Game().GetCurrentInterior();
        // One frame in 200 is drawn while he flies. The counter stands first in the condition, so
        // it also runs while he must look.
        const bool blinks = ++frames % 200 && !mustLook; // pictures take most of the time
        Game().framesToSkip = blinks;
        player.Wait();
        now += step;
        Report();
    }
    // With TARN_WATCH set, every ten seconds what he sees.
    void Report() {
        // Read once per process; setting the variable later has no effect.
        static const bool isWatched = std::getenv("TARN_WATCH");
        if (!isWatched || Now() < nextReport || !Game().playerShip || !Game().scenario)
            return;
        nextReport = Now() + 10;
        const ShipTarn& ship = *Game().playerShip;
        const LiveObject *const enemy = FindEnemy(), *const mark = FindMark();
        std::printf("%6.0f s (%.0f)  %6.0f m high, %4.0f m/s, damage %3.0f%%, fuel %3.0f%%, enemy %s %.0f m, "
                    "mark %s %.0f m  [%s] %s\n",
                    Now(), ClockSeconds(), ship.altitude, ship.GetSpeed(), 100 * ship.GetDamageRatio(),
                    100 * ship.GetFuel(), enemy ? enemy->GetDescription()->Name.CharPtr() : "none",
                    enemy ? GetDistance(*enemy) : 0, mark ? mark->GetDescription()->Name.CharPtr() : "none",
                    mark ? GetDistance(*mark) : 0, ReadTask().c_str(),
                    Game().scenario->pager.GetHistory().empty()
                        ? ""
                        : Game().scenario->pager.GetHistory().back().c_str());
        std::fflush(stdout);
    }

    // Does nothing if the action is already in that state, so deeds can state their wishes anew
    // each frame.
    void Hold(int action, bool down) {
        if (down == held.contains(action))
            return;
        // Noted before the device gets it, so that LetGo works with a device as well.
        down ? void(held.insert(action)) : void(held.erase(action));
        if (device)
            return device->Hold(action, down);
        const ActionBindings& bindings = *Game().actionBindings;
        const std::uint32_t state = down ? InputPressed : 0;
        // A binding to a key comes first; without one the action's mouse event is used, counted
        // from 12.
        if (const int key = bindings.FindKeyForAction(action); key >= 0)
            InjectInput(InputKind::Keyboard, std::uint32_t(key), state);
        else
            InjectInput(InputKind::Mouse, std::uint32_t(12 + bindings.FindMouseEventForAction(action)),
                        state);
    }
    // For digits and answers, which are keys and not actions. It goes past the held set and past
    // the device.
    void Type(int key) {
        InjectInput(InputKind::Keyboard, std::uint32_t(key), InputPressed);
        Wait();
        InjectInput(InputKind::Keyboard, std::uint32_t(key), 0);
        Wait();
    }
    // Lets go of everything and brakes down to 10, unless the autopilot has a task and flies by
    // itself.
    void Rest() {
        const bool flies = Game().playerShip && Game().playerShip->GetAI().GetTaskCount() == 0;
        LetGo();
        Hold(Action::Engine_Rev, flies && GetSpeedAhead() > 10);
        Wait();
    }

    // ---- Eyes

    static Place See(const N5mVector& way) { // metres from the ship
        const ShipTarn& ship = *Game().playerShip;
        return ship.GetScreenView().Project(ToBody(ship.GetOrientation(), way));
    }
    // The depth is tested because what lies behind is projected onto the screen too.
    static bool IsNearMiddle(const Place& place, float radius) { // parts of the screen
        return place.depth > 0 && std::hypot(place.x - 0.5f, place.y - 0.5f) < radius;
    }
    // Subtracted before the change to float: far from the origin a float position would lose
    // metres.
    static N5mVector GetWay(const LiveObject& object) {
        return (object.GetPosition() - Game().playerShip->GetPosition()).ToFloat();
    }
    static float GetDistance(const LiveObject& object) { return GetWay(object).Length(); }

    static float GetSpeedAhead() { // who brakes for too long flies backwards
        const ShipTarn& ship = *Game().playerShip;
        return ToBody(ship.GetOrientation(), ship.GetVelocity()).z;
    }
    static bool IsWayBlocked() {
        const ShipTarn& ship = *Game().playerShip;
        // Looks three seconds ahead and 100 further: at 200 that makes 700. The ray follows the
        // nose, not the way the ship drifts.
        const float reach = 100 + 3 * ship.GetSpeed();
        RayHit hit;
        return Collidable::RayCastAll(
            ship.GetPosition(), ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), {0, 0, reach})),
            hit, Game().playerShip, AllCollisionKinds);
    }

    // Returns null if nothing fits. Things without a record or not shown in the display are left
    // out, since a player couldn't see them; of two equally far the first in the list stays.
    template <class Test>
    static const LiveObject* FindNearest(const Test& test) {
        const LiveObject* nearest = nullptr;
        for (const LiveObject* object : AllCollection<LiveObject>::Array)
            if (object != Game().playerShip && object->GetDescription() &&
                object->GetDescription()->ShowInHud && test(*object) &&
                (!nearest || GetDistance(*object) < GetDistance(*nearest)))
                nearest = object;
        return nearest;
    }
    // Ships first, then what doesn't run away.
    static const LiveObject* FindEnemy() {
        // The order outweighs the distance: a hostile ship 7000 away comes before a deposit object
        // at 500.
        const auto find = [](ObjectKind kind, float far) {
            return FindNearest([&](const LiveObject& object) {
                return object.GetDescription()->kind == kind && Game().playerShip->IsEnemy(object) &&
                       GetDistance(object) < far;
            });
        };
        const LiveObject* enemy = find(ObjectKind::Ship, 8000);
        if (!enemy)
            enemy = find(ObjectKind::DepositObject, 4000);
        // Mines count just while he flies himself, because an enemy makes Fight switch the
        // autopilot off.
        if (!enemy && !Game().playerShip->GetAI().GetTaskCount())
            enemy = find(ObjectKind::SpaceMine, 3000);
        if (!enemy)
            enemy = FindNearest([](const LiveObject& object) { return FindMarkedPart(object).has_value(); });
        return enemy;
    }
    // Of a cruiser: where the screen has the marks of a part that he is to break.
    static std::optional<N5mVector> FindMarkedPart(const LiveObject& object) {
        constexpr float far = 6000;
        const auto* const record = dynamic_cast<const dmStation*>(object.GetDescription());
        // The cast is there to call a method that isn't const; the parts are just read. Without
        // parts the loop below doesn't start, so a null record isn't touched.
        const MultitargetObject* const parts =
            record && GetDistance(object) < far ? const_cast<LiveObject&>(object).GetMultitarget() : nullptr;
        std::optional<N5mVector> nearest;
        for (std::uint32_t i = 0; parts && i < record->SelectedSubsystems.Count(); ++i) {
            const auto part = parts->GetTargetPoint(int(record->SelectedSubsystems[i]));
            const N5mVector way = (part.position - Game().playerShip->GetPosition()).ToFloat();
            if (!part.destroyed && (!nearest || way.Length() < nearest->Length()))
                nearest = way;
        }
        return nearest;
    }
    // The one that he has chosen: of those that lie over each other the keys take any.
    static const LiveObject* FindMark() {
        const auto isMarked = [](const LiveObject& object) {
            return (object.GetDescription()->flags & dmLocationObject::SelectedBold) != 0;
        };
        const LiveObject* const chosen =
            FindNearest([&](const LiveObject& object) { return isMarked(object) && IsSelected(object); });
        // Sticks to the selected mark even if another one is nearer, otherwise he would waver
        // between marks close to each other.
        return chosen ? chosen : FindNearest(isMarked);
    }
    static bool IsSelected(const LiveObject& object) {
        return GetSelectedWorldObject() == object.GetDescription();
    }
    static std::string ReadTask() {
        const Mission* const mission = Game().scenario ? Game().scenario->GetMission() : nullptr;
        // The first task that is visible and active wins. The loop runs over a copy, which lives
        // until the loop ends.
        for (const MissionTask& task : mission ? mission->goals : std::vector<MissionTask>())
            if (task.visible && task.state == MissionTask::Active)
                return std::string(task.text);
        return {};
    }

    // ---- Flying. The ship follows the cursor.

    void MoveCursorTo(const Place& place) {
        constexpr float farthest = 45; // per cent of the screen
        // Offsets from the middle. A place at 1.1 and 0.5 gives 60 and 0, which is beyond 45 and
        // gets shortened to 45.
        float x = place.x * 100 - 50, y = place.y * 100 - 50;
        const float away = std::hypot(x, y);
        if (place.depth < 0 || away > farthest) {
            // Behind the ship the projection is mirrored, hence the minus: an offset of 10 becomes
            // -45, the shorter way round. The lower bound avoids a division by zero for a place
            // exactly behind.
            const float part = (place.depth < 0 ? -farthest : farthest) / std::max(away, 0.001f);
            x *= part;
            y *= part;
        }
        if (device)
            return device->Steer(x + Tremble(), y + Tremble());
        // The mouse can just push the cursor, so he sends the difference from where it is now.
        // This local hides the clock of the same name.
        const N5mVector now = Game().playerShip->GetPointer();
        Push(0, 50 + x + Tremble() - now.x);
        Push(4, 50 + y + Tremble() - now.y);
    }
    // Skips the correction until his reaction time is over; the cursor stays where it was and the
    // ship goes on following it.
    void LookAt(const Place& place) {
        if (Now() <= nextLook)
            return;
        nextLook = Now() + hands.reaction;
        MoveCursorTo(place);
    }
    static Place SeeSky() { // while the nose is low, by way of the ship's back
        const ShipTarn& ship = *Game().playerShip;
        const N5mVector up = ship.GetLocalUp();
        // 0.3 is the sine of about 17 degrees above the horizon. Below that, half of the ship's
        // own upward direction is added, which gives the turn a side even when the sky is exactly
        // behind.
        const bool isNoseHigh = ToBody(ship.GetOrientation(), up).z > 0.3f;
        constexpr float far = 10000; // the eye isn't in the middle of the ship
        return See((isNoseHigh ? up : up + ToWorld(ship.GetOrientation(), {0, 0.5f, 0})) * far);
    }
    void Climb() {
        LetGo();
        LookAt(SeeSky());
        const ShipTarn& ship = *Game().playerShip;
        const bool pointsUp = ToBody(ship.GetOrientation(), ship.GetLocalUp()).z > 0.2f;
        const float speed = GetSpeedAhead(); // without any the nose drops
        // Fast enough but pointing low, he neither pushes nor brakes between 60 and 100, and waits
        // for the nose to come up.
        Hold(Action::Engine_Fwd, pointsUp || speed < 60);
        Hold(Action::Engine_Rev, !pointsUp && speed > 100);
        Wait();
    }
    static void Push(std::uint32_t axis, float perCent) {
        // Dividing by the sensitivity makes the cursor go equally far with each setting: 10 per
        // cent at sensitivity 2 are 15 steps. Less than half a step sends nothing.
        if (const long steps = std::lround(perCent * 3 / mouseSettings.sensitivity))
            InjectInput(InputKind::Mouse, axis, std::uint32_t(steps));
    }
    float Tremble() { return std::normal_distribution<float>(0, hands.tremble)(random); }

    // One frame of a fight, except when it must first switch the autopilot off. Aim, engines and
    // triggers are decided from the same look at the enemy.
    void Fight(const LiveObject& enemy) {
        if (Game().playerShip->GetAI().GetTaskCount() > 0)
            return Press(Action::AutopilotFree);
        // The key for enemies is left alone for stations, whose marked parts are aimed at without
        // a selection.
        if (!IsSelected(enemy) && enemy.GetDescription()->kind != ObjectKind::Station)
            Press(Action::SelectEnemy);
        // Compares addresses before the enemy is read again, as the frames of the key press may
        // have removed him.
        if (FindEnemy() != &enemy) // he may have died meanwhile
            return;
        ShipTarn& ship = *Game().playerShip;
        const Weapon* const gun = ship.triggers.GetGun();
        const std::optional<N5mVector> part = FindMarkedPart(enemy);
        const N5mVector way = part.value_or(GetWay(enemy));
        const float away = way.Length();
        // A marked part is aimed at directly, anything else at the point where a shot would meet
        // it.
        const Place place = See(part ? way : FindCross(enemy, gun));
        // What is large is attacked as what stands on the ground: in dives.
        const bool isAhead = IsNearMiddle(place, 0.4f), isBlocked = IsWayBlocked(),
                   isBelow = part || enemy.GetDescription()->OnGround;
        // Whoever is too near can't be aimed at: he flies past first.
        passes = !isBelow && (away < 60 || (passes && away < 500));
        // Two limits keep him from wavering: below 1000 he starts to climb and goes on up to 2200.
        // At 1500 he therefore does what he did before, climbing away or diving in.
        if (isBelow)
            climbs = away < 1000 || isBlocked || (climbs && away < 2200);
        else
            climbs = false;
        // While he passes somebody he aims at the middle, which means straight ahead.
        LookAt(climbs ? SeeSky() : passes ? Place{0.5f, 0.5f, 1} : place);
        // Against ships he pushes when the way is free and he is passing or has the target ahead
        // and beyond 600; dives and climbs need the engine throughout.
        Hold(Action::Engine_Fwd, isBelow || (!isBlocked && (passes || (isAhead && away > 600))));
        // It may sit on a rock, or hang below one: then he tries the other key for a while.
        constexpr double patience = 3; // seconds
        // If he has been stuck since second 10, he goes down from 13 to 16, up from 16 to 19, and
        // then down again. Any speed of 1 or more restarts the count.
        if (ship.GetSpeed() >= 1)
            lastMotion = Now();
        else if (Now() > lastMotion + patience && Now() > sinksUntil + patience)
            sinksUntil = Now() + patience;
        const bool sinks = Now() < sinksUntil;
        Hold(Action::Up, !sinks && (isBlocked || ship.GetSpeed() < 1));
        Hold(Action::Down, sinks);
        // Brakes for an obstacle, for a target out of view or for one nearer than 300, but not
        // below 10. Between 300 and 600 he coasts towards a target ahead.
        Hold(Action::Engine_Rev,
             !isBelow && (isBlocked || (!passes && (!isAhead || away < 300))) && ship.GetSpeed() > 10);
        Hold(Action::PrimaryFire, gun && away < gun->GetRange() && IsNearMiddle(place, 0.2f));
        const Weapon* const launcher = ship.triggers.GetGuidedLauncher();
        // Torpedoes are for marked parts, and just when these are nearly in the middle, closer
        // than for the gun.
        const bool isSure = part && away < 2000 && IsNearMiddle(place, 0.04f);
        // A guided rocket needs a lock, full readiness and the range; either reason is enough to
        // hold the trigger.
        Hold(Action::SecondaryFire, (launcher && launcher->IsLocked() && launcher->GetReadiness() >= 1 &&
                                     away < launcher->GetRange()) ||
                                        (isSure && HasTorpedo()));
        Wait();
    }
    static bool HasTorpedo() {
        Weapons& weapons = Game().playerShip->GetWeapons();
        for (int i = 0; i < weapons.Count(); ++i)
            if (const auto* torpedo = dynamic_cast<const Torpedo*>(&weapons[i]);
                torpedo && torpedo->GetAmmo() > 0)
                return true;
        return false;
    }
    // Where the screen shows him to aim at: metres from the ship.
    static N5mVector FindCross(const LiveObject& enemy, const Weapon* gun) {
        const N5mVector way = GetWay(enemy);
        const auto* const moving = dynamic_cast<const PhysicalObject*>(&enemy);
        // Without a gun, or for something that can't move, the cross lies on the target itself.
        N5mVector cross = way;
        if (gun && moving)
            PredictHit(way, moving->GetVelocity() - Game().playerShip->GetVelocity(), gun->GetShotSpeed(),
                       cross);
        return cross;
    }

    // The autopilot takes him there, and in. Without it he flies himself.
    void GoTo(const LiveObject& mark) {
        if (!Game().playerShip->IsSystemWorking(AutopilotSystem))
            return FlyTo(mark);
        if (Game().playerShip->GetAI().GetTaskCount() > 0)
            return Rest();
        if (!IsSelected(mark)) {
            const Place place = See(GetWay(mark));
            // The ship follows the cursor, so an object at the edge drifts to the middle over the
            // next turns; then the click can hit it.
            MoveCursorTo(place);
            Rest();
            if (IsNearMiddle(place, 0.1f))
                Press(Action::SelectByMouse);
            return;
        }
        const ObjectKind kind = mark.GetDescription()->kind;
        // The leader of a wing is followed instead of approached. The cast throws if an object of
        // kind Ship isn't a Ship.
        if (kind == ObjectKind::Ship && Wing::FindLedBy(dynamic_cast<const Ship&>(mark)))
            return Press(Action::AutopilotWing);
        // Gates, and stations or ports that aren't hostile, are entered at any distance. Other
        // marks get an order just beyond 2000; nearer than that he has arrived and rests.
        const bool letsIn =
            kind == ObjectKind::Gate ||
            ((kind == ObjectKind::Station || kind == ObjectKind::Port) && !Game().playerShip->IsEnemy(mark));
        if (letsIn || GetDistance(mark) > 2000)
            Press(letsIn ? Action::AutopilotFlyInto : Action::AutopilotFlyToObject);
        else
            Rest();
    }

    void FlyTo(const LiveObject& mark) {
        const Place place = See(GetWay(mark));
        LookAt(place);
        // Pushes while the mark is near the middle and brakes above 40 when it is far off; in
        // between he turns without either.
        Hold(Action::Engine_Fwd, IsNearMiddle(place, 0.2f));
        Hold(Action::Engine_Rev, !IsNearMiddle(place, 0.4f) && GetSpeedAhead() > 40);
        Wait();
    }

    // ---- Talking. He asks what he hasn't asked yet.

    template <class Answers>
    std::size_t Choose(const Answers& answers) {
        std::size_t choice = 0;
        while (choice + 1 < answers.size() && said.contains(std::string(answers[choice])))
            ++choice;
        said.insert(std::string(answers[choice]));
        return choice;
    }
    void TalkOnPhone() {
        const PlayerClient* const phone = Game().phone.get();
        // While nobody is on the line the time is pushed forward, so he waits three seconds after
        // a call begins before he presses the key to go on.
        if (!phone || phone->GetLine() != Client::Line::Connected)
            nextWord = Now() + 3; // he reads what is said
        else if (phone->MayBeAnswered())
            Type(Game().actionBindings->FindFreeDigits()[static_cast<std::size_t>(
                std::max(phone->GetDigit(Choose(phone->GetAnswers())), 1) - 1)]);
        else if (Now() > nextWord)
            Press(Action::Phone);
        else
            return;
        nextWord = Now() + 3;
    }

    // ---- In rooms: he goes where his task sends him, talks to whom it names, and leaves.

    void ActInside(const Interior& inside) {
        LetGo();
        InteriorRoom* const room = inside.GetCurrentRoom();
        N5wSystem* const menu = Game().interiorMenu->GetSystem();
        const std::string task = ReadTask();
        const auto isNamed = [&](std::string_view name) {
            // An empty name is ruled out because it would be found in any text.
            return !name.empty() && task.find(name) != std::string::npos;
        };
        if (Dialog* dialog = room ? room->GetStoryPeople()->FindDialog() : nullptr) {
            dialog->MayBeAnswered() ? Type(2 + int(random() % 9)) : Press(Action::AutoMouseMode);
            return;
        }
        for (std::size_t i = 0; room && i < room->people.GetCount(); ++i)
            if (const RoomPeople::Person& person = room->people[i];
                isNamed(person.character.persona.firstName))
                return Click(*room, person);
        const auto* button = FindControl<N5wButtonWithText>(
            menu, [&](const N5wButtonWithText& one) { return isNamed(std::string(one.GetText())); });
        if (!button)
            button = FindButton(menu, "Take off");
        if (button)
            player.Click(*button);
        Wait();
    }
    void Click(const InteriorRoom& room, const RoomPeople::Person& person) {
        const N5mMatrix projection = room.GetProjection();
        constexpr float chest = 1.1f; // metres: somebody may stand before his feet
        // Aims at the chest, goes through the view matrix and divides by the depth. The result is
        // in per cent from the top left: ratios of 0.5 and 0.5 give 75 and 25.
        N5mVector seen = person.character.persona.position + N5mVector{0, 0, chest};
        seen.TransformPointSelf(room.GetViewMatrix());
        player.Click(50 + 50 * seen.x * projection.x.x / seen.z, 50 - 50 * seen.y * projection.y.y / seen.z);
        player.Wait(10);
    }

    Player& player;
    Device* device = nullptr;
    const float step; // seconds of a frame
    const Hands hands;
    int frames = 0;
    std::mt19937 random;
    // Holds exactly what has been pressed through Hold and not yet released; a key sent past it
    // wouldn't be released by LetGo.
    std::set<int> held; // actions
    // Kept for as long as he plays, so an answer given in one call isn't his first choice in the
    // next.
    std::set<std::string> said;
    bool climbs = false; // away from a target on the ground
    bool passes = false; // a ship that is too near
    // Times on his own clock, in seconds. They start at 0, so his first look needs no waiting
    // beyond the first frame.
    double now = 0, nextLook = 0, nextWord = 0, nextReport = 0;
    double lastMotion = 0, sinksUntil = 0, lastWithoutFire = 0;
};
