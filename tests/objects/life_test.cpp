/*
 * Follows objects from loading through their time in the scene to their removal, while loader
 * threads work alongside the test. The test objects write each step into a log, and counters of
 * living objects and prototypes show what has been let go. Some tests hold a loader back with an
 * event or suspend the object threads, and then run frames by hand to see when an object goes.
 * Whatever is still loading at the end of a test is waited for in TearDown before the tasks are
 * deleted.
 */
#include "engine/script/vm.h"
#include "tests/objects/game.h"
#include "world/location.h"

#include <chrono>

namespace {

using Prototype = TestObject::TestPrototype;

class ObjectLife : public testing::Test {
protected:
    TestObject& Add() {
        auto* object = new TestObject(game);
        game.AddTask(object);
        return *object;
    }

    // The qualified call goes to this very Tick, past any override in GameApp.
    void Frame() { game.N5aApplication::Tick(); }

    // The counts are taken after the tasks are deleted, so an object that does not let go of its
    // prototype shows up here.
    void TearDown() override {
        WaitForObjectLoads();
        WaitForObjectInstantiations();
        game.DeleteAllTasks();
        EXPECT_EQ(TestObject::alive, 0);
        EXPECT_EQ(Prototype::alive, 0);
    }

    // Members are destroyed in reverse order, so go ends before game. No loader may still be held
    // by it once TearDown is over.
    GameApp game;
    Event go{Event::Manual}; // for objects that wait while they are being loaded
};

} // namespace

TEST_F(ObjectLife, SharesOnePrototypeForAFile) {
    // The counter is static and would otherwise carry on from the tests that ran before.
    Prototype::made = 0;
    for (int round = 1; round <= 2; ++round) {
        std::vector<TestObject*> objects;
        for (int i = 0; i < 100; ++i) {
            objects.push_back(&Add());
            // Ten of the hundred objects load synchronously, so both ways of loading have to
            // arrive at the same prototype.
            objects.back()->SetSynchronous(i % 10 == 0);
            objects.back()->Load("ship.ini");
            objects.back()->Instantiate();
        }
        WaitForObjectLoads();
        WaitForObjectInstantiations();
        // The first round makes one prototype for its hundred objects. All of them let go of it at
        // the end of the round, so the second round has to make another, and the count is 2 rather
        // than 1 or 200.
        EXPECT_EQ(Prototype::made, round);
        const auto* prototype = objects[0]->GetPrototype();
        EXPECT_NE(prototype, nullptr);
        for (TestObject* object : objects) {
            EXPECT_TRUE(object->IsLoaded() && object->GetPrototype() == prototype);
            object->Load("ship.ini"); // once more, without letting go of the first
            // This may come while the second load is still running. The log has "loaded" before
            // "removing" all the same, so Unload has to let the loader finish first.
            object->Unload();
            EXPECT_EQ(object->log, "loading prototype loaded adding added loading prototype loaded "
                                   "removing unloading unloaded ");
        }
        EXPECT_EQ(Prototype::alive, 0);
    }
}

TEST_F(ObjectLife, GoesOnWithoutAPrototypeThatCannotBeRead) {
    for (const char* file : {"missing.ini", "broken.ini"})
        for (const bool synchronous : {false, true}) {
            TestObject& object = Add();
            object.SetSynchronous(synchronous);
            object.Load(file);
            object.WaitForLoad();
            EXPECT_TRUE(object.IsLoaded());
            EXPECT_EQ(object.log, "loading nothing loaded ") << file;
        }
}

// Each of these would hang.
TEST_F(ObjectLife, LetsTheLoaderIntoTheScriptMachineWhileItWaits) {
    struct Scripted : TestObject {
        using TestObject::TestObject;
        // Unload has to run while the overrides below still exist. In the destructor of TestObject
        // this part would be gone, perhaps with a loader inside OnLoading.
        ~Scripted() override { Unload(); }
        void OnLoading() override { const MutexGuard guard(N5cVM::Mutex()); }
        void OnAddingToScene() override { const MutexGuard guard(N5cVM::Mutex()); }
    };
    // Two guards on one thread give a depth of 2. The loader needs the same mutex in OnLoading, so
    // each wait has to give up both levels, not just one, and take both back before it returns.
    const MutexGuard script(N5cVM::Mutex()), deeper(N5cVM::Mutex());
    const std::function<void(LiveObject&)> waits[] = {
        [](LiveObject& object) { object.Unload(); },
        [](LiveObject& object) { object.RemoveFromScene(); },
        [](LiveObject&) { WaitForObjectLoads(); },
        [](LiveObject&) { WaitForObjectInstantiations(); },
        [this](LiveObject&) {
            TestObject& other = Add();
            other.SetSynchronous(true);
            other.Load("other.ini");
            EXPECT_TRUE(other.IsLoaded());
        },
        [this](LiveObject& object) { game.RemoveTask(&object); },
    };
    for (const auto& wait : waits)
        for (const bool suspended : {false, true}) {
            auto* object = new Scripted(game);
            game.AddTask(object);
            // The waits have to come to an end with the object threads suspended too.
            SuspendObjectThreads(suspended);
            object->Load("ship.ini");
            object->Instantiate();
            wait(*object);
            EXPECT_EQ(N5cVM::Mutex().Depth(), 2);
        }
}

TEST_F(ObjectLife, SuspendedObjectsWait) {
    SuspendObjectThreads(true);
    TestObject& object = Add();
    object.Load("ship.ini");
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_TRUE(object.IsLoading());
    SuspendObjectThreads(false);
    // Polling leaves the work to the threads. The waits in the test above end even while the
    // threads are suspended, so such a wait would not show that they go on by themselves.
    while (object.IsLoading())
        std::this_thread::yield();
}

TEST_F(ObjectLife, LeavesTheWorldWithItsRecord) {
    dmPlanet planet;
    TestObject& object = Add();
    object.InitFromDescription(planet.AddObject(std::make_unique<dmLandscapeObject>()));
    const LiveObjectPointer pointer = &object, copy = pointer;
    object.holds = &go;
    object.Load("ship.ini");
    object.ScheduleRemoval();
    for (int frame = 0; frame < 10; ++frame)
        Frame();
    EXPECT_EQ(planet.GetObjectCount(), 1u) << "it is still being loaded";

    go.Set();
    object.WaitForLoad();
    // The ten frames during the load do not count. Once it is over, two frames leave the record in
    // place, the third removes it and the fourth ends the object.
    Frame();
    Frame();
    EXPECT_EQ(planet.GetObjectCount(), 1u);
    Frame();
    EXPECT_EQ(planet.GetObjectCount(), 0u);
    EXPECT_FALSE(pointer.IsNull());
    Frame();
    // Both pointers are cleared with the object, and the reference to it dangles from here on.
    EXPECT_TRUE(pointer.IsNull() && copy.IsNull());
}

TEST_F(ObjectLife, EndsWhenTheLoaderIsThrough) {
    TestObject& object = Add();
    const LiveObjectPointer pointer = &object;
    object.holds = &go;
    object.SetPosition({1, 2, 3});
    object.Load("ship.ini");
    object.Destroy();
    // The position is reset at once, though the object itself has to stay until the loader is done
    // with it.
    EXPECT_EQ(object.GetPosition(), TVector<double>());
    for (int frame = 0; frame < 3; ++frame)
        Frame();
    EXPECT_FALSE(pointer.IsNull());
    go.Set();
    object.WaitForLoad();
    Frame();
    EXPECT_TRUE(pointer.IsNull());

    // When the game ends first, it takes the object with it.
    go.Clear();
    TestObject& last = Add();
    // A manual event stays set, so without the Clear above this load would not be held.
    last.holds = &go;
    last.Load("ship.ini");
    last.Destroy();
    Frame();
    // The loader has to be let go here, or TearDown would wait for it for ever.
    go.Set();
}
