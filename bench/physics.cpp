#include "engine/core/random.h"
#include "tests/objects/bodies.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <memory>
#include <utility>

// How long a step of the solver takes: objects of eight collision points fly about among as many balls. Ships
// and ports look at an object's way before its points are tested, most other things don't.

namespace {

// Whatever else the machine does meanwhile.
double GetCpuTime() { return static_cast<double>(std::clock()) / CLOCKS_PER_SEC; }

struct Lookout : SolidSphere {
    using SolidSphere::SolidSphere;
    bool CollidesWith(PhysicalObject& object) override {
        TVector<double> way;
        way.SetFromFloat(object.GetVelocity());
        const TVector<double> from = object.GetPosition();
        return SegmentHitsSphere(GetPosition(), size + 20, from, from + way);
    }
};

struct Times {
    double mean = 0, longest = 0; // milliseconds
    int contacts = 0;
};

template <class Target>
Times Measure(GameApp& game, int count) {
    Random random;
    const auto within = [&](double size) {
        const auto one = [&] { return (random.Next() / double(Random::Max) - 0.5) * size; };
        return TVector<double>{one(), one(), one()};
    };
    ArcadeSolver solver;
    std::vector<std::unique_ptr<Box>> boxes;
    std::vector<std::unique_ptr<SolidSphere>> balls;
    const double size = 200 * std::cbrt(count); // as crowded, however many there are
    for (int i = 0; i < count; ++i) {
        solver.AddCollidable(balls.emplace_back(std::make_unique<Target>(game, 50)).get());
        balls.back()->SetPosition(within(size));
        solver.AddPhysicalObject(boxes.emplace_back(std::make_unique<Box>(game, 20)).get());
        boxes.back()->SetPosition(within(size));
        boxes.back()->SetVelocity(within(400).ToFloat());
    }
    Times times;
    constexpr int steps = 200;
    for (int step = 0; step < steps; ++step) {
        const double start = GetCpuTime();
        solver.Step(1 / 60.0f);
        const double time = (GetCpuTime() - start) * 1000;
        times.mean += time / steps;
        times.longest = std::max(times.longest, time);
        for (auto& box : boxes)
            times.contacts += std::exchange(box->struck, nullptr) != nullptr;
    }
    return times;
}

} // namespace

int main() {
    GameApp game;
    for (const int count : {200, 400, 800}) {
        const auto print = [&](const char* what, const Times& times) {
            std::printf("%d objects among %d %s: %.2f ms a step, %.2f ms the longest, %d contacts\n", count,
                        count, what, times.mean, times.longest, times.contacts);
        };
        print("balls", Measure<SolidSphere>(game, count));
        print("balls that look out", Measure<Lookout>(game, count));
    }
}
