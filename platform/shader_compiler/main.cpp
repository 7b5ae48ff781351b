// The compiler's headers lay out its types by this switch, and the library is built with it.
#define ENABLE_HLSL

#include "platform/shader_compiler/messages.h"

#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>
#include <glslang/SPIRV/GlslangToSpv.h>
#include <glslang/SPIRV/spirv.hpp>
#include <spirv-tools/libspirv.hpp>

#include <algorithm>
#include <unistd.h>
#include <vector>

// Expands and compiles high-level shaders for the game, which talks to it over its standard input. It may
// crash on a faulty source; the game starts it again.

namespace {

constexpr int language = 100;
constexpr EShMessages messages =
    EShMessages(EShMsgReadHlsl | EShMsgSpvRules | EShMsgHlslDX9Compatible | EShMsgHlslLegalization);

void SetSource(glslang::TShader& shader, const char* const* text, EShLanguage stage) {
    shader.setStrings(text, 1);
    shader.setEnvInput(glslang::EShSourceHlsl, stage, glslang::EShClientOpenGL, language);
    shader.setEnvClient(glslang::EShClientOpenGL, glslang::EShTargetOpenGL_450);
    shader.setEnvTarget(glslang::EShTargetSpv, glslang::EShTargetSpv_1_0);
    shader.setEnvTargetHlslFunctionality1(); // keeps the semantics
}

struct Answer {
    bool done = false;
    std::string log, output;
};

Answer Expand(const std::string& source) {
    const char* const start = source.c_str();
    glslang::TShader shader(EShLangVertex);
    SetSource(shader, &start, EShLangVertex);
    glslang::TShader::ForbidIncluder includer;
    Answer answer;
    answer.done = shader.preprocess(GetDefaultResources(), language, ENoProfile, false, false,
                                    EShMessages(messages | EShMsgOnlyPreprocessor), &answer.output, includer);
    answer.log = shader.getInfoLog();
    return answer;
}

// Names go, so that none of the source's can meet one of the device's prelude. Lines stay only to look for a
// fault.
std::vector<std::uint32_t> MakeWords(const glslang::TIntermediate& tree, bool withLines) {
    glslang::SpvOptions options;
    options.disableOptimizer = false;
    options.generateDebugInfo = withLines;
    options.stripDebugInfo = !withLines;
    std::vector<std::uint32_t> words;
    glslang::GlslangToSpv(tree, words, &options);
    return words;
}

// The line that the instruction belongs to; instructions are counted from 1.
std::uint32_t FindLine(const std::vector<std::uint32_t>& words, std::size_t instruction) {
    constexpr std::size_t header = 5;
    std::uint32_t line = 0;
    for (std::size_t at = header, count = 1; at < words.size() && count <= instruction; ++count) {
        const std::uint32_t size = words[at] >> spv::WordCountShift;
        if ((words[at] & spv::OpCodeMask) == spv::OpLine && at + 2 < words.size())
            line = words[at + 2];
        at += std::max(size, 1u);
    }
    return line;
}

// The compiler takes some values of wrong types, such as an index that is a vector. Empty for sound words.
std::string FindFault(const std::vector<std::uint32_t>& words) {
    std::string fault;
    spvtools::SpirvTools tools(SPV_ENV_UNIVERSAL_1_0);
    tools.SetMessageConsumer(
        [&](spv_message_level_t, const char*, const spv_position_t& place, const char* text) {
            if (fault.empty())
                fault = "ERROR: 0:" + std::to_string(FindLine(words, place.index)) + ": " + text;
        });
    spvtools::ValidatorOptions options;
    options.SetSkipBlockLayout(true); // the device lays them out
    if (!tools.Validate(words.data(), words.size(), options) && fault.empty())
        fault = "ERROR: 0:0: the types of some values don't go together";
    return fault;
}

Answer Compile(const std::string& source, const std::string& entry, EShLanguage stage) {
    const char* const start = source.c_str();
    glslang::TShader shader(stage);
    SetSource(shader, &start, stage);
    shader.setEntryPoint(entry.c_str());
    shader.setSourceEntryPoint(entry.c_str());
    shader.setAutoMapLocations(true);
    shader.setAutoMapBindings(true);
    if (!shader.parse(GetDefaultResources(), language, false, messages))
        return {false, shader.getInfoLog(), {}};
    glslang::TProgram program;
    program.addShader(&shader);
    if (!program.link(messages) || !program.mapIO())
        return {false, program.getInfoLog(), {}};
    const glslang::TIntermediate& tree = *program.getIntermediate(stage);
    const std::vector<std::uint32_t> words = MakeWords(tree, false);
    if (!FindFault(words).empty())
        return {false, FindFault(MakeWords(tree, true)), {}};
    return {true, {}, {reinterpret_cast<const char*>(words.data()), words.size() * sizeof(std::uint32_t)}};
}

} // namespace

int main() {
    using namespace compiler_messages;
    glslang::InitializeProcess();
    std::uint8_t kind = 0;
    std::string entry, source;
    while (Receive(STDIN_FILENO, &kind, 1) && ReceiveText(STDIN_FILENO, entry) &&
           ReceiveText(STDIN_FILENO, source)) {
        const Answer answer =
            kind == 0 ? Expand(source) : Compile(source, entry, kind == 1 ? EShLangVertex : EShLangFragment);
        const std::uint8_t refused = !answer.done;
        if (!Send(STDIN_FILENO, &refused, 1) || !SendText(STDIN_FILENO, answer.log) ||
            !SendText(STDIN_FILENO, answer.output))
            break;
    }
    _exit(0); // its memory goes with it
}
