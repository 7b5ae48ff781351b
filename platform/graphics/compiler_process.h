#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// High-level shader source is expanded and compiled by a program of its own, platform/shader_compiler: what
// the compiler behind it does with a faulty source can't reach the game. Answers are kept in the folder
// "ShaderCache", so that each source is compiled once on a machine.

namespace graphics {

struct CompilerTask {
    enum class Kind : std::uint8_t { Expand, CompileVertex, CompilePixel };

    Kind kind;
    std::string_view source;
    std::string_view entry; // the function that is compiled
};

struct CompilerAnswer {
    enum class Result : std::uint8_t { Done, Refused, Crashed };

    Result result = Result::Crashed;
    std::string log;    // "ERROR: 0:7: text" for line 7
    std::string output; // the expanded source, or the words of the compiled one

    std::vector<std::uint32_t> Words() const;
};

CompilerAnswer AskCompiler(const CompilerTask& task);

} // namespace graphics
