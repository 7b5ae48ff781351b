/*
 * Drives live objects through the world's records, their models and a saved file. The fixture
 * writes one good and one broken model and puts a location into the game; BringToLife then ties a
 * record to a new object, which becomes both a task of the game and an entry in the location's
 * list. From there the tests move a viewer, tick the game or wait for models. Each dmWorld is
 * local to its test body, so the tasks are deleted before the body ends, while the records still
 * exist.
 */
#include "engine/core/ini_cache.h"
#include "engine/core/random.h"
#include "engine/render/effect.h"
#include "engine/script/storage.h"
#include "objects/artificial_object.h"
#include "tests/objects/game.h"
#include "tests/objects/location.h"
#include "tests/render/sample_model.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"
#include "world/equipment.h"
#include "world/location.h"
#include "world/world.h"

#include <filesystem>

namespace {

// The world's objects as the game brings them to life, in a location without ground.
class WorldObjects : public Drawing {
protected:
    void SetUp() override {
        Drawing::SetUp();
        UseGameEffects();
        ModelWriter model(ModelWriter::Binary);
        model.Open("MDLS", "box", N5mVector(), 2.0f, 0);
        AddSampleBox(model, {"Default", {}}, {});
        model.Close();
        WriteWholeFile("box.n5t", model.Finish());
        WriteWholeFile("broken.n5t", "N5FT broken");
        auto made = std::make_unique<TestLocation>(game);
        // A borrowed pointer: the list is part of the location that game.starSystem owns from the
        // next line on, so it is good only until TearDown resets that.
        objects = &made->objects;
        game.starSystem = std::move(made);
    }

    void TearDown() override {
        // Loading has to end before the tasks go, and the tasks before the location that lists
        // them. Only after all of this does a count of zero prove that no live object was left
        // over.
        WaitForObjectInstantiations();
        game.DeleteAllTasks();
        game.starSystem.reset();
        ReleaseAllEffects();
        EXPECT_EQ(AllCollection<LiveObject>::Array.Count(), 0u);
        Drawing::TearDown();
    }

    // A failed ASSERT_TRUE returns from this helper only; the test that called it goes on.
    void BringToLife(dmLocationObject& record) {
        ArtificialObject* object = CreateArtificialObject("Object", game);
        ASSERT_TRUE(object);
        game.AddTask(object);
        objects->Add(*object);
        object->InitFromDescription(&record);
    }

    // The qualified name runs the base class's Tick itself, even where GameApp overrides it.
    void Frame() { game.N5aApplication::Tick(); }

    GameApp game;
    ArtificialObjectList* objects = nullptr;
};

} // namespace

TEST_F(WorldObjects, ComeAndGoThousandsOfTimes) {
    dmWorld world(*game.vm);
    world.Load(CONTENT_FOLDER "/files/World.n5c");
    dmLocation& terna = *world.FindLocation("Terna");
    // A fixed seed repeats the same order of events in every run, so that a failure can be found
    // again.
    SeedRandom(7);
    int shown = 0;
    for (int round = 0; round < 3000; ++round) {
        auto record = std::make_unique<dmLocationObject>();
        // Broken wins over missing: round 63 divides by both 7 and 9 and gets broken.n5t, round 9
        // gets missing.n5t, round 10 the good box.
        record->Model = round % 7 == 0 ? "broken.n5t" : round % 9 == 0 ? "missing.n5t" : "box.n5t";
        record->Altitude = RandomNumber() * 3.0;
        record->AsteroidIndex = round % 5 == 0 ? 3 : -1;
        BringToLife(*terna.AddObject(std::move(record)));

        // The player flies to and fro between what there is.
        objects->Update({RandomNumber() * 3.0, 0, 0});
        // Counts objects with a model once per round, so one that stays for ten rounds adds ten.
        for (int i = 0; i < objects->Count(); ++i)
            shown += objects->ListAt(i)->GetModelNode() != nullptr;
        // The list must not be empty here, as the remainder by a count of zero is undefined; a
        // record was brought to life just before.
        ArtificialObject& some = *objects->ListAt(RandomNumber() % objects->Count());
        // Five of the eight numbers take the object away by a different route; 5, 6 and 7 leave it
        // alone, so that the list can grow.
        switch (RandomNumber() % 8) {
        case 0:
            some.ScheduleRemoval();
            break;
        case 1:
            some.Destroy();
            break;
        case 2:
            game.RemoveTask(&some);
            break;
        case 3:
            objects->RemoveAt(objects->IndexOf(&some));
            some.RemoveFromWorld();
            break;
        case 4:
            some.RemoveFromScene();
            break;
        }
        // True in six rounds, 0, 500 and so on up to 2500.
        if (round % 500 == 0)
            objects->ReleaseAll();
        Frame();
    }
    // Without this the rounds could pass with no model ever loaded.
    EXPECT_GT(shown, 1000);
    game.DeleteAllTasks();
}

TEST_F(WorldObjects, HaveTheirModels) {
    LinkContent("Models");
    dmWorld world(*game.vm);
    world.Load(CONTENT_FOLDER "/files/World.n5c");
    for (const char* place : {"Terna", "Shards"}) {
        dmLocation& location = *world.FindLocation(place);
        for (std::uint32_t i = 0; i < location.GetObjectCount(); ++i) {
            dmLocationObject& record = *location.GetObject(i);
            const dmEquipmentInfo* const type = record.typeRecord;
            if (type && type->Model.Find(".ini") > 0) { // a description that names the model
                N5String model;
                // The search stops at the first hit, so model keeps that value. Names found under
                // these two keys are relative to the folder of the description, while Model_close
                // below is used as it stands.
                const bool isBeside = IniGetN5String(model, type->Model, "Ship", "Model") ||
                                      IniGetN5String(model, type->Model, "Model", "Model");
                EXPECT_TRUE(isBeside || IniGetN5String(model, type->Model, "Model", "Model_close"));
                record.Model = isBeside ? GetPathFolder(type->Model) + model : model;
            } else if (type) {
                record.Model = type->Model;
            }
            record.typeRecord = nullptr; // a plain object would show its type's model
            BringToLife(record);
            auto* object = dynamic_cast<LiveObject*>(record.events);
            // The viewer is put where the object is, so that distance is no reason for a lacking
            // model.
            objects->Update(object->GetPosition());
            object->WaitForInstantiation();
            // A perimeter is the one kind that may go without a model.
            EXPECT_TRUE(object->GetModelNode() || record.kind == ObjectKind::Perimeter)
                << record.Name.CharPtr() << ": " << record.Model.CharPtr();
        }
    }
    game.DeleteAllTasks();
}

TEST_F(WorldObjects, AreSavedWhereTheyAre) {
    const std::string file = CONTENT_FOLDER "/files/World.n5c";
    dmWorld world(*game.vm);
    world.Load(file);
    const TVector<double> place{7000123.5, -3000.25, -1000000};
    // Errors add up over the rounds: a loss of 0.6 per save would pass after one round, but be 1.2
    // after two and fail.
    for (int round = 0; round < 3; ++round) {
        // Looked up anew in each round, because the world is loaded again at the end of the one
        // before.
        dmLocation& terna = *world.FindLocation("Terna");
        for (std::uint32_t i = 0; i < terna.GetObjectCount(); ++i)
            BringToLife(*terna.GetObject(i));
        auto* harbour = dynamic_cast<LiveObject*>(world.FindObject("Harbour")->events);
        ASSERT_TRUE(harbour);
        // Moved only once; later rounds must find the place in what was saved.
        if (round == 0)
            harbour->SetPosition(place);
        EXPECT_LT((harbour->GetPosition() - place).Length(), 1) << "after " << round << " rounds";
        // The world saves its records, so the live objects have to write their state back to them
        // first.
        for (LiveObject* object : AllCollection<LiveObject>::Array)
            object->SaveToDescription();
        Storage storage;
        world.Save(storage);
        WriteWholeFile("saved.n5c", storage.Text());
        // The objects go before Load replaces the contents of the world they were made from.
        game.DeleteAllTasks();
        world.Load(file, "saved.n5c");
    }
}
