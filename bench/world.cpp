/*
 * Loads a world from a script, saves it to text, runs that text and builds the world again from
 * what the run left in the machine. Each stage is timed, and the growth of the heap in the last
 * one is divided by the number of objects.
 */
#include "world/world.h"
#include "engine/script/stdlib.h"
#include "engine/script/storage.h"
#include "engine/script/vectors.h"
#include "engine/script/vm.h"
#include "platform/files.h"
#include "world/location.h"
#include "world/location_system.h"

#include <chrono>
#include <cstdio>
#include <malloc.h>

// How long a world of ten thousand objects takes to read and to write, and how much memory an object needs.

namespace {

template <class Work>
double Milliseconds(Work work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

int CountObjects(const dmWorld& world) {
    int count = 0;
    for (const dmLocationSystem& system : world.systems)
        for (const dmLocation& location : system.locations)
            count += static_cast<int>(location.GetObjectCount());
    return count;
}

} // namespace

int main() {
    N5cVM vm;
    RegisterStdlib(vm);
    RegisterVectorsLibrary(vm);
    // Set before Load, so that the script finds both globals when it runs.
    vm.Variable("copies").Set(300);
    vm.Variable("strange").Set("name");
    dmWorld world(vm);
    world.Load(SOURCE_FOLDER "/tests/world/every_kind.n5c");
    const int objects = CountObjects(world);

    Storage saved;
    std::printf("write %d objects: %.0f ms\n", objects, Milliseconds([&] { world.Save(saved); }));
    // The temporary File is gone at the end of this statement, so the text is complete on disk
    // before RunFile opens it.
    File("bench_world.n5c", "wb").Write(saved.Text());
    std::printf("run the %.1f MB of a saved game: %.0f ms\n", saved.Text().size() / 1e6,
                Milliseconds([&] { vm.RunFile("bench_world.n5c"); }));
    DeleteFile("bench_world.n5c");

    world.Clear();
    // Taken after Clear, so the old objects don't hide the new ones. An increase of 4,000,000
    // bytes for 10,000 objects would print 400.
    const std::size_t before = mallinfo2().uordblks;
    std::printf("read them: %.0f ms\n", Milliseconds([&] { world.ReadFromScript(); }));
    std::printf("memory: %.0f bytes an object\n", double(mallinfo2().uordblks - before) / objects);
}
