/*
 * Builds a small game in which ships can be made, flown and listened to without a window or real
 * time. A type is written to an ini file, a record refers to the type, and a ship is set up from
 * the record, so they are made in that order. Time passes only in Fly, or where a test moves the
 * clock itself.
 */
#pragma once

#include "app/game_app.h"
#include "engine/script/vm.h"
#include "objects/physics/physics_solver.h"
#include "platform/files.h"
#include "ships/ship_parts.h"
#include "world/location.h"
#include "world/ship.h"
#include "world/world.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

// An empty planet's space with records of ships, and ships made from them.
class Fleet : public testing::Test {
protected:
    static constexpr float Frame = 0.05f;
    static constexpr double Height = 7'000'000; // metres from the centre

    Fleet() { place.world = &world; }
    // Ships use the records, the world and the solver, which are destroyed before the game, so
    // they have to go first.
    ~Fleet() override { game.DeleteAllTasks(); }

    // A type of ship with a description of its own.
    dmShipInfo& AddType(const char* name, const std::string& description) {
        // The name becomes the file name, so two types in one test need different names.
        const std::string file = std::string(name) + ".ini";
        EXPECT_TRUE(File(file.c_str(), "wb").Write(description));
        auto type = std::make_unique<dmShipInfo>();
        type->Name = name;
        type->Model = file;
        dmShipInfo& added = *type;
        world.AddEquipment(std::move(type));
        return added;
    }

    dmShip& AddRecord(dmShipInfo& type, const char* name = "Somebody") {
        auto record = std::make_unique<dmShip>();
        record->Name = name;
        record->typeRecord = &type;
        record->Altitude = Height;
        record->Energy = 66;
        return static_cast<dmShip&>(*place.AddObject(std::move(record)));
    }

    template <class Class = Ship>
    Class& AddShip(dmShip& record) {
        auto* ship = new Class(game);
        game.AddTask(ship);
        ship->SetSynchronous(true);
        ship->InitFromDescription(&record);
        solver.AddPhysicalObject(ship);
        solver.AddCollidable(ship);
        return *ship;
    }

    void Fly(double seconds) {
        // Part of a frame counts as a whole one. Ships update first, then the solver moves them,
        // and the game time follows last.
        for (int frame = 0; frame < seconds / Frame; ++frame) {
            game.clock.frameTime = Frame;
            for (std::uint32_t i = 0; i < AllCollection<DynamicShip>::Array.Count(); ++i)
                AllCollection<DynamicShip>::Array[i]->Update();
            solver.Step(Frame);
            game.clock.gameTime += Frame;
        }
    }

    // What scripts were told since the last question: "ShipHit ShipBurn ".
    std::string TakeEvents(const char* member = nullptr) {
        std::string told;
        // The list of events keeps growing, so an index remembers how far it has been read. With a
        // member given, its value follows the type after a colon.
        for (std::size_t i = heard; i < game.vm->PostedEvents().size(); ++i) {
            const N5cHandle& event = game.vm->PostedEvents()[i];
            told += event.Member("type").GetString().View();
            if (member && event.HasMember(member))
                told += ":" + std::string(event.Member(member).GetString());
            told += " ";
        }
        heard = game.vm->PostedEvents().size();
        return told;
    }

    GameApp game;
    dmWorld world{*game.vm};
    dmPlanet place;
    ArcadeSolver solver;

private:
    std::size_t heard = 0;
};
