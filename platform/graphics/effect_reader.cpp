/*
 * Turns the parsed text of an effect into an EffectDescription, with names replaced by indices and
 * numbers. ReadEffect parses the text and runs EffectReader::Read, which takes the parameters
 * first and then each technique, pass by pass and assignment by assignment. ReadAssignment chooses
 * by the state's name which function reads the rest. They share the effect's list of parameters,
 * which also grows while passes are read, so it is addressed by index. Faults are thrown as
 * SourceFault and end up in the caller's list.
 */
#include "platform/graphics/effect_reader.h"

#include "platform/graphics/shader_constants.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace graphics {

namespace {

// Limits for ReadIndex, so the highest indices are 15 and 7.
constexpr DWORD samplers = 16;
constexpr DWORD stages = 8;

// Cuts off the fraction and lets negative numbers wrap: -1 becomes 0xFFFFFFFF. The way through a
// 64-bit integer is needed, as a negative double can't be converted to an unsigned type directly.
DWORD ToWord(const SourceReader& reader, double value) {
    // Written with a negation so that NaN, for which every comparison is false, is refused too.
    if (!(std::abs(value) <= 4294967295.0))
        reader.Fail("this number is too large");
    return DWORD(std::int64_t(value));
}

// The first one of its name.
std::optional<DWORD> FindTransform(std::string_view name) {
    // The texture entry is that of stage 0. ReadTransform adds the index, as the eight texture
    // states follow each other.
    constexpr std::pair<std::string_view, DWORD> transforms[] = {{"WorldTransform", D3DTS_WORLD},
                                                                 {"ViewTransform", D3DTS_VIEW},
                                                                 {"ProjectionTransform", D3DTS_PROJECTION},
                                                                 {"TextureTransform", D3DTS_TEXTURE0}};
    for (const auto& [known, state] : transforms)
        if (SameName(name, known))
            return state;
    return std::nullopt;
}

} // namespace

// Source and effect are held by reference and must outlive the reader; the effect is filled in
// place.
EffectReader::EffectReader(IDirect3DDevice9& device, const HighLevelSource& source, EffectDescription& effect)
    : device(device)
    , source(source)
    , effect(effect) {
    device.GetDeviceCaps(&caps);
}

// Parameters must come first, because the techniques look them up by name. The sizes are checked
// at the end, since constants written as plain values add parameters of their own.
void EffectReader::Read() {
    ReadParameters();
    for (const SourceTechnique& technique : source.techniques)
        ReadTechnique(technique);
    if (effect.techniques.empty())
        throw SourceFault{1, "the effect has no technique"};
    constexpr std::size_t most = 0x7FFF; // handles have room for as many
    if (effect.parameters.size() > most || effect.techniques.size() > most)
        throw SourceFault{1, "the effect is too large"};
}

void EffectReader::ReadParameters() {
    for (const SourceVariable& variable : source.variables) {
        // Variables of other kinds don't become parameters.
        if (variable.kind != SourceVariable::Kind::Number && variable.kind != SourceVariable::Kind::Texture)
            continue;
        EffectParameter parameter;
        parameter.shape = variable.constant;
        parameter.semantic = variable.semantic;
        parameter.isTexture = variable.kind == SourceVariable::Kind::Texture;
        // One word for each number, 0 at first: an array of two float4x4 gets 2 * 4 * 4 = 32. A
        // texture has none.
        if (!parameter.isTexture)
            parameter.words.resize(std::size_t(variable.constant.elements) * variable.constant.rows *
                                   variable.constant.columns);
        // Fewer initial values than words leave the rest 0; there must not be more.
        for (std::size_t i = 0; i < variable.constant.initial.size(); ++i)
            parameter.words[i] = WordOf(variable.constant.type, variable.constant.initial[i]);
        effect.parameters.push_back(std::move(parameter));
    }
}

int EffectReader::FindParameter(std::string_view name) const {
    // The first match wins. An empty name finds nothing, or it would hit the nameless parameters
    // that ReadConstantValue adds.
    for (std::size_t i = 0; i < effect.parameters.size(); ++i)
        if (!name.empty() && effect.parameters[i].shape.name == name)
            return int(i);
    return -1;
}

// Reads the passes between the braces, where stray semicolons are allowed and a pass may go
// without a name. Whether the technique is valid, and which slots it sets, is worked out when its
// passes are complete.
void EffectReader::ReadTechnique(const SourceTechnique& found) {
    EffectTechnique technique;
    technique.name = found.name;
    SourceReader reader(source.tokens, found.block);
    reader.Expect("{");
    while (!reader.Take("}")) {
        if (reader.Take(";"))
            continue;
        if (!SameName(reader.Name(), "pass"))
            reader.Fail("expected 'pass'");
        EffectPass pass;
        if (reader.Peek().kind == SourceToken::Kind::Name)
            pass.name = reader.Name();
        SkipAnnotations(reader);
        ReadPass(reader, pass);
        technique.passes.push_back(std::move(pass));
    }
    // One unsupported shader makes the whole technique invalid. "None" and nothing said both give
    // -1 here and do no harm, and the index is used just after that test.
    for (const EffectPass& pass : technique.passes)
        for (const std::optional<int>& shader : {pass.vertexShader, pass.pixelShader})
            technique.valid &= shader.value_or(-1) < 0 || effect.shaders[std::size_t(*shader)].supported;
    CollectSlots(technique);
    effect.techniques.push_back(std::move(technique));
}

void EffectReader::ReadPass(SourceReader& reader, EffectPass& pass) {
    reader.Expect("{");
    while (!reader.Take("}"))
        if (!reader.Take(";"))
            ReadAssignment(reader, pass);
    // This waits for the closing brace, because a later assignment in the pass replaces an earlier
    // shader. A shader without code has nothing to connect.
    for (const std::optional<int>& shader : {pass.vertexShader, pass.pixelShader})
        if (shader.value_or(-1) >= 0 && effect.shaders[std::size_t(*shader)].code)
            ConnectShader(pass, *shader);
}

// Without a bracket the index is 0. The limit itself is already out of range, and a limit of 1
// allows just [0]. A fraction is cut off.
DWORD EffectReader::ReadIndex(SourceReader& reader, DWORD limit) {
    if (!reader.Take("["))
        return 0;
    const double index = reader.Expression(source.numbers);
    if (!(index >= 0 && index < limit))
        reader.Fail("this index is out of range");
    reader.Expect("]");
    return DWORD(index);
}

void EffectReader::ReadAssignment(SourceReader& reader, EffectPass& pass) {
    // Kept from before the name is taken, so that a fault found further on still names the line
    // where the assignment begins.
    const int line = reader.Peek().line;
    const std::string name = reader.Name();
    if (SameName(name, "PixelShader") || SameName(name, "VertexShader")) {
        const bool pixel = SameName(name, "PixelShader");
        reader.Expect("=");
        (pixel ? pass.pixelShader : pass.vertexShader) = ReadShader(reader, pixel);
    } else if (SameName(name, "PixelShaderConstant") || SameName(name, "VertexShaderConstant")) {
        ReadConstant(reader, pass, SameName(name, "PixelShaderConstant"), line);
    } else if (SameName(name, "Texture")) {
        ReadTexture(reader, pass, line);
    } else if (const std::optional<DWORD> transform = FindTransform(name)) {
        // Names are tried from the special ones to the tables of plain states, and what no table
        // has is a fault. Each branch stops before the semicolon, which is checked once below.
        ReadTransform(reader, pass, *transform, line);
    } else if (!ReadNumberState(reader, pass, name)) {
        throw SourceFault{line, "unknown state '" + name + "'"};
    }
    reader.Expect(";");
}

void EffectReader::ReadConstant(SourceReader& reader, EffectPass& pass, bool pixel, int line) {
    const DWORD registers = pixel ? 224 : 256, first = ReadIndex(reader, registers);
    reader.Expect("=");
    // This may add a parameter and move the others in memory, so the shape is fetched afterwards.
    // It is copied because the register belongs to this assignment and not to the parameter.
    const int parameter = ReadConstantValue(reader);
    ShaderConstant place = effect.parameters[std::size_t(parameter)].shape;
    place.rowMajor = true; // as it stands: the text says what its registers hold
    place.firstRegister = std::uint16_t(first);
    // One register for each row: two float4x4 need 8. From register 250 of a vertex shader they
    // would end at 258 and are refused, as there are 256.
    place.registers = std::uint16_t(place.elements * place.rows);
    if (first + place.registers > registers)
        throw SourceFault{line, "there is no room for this constant in the registers"};
    AddConstant(pass, pixel, place, parameter);
}

void EffectReader::ReadTexture(SourceReader& reader, EffectPass& pass, int line) {
    const DWORD stage = ReadIndex(reader, samplers);
    reader.Expect("=");
    const int parameter = ReadParameterName(reader);
    // Without a parameter the value must come to 0, for which NULL is known as a name. The state
    // then keeps the parameter -1, which means no texture.
    if (parameter < 0 ? ToWord(reader, reader.Expression({{"NULL", 0}, {"null", 0}})) != 0
                      : !effect.parameters[std::size_t(parameter)].isTexture)
        throw SourceFault{line, "a texture is a texture parameter or NULL"};
    pass.states.push_back({{DeviceSlot::Kind::Texture, stage, 0}, 0, parameter, false});
}

void EffectReader::ReadTransform(SourceReader& reader, EffectPass& pass, DWORD first, int line) {
    // Just TextureTransform has several places: TextureTransform[2] is D3DTS_TEXTURE0 + 2.
    const DWORD state = first + ReadIndex(reader, first == D3DTS_TEXTURE0 ? stages : 1);
    reader.Expect("=");
    const int parameter = ReadParameterName(reader);
    // The words are counted and the shape isn't looked at. A texture has no words and is refused
    // with the rest.
    if (parameter < 0 || effect.parameters[std::size_t(parameter)].words.size() != 16)
        throw SourceFault{line, "a transform is a parameter of the type float4x4"};
    pass.states.push_back({{DeviceSlot::Kind::Transform, 0, state}, 0, parameter, true});
}

// False when there is no such state.
bool EffectReader::ReadNumberState(SourceReader& reader, EffectPass& pass, const std::string& name) {
    // The tables are searched in this order, so the first that knows the name decides. An index is
    // read just after a match, and thus false leaves the reader right behind the name.
    DeviceSlot slot;
    const NamedState* state = nullptr;
    if ((state = FindTextureStageState(name)))
        slot = {DeviceSlot::Kind::StageState, ReadIndex(reader, stages), state->state};
    else if ((state = FindSamplerState(name)))
        slot = {DeviceSlot::Kind::SamplerState, ReadIndex(reader, samplers), state->state};
    else if ((state = FindRenderState(name)))
        slot = {DeviceSlot::Kind::RenderState, 0, state->state};
    else
        return false;
    reader.Expect("=");
    pass.states.push_back(ReadState(reader, slot, state->values));
    return true;
}

// Accepts name, <name> and (name). If no parameter has the name, nothing is consumed and the
// result is -1, so the caller can read the same tokens as an expression, such as (1 + 2).
int EffectReader::ReadParameterName(SourceReader& reader) {
    const bool bracket = reader.At("<") || reader.At("(");
    const int parameter = FindParameter(reader.Peek(bracket).text);
    if (parameter < 0)
        return -1;
    // Remembered before the bracket is taken, so that the matching one is expected at the end.
    const bool round = reader.At("(");
    if (bracket)
        reader.Next();
    reader.Next();
    if (bracket)
        reader.Expect(round ? ")" : ">");
    return parameter;
}

EffectState EffectReader::ReadState(SourceReader& reader, DeviceSlot slot, StateValues values) {
    EffectState state = {slot, 0, -1, values == StateValues::Float};
    // A value's name comes before a parameter's, unless that one stands in brackets.
    if (reader.At("<") || reader.At("(") || !FindStateValue(values, reader.Peek().text))
        state.parameter = ReadParameterName(reader);
    // Also reached when the brackets held no parameter; they then belong to an expression.
    if (state.parameter < 0)
        state.value = ReadValue(reader, values);
    else if (effect.parameters[std::size_t(state.parameter)].isTexture)
        reader.Fail("a texture is no value for a state");
    return state;
}

DWORD EffectReader::ReadValue(SourceReader& reader, StateValues values) {
    // Device states take a float as its bit pattern, so 1.0 is stored as 0x3F800000 and not as 1.
    if (values == StateValues::Float)
        return std::bit_cast<DWORD>(float(reader.Expression(source.numbers)));
    DWORD value = 0;
    do {
        // Names and numbers may be mixed and are joined bit by bit: 1 | 4 gives 5.
        if (const std::optional<DWORD> named = FindStateValue(values, reader.Peek().text)) {
            value |= *named;
            reader.Next();
        } else {
            value |= ToWord(reader, reader.Expression(source.numbers));
        }
    } while (reader.Take("|"));
    return value;
}

// A parameter, or a value that becomes a nameless one.
int EffectReader::ReadConstantValue(SourceReader& reader) {
    // A plain value gets an entry at the end of the list, so that constants always refer to a
    // parameter. Up to four numbers are allowed and missing ones become 0: two numbers 1 and 2
    // give 1, 2, 0, 0. Adding the entry can move the list, so references into it don't survive
    // this call.
    const int found = ReadParameterName(reader);
    if (found >= 0) {
        if (effect.parameters[std::size_t(found)].isTexture)
            reader.Fail("a texture is no value for a constant");
        return found;
    }
    EffectParameter parameter;
    parameter.shape.kind = ConstantClass::Vector;
    parameter.shape.columns = 4;
    std::vector<float> values;
    ReadValues(reader, source.numbers, values);
    if (values.size() > 4)
        reader.Fail("a constant has four parts");
    values.resize(4);
    for (const float value : values)
        parameter.words.push_back(std::bit_cast<DWORD>(value));
    effect.parameters.push_back(std::move(parameter));
    return int(effect.parameters.size()) - 1;
}

void EffectReader::CollectSlots(EffectTechnique& technique) const {
    for (const EffectPass& pass : technique.passes) {
        // Asks whether the pass says anything about the shader; "none" sets the slot as well.
        if (pass.vertexShader)
            technique.slots.push_back({DeviceSlot::Kind::VertexShader});
        if (pass.pixelShader)
            technique.slots.push_back({DeviceSlot::Kind::PixelShader});
        for (const EffectState& state : pass.states)
            technique.slots.push_back(state.slot);
        for (const ConstantRun& run : pass.constants)
            technique.slots.push_back(run.slot);
    }
    // Several passes often set the same slot. unique drops just equal neighbours, so the slots
    // must be sorted first.
    std::sort(technique.slots.begin(), technique.slots.end());
    technique.slots.erase(std::unique(technique.slots.begin(), technique.slots.end()), technique.slots.end());
}

// The effect can be used only after true; after a fault found while reading, it may be half
// filled. Faults of the text itself are returned before anything is made on the device. The
// caller's earlier list of faults is replaced.
bool ReadEffect(IDirect3DDevice9& device, std::string_view text, EffectDescription& effect,
                ShaderFaults& faults) {
    const HighLevelSource source(text);
    faults = source.faults;
    if (faults.Any())
        return false;
    try {
        EffectReader(device, source, effect).Read();
    } catch (const SourceFault& fault) {
        faults.Add(fault.line, fault.text);
    }
    return !faults.Any();
}

} // namespace graphics
