#pragma once

#include "engine/core/text.h"
#include "engine/core/vector.h"
#include "engine/render/effect.h"
#include "platform/graphics.h"

#include <cstdint>

class N5tNode;

// Flags for opening models that concern their textures.
enum OpenFlag : DWORD {
    OpenCompressed = 1, // as DXT5, where the kind of the material has a slot for colours
    OpenMipMapped = 2,  // with all levels
};

// How a mesh is drawn. The name says everything: it is the name of the effect, and what it contains decides
// which parameters the effect gets. One draw:
//
//   const unsigned passes = material.Begin(format);
//   for (unsigned i = 0; i < passes; ++i)
//       if (material.ApplyPass(i, node))
//           DevDrawPrimitive(...);
//   material.EndEffect();
class N5tMaterial {
public:
    static constexpr unsigned MaxTextures = 8;

    // Loads the effect of this name.
    void Parse(const char* newName, const char* folder, DWORD openFlags);

    // How many passes; one without an effect.
    unsigned Begin(DWORD vertexFormat = 0, const char* technique = nullptr);
    bool ApplyPass(unsigned pass, N5tNode* node);
    void EndEffect();
    void ReleaseEffect() { effect.reset(); }

    N5String name; // in upper case
    DWORD flags = 0;
    unsigned textureCount = 0;
    D3DMATERIAL9 colours{};
    IDirect3DTexture9* textures[MaxTextures] = {}; // not owned
    std::uint32_t formatCodes[MaxTextures] = {};   // what they are loaded as; 0: as the thread likes
    EffectHolder effect;
    int variant = 0; // 1 to 8 for names with "_S1" to "_S8"

private:
    void SetHullParameters();
    void SetBumpyLightMapParameters();
    void SetAsteroidParameters();
    void SetNumberedTextures(const char* prefix, unsigned count);
    bool ApplySoftShadowPass(unsigned pass, N5tNode* node);

    N5mVector lights[2]; // towards the lights, in the space of the object drawn last
};
