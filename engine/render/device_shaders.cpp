/*
 * Assembles shaders from text files, creates them on the device and keeps them in two tables in
 * `layer`. A load hands out the table's size before the push as the index, and the set, get and
 * release functions take that index back. Released slots are not used again, so the tables only
 * grow.
 */
#include "engine/render/device_layer.h"
#include "platform/files.h"
#include "platform/shaders.h"

namespace {

// Null if the file can't be read; both loaders test for that before they call the device.
std::shared_ptr<const ShaderCode> AssembleFile(const char* path) {
    const std::optional<std::string> text = ReadWholeText(path);
    return text ? AssembleShader(*text).code : nullptr;
}

// Entries are emptied, never moved: their indices stay what they are.
template <typename Object>
void Drop(Object*& object) {
    if (object)
        object->Release();
    object = nullptr;
}

// Index 0 means no shader, so each table needs a filler in slot 0 before the first load; otherwise
// the first shader would get an index that is refused here.
template <typename Entry>
bool Holds(const std::vector<Entry>& table, DWORD index) {
    return index > 0 && index < table.size();
}

} // namespace

HRESULT DevLoadVertexShader(const char* path, const D3DVERTEXELEMENT9* declaration, DWORD& index) {
    const std::shared_ptr<const ShaderCode> code = AssembleFile(path);
    VertexShaderEntry entry;
    if (!code || FAILED(layer.device->CreateVertexShader(code, &entry.shader)))
        return E_FAIL;
    // The shader already exists at this point and has no slot yet, so it must be released here or
    // it would leak. `index` is written only on success.
    if (FAILED(layer.device->CreateVertexDeclaration(declaration, &entry.declaration))) {
        entry.shader->Release();
        return E_FAIL;
    }
    index = DWORD(layer.vertexShaders.size());
    layer.vertexShaders.push_back(entry);
    return S_OK;
}

HRESULT DevReleaseVertexShader(DWORD index) {
    if (!Holds(layer.vertexShaders, index))
        return D3DERR_INVALIDCALL;
    Drop(layer.vertexShaders[index].shader);
    Drop(layer.vertexShaders[index].declaration);
    return S_OK;
}

HRESULT DevSetVertexShaderConstants(UINT startRegister, const float* data, UINT count) {
    return layer.device->SetVertexShaderConstantF(startRegister, data, count);
}

IDirect3DVertexShader9* DevGetVertexShaderEntry(DWORD index) {
    return Holds(layer.vertexShaders, index) ? layer.vertexShaders[index].shader : nullptr;
}

HRESULT DevLoadPixelShader(const char* path, DWORD& index) {
    const std::shared_ptr<const ShaderCode> code = AssembleFile(path);
    IDirect3DPixelShader9* shader = nullptr;
    if (!code || FAILED(layer.device->CreatePixelShader(code, &shader)))
        return E_FAIL;
    index = DWORD(layer.pixelShaders.size());
    layer.pixelShaders.push_back(shader);
    return S_OK;
}

HRESULT DevReleasePixelShader(DWORD index) {
    if (!Holds(layer.pixelShaders, index))
        return D3DERR_INVALIDCALL;
    Drop(layer.pixelShaders[index]);
    return S_OK;
}

// Index 0, an unknown index and an emptied slot all pass null to the device.
HRESULT DevSetPixelShader(DWORD index) { return layer.device->SetPixelShader(DevGetPixelShaderEntry(index)); }

HRESULT DevSetPixelShaderConstants(UINT startRegister, const float* data, UINT count) {
    return layer.device->SetPixelShaderConstantF(startRegister, data, count);
}

IDirect3DPixelShader9* DevGetPixelShaderEntry(DWORD index) {
    return Holds(layer.pixelShaders, index) ? layer.pixelShaders[index] : nullptr;
}

void ReleaseShaderTables() {
    // Slots released earlier hold null, and Drop passes over them.
    for (DWORD i = 1; i < layer.vertexShaders.size(); ++i)
        DevReleaseVertexShader(i);
    for (DWORD i = 1; i < layer.pixelShaders.size(); ++i)
        DevReleasePixelShader(i);
}
