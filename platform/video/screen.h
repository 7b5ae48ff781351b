#pragma once

#include "platform/graphics.h"
#include "platform/video/media_file.h"

#include <memory>

struct ReleaseCounted {
    void operator()(IUnknown* thing) const { thing->Release(); }
};
template <class T>
using Counted = std::unique_ptr<T, ReleaseCounted>;

// Shows pictures in a device's window, in their own proportions, and touches none of the device's states.
class VideoScreen {
public:
    explicit VideoScreen(IDirect3DDevice9& device);
    void Show(const MediaFile::Picture& picture);

private:
    bool MakeTextures(UINT width, UINT height);

    Counted<IDirect3DDevice9> device;
    Counted<IDirect3DTexture9> memory, card; // the picture is written into the first and copied to the second
    Counted<IDirect3DSurface9> surface;      // of the second
    UINT width = 0, height = 0;
};
