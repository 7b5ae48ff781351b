/*
 * Lets a unique_ptr give its texture back through the device layer.
 */
#pragma once

#include "engine/render/device.h"

#include <memory>

struct ReleaseTexture {
    void operator()(IDirect3DTexture9* texture) const { DevReleaseTexture(texture); }
};
using TextureHolder = std::unique_ptr<IDirect3DTexture9, ReleaseTexture>;
