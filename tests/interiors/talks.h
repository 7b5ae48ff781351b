/*
 * Builds a mission with an exchange, a player's phone and a script machine, and moves them on by
 * hand. Begin makes the exchange first and the phone after the mission, whose characters it is
 * given; scripts can reach the mission once that is done. End takes them down again, but the
 * machine stays.
 */
#pragma once

#include "app/game_app.h"
#include "engine/script/parser.h"
#include "engine/script/storage.h"
#include "engine/script/vm.h"
#include "mission/mission.h"
#include "people/characters.h"
#include "people/dialog.h"
#include "people/phone.h"
#include "scriptapi/scenario_value.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

// A story with a phone for everybody and without a world. Sounds are over at once: there is no sound system.
class Talks : public testing::Test {
protected:
    void SetUp() override { Begin(); }
    void TearDown() override { End(); }

    void Begin() {
        game.exchange = std::make_unique<ATS>();
        mission = std::make_unique<Mission>(game);
        game.phone = std::make_unique<PlayerClient>(game, *mission->characters);
        game.exchange->AddClient(*game.phone);
        RegisterScenario(*game.vm, *mission);
    }
    void End() {
        mission.reset();
        game.phone.reset();
        game.exchange.reset();
    }

    // Parser errors fail the test with the script's text. Other exceptions go on to the caller,
    // where a test may expect them.
    void Run(const std::string& text) {
        try {
            game.vm->RunString(text);
        } catch (const N5cParser::Exception& error) {
            FAIL() << text << "\n" << error.message;
        }
    }
    // The value passes through the global 'result', which is overwritten.
    std::string Get(const std::string& expression) {
        Run("result = " + expression + ";");
        return game.vm->GetGlobalTable().Member("result").GetString().CharPtr();
    }
    // Time is checked before a frame, so a positive duration runs at least one: 0.1 seconds make
    // two of 0.05.
    void Pass(double seconds, float frame = 0.05f) {
        for (double time = 0; time < seconds; time += static_cast<double>(frame)) {
            game.clock.frameTime = frame;
            Phone().Update();
            game.exchange->Update();
            mission->Update(frame);
            game.vm->Update();
        }
    }

    PlayerClient& Phone() { return *game.phone; }
    Character& Person(const char* name) { return *mission->characters->Find(name); }
    std::string LastLine() { return std::string(Phone().GetConversation().back().text); }
    std::string Save() const {
        Storage storage;
        mission->WriteSave(storage);
        return storage.Text();
    }

    GameApp game;
    std::unique_ptr<Mission> mission;
};
