/*
 * Provides a live object that records its loading steps as words in a log, in the order in which
 * they are called. The file name chooses how creating its prototype ends: with an exception, with
 * nothing or with a prototype. Static counters tell how many objects and prototypes exist.
 */
#pragma once

#include "app/game_app.h"
#include "objects/live_object.h"
#include "objects/object_loading.h"

#include <gtest/gtest.h>

// An object that writes down what happens to it.
class TestObject : public LiveObject {
public:
    struct TestPrototype : Prototype {
        explicit TestPrototype(const N5String& file)
            : Prototype(file) {
            ++made;
            ++alive;
        }
        ~TestPrototype() override { --alive; }
        // Shared by all tests in the program. The first count only grows, so compare it with its
        // value before.
        static inline int made = 0, alive = 0;
    };

    explicit TestObject(GameApp& game)
        : LiveObject(game, nullptr, 100) {
        ++alive;
    }
    ~TestObject() override {
        // Unloads here, while the overrides and the log still exist.
        Unload();
        --alive;
    }

    std::string log;
    Event* holds = nullptr; // loading waits for it
    static inline std::atomic<int> alive = 0;

protected:
    std::unique_ptr<Prototype> CreatePrototype(const N5String& file) override {
        if (file == "broken.ini")
            throw std::runtime_error("broken");
        return file == "missing.ini" ? nullptr : std::make_unique<TestPrototype>(file);
    }
    void OnLoading() override {
        // Keeps the object in the middle of loading until the event is set. The word is logged
        // only after that.
        if (holds)
            holds->Wait();
        log += "loading ";
    }
    void InitFromPrototype(Prototype* prototype) override { log += prototype ? "prototype " : "nothing "; }
    void OnLoaded() override { log += "loaded "; }
    void OnAddingToScene() override { log += "adding "; }
    void AddToScene(Prototype*) override { log += "added "; }
    void OnRemovingFromScene() override { log += "removing "; }
    void OnUnloading() override { log += "unloading "; }
    void OnUnloaded() override { log += "unloaded "; }
};
