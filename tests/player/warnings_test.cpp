/*
 * Checks what the player is told and what he hears: spoken warnings, the alarm, burning air,
 * engines and locking missiles. A warning shows in the on-board computer, where CanSay() turns
 * false once a message has been said, so tests call Reset() before they look for one. Sounds are
 * real: a test writes its tone to a file, makes a sound system whose output is pulled, changes the
 * ship, and measures with Listen(). That system is local while the game is the fixture's, so these
 * tests delete the tasks and the computer before they end.
 */
#include "tests/player/seat.h"

#include "engine/sound/sound_system.h"
#include "objects/inner_object.h"
#include "objects/physics/body_frame.h"
#include "tests/sound/fixtures.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <memory>
#include <numbers>

// Throws the first block away, since it may still hold what was heard before the last change, and
// takes the highest sample of the second, 0 in silence.
static float Listen(N5sSystem& sounds) {
    Render(sounds.Device(), 1000);
    return std::ranges::max(Render(sounds.Device(), 1000));
}

TEST_F(Seat, WarnsOfWhoComesFromBehind) {
    ShipTarn& ship = Sit();
    dmShip& theirs = AddRecord(AddType("pirate", ""), "Pirate");
    theirs.Hostility = Enemy;
    Ship& pirate = AddShip(theirs);
    // Tells whether this one update gave the warning: after Reset() nothing else can have blocked
    // the message.
    const auto isSaid = [&] {
        game.onBoardComputer->Reset();
        ship.warnings.Update(Frame);
        return !ship.CanSay(OnBoardComputer::BackwardSemisphereAttack);
    };
    const N5mVector ahead = ToWorld(ship.GetOrientation(), {0, 0, 1});
    pirate.SetOrientation(ship.GetOrientation());
    // Said at 400 metres behind and not at 600, so the limit lies in between.
    pirate.SetPosition(ship.GetPosition() - Widen(ahead * 400));
    EXPECT_FALSE(isSaid()) << "he does nothing";
    ship.OnAttackedBy(pirate);
    EXPECT_TRUE(isSaid());
    EXPECT_TRUE(ship.warnings.IsAlarmed());
    pirate.SetPosition(ship.GetPosition() + Widen(ahead * 400));
    EXPECT_FALSE(isSaid()) << "the player sees him";
    pirate.SetPosition(ship.GetPosition() - Widen(ahead * 600));
    EXPECT_FALSE(isSaid()) << "he is too far away";
    // Back where he was warned of before, so only the end of the attack can be the reason for
    // silence.
    pirate.SetPosition(ship.GetPosition() - Widen(ahead * 400));
    ship.OnAttackEnded(pirate);
    EXPECT_FALSE(isSaid());
}

TEST_F(Seat, HearsTheAirThatBurnsRoundTheShip) {
    std::filesystem::create_directories("Sound/FX/Environment");
    WriteOgg("Sound/FX/Environment/Atmofire.ogg", Tone(1, 200));
    N5sSystem sounds(IDirectSound8::Pulled);
    ShipTarn& ship = Sit();
    // Silent before, so what is heard later comes from the heat.
    EXPECT_EQ(Listen(sounds), 0);
    ship.GetParts().air.heat = 1;
    Fly(Frame);
    EXPECT_GT(Listen(sounds), 0.01f);
    // While the sounds they may use still exist: the local system goes at the end of the test,
    // before the fixture.
    game.DeleteAllTasks();
    game.onBoardComputer.reset();
}

TEST_F(Seat, HearsTheAlarmWhenSomebodyAttacks) {
    std::filesystem::create_directories("Sound");
    WriteWave("Sound/alarm_00.wav", Tone(1, 200));
    N5sSystem sounds(IDirectSound8::Pulled);
    ShipTarn& ship = Sit();
    Ship& pirate = AddShip(AddRecord(AddType("pirate", ""), "Pirate"));
    EXPECT_EQ(Listen(sounds), 0);
    ship.OnAttackedBy(pirate);
    Fly(Frame);
    EXPECT_GT(Listen(sounds), 0.01f);
    game.SetPause(true);
    // No frame passes before this, so the pause itself has to silence the alarm.
    EXPECT_EQ(Listen(sounds), 0);
    game.SetPause(false);
    Fly(Frame);
    EXPECT_GT(Listen(sounds), 0.01f);
    game.DeleteAllTasks();
    game.onBoardComputer.reset();
}

// A new launcher has begun already, and one that has lost its target goes on from there.
TEST_F(Seat, HearsItsMissilesLockOnlyWhileTheyDo) {
    std::filesystem::create_directories("Sound/FX/Weapons");
    WriteOgg("Sound/FX/Weapons/TryLock.ogg", Tone(1, 200));
    auto type = std::make_unique<dmWeaponInfo>();
    type->Name = "missile";
    type->SubType = "GuidedRockets";
    type->LockTime = 5;
    world.AddEquipment(std::move(type));
    N5sSystem sounds(IDirectSound8::Pulled);
    ShipTarn& ship = Sit({"gun", "gun", "gun", "gun", "missile", "gun"});
    // The fifth name given to Sit() is the missile.
    Weapon& launcher = ship.GetWeapons()[4];
    launcher.SetAmmo(2);
    for (int targets = 0; targets < 2; ++targets) {
        // Ends the lock the new launcher began by itself in the first round, and in the second the
        // one started below, so the sound has to begin twice.
        launcher.StopLock(false);
        Fly(Frame);
        EXPECT_EQ(Listen(sounds), 0) << targets;
        launcher.StartLock();
        Fly(Frame);
        EXPECT_GT(Listen(sounds), 0.01f) << targets;
    }
    game.DeleteAllTasks();
    game.onBoardComputer.reset();
}

// His engines keep their thrust while he is docked, and nobody wants to hear them in a bar.
TEST_F(Seat, IsSilentWhileThePlayerWalksAbout) {
    // Does nothing but say that the player is in a room.
    struct Bar : InnerObject {
        void Render() override {}
        int UpdatePendingRoom() override { return 0; }
        bool IsRoomActive() const override { return true; }
        void Leave() override {}
    } bar;
    std::filesystem::create_directories("Sound/FX/Vantrel");
    for (const char* const file : {"PlanetaryEngine2", "WeAttacked2"})
        WriteOgg("Sound/FX/Vantrel/" + std::string(file) + ".ogg", Tone(1, 200));
    N5sSystem sounds(IDirectSound8::Pulled);
    ShipTarn& ship = Sit();
    ship.RequestEngine(FwdPlanetary, true);
    Fly(1);
    const auto listen = [&] {
        // Called again before each listening, so that the voice has a reason to speak each time,
        // in the bar as well. His own ship serves as the attacker.
        ship.OnUnderAttack(ship); // by those who have followed him
        Fly(Frame);
        return Listen(sounds);
    };
    EXPECT_GT(listen(), 0.01f);
    game.innerObject = &bar;
    EXPECT_EQ(listen(), 0);
    // The bar lives on the stack, so the game must let go of it before the test ends.
    game.innerObject = nullptr;
    EXPECT_GT(listen(), 0.01f);
    game.DeleteAllTasks();
    game.onBoardComputer.reset();
}

TEST_F(Seat, DiesInTheStormsOverThePoles) {
    // A planet with its middle at the origin. Radius() is in kilometres, the distance to the
    // surface in metres.
    struct Place : TarnLocation {
        explicit Place(dmLocation& record)
            : record(record) {}
        dmLocation* GetDescription() const override { return &record; }
        float Radius() const override { return 6000; }
        float SurfaceDistance(const TVector<double>& position, Collidable**) override {
            return static_cast<float>(position.Length() - 6000000);
        }
        N5mVector AtmosphereDensity(const TVector<double>&) const override { return {air, air, air}; }
        dmLocation& record;
        float air = 0.5f;
    };
    std::filesystem::create_directories("Sound/FX/Vantrel");
    WriteOgg("Sound/FX/Vantrel/WeAttacked2.ogg", Tone(1, 200));
    N5sSystem sounds(IDirectSound8::Pulled);
    ShipTarn& ship = Sit();
    // The game owns it; the plain pointer is kept to take its air away later.
    auto* const planet = new Place(place);
    game.starSystem.reset(planet);
    // The rows lie on both sides of the limits: the warning starts between 31 and 29 degrees and
    // between 190 and 150 kilometres, and at 24 degrees death comes between 110 and 90.
    const struct {
        double fromPole, height; // degrees, kilometres
        bool warns, dies;
    } places[] = {{31, 50, false, false},
                  {29, 190, false, false},
                  {29, 150, true, false},
                  {24, 110, true, false},
                  {24, 90, false, true}};
    for (const auto& [fromPole, height, warns, dies] : places) {
        SCOPED_TRACE(fromPole);
        game.onBoardComputer->Reset();
        const double angle = fromPole * std::numbers::pi / 180, away = (6000 + height) * 1000;
        // The pole is on the negative y axis. 29 degrees at a height of 150 makes away 6,150,000
        // metres: about 2,982 kilometres from the axis and 5,379 down along it.
        ship.SetPosition({away * std::sin(angle), -away * std::cos(angle), 0});
        ship.OnUnderAttack(ship);
        ship.warnings.Update(Frame);
        // The deadly row has to be the last one, since nothing in the loop makes the ship whole
        // again.
        EXPECT_EQ(ship.destroyed, dies);
        EXPECT_EQ(!ship.CanSay(OnBoardComputer::DangerPole), warns);
        EXPECT_EQ(Listen(sounds) > 0.01f, !dies) << "nobody aims at a wreck";
    }
    game.onBoardComputer->Reset();
    ship.destroyed = false;
    // The ship still is where it has just died, so the missing air alone makes the difference.
    planet->air = 0;
    ship.warnings.Update(Frame);
    EXPECT_FALSE(ship.destroyed) << "a moon has no storms";
    EXPECT_TRUE(ship.CanSay(OnBoardComputer::DangerPole));
    game.DeleteAllTasks();
    game.onBoardComputer.reset();
    game.starSystem.reset();
}

// The voice, too, says one thing after the other, and what it tells of may be over by then.
TEST_F(Seat, HearsNothingOfWhatIsOver) {
    const struct {
        OnBoardComputer::Message message;
        void (*change)(ShipTarn& ship, bool begins);
    } states[] = {
        {OnBoardComputer::ShassiDamaged,
         [](ShipTarn& ship, bool begins) { ship.SetSystemDamaged(ShassiSystem, begins); }},
        {OnBoardComputer::StealthOn, [](ShipTarn& ship, bool begins) { ship.SetStealth(begins); }},
    };
    ShipTarn& ship = Sit();
    for (const auto& [message, change] : states)
        for (const bool isOver : {true, false}) {
            game.onBoardComputer->Reset();
            // Keeps the voice busy, so that the message of the change has to wait behind it.
            ship.Say(OnBoardComputer::Danger);
            change(ship, true);
            if (isOver)
                change(ship, false);
            game.onBoardComputer->Update(Frame);
            // A message dropped because its state is over counts as not said and may come again;
            // one that still holds stays blocked.
            EXPECT_EQ(ship.CanSay(message), isOver) << message;
        }
}

TEST(OnBoardComputer, RepeatsNothingAtOnce) {
    OnBoardComputer computer;
    computer.SetMuted(true);
    EXPECT_FALSE(computer.CanSay(OnBoardComputer::Rocket))
        << "whoever writes it, too, would do so in each frame";
    // Said while muted, so it must not start the time in which it can't be repeated.
    computer.Say(OnBoardComputer::Rocket);
    computer.SetMuted(false);
    EXPECT_TRUE(computer.CanSay(OnBoardComputer::Rocket)) << "nobody heard it";
    computer.Say(OnBoardComputer::Rocket);
    // 29 and then 1 more: the same message is free again after 30, while others aren't held back
    // at all.
    computer.Update(29);
    EXPECT_FALSE(computer.CanSay(OnBoardComputer::Rocket));
    EXPECT_TRUE(computer.CanSay(OnBoardComputer::Danger));
    computer.Update(1);
    EXPECT_TRUE(computer.CanSay(OnBoardComputer::Rocket));
}
