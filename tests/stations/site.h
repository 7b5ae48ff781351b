#pragma once

#include "engine/render/scene_lights.h"
#include "engine/sound/sound_system.h"
#include "objects/artificial_object.h"
#include "objects/artificial_object_list.h"
#include "objects/object_loading.h"
#include "platform/files.h"
#include "player/effects_around.h"
#include "ships/ship.h"
#include "tests/universe/system_stage.h"
#include "weaponry/weapons.h"
#include "world/ship.h"

#include <gtest/gtest.h>

// What stands in the game's own world, brought to life from its records, to be seen, touched and shot at.
class Site : public SystemStage {
protected:
    void SetUp() override {
        // The planet is but the background: it is painted coarser, which takes less time.
        settingsPath = (std::filesystem::current_path() / "tarn.ini").string();
        std::filesystem::copy_file(CONTENT_FOLDER "/files/tarn.ini", settingsPath,
                                   std::filesystem::copy_options::overwrite_existing);
        WriteProfileString(settingsPath, "Settings", "PlanetPlaneRTSize", "256");
        SystemStage::SetUp();
        EffectScene::Set(MakeEffectScene(*game));
        SetLightColor(1, 0.96f, 0.9f, 1, 0);
        SetAmbientColor(0.2f, 0.22f, 0.28f, 1);
    }
    void TearDown() override {
        game->DeleteAllTasks();
        EffectScene::Set(nullptr);
        SystemStage::TearDown();
    }

    // In its own location, loaded.
    ArtificialObject& Put(const char* name) {
        dmLocationObject* const record = game->world->FindObject(name);
        EXPECT_TRUE(record) << name;
        ArtificialObject* const object = CreateLiveObject(*record, *game);
        game->AddTask(object);
        game->starSystem->GetObjects()->Add(*object);
        object->SetSynchronous(true);
        object->InitFromDescription(record);
        if (auto* body = dynamic_cast<Collidable*>(object))
            game->physicsSolver->AddCollidable(body);
        object->UpdatePlacement(true);
        return *object;
    }

    // With its model.
    template <class Object = ArtificialObject>
    Object& Bring(const char* name) {
        ArtificialObject& object = Put(name);
        object.Instantiate();
        EXPECT_TRUE(object.GetModelNode()) << name;
        return dynamic_cast<Object&>(object);
    }

    // Things that the world has no example of, as a mission would add them, where another one stands.
    template <class Record, class Type>
    Record& AddRecord(const char* name, std::unique_ptr<Type> type, const char* besides) {
        type->Name = std::string(name) + " type";
        if (type->Model.IsEmpty())
            type->Model = "Models/GunTower/GunTower.n5t";
        const dmLocationObject& neighbour = *game->world->FindObject(besides);
        auto record = std::make_unique<Record>();
        record->Name = name;
        record->typeRecord = type.get();
        record->Latitude = neighbour.Latitude;
        record->Longitude = neighbour.Longitude;
        record->Altitude = neighbour.Altitude;
        record->OnGround = neighbour.OnGround;
        record->LoadDistance = neighbour.LoadDistance;
        record->Orientation = neighbour.Orientation;
        record->Hostility = Enemy;
        record->ApplyTypeRecord();
        game->world->AddEquipment(std::move(type));
        return static_cast<Record&>(*neighbour.location->AddObject(std::move(record)));
    }

    void LookAt(const std::string& name, const TVector<double>& from, const TVector<double>& at) {
        game->camera.matrix = LookTo((at - from).ToFloat(), up);
        SystemStage::Shoot(name, from * 0.001, at * 0.001);
    }

    // Shots of somebody beside it, until it has gone or has taken so many.
    static int Shoot(Collidable& target, Weapon& weapon, LiveObject& attacker, const TVector<double>& place,
                     int most) {
        const auto* object = dynamic_cast<const LiveObject*>(&target);
        for (int shot = 0; shot < most; ++shot) {
            if (object && object->IsBeingRemoved())
                return shot;
            target.OnHit({&attacker, &weapon, place, 1, {}, weapon.GetInfo()});
        }
        return most;
    }
    // An armed ship of the world in the place of the player's.
    Ship& BringShip(const char* name, const TVector<double>& place, int side) {
        dmLocationObject* const record = game->world->FindObject(name);
        record->Hostility = side;
        auto* const ship = new Ship(*game);
        game->AddTask(ship);
        ship->SetSynchronous(true);
        ship->InitFromDescription(record);
        ship->SetPosition(place);
        game->physicsSolver->AddPhysicalObject(ship);
        game->physicsSolver->AddCollidable(ship);
        ship->Instantiate();
        return *ship;
    }

    // What scripts were told since the last question: "ObjectDestroyed ShipDestroyed ".
    std::string TakeEvents() {
        std::string told;
        for (; heard < game->vm->PostedEvents().size(); ++heard)
            told += std::string(game->vm->PostedEvents()[heard].Member("type").GetString().View()) + " ";
        return told;
    }

    static TVector<double> Beside(const LiveObject& object, const N5mVector& place) {
        N5mVector turned;
        return object.GetPosition() + Widen(object.GetOrientation().RotateVector(turned, place));
    }

    // Of the ship's places, all together.
    static float GetDamage(const Ship& ship) {
        float damage = 0;
        for (const DamageNode& node : ship.GetShipRecord()->DamageNodes)
            damage += node.EnergyArmour + node.Armour;
        return damage;
    }

    N5mVector upInModel{0, 0, 1};
    N5sSystem sounds{IDirectSound8::Pulled};
    std::size_t heard = 0;

    void Wait(float seconds, float frame = 0.05f) {
        game->clock.fixedStep = frame;
        for (float time = 0; time < seconds; time += frame) {
            game->N5aApplication::Tick(0);
            game->starSystem->GetObjects()->Update(game->playerShip->GetPosition());
        }
    }

    // From some metres beside it, in its own frame. What stands on the ground next to the camera is drawn by
    // the frame, not here: it is looked at from afar, through a small angle.
    void Look(const std::string& name, const LiveObject& object, const N5mVector& from,
              const N5mVector& at = {}, double angle = 1.0472) {
        SetLightDirection(-0.6f, 0.35f, -0.7f, 0);
        game->camera.fieldOfView = angle;
        game->clock.fixedStep = 0.02f;
        object.GetOrientation().RotateVector(up, upInModel);
        LookAt(name, Beside(object, from), Beside(object, at));
        game->camera.fieldOfView = 1.0472;
    }
};
