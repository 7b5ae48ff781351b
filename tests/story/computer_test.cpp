/*
 * Brings the player's ship into trouble, or announces trouble by an event, and checks what the
 * computer then says or leaves unsaid. Reader runs scripts, presses keys and collects the
 * messages, Player lets frames pass, and Pilot reaches the ship directly. The waits count frames,
 * so the step set at the start of a test decides how much time they cover. Many checks count one
 * exact sentence in all messages so far: when it is reworded in the game, it has to be reworded
 * here too.
 */
#include "ai/ai_ship.h"
#include "tests/story/reader.h"

// What the ship's computer writes on the screen.

// Nobody sees it in the display: without navigation there is little of that.
TEST(Story, SaysThatTheShipBurns) {
    PlayStory([](Player& player, Reader& reader) {
        reader.StepBy(0.1f);
        reader.Run(
            "scenario.playerShip.systems.navigation = 1; scenario.playerShip.damages[6].armour = 338;");
        reader.game.framesToSkip = 100;
        player.WaitUntil([&] { return Pilot::Ship().destroyed; });
        std::string said;
        for (const std::string& line : reader.GetMessages())
            said += line + "\n";
        // The line break in the second text proves that the two messages follow each other
        // directly. Missing advice is npos, which can't be less than end. That the search from
        // behind finds the same place shows that the advice is given once.
        const std::size_t advice = said.find("puts it out\n"), end = said.find("was not put out\nYour ship");
        EXPECT_TRUE(advice < end && end != said.npos && said.rfind("puts it out\n") == advice) << said;

        // Nor does a mission that wants him elsewhere bring him back to life, while the picture fades.
        reader.Run("scenario.jump('Shards', scenario.playerShip.position);");
        reader.game.framesToSkip = 0; // the first picture: from then on keys are heard
        player.Wait(3);
        EXPECT_TRUE(Pilot::Ship().destroyed);

        // One key leads back to the last saved game, also for whoever has saved none himself.
        reader.Press(Action::QuickLoad);
        player.WaitUntil([&] { return reader.game.playerShip && !Pilot::Ship().destroyed; }, 200);
    });
}

// The last word isn't a warning, nor advice on his task.
TEST(Story, SaysThatTheAirOfAGiantCrushesShips) {
    PlayStory([](Player& player, Reader& reader) {
        reader.StepBy(0.1f);
        reader.Run("scenario.jump('Magnus', vector(3000000, 0, 41917000));");
        player.WaitUntil([&] { return Pilot::Game().playerShip && Pilot::Ship().destroyed; }, 60);
        EXPECT_GT(Pilot::Ship().altitude, 20'000) << "far above the clouds";
        player.Wait(3);
        const auto& said = reader.GetMessages();
        ASSERT_GE(said.size(), 2u);
        EXPECT_EQ(said[said.size() - 2], "The air has crushed your ship");
        EXPECT_TRUE(said.back().starts_with("Your ship is lost")) << said.back();
    });
}

TEST(Story, SaysWhatTheShipHasHit) {
    PlayStory([](Player& player, Reader& reader) {
        reader.StepBy(0.05f);
        // Both places are script expressions, pasted into the text below. Only the first row names
        // its type, the second takes it over. Positions count from the middle of the planet, so
        // the factor 1.0002 lifts the ship off the ground: by 1200 if the beacon is 6000000 away
        // from there.
        for (const auto& [from, to, what] :
             {std::tuple{"beside(scenario.findObject('Free Port'), 300, 200, 1200)",
                         "scenario.findObject('Free Port').position", "You have collided with Free Port"},
              {"scenario.findObject('Landing Beacon').position * 1.0002", "vector(0, 0, 0)",
               "You have hit the ground"}}) {
            reader.Run(std::string("scenario.playerShip.position = ") + from +
                       "; turnTo(scenario.playerShip, " + to + ");");
            Pilot::Ship().GetEngine(FwdPlanetary).current = 200;
            player.WaitUntil([] { return Pilot::Ship().destroyed; });
            const auto& said = reader.GetMessages();
            EXPECT_EQ(said[said.size() - 2], what);
            reader.Run("scenario.reanimatePlayer();");
        }
    });
}

TEST(Story, SaysThatShipsFallWithoutTheAutopilot) {
    PlayStory([](Player& player, Reader& reader) {
        reader.StepBy(0.1f);
        reader.Run("scenario.jump('Terna', vector(0, 0, 6003000));");
        player.WaitUntil([] { return Pilot::Ship().GetEnvironment().airDensity > 0.5f; }, 60);
        const auto isTold = [&] {
            const std::string news = reader.GetMessages().back();
            return news.starts_with("The autopilot is off, and you're falling");
        };
        ShipTarn& ship = Pilot::Ship();
        ship.GetAI().FlyToPoint({0, 0, 6050000});
        player.Wait(5);
        reader.Press(Action::AutopilotFree);
        reader.Hold(Action::YawLeft, true);
        player.Wait(40);
        reader.Hold(Action::YawLeft, false);
        for (int frame = 0; frame < 5; ++frame) { // straight down
            ship.SetPosition({0, 0, 6003000});
            // On the positive z axis an unturned nose points away from the planet, and half a turn
            // about y points it at the middle. Place, direction and speed are set again in each
            // frame, so that nothing can slow or bend the fall.
            ship.SetOrientation(N5mQuaternion().SetAxisAngle({0, 1, 0}, 3.14f));
            ship.GetEngine(FwdPlanetary).current = 200;
            player.Wait();
        }
        // At about 200 straight down, 200 * 20 = 4000 is more than the altitude. So the silence
        // tested next can't come from a lack of danger.
        EXPECT_GT(ship.warnings.GetSinkingSpeed() * 20, ship.altitude);
        EXPECT_FALSE(isTold()) << "whoever turns his ship himself knows it";

        for (int order = 0; order < 2; ++order) { // the second one is no end of the flight
            // This point is some 13000 lower than the ship, which is therefore sinking when the
            // autopilot lets go of it below. The second order replaces the first, and that must
            // not pass for the autopilot going off.
            Pilot::Ship().GetAI().FlyToPoint({0, 0, 5990000});
            player.Wait(20);
            EXPECT_FALSE(isTold());
        }
        reader.Press(Action::AutopilotFree);
        player.Wait(5);
        EXPECT_TRUE(isTold()) << reader.GetMessages().back();
    });
}

// The brake alone doesn't do it. He needn't let go of it to add the other key.
TEST(Story, SaysHowTheOrbitalDriveEnds) {
    PlayStory([](Player& player, Reader& reader) {
        reader.StepBy(0.1f);
        Pilot::Ship().GetEngine(FwdOrbital).current = 1500;
        // This key stays down until the end of the test, so the later steps differ only in the
        // modifier key and the speed.
        reader.Hold(Action::Engine_Rev, true);
        player.WaitUntil([&] {
            return std::ranges::count(reader.GetMessages(),
                                      "The orbital drive can't fly any slower. Left Control+S ends it");
        });
        player.Wait(10);
        EXPECT_GT(Pilot::Ship().GetSpeed(), 900);
        reader.Hold(Action::ModifyKey, true);
        // With both keys down the ship drops below 300, where the brake alone had left it above
        // 900. From there the brake needs no help, so the modifier key can be let go.
        player.WaitUntil([] { return Pilot::Ship().GetSpeed() < 300; });
        reader.Hold(Action::ModifyKey, false);
        player.WaitUntil([] { return Pilot::Ship().GetSpeed() < 10; });
        const std::size_t said = reader.GetMessages().size();
        Pilot::Ship().GetEngine(FwdOrbital).current = 1000;
        player.Wait(5);
        EXPECT_EQ(reader.GetMessages().size(), said) << "he knows it now";

        // Nine pages, News 0 to News 8, are handed over first, so the word of docking has to get
        // past them to be the pager's last line.
        reader.Run("var i = 0; for (i = 0; i < 9; i = i + 1) scenario.page('News ' + i);");
        player.Wait(2);
        Pilot::Ship().OnWaitingInDock();
        EXPECT_TRUE(reader.game.scenario->pager.GetLines().back().text.starts_with("Docked"))
            << "he would read it in flight";
    });
}

// The autopilot ends the drive itself when it lets go of the ship.
TEST(Story, SaysNothingOfTheOrbitalDriveAfterTheAutopilot) {
    PlayStory([](Player& player, Reader& reader) {
        reader.StepBy(0.02f);
        reader.Run("scenario.playerShip.ai.setTask('Fly', beside(scenario.playerShip, 0, 0, 90000), 900);");
        player.WaitUntil([] { return Pilot::Ship().GetSpeed() > 600; });
        reader.Hold(Action::Engine_Rev, true);
        // The brake is already down when the autopilot lets go, as in the test above. Only the way
        // the drive ends is different.
        player.Wait(3);
        reader.Press(Action::AutopilotFree);
        player.WaitUntil([] { return Pilot::Ship().GetSpeed() < 10; });
        EXPECT_FALSE(std::ranges::count(reader.GetMessages(),
                                        "The orbital drive can't fly any slower. Left Control+S ends it"));
    });
}

// But not to whoever flies them for fun.
TEST(Story, SaysOnceHowCirclesEndInAFight) {
    PlayStory([](Player& player, Reader& reader) {
        reader.StepBy(0.1f);
        float heading = 0;
        // Each frame turns the ship by 0.08 and restores its speed of 200: in 20 seconds that is
        // 200 * 0.08 = 16 radians, about two and a half circles. The heading goes on from call to
        // call without a jump. The result counts all messages so far, not just this round's.
        const auto countAdviceInCircles = [&](int seconds) {
            for (int frame = 0; frame < 10 * seconds; ++frame) {
                Pilot::Ship().SetOrientation(N5mQuaternion().SetAxisAngle({0, 1, 0}, heading += 0.08f));
                Pilot::Ship().GetEngine(FwdPlanetary).current = 200;
                player.Wait();
            }
            return std::ranges::count(
                reader.GetMessages(),
                "Computer: we're only flying in circles. A slower ship turns tighter: S brakes.");
        };
        const char* const hit = "trigger event { 'type' => 'ShipHit', 'ship' => scenario.playerShip,"
                                " 'attacker' => scenario.findObject('Intruder'), 'damage' => 1 };";
        EXPECT_EQ(countAdviceInCircles(20), 0);
        // The count stays at 1 after the second hit: the first fight has brought the advice, the
        // second adds none.
        for (int fight = 0; fight < 2; ++fight) {
            reader.Run(hit);
            EXPECT_EQ(countAdviceInCircles(20), 1) << fight;
        }
    });
}

// The computer explains the autopilot to whoever doesn't use it yet. On the way to a fight it tells everybody
// that the autopilot doesn't shoot.
TEST(Story, ExplainsOnlyWhatTheAutopilotDoesNotDoAlready) {
    constexpr struct {
        const char *mission, *title, *news, *target;
        int order;
        std::ptrdiff_t always; // so many pages
    } hints[] = {
        {"Delivery", "Mission 2", "ExplainDocking", "Harbour", Action::AutopilotFlyInto, 0},
        {"Escort", "Mission 3", "ExplainEscort", "Patience", Action::AutopilotFlyToObject, 1},
        {"Rig", "Mission 4", "ExplainGate", "Terna Gate", Action::AutopilotFlyInto, 0},
        {"Ground", "Mission 5", "ExplainGround", "Wild gun 1", Action::AutopilotFlyToObject, 1},
    };
    PlayStory([&](Player&, Reader& reader) {
        reader.StepBy(0.01f); // none comes by itself
        // Gives the number of the computer's pages that one hint brings. The mission begins anew
        // in each call, and with isDone the order goes to the autopilot before the hint comes.
        // Pages up to 'before' are left out, so what is said at the start doesn't count.
        const auto countPages = [&](const auto& hint, bool isDone) {
            reader.Begin(hint.mission, hint.title);
            reader.Run("scenario.enableAllEnters(true); scenario.playerShip.ai.clear();"
                       "scenario.setSelectedObject(scenario.findObject('" +
                       std::string(hint.target) + "'));");
            if (isDone)
                reader.Press(hint.order);
            const std::size_t before = reader.GetMessages().size();
            reader.Post("Timeout", hint.news);
            const auto& pages = reader.GetMessages();
            return std::count_if(pages.begin() + std::ptrdiff_t(before), pages.end(), [](const auto& page) {
                return std::string_view(page.c_str()).find("Computer: ") != std::string_view::npos;
            });
        };
        for (const auto& hint : hints) {
            // The explanation adds one page to those that come in either case: Escort brings 1 + 1
            // = 2 pages without the order and 1 after it, Delivery 1 and 0.
            EXPECT_EQ(countPages(hint, false), hint.always + 1) << hint.news;
            EXPECT_EQ(countPages(hint, true), hint.always) << hint.news;
        }
    });
}

// Nobody shakes it off: whoever waits for it to shoot would fly behind an enemy for ever.
TEST(Story, SaysWhoShootsWhileTheAutopilotFollowsAnEnemy) {
    PlayStory([](Player& player, Reader& reader) {
        reader.StepBy(0.01f);
        reader.Run("scenario.setSelectedObject(scenario.findObject('Intruder'));"
                   "turnTo(scenario.playerShip, scenario.findObject('Intruder').position);");
        reader.Press(Action::AutopilotFlyToObject);
        const auto countPages = [&](int looks) {
            for (int i = 0; i < looks; ++i)
                reader.Post("Timeout", "LookAtChase");
            return std::ranges::count(reader.GetMessages(),
                                      "Computer: he can't shake us off. The autopilot flies, you shoot.");
        };
        // Three looks bring nothing before a shot has hit him. After the hit three aren't enough
        // either, but six are: the advice falls on the fourth, fifth or sixth, and comes once.
        EXPECT_EQ(countPages(3), 0);
        reader.Run("trigger event { 'type' => 'ShipHit', 'ship' => scenario.findObject('Intruder'),"
                   "                'attacker' => scenario.playerShip, 'damage' => 1 };");
        player.Wait(3);
        EXPECT_EQ(countPages(3), 0);
        EXPECT_EQ(countPages(3), 1);
    });
}

// He stays near a freighter, as he was told, and selects an enemy who is at his back.
TEST(Story, SaysNothingOfAChaseWhileTheAutopilotFollowsAFriend) {
    PlayStory([](Player&, Reader& reader) {
        reader.StepBy(0.01f);
        reader.Begin("Escort", "Mission 3");
        reader.Run("scenario.playerShip.ai.clear();"
                   "scenario.setSelectedObject(scenario.findObject('Patience'));");
        reader.Press(Action::AutopilotFlyToObject);
        reader.Post("Timeout", "LookAtChase");
        // The raider appears 900 behind the ship: orientation[2] points forwards, so it is
        // subtracted. The key isn't pressed again after he is selected, so the order is still to
        // follow the freighter. The eight looks below are more than the six that suffice in the
        // test above.
        reader.Run(
            "raider('Raider 9', 0, scenario.playerShip.position - scenario.playerShip.orientation[2] * 900,"
            "       scenario.playerShip);"
            "scenario.setSelectedObject(scenario.findObject('Raider 9'));");
        for (int i = 0; i < 8; ++i)
            reader.Post("Timeout", "LookAtChase");
        EXPECT_EQ(std::ranges::count(reader.GetMessages(),
                                     "Computer: he can't shake us off. The autopilot flies, you shoot."),
                  0);
    });
}

// They wait behind what people say, and a repair may come first.
TEST(Story, SaysNothingOfBreaksThatAreRepaired) {
    PlayStory([](Player& player, Reader& reader) {
        reader.StepBy(0.1f);
        Ship& ship = Pilot::Ship();
        constexpr int cockpit = 0, belly = 6; // nodes of its hull, with what is to break
        // The same breaks twice: left alone, all three must be read out; repaired before another
        // frame passes, none.
        for (const bool isRepaired : {false, true}) {
            reader.Run("scenario.page('One.'); scenario.page('Two.'); scenario.page('Three.');");
            player.Wait();
            for (const int node : {cockpit, belly})
                ship.SetNodeCondition(node, 1);
            if (isRepaired)
                ship.Repair();
            std::string read;
            reader.game.framesToSkip = 400; // the computer doesn't repeat itself sooner
            // Lines may leave the pager again, so it is read in each of the 400 frames, that is
            // for 40 seconds. A text already noted isn't added again.
            for (int i = 0; i < 400; ++i, player.Wait())
                for (const Pager::Line& line : reader.game.scenario->pager.GetLines())
                    if (read.find(line.text) == read.npos)
                        read += line.text + "\n";
            for (const char* const broken : {"gear is broken", "launcher is broken", "autopilot is damaged"})
                EXPECT_EQ(read.find(broken) == read.npos, isRepaired) << read;
            // The first turn leaves the ship broken, and the second has to start with a whole one.
            ship.Repair();
        }
    });
}
