#pragma once

#include "platform/graphics.h"

#include <vector>

// Textures to draw into, by size, format and kind. A set has some of its own, and some that all sets of the
// same size, format and kind share: those are scratch paper for the length of one pass.
//
// Main thread only. Around a reset of the device all of them are released and made again, so read them from
// the set each time.

template <typename Texture>
struct TargetPoolEntry;

template <typename Texture>
struct TargetSet {
    TargetPoolEntry<Texture>* entry;
    std::vector<Texture*> own;
    UINT sharedNeeded;

    Texture* Own(UINT index) const { return own[index]; }
    Texture* Shared(UINT index) const { return entry->shared[index]; }
};

template <typename Texture>
struct TargetPoolEntry {
    UINT width, height;
    DWORD formatBit;
    int kind;
    std::vector<Texture*> shared;           // as many as the most demanding user needs
    std::vector<TargetSet<Texture>*> users; // never empty
};

using RenderTargetPoolEntry = TargetPoolEntry<IDirect3DTexture9>;
using RenderTargetSet = TargetSet<IDirect3DTexture9>;
using CubeRenderTargetSet = TargetSet<IDirect3DCubeTexture9>;

// Kind 1 makes render targets, every other kind plain textures in video memory. Null when one can't be made.
RenderTargetSet* AcquireRenderTargets(UINT width, UINT height, DWORD formatBit, UINT ownCount,
                                      UINT sharedCount, int kind = 1);
void ReleaseRenderTargets(RenderTargetSet* set);
UINT ReleaseAllRenderTargets(); // both give the number of textures
UINT RecreateAllRenderTargets();

// Between two that are alike. Software renderers wait for everything before they read what has been drawn to
// lately: what many draws read is a copy. Null: everything.
void CopyTexture(IDirect3DTexture9& from, IDirect3DTexture9& to, const RECT* part = nullptr);

CubeRenderTargetSet* AcquireCubeRenderTargets(UINT edgeLength, DWORD formatBit, UINT ownCount,
                                              UINT sharedCount);
void ReleaseCubeRenderTargets(CubeRenderTargetSet* set);
UINT ReleaseAllCubeRenderTargets();
UINT RecreateAllCubeRenderTargets();
