#pragma once

#include "engine/render/device.h"

#include <vector>

// What the device layer remembers, for its own files only. Drawing threads take turns, so nothing here is
// locked; the resources, which any thread makes, have a lock of their own.

struct VertexShaderEntry {
    IDirect3DVertexShader9* shader = nullptr;
    IDirect3DVertexDeclaration9* declaration = nullptr;
};

struct DeviceLayer {
    IDirect3D9* direct3d = nullptr;
    IDirect3DDevice9* device = nullptr;
    D3DCAPS9 caps{};
    D3DPRESENT_PARAMETERS presentation{};
    DWORD supportedFormats = 0;
    DWORD videoMemory = 0;
    DWORD softwareProcessing = 0; // the usage flag for buffers whose vertices the processor transforms
    DWORD primitiveCount = 0;

    DWORD lightCount = 0;
    DWORD fogColour = 0;
    float fogStart = 0;
    float fogEnd = 0;

    N5mMatrix view;
    N5mMatrix projection;
    N5mMatrix world;
    int perspective = 0;
    std::vector<N5mMatrix> worldStack;

    std::vector<VertexShaderEntry> vertexShaders{1}; // entry 0 is no shader
    std::vector<IDirect3DPixelShader9*> pixelShaders{nullptr};

    GammaTable gamma{};
    D3DGAMMARAMP gammaBefore{};

    DWORD vendorId = 0;
    DWORD deviceId = 0;
    bool knowsAdapter = false;
};

extern DeviceLayer layer;

void BeginResourceTracking();
void EndResourceTracking(); // reports what is left
void ReleaseShaderTables();
void ResetGammaTable();
