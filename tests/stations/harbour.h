/*
 * Builds a station out of a model text written on the spot, and puts ships on the line that leads
 * into it. Place only sets where and how a ship moves; the station sees it in the next
 * solver.Step, and FlyIn does both for one beacon after another. OpenStation may be called again
 * once the old station has been removed, as the type stays in the world.
 */
#pragma once

#include "ships/ship_docking.h"
#include "stations/station_kinds.h"
#include "tests/ships/fleet.h"
#include "world/station.h"
#include "world/station_info.h"

#include <numbers>

// A station whose way in leads along Z, towards its middle: five check points, the last of them in the dock.
class Harbour : public Fleet {
protected:
    static constexpr float Beacons[] = {1300, 1000, 700, 420, 150}; // metres from the middle
    // Here the dock takes over. FlyIn stops after this beacon unless told otherwise.
    static constexpr int Gate = 2;

    Harbour() {
        std::string text = "[Repulsion]\nPositionExitX=0\nPositionExitY=-100\nPositionExitZ=300\n";
        for (const char axis : {'X', 'Y', 'Z'})
            text += std::string("OvaloidForceBackPosition") + axis + "=0\nOvaloidForceBackRadius" + axis +
                    "=600\n";
        text += "[CheckPoints]\n";
        for (int i = 0; i < 5; ++i) {
            // The file counts from the dock outwards, the tests from outside: beacon 0 at 1300
            // metres is CheckPoint4, and beacon 4 at 150 is CheckPoint0.
            const std::string name = "CheckPoint" + std::to_string(4 - i);
            text += name + "X=0\n" + name + "Y=0\n" + name + "Z=" + std::to_string(Beacons[i]) + "\n" + name +
                    "Radius=60\n";
        }
        EXPECT_TRUE(File("harbour.ini", "wb").Write(text));
        auto info = std::make_unique<dmStationInfo>();
        info->Name = "harbour";
        info->Model = "harbour.ini";
        info->SubType = "Repulsion";
        info->ExteriorFilm = "missing_film.n5c";
        // Taken before the move, after which info is empty and the world owns the type.
        type = info.get();
        world.AddEquipment(std::move(info));
        OpenStation();
    }

    void OpenStation() {
        auto made = std::make_unique<dmStation>();
        made->Name = "Harbour";
        made->typeRecord = type;
        made->Altitude = Height;
        made->EnterEnabled = 1;
        record = static_cast<dmStation*>(place.AddObject(std::move(made)));
        station = dynamic_cast<Exterior*>(CreateArtificialObject("repulsion", game));
        ASSERT_TRUE(station);
        game.AddTask(station);
        station->SetSynchronous(true);
        station->InitFromDescription(record);
    }

    Ship& AddVisitor(const char* name = "Visitor") {
        // The type is added for the first visitor, and later ones share it.
        dmEquipmentInfo* known = world.FindEquipment("visitor");
        auto& shipType = known ? static_cast<dmShipInfo&>(*known) : AddType("visitor", "");
        Ship& ship = AddShip(AddRecord(shipType, name));
        Place(ship, 3000);
        return ship;
    }

    // On the line that leads into the dock, looking along it.
    void Place(Ship& ship, float distance, float speed = 50, float yaw = 0, float roll = 0) {
        // Roll comes first, then the half turn that points the nose to the middle, with yaw added
        // to it.
        N5mQuaternion orientation = N5mQuaternion::FromAngles(0, 0, roll);
        orientation.MultiplyInPlace(N5mQuaternion::FromAngles(0, std::numbers::pi_v<float> + yaw, 0));
        ship.SetPosition(station->ToLocation({0, 0, distance}));
        ship.SetOrientation(orientation);
        // Towards the middle whatever the yaw, so a ship placed askew drifts sideways.
        ship.SetVelocity({0, 0, -speed});
        // Callers that want a spin set it after Place.
        ship.SetAngularVelocity({});
    }

    void FlyIn(Ship& ship, int beacons = Gate + 1) {
        for (int i = 0; i < beacons; ++i) {
            Place(ship, Beacons[i]);
            solver.Step(0.02f);
        }
    }

    dmStationInfo* type = nullptr;
    dmStation* record = nullptr;
    Exterior* station = nullptr; // a task
};
