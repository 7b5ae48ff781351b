#pragma once

#include "platform/graphics.h"

#include <cstdint>
#include <vector>

// Textures to draw into, by size, format and kind. A set has some of its own, and some that all sets of the
// same size, format and kind share: those are scratch paper for the length of one pass.
//
// Main thread only. Around a reset of the device all of them are released and made again: read the textures
// from the set each time.

template <typename Texture>
struct RenderTargetPoolEntry {
    UINT width = 0;
    UINT height = 0;
    DWORD formatBit = 0;
    int kind = 1;
    std::vector<Texture*> shared;
};

template <typename Texture>
struct TargetSet {
    std::vector<Texture*> own;
    RenderTargetPoolEntry<Texture>* entry = nullptr;
    UINT sharedNeeded = 0;

    Texture* Own(UINT index) const { return own[index]; }
    Texture* Shared(UINT index) const { return entry->shared[index]; }
};

using RenderTargetSet = TargetSet<IDirect3DTexture9>;
using CubeRenderTargetSet = TargetSet<IDirect3DCubeTexture9>;

// Kind 1 makes render targets, every other kind plain textures in video memory. Null when there is no room.
RenderTargetSet* AcquireRenderTargets(UINT width, UINT height, DWORD formatBit, UINT ownCount,
                                      UINT sharedCount, int kind = 1);
void ReleaseRenderTargets(RenderTargetSet* set);
UINT ReleaseAllRenderTargets(); // both give how many textures there are
UINT RecreateAllRenderTargets();

CubeRenderTargetSet* AcquireCubeRenderTargets(UINT edgeLength, DWORD formatBit, UINT ownCount,
                                              UINT sharedCount);
void ReleaseCubeRenderTargets(CubeRenderTargetSet* set);
UINT ReleaseAllCubeRenderTargets();
UINT RecreateAllCubeRenderTargets();
