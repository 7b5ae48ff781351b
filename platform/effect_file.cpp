/*
 * Reads the text of an effect file and draws with the result on a Direct3D 9 device. The create
 * functions have the text read into an EffectDescription, which the new Effect takes over. Setters
 * only write into the parameters held there; BeginPass carries their values to the device,
 * together with the shaders and fixed states of the pass. Drawing runs Begin, then BeginPass and
 * EndPass for each pass, then End: Begin saves the device slots listed for the technique and End
 * restores them. Handles and names both lead to an index into the description's lists.
 */
#include "platform/effect_file.h"

#include "platform/files.h"
#include "platform/graphics/effect_description.h"
#include "platform/graphics/effect_parameters.h"
#include "platform/graphics/shader_constants.h"
#include "platform/graphics/source_reader.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace graphics {

namespace {

// Handles are small numbers, techniques above parameters. No name lies at such an address.
constexpr std::uintptr_t firstTechnique = 0x8000;
constexpr std::uintptr_t firstName = 0x10000;

// A number travels in the pointer value itself and must not be read through. The third parameter
// has handle 3, the second technique 0x8001.
D3DXHANDLE Handle(std::uintptr_t number) { return reinterpret_cast<D3DXHANDLE>(number); }
std::uintptr_t Number(D3DXHANDLE handle) { return reinterpret_cast<std::uintptr_t>(handle); }

HRESULT Result(bool done) { return done ? D3D_OK : D3DERR_INVALIDCALL; }

// Between Begin and End, begun points into effect.techniques, so that list must not change while
// the object lives. Handles are indices in disguise and rely on the same.
class Effect final : public ID3DXEffect {
public:
    Effect(IDirect3DDevice9& device, EffectDescription&& read)
        : device(&device)
        , effect(std::move(read)) {
        D3DXHANDLE first = nullptr;
        // Safe to call here because effect is already filled and the class is final. Index 0
        // stands in when no technique is valid; Begin checks the flag again.
        FindNextValidTechnique(nullptr, &first);
        current = first ? Number(first) - firstTechnique : 0;
    }

    // Refuses a second Begin before End, which would overwrite the saved states with those of the
    // effect. The pass count is written only on success.
    HRESULT Begin(UINT* passes, DWORD flags) override {
        const EffectTechnique& technique = effect.techniques[current];
        if (begun || !passes || !technique.valid)
            return D3DERR_INVALIDCALL;
        std::vector<DeviceSlot> slots;
        // The slots are filtered before saving, so End needs no flags: it restores just what was
        // saved here.
        std::copy_if(technique.slots.begin(), technique.slots.end(), std::back_inserter(slots),
                     [&](const DeviceSlot& slot) { return IsSaved(slot, flags); });
        saved.Save(*device, slots);
        begun = &technique;
        *passes = UINT(technique.passes.size());
        return D3D_OK;
    }

    // Needs an open Begin and no open pass. Parameter values are read here, at the moment of the
    // call, so one that is set after BeginPass stays unseen until the next one.
    HRESULT BeginPass(UINT number) override {
        if (!begun || inPass || number >= begun->passes.size())
            return D3DERR_INVALIDCALL;
        inPass = true;
        const EffectPass& pass = begun->passes[number];
        // Three cases: no entry leaves the device's shader alone, a negative number sets none, and
        // any other is an index into effect.shaders.
        if (pass.vertexShader)
            device->SetVertexShader(*pass.vertexShader < 0 ? nullptr
                                                           : Shader(*pass.vertexShader).vertex.Get());
        if (pass.pixelShader)
            device->SetPixelShader(*pass.pixelShader < 0 ? nullptr : Shader(*pass.pixelShader).pixel.Get());
        for (const EffectState& state : pass.states)
            Apply(state);
        for (const ConstantRun& run : pass.constants)
            Apply(run);
        return D3D_OK;
    }

    // The exchange closes the pass and reports whether one was open, so a second EndPass in a row
    // fails. Device states stay as the pass set them until End.
    HRESULT EndPass() override { return Result(std::exchange(inPass, false)); }

    HRESULT End() override {
        if (!begun)
            return D3DERR_INVALIDCALL;
        // An End without EndPass closes the pass too; otherwise the next Begin would start with
        // inPass set and its BeginPass would be refused.
        inPass = false;
        begun = nullptr;
        saved.Restore(*device);
        return D3D_OK;
    }

    // Refused between Begin and End. A technique that isn't valid can be chosen, but Begin then
    // turns it down.
    HRESULT SetTechnique(D3DXHANDLE handle) override {
        const std::size_t technique = FindTechnique(handle);
        if (begun || technique == effect.techniques.size())
            return D3DERR_INVALIDCALL;
        current = technique;
        return D3D_OK;
    }

    D3DXHANDLE GetCurrentTechnique() override { return Handle(firstTechnique + current); }

    // Small numbers, null among them, are sorted out first, since FindTechnique would take them
    // for handles and not for names.
    D3DXHANDLE GetTechniqueByName(const char* name) override {
        const std::size_t technique =
            Number(name) < firstName ? effect.techniques.size() : FindTechnique(name);
        return technique == effect.techniques.size() ? nullptr : Handle(firstTechnique + technique);
    }

    // Looks up the stored flag; the device is not asked again.
    HRESULT ValidateTechnique(D3DXHANDLE handle) override {
        const std::size_t technique = FindTechnique(handle);
        return Result(technique < effect.techniques.size() && effect.techniques[technique].valid);
    }

    // With valid flags no, yes, no, yes, null gives 0x8001, that gives 0x8003, and that gives
    // null. Reaching the end is still D3D_OK, so callers must look at next. An unknown handle
    // starts past the end and gives null as well.
    HRESULT FindNextValidTechnique(D3DXHANDLE handle, D3DXHANDLE* next) override {
        if (!next)
            return D3DERR_INVALIDCALL;
        *next = nullptr;
        std::size_t technique = handle ? FindTechnique(handle) + 1 : 0;
        while (technique < effect.techniques.size() && !effect.techniques[technique].valid)
            ++technique;
        if (technique < effect.techniques.size())
            *next = Handle(firstTechnique + technique);
        return D3D_OK;
    }

    // Parameters have no children here, so any parent gives null. Find relies on this method for
    // names and passes a null parent.
    D3DXHANDLE GetParameterByName(D3DXHANDLE parent, const char* name) override {
        return parent || !name ? nullptr
                               : FindHandle([&](const EffectParameter& p) { return p.shape.name == name; });
    }

    D3DXHANDLE GetParameterBySemantic(D3DXHANDLE parent, const char* semantic) override {
        return parent || !semantic
                   ? nullptr
                   : FindHandle([&](const EffectParameter& p) { return SameName(p.semantic, semantic); });
    }

    HRESULT SetBool(D3DXHANDLE p, BOOL value) override { return SetBoolArray(p, &value, 1); }
    HRESULT GetBool(D3DXHANDLE p, BOOL* value) override { return GetBoolArray(p, value, 1); }
    HRESULT SetBoolArray(D3DXHANDLE p, const BOOL* values, UINT count) override {
        // A null pointer makes an empty list here and is refused below, before SetNumbers is
        // called.
        std::vector<int> truths(values, values + (values ? count : 0));
        // Any nonzero BOOL counts as 1, so that 5 does not reach a numeric parameter as 5.
        for (int& truth : truths)
            truth = truth != 0;
        return Result(values && SetNumbers(Find(p), truths.data(), count));
    }
    HRESULT GetBoolArray(D3DXHANDLE p, BOOL* values, UINT count) override {
        // Goes through floats so that a fraction counts as true: 0.5 gives TRUE. The caller's
        // array stays untouched on failure.
        std::vector<float> numbers(count);
        const bool done = values && GetNumbers(Find(p), numbers.data(), count);
        for (UINT i = 0; done && i < count; ++i)
            values[i] = numbers[i] != 0;
        return Result(done);
    }
    HRESULT SetInt(D3DXHANDLE p, int value) override { return SetIntArray(p, &value, 1); }
    HRESULT GetInt(D3DXHANDLE p, int* value) override { return GetIntArray(p, value, 1); }
    HRESULT SetIntArray(D3DXHANDLE p, const int* values, UINT count) override {
        // Find's result is passed on unchecked here and in the calls below, so SetNumbers and its
        // kin have to cope with a null parameter.
        return Result(SetNumbers(Find(p), values, count));
    }
    HRESULT GetIntArray(D3DXHANDLE p, int* values, UINT count) override {
        return Result(GetNumbers(Find(p), values, count));
    }
    HRESULT SetFloat(D3DXHANDLE p, float value) override { return SetFloatArray(p, &value, 1); }
    HRESULT GetFloat(D3DXHANDLE p, float* value) override { return GetFloatArray(p, value, 1); }
    HRESULT SetFloatArray(D3DXHANDLE p, const float* values, UINT count) override {
        return Result(SetNumbers(Find(p), values, count));
    }
    HRESULT GetFloatArray(D3DXHANDLE p, float* values, UINT count) override {
        return Result(GetNumbers(Find(p), values, count));
    }
    HRESULT SetVector(D3DXHANDLE p, const D3DXVECTOR4* value) override { return SetVectorArray(p, value, 1); }
    HRESULT GetVector(D3DXHANDLE p, D3DXVECTOR4* value) override { return GetVectorArray(p, value, 1); }
    HRESULT SetVectorArray(D3DXHANDLE p, const D3DXVECTOR4* values, UINT count) override {
        return Result(SetVectors(Find(p), values, count));
    }
    HRESULT GetVectorArray(D3DXHANDLE p, D3DXVECTOR4* values, UINT count) override {
        return Result(GetVectors(Find(p), values, count));
    }
    HRESULT SetMatrix(D3DXHANDLE p, const D3DMATRIX* value) override { return SetMatrixArray(p, value, 1); }
    HRESULT GetMatrix(D3DXHANDLE p, D3DMATRIX* value) override { return GetMatrixArray(p, value, 1); }
    HRESULT SetMatrixArray(D3DXHANDLE p, const D3DMATRIX* values, UINT count) override {
        // The last argument tells whether the matrices are transposed on the way; the Transpose
        // calls below differ only in passing true.
        return Result(SetMatrices(Find(p), values, count, false));
    }
    HRESULT GetMatrixArray(D3DXHANDLE p, D3DMATRIX* values, UINT count) override {
        return Result(GetMatrices(Find(p), values, count, false));
    }
    HRESULT SetMatrixTranspose(D3DXHANDLE p, const D3DMATRIX* value) override {
        return SetMatrixTransposeArray(p, value, 1);
    }
    HRESULT GetMatrixTranspose(D3DXHANDLE p, D3DMATRIX* value) override {
        return GetMatrixTransposeArray(p, value, 1);
    }
    HRESULT SetMatrixTransposeArray(D3DXHANDLE p, const D3DMATRIX* values, UINT count) override {
        return Result(SetMatrices(Find(p), values, count, true));
    }
    HRESULT GetMatrixTransposeArray(D3DXHANDLE p, D3DMATRIX* values, UINT count) override {
        return Result(GetMatrices(Find(p), values, count, true));
    }

    HRESULT SetTexture(D3DXHANDLE handle, IDirect3DBaseTexture9* texture) override {
        EffectParameter* parameter = Find(handle);
        if (!parameter || !parameter->isTexture)
            return D3DERR_INVALIDCALL;
        // Replaces the texture held before. The device sees the new one at the next BeginPass that
        // uses this parameter.
        parameter->texture = Held<IDirect3DBaseTexture9>(texture);
        return D3D_OK;
    }
    HRESULT GetTexture(D3DXHANDLE handle, IDirect3DBaseTexture9** texture) override {
        const EffectParameter* parameter = Find(handle);
        if (!parameter || !parameter->isTexture || !texture)
            return D3DERR_INVALIDCALL;
        *texture = parameter->texture.Counted();
        return D3D_OK;
    }

    std::vector<std::string> ListEmptyTextures() const override {
        std::vector<std::string> names;
        for (const EffectParameter& parameter : effect.parameters)
            if (parameter.isTexture && !parameter.texture)
                names.push_back(parameter.shape.name);
        return names;
    }

    // Shaders survive a reset, and textures belong to those who set them.
    HRESULT OnLostDevice() override { return D3D_OK; }
    HRESULT OnResetDevice() override { return D3D_OK; }

private:
    // D3DXFX_DONOTSAVESTATE rules out every slot. D3DXFX_DONOTSAVESHADERSTATE drops shaders and
    // their constants, D3DXFX_DONOTSAVESAMPLERSTATE drops sampler states but not textures.
    static bool IsSaved(const DeviceSlot& slot, DWORD flags) {
        using Kind = DeviceSlot::Kind;
        const bool ofShader = slot.kind == Kind::VertexShader || slot.kind == Kind::PixelShader ||
                              slot.kind == Kind::VertexConstants || slot.kind == Kind::PixelConstants;
        return !(flags & D3DXFX_DONOTSAVESTATE) && !(ofShader && flags & D3DXFX_DONOTSAVESHADERSTATE) &&
               !(slot.kind == Kind::SamplerState && flags & D3DXFX_DONOTSAVESAMPLERSTATE);
    }

    const EffectShader& Shader(int number) const { return effect.shaders[std::size_t(number)]; }

    // A state gets its value from a parameter or, when the parameter number is negative, from the
    // fixed value read with the effect. For a texture slot a negative number means no texture.
    void Apply(const EffectState& state) {
        if (state.slot.kind == DeviceSlot::Kind::Texture) {
            device->SetTexture(state.slot.place,
                               state.parameter < 0 ? nullptr : Parameter(state.parameter).texture.Get());
            return;
        }
        if (state.parameter < 0) {
            SetSlot(*device, state.slot, &state.value);
            return;
        }
        const EffectParameter& parameter = Parameter(state.parameter);
        // A transform needs the whole matrix, so all words go along; the states below take one
        // word.
        if (state.slot.kind == DeviceSlot::Kind::Transform) {
            SetSlot(*device, state.slot, parameter.words.data());
            return;
        }
        // Device states are single DWORDs, and float states hold the bits of a float. The
        // parameter's first word is therefore turned into a number and then into the type of the
        // state: an int 1 for a float state becomes 0x3F800000.
        const double value = ValueOf(parameter.shape.type, parameter.words[0]);
        const DWORD word = WordOf(state.isFloat ? ConstantType::Float : ConstantType::Int, value);
        SetSlot(*device, state.slot, &word);
    }

    // Fills one block of neighbouring constant registers from several parameters and sends it in
    // one call. Here slot.place is the first register and slot.state the number of registers, at
    // four words each.
    void Apply(const ConstantRun& run) {
        // Clearing matters because the buffer is reused: registers that no part covers would
        // otherwise keep values from the run before.
        registers.assign(std::size_t(run.slot.state) * 4, 0);
        // In a run that starts at register 10 with 6 registers, the buffer has 24 words and a part
        // at register 12 begins at word 8. No part may start before the run, or the unsigned
        // offset would become huge.
        for (const ConstantRun::Part& part : run.parts)
            PlaceInRegisters(part.place, Parameter(part.parameter).words.data(), part.place.elements,
                             registers.data() + std::size_t(part.place.firstRegister - run.slot.place) * 4);
        SetSlot(*device, run.slot, registers.data());
    }

    // Takes the zero-based number found in states and runs, without a range check. Handles from
    // callers start at 1 and go through Find.
    EffectParameter& Parameter(int number) { return effect.parameters[std::size_t(number)]; }

    // The first match wins. One is added so that the parameter at index 0 does not get the null
    // handle.
    template <typename Matches>
    D3DXHANDLE FindHandle(const Matches& matches) const {
        const auto found = std::find_if(effect.parameters.begin(), effect.parameters.end(), matches);
        return found == effect.parameters.end()
                   ? nullptr
                   : Handle(std::uintptr_t(found - effect.parameters.begin()) + 1);
    }

    // Accepts a number or a name. A name that isn't found turns into null, thus number 0, which
    // the range check refuses along with handles beyond the last parameter.
    EffectParameter* Find(D3DXHANDLE handle) {
        if (Number(handle) >= firstName)
            handle = GetParameterByName(nullptr, handle);
        const std::uintptr_t number = Number(handle);
        return number >= 1 && number <= effect.parameters.size() ? &effect.parameters[number - 1] : nullptr;
    }

    // The number of techniques for none.
    std::size_t FindTechnique(D3DXHANDLE handle) const {
        // The subtraction is unsigned: null or a parameter handle wraps round to a huge number,
        // which min cuts to the size of the list, the sign for none.
        if (Number(handle) < firstName)
            return std::min<std::size_t>(Number(handle) - firstTechnique, effect.techniques.size());
        const auto found = std::find_if(effect.techniques.begin(), effect.techniques.end(),
                                        [&](const EffectTechnique& t) { return t.name == handle; });
        return std::size_t(found - effect.techniques.begin());
    }

    Held<IDirect3DDevice9> device;
    EffectDescription effect;
    // An index, not a handle.
    std::size_t current = 0;
    // Null outside of Begin and End; doubles as the sign that drawing is under way.
    const EffectTechnique* begun = nullptr;
    bool inPass = false;
    SavedSlots saved;
    std::vector<DWORD> registers; // kept for its memory
};

} // namespace

} // namespace graphics

// The effect pointer is null after each failure past the first check. Errors are written whether
// or not reading worked, so the string is replaced on success too.
HRESULT D3DXCreateEffect(IDirect3DDevice9* device, std::string_view text, ID3DXEffect** effect,
                         std::string* errors) {
    if (!device || !effect)
        return D3DERR_INVALIDCALL;
    *effect = nullptr;
    graphics::EffectDescription description;
    graphics::ShaderFaults faults;
    const bool read = graphics::ReadEffect(*device, text, description, faults);
    if (errors)
        *errors = faults.Text();
    // The description is dropped here on failure; on success it moves into the effect.
    if (!read)
        return D3DXERR_INVALIDDATA;
    *effect = new graphics::Effect(*device, std::move(description));
    return D3D_OK;
}

HRESULT D3DXCreateEffectFromFile(IDirect3DDevice9* device, const char* path, ID3DXEffect** effect,
                                 std::string* errors) {
    // Cleared before the file is read, so that a missing file leaves null as well. A null effect
    // is refused later by D3DXCreateEffect.
    if (effect)
        *effect = nullptr;
    // A null path must not become a string_view, so it is treated like a file that can't be read.
    const std::optional<std::string> text = path ? ReadWholeText(path) : std::nullopt;
    if (!text) {
        if (errors)
            *errors = "0: the file cannot be read\n";
        return D3DERR_NOTFOUND;
    }
    return D3DXCreateEffect(device, *text, effect, errors);
}
