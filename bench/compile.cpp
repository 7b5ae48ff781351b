/*
 * Builds one long script text in memory, compiles it ten times over and prints the quickest round,
 * so that a slow first round or other load on the machine hardly shows.
 */
#include "engine/script/compiler.h"

#include <algorithm>
#include <chrono>
#include <cstdio>

// How long a saved world takes to compile.

namespace {

std::string SavedWorld(int objects) {
    std::string text;
    // snprintf cuts what does not fit, and the cut text would still be appended, so a longer
    // template needs a larger array.
    char line[1000];
    for (int i = 0; i < objects; ++i) {
        std::snprintf(
            line, sizeof line,
            "World.Create('ship', 'pirate_%d', vector(%.16g,%.16g,%.16g), quaternion(0.5,0.5,-0.5,0.5));\n"
            "with (World.Find(\"pirate_%d\")) {\n"
            "    nick = 'Captain\\'s friend %d'; hull = %.16g; shield = %d; enemy = %d > 3 and not docked;\n"
            "    cargo = { 'ore' => %d, 'fuel' => %.16g, 2 => { 'a' => 1, 'b' => nil } };\n"
            "    orders = 'patrol'::%d::{ 'from' => vector(1,2,3), 'to' => 'station_%d' }::nil;\n"
            "}\n",
            i, i * 1234.5678, i / 7.0, -i * 3.25, i, i, i / 3.0, i, i, i, i * 0.1, i, i % 50);
        text += line;
    }
    return text;
}

} // namespace

int main() {
    const std::string text = SavedWorld(10'000);
    double best = 1e9;
    std::size_t words = 0;
    for (int round = 0; round < 10; ++round) {
        auto start = std::chrono::steady_clock::now();
        // The text was made before the loop, so its making is not timed. The size that gets
        // printed is that of the last round.
        words = CompileScript(text).code.size();
        std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
        best = std::min(best, time.count());
    }
    std::printf("10000 objects, %.1f MB of text, %zu words: %.0f ms\n", text.size() / 1e6, words, best);
}
