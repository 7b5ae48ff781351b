#pragma once

#include "engine/render/described_effect.h"
#include "platform/shaders.h"

#include <algorithm>
#include <optional>

// What a description says about a technique and its passes.

// A number, or the parameter that holds it.
struct BoundFloat {
    float value = 0;
    int parameter = N5xcEffect::NoParameter;
    float Get(const N5xcEffect::Parameters& parameters) const;
};

// Four numbers, or the parameter that holds them all.
struct BoundVector {
    std::array<BoundFloat, 4> components;
    int parameter = N5xcEffect::NoParameter;
    std::array<float, 4> Get(const N5xcEffect::Parameters& parameters) const;
};

struct N5xcEffect::Technique {
    struct Pass;

    // Which cards: those whose known name contains the text, or else those that have the given numbers.
    struct Cards {
        std::optional<N5String> name;
        std::optional<DWORD> vendorId, deviceId, subSysId, revision;
        bool Match(const D3DADAPTER_IDENTIFIER9& card) const;
    };

    struct RenderState {
        DWORD state;
        DWORD value;
        int parameter = NoParameter; // wins over the value
    };
    using States = std::vector<RenderState>;
    struct StateLists {
        States render;
        std::array<States, 8> stages, samplers;
        void Apply(IDirect3DDevice9& device, const Parameters& parameters) const;
    };

    explicit Technique(N5String name);
    ~Technique();

    // Makes the passes ready. False when this device or its card can't draw them.
    bool MatchesHardware(IDirect3DDevice9& device, const D3DCAPS9& caps, const D3DADAPTER_IDENTIFIER9& card);

    // Puts back what the passes changed: by the restore pass, or each state to its usual value.
    void Restore(IDirect3DDevice9& device, const Parameters& parameters,
                 IDirect3DVertexDeclaration9* declaration) const;

    const N5String name;
    std::vector<std::unique_ptr<Pass>> passes;
    std::unique_ptr<Pass> restorePass;
    bool restorePassOff = false;
    std::vector<Cards> acceptCards; // taken whatever the device says that it can do
    std::vector<Cards> refuseCards;

private:
    StateLists defaults; // of the states that the passes set
};

struct N5xcEffect::Technique::Pass {
    template <class Shader>
    struct ShaderUse {
        struct Register {
            UINT index;
            BoundVector value;
        };

        std::optional<N5String> source; // a text, or the name of the file that holds it; empty: none
        bool none = false;              // the pass draws without one
        int parameter = NoParameter; // holds the number of a shader of the device layer; wins over the source
        std::vector<Register> registers; // in ascending order

        graphics::Held<Shader> shader;
        std::shared_ptr<const ShaderCode> code; // of a high-level shader, for its named constants

        BoundVector& At(UINT index); // makes the register when it isn't there yet
    };

    struct Material {
        BoundVector diffuse, ambient, specular, emissive;
        BoundFloat power;
    };

    explicit Pass(N5String name);

    void Apply(IDirect3DDevice9& device, const Parameters& parameters,
               IDirect3DVertexDeclaration9* declaration) const;

    bool BuildShaders(IDirect3DDevice9& device); // false when one has a fault
    bool Validate(const D3DCAPS9& caps) const;   // whether the device can do what the states ask for

    const N5String name;
    StateLists states;
    std::array<int, 8> stageTextures, textureTransforms; // parameters
    ShaderUse<IDirect3DVertexShader9> vertexShader;
    ShaderUse<IDirect3DPixelShader9> pixelShader;
    std::optional<Material> material;
};

template <class Shader>
BoundVector& N5xcEffect::Technique::Pass::ShaderUse<Shader>::At(UINT index) {
    auto place = std::ranges::lower_bound(registers, index, {}, &Register::index);
    if (place == registers.end() || place->index != index)
        place = registers.insert(place, {index, {}});
    return place->value;
}
