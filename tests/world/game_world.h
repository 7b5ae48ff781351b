/*
 * Gives tests a script machine and a world of their own, with ways to write scripts, save the
 * world as text and look objects up. The constructor sends message boxes to `errors` and the
 * destructor removes that hook. Both are shared by the whole process, so one GameWorld should be
 * alive at a time.
 */
#pragma once

#include "engine/core/game_text.h"
#include "engine/script/stdlib.h"
#include "engine/script/storage.h"
#include "engine/script/vectors.h"
#include "engine/script/vm.h"
#include "platform/files.h"
#include "platform/system.h"
#include "world/location.h"
#include "world/location_system.h"
#include "world/world.h"

#include <gtest/gtest.h>

// A failed assertion leaves this function, not the test that called it.
inline void WriteScript(const char* name, std::string_view text) {
    ASSERT_TRUE(File(name, "wb").Write(text));
}

// A fresh script machine with a world, as a game has them. Script errors end up in `errors`.
struct GameWorld {
    GameWorld() {
        errors.clear();
        SetMessageBoxHook([](const std::string& text, const std::string&, std::uint32_t) {
            errors += text + "\n";
            return static_cast<int>(IDOK);
        });
        RegisterStdlib(vm);
        RegisterVectorsLibrary(vm);
    }
    ~GameWorld() { SetMessageBoxHook(nullptr); }

    std::string Save() {
        Storage storage;
        world.Save(storage);
        return storage.Text();
    }

    template <class Record>
    Record& Object(std::string_view name) {
        auto* object = dynamic_cast<Record*>(world.FindObject(name));
        // A missing object and one of another type both come out null; throwing fails the test
        // instead of crashing it.
        if (!object)
            throw std::runtime_error("no such object: " + std::string(name));
        return *object;
    }

    static inline std::string errors;
    // The world is built with vm, so vm has to stay declared before it.
    N5cVM vm;
    dmWorld world{vm};
};
