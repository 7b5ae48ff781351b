/*
 * Drives whole games by script and checks what scripts see when ships die, move between locations,
 * become other models or come back from a saved text. Run executes statements, Get and Check read
 * expressions back, Pass lets time go by, and Save, End and Begin carry one game over into the
 * next. Tests reach into the C++ side for what they don't ask scripts, such as the last attacker
 * or the errands of pendingJump. Whether a frame has passed matters in many of them: a jump that a
 * script orders stays pending until then, yet scripts already get answers from its goal.
 */
#include "effects/mega_explosion.h"
#include "engine/script/compiler.h"
#include "platform/system.h"
#include "ships/ship_parts.h"
#include "tests/scriptapi/small_world.h"
#include "tests/support/mangler.h"
#include "world/selection.h"
#include "world/station.h"

#include <fstream>

namespace {

class Life : public SmallWorld {};

TEST_F(Life, ShipsThatDieAreToldAndTheirValuesAreRefused) {
    Run("log = ''; on event(e: 'type' => 'ShipDestroyed') { log = log + e.ship.name + ' '; }"
        "a = scenario.createShip('Fighter', 'Terna', 'enemy', 1, 0, vector(0, 9000, 0), 'A');"
        "b = scenario.createShip('Barge', 'Terna', '', 1, 0, vector(9000, 0, 0));");
    Pass(0.2);
    // The parts are taken while the ship still lives, so the checks below use handles that have
    // outlived it, among them f, which holds a function of the ship.
    Run("ai = a.ai; w = a.weapons; d = a.damages[0]; f = a.leave; e = a.engines; c = a.cargo; y = "
        "a.systems.fuel;"
        "u = a.upgrades; a.kill(); b.delete();");
    Pass(0.5);
    // a was killed and is told of, while b was deleted and leaves nothing in the log.
    EXPECT_EQ(Get("log"), "A ");
    EXPECT_EQ(game->world->FindObject("A"), nullptr);
    for (const char* use :
         {"a.name", "a.ai", "ai.count", "w.count", "d.armour", "f()", "e.orbital", "c.count", "y.damaged",
          "u.Cloak", "b.speed", "ai.setTask('Stop')", "w.add('Gun', 'primary')"})
        EXPECT_THROW(Run(std::string("x = ") + use + ";"), N5cException) << use;
    // Writing has to be refused like reading, or a script would change a ship that is gone.
    for (const char* use :
         {"a.hostility = 'friend'", "a.level = 1", "d.armour = 1", "e.orbital = 1", "y.unknown.x = 1"})
        EXPECT_THROW(Run(std::string(use) + ";"), N5cException) << use;
    // A handle to a lost ship counts as false, so scripts can ask before they use it.
    EXPECT_EQ(Get("a and 1 or 0"), "0");
    EXPECT_EQ(Get("a == b"), "1"); // both stand for nothing
}

TEST_F(Life, EnemiesWhomThePlayerShootsDownAreCounted) {
    Run("scenario.createShip('Fighter', 'Terna', 'enemy', 1, 0, vector(0, 9000, 0), 'Unlucky');"
        "scenario.createShip('Fighter', 'Terna', 'friend', 1, 0, vector(9000, 0, 0), 'Friend');");
    Pass(0.2);
    // Names the attacker by hand and lets the ship explode, so no fight is needed. FindObject
    // finds the record in the world, and FindObjectByDescription leads from there to the live
    // object.
    const auto end = [&](const char* name, LiveObject* attacker) {
        auto& ship = dynamic_cast<Ship&>(*FindObjectByDescription(*game->world->FindObject(name)));
        ship.GetParts().damage.lastAttacker = attacker;
        ship.Explode();
    };
    end("Scout", game->playerShip);
    end("Friend", game->playerShip);
    end("Unlucky", nullptr);
    // Three ships end but one counts: Friend was no enemy, and Unlucky had no attacker.
    EXPECT_EQ(Get("NumberPlayerDestroyedEnemy"), "1");
    Pass(0.2);
    const std::string saved = Save();
    End();
    Begin(saved);
    // Both counters must come out of the saved text, as nobody is shot down in the new game.
    EXPECT_EQ(Get("NumberPlayerDestroyedEnemy"), "1");
    EXPECT_EQ(Get("ThisMissionNumberPlayerDestroyedEnemy"), "1");
}

TEST_F(Life, SavedObjectsOfAllKindsAreAsScriptsChangedThem) {
    Run("scenario.createObject('thing.n5t', 'Thing', vector(0, 7000, 0));"
        "foreach ({'Scout', 'Harbour', 'Gate', 'Thing'} as name) with (scenario.findObject(name))"
        " { cloaked = 1; shield = 3; hostility = 'enemy'; friendlyName = 'Ghost'; showInHUD = 0; }");
    Pass(0.1);
    const std::string saved = Save();
    End();
    Begin(saved);
    for (const std::string name : {"Scout", "Harbour", "Gate", "Thing"}) {
        Run("o = scenario.findObject('" + name + "');");
        // No space stands between the last two values, so Ghost and 0 read as Ghost0.
        EXPECT_EQ(
            Get("'' + o.cloaked + ' ' + o.shield + ' ' + o.hostility + ' ' + o.friendlyName + o.showInHUD"),
            "1 3 enemy Ghost0")
            << name;
    }
}

TEST_F(Life, ObjectsMoveBetweenLocations) {
    Pass(0.2);
    Run("s = scenario.findObject('Scout'); s.jump('Shards', vector(0, 0, 3000)); h = "
        "scenario.findObject('Hermit');"
        "h.jump('Terna', vector(0, 8000, 0));");
    Pass(0.2);
    // Scout has left the place where the player is and is no longer visible, while Hermit has come
    // there and is.
    Check({
        {"s.world", "Shards"},
        {"s.position", "0 0 3000"},
        {"s.visible", "0"},
        {"h.world", "Terna"},
        {"h.visible", "1"},
    });
}

// The game follows with the next frame.
TEST_F(Life, ScriptsGoOnWhereTheyHaveSentThePlayer) {
    Pass(0.2);
    game->playerShip->SetCollidable(
        dynamic_cast<Collidable*>(FindObjectByDescription(*game->world->FindObject("Scout"))));
    // The landing site is set first, so that the check after the jump can show that it is gone.
    EXPECT_EQ(Get("scenario.playerShip.landingSite.name"), "Scout");
    // No time passes from here to the end of the test, so the jump stays pending, and what p and
    // scenario answer has to come from its goal.
    Run("p = scenario.playerShip; scenario.jump('Shards', vector(0, 0, 5000));"
        "scenario.createShip('Fighter', scenario.currentWorld, 'enemy', 1, 0, p.position * 2, 'Raider');"
        "scenario.createObject('thing.n5t', 'Thing', p.position + vector(0, 0, 70));"
        "passing = scenario.flyBy('Fighter');");
    // The values follow from the goal at 0 0 5000: Thing was put 70 further out, at 5070, which
    // also makes it the closest object, and the ship that flies by is 9000 away.
    Check(
        {{"p.world", "Shards"},
         {"p.position", "0 0 5000"},
         {"p.height", "5000"},
         {"p.landingSite", "0"},
         {"scenario.findObject('Raider').world", "Shards"},
         {"scenario.findObject('Thing').position", "0 0 5070"},
         {"passing.world", "Shards"},
         {"vector((passing.position - p.position).length, 0, 0)", "9000 0 0"},
         {"scenario.closestObject().name", "Thing"},
         {"scenario.convertPoint({'lat' => 0, 'long' => 0, 'alt' => 9000})", "9000 0 0"},
         {"1; scenario.startFilm(); result = (scenario.film.camera.position - p.position).length < 100", "1"},
         {"1; p.position = vector(0, 0, 600); result = p.position", "0 0 600"}});
    // Setting the position of a player who is about to jump moves the goal of the jump.
    EXPECT_EQ(mission->pendingJump->position.z, 600);
    Run("scenario.jump('Shards', vector(0, 0, 5000), true);");
    Check({{"p.landed", "1"}, {"p.onGround", "1"}, {"p.height", "0"}, {"p.speed", "0"}});
    Run("scenario.jump('Shards', vector(0, 0, 5000)); p.setOnGround();");
    Check({{"p.landed", "1"}, {"p.onGround", "1"}});

    // What acts on the scene around him waits for the new one, in this order; saved games take it along.
    Run("scenario.aurora.position = p.position; with (scenario.aurora) visible = 1; "
        "scenario.playerArmourCoef = 3; scenario.explosion(p.position, 9);"
        "scenario.conference({{scenario.addCharacter('Mara'), 'Hello'}}, 'Greeting');");
    // Joins the waiting statements in the order in which they will run.
    const auto errands = [&] {
        std::string all;
        for (const Errand& errand : mission->pendingJump->errands)
            all += errand.statement;
        return all;
    };
    EXPECT_EQ(Get("scenario.playerArmourCoef"), "3");
    const std::string waiting = errands();
    // The statements have to work later, without the script's variables: p.position stands there
    // as the vector it was, and visible, which was set within a with, has its full path.
    EXPECT_EQ(waiting, "scenario.aurora.position = vector(0,0,5000);\nscenario.aurora.visible = 1;\n"
                       "scenario.playerArmourCoef = 3;\n"
                       "scenario.explosion(vector(0,0,5000), 9);\n"
                       "scenario.conference({ 0 => { 0 => scenario.addCharacter('Mara'), 1 => 'Hello' } }, "
                       "'Greeting');\n");
    EXPECT_FALSE(game->FindTask<MegaExplosion>()) << "it would go off where he has been";
    EXPECT_NE(Save().find(waiting), std::string::npos);
    // Run while the jump is still pending, the statements are put off once more and must give
    // their own text again, so the list doubles.
    game->vm->RunString(waiting.c_str());
    EXPECT_EQ(errands(), waiting + waiting);
    // A new jump takes the place of the old one. The weapon goes to the Barge that he will fly, so
    // p.weapons counts it before he has arrived.
    Run("scenario.jump('Terna', vector(0, 0, 5000), false, 0, 'Harbour', 0, 'Barge');"
        "p.weapons.add('Gun', 'primary');");
    EXPECT_EQ(errands().find("explosion"), std::string::npos) << "he never comes to where it was to be";
    EXPECT_NE(errands().find("playerArmourCoef"), std::string::npos) << "that is his, wherever he is";
    Check({{"p.ship_type", "Barge"}, {"p.weapons.count", "1"}, {"p.landed", "0"}, {"p.docking", "2"}});
    Run("scenario.jump('Terna', vector(0, 0, 5000), false, 0, 'Scout');"); // nobody can get into that
    Check({{"scenario.interior", "0"}, {"p.docking", "0"}, {"p.position", "0 0 5000"}});

    game->playerShip->destroyed = true; // who is lost stays
    Check({{"scenario.currentWorld", "Terna"}, {"p.world", "Terna"}});
}

// Guests of a session have records of the ships that the host flies.
TEST_F(Life, WhatSleepsIsNotNextToThePlayer) {
    auto asleep = std::make_unique<dmShip>();
    // One more than the player's own distance from the origin. Only a record is added and no live
    // ship, so Scout must still be the answer.
    asleep->Altitude = game->playerShip->GetPosition().Length() + 1;
    game->world->FindLocation("Terna")->AddObject(std::move(asleep));
    EXPECT_EQ(Get("scenario.closestObject().name"), "Scout");
}

// Shot down just as its flash was over, say.
TEST_F(Life, CruisersThatAreLostJumpNoMore) {
    // The jump and the kill are ordered in one script, with no frame between them, so the ship is
    // lost with its jump still ahead.
    Run("c = scenario.createObject('Cruiser', 'Aegis', vector(0, 9000, 0), vector(0, 0, 0), false, 0, 0 - 1, "
        "'Terna');"
        "c.jump('Shards', vector(0, 0, 1000), 0, true); c.kill();");
    Pass(0.2);
    Check({{"c and 1 or 0", "0"}, {"scenario.findObject('Aegis') and 1 or 0", "0"}});
}

TEST_F(Life, WhoeverIsLostIsTakenNowhereNorMadeAnew) {
    // With 0 the new orders follow the kill at once, with 0.02 a moment later, so they meet the
    // ship at two stages of its end. Both rounds use the same name, so nothing of the first may be
    // left in the second.
    for (const float later : {0.f, 0.02f}) {
        Run("s = scenario.createShip('Fighter', 'Terna', 'enemy', 1, 0, vector(0, 9000, 0), 'Late');");
        Pass(0.2);
        Run("s.kill();");
        Pass(later);
        Run("s.switchModel('Barge'); s.jump('Shards', vector(0, 0, 1000), 0);");
        Pass(0.2);
        Check({{"s and 1 or 0", "0"}, {"scenario.findObject('Late') and 1 or 0", "0"}});
    }
}

TEST_F(Life, ShipsBecomeOthers) {
    Pass(0.2);
    Run("s = scenario.findObject('Scout'); s.upgrades.add('Cloak'); s.switchModel('Barge');");
    Pass(0.2);
    // The handle s goes over to the new ship, but the weapons and the Cloak stay with the old
    // model.
    Check({{"s.ship_type", "Barge"},
           {"s.visible", "1"},
           {"s.weapons.count", "0"},
           {"s.upgrades.has('Cloak')", "0"}});
}

// Its numbers would mean another place there.
TEST_F(Life, PointsStayWhereTheyWereSelected) {
    Run("scenario.selectPoint(vector(0, 9000, 0), 50, 'Start');");
    game->scenario->LeaveLocation();
    LeavePlace();
    Enter("Shards");
    EXPECT_FALSE(GetSelectedWorldPoint());
}

// Some of what a script orders waits for the player to arrive, and some doesn't.
TEST_F(Life, TheLastOrderCountsAfterAJump) {
    // Each pair is an order that waits for the arrival and one that takes it back. The name with a
    // quote in it shows that the waiting order is found even where its text needs an escape.
    const std::pair<const char*, const char*> orders[] = {
        {"selectPoint(vector(0, 9000, 0), 50, 'Start')", "unselect()"},
        {"selectPoint(vector(0, 9000, 0), 50, 'Start')", "setSelectedObject(scenario.findObject('Scout'))"},
        {"selectPoint(vector(0, 9000, 0), 50, 'Start')", "startMission('next.n5c', 99)"},
        {"watchObject('It\\'s', 500, 'Near')", "stopWatchObject('It\\'s')"},
    };
    for (const auto& [first, last] : orders) {
        SCOPED_TRACE(last);
        Run("scenario.jump('Terna', vector(0, 8000, 0)); scenario." + std::string(first) + ";");
        // Exactly one errand also shows that the round before has left none behind.
        EXPECT_EQ(mission->pendingJump->errands.size(), 1u);
        Run("scenario." + std::string(last) + ";");
        // The second order must remove the waiting one, or that would run on arrival and win over
        // what was ordered last.
        EXPECT_TRUE(mission->pendingJump->errands.empty());
    }
}

// What lives in a place goes on there when the player comes back.
TEST_F(Life, GoesOnWhenThePlayerComesBack) {
    Pass(0.2);
    // Position and owner are changed by script and New is made by script, so none of this would
    // come back if the place were simply built afresh.
    Run("log = ''; on event(e: 'type' => 'WorldChange') { log = log + e.to + ' '; }"
        "scenario.watchObject('Scout', 99000, 'Near'); on event('type' => 'Near') { log = log + 'near '; }"
        "s = scenario.findObject('Scout'); s.position = vector(0, 9000, 0); s.owner = 'Nobody';"
        "n = scenario.createShip('Fighter', 'Terna', 'enemy', 1, 0, vector(0, 0, -9000), 'New');");
    Pass(0.2);
    game->scenario->LeaveLocation();
    LeavePlace();
    Enter("Shards");
    Pass(0.2);
    // There is no 'near ' in the log yet, so the one at the end of the test comes from the return.
    Check({{"s.visible", "0"}, {"scenario.findObject('Hermit').visible", "1"}, {"log", "Shards "}});
    game->scenario->LeaveLocation();
    LeavePlace();
    Enter("Terna");
    Pass(0.2);
    Check({{"s.visible", "1"}, {"s.position", "0 9000 0"}, {"s.owner", "Nobody"}, {"n.visible", "1"}});
    EXPECT_EQ(Get("log"), "Shards Terna near ") << "he has come near once more";
}

TEST_F(Life, ComesBackFromASavedGame) {
    // Brings together what is hard to put into text: far in one location attacks s in another,
    // guns is a part of a ship, dead stands for a deleted ship and is also the key of a table, two
    // objects are called Thing, and some numbers are as large as 1e300.
    Run("scenario.mission.tasks.add('One', 1, 1, 1); scenario.setTimeout('x = 1;', 8);"
        "scenario.watchObject('Scout', 500, 'Near');"
        "var storable s = scenario.createShip('Fighter', 'Terna', 'enemy', 1, 0, vector(0, 0, 9000), 'New');"
        "s.ai.setTask('Fly', vector(0, 0, 99000), 50); s.ai.enqueueTask('Dock', "
        "scenario.findObject('Harbour'));"
        "var storable far = scenario.createShip('Barge', 'Shards'); far.ai.setTask('Attack', s);"
        "var storable guns = s.weapons.primary[0]; var storable dead = scenario.createShip('Barge', "
        "'Shards');"
        "var storable point = scenario.checkpoints.add(vector(1, 2, 3));"
        "scenario.createObject('thing.n5t', 'Thing', vector(0, 7000, 0)); dead.delete();"
        "scenario.createObject('thing.n5t', 'Thing', vector(0, 0, 7000));"
        "scenario.findObject('Gate').kill();"
        "var storable wing = scenario.wing({s, far}, 7);"
        "var storable odd = { dead => 1, scenario.timer(0) => 2, 5 => 3 };"
        "scenario.meteors.damage = 1e300; scenario.createTimeout('', 1, true).interval = 1e300;"
        "scenario.startMission('next.n5c', 99); scenario.findObject('Harbour').enterEnabled = true;");
    Pass(0.5);
    // The second text is taken before a frame passes in the new game, so any difference comes from
    // saving or loading.
    const std::string first = Save();
    End();
    Begin(first);
    const std::string second = Save();
    if (first != second) {
        std::ofstream("first.txt") << first;
        std::ofstream("second.txt") << second;
    }
    EXPECT_EQ(first, second) << "see first.txt and second.txt";
    // Equal texts alone could both lack something, so these look at the values themselves. Thing
    // is the one that was made first, at 0 7000 0.
    Check({
        {"s.name", "New"},
        {"guns.name", "Gun"},
        {"dead and 1 or 0", "0"},
        {"point.position", "1 2 3"},
        {"far.ai.count", "2"},
        {"scenario.findObject('Thing').position", "0 7000 0"},
        {"scenario.findObject('Gate')", "nil"},
        {"wing.leader.name", "New"},
        {"scenario.findObject('Harbour').enterEnabled", "1"},
        {"odd[5]", "3"},
    });
    Run("scenario.findObject('Thing').delete();"); // two had this name
    Pass(0.5);
    // With the first Thing gone the name finds the second, so both had come back, in the order in
    // which they were made.
    EXPECT_EQ(Get("scenario.findObject('Thing').position"), "0 0 7000");
}

TEST_F(Life, WingsTakeAndGiveBackManyAtOnce) {
    Run("function make() { return scenario.createShip('Fighter', 'Terna'); }"
        "a = make(); b = make(); c = make(); d = make(); w = scenario.wing({a}); w.add(b, {c, d});");
    // has gives 1 for each member, so three of them add up to 3.
    EXPECT_EQ(Get("w.has(b) + w.has(c) + w.has(d)"), "3");
    Run("w.remove(b, c);");
    // The factor tells them apart: 10 means that d alone is left, while b or c would add 1.
    EXPECT_EQ(Get("w.has(b) + w.has(c) + 10 * w.has(d)"), "10");
}

// Whoever comes into one without a formation is told of, also when he has something to do.
TEST_F(Life, WingsTakeEachShipOnceAndTellOfIt) {
    Run("log = ''; on event(e: 'type' => 'WingShipInactive') { log = log + e.ship.name + ' '; }"
        "s = scenario.findObject('Scout'); s.ai.setTask('Fly', vector(0, 0, 99000), 50);"
        "w = scenario.wing({s, s, 0}, 7, true);");
    Check({{"count(w.ships)", "2"}, {"scenario.findwing(8) and 1 or 0", "0"}});
    Pass(0.5);
    // He is told of once, although he was listed twice and was already flying somewhere.
    EXPECT_EQ(Get("log"), "Scout ");
}

// Whatever it says after that: nothing crashes, and what is left can be played and saved.
TEST_F(Life, GoesOnWithWhatIsLeftOfASavedGame) {
    Run("var storable s = scenario.createShip('Fighter', 'Terna', 'enemy', 1, 0, vector(0, 0, 9000), 'New');"
        "s.ai.setTask('Fly', vector(0, 0, 99000), 50); scenario.wing({s, scenario.findObject('Scout')}, 7);"
        "with (scenario.addCharacter('Mara')) { phone = 'MARA'; cash = 5; } scenario.setTimeout('x = 1;', "
        "8);");
    Pass(0.1);
    // The compiled form is damaged, not the source, so the bytes reach the machine without a
    // compiler that would refuse them first.
    const std::string saved = CompileScriptBlock(Save(), "saved.n5c", CompileWithDebugLines);
    const MessageBoxHook before =
        SetMessageBoxHook([](const std::string&, const std::string&, std::uint32_t) { return int(IDOK); });
    MangleBytes(
        {saved.begin(), saved.end()},
        [&](const MangledBytes& bytes) {
            // The game from the round before has to end first. The first call ends the one that
            // made the text, of which saved is a copy.
            End();
            Begin({bytes.begin(), bytes.end()});
            if (!game->playerShip) // the player would be told so
                return;
            // Nothing is compared here: a frame and another save only have to come to an end
            // without a crash.
            Pass(0.1);
            Save();
        },
        300);
    SetMessageBoxHook(before);
}

// A saved game runs the mission's files again, but what has happened doesn't happen anew.
TEST_F(Life, ForgetsNothingThatHasHappened) {
    // Two handlers wait for 'Once': the first removes itself after one event, the second stays.
    // The trigger fires when the log is exactly 'near again ', brings in late.n5c and removes
    // itself.
    const std::string story =
        "on event('type' => 'Near') { log = log + 'near '; }"
        "on event('type' => 'Once') { log = log + 'once '; unset event; }"
        "on event('type' => 'Again') { log = log + 'again '; }"
        "on event('type' => 'Once') { log = log + 'always '; }"
        "trigger log == 'near again ' do : first { include_once('late.n5c'); unset trigger first; }";
    std::ofstream("story.n5c") << "storable log = '';" << story;
    std::ofstream("late.n5c") << "on event('type' => 'Late') { log = log + 'late '; }";
    // The first time 'Again' makes the log 'near again ', so the trigger includes late.n5c, and
    // the next two events add 'once always late '. After loading the same calls add 'again always
    // late ': the handler from late.n5c is there, while the one that removed itself is not.
    const auto happen = [&] {
        Run("trigger event {'type' => 'Again'};");
        Pass(0.1);
        Run("trigger event {'type' => 'Once'}; trigger event {'type' => 'Late'};");
        Pass(0.1);
    };
    End();
    Begin("StartupMission = 'story.n5c';");
    // Puts the player 900 from Scout, inside the 950 that are watched, so 'near ' is told as soon
    // as time passes.
    Run("scenario.watchObject('Scout', 950, 'Near');"
        "scenario.playerShip.position = scenario.findObject('Scout').position + vector(0, 0, 900);");
    happen();
    EXPECT_EQ(Get("log"), "near again once always late ");
    const std::string saved = Save();
    End();
    Begin(saved);
    happen();
    EXPECT_EQ(Get("log"), "near again once always late again always late ");
    End();

    // Numbers do for names.
    std::string old = saved;
    for (const auto& [name, number] : {std::pair{"'Once type', 0", "1"}, {"'first', 0", "0, 'first'"}}) {
        // Stops the test if the saved text no longer holds these words, since replace would throw
        // at a position past the end.
        ASSERT_NE(old.find(name), old.npos);
        old.replace(old.find(name), std::strlen(name), number);
    }
    Begin(old);
    happen();
    EXPECT_EQ(Get("log"), "near again once always late again always late ");
    End();

    // Its author has written something before it since then.
    std::ofstream("story.n5c") << "storable log = ''; on event('type' => 'Again') { log = log + 'new '; }"
                               << story;
    // The new handler now stands before the others and shifts their places, but this text goes by
    // names. So 'new ' is told and 'once ' still isn't.
    Begin(saved);
    happen();
    EXPECT_EQ(Get("log"), "near again once always late new again always late ");
}

TEST_F(Life, EndsForWhatScriptsStillHold) {
    Run("s = scenario; o = scenario.objects; p = scenario.checkpoints; a = scenario.findObject('Scout');"
        "w = a.weapons; k = a.ai; c = p.add(vector(0, 0, 0)); b = scenario.bases;");
    // Moved out and not destroyed, so the Scenario itself lives until the test ends while the game
    // has none. What scripts still hold has to be refused by then, and not reach into it.
    const std::unique_ptr<Scenario> gone = std::move(game->scenario);
    LeavePlace();
    game->world.reset();
    // Each stands for another kind of handle: lists of objects, points and bases, a ship, its
    // weapons, its tasks and a single checkpoint.
    for (const char* use :
         {"o[0]", "p.add(vector(0, 0, 0))", "a.name", "w.count", "k.count", "c.position", "b[0]"})
        EXPECT_THROW(Run(std::string("x = ") + use + ";"), N5cException) << use;
}

} // namespace
