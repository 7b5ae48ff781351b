/*
 * Runs a simulated battle at a fixed time step and prints what a frame costs, split into pilots,
 * other work on the ships, and physics. Timed versions of two AI tasks are registered under names
 * that the fighters' orders quote, so this must happen before the first ship is sent. The tasks
 * add their time to a global sum, which main resets for each round and takes off the time of
 * Update. The second round keeps the ships of the first and adds more.
 */
#include "ai/defence_attack.h"
#include "engine/render/device.h"
#include "engine/render/effect.h"
#include "engine/render/texture_loading.h"
#include "tests/ai/battlefield.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <ctime>

// What a frame of a battle costs without drawing, in the game's folder: bench_battle [seconds]. Fighters in
// wings of five attack two freighters and those who defend them. Whoever is shot down comes back.

namespace {

// Whatever else the machine does meanwhile.
double GetCpuTime() { return static_cast<double>(std::clock()) / CLOCKS_PER_SEC; }

// Asked of the kernel, that for each pilot would cost as much as he does.
double GetQuickTime() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// Global because the tasks are made by the registered factory, which knows nothing of the battle.
double pilots = 0; // seconds that their attacks took

// Takes over the constructors and the answer of the real task, so the pilots behave as they would
// without the clock.
template <class Task>
struct Timed final : Task {
    using Task::Task;
    bool Step() override {
        const double start = GetQuickTime();
        const bool claims = Task::Step();
        pilots += GetQuickTime() - start;
        return claims;
    }
};

template <class Task>
void Register(const char* name) {
    RegisterAIShipTask({name, [](std::uint32_t priority, AIShipTaskEvents* listener) {
                            return std::unique_ptr<AIShipTask>(new Timed<Task>(priority, listener));
                        }});
}

class Battle : public Battlefield {
public:
    void Fill(int fighters) {
        for (const char* name : {"Mule 1", "Mule 2"})
            if (!world.FindObject(name))
                Send("Ship Mule", name, Friend, "");
        // The count outlives the call, so a second one only adds: after 60 fighters, Fill(120)
        // sends numbers 60 to 119.
        for (; count < fighters; ++count)
            Send(GetType(count), Name(count), GetSide(count), GetOrders(count));
    }

    // Those who have lost their ship get another one.
    void Reinforce() {
        for (const char* name : {"Mule 1", "Mule 2"})
            if (Clear(name))
                Send("Ship Mule", name, Friend, "");
        // A number stands for the same type, side and orders each time, so the make-up of the
        // battle stays the same. Place and weapons are drawn anew.
        for (int i = 0; i < count; ++i)
            if (Clear(Name(i)))
                Send(GetType(i), Name(i), GetSide(i), GetOrders(i));
    }

    // Counts freighters as well as fighters.
    int lost = 0;

private:
    static N5String Name(int i) { return N5String::Format("Fighter %d", i); }
    // Wings of five change sides in turn: 0 to 4 are friends, 5 to 9 enemies, 10 to 14 friends
    // again. Both 60 and 120 fighters split evenly.
    static Side GetSide(int i) { return i / 5 % 2 == 0 ? Friend : Enemy; }
    static const char* GetType(int i) {
        return i % 5 == 0 ? "Ship Goshawk" : i % 5 == 4 ? "Ship Scorpion" : "Ship Kestrel";
    }
    static std::string GetOrders(int i) {
        // In an enemy wing the first goes for the freighters and the other four for several
        // targets. In a friendly one the first two protect Mule 1 and three attack, so fighter 5
        // hunts freighters and fighter 6 doesn't.
        if (GetSide(i) == Enemy)
            return i % 5 == 0 ? "'TimedAttack', {'Target' => {'Mule 1', 'Mule 2'}}"
                              : "'TimedAttack', {'MultipleTargets' => 1}";
        return i % 5 < 2 ? "'TimedDefence', {'Protected' => 'Mule 1'}"
                         : "'TimedAttack', {'MultipleTargets' => 1}";
    }
    TVector<double> DrawPlace(Side side) const {
        // With fractions from 0 to 1 each coordinate lies within 1500 of the middle. Enemies are
        // 4000 further along the third axis, from 2500 to 5500, so the sides start at least 1000
        // apart.
        const auto one = [] { return (RandomFraction() - 0.5) * 3000; };
        return At(one(), one(), one() + (side == Enemy ? 4000 : 0));
    }
    bool Clear(const N5String& name) {
        // Relies on a wreck staying in the place under its name until it is removed here, which
        // also frees the name for the ship sent next.
        auto* const ship = dynamic_cast<Ship*>(place.FindObject(name.View())->events);
        if (!ship || !ship->IsExploded())
            return false;
        Remove(*ship);
        ++lost;
        return true;
    }
    void Send(const char* type, const N5String& name, Side side, const std::string& orders) {
        constexpr const char* guns[] = {"Stilet", "Talon", "Lighthouse", "Rattle", "Anvil", "Damper"};
        // Hornet is listed twice and so comes up in two of seven draws.
        constexpr const char* others[] = {"Hornet",  "Wasp", "Hornet",   "Mallet",
                                          "Glitter", "Plum", "Plum Cake"};
        const auto pick = [](const auto& names) {
            return names[static_cast<std::size_t>(RandomNumber()) % std::size(names)];
        };
        Add(type, name.CharPtr(), side, DrawPlace(side), orders, RandomNumber() % 3,
            {pick(guns), "Stilet", pick(others)});
    }

    int count = 0;
};

} // namespace

int main(int argumentCount, char** arguments) {
    const double seconds = argumentCount > 1 ? std::atof(arguments[1]) : 20;
    if (DevCreateDevice(nullptr, 64, 64, true, TextureA8R8G8B8, Depth24Stencil8, 2, 0, 72) != S_OK)
        return 1;
    InitThreadTextureOptions();
    SetEffectFolder("FX\\N5DI\\");
    Register<DiscreteAttack>("TimedAttack");
    Register<DefenceAttack>("TimedDefence");
    Battle battle;
    // Each frame advances the game by the same time however long it takes to compute, so 20
    // seconds are always 1200 frames.
    battle.game.clock.fixedStep = 1.0f / 60;
    for (const int fighters : {60, 120}) {
        battle.Fill(fighters);
        const auto frames = static_cast<int>(seconds * 60);
        double ships = 0, physics = 0, longest = 0;
        pilots = battle.lost = 0;
        for (int i = 0; i < frames; ++i) {
            const double start = GetCpuTime();
            battle.Update();
            const double middle = GetCpuTime();
            battle.Move();
            const double end = GetCpuTime();
            ships += middle - start;
            physics += end - middle;
            longest = std::max(longest, end - start);
            // Once in a second of the game, and after the last clock reading, so that making new
            // ships isn't counted.
            if (i % 60 == 0)
                battle.Reinforce();
        }
        // Turns a sum of seconds into milliseconds per frame: 6 seconds over 1200 frames are 5 ms.
        // The longest frame is a single one and is only multiplied by 1000.
        const double scale = 1000.0 / frames;
        std::printf("%3d fighters: %.2f ms a frame, %.2f the longest: pilots %.2f, weapons and systems %.2f, "
                    "physics %.2f; %d shot down\n",
                    fighters, (ships + physics) * scale, longest * 1000, pilots * scale,
                    (ships - pilots) * scale, physics * scale, battle.lost);
    }
}
