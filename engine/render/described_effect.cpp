/*
 * Keeps an effect's techniques and its table of parameters, and draws by handing both to the
 * passes. Setters only write into the table; the values reach the device when BeginPass applies a
 * pass, so they have to be set before it. Begin picks a technique by itself while none is current,
 * and End lets the current technique put the device back. The setters for named constants go
 * another way: they hand the device and the compiled code of each pass straight to the shader
 * calls and store nothing here.
 */
#include "engine/render/described_technique.h"

#include "engine/render/device.h"

#include <algorithm>
#include <cstring>

N5xcEffect::N5xcEffect(std::string_view name)
    : N5xEffect(name) {}

N5xcEffect::~N5xcEffect() = default;

// Parameters keep their names, places and words, so handles given out earlier still fit. With the
// index at -1, Current gives null and passes can't be drawn until techniques are added again.
void N5xcEffect::Retire() {
    techniques.clear();
    currentTechnique = -1;
    vertexDeclaration = {};
    for (Parameter& parameter : parameters)
        parameter.texture = {};
}

// ---- What the description says

N5xcEffect::Technique& N5xcEffect::AddTechnique(N5String name) {
    // Each technique has its own allocation, so the returned reference stays good while the list
    // grows.
    return *techniques.emplace_back(std::make_unique<Technique>(std::move(name)));
}

void N5xcEffect::SetVertexElements(std::vector<D3DVERTEXELEMENT9> elements) {
    vertexElements = std::move(elements);
}

void N5xcEffect::AddParameter(N5String name, ParameterType type) {
    // The index is taken before the parameter is appended, which makes it the new one's place, and
    // the name is hashed before the next line moves it away. Equal names are allowed and land in
    // the same bucket.
    parameterBuckets[Bucket(name)].push_back(int(parameters.size()));
    parameters.push_back({std::move(name), type});
}

// ---- Techniques

bool N5xcEffect::SelectTechnique() {
    // The last technique is the fallback when there is no device or no match. An empty list gives
    // -1, which still means none.
    currentTechnique = int(techniques.size()) - 1;
    IDirect3DDevice9* device = DevGetDevice();
    if (!device)
        return false;
    D3DADAPTER_IDENTIFIER9 card{};
    DevGetDirect3D()->GetAdapterIdentifier(D3DADAPTER_DEFAULT, 0, &card);
    D3DCAPS9 caps{};
    device->GetDeviceCaps(&caps);

    IDirect3DVertexDeclaration9* declaration = nullptr;
    // Without elements, or when creation fails, the declaration held so far stays.
    if (!vertexElements.empty() && device->CreateVertexDeclaration(vertexElements.data(), &declaration) >= 0)
        vertexDeclaration = graphics::Held<IDirect3DVertexDeclaration9>::Adopt(declaration);
    for (Parameter& parameter : parameters) {
        // Values set before a selection don't outlast it: a number becomes 0 and a texture is let
        // go. The other fifteen words and isFilled are left as they are.
        parameter.words[0] = 0;
        parameter.texture = {};
    }

    // All are made ready: SetTechnique may ask for any of them later.
    bool found = false;
    // MatchesHardware stands to the left of !found so that it still runs after the first match;
    // swapping the two would leave later techniques unprepared.
    for (std::size_t i = 0; i < techniques.size(); ++i)
        if (techniques[i]->MatchesHardware(*device, caps, card) && !found) {
            currentTechnique = int(i);
            found = true;
        }
    return found;
}

bool N5xcEffect::SetTechniqueByName(const char* name) {
    const auto found = std::ranges::find_if(techniques, [&](const auto& t) { return t->name == name; });
    // An unknown name gives an index equal to the size, which SetTechnique refuses, leaving the
    // current technique alone.
    return SetTechnique(unsigned(found - techniques.begin()));
}

bool N5xcEffect::SetTechnique(unsigned index) {
    if (index >= techniques.size())
        return false;
    // From here on Begin finds a technique in place and doesn't search for one itself.
    currentTechnique = int(index);
    return true;
}

const N5xcEffect::Technique* N5xcEffect::Current() const {
    return currentTechnique < 0 ? nullptr : techniques[std::size_t(currentTechnique)].get();
}

// ---- Drawing

unsigned N5xcEffect::Begin(DWORD) {
    // Zero passes on failure means that a caller looping over the count draws nothing.
    if (currentTechnique < 0 && !SelectTechnique())
        return 0;
    return GetPassCount();
}

unsigned N5xcEffect::GetPassCount() const { return Current() ? unsigned(Current()->passes.size()) : 0; }

bool N5xcEffect::BeginPass(unsigned index) {
    IDirect3DDevice9* device = DevGetDevice();
    // Also covers a missing technique, because GetPassCount is then 0 and no index is below it.
    if (!device || index >= GetPassCount())
        return false;
    Current()->passes[index]->Apply(*device, parameters, vertexDeclaration.Get());
    return true;
}

void N5xcEffect::End() {
    IDirect3DDevice9* device = DevGetDevice();
    // The parameters and the declaration go along because a restore pass is applied just like a
    // drawn one.
    if (device && Current())
        Current()->Restore(*device, parameters, vertexDeclaration.Get());
}

// ---- Parameters

// Names differ most at their ends.
unsigned N5xcEffect::Bucket(std::string_view name) {
    // Places outside the name count as 0. For short names size() - 1 or size() - 2 wraps to a huge
    // number and falls under the same test. The BYTE cast keeps characters above 127 from turning
    // negative. For "ab" the sum is 97 + 98 + 98 + 97 = 390, so the bucket is 390 % 16 = 6. The
    // divisor must equal the size of parameterBuckets.
    const auto letter = [&](std::size_t i) { return i < name.size() ? unsigned(BYTE(name[i])) : 0; };
    return (letter(0) + letter(1) + letter(name.size() - 1) + letter(name.size() - 2)) % 16;
}

int N5xcEffect::FindParameter(std::string_view name) const {
    // A bucket lists its indices in the order of adding, so the oldest of several equal names is
    // found.
    for (const int index : parameterBuckets[Bucket(name)])
        if (parameters[std::size_t(index)].name == name)
            return index;
    return NoParameter;
}

bool N5xcEffect::IsParameterValid(EffectHandle parameter) const {
    // The -1 of a failed search becomes a huge number through the DWORD cast in
    // GetParameterByName, and so fails here too.
    return std::uint64_t(parameter) < parameters.size();
}

std::vector<std::string> N5xcEffect::ListEmptyParameters() const {
    std::vector<std::string> names;
    for (const Parameter& parameter : parameters)
        if (!parameter.isFilled)
            names.emplace_back(parameter.name);
    return names;
}

// The one way by which setters reach parameters. A name wins over a handle and changes every
// parameter that bears it, while a handle changes one. An unknown name or a handle out of range
// changes nothing and reports nothing.
template <class Change>
void N5xcEffect::ForEach(EffectParameter parameter, Change change) {
    const auto fill = [&](Parameter& found) {
        found.isFilled = true;
        change(found);
    };
    if (!parameter.name) {
        if (IsParameterValid(parameter.handle))
            fill(parameters[std::size_t(parameter.handle)]);
        return;
    }
    for (const int index : parameterBuckets[Bucket(parameter.name)])
        if (parameters[std::size_t(index)].name == parameter.name)
            fill(parameters[std::size_t(index)]);
}

// Copies the bytes as they are, without looking at the declared type: a float fills word 0, a
// vector words 0 to 3, a matrix all 16. Words past the value keep their old content. Readers take
// the bits back unconverted, so SetInt with 1 stores the word 1, not the bits of 1.0f.
template <class Value>
void N5xcEffect::Store(EffectParameter parameter, const Value& value) {
    static_assert(sizeof(Value) <= sizeof(Parameter::words));
    ForEach(parameter, [&](Parameter& found) { std::memcpy(found.words.data(), &value, sizeof(Value)); });
}

void N5xcEffect::SetInt(EffectParameter parameter, std::int32_t value) { Store(parameter, value); }
void N5xcEffect::SetFloat(EffectParameter parameter, float value) { Store(parameter, value); }
void N5xcEffect::SetVector(EffectParameter parameter, const D3DXVECTOR4& value) { Store(parameter, value); }
void N5xcEffect::SetMatrix(EffectParameter parameter, const D3DMATRIX& value) { Store(parameter, value); }

void N5xcEffect::SetVector3(EffectParameter parameter, const N5mVector& value, float) {
    SetVector(parameter, {value.x, value.y, value.z, 1});
}

void N5xcEffect::SetMatrixTranspose(EffectParameter parameter, const D3DMATRIX& value) {
    D3DMATRIX transposed;
    SetMatrix(parameter, *D3DXMatrixTranspose(&transposed, &value));
}

void N5xcEffect::SetTexture(EffectParameter parameter, IDirect3DBaseTexture9* texture) {
    ForEach(parameter, [&](Parameter& found) {
        // Setting the same texture again leaves the held reference alone. The parameter counts as
        // filled even when the texture is null.
        if (found.texture.Get() != texture)
            found.texture = graphics::Held<IDirect3DBaseTexture9>(texture);
    });
}

// ---- Named constants

namespace {

// Calls set (device, code) for the high-level shaders of one kind.
template <class Use, class Set>
void ForEachCode(const N5xcEffect::Technique* technique, Use N5xcEffect::Technique::Pass::*use, Set set) {
    // The member pointer chooses the vertex or the pixel shader of a pass, so one loop serves both
    // kinds. Passes whose shader has no high-level code are passed over.
    IDirect3DDevice9* device = DevGetDevice();
    if (!device || !technique)
        return;
    for (const auto& pass : technique->passes)
        if (const ShaderCode* code = ((*pass).*use).code.get())
            set(*device, *code);
}

} // namespace

using DrawnPass = N5xcEffect::Technique::Pass;

void N5xcEffect::SetVSFloat(const char* name, float value) const {
    ForEachCode(Current(), &DrawnPass::vertexShader,
                [&](auto& device, auto& code) { SetFloats(device, code, name, &value); });
}

void N5xcEffect::SetVSMatrixArray(const char* name, const D3DMATRIX* matrices, unsigned count) const {
    ForEachCode(Current(), &DrawnPass::vertexShader,
                [&](auto& device, auto& code) { SetMatrices(device, code, name, matrices, count); });
}

void N5xcEffect::SetVSVector(const char* name, float x, float y, float z) const {
    const D3DXVECTOR4 vector{x, y, z, 1};
    ForEachCode(Current(), &DrawnPass::vertexShader,
                [&](auto& device, auto& code) { SetVectors(device, code, name, &vector); });
}

void N5xcEffect::SetPSFloatArray(const char* name, const float* values, unsigned count) const {
    ForEachCode(Current(), &DrawnPass::pixelShader,
                [&](auto& device, auto& code) { SetFloats(device, code, name, values, count); });
}

void N5xcEffect::SetPSVector(const char* name, float x, float y, float z) const {
    // The fourth component is fixed at 1, as in SetVSVector and SetVector3.
    const D3DXVECTOR4 vector{x, y, z, 1};
    ForEachCode(Current(), &DrawnPass::pixelShader,
                [&](auto& device, auto& code) { SetVectors(device, code, name, &vector); });
}
