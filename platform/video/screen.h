#pragma once

#include "platform/graphics.h"
#include "platform/graphics/held.h"
#include "platform/video/media_file.h"

// Shows pictures in a device's window, in their own proportions, and touches none of the device's states.
class VideoScreen {
public:
    explicit VideoScreen(IDirect3DDevice9& device);
    void Show(const MediaFile::Picture& picture);

private:
    bool MakeTextures(UINT width, UINT height);

    graphics::Held<IDirect3DDevice9> device;
    // The picture is written into the first and copied to the second.
    graphics::Held<IDirect3DTexture9> memory, card;
    graphics::Held<IDirect3DSurface9> surface; // of the second
    UINT width = 0, height = 0;
};
