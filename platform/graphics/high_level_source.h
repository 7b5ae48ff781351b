#pragma once

#include "platform/graphics/source_reader.h"
#include "platform/shaders.h"

namespace graphics {

// High-level shader source and effect files are one language. The compiler behind knows only its functions,
// structures and constants: the reader takes textures, samplers with their states, variables with their
// initial values, and techniques out of it.

struct SourceVariable {
    enum class Kind : std::uint8_t { Number, Sampler, Texture, Shader, Text };

    Kind kind = Kind::Number;
    std::string type; // as the compiler takes it
    ShaderConstant constant;
    std::string semantic;
    int givenRegister = -1;
    std::size_t value = 0; // the token behind '=' of all but numbers, or 0
    int line = 0;
};

struct SourceTechnique {
    std::string name;
    std::size_t block = 0; // its '{'
};

class HighLevelSource {
public:
    explicit HighLevelSource(std::string_view text);
    HighLevelSource(const HighLevelSource&) = delete;
    HighLevelSource& operator=(const HighLevelSource&) = delete;

    ShaderFaults faults;
    std::vector<SourceToken> tokens;
    std::vector<SourceVariable> variables;
    std::vector<SourceTechnique> techniques;
    NamedNumbers numbers;                              // what "static const" names
    std::map<std::string, int, std::less<>> functions; // with their lines
    std::string code;                                  // for the compiler, every line at its place

    // Its declarations from the first to the last.
    struct Declaration {
        int line;
        std::size_t end;         // in the text
        std::size_t codeEnd = 0; // in the code
    };
    std::vector<Declaration> ends;

private:
    struct Edit {
        std::size_t begin, end;
        std::string text;
    };

    void ReadGlobal(SourceReader& reader);
    void ReadTechnique(SourceReader& reader);
    void ReadConstant(SourceReader& reader, std::size_t begin);
    void ReadVariables(SourceReader& reader, const std::string& type, bool rowMajor);
    void ReadDetails(SourceReader& reader, SourceVariable& variable);
    void GuardFunction(std::size_t begin, std::size_t end);
    void GuardChoice(std::size_t question);
    void GuardStep(std::size_t function, std::size_t sign);
    std::string SamplerType(const std::string& name) const;
    void TakeOut(std::size_t begin, std::size_t end);
    void ApplyEdits();

    std::string text;
    std::vector<Edit> edits;
};

// Faults on which the compiler behind would crash, see high_level_guards.cpp.
void CheckArguments(SourceReader reader); // the list from its '(' on
std::string GuardFunctions();             // what a guarded source calls

// Skips "< type name = value; .. >".
void SkipAnnotations(SourceReader& reader);
// A number, "{ .. }", or "float4(..)"; nested ones give their values in order.
void ReadValues(SourceReader& reader, const NamedNumbers& numbers, std::vector<float>& values, int depth = 0);

ShaderResult CompileHighLevel(const HighLevelSource& source, const std::string& entry,
                              std::string_view profile);

} // namespace graphics
