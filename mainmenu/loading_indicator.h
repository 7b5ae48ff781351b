#pragma once

#include "platform/clock.h"
#include "platform/graphics.h"

#include <array>
#include <cstddef>
#include <mutex>
#include <optional>
#include <string>

// The picture and the bar that are shown while a game loads. The load passes six milestones; after each the
// bar moves as fast as it must to be full when the load is expected to end, and at the last one it is full.
// What to expect is known from a reference run, whose times stand in the settings, and from how long this
// machine took to start the program.
//
// The main thread sets it up and passes the milestones, the loading screen's thread draws.
class LoadingIndicator {
public:
    explicit LoadingIndicator(const std::string& settingsPath);
    ~LoadingIndicator() { Release(); }
    LoadingIndicator(const LoadingIndicator&) = delete;
    LoadingIndicator& operator=(const LoadingIndicator&) = delete;

    // Round the start of the program. All times are milliseconds on the program's clock.
    void StartTiming(std::uint32_t now = TickCount()) { timingStart = now; }
    void StopTiming(std::uint32_t now = TickCount());

    // Round each load. The upper three quarters of the picture are seen, the bar where it is transparent.
    void Setup(IDirect3DTexture9* newPicture); // which goes with the bar
    void NextStep(std::uint32_t now = TickCount());
    void SkipSteps(); // only what is counted is still to come
    // Something takes longer than usual: so much of it is left, in parts that take about the same time.
    void CountDown(std::size_t left, std::uint32_t now = TickCount());
    void Draw(std::uint32_t now = TickCount()); // within a scene
    void Release();

private:
    struct BarVertex;
    struct PictureVertex;
    void MakeBar(float width, float height);
    void MakePicture(float width, float height);
    void Expect(float seconds); // beside what usually follows

    static constexpr std::size_t StepCount = 5;

    std::uint32_t timingStart = 0;
    float slowness = 1; // of this machine, against the reference
    float learnTime = 1;
    std::array<float, StepCount + 1> stepTimes = {}; // seconds; the last is the end of the load

    std::mutex lock; // for what follows
    IDirect3DTexture9* picture = nullptr;
    IDirect3DVertexBuffer9 *pictureBuffer = nullptr, *barBuffer = nullptr;
    bool started = false;
    std::size_t step = 0;
    std::uint32_t lastDraw = 0;
    float progress = 0, speed = 0; // of the whole, a second
    struct Count {
        std::size_t parts;
        std::uint32_t time;
    };
    std::optional<Count> countStart;
};
