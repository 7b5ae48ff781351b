#pragma once

#include "engine/render/render_targets.h"

#include <functional>

// The small picture that a saved game carries. There is one as long as a game lives.
class ScreenShotMaker {
public:
    static constexpr UINT Size = 128; // pixels, both ways

    ScreenShotMaker();
    ~ScreenShotMaker();
    ScreenShotMaker(const ScreenShotMaker&) = delete;
    ScreenShotMaker& operator=(const ScreenShotMaker&) = delete;

    // Keeps what `draw` draws, which must present nothing. Its texts and windows keep their share of the
    // picture.
    void Capture(const std::function<void()>& draw);

    // The last capture, in plain memory: to be locked and read. Waits until it is drawn, in the same frame
    // for a long time.
    IDirect3DTexture9* GetPicture();

private:
    RenderTargetSet* target = nullptr;
    IDirect3DTexture9* picture = nullptr;
    bool isRead = true; // `picture` is what was drawn last
};
