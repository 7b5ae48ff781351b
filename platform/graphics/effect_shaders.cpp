/*
 * Makes the shaders an effect names, from a compiled function, from assembly text or through a
 * shader variable, and stores them in effect.shaders. Each is looked up in the map of finished
 * shaders first, then checked against the version the device offers, then built and handed to the
 * device by AddShader. Afterwards ConnectShader goes through the constants of the finished code:
 * samplers become texture and sampler states of the pass, the others become runs of registers.
 * Faults in the source leave by SourceFault.
 */
#include "platform/graphics/effect_reader.h"

#include <algorithm>

// The shaders of an effect, and what connects them with its parameters.

namespace graphics {

int EffectReader::ReadShader(SourceReader& reader, bool pixel) {
    if (SameName(reader.Peek().text, "compile"))
        return ReadCompiled(reader, pixel);
    if (SameName(reader.Peek().text, "asm"))
        return ReadAssembly(reader, pixel);
    if (SameName(reader.Peek().text, "NULL") || reader.At("0")) {
        reader.Next();
        return -1;
    }
    const bool bracket = reader.Take("<") || reader.Take("(");
    const std::string name = reader.Name();
    if (bracket && !reader.Take(">"))
        reader.Expect(")");
    // The name stands for a shader variable. Its value is the position of a token, so a second
    // reader starts there on the same tokens while the caller's reader stays behind the name.
    // Variables without a value are passed over.
    for (const SourceVariable& variable : source.variables) {
        if (variable.constant.name != name || variable.kind != SourceVariable::Kind::Shader ||
            variable.value == 0)
            continue;
        SourceReader value(source.tokens, variable.value);
        // The value has to begin with one of the words handled at the top of this method, so the
        // nested call ends there. A variable that names another shader variable is refused, which
        // also keeps two variables from leading to each other for ever.
        for (const char* start : {"compile", "asm", "NULL", "0"})
            if (SameName(value.Peek().text, start))
                return ReadShader(value, pixel);
        value.Fail("expected a shader");
    }
    reader.Fail("there is no shader '" + name + "'");
}

// "vs_2_0" and less, as the device says.
bool EffectReader::IsSupported(std::string_view version) const {
    if (version.size() < 6)
        return true; // no version at all: the compiler says so
    // In "vs_2_0" the digits stand at 3 and 5. A letter in the second place counts as minor
    // version 1, so "ps_2_a" asks for 2.1 and a device with plain 2.0 is found too low.
    const DWORD major = DWORD(version[3] - '0');
    const DWORD minor = version[5] >= '0' && version[5] <= '9' ? DWORD(version[5] - '0') : 1;
    return version.starts_with("ps") ? D3DPS_VERSION(major, minor) <= caps.PixelShaderVersion
                                     : D3DVS_VERSION(major, minor) <= caps.VertexShaderVersion;
}

int EffectReader::ReadCompiled(SourceReader& reader, bool pixel) {
    const int line = reader.Next().line;
    const std::string profile = reader.Name();
    const std::string entry = reader.Name();
    reader.Expect("(");
    if (!reader.Take(")"))
        throw SourceFault{line, "arguments of a compiled function are not supported"};
    // The entry is made with -1 and gets its index once the shader is stored. A second "compile
    // vs_2_0 Main()" finds it and compiles nothing.
    const auto [place, isNew] = compiled.try_emplace(profile + " " + entry, -1);
    if (!source.functions.contains(entry))
        throw SourceFault{line, "there is no function '" + entry + "'"};
    // A profile above the device's is no fault: an entry without code takes the place, so the
    // index stays valid and the rest of the effect can still be read.
    if (isNew && !IsSupported(profile)) {
        effect.shaders.push_back({nullptr, {}, {}, false});
        place->second = int(effect.shaders.size()) - 1;
    } else if (isNew) {
        place->second = AddShader(CompileHighLevel(source, entry, profile), pixel, line);
    }
    return place->second;
}

int EffectReader::ReadAssembly(SourceReader& reader, bool pixel) {
    reader.Next();
    const SourceToken& start = reader.Peek();
    if (!reader.At("{"))
        reader.Fail("expected '{'");
    reader.SkipBlock();
    // The offset of the opening brace is the key, so a shader variable used by several passes is
    // assembled once, while equal text at another place is assembled again.
    const auto [place, isNew] = compiled.try_emplace(std::to_string(start.offset), -1);
    if (!isNew)
        return place->second;
    // The line feeds before it give its faults the lines of the file.
    const char* begin = start.text.data() + 1;
    const char* end = source.tokens[reader.Position() - 1].text.data();
    const std::string text = std::string(std::size_t(start.line - 1), '\n') + std::string(begin, end);
    // The added line feeds have to be skipped to reach the version. Blank text has none and goes
    // to the assembler, whose errors then describe it.
    const std::size_t version = text.find_first_not_of(" \t\r\n");
    if (version != std::string::npos && !IsSupported(std::string_view(text).substr(version, 6))) {
        effect.shaders.push_back({nullptr, {}, {}, false});
        place->second = int(effect.shaders.size()) - 1;
    } else {
        place->second = AddShader(AssembleShader(text), pixel, start.line);
    }
    return place->second;
}

int EffectReader::AddShader(const ShaderResult& result, bool pixel, int line) {
    if (!result)
        throw SourceFault{line, "this shader has faults:\n" + result.errors};
    if ((result.code->stage == ShaderCode::Stage::Pixel) != pixel)
        throw SourceFault{line, "this shader is for the other stage"};
    EffectShader shader;
    shader.code = result.code;
    IDirect3DVertexShader9* vertexShader = nullptr;
    IDirect3DPixelShader9* pixelShader = nullptr;
    // The device makes a shader for one stage, so the other pointer stays null and so does its
    // holder in the entry.
    const HRESULT made = pixel ? device.CreatePixelShader(result.code, &pixelShader)
                               : device.CreateVertexShader(result.code, &vertexShader);
    if (FAILED(made))
        throw SourceFault{line, "the device does not take this shader"};
    shader.vertex = Held<IDirect3DVertexShader9>::Adopt(vertexShader);
    shader.pixel = Held<IDirect3DPixelShader9>::Adopt(pixelShader);
    effect.shaders.push_back(std::move(shader));
    return int(effect.shaders.size()) - 1;
}

void EffectReader::ConnectShader(EffectPass& pass, int shader) {
    // The code is read without a check, so an entry without code must be sorted out before the
    // call.
    const ShaderCode& code = *effect.shaders[std::size_t(shader)].code;
    for (const ShaderConstant& constant : code.constants) {
        if (constant.kind == ConstantClass::Sampler)
            ConnectSampler(pass, constant);
        else
            AddConstant(pass, code.stage == ShaderCode::Stage::Pixel, constant, FindParameter(constant.name));
    }
}

// Constants come in the order of their registers, so neighbours meet here.
void EffectReader::AddConstant(EffectPass& pass, bool pixel, const ShaderConstant& place, int parameter) {
    const DeviceSlot::Kind kind =
        pixel ? DeviceSlot::Kind::PixelConstants : DeviceSlot::Kind::VertexConstants;
    // In a run, slot.place is the first register and slot.state the number of registers. A matrix
    // at 4 with 4 registers gives a run that ends before 8: a constant at 8 joins it, one at 10
    // starts another. The kind is compared too, since vertex and pixel runs share one list.
    ConstantRun* last = pass.constants.empty() ? nullptr : &pass.constants.back();
    if (!last || last->slot.kind != kind || last->slot.place + last->slot.state != place.firstRegister)
        last = &pass.constants.emplace_back(ConstantRun{{kind, place.firstRegister, 0}, {}});
    last->slot.state += place.registers;
    last->parts.push_back({place, parameter});
}

// "sampler2D S = sampler_state { Texture = <T>; MinFilter = Linear; };"
void EffectReader::ConnectSampler(EffectPass& pass, const ShaderConstant& sampler) {
    const auto variable =
        std::find_if(source.variables.begin(), source.variables.end(),
                     [&](const SourceVariable& v) { return v.constant.name == sampler.name; });
    if (variable->value == 0)
        return; // the caller binds its texture
    SourceReader reader(source.tokens, variable->value);
    if (SameName(reader.Peek().text, "sampler_state"))
        reader.Next();
    reader.Expect("{");
    while (!reader.Take("}")) {
        if (reader.Take(";"))
            continue;
        // Taken before the name is read, so that a fault points to the line where the assignment
        // starts.
        const int line = reader.Peek().line;
        const std::string name = reader.Name();
        reader.Expect("=");
        if (SameName(name, "Texture")) {
            const int texture = ReadParameterName(reader);
            // The sign is tested first, as -1 must not be used as an index.
            if (texture < 0 || !effect.parameters[std::size_t(texture)].isTexture)
                throw SourceFault{line, "a sampler reads a texture parameter"};
            // The state holds the index of the parameter and not a texture, so the texture can
            // change after reading.
            pass.states.push_back({{DeviceSlot::Kind::Texture, sampler.firstRegister, 0}, 0, texture, false});
        } else if (const NamedState* state = FindSamplerState(name)) {
            const DeviceSlot slot = {DeviceSlot::Kind::SamplerState, sampler.firstRegister, state->state};
            pass.states.push_back(ReadState(reader, slot, state->values));
        } else {
            throw SourceFault{line, "unknown state '" + name + "' of a sampler"};
        }
        reader.Expect(";");
    }
}

} // namespace graphics
