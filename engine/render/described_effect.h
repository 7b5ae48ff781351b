#pragma once

#include "engine/render/effect.h"
#include "platform/graphics/held.h"

#include <array>
#include <memory>
#include <string_view>
#include <vector>

// The engine's own effects, made by a description ("ef" file, see effect_script.h): lists of device states,
// textures and constants, each a value or taken from a parameter when a pass begins.
class N5xcEffect final : public N5xEffect {
public:
    explicit N5xcEffect(std::string_view name);

    // ---- For descriptions

    static constexpr int NoParameter = -1;
    enum class ParameterType { Texture, Float, Int, Bool, Dword, Float4, Matrix, Unknown };
    struct Parameter {
        N5String name;
        ParameterType type;
        std::array<DWORD, 16> words{}; // a number in the first, a vector in four, a matrix row by row
        graphics::Held<IDirect3DBaseTexture9> texture{};
        bool isFilled = false;
    };
    using Parameters = std::vector<Parameter>;
    struct Technique; // see described_technique.h

    void AddParameter(N5String name, ParameterType type);
    int FindParameter(std::string_view name) const; // the first of that name, or NoParameter
    const Parameters& GetParameters() const { return parameters; }
    Technique& AddTechnique(N5String name);
    void SetVertexElements(std::vector<D3DVERTEXELEMENT9> elements); // with the end element

    // Takes the first technique that the device can draw. False when there is none: then it is the last one.
    bool SelectTechnique();

    // ---- Named constants of high-level shaders, in all passes of the current technique. The game sets
    // arrays; a class with an effect of its own may set any of them.

    void SetVSFloat(const char* name, float value) const;
    void SetVSMatrix(const char* name, const D3DMATRIX& matrix) const { SetVSMatrixArray(name, &matrix, 1); }
    void SetVSMatrixArray(const char* name, const D3DMATRIX* matrices, unsigned count) const;
    void SetVSVector(const char* name, float x, float y, float z) const;
    void SetPSFloat(const char* name, float value) const { SetPSFloatArray(name, &value, 1); }
    void SetPSFloatArray(const char* name, const float* values, unsigned count) const;
    void SetPSVector(const char* name, float x, float y, float z) const;

    // ---- As every effect

    unsigned Begin(DWORD flags = 0) override;
    bool Pass(unsigned index) override { return BeginPass(index); }
    bool BeginPass(unsigned index) override;
    bool EndPass(unsigned index) override { return index < GetPassCount(); }
    void End() override;
    unsigned GetPassCount() const override;

    bool SetTechniqueByName(const char* name) override;
    bool SetTechnique(unsigned index) override;
    EffectHandle GetCurrentTechnique() const override { return EffectHandle(DWORD(currentTechnique)); }

    bool IsParameterValid(EffectHandle parameter) const override;
    EffectHandle GetParameterByName(const char* name) const override {
        return EffectHandle(DWORD(FindParameter(name)));
    }

    using N5xEffect::SetMatrix, N5xEffect::SetMatrixTranspose;
    void SetBool(EffectParameter parameter, bool value) override { SetInt(parameter, value); }
    void SetInt(EffectParameter parameter, std::int32_t value) override;
    void SetFloat(EffectParameter parameter, float value) override;
    void SetVector(EffectParameter parameter, const D3DXVECTOR4& value) override;
    void SetVector3(EffectParameter parameter, const N5mVector& value, float w) override; // w is always 1
    void SetMatrix(EffectParameter parameter, const D3DMATRIX& value) override;
    void SetMatrixTranspose(EffectParameter parameter, const D3DMATRIX& value) override;
    void SetTexture(EffectParameter parameter, IDirect3DBaseTexture9* texture) override;

    void Reload(bool) override {} // shaders and declarations survive a reset
    void Retire() override;

private:
    std::vector<std::string> ListEmptyParameters() const override;
    ~N5xcEffect() override;

    static unsigned Bucket(std::string_view name);
    template <class Change>
    void ForEach(EffectParameter parameter, Change change);
    template <class Value>
    void Store(EffectParameter parameter, const Value& value);
    const Technique* Current() const;

    std::vector<std::unique_ptr<Technique>> techniques;
    int currentTechnique = -1;
    Parameters parameters;
    std::array<std::vector<int>, 16> parameterBuckets; // parameters by the Bucket of their names
    std::vector<D3DVERTEXELEMENT9> vertexElements;
    graphics::Held<IDirect3DVertexDeclaration9> vertexDeclaration;
};
