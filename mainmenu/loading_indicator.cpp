/*
 * Shows a picture and a bar that fills by estimated time while a game loads. Milestones and counts
 * don't move the bar directly, except to start or fill it: they set its speed through Expect, and
 * Draw advances it by the time since the last frame. Setup makes the buffers for the present
 * screen size, the first NextStep after it starts the bar, and Release makes ready for another
 * load. The lock keeps a frame from seeing half of a change.
 */
#include "mainmenu/loading_indicator.h"

#include "engine/core/ini_cache.h"
#include "engine/render/device.h"

#include <algorithm>
#include <cstring>
#include <utility>

// The fields must keep the order that Format names, since MakeBuffer copies the vertices as plain
// bytes. Positions are already in pixels.
struct LoadingIndicator::BarVertex {
    float x, y, z, rhw;
    D3DCOLOR colour;
    static constexpr DWORD Format = VertexTransformed | VertexDiffuse;
};

struct LoadingIndicator::PictureVertex {
    float x, y, z, rhw, u, v;
    static constexpr DWORD Format = VertexTransformed | VertexTexture1;
};

namespace {

constexpr D3DCOLOR BarColour = 0xFFCB0000;
constexpr UINT SegmentCount = 19;
constexpr float SegmentWidth = 50 / 1024.0f; // of the screen's, with the gaps

// Null when there are no vertices or no buffer can be made; Draw then leaves that part out.
template <class Vertex>
IDirect3DVertexBuffer9* MakeBuffer(const std::vector<Vertex>& vertices) {
    const UINT size = static_cast<UINT>(vertices.size() * sizeof(Vertex));
    IDirect3DVertexBuffer9* buffer = nullptr;
    void* data = nullptr;
    if (size == 0 || DevCreateVertexBuffer(size, Vertex::Format, buffer) != 0)
        return nullptr;
    if (DevLockBuffer(buffer, data) == 0) {
        std::memcpy(data, vertices.data(), size);
        DevUnlockBuffer(buffer);
    }
    return buffer;
}

} // namespace

LoadingIndicator::LoadingIndicator(const std::string& settingsPath) {
    IniGetFloat(learnTime, settingsPath, "Indicator", "LearnTime");
    for (std::size_t i = 0; i < stepTimes.size(); ++i)
        IniGetFloat(stepTimes[i], settingsPath, "Indicator", "Step" + std::to_string(i));
}

// If the reference start took 10 seconds and this one 15, slowness is 1.5 and all expected times
// grow by half. Without a positive reference it stays as it is, which also avoids a division by
// zero.
void LoadingIndicator::StopTiming(std::uint32_t now) {
    if (learnTime > 0)
        slowness = static_cast<float>(now - timingStart) * 0.001f / learnTime;
}

void LoadingIndicator::Setup(IDirect3DTexture9* newPicture) {
    // Must come before the guard below: Release takes the same lock, and a std::mutex can't be
    // locked twice by one thread.
    Release();
    UINT width = 0, height = 0;
    DevGetBackBufferSize(width, height);
    const std::lock_guard guard(lock);
    picture = newPicture;
    MakePicture(static_cast<float>(width), static_cast<float>(height));
    MakeBar(static_cast<float>(width), static_cast<float>(height));
}

void LoadingIndicator::Release() {
    const std::lock_guard guard(lock);
    DevReleaseBuffer(pictureBuffer);
    DevReleaseBuffer(barBuffer);
    DevReleaseTexture(picture);
    started = false;
    countStart.reset();
}

// Relies on the wrapping that Draw sets: v runs from 0 at the top to -0.75 at the bottom, which
// reads the texture as from 1 to 0.25.
void LoadingIndicator::MakePicture(float width, float height) {
    // The picture's last row is the texture's first one.
    const PictureVertex leftTop = {0, 0, 0, 1, 0, 0}, leftBottom = {0, height, 0, 1, 0, -0.75f},
                        rightBottom = {width, height, 0, 1, 1, -0.75f}, rightTop = {width, 0, 0, 1, 1, 0};
    pictureBuffer = MakeBuffer(std::vector{leftTop, leftBottom, rightBottom, leftTop, rightBottom, rightTop});
}

void LoadingIndicator::MakeBar(float width, float height) {
    // On a screen 1024 wide a segment takes 50 pixels, all 19 take 950, and 37 are left on either
    // side.
    const float segment = SegmentWidth * width, margin = (width - SegmentCount * segment) / 2,
                gap = 0.001f * width, top = 0.83f * height, bottom = 0.87f * height;
    std::vector<BarVertex> vertices;
    for (UINT i = 0; i < SegmentCount; ++i) {
        const float start = segment * static_cast<float>(i) + margin;
        const float left = start + gap, right = start + segment - gap;
        const auto corner = [](float x, float y) { return BarVertex{x, y, 0, 1, BarColour}; };
        for (const BarVertex& vertex : {corner(left, top), corner(left, bottom), corner(right, bottom),
                                        corner(left, top), corner(right, bottom), corner(right, top)})
            vertices.push_back(vertex);
    }
    barBuffer = MakeBuffer(vertices);
}

// The first call only starts the bar; the next five lead to the last step, and further ones stay
// there.
void LoadingIndicator::NextStep(std::uint32_t now) {
    const std::lock_guard guard(lock);
    if (!std::exchange(started, true)) {
        lastDraw = now;
        progress = 0;
        step = 0;
    } else if (step < StepCount) {
        ++step;
    }
    Expect(0);
    // At the last step no time remains, so Expect gives speed 0 and the bar has to be filled here.
    if (step == StepCount)
        progress = 1;
}

// With the last step set, no usual time remains and the bar stands still until CountDown brings an
// estimate.
void LoadingIndicator::SkipSteps() {
    const std::lock_guard guard(lock);
    step = StepCount;
    Expect(0);
}

void LoadingIndicator::CountDown(std::size_t left, std::uint32_t now) {
    const std::lock_guard guard(lock);
    // A new count begins with the first call, or when more is left than at its start; so the
    // subtraction below can't go under zero.
    if (!countStart || countStart->parts < left)
        countStart = {left, now};
    const std::size_t done = countStart->parts - left;
    // With 100 parts at the start and 75 left after 5 seconds, 25 are done and 5 * 75 / 25 = 15
    // seconds are still expected. Before the first part is done there is nothing to judge by.
    if (done > 0)
        Expect(static_cast<float>(now - countStart->time) * 0.001f * static_cast<float>(left) /
               static_cast<float>(done));
}

// The caller holds the lock. The speed covers what the bar still lacks: at 0.1, with 8 reference
// seconds to go and slowness 1.5, it is 0.9 / 12 = 0.075 a second. So a wrong guess changes the
// pace, but never sets the bar back.
void LoadingIndicator::Expect(float seconds) {
    const float remaining = (stepTimes.back() - stepTimes[step]) * slowness + seconds;
    speed = remaining > 0 ? (1 - progress) / remaining : 0;
}

void LoadingIndicator::Draw(std::uint32_t now) {
    const std::lock_guard guard(lock);
    DevApplyStagePreset(0);
    DevSetRenderState(StateCull, D3DCULL_NONE);
    IDirect3DDevice9* device = DevGetDevice();
    device->SetSamplerState(0, D3DSAMP_ADDRESSU, D3DTADDRESS_WRAP);
    device->SetSamplerState(0, D3DSAMP_ADDRESSV, D3DTADDRESS_WRAP);

    progress = std::min(progress + static_cast<float>(now - lastDraw) * speed * 0.001f, 1.0f);
    lastDraw = now;

    DevSetPixelShader(0);
    DevSetTexture(nullptr, 0);
    // Only whole segments are drawn, two triangles each: half of 19 gives 9.
    const auto full = static_cast<UINT>(SegmentCount * progress);
    if (barBuffer && full > 0)
        DevDrawVertexBuffer(barBuffer, sizeof(BarVertex), BarVertex::Format, D3DPT_TRIANGLELIST, 0, full * 2);
    if (!picture || !pictureBuffer)
        return;
    // The picture comes after the bar, as it has to lie over it.
    DevSetTexture(picture, 0);
    DevDrawVertexBuffer(pictureBuffer, sizeof(PictureVertex), PictureVertex::Format, D3DPT_TRIANGLELIST, 0,
                        2);
}
