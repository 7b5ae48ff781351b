/*
 * Lets effect scripts write to names such as Texture or VertexShaderConstant. FindResourcePlace
 * looks a name up in resourceNames and wraps it in a ResourcePlace; brackets give a new place that
 * also knows its index, and an assignment calls the function of the table row. Those functions
 * write to the pass or the effect that the script has open at that moment. What they can't accept
 * they report by throwing N5cException, while a wrong index comes back as a ScriptResult.
 */
#include "engine/render/effect_script.h"
#include "engine/script/arguments.h"

// What effect descriptions give to a pass besides device states: textures, a material, shaders and their
// constants; and the vertex declaration of the effect.

namespace {

using Pass = N5xcEffect::Technique::Pass;
using Type = N5xcEffect::ParameterType;

constexpr const char* OutsidePass = "variable parameters are allowed inside effect definitions only";

// An assignment, such as `d3d.VertexShaderConstant[4][2] = 1.5`.
struct Assignment {
    // Lives for one call of an assign function; the references are not kept.
    N5xScript& script;
    const char* name;
    // In the example above index is 4 and second is 2.
    int index, second; // -1 where there is none
    N5cResource& value;

    N5String Text() const {
        N5String text;
        if (const ScriptResult result = value.ToString(text); result != ScriptResult::Success)
            throw N5cException(result);
        return text;
    }
    double Number() const {
        double number = 0;
        if (const ScriptResult result = value.ToNumber(number); result != ScriptResult::Success)
            throw N5cException(result);
        return number;
    }
    // A text without parentheses, or none, is no reference.
    bool IsReference() const {
        N5String text;
        return value.ToString(text) == ScriptResult::Success && N5xScript::IsReference(text);
    }
    // Throws the given message when no pass is open, so the caller can use the result unchecked.
    Pass& NeedPass(const N5String& message) const {
        if (!script.openPass)
            throw N5cException(message);
        return *script.openPass;
    }
};

[[noreturn]] void Refuse() { throw N5cException(ScriptResult::InvalidAssignment); }

// ---- Textures

int TextureParameter(const Assignment& to, Type type, const char* notAParameter, const char* wrongType) {
    const N5String text = to.Text();
    if (!N5xScript::IsReference(text))
        throw N5cException(notAParameter);
    // Called for its check alone: AssignTexture and AssignTransform use openPass after this
    // without asking again.
    to.NeedPass(OutsidePass);
    return to.script.FindParameter(text, {type}, wrongType);
}

void AssignTexture(const Assignment& to) {
    if (to.index < 0)
        Refuse();
    const int parameter = TextureParameter(to, Type::Texture, "texture accepts variable parameters only",
                                           "invalid parameter type for texture");
    to.script.openPass->stageTextures[std::size_t(to.index)] = parameter;
}

void AssignTransform(const Assignment& to) {
    if (to.index < 0)
        throw N5cException("TextureTransform index needed");
    const int parameter =
        TextureParameter(to, Type::Matrix, "TextureTransform accepts variable parameters only",
                         "invalid parameter type for transform");
    to.script.openPass->textureTransforms[std::size_t(to.index)] = parameter;
}

// ---- The material

constexpr const char* WrongMaterialType = "invalid parameter type for matrial";

Pass::Material& OpenMaterial(const Assignment& to) {
    Pass& pass = to.NeedPass("material and light are accessible inside effect definition only");
    // Made by the first assignment to any part of it; later ones add to the same material. A pass
    // that assigns none keeps none.
    return pass.material ? *pass.material : pass.material.emplace();
}

// A reference is stored as the index of its parameter with 0 for the number, anything else as the
// number itself.
BoundFloat NumberOrParameter(const Assignment& to) {
    if (to.IsReference())
        return {0, to.script.FindParameter(to.Text(), {Type::Float}, WrongMaterialType)};
    return {static_cast<float>(to.Number())};
}

template <BoundVector Pass::Material::*colour>
void AssignColour(const Assignment& to) {
    BoundVector& target = OpenMaterial(to).*colour;
    // With a channel, a number or a Float parameter will do: `MaterialDiffuse["g"] = 0.5` sets
    // components[1]. Without one, the whole colour has to come from a Float4 parameter.
    if (to.index >= 0)
        target.components[std::size_t(to.index)] = NumberOrParameter(to);
    else if (to.IsReference())
        target.parameter = to.script.FindParameter(to.Text(), {Type::Float4}, WrongMaterialType);
    else
        throw N5cException("material chanel expected");
}

void AssignPower(const Assignment& to) {
    BoundFloat& power = OpenMaterial(to).power;
    // A key in brackets passes ReadKey, since the table row names one, and is refused here.
    if (to.index >= 0)
        Refuse();
    power = NumberOrParameter(to);
}

// ---- Shaders

Pass& ShaderPass(const Assignment& to) {
    // The name in the message lets vertex and pixel shaders share this check.
    return to.NeedPass(N5String(to.name) + " can be used inside effect declaration only");
}

// Takes three kinds of value: a number, a reference to a parameter, or any other text as the
// source. The template argument picks the vertex or the pixel shader of the pass.
template <auto Pass::*use>
void AssignShader(const Assignment& to) {
    auto& shader = ShaderPass(to).*use;
    if (to.value.Value()->TypeCode() == ScriptType::Number) {
        // 0 means no shader. Other numbers change nothing, and a later one does not take back an
        // earlier 0.
        shader.none |= to.Number() == 0;
        return;
    }
    const N5String text = to.Text();
    if (N5xScript::IsReference(text))
        shader.parameter = to.script.FindParameter(text, {}, nullptr, "unknown parameter");
    else
        shader.source = text;
}

// A register takes a table of numbers or of references, or one reference for all four.
void AssignRegister(const Assignment& to, BoundVector& target) {
    constexpr const char* wrongType = "invalid parameter type";
    constexpr const char* unknown = "unknown parameter";
    const N5cHandle list(&to.value, true);
    // No table, or an empty one. A single number is refused for a whole register: `[4] = 1.5`
    // fails where `[4][2] = 1.5` works.
    if (list.Count() == 0) {
        if (!to.IsReference())
            Refuse();
        target.parameter = to.script.FindParameter(to.Text(), {Type::Float4}, wrongType, unknown);
        return;
    }
    // Writes four components whatever the length. Missing elements are read from an empty handle,
    // and those after the fourth are ignored.
    for (std::uint32_t i = 0; i < 4; ++i) {
        const N5cHandle element = i < list.Count() ? list.ValueAt(i) : N5cHandle();
        const N5String text = element.GetString();
        if (N5xScript::IsReference(text))
            target.components[i] = {0, to.script.FindParameter(text, {Type::Float}, wrongType, unknown)};
        else
            target.components[i] = {static_cast<float>(element.GetNumber())};
    }
}

template <auto Pass::*use>
void AssignConstant(const Assignment& to) {
    auto& shader = ShaderPass(to).*use;
    // Has to come before the cast below, which would turn -1 into a huge register number.
    if (to.index < 0)
        Refuse();
    BoundVector& target = shader.At(UINT(to.index));
    // One index addresses the whole register, two a single component of it.
    if (to.second < 0)
        AssignRegister(to, target);
    else if (to.IsReference())
        target.components[std::size_t(to.second)] = {
            0, to.script.FindParameter(to.Text(), {}, nullptr, "unknown parameter")};
    else
        target.components[std::size_t(to.second)] = {static_cast<float>(to.Number())};
}

// ---- The vertex declaration

constexpr const char* elementTypes[] = {"Float1", "Float2", "Float3", "Float4",
                                        "Color",  "UByte4", "Short2", "Short4"};
// In these three lists the position of a name is its number in Direct3D's D3DDECLTYPE,
// D3DDECLMETHOD and D3DDECLUSAGE. Reordering or inserting names would change the declarations.
constexpr const char* elementMethods[] = {"Default", "PartialU", "PartialV",        "CrossUV",
                                          "UV",      "Lookup",   "LookupPresampled"};
constexpr const char* elementUsages[] = {
    "Position", "BlendWeight", "BlendIndices", "Normal", "PSize", "TexCoord", "Tangent",
    "Binormal", "TessFactor",  "PositionNT",   "Color",  "Fog",   "Depth",    "Sample"};

// Gives the position in the list: "Color" is 4 among the types but 10 among the usages. An unknown
// name throws the given error.
BYTE NumberOf(std::span<const char* const> names, const N5cHandle& value, const char* error) {
    const N5String text = value.GetString();
    const auto found =
        std::ranges::find_if(names, [&](const char* n) { return text.CompareCString(n) == 0; });
    if (found == names.end())
        throw N5cException(error);
    return BYTE(found - names.begin());
}

// Belongs to the effect, so it needs an open effect and no pass. Each entry lists stream, offset,
// type, method, usage and usage index: {0, 12, "Float3", "Default", "Normal", 0} becomes type 2,
// method 0 and usage 3, 12 bytes into stream 0.
void AssignDeclaration(const Assignment& to) {
    if (!to.script.openEffect)
        throw N5cException("FVF can be used inside effect declaration only");
    const N5cHandle list(&to.value, true);
    std::vector<D3DVERTEXELEMENT9> elements;
    for (std::uint32_t i = 0; i < list.Count(); ++i) {
        const N5cHandle entry = list.ValueAt(i);
        const auto number = [&](std::uint32_t at) { return WholeNumber(entry.ValueAt(at).GetNumber()); };
        D3DVERTEXELEMENT9 element{WORD(number(0)), WORD(number(1)), 0, 0, 0, BYTE(number(5))};
        element.Type = NumberOf(elementTypes, entry.ValueAt(2), "invalid FVF type");
        element.Method = NumberOf(elementMethods, entry.ValueAt(3), "invalid FVF method");
        element.Usage = NumberOf(elementUsages, entry.ValueAt(4), "invalid FVF usage");
        elements.push_back(element);
    }
    // Direct3D finds the end of a declaration by this element.
    elements.push_back(D3DDECL_END());
    // Reached when all entries have been read; a wrong name throws before the effect is touched.
    to.script.openEffect->SetVertexElements(std::move(elements));
}

// ---- Names

enum class Key { None, Stage, Channel, Register, Component };

// One row of the vocabulary. The keys decide how ReadKey reads the first and the second pair of
// brackets; None refuses them.
struct ResourceName {
    const char* name;
    void (*assign)(const Assignment& to);
    Key key = Key::None, secondKey = Key::None; // what may stand in brackets
};

// Places keep references to these rows, which therefore have to outlive them, as a constant at
// namespace scope does.
constexpr ResourceName resourceNames[] = {
    {"Texture", AssignTexture, Key::Stage},
    {"TextureTransform", AssignTransform, Key::Stage},
    {"MaterialDiffuse", AssignColour<&Pass::Material::diffuse>, Key::Channel},
    {"MaterialAmbient", AssignColour<&Pass::Material::ambient>, Key::Channel},
    {"MaterialSpecular", AssignColour<&Pass::Material::specular>, Key::Channel},
    {"MaterialEmissive", AssignColour<&Pass::Material::emissive>, Key::Channel},
    {"MaterialPower", AssignPower, Key::Channel},
    {"VertexShader", AssignShader<&Pass::vertexShader>},
    {"PixelShader", AssignShader<&Pass::pixelShader>},
    {"VertexShaderConstant", AssignConstant<&Pass::vertexShader>, Key::Register, Key::Component},
    {"PixelShaderConstant", AssignConstant<&Pass::pixelShader>, Key::Register, Key::Component},
    {"FVF", AssignDeclaration},
};

// -1 for what can't stand there.
int ReadKey(Key kind, N5cResource& key) {
    if (kind == Key::Channel) {
        constexpr std::string_view letters = "RGBArgba0123";
        N5String text;
        key.ToString(text);
        const std::size_t at = text.Length() == 1 ? letters.find(text[0]) : letters.npos;
        // The letters repeat in groups of four, so the remainder is the channel: "B" at 2, "b" at
        // 6 and "2" at 10 all give 2.
        return at == letters.npos ? -1 : int(at % 4);
    }
    // The upper bounds of the indexes that the assign functions use unchecked. None gets 0, so no
    // index fits.
    const int count = kind == Key::Stage ? 8 : kind == Key::Register ? 256 : kind == Key::Component ? 4 : 0;
    double number = 0;
    if (key.ToNumber(number) != ScriptResult::Success)
        return -1;
    const int index = WholeNumber(number);
    // A negative number passes this test and goes back as it is; GetMemberRef refuses whatever is
    // below 0.
    return index < count ? index : -1;
}

// What a script holds between naming a resource and assigning to it. It never changes: brackets
// make a new place, so one with an index can be kept and used apart from the first.
class ResourcePlace final : public N5cResource {
public:
    ResourcePlace(N5xScript& script, const ResourceName& name, int index = -1, int second = -1)
        : script(&script, true)
        , name(name)
        , index(index)
        , second(second) {}

    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool) override {
        // `VertexShaderConstant[4][2]` comes here twice: 4 is read as a Register, then 2 as a
        // Component by the place that the first call made. A third pair of brackets is refused.
        const int wanted = second >= 0 ? -1 : ReadKey(index < 0 ? name.key : name.secondKey, key);
        if (wanted < 0)
            return ScriptResult::InvalidIndex;
        place = index < 0 ? N5cHandle::New<ResourcePlace>(D3d(), name, wanted)
                          : N5cHandle::New<ResourcePlace>(D3d(), name, index, wanted);
        return ScriptResult::Success;
    }
    // Success is the one result; failures leave as exceptions from the assign function.
    ScriptResult Assign(N5cResource& value) override {
        name.assign({D3d(), name.name, index, second, value});
        return ScriptResult::Success;
    }
    N5cHandle Clone() override { return N5cHandle::New<ResourcePlace>(D3d(), name, index, second); }

private:
    // The cast holds because the constructor takes nothing but an N5xScript.
    N5xScript& D3d() const { return static_cast<N5xScript&>(*script); }

    const N5cHandle script;
    const ResourceName& name;
    const int index, second;
};

} // namespace

// Letter case counts here. An unknown name gives an empty handle and no exception.
N5cHandle FindResourcePlace(N5xScript& script, std::string_view name) {
    for (const ResourceName& resource : resourceNames)
        if (name == resource.name)
            return N5cHandle::New<ResourcePlace>(script, resource);
    return {};
}
