/*
 * Turns a compiled shader's SPIR-V words into GLSL and fits the text to the inputs and outputs of
 * the program's own stages. Translation wraps SPIRV-Cross, both for listing resources and for
 * making the text. StageMaker names inputs and outputs input0, output0 and so on, has the text
 * made, and lets StageText turn them into plain globals that a new main fills before the shader's
 * own main and reads after it. Names and bindings have to be set before the text is made, because
 * they end up in it. FindStageUse reports what a stage uses, while MakeStage does the whole
 * translation.
 */
#include "platform/graphics/high_level_stage.h"

#include "platform/graphics/semantic.h"

#include <spirv_cross_c.h>

#include <algorithm>
#include <memory>
#include <set>

namespace graphics {

namespace {

struct Resource {
    spvc_variable_id id;
    spvc_type_id type;
    std::string semantic; // lower case, without its number
    // Name() raises it when the same semantic and number come up again in one list.
    int number;

    std::string Text() const { return "'" + semantic + std::to_string(number) + "'"; }
};

// The context owns the compiler, the resources and the strings that the library hands out, so
// destroying it frees them all. Copying is forbidden because two owners would destroy it twice.
class Translation {
public:
    explicit Translation(const std::vector<std::uint32_t>& words) {
        spvc_parsed_ir parsed = nullptr;
        if (spvc_context_create(&context) != SPVC_SUCCESS)
            return;
        // The compiler takes the parsed words over instead of copying them. If parsing fails it
        // stays null, then so do the resources, and the object tests false.
        if (spvc_context_parse_spirv(context, words.data(), words.size(), &parsed) == SPVC_SUCCESS)
            spvc_context_create_compiler(context, SPVC_BACKEND_GLSL, parsed, SPVC_CAPTURE_MODE_TAKE_OWNERSHIP,
                                         &compiler);
        if (compiler)
            spvc_compiler_create_shader_resources(compiler, &resources);
    }
    ~Translation() {
        if (context)
            spvc_context_destroy(context);
    }
    Translation(const Translation&) = delete;
    Translation& operator=(const Translation&) = delete;

    explicit operator bool() const { return resources != nullptr; }

    // An input without a semantic comes back with an empty one. Lower case lets the later
    // comparisons with "position" or "color" ignore how the source spelt it.
    std::vector<Resource> List(spvc_resource_type kind) const {
        const spvc_reflected_resource* first = nullptr;
        std::size_t count = 0;
        std::vector<Resource> list;
        if (spvc_resources_get_resource_list_for_type(resources, kind, &first, &count) != SPVC_SUCCESS)
            return list;
        for (std::size_t i = 0; i < count; ++i) {
            std::string semantic =
                spvc_compiler_get_decoration_string(compiler, first[i].id, SpvDecorationUserSemantic);
            // A negative char would be undefined for tolower, hence the cast.
            for (char& c : semantic)
                c = char(std::tolower(static_cast<unsigned char>(c)));
            const Semantic parts = ReadSemantic(semantic);
            list.push_back({first[i].id, first[i].base_type_id, std::string(parts.name), parts.number});
        }
        return list;
    }

    // Desktop GLSL 4.50, or an empty string on failure. The library's text lives in the context,
    // so it is copied into the returned string.
    std::string Text() const {
        spvc_compiler_options options = nullptr;
        const char* text = nullptr;
        if (spvc_compiler_create_compiler_options(compiler, &options) != SPVC_SUCCESS)
            return "";
        spvc_compiler_options_set_uint(options, SPVC_COMPILER_OPTION_GLSL_VERSION, 450);
        spvc_compiler_options_set_bool(options, SPVC_COMPILER_OPTION_GLSL_ES, SPVC_FALSE);
        spvc_compiler_install_compiler_options(compiler, options);
        return spvc_compiler_compile(compiler, &text) == SPVC_SUCCESS ? text : "";
    }

    const char* Error() const { return spvc_context_get_last_error_string(context); }

    // Open to StageMaker and MakeStage, which rename and rebind through this handle even though
    // they hold the Translation as const.
    spvc_compiler compiler = nullptr;

private:
    spvc_context context = nullptr;
    spvc_resources resources = nullptr;
};

// The translated text has its own inputs and outputs. They become plain variables, filled before and read
// after the shader's own main.
class StageText {
public:
    explicit StageText(std::string original)
        : text(std::move(original)) {
        // Declarations go in front of the text, where a version line could no longer follow them.
        // The line break itself stays, so MakePlain finds one before any declaration.
        text.erase(0, text.find('\n')); // the version
        // The new main calls the old one by its new name. The 11 is the length of "void main()".
        const std::size_t main = text.rfind("void main()");
        if (main != std::string::npos)
            text.replace(main, 11, "void ShaderMain()");
    }

    // Returns the variable's type; empty when the shader has no such variable.
    std::string MakePlain(const std::string& name) {
        // The space and the semicolon keep input1 from matching input10. In "layout(location = 0)
        // in vec4 input0;" the match is the space before the name, the word before it gives the
        // type vec4, and everything from the start of the line up to the match is replaced by it.
        // What remains is "vec4 input0;", a global without layout or direction.
        const std::size_t end = text.find(" " + name + ";");
        if (end == std::string::npos)
            return "";
        const std::size_t start = text.rfind('\n', end) + 1;
        const std::string type =
            text.substr(text.rfind(' ', end - 1) + 1, end - text.rfind(' ', end - 1) - 1);
        text.replace(start, end - start, type);
        return type;
    }

    void Before(const std::string& statement) { before += "    " + statement + "\n"; }
    void After(const std::string& statement) { after += "    " + statement + "\n"; }
    void Declare(const std::string& line) { declarations += line + "\n"; }

    bool Contains(std::string_view part) const { return text.find(part) != std::string::npos; }

    std::string Whole() const {
        return declarations + text + "\nvoid main() {\n" + before + "    ShaderMain();\n" + after + "}\n";
    }

private:
    std::string text, declarations, before, after;
};

// A narrower value with what it lacks: (0, 0, 0, 1).
std::string Widen(const std::string& type, const std::string& name) {
    // The endings also catch ivec and uvec types. A vec2 called output1 becomes "vec4(output1,
    // 0.0, 1.0)", a float gets all three missing values.
    const std::string_view missing = type.ends_with("vec4")   ? ""
                                     : type.ends_with("vec3") ? ", 1.0"
                                     : type.ends_with("vec2") ? ", 0.0, 1.0"
                                                              : ", 0.0, 0.0, 1.0";
    return "vec4(" + name + std::string(missing) + ")";
}

// An empty type means that the text has no such variable, which is no fault here. Matrices do not
// pass.
bool IsVectorOrNumber(const std::string& type) {
    return type.find("vec") != type.npos || type == "float" || type == "int" || type == "uint" ||
           type.empty();
}

class StageMaker {
public:
    StageMaker(const Translation& translation, int line, ShaderCode& code, ShaderFaults& faults)
        : translation(translation)
        , line(line)
        , code(code)
        , faults(faults)
        , inputs(translation.List(SPVC_RESOURCE_TYPE_STAGE_INPUT))
        , outputs(translation.List(SPVC_RESOURCE_TYPE_STAGE_OUTPUT)) {
        // Has to happen before Make() asks for the text, as MakePlain looks for exactly these
        // names.
        Name(inputs, "input");
        Name(outputs, "output");
    }

    void Make() {
        const std::string translated = translation.Text();
        if (translated.empty()) {
            faults.Add(line, std::string("the compiled shader cannot be translated: ") + translation.Error());
            return;
        }
        StageText text(translated);
        if (code.stage == ShaderCode::Stage::Vertex)
            MakeVertex(text);
        else
            MakePixel(text);
    }

private:
    void Name(std::vector<Resource>& list, const std::string& prefix) {
        // With texcoord0 listed three times, the second becomes texcoord1 and the third, finding 1
        // taken as well, texcoord2.
        std::set<std::pair<std::string, int>> seen;
        for (std::size_t i = 0; i < list.size(); ++i) {
            spvc_compiler_set_name(translation.compiler, list[i].id, (prefix + std::to_string(i)).c_str());
            // The elements of an array share the semantic of the first.
            while (!seen.insert({list[i].semantic, list[i].number}).second)
                ++list[i].number;
        }
    }

    // Adds a fault for an unfit type but still returns it, so the callers go on and can collect
    // more faults.
    std::string MakePlain(StageText& text, const std::string& name, const Resource& resource) {
        const std::string type = text.MakePlain(name);
        if (!IsVectorOrNumber(type))
            faults.Add(line, resource.Text() + " is neither a number nor a vector");
        return type;
    }

    // Each input is fed from a vec4 attribute whose location is its place in the list. Outputs go
    // to the shared variables that the pixel stage reads, and position, point size and fog are
    // kept back until all outputs are known.
    void MakeVertex(StageText& text) {
        for (std::size_t i = 0; i < inputs.size(); ++i) {
            const std::string location = std::to_string(i);
            const std::string type = MakePlain(text, "input" + location, inputs[i]);
            VertexInput input = {0, 0, std::uint8_t(i)};
            // The name and number are joined again, as in "texcoord1", for the lookup. Locations
            // end at 15, as OpenGL promises no more than 16 attributes. Leaving here sets no text,
            // and the fault makes MakeStage fail.
            if (!FindUsage(inputs[i].semantic + std::to_string(inputs[i].number), input) || i > 15) {
                faults.Add(line, "a vertex has no " + inputs[i].Text());
                return;
            }
            code.vertex.inputs.push_back(input);
            text.Declare("layout(location = " + location + ") in vec4 v" + location + ";");
            // The type's constructor cuts the vec4 down: "input0 = vec3(v0);" drops w.
            text.Before("input" + location + " = " + type + "(v" + location + ");");
        }
        // Defaults for what the shader does not write, so the pixel stage gets defined values.
        // They run before ShaderMain, and the statements added with After overwrite them.
        text.Before("diffuse = vec4(1.0);");
        text.Before("specular = vec4(0.0);");
        text.Before("for (int i = 0; i < 8; ++i) texcoord[i] = vec4(0.0, 0.0, 0.0, 1.0);");
        // Stays so when no output has the position semantic, for shaders that write the built-in
        // variable themselves.
        std::string position = "gl_Position";
        std::string pointSize;
        std::string fog;
        for (std::size_t i = 0; i < outputs.size(); ++i) {
            const std::string name = "output" + std::to_string(i);
            const std::string value = Widen(MakePlain(text, name, outputs[i]), name);
            const std::string& semantic = outputs[i].semantic;
            const int number = outputs[i].number;
            // Colours are clamped to 0..1 on the way out. Color numbers from 2 and texcoord
            // numbers from 8 fall through to the fault.
            if (semantic == "position")
                position = value;
            else if (semantic == "psize")
                pointSize = value;
            else if (semantic == "fog")
                fog = value;
            else if (semantic == "color" && number < 2)
                text.After((number == 0 ? "diffuse = clamp(" : "specular = clamp(") + value + ", 0.0, 1.0);");
            else if (semantic == "texcoord" && number < 8)
                text.After("texcoord[" + std::to_string(number) + "] = " + value + ";");
            else
                faults.Add(line, "a vertex shader cannot write " + outputs[i].Text());
        }
        if (position == "gl_Position" && !text.Contains("gl_Position"))
            faults.Add(line, "the vertex shader writes no position");
        // Declared first, because the fog and FinishVertex lines below use it.
        text.After("vec4 position = " + position + ";");
        // Without a fog output fogDepth carries the position's w, otherwise a factor from 0 to 1.
        // writesFogFactor below tells which of the two it is. Widen made the value a vec4, so ".x"
        // works for a plain float too.
        text.After(fog.empty() ? "fogDepth = position.w;" : "fogDepth = clamp(" + fog + ".x, 0.0, 1.0);");
        text.After("FinishVertex(position);");
        if (!pointSize.empty())
            text.After("SetPointSize(" + pointSize + ".x);");
        code.vertex.writesFogFactor = !fog.empty();
        code.vertex.text = text.Whole();
    }

    // The reverse of MakeVertex: inputs are filled from the shared colours and texture
    // coordinates, and the colour with number 0 goes to FinishPixel.
    void MakePixel(StageText& text) {
        for (std::size_t i = 0; i < inputs.size(); ++i) {
            const std::string name = "input" + std::to_string(i);
            const std::string type = MakePlain(text, name, inputs[i]);
            const int number = inputs[i].number;
            std::string value;
            if (inputs[i].semantic == "color" && number < 2)
                value = number == 0 ? "diffuse" : "specular";
            else if (inputs[i].semantic == "texcoord" && number < 8)
                value = "texcoord[" + std::to_string(number) + "]";
            else
                faults.Add(line, "a pixel shader cannot read " + inputs[i].Text());
            // A vec2 input0 with texcoord1 gives "input0 = vec2(texcoord[1]);". After a fault the
            // value is empty and the text unusable, but MakeStage then returns false.
            text.Before(name + " = " + type + "(" + value + ");");
        }
        std::string colour;
        for (std::size_t i = 0; i < outputs.size(); ++i) {
            const std::string name = "output" + std::to_string(i);
            // Outputs other than the first colour are made plain too, so that none stays an output
            // of the stage, and their values are dropped.
            const std::string value = Widen(MakePlain(text, name, outputs[i]), name);
            const bool isColour = outputs[i].semantic == "color" || outputs[i].semantic == "sv_target";
            if (isColour && outputs[i].number == 0)
                colour = value;
        }
        if (colour.empty())
            faults.Add(line, "the pixel shader writes no colour");
        text.After("FinishPixel(" + colour + ");");
        // The translated text brings its own sampler declarations, with the bindings that
        // MakeStage gave them.
        code.pixel.declaresSamplers = true;
        code.pixel.text = text.Whole();
    }

    const Translation& translation;
    const int line; // of the function
    ShaderCode& code;
    ShaderFaults& faults;
    std::vector<Resource> inputs;
    std::vector<Resource> outputs;
};

} // namespace

// Gives an empty result when the words cannot be read. The sampler numbers are the declared ones,
// the same that index MakeStage's samplerNumbers.
StageUse FindStageUse(const std::vector<std::uint32_t>& words) {
    StageUse use;
    const Translation translation(words);
    if (!translation)
        return use;
    for (const Resource& block : translation.List(SPVC_RESOURCE_TYPE_UNIFORM_BUFFER)) {
        const spvc_buffer_range* ranges = nullptr;
        std::size_t count = 0;
        // Lists the block's members that the code really reads, not all declared ones. On failure
        // the count stays 0.
        spvc_compiler_get_active_buffer_ranges(translation.compiler, block.id, &ranges, &count);
        for (std::size_t i = 0; i < count; ++i)
            use.members.push_back(ranges[i].index);
    }
    std::sort(use.members.begin(), use.members.end());
    for (const Resource& sampler : translation.List(SPVC_RESOURCE_TYPE_SAMPLED_IMAGE))
        use.samplers.push_back(
            spvc_compiler_get_decoration(translation.compiler, sampler.id, SpvDecorationBinding));
    return use;
}

bool MakeStage(const std::vector<std::uint32_t>& words, const std::vector<int>& samplerNumbers, int line,
               ShaderCode& code, ShaderFaults& faults) {
    const Translation translation(words);
    if (!translation) {
        faults.Add(line, "the compiled shader cannot be translated");
        return false;
    }
    const bool pixel = code.stage == ShaderCode::Stage::Pixel;
    // Blocks of one name must be the same in both stages of a program.
    for (const Resource& block : translation.List(SPVC_RESOURCE_TYPE_UNIFORM_BUFFER)) {
        spvc_compiler_set_name(translation.compiler, block.type, pixel ? "PixelGlobals" : "VertexGlobals");
        spvc_compiler_set_name(translation.compiler, block.id, "globals");
        // False and true become 0 and 1: the vertex block is at binding 0 and the pixel block at
        // 1, so both can be bound together.
        spvc_compiler_set_decoration(translation.compiler, block.id, SpvDecorationBinding, pixel);
    }
    for (const Resource& sampler : translation.List(SPVC_RESOURCE_TYPE_SAMPLED_IMAGE)) {
        const std::size_t declared =
            spvc_compiler_get_decoration(translation.compiler, sampler.id, SpvDecorationBinding);
        // With samplerNumbers {3, 5}, a sampler declared as 1 moves to 5. A declared number past
        // the end falls back to 0.
        const int number = declared < samplerNumbers.size() ? samplerNumbers[declared] : 0;
        spvc_compiler_unset_decoration(translation.compiler, sampler.id, SpvDecorationLocation);
        spvc_compiler_set_decoration(translation.compiler, sampler.id, SpvDecorationBinding,
                                     unsigned(number));
        // One bit for each device sampler: 0 and 3 give 9. The shift needs numbers from 0 to 31.
        code.pixel.samplers |= 1u << number;
    }
    StageMaker(translation, line, code, faults).Make();
    // Faults that were in the list before the call count too.
    return !faults.Any();
}

} // namespace graphics
